/*
 * Lets plug-ins read, write and create variables, follow pointers to variables and fields, load
 * fields of a selection into arrays, and declare, sort and compare. Values mostly travel as a
 * TypedValue whose address stands in the call's handle. Reading hands the plug-in a copy, while
 * writing goes through TakeValueOfCall, which takes the value over unless it is on loan. Writing
 * through pointers and loading selections run between BeginLanguageWork and EndLanguageWork, so
 * that their errors reach the call.
 */
#include "plugins/services/services.h"

#include <algorithm>
#include <span>

#include "data/records/field_conversion.h"
#include "data/records/selection_arrays.h"
#include "data/structure/tables.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/values/field_value.h"
#include "lang/values/array_value.h"
#include "lang/values/given_value.h"
#include "plugins/array_sorting.h"
#include "plugins/plugin_call.h"
#include "plugins/services/table_service.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

using Call = HostCallBlock;

TypedValue* ValueOfCall(Call& call) { return AtAddress<TypedValue>(call.handle); }

// The variable takes over what the value owns, but for what the plug-in only has on loan.
OwnedValue TakeValueOfCall(Call& call) {
  // A lent value still belongs to somebody else, so the variable gets a copy. Taking it over would
  // leave two owners of one handle.
  TypedValue& value = *ValueOfCall(call);
  return IsLentToPlugin(HandleOfValue(value)) && IsSoundValue(value) ? OwnedValue::CopyOf(value)
                                                                     : TakeGivenValue(value);
}

// --- Variables by name ---

template <uint8_t kScope>
void ReadVariable(Call& call, int16_t) {
  // Only looked at, not owned: the plug-in gets a copy below, which it can change or release
  // without touching the variable.
  TypedValue shared;
  GetVariableByName(kScope, PView(call.text), shared);
  GiveValue(OwnedValue::CopyOf(shared), *ValueOfCall(call));
}

// What the variable held is released with the new value, so that the plug-in need not ask for it.
template <uint8_t kScope>
void WriteVariable(Call& call, int16_t) {
  SetVariableByName(kScope, PView(call.text), TakeValueOfCall(call));
}

// The prefix decides the scope and isn't part of the name: "<>total" becomes total among the
// interprocess variables, while plain "total" is a process variable.
VariableRef VariableOfName(PView name) {
  constexpr std::string_view kDiamond = "\xD7", kBrackets = "<>";
  for (const std::string_view prefix : {kDiamond, kBrackets}) {
    if (name.starts_with(prefix))
      return {.name = PView(name.substr(prefix.size())), .scope = kInterprocessScope};
  }
  return {.name = name, .scope = kProcessScope};
}

void CreateVariable(Call& call, int16_t) {
  const VariableRef variable = VariableOfName(PView(call.text));
  PBuffer(call.text).Assign(variable.name);
  VZvVariables* variables = GetVariablesOfScope(variable.scope);
  if (!variables || variables->FindVariableEntry(variable.name)) return;
  const auto type = static_cast<uint8_t>(call.long1);
  OwnedValue value;
  if (IsArrayType(type)) {
    // The slots get the same capacity of 255 that a single string gets below.
    MakeEmptyArray(value, type, SlotSizeOfCapacity(255));
  } else {
    value.type = type;
    value.array = {};  // no type owns anything then
    if (type == kZvString) value.string.capacity = 255;
    // A type that isn't sound with empty contents ends up as an undefined value instead of an
    // error.
    if (!IsSoundValue(value)) MakeUndefined(value);
  }
  variables->CreateVariable(variable.name, std::move(value));
}

// --- Through pointers ---

const ZvPointer* PointerOfCall(Call& call) {
  const auto* pointer = AtAddress<const ZvPointer>(call.long1);
  // The pointer comes from the plug-in's memory, so a kind other than 0 or 1 is refused before
  // anything else in it is used.
  const bool isSound = pointer && pointer->isVariable <= 1;
  if (!isSound) call.error = kZvNoSuchService;
  return isSound ? pointer : nullptr;
}

VariableRef VariableOf(const ZvPointer& pointer) {
  // Limits the name to what fits behind its length byte, so that a length byte that is too large
  // doesn't lead beyond the array.
  return {.name = PView(pointer.name).substr(0, sizeof pointer.name - 1),
          .element = pointer.element,
          .scope = pointer.scope,
          .call = pointer.call};
}

bool IsKnownTable(const ZvPointer& pointer, Call& call) {
  // Table 0 passes as well. ReadPointer then relies on ResolveFieldToken and, if that finds no
  // place, returns with an undefined value and no error.
  const bool isKnown = pointer.field.table >= 0 && pointer.field.table <= CountTables();
  if (!isKnown) call.error = kZvNoSuchTable;
  return isKnown;
}

void ReadPointer(Call& call, int16_t) {
  TypedValue& target = *ValueOfCall(call);
  // Done before the first check, so that each early return leaves the plug-in with an undefined
  // value and not with leftovers.
  MakeUndefined(target);
  const ZvPointer* pointer = PointerOfCall(call);
  if (!pointer) return;
  OwnedValue value;
  if (pointer->isVariable) {
    VariableRef variable = VariableOf(*pointer);
    TypedValue found;
    GetParameterValueOfRef(variable, found);
    // The copy has to be made before ResetValueForRef gets the found value back.
    value = OwnedValue::CopyOf(found);
    ResetValueForRef(variable, found);
  } else if (IsKnownTable(*pointer, call)) {
    const FieldPlace place = ResolveFieldToken(pointer->field);
    if (!place) return;
    // The value takes on the field's type first, because the read is told to keep the type it
    // finds.
    MakeEmptyFieldValue(place.definition.Field(place.field).type, value);
    call.error = ReadFieldReference(pointer->field, value, {}, FieldRead::kKeepType);
  }
  GiveValue(std::move(value), target);
}

