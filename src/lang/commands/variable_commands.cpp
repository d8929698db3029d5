/*
 * Gives variables and parameters their declared types, tells the type of an argument, empties
 * variables, and builds and takes apart pointers. A declaration runs through DeclareAll, which
 * sends a target to its parameter slot or its variable entry; both ways meet in HasType and
 * ValueOfType, so declaring the same type again leaves the value alone and another type converts
 * it. A pointer keeps a bare name and a scope: PointerToVariable strips the prefix from a name,
 * and ResolvePointer puts one back. PointsNowhere is the check that has to pass before
 * ResolvePointer looks inside a pointer.
 */
#include "lang/commands/variable_commands.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "data/structure/tables.h"
#include "forms/model/runtime/form_object.h"
#include "lang/commands/object_args.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/vocabulary.h"
#include "lang/values/array_value.h"
#include "resources/lang/variable_commands.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr int16_t kBadElementInNameError = 77;

// --- Declaring ---

struct DeclaredType {
  uint8_t type = kZvUndefined;
  int16_t capacity = 0;  // of strings
};

// For strings the capacity is part of the type. A string of 20 declared with 20 again is left
// untouched; declared with 30 it is built anew from its text.
bool HasType(const TypedValue& value, const DeclaredType& declared) {
  return value.type == declared.type &&
         (value.type != kZvString || value.string.capacity == declared.capacity);
}

// The empty value of the type, or what the old one means in it.
OwnedValue ValueOfType(const DeclaredType& declared, const TypedValue& old) {
  // Pointers leave before the conversion: the old value has no meaning as one, so the new pointer
  // is nil.
  if (declared.type == kZvPointer) return PointerValue({});
  OwnedValue value;
  value.type = declared.type;
  // Clears twice the size of an integer64 from alpha on. Dates, booleans, pictures and BLOBs have
  // no case below, so these zeros are their empty value, whatever the old one was.
  std::memset(&value.alpha, 0, sizeof value.integer64 * 2);
  switch (declared.type) {
    case kZvReal: value.real = ValueToReal(old); break;
    case kZvLongint: value.longint = ValueToLongint(old); break;
    case kZvTime: value.time = ValueToLongint(old); break;
    case kZvInteger64: ConvertValue(old, value, BooleanNumbers::kKeptApart); break;
    // The capacity has to be there before the text goes in, which happens in the line shared with
    // kZvText.
    case kZvString: value.string = {declared.capacity, {}}; [[fallthrough]];
    case kZvText: SetValueFromText(ValueText(old), value); break;
    default: break;
  }
  return value;
}

// A slot that has the type already returns at once, so an argument passed by the caller survives
// the declaration of its parameter. Otherwise the old value is read for the conversion before the
// slot is overwritten.
void DeclareSlot(OwnedValue& slot, const DeclaredType& declared) {
  if (HasType(slot, declared)) return;
  slot = ValueOfType(declared, slot);
  slot.flags = 1;
}

// A number below 0 means the parameter of that number and all behind it.
void DeclareParameters(const CommandParams& params, int16_t parameter,
                       const DeclaredType& declared) {
  // With 3 only slot 3 is declared. With -3 the loop starts at 3 as well, but goes on until
  // SlotOfParameter gives null. A parameter without a slot ends it at once.
  const auto first = static_cast<int16_t>(std::abs(parameter));
  for (int16_t n = first; OwnedValue* slot = SlotOfParameter(params, n); ++n) {
    DeclareSlot(*slot, declared);
    if (parameter >= 0) return;
  }
}

// A scope without variables is passed over silently. For a name that is not there yet, the
// conversion starts from an empty value.
void DeclareVariable(const VariableRef& variable, const DeclaredType& declared) {
  VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
  if (!variables) return;
  const VariableEntry* before = variables->FindVariableEntry(variable.name);
  if (before && HasType(before->value, declared)) return;
  static const OwnedValue nothing;
  // The new value is complete before CreateVariable is called, since it is made from what the
  // entry of the same name still holds.
  OwnedValue value = ValueOfType(declared, before ? before->value : nothing);
  if (VariableEntry* entry = variables->CreateVariable(variable.name, std::move(value)))
    entry->typed = true;
}

// Counting starts at 1, as arguments are numbered in commands; args itself starts at 0. Targets
// that are neither parameters nor variables are skipped without an error.
void DeclareAll(const CommandParams& params, const DeclaredType& declared, int first = 1) {
  for (int n = first; n <= params.Count(); ++n) {
    const CommandArgument& target = params.args[n - 1];
    if (target.kind == CommandArgument::kParameter)
      DeclareParameters(params, target.parameter, declared);
    else if (target.kind == CommandArgument::kVariable)
      DeclareVariable(target.variable, declared);
  }
}

