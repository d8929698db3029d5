/*
 * Gives typed access by name to the variables of a dialog. Getters look the variable up and answer
 * zero or an empty value for a type that they don't take; most setters build a value of one type
 * and move it into the dialog's variables through Store. Arrays are special to the number setters,
 * which move the current element and leave the array in place. The list functions read a
 * variable's number as a reference to a list and have it checked before they use it.
 */
#include "lang/values/array_value.h"
#include "platform/base/numbers.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialogs/dialog_parts.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/views/lists/list_model.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

// Undefined when there is no such variable.
TypedValue Read(DialogContext& dialog, PView name) {
  TypedValue value;
  dialog.variables->FindVariable(name, value);
  return value;
}

OwnedValue NewValue(uint8_t type) {
  OwnedValue value;
  value.type = type;
  return value;
}

void Store(DialogContext& dialog, PView name, OwnedValue value) {
  dialog.variables->CreateVariable(name, std::move(value));
}

// Arrays take a number as their current element. False: the variable is no array.
bool SelectElement(DialogContext& dialog, PView name, int32_t element) {
  VariableEntry* entry = dialog.variables->FindVariableEntry(name);
  if (!entry || !IsArrayType(entry->value.type)) return false;
  // The stamp moves only with a real change: choosing element 3 where 3 is current already leaves
  // it as it was.
  if (entry->value.array.current != element) {
    entry->value.array.current = element;
    ++entry->changeStamp;
  }
  return true;
}

// Null when the variable holds none.
HList* ListOf(DialogContext& dialog, PView name) {
  // The variable holds the list as a number. A missing or text variable reads as 0 here, and
  // HListIsValid decides whether the address is used at all.
  auto* list = static_cast<HList*>(RefToAddr(GetDialogNumVariable(dialog, name)));
  return HListIsValid(list) ? list : nullptr;
}

std::string_view TextOf(const TypedValue& value) {
  return IsArrayType(value.type) ? ArrayElementText(value, value.array.current) : ValueText(value);
}

}  // namespace

// An array answers its current element, a real its whole part (2.9 gives 2), and a missing
// variable or another type 0.
int32_t GetDialogNumVariable(DialogContext& dialog, PView name) {
  const TypedValue value = Read(dialog, name);
  if (IsArrayType(value.type)) return value.array.current;
  if (value.type == kZvReal) return TruncToLong(value.real);
  return value.type == kZvLongint ? value.longint : 0;
}

void SetDialogNumVariable(DialogContext& dialog, PView name, int32_t number) {
  // An array has only its element moved and is done. Anything else gets a new longint, whatever
  // type it had.
  if (SelectElement(dialog, name, number)) return;
  OwnedValue value = NewValue(kZvLongint);
  value.longint = number;
  Store(dialog, name, std::move(value));
}

// Only reals and longints give a number; all other types, arrays included, give 0.
double GetDialogRealVariable(DialogContext& dialog, PView name) {
  const TypedValue value = Read(dialog, name);
  if (value.type == kZvReal) return value.real;
  return value.type == kZvLongint ? value.longint : 0;
}

void SetDialogRealVariable(DialogContext& dialog, PView name, double number) {
  // For an array the fraction is cut off: 2.7 selects element 2.
  if (SelectElement(dialog, name, TruncToLong(number))) return;
  OwnedValue value = NewValue(kZvReal);
  value.real = number;
  Store(dialog, name, std::move(value));
}

DateRecord GetDialogDateVariable(DialogContext& dialog, PView name) {
  const TypedValue value = Read(dialog, name);
  return value.type == kZvDate ? value.date : DateRecord{};
}

void SetDialogDateVariable(DialogContext& dialog, PView name, const DateRecord& date) {
  OwnedValue value = NewValue(kZvDate);
  value.date = date;
  Store(dialog, name, std::move(value));
}

int32_t GetDialogTimeVariable(DialogContext& dialog, PView name) {
  const TypedValue value = Read(dialog, name);
  // Seconds. A longint isn't taken for a time and gives 0.
  return value.type == kZvTime ? value.time : 0;
}

void SetDialogTimeVariable(DialogContext& dialog, PView name, int32_t seconds) {
  OwnedValue value = NewValue(kZvTime);
  value.time = seconds;
  Store(dialog, name, std::move(value));
}

// The result has room for 255 characters; GetDialogTextHandle is the way to longer texts.
PStr<255> GetDialogTextVariable(DialogContext& dialog, PView name) {
  return TextOf(Read(dialog, name));
}

void SetDialogTextVariable(DialogContext& dialog, PView name, PView text) {
  OwnedValue value;
  SetValueFromPString(text, value);
  Store(dialog, name, std::move(value));
}

