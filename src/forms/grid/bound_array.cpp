/*
 * Looks up a variable of a form by scope and name, and keeps the entry it found so that asking
 * again costs little. Reading goes through Find, while Replace writes to the table itself. A
 * change is noticed by a stamp in the entry, which Changed raises and HasChanged compares with the
 * one it saw last.
 */
#include "forms/grid/bound_array.h"

#include "forms/model/runtime/form_context.h"
#include "lang/values/array_value.h"
#include "toolbox/core/text_compare.h"

namespace zv {

bool BoundVariable::IsSameAs(const VariableRef& other) const {
  return fVariable.scope == other.scope &&
         CompareKeyStrings(fVariable.name, other.name) == kTextsEqual;
}

// The kept entry is good as long as no variable was removed anywhere, which the counter tells. A
// null result is not kept, so a variable that appears later is found.
VariableEntry* BoundVariable::Find() const {
  if (!fForm || !HasName()) return nullptr;
  // Local ones belong to the call that runs.
  if (fEntry && fRemovals == gVariableRemovals && fVariable.scope != kLocalScope) return fEntry;
  VZvVariables* variables = fForm->GetVariableTable(fVariable.scope);
  fRemovals = gVariableRemovals;
  return fEntry = variables ? variables->FindVariableEntry(fVariable.name) : nullptr;
}

void BoundVariable::Replace(OwnedValue value) {
  VZvVariables* variables = fForm ? fForm->GetVariableTable(fVariable.scope) : nullptr;
  if (variables && HasName()) variables->CreateVariable(fVariable.name, std::move(value));
}

void BoundVariable::MakeArray(uint8_t arrayType, int16_t slotSize) {
  VariableEntry* entry = Find();
  // Whatever already has a value stays untouched.
  if (entry && entry->value.type != kZvUndefined) return;
  OwnedValue array;
  if (entry) {  // compiled code may have declared what it becomes
    // Tried on a copy, so the entry changes through Replace alone.
    CopyValue(entry->value, array);
    if (MaterializeCompiledArray(array)) return Replace(std::move(array));
    MakeUndefined(array);
  }
  if (MakeEmptyArray(array, arrayType, slotSize)) Replace(std::move(array));
}

bool BoundVariable::HasChanged() {
  const VariableEntry* entry = Find();
  const uint32_t stamp = entry ? entry->changeStamp : 0;
  const bool exists = entry != nullptr;
  // The first call reports a change, as the seen stamp starts at ~0. Existence is compared as
  // well, because a new variable with stamp 0 would look like a missing one.
  const bool hasChanged = stamp != fSeenStamp || exists != fHasExisted;
  fSeenStamp = stamp;
  fHasExisted = exists;
  return hasChanged;
}

void BoundVariable::Changed() {
  if (VariableEntry* entry = Find()) ++entry->changeStamp;
}

// An array without elements counts as none, so Count gives 0 for it.
TypedValue* BoundArray::Array() const {
  VariableEntry* entry = Find();
  return entry && IsArrayType(entry->value.type) && entry->value.array.elements ? &entry->value
                                                                                : nullptr;
}

TypedValue* BoundArray::Array(uint8_t arrayType) const {
  TypedValue* array = Array();
  return array && array->type == arrayType ? array : nullptr;
}

int32_t BoundArray::Count() const {
  const TypedValue* array = Array();
  return array ? array->array.count : 0;
}

}  // namespace zv
