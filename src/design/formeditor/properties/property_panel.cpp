#include "design/formeditor/properties/property_panel.h"

#include <algorithm>
#include <set>
#include <utility>

#include "design/formeditor/properties/property_texts.h"
#include "forms/model/runtime/form_events.h"
#include "lang/values/array_value.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr char kList[] = "listProps", kNames[] = "property", kValues[] = "setting",
               kValue[] = "vSetting", kObjects[] = "dropObject", kNext[] = "pl_b_plus",
               kPrevious[] = "pl_b_moins", kForm[] = "editor";

// By their titles, in all windows.
std::set<std::string> gFoldedThemes;

// Of folded themes the titles.
std::vector<const PropertyRow*> UnfoldedRows(const std::vector<PropertyRow>& rows) {
  std::vector<const PropertyRow*> shown;
  bool isFolded = false;
  for (const PropertyRow& row : rows) {
    if (!row.set) isFolded = gFoldedThemes.contains(row.name);
    if (!row.set || !isFolded) shown.push_back(&row);
  }
  return shown;
}

std::string ShownName(const PropertyRow& row) {
  constexpr char kMore[] = " \xC9";
  if (row.set) return "  " + row.name;
  return gFoldedThemes.contains(row.name) ? row.name + kMore : row.name;
}

const PropertyRow* FindRow(const std::vector<const PropertyRow*>& rows, const std::string& name) {
  const auto row = std::ranges::find_if(rows, [&](const PropertyRow* candidate) {
    return candidate->set && candidate->name == name;
  });
  return row == rows.end() ? nullptr : *row;
}

}  // namespace

void PropertyPanel::Show() {
  {
    const StProcessVariables database;  // whose tables, lists and pictures are offered
    fRows = ListProperties(fEditor);
  }
  fShown = UnfoldedRows(fRows);
  ShowRows();
  ShowObjects();
  ShowValue();
}

void PropertyPanel::ShowRows() {
  OwnedValue names, values, marks;  // the row of the chosen one is highlighted
  InitTextArrayValue(names);
  InitTextArrayValue(values);
  InitBooleanArrayValue(marks);
  const PropertyRow* chosen = FindRow(fShown, fChosen);
  int32_t number = 0, current = 0;
  for (const PropertyRow* row : fShown) {
    AppendTextArrayElement(names, ShownName(*row));
    AppendTextArrayElement(values, row->text);
    AppendBooleanArrayElement(marks, row == chosen);
    ++number;
    if (row == chosen) current = number;
  }
  names.array.current = values.array.current = current;
  DefineDialogVariable(fDialog, kNames, std::move(names), true);
  DefineDialogVariable(fDialog, kValues, std::move(values), true);
  DefineDialogVariable(fDialog, kList, std::move(marks), true);
}

// Also those that others cover.
void PropertyPanel::ShowObjects() {
  constexpr int16_t kThemes = 810, kForm = 6;
  OwnedValue names;
  InitTextArrayValue(names);
  AppendTextArrayElement(names, GetIndexedString(kThemes, kForm));
  fObjects.clear();
  const std::vector<ObjectKey>& selection = fEditor.GetSelection();
  int32_t current = selection.empty() ? 1 : 0;
  ForEachObject(fEditor.GetPageObjects(), [&](const ObjectRef& object) {
    if (object->name.IsEmpty() || !fEditor.IsLayerActive(*object)) return false;
    fObjects.push_back(object->key);
    AppendTextArrayElement(names, object->name);
    if (selection.size() == 1 && selection.front() == object->key)
      current = static_cast<int32_t>(fObjects.size()) + 1;
    return false;
  });
  names.array.current = current;
  DefineDialogVariable(fDialog, kObjects, std::move(names), true);
}

void PropertyPanel::SelectObject(int32_t choice) {
  const auto count = static_cast<int32_t>(fObjects.size());
  if (choice < 1 || choice > count + 1) return;
  fEditor.Select(choice == 1 ? std::vector<ObjectKey>()
                             : std::vector{fObjects[static_cast<size_t>(choice - 2)]});
}

void PropertyPanel::ShowValue() {
  const PropertyRow* row = FindRow(fShown, fChosen);
  OwnedValue value;
  InitTextArrayValue(value);
  if (row) {
    for (const std::string& choice : row->choices) AppendTextArrayElement(value, choice);
    SetTextArrayElement(value, 0, row->text);
  }
  DefineDialogVariable(fDialog, kValue, std::move(value), true);
  EnableDialogVariableObjects(fDialog, kValue, row && fEditor.IsEditable());
}

// With Command all of them become like this one.
void PropertyPanel::FoldTheme(const std::string& theme) {
  const bool isFolded = gFoldedThemes.contains(theme);
  const bool isForAll = fDialog.event && (fDialog.event->modifiers & kCommandModifier) != 0;
  for (const PropertyRow& row : fRows) {
    if (row.set || (!isForAll && row.name != theme)) continue;
    if (isFolded)
      gFoldedThemes.erase(row.name);
    else
      gFoldedThemes.insert(row.name);
  }
}

