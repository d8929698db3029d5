// A dialog from inside, for the platform's own files.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_window_list.h"

namespace zv {

// What the text calls get for an item; in the system's encoding.
struct DialogText {
  DialogObject* dialog;
  std::string bytes;      // of text that isn't edited
  TEHandle te = nullptr;  // of an edit text

  ~DialogText() {
    if (te) TEDispose(te);
  }
};

struct DialogItem {
  int16_t type = kUserItem;  // with its disabled bit
  Rect bounds{};
  bool hidden = false;
  ControlRef control = nullptr;
  DialogText* text = nullptr;  // owned
  UserItemUPP drawer = nullptr;
  int16_t resource = 0;  // of icons and pictures

  int Kind() const { return type & ~kItemDisabledBit; }
  bool IsEnabled() const { return !(type & kItemDisabledBit); }
  bool IsControl() const { return Kind() >= kButtonItem && Kind() <= kRadioButtonItem; }
};

struct DialogObject {
  explicit DialogObject(WindowRef itsWindow) : window(itsWindow) {}
  ~DialogObject();

  WindowRef window;
  std::vector<DialogItem> items;
  int16_t defaultItem = 0, cancelItem = 0;
  int16_t focus = 0;  // the edit text that takes the keys

  DialogItem* Item(int number) {
    return number >= 1 && number <= static_cast<int>(items.size())
               ? &items[static_cast<size_t>(number - 1)]
               : nullptr;
  }
  DialogItem* Focus() { return Item(focus); }
};

// Takes the window over; its items are added one by one.
DialogRef UiMakeDialog(WindowRef window);
void UiAddDialogItem(DialogRef dialog, int16_t type, const Rect& bounds, std::string_view text);
// Reads a 'DITL' resource. False: it is missing or damaged.
using DialogItemVisitor =
    std::function<void(int16_t type, const Rect& bounds, std::string_view text)>;
bool UiReadDialogItems(int16_t id, const DialogItemVisitor& visit);
void UiFocusDialogItem(DialogObject& dialog, int16_t item);

// With the texts of ParamText in place of ^0 to ^3.
std::string UiWithParameters(std::string text);

}  // namespace zv
