// Small modal dialogs of the platform itself: rows with a label and something to set, above a row
// of buttons.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_focus.h"
#include "platform/ui/ui_types.h"

namespace zv {

class UiForm {
 public:
  explicit UiForm(ConstStr255Param title);
  ~UiForm();
  UiForm(const UiForm&) = delete;
  UiForm& operator=(const UiForm&) = delete;

  // From top to bottom. The variables hold what the user has set at every moment; they must outlive
  // the form.
  void AddPopup(std::u16string label, const std::vector<std::u16string>& items, int* index);
  void AddText(std::u16string label, std::u16string* text);
  void AddSlider(std::u16string label, int greatest, int* value);
  void AddPicture(int height, std::function<void(const Rect& box)> draw);
  // From right to left. Return presses the first one, unless another has the focus; Escape the one
  // with the answer 0.
  void AddButton(ConstStr255Param title, int answer);

  // The answer of the button that was pressed. `changed` is called after each change by the user;
  // what it changes itself shows at once. A point other than (0, 0) and (-1, -1) places the window.
  int Run(const std::function<void()>& changed = {}, Point where = {});

  struct Row;

 private:
  struct Button {
    ControlRef control;
    int answer;
  };
  static OSStatus HandleEvent(EventHandlerCallRef call, EventRef event, void* form);
  bool HandleCommand(uint32_t command);
  bool HandleKey(const EventRecord& key);
  bool HandlePress(const EventRecord& press);
  void Add(std::unique_ptr<Row> row, int height);
  std::vector<FocusStop> Stops() const;  // of the tab key
  void TellChange();
  void PlaceButtons();
  void Draw() const;

  WindowRef fWindow = nullptr;
  std::vector<std::unique_ptr<Row>> fRows;
  std::vector<Button> fButtons;
  int fBottom;
  const std::function<void()>* fChanged = nullptr;
  int fAnswer = -1;  // none yet
};

}  // namespace zv