void PropertyPanel::ChooseRow(bool entersValue) {
  const int32_t number = GetDialogNumVariable(fDialog, kNames);
  const bool isRow = number >= 1 && number <= static_cast<int32_t>(fShown.size());
  const PropertyRow* row = isRow ? fShown[static_cast<size_t>(number - 1)] : nullptr;
  const bool isProperty = row && row->set;
  if (entersValue && row && !isProperty) {
    FoldTheme(row->name);
    return Show();
  }
  fChosen = isProperty ? row->name : std::string();
  fRefused.clear();
  ShowValue();
  if (isProperty && entersValue && fEditor.IsEditable()) GotoDialogObject(fDialog, kValue);
}

void PropertyPanel::EnterFirstValue() {
  constexpr int16_t kUsual[] = {3, 5, 4, 1};  // title, field, variable, name
  for (const int16_t name : kUsual) {
    const PropertyRow* row = FindRow(fShown, NameOfProperty(name));
    if (row) return EnterValue(name);
  }
  Show();
  if (fEditor.IsEditable()) GotoDialogObject(fDialog, kValue);
}

void PropertyPanel::EnterValue(int16_t property) {
  fChosen = NameOfProperty(property);
  if (!FindRow(fShown, fChosen)) gFoldedThemes.clear();
  Show();
  if (fEditor.IsEditable()) GotoDialogObject(fDialog, kValue);
}

const PropertyRow* PropertyPanel::FindProperty(int16_t property) const {
  const std::string name = NameOfProperty(property);
  const auto row = std::ranges::find_if(
      fRows, [&](const PropertyRow& candidate) { return candidate.set && candidate.name == name; });
  return row == fRows.end() ? nullptr : &*row;
}

std::string PropertyPanel::TakeValue() {
  TypedValue value;
  const PropertyRow* row = FindRow(fShown, fChosen);
  if (!row || !GetDialogVariableValue(fDialog, kValue, value)) return {};
  PStr<255> typed;
  GetTextArrayElement(value, value.array.current, typed);
  if (typed.View() == row->text) return {};
  const auto set = row->set;  // the rows change with the value
  const StProcessVariables database;
  std::string reason = set(typed.View());
  fRefused = reason.empty() ? std::string() : std::string(typed.View());
  if (reason.empty()) ShowValue();  // "Choose…" isn't what it has become
  return reason;
}

bool PropertyPanel::IsBeingTyped(bool unlessStored) {
  if (!fDialog.form || !DialogNameEquals(fDialog.form->GetEditedVariable(), kValue)) return false;
  const PropertyRow* row = FindRow(fShown, fChosen);
  return !unlessStored || !row || GetDialogEditedText(fDialog).View() != row->text;
}

std::string PropertyPanel::FinishTyping() {
  if (!IsBeingTyped(false) || GetDialogEditedText(fDialog).View() == fRefused) return {};
  return CommitDialogEntry(fDialog) ? TakeValue() : std::string();
}

void PropertyPanel::GiveUpTyping() {
  if (!IsBeingTyped(false)) return;
  fRefused.clear();
  ShowValue();
  GotoDialogObject(fDialog, kForm);
}

bool PropertyPanel::IsPressHeld() const {
  return fHeldPress != 0 && fDialog.event && fDialog.event->when == fHeldPress;
}

std::optional<std::string> PropertyPanel::HandleEvent(PView object, int32_t event) {
  if (IsPressHeld()) {
    if (DialogNameEquals(object, kList)) ShowRows();
    if (DialogNameEquals(object, kObjects)) ShowObjects();
    return {};
  }
  if (event == kEventClick) {
    const int32_t shown = GetDialogNumVariable(fDialog, kObjects);
    if (DialogNameEquals(object, kObjects)) SelectObject(shown);
    if (DialogNameEquals(object, kNext)) SelectObject(shown + 1);
    if (DialogNameEquals(object, kPrevious)) SelectObject(shown - 1);
  }
  if (DialogNameEquals(object, kList)) {
    const std::string before = fChosen;
    if (event == kEventClick || event == kEventSelectionChange) ChooseRow(event == kEventClick);
    return fChosen == before ? std::nullopt : std::optional<std::string>("");
  }
  const bool isOver = event == kEventLoseFocus || event == kEventClick;
  if (!isOver || !DialogNameEquals(object, kValue)) return {};
  const bool isByKey = fDialog.event && fDialog.event->what == kKeyDown;
  const bool isByMouse = fDialog.event && fDialog.event->what == kMouseDown;
  const std::string refused = fRefused;
  std::string reason = TakeValue();
  if (isByMouse && !reason.empty() && refused == fRefused) {  // he knows it, and goes on
    fRefused.clear();
    ShowValue();
    return "";
  }
  const char key = isByKey ? static_cast<char>(fDialog.event->message & 0xFF) : '\0';
  if (!reason.empty()) GotoDialogObject(fDialog, kValue);  // to be mended there
  if (!reason.empty() && isByMouse) fHeldPress = fDialog.event->when;
  if (reason.empty() && (key == kReturnCharacter || key == kEnterCharacter))
    GotoDialogObject(fDialog, kForm);  // whose keys are tools
  return reason;
}

}  // namespace zv