template <uint8_t kType>
void Declare(CommandParams& params) {
  DeclareAll(params, {kType});
}

void DeclareString(CommandParams& params) {
  // 0 becomes 1 and 300 becomes 255, the most that a length byte can tell. The length is argument
  // 1, so the targets start at 2.
  const auto capacity = static_cast<int16_t>(std::clamp(ArgLongint(params, 1), 1, 255));
  DeclareAll(params, {kZvString, capacity}, 2);
}

// --- Types ---

// Asking for an element never fails: all have the type that their array gives them.
uint8_t TypeOfArgument(const CommandParams& params) {
  // A field is answered by its argument type alone and needs no place.
  if (params.args[0].kind == CommandArgument::kField) return GetArgumentType(params, 1);
  const ArgumentPlace place = PlaceOfArgument(params, 1, TargetUse::kRead);
  if (!place.value) return kZvUndefined;
  // The whole array has its own array type; with an element named, the answer is the type of the
  // elements. The element's number is not compared with the size here.
  const ArrayTypeInfo* array = GetArrayType(place.value->type);
  return array && place.element != kNoElement ? array->element : place.value->type;
}

// As methods number them: a picture has the type of its field.
void TypeOf(CommandParams& params) {
  const uint8_t type = TypeOfArgument(params);
  SetResultNumber(params, type == kZvPicture ? uint8_t{kPictureField} : type);
}

void ParameterCount(CommandParams& params) {
  // Slot 0 is not counted: three slots mean two parameters. The test for 0 comes first because the
  // size is unsigned and 0 - 1 would wrap to a huge number.
  const size_t slots = params.statementContext ? params.statementContext->parameters.size() : 0;
  SetResultNumber(params, slots > 0 ? static_cast<double>(slots - 1) : 0);
}

void ClearVariable(CommandParams& params) {
  if (!HasArg(params, 1)) return;
  // An argument that is no variable is an expression, and its text is the name of a process
  // variable. That one is deleted altogether, while a variable named directly keeps its entry and
  // only loses its value.
  if (params.args[0].kind != CommandArgument::kVariable) {
    VZvVariables* variables = GetVariablesOfScope(kProcessScope);
    if (variables) variables->DeleteVariable(GetValueText80(ArgValue(params, 1)));
    return;
  }
  // A copy, so that working out the element leaves the argument of the statement as it was.
  VariableRef variable = params.args[0].variable;
  ResolveElement(variable);
  VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
  VariableEntry* entry = variables ? variables->FindVariableEntry(variable.name) : nullptr;
  if (!entry) return;
  // The stamp goes up for any entry that was found, even if the element turns out to lie outside
  // the array and nothing is released.
  ++entry->changeStamp;
  const int32_t element = variable.element;
  if (element == kNoElement) return ClearValue(entry->value);
  // Element 0 counts as well: with ten elements, 0 to 10 are emptied and 11 is ignored. Both ends
  // of the range are the same, so just one element goes.
  if (element >= 0 && element <= GetArraySize(entry->value))
    ReleaseElements(entry->value, element, element);
}

// --- Pointers ---

bool PointsNowhere(const TypedValue& value) {
  // A value that is no pointer counts as nowhere, so a caller that got false may follow the
  // handle. For fields both numbers have to be 0: table 3 with field 0 does point somewhere.
  if (value.type != kZvPointer || !value.pointer) return true;
  const ZvPointer& pointer = *HPtr<ZvPointer>(value.pointer);
  if (pointer.isVariable) return pointer.name[0] == 0;
  return pointer.field.table == 0 && pointer.field.field == 0;
}

// The number in braces at the end of a name, which is cut off. False: the braces hold none.
bool TakeElement(std::string& name, int32_t& element) {
  // Without braces the element stays as the caller set it. From "a{12}" come the name "a" and 12,
  // while "a{}", "a{-1}" and "a}" are refused with name and element unchanged.
  const size_t open = name.find('{'), close = name.find('}');
  if (open == std::string::npos && close == std::string::npos) return true;
  if (open == std::string::npos || close == std::string::npos || close < open) return false;
  const std::string digits = name.substr(open + 1, close - open - 1);
  const bool isNumber = !digits.empty() && std::ranges::all_of(digits, [](char character) {
    return character >= '0' && character <= '9';
  });
  if (!isNumber) return false;
  // The digits fit into 31 characters because the caller has cut the whole name to that length.
  element = PStringToLong(PStr<31>(digits));
  name.resize(open);
  return true;
}

bool TakePrefix(std::string& name, std::string_view prefix) {
  // Every text starts with an empty prefix. Without this test, an empty symbol would turn each
  // name into an interprocess one.
  if (prefix.empty() || !name.starts_with(prefix)) return false;
  name.erase(0, prefix.size());
  return true;
}

