#include "forms/model/runtime/combo_box.h"

#include "forms/look/look_context.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "lang/interp/process/array_element.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

Rect VFormObject_ComboBox::TextRect() { return VIObj(*this).GetPopupTextRect(); }

void VFormObject_ComboBox::AttachToWindow(int32_t) {
  if (!IsInIdleRow() && !IsHidden()) MakeEditor(TextRect());
}

void VFormObject_ComboBox::OnHiddenChanged(bool hidden) {
  if (VFilteredTextEdit* editor = Editor()) {
    editor->SetOption(kTextVisible, !hidden);
  } else if (!hidden && IsOnCurrentPage()) {
    AttachToWindow(0);
  }
}

void VFormObject_ComboBox::OnMoved(const Rect&, const Rect&) {
  VFilteredTextEdit* editor = Editor();
  if (!editor) return;
  const VNoDrawFrameTextEdit quiet(editor);
  const Rect area = TextRect();
  editor->SetPosition(area.left, area.top, Redraw::kNone);
  editor->SetSize(area.right - area.left, area.bottom - area.top, Redraw::kNone);
}

void VFormObject_ComboBox::LoadEditor(bool) {
  VFilteredTextEdit* editor = Editor();
  if (!editor) return;
  const VNoDrawFrameTextEdit quiet(editor);
  TypedValue value;
  GetValue(value);
  VText text;
  GetElementDisplayText(*this, value, ChosenElement(value), text);
  editor->SetText(text);
  editor->SetAlignment(AlignmentOf(GetJustification()));
  editor->SetModified(false);
}

void VFormObject_ComboBox::Draw(VPainter* painter, bool) {
  if (IsHidden() || GetFormatText() == "!") return;
  const StNormalizeDrawingState state;
  VIObj look(*this);
  look.focused = IsFocused() && IsFormWindowActive(GetContext());
  look.Draw();
  if (Editor()) DrawEditor(painter);
}

bool VFormObject_ComboBox::RefreshValue(bool force) {
  if (!HasValueChanged(true)) return false;
  LoadEditor(false);
  if (IsFocused()) SelectAll();
  InvalidateVisible(force);
  return true;
}

// --- Choosing ---

// In the variable's own array.
bool VFormObject_ComboBox::StoreEntry(const std::function<void(TypedValue& array)>& change) {
  VZvVariables* variables =
      GetContext().GetVariableTable(Active()->isInterprocess ? kInterprocessScope : kProcessScope);
  VariableEntry* variable = variables ? variables->FindVariableEntry(Active()->variable) : nullptr;
  if (!variable || !IsChoiceArray(variable->value)) return false;
  change(variable->value);
  variables->SetVariableEntryMarks(*variable, {.stamp = variable->changeStamp + 1});
  return true;
}

void VFormObject_ComboBox::TakeChoice() {
  StoreEntry([](TypedValue& array) {
    TypedValue chosen;
    GetArrayElementValue(array, array.array.current, kNoElement, chosen);
    SetArrayElementValue(array, 0, kNoElement, chosen);
    ReleaseElementValue(chosen);
  });
  HasValueChanged(true);
  LoadEditor(false);
  SetModified(true);
  SelectAll();
  InvalidateVisible(false);
}

void VFormObject_ComboBox::Click(VClic& click) {
  const Point press{static_cast<int16_t>(click.GetY()), static_cast<int16_t>(click.GetX())};
  const Rect text = TextRect();
  const ObjectGuard guard(this);
  if (PtInRect(press, &text)) {
    if (Editor()) Editor()->Click(click);
    return;
  }
  if (!RunDropDownList(*this, GetWindowRect()) || !guard) return;
  TakeChoice();
  RunStandardAction(click.IsDoubleClick() ? kEventDoubleClick : kEventClick);
  if (guard) CallObjectMethod(kEventTextChange);
}

void VFormObject_ComboBox::KeyDown(const EventRecord& event) {
  const char key = static_cast<char>(event.message & 0xFF);
  if (key != kUpArrowCharacter && key != kDownArrowCharacter) {
    ScrollIntoView();
    return TextKeyDown(event);
  }
  TypedValue value;
  GetValue(value);
  const int32_t step = key == kUpArrowCharacter ? -1 : 1;
  if (IsDisabled() || !ChooseElement(*this, NextElement(*this, value, ChosenElement(value), step)))
    return;
  TakeChoice();
  const ObjectGuard guard(this);
  CallObjectMethod(kEventBeforeKey);
  if (guard) CallObjectMethod(kEventTextChange);
}

// What was typed becomes element 0, which is then the choice.
bool VFormObject_ComboBox::Validate(bool) {
  EntryHost* host = GetEntryHost();
  if (!host || !Editor() || !IsModified()) return true;
  VText typed;
  Editor()->GetInputCharacters(typed);
  PStr<255> characters;
  typed.ToPString(characters);
  bool accepted = true;
  const DisplayAttributes* limits = GetOrCreateEditHandle(false);
  StoreEntry([&](TypedValue& array) {
    TypedValue entry;
    GetArrayElementValue(array, 0, kNoElement, entry);
    accepted = ConvertEntryToValue(characters.View(), entry, limits, EntryMessages::kNone);
    if (accepted) {
      SetArrayElementValue(array, 0, kNoElement, entry);
      array.array.current = 0;
    }
    ReleaseElementValue(entry);
  });
  const ObjectGuard guard(this);
  if (accepted && IsFocused()) {
    host->ExecuteEvent(kEventDataChange, this, &GetContext());
    if (!guard) return true;
  }
  SetModified(!accepted);
  return accepted;
}

}  // namespace zv
