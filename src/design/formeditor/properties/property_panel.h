// The list of properties beside a form; above it the objects of the page, and the field in which
// the value of the chosen property is typed or chosen: objects of a dialog.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "design/formeditor/properties/property_rows.h"
#include "shell/dialogs.h"
#include "toolbox/core/type_ahead.h"

namespace zv {

class PropertyPanel {
 public:
  PropertyPanel(DialogContext& dialog, LayoutEditor& editor) : fDialog(dialog), fEditor(editor) {}

  void Show();  // what is selected now; the same property stays chosen
  // The first one that has a value of its own: of a button its title.
  void EnterFirstValue();
  void EnterValue(int16_t property);  // by the item of its name
  // The same, of what is selected; null: it has no such property.
  const PropertyRow* FindProperty(int16_t property) const;
  // How the selected objects look, as far as they have it; null: none of them.
  const PropertyRow* FindLook(int16_t property) const;
  // `unlessStored`: something that the property hasn't yet.
  bool IsBeingTyped(bool unlessStored);
  // What is being typed is set, as when the field is left. The answer: why not. What was refused
  // already is left alone.
  std::string FinishTyping();
  void TakeTypedText();  // where no event comes any more: what is refused is lost
  // To the page, by Escape: what was typed is set. The answer: why not; then the field stays, and
  // the next time the property's own value shows again.
  std::string LeaveValue();
  // While the list has the keys, a letter chooses the next row that begins so, and Return enters
  // its value. False: it hasn't.
  bool TypeInList(char letter);
  // Why a value was refused, which stays in the field then; empty: it wasn't, or another property
  // was chosen. Nothing: neither has happened.
  std::optional<std::string> HandleEvent(PView object, int32_t event);
  // The running event is the press by which a value was to be left that has just been refused. It
  // does nothing else; the next one gives the value up.
  bool IsPressHeld() const;

 private:
  // Of the menu's items. Without an object: the form, and lines between them.
  struct Choice {
    ObjectKey object = 0;
    int32_t column = 0;  // of a list box; 0: the whole
    bool operator==(const Choice&) const = default;
  };

  void ShowRows();
  void ShowObjects();
  void ShowOrders();
  std::optional<std::string> TakeClick(PView object);
  void SelectObject(const Choice& choice);
  void StepObject(int32_t step);
  void ChooseOrder(PView object, int32_t choice);  // of the tabs or the menu of orders
  void ChooseRow(bool entersValue);
  void FoldTheme(const std::string& theme);
  void ShowValue();
  std::string SetValue(const PropertyRow& row, std::string_view value, bool isForAll);
  std::string TakeValue(bool isForAll);

  DialogContext& fDialog;
  LayoutEditor& fEditor;
  std::vector<Choice> fObjects;
  std::vector<PropertyRow> fRows;
  mutable std::optional<std::vector<PropertyRow>> fLooks;  // once somebody asks
  std::vector<const PropertyRow*> fShown;                  // without those of folded themes
  std::string fChosen;                                     // name of the property
  std::string fRefused;  // the value that was typed last, if it couldn't be taken
  uint32_t fHeldPress = 0;
  bool fListHasKeys = false;
  TypeAhead fTyped;
};

}  // namespace zv