void WritePointer(Call& call, int16_t) {
  const ZvPointer* pointer = PointerOfCall(call);
  if (!pointer) return;
  // From here on a value that isn't on loan is used up, even if the table turns out to be unknown.
  // After a refused pointer it stays with the plug-in.
  OwnedValue value = TakeValueOfCall(call);
  BeginLanguageWork();
  if (pointer->isVariable) {
    VariableRef variable = VariableOf(*pointer);
    SetParameterValueOfRef(variable, std::move(value));
  } else if (IsKnownTable(*pointer, call)) {
    AssignFieldReference(pointer->field, value);
  }
  // An unknown table's error survives this, as an error already in the call is kept.
  EndLanguageWork(call);
}

// --- Fields of a selection as arrays ---

// 0 or an error.
int16_t AddFields(const ZvArrayRequest& request, ACVCritArray& arrays) {
  for (const auto& [table, field] :
       std::span(request.fields, std::max<int16_t>(request.fieldCount, 0))) {
    // The first unknown table or field ends the whole request. The caller then returns before any
    // record is read.
    const TableDefinition definition = GetTable(table);
    if (!definition) return kZvNoSuchTable;
    if (!definition.HasField(field)) return kZvNoSuchField;
    arrays.AddValueEntry({}, table, field);
  }
  return 0;
}

void SelectionToArrays(Call& call, int16_t) {
  // The handle brings the address of the request and later carries the answer. It is cleared at
  // once, so that a failed call doesn't return the request's address as if it were a result.
  const auto& request = *AtAddress<const ZvArrayRequest>(std::exchange(call.handle, 0));
  if (!GetTable(request.table)) {
    call.error = kZvNoSuchTable;
    return;
  }
  ACVCritArray arrays(request.table);
  call.error = AddFields(request, arrays);
  if (call.error != 0) return;
  constexpr int32_t kAll = 2000000000;
  // A first record of 0 or less asks for the whole selection and ignores the count. Otherwise the
  // range is counted from 0 and includes its end: first 11 with count 10 gives 10 to 19, and count
  // 0 gives 10 to 9, which is empty.
  const bool isWhole = request.first <= 0;
  BeginLanguageWork();
  arrays.SelectionToArrays(isWhole ? 0 : request.first - 1,
                           isWhole ? kAll : request.first - 2 + std::max(request.count, 0),
                           ACVCritArray::kSilent);
  EndLanguageWork(call);
  if (call.error != 0) return;

  // The same lower limit as in AddFields, so entry i belongs to the i-th field of the request.
  const int16_t count = std::max<int16_t>(request.fieldCount, 0);
  OwnedHandle values(NewHandle(static_cast<Size>(count * sizeof(TypedValue))));
  if (!values) {
    call.error = kZvNoMemory;
    return;
  }
  for (int16_t i = 0; i < count; ++i) {
    const TypedValue* array = arrays.GetEntryValue(i);
    // A missing entry is given as a default value, because the new block starts with undefined
    // contents and each slot must be filled.
    GiveValue(array ? OwnedValue::CopyOf(*array) : OwnedValue(), HPtr<TypedValue>(values.get())[i]);
  }
  // The plug-in now owns the block and the copies in it; nothing here releases them any more.
  call.handle = GiveAway(std::move(values));
}

// --- Values themselves ---

void DeclareArray(Call& call, int16_t) {
  TypedValue& value = *AtAddress<TypedValue>(call.long1);
  const ArrayDeclaration declaration{.type = static_cast<uint8_t>(call.long2),
                                     .count = static_cast<int32_t>(call.long3),
                                     .stringLength = static_cast<int16_t>(call.long4),
                                     .quiet = true};
  // The array is declared in place, so long1 must point to a value that is already set up. One
  // that isn't sound is left alone, and both failures give the same error.
  if (!IsSoundValue(value) || !DeclareArrayValue(value, declaration)) call.error = kZvNoMemory;
}

void CompareVariables(Call& call, int16_t) {
  // Answers 1 or 0 in long1. Both the flags and the names must agree, and the names are compared
  // as keys, not byte by byte.
  call.long1 = call.flag1 == call.flag2 &&
               CompareKeyStrings(PView(call.text), PView(call.name)) == kTextsEqual;
}

// The scope is a template argument because an entry holds a plain function, which can't carry a
// scope along.
constexpr HostService kServices[] = {
    {kZvReadVariable, ReadVariable<kProcessScope>, true, &Call::handle},
    {kZvWriteVariable, WriteVariable<kProcessScope>, true, &Call::handle},
    {kZvReadInterprocess, ReadVariable<kInterprocessScope>, false, &Call::handle},
    {kZvWriteInterprocess, WriteVariable<kInterprocessScope>, false, &Call::handle},
    {kZvCreateVariable, CreateVariable},
    {kZvReadPointer, ReadPointer, false, &Call::handle},
    {kZvWritePointer, WritePointer, false, &Call::handle},
    {kZvSelectionToArrays, SelectionToArrays, false, &Call::handle},
    {kZvSortArrays, [](Call& call, int16_t) { SortArraysOfCall(call); }},
    {kZvDeclareArray, DeclareArray, false, &Call::long1},
    {kZvSameVariable, CompareVariables},
};

}  // namespace

void InstallValueServices() { RegisterHostServices(kServices); }

}  // namespace zv