OwnedHandle GetDialogTextHandle(DialogContext& dialog, PView name) {
  const TypedValue value = Read(dialog, name);
  // The view may point into value, which must therefore live until the handle has been made. Empty
  // text becomes null, so callers have to take null for "".
  const std::string_view text = TextOf(value);
  return text.empty() ? nullptr : OwnedHandle(NewHandleOf(text.data(), text.size()));
}

void SetDialogTextHandle(DialogContext& dialog, PView name, OwnedHandle text) {
  OwnedValue value;
  // A null handle counts as empty text, the counterpart of what GetDialogTextHandle answers.
  const auto size = text ? static_cast<size_t>(GetHandleSize(text.get())) : 0;
  SetValueFromText(text ? std::string_view(*text, size) : std::string_view(), value);
  Store(dialog, name, std::move(value));
}

void SetDialogPictureVariable(DialogContext& dialog, PView name, OwnedHandle picture) {
  OwnedValue value = NewValue(kZvPicture);
  // Braces are evaluated from left to right, so the size is read before release gives the handle
  // away. Swapping the two would measure a null handle.
  value.bytes = {picture ? GetHandleSize(picture.get()) : 0, picture.release()};
  Store(dialog, name, std::move(value));
}

void DefineDialogVariable(DialogContext& dialog, PView name, OwnedValue value, bool replace) {
  // Without replace, a variable that is there keeps its value, and the new one is dropped.
  if (replace || !DialogVariableExists(dialog, name)) Store(dialog, name, std::move(value));
}

bool DialogVariableExists(DialogContext& dialog, PView name) {
  return dialog.variables->FindVariableEntry(name) != nullptr;
}

bool GetDialogVariableValue(DialogContext& dialog, PView name, TypedValue& value) {
  return dialog.variables->FindVariable(name, value);
}

// True only when the state has changed. A variable that doesn't exist yet is created first, so
// that it can carry the state.
bool EnableDialogVariable(DialogContext& dialog, PView name, bool enable) {
  VariableEntry* entry = dialog.variables->FindVariableEntry(name);
  if (!entry) entry = dialog.variables->CreateVariable(name);
  // The flag means disabled, so a flag that differs from enable is right already. Enabling with
  // the flag false stops here; with the flag true it goes on, clears the flag and moves the stamp.
  if (!entry || entry->flag != enable) return false;
  entry->flag = !enable;
  ++entry->changeStamp;
  return true;
}

bool IsDialogVariableEnabled(DialogContext& dialog, PView name) {
  const VariableEntry* entry = dialog.variables->FindVariableEntry(name);
  // A variable that doesn't exist counts as disabled.
  return entry && !entry->flag;
}

std::vector<HListItem*> GetDialogListSelections(DialogContext& dialog, PView name) {
  std::vector<HListItem*> items;
  if (HList* list = ListOf(dialog, name)) {
    // The selection is read from the rows, so these have to be up to date first. The pointers that
    // are answered still belong to the list.
    HListRebuildIfNeeded(*list);
    for (const HListRow& row : list->rows) {
      if (row.item->isSelected) items.push_back(row.item.get());
    }
  }
  return items;
}

HListItem* GetDialogListSelection(DialogContext& dialog, PView name) {
  const std::vector<HListItem*> items = GetDialogListSelections(dialog, name);
  // With several selected, the one in the topmost row.
  return items.empty() ? nullptr : items.front();
}

int32_t CountDialogListSelection(DialogContext& dialog, PView name) {
  return static_cast<int32_t>(GetDialogListSelections(dialog, name).size());
}

void EditDialogListItem(DialogContext& dialog, PView name) {
  HList* list = ListOf(dialog, name);
  if (!list || !dialog.isOpen) return;
  GotoDialogObject(dialog, name);
  const WindowRef window = GetDialogWindow(dialog);
  const StPort port(window ? GetWindowPort(window) : nullptr);
  // Going to the object may have changed the variable, so it is read again, and editing starts
  // only if it still names the same list.
  if (ListOf(dialog, name) == list) HListEditSelectedItem(*list);
}

void EndDialogListEditing(DialogContext& dialog, HList& list) {
  // The dialog and the port of its window are current while the list ends its editing, since this
  // can be called from outside the dialog.
  const StDialogContext context(dialog);
  const WindowRef window = GetDialogWindow(dialog);
  const StPort port(window ? GetWindowPort(window) : nullptr);
  HListEndEditing(list);
}

bool DialogNameEquals(PView a, PView b) { return AreTextsEqual(a, b); }

}  // namespace zv