void PointerToVariable(CommandParams& params) {
  constexpr std::string_view kTypedPrefix = "<>", kStoredPrefix = "\xD7";
  // The cut comes first, so a prefix and the braces count among the 31 characters.
  std::string name(ArgText(params, 1).substr(0, 31));
  ZvPointer pointer{};
  pointer.isVariable = true;
  pointer.element = kNoElement;
  if (!TakeElement(name, pointer.element)) RaiseError(params, kBadElementInNameError);
  // The first spelling that matches is removed and the others are not tried, so one prefix at most
  // is lost. A name without any belongs to the process.
  const bool isShared = TakePrefix(name, kTypedPrefix) || TakePrefix(name, kStoredPrefix) ||
                        TakePrefix(name, SymbolText(kInterprocessSymbol));
  pointer.scope = isShared ? kInterprocessScope : kProcessScope;
  PBuffer(pointer.name).Assign(PStr<31>(name));
  params.result = PointerValue(pointer);
}

void PointerToObject(CommandParams& params) {
  const StatementContext* statement = params.statementContext;
  params.result = PointerValue(GetFormObjectPointer(statement ? statement->object : nullptr));
}

void IsNilPointer(CommandParams& params) {
  SetResultBoolean(params, PointsNowhere(ArgValue(params, 1)));
}

// The counterpart of stripping the prefix. An interprocess name gets the symbol of the vocabulary,
// however it was spelled when the pointer was made; a process name gets none.
std::string NameWithPrefix(const ZvPointer& pointer) {
  const std::string name(std::string_view(PView(pointer.name)));
  if (pointer.scope == kLocalScope) return std::string(SymbolText(kLocalSymbol)) + name;
  if (pointer.scope == kInterprocessScope)
    return std::string(SymbolText(kInterprocessSymbol)) + name;
  return name;
}

void ResolvePointer(CommandParams& params) {
  std::string name;
  // These stay for a nil pointer, so the three arguments are still written, as an empty name, 0
  // and 0. A pointer to a field leaves the name empty; one to a variable has 0 as its field.
  int32_t tableOrElement = 0, field = 0;
  if (!PointsNowhere(ArgValue(params, 1))) {
    const ZvPointer& pointer = *HPtr<ZvPointer>(ArgValue(params, 1).pointer);
    if (pointer.isVariable) name = NameWithPrefix(pointer);
    tableOrElement = pointer.isVariable ? pointer.element : pointer.field.table;
    field = pointer.isVariable ? 0 : pointer.field.field;
  }
  // Everything was taken out of the pointer before this first write, since one of these arguments
  // may be the variable that holds the pointer.
  SetVariableArgumentString(params, 2, name);
  SetArgumentLongint(params, 3, tableOrElement);
  SetArgumentLongint(params, 4, field);
}

}  // namespace

// Integer and number declarations make longints too; of the declaring commands only
// kDeclareLongIntegerCommand makes a 64-bit value.
void InstallVariableCommands() {
  RegisterCommand(kClearVariableCommand, ClearVariable);
  RegisterFunction(kParameterCountCommand, ParameterCount);
  RegisterCommand(kDeclareLongintCommand, Declare<kZvLongint>);
  RegisterCommand(kDeclareIntegerCommand, Declare<kZvLongint>);
  RegisterCommand(kDeclareTextCommand, Declare<kZvText>);
  RegisterCommand(kDeclareRealCommand, Declare<kZvReal>);
  RegisterCommand(kDeclarePictureCommand, Declare<kZvPicture>);
  RegisterCommand(kDeclareStringCommand, DeclareString);
  RegisterFunction(kTypeOfCommand, TypeOf);
  RegisterCommand(kDeclarePointerCommand, Declare<kZvPointer>);
  RegisterCommand(kPointerToVariableCommand, PointerToVariable);
  RegisterCommand(kDeclareBooleanCommand, Declare<kZvBoolean>);
  RegisterCommand(kDeclareTimeCommand, Declare<kZvTime>);
  RegisterCommand(kDeclareDateCommand, Declare<kZvDate>);
  RegisterCommand(kPointerToCurrentObjectCommand, PointerToObject);
  RegisterFunction(kIsNilPointerCommand, IsNilPointer);
  RegisterCommand(kDeclareNumberCommand, Declare<kZvLongint>);
  RegisterCommand(kDeclareLongIntegerCommand, Declare<kZvInteger64>);
  RegisterCommand(kResolvePointerCommand, ResolvePointer);
  RegisterCommand(kDeclareBLOBCommand, Declare<kZvBlob>);
}

}  // namespace zv
