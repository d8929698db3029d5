/*
 * Lets commands read and change what their arguments name: a field, a variable or its element, a
 * parameter of the running method, or a plain value. PlaceOfArgument finds the storage of
 * variables and parameters, and ArgTarget narrows that to whole values and rows; fields go through
 * their own reference instead. The setters for booleans, dates and times wrap their value and hand
 * it to SetArgumentValue, which lets TrySetArgumentValue store or convert it and otherwise leaves
 * the target empty or raises an error.
 */
#include "lang/interp/run/target_args.h"

#include "data/structure/tables.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/values/field_value.h"
#include "net/link/language_host.h"
#include "platform/base/numbers.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr int16_t kNoVariableError = 30;

// What the variable or the element holds, while this lives.
class ValueOfVariable {
 public:
  explicit ValueOfVariable(VariableRef& variable) : fVariable(variable) {
    GetParameterValueOfRef(variable, fValue);
  }
  // The value goes back to the reference it came from, so whoever wants to keep it must copy it
  // while this object lives.
  ~ValueOfVariable() { ResetValueForRef(fVariable, fValue); }
  ValueOfVariable(const ValueOfVariable&) = delete;
  ValueOfVariable& operator=(const ValueOfVariable&) = delete;

  const TypedValue& operator*() const { return fValue; }
  const TypedValue* operator->() const { return &fValue; }

 private:
  const VariableRef& fVariable;
  TypedValue fValue;
};

bool IsParameter(const CommandParams& params, int n) {
  return HasArg(params, n) && params.args[n - 1].kind == CommandArgument::kParameter;
}

bool IsField(const CommandParams& params, int n) {
  return HasArg(params, n) && params.args[n - 1].kind == CommandArgument::kField;
}

uint8_t TypeOfField(const CommandParams& params, const ZvFieldReference& field) {
  const FieldPlace place = ResolveFieldToken(field, StatementTable(params));
  return place ? place.definition.Field(place.field).type : uint8_t{kZvUndefined};
}

// A string slot isn't cleared, as that would lose its type; any other content is released before
// the text takes its place.
void SetSlotText(TypedValue& slot, std::string_view text) {
  if (slot.type != kZvString) ClearValue(slot);
  SetValueFromText(text, slot);
}

// A slot that isn't a longint becomes a real, so 5 put into a text parameter is stored as 5.0.
void SetSlotLongint(TypedValue& slot, int32_t number) {
  if (slot.type == kZvLongint) {
    slot.longint = number;
    return;
  }
  ClearValue(slot);
  slot.type = kZvReal;
  slot.real = number;
}

// Reading leaves a missing variable missing, while changing creates it. Null for reading is
// therefore an ordinary answer and no error.
VariableEntry* FindVariable(VariableRef& variable, TargetUse use) {
  if (variable.element != kNoElement) ResolveElement(variable);
  VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
  if (!variables) return nullptr;
  VariableEntry* entry = variables->FindVariableEntry(variable.name);
  return entry || use == TargetUse::kRead ? entry : variables->CreateVariable(variable.name);
}

// Works on a copy of the reference, so that resolving the element leaves the argument itself as it
// was.
ArgumentPlace PlaceOfVariable(VariableRef variable, TargetUse use) {
  VariableEntry* entry = FindVariable(variable, use);
  if (!entry) return {};
  // Counts a change as soon as the place is asked for with kChange, before anything is written to
  // it.
  entry->changeStamp += use == TargetUse::kChange;
  TypedValue& value = entry->value;
  // Outside two-dimensional arrays the whole variable is the place, with the element number beside
  // it. In a two-dimensional one the row is the place: for element 3 and second element 2 the
  // answer is row 3 with element 2.
  if (value.type != kZvArray2D || variable.element == kNoElement)
    return {&value, variable.element, entry->typed && value.type != kZvUndefined};
  // Row 0 exists beside the rows 1 to count, so both ends are allowed.
  if (variable.element < 0 || variable.element > value.array.count) return {};
  return {&RowAt(value, variable.element), variable.secondElement};
}

// Answers false so that it can stand behind || after a call that failed, and pass the failure on.
bool ReportNoRoom() {
  constexpr int16_t kNoRoomForArray = 62;
  gLanguageHost.ReportError(kNoRoomForArray, LastError);
  return false;
}

// Empties before it resizes, so that no old element is left among those that the command is to
// fill.
TypedValue* PrepareArray(const CommandParams& params, int n, int32_t count,
                         void (*empty)(TypedValue&)) {
  TypedValue* array = ArgTarget(params, n, TargetUse::kChange);
  if (!array) return nullptr;
  empty(*array);
  return ResizeArrayValue(*array, count) || ReportNoRoom() ? array : nullptr;
}

}  // namespace

// A missing argument gives null quietly; one that is there but is no variable raises an error as
// well. Callers that also accept parameters test for those first.
VariableRef* GetCommandArgument(const CommandParams& params, int n) {
  if (!HasArg(params, n)) return nullptr;
  CommandArgument& argument = params.args[n - 1];
  if (argument.kind == CommandArgument::kVariable) return &argument.variable;
  RaiseError(params, kNoVariableError);
  return nullptr;
}

OwnedValue* SlotOfParameter(const CommandParams& params, int16_t parameter) {
  return params.statementContext ? params.statementContext->Parameter(parameter) : nullptr;
}

// Goes from the special to the general: a field is read from its record, a variable through its
// reference, which covers single elements, and a parameter from its slot. What remains, also a
// parameter without a slot, gives the argument's own value.
OwnedValue GetArgumentValue(const CommandParams& params, int n) {
  OwnedValue value;
  if (IsField(params, n)) {
    ReadFieldForCode(params.args[n - 1].field, value, StatementTable(params), FieldRead::kKeepType);
  } else if (HasArg(params, n) && params.args[n - 1].kind == CommandArgument::kVariable) {
    // The temporary lives to the end of this statement, so the copy is made before the value is
    // given back.
    return OwnedValue::CopyOf(*ValueOfVariable(params.args[n - 1].variable));
  } else if (const TypedValue* slot = ArgTarget(params, n, TargetUse::kRead)) {
    return OwnedValue::CopyOf(*slot);
  } else {
    return OwnedValue::CopyOf(ArgValue(params, n));
  }
  return value;
}

uint8_t GetArgumentType(const CommandParams& params, int n) {
  if (!HasArg(params, n)) return kZvUndefined;
  CommandArgument& argument = params.args[n - 1];
  if (argument.kind == CommandArgument::kField) return TypeOfField(params, argument.field);
  if (argument.kind == CommandArgument::kVariable) return ValueOfVariable(argument.variable)->type;
  const TypedValue* slot = ArgTarget(params, n, TargetUse::kRead);
  return slot ? slot->type : argument.value.type;
}

std::optional<int32_t> GetVariableArgumentLongint(const CommandParams& params, int n) {
  VariableRef* variable = GetCommandArgument(params, n);
  if (!variable) return std::nullopt;
  const ValueOfVariable value(*variable);
  if (value->type == kZvReal) return TruncToLong(value->real);
  // A time is read through the longint member, so it comes out as its number of seconds.
  if (value->type == kZvLongint || value->type == kZvTime) return value->longint;
  return std::nullopt;
}

void SetVariableArgumentString(const CommandParams& params, int n, std::string_view text) {
  // Cut before the kinds part ways, so that the limit holds for parameters and variables alike.
  text = text.substr(0, kMaxCombinedText);
  if (IsParameter(params, n)) {
    if (TypedValue* slot = ArgTarget(params, n, TargetUse::kChange)) SetSlotText(*slot, text);
  } else if (VariableRef* variable = GetCommandArgument(params, n)) {
    const OwnedHandle characters(NewText(text).characters);
    SetVariableRefTextFromHandle(*variable, characters.get());
  }
}

void SetArgumentTextHandle(const CommandParams& params, int n, Handle text) {
  if (text) SetVariableArgumentString(params, n, {*text, static_cast<size_t>(GetHandleSize(text))});
}

void SetArgumentLongint(const CommandParams& params, int n, int32_t number) {
  if (IsParameter(params, n)) {
    if (TypedValue* slot = ArgTarget(params, n, TargetUse::kChange)) SetSlotLongint(*slot, number);
  } else if (VariableRef* variable = GetCommandArgument(params, n)) {
    SetVariableRefLongint(*variable, number);
  }
}

void SetArgumentNumber(const CommandParams& params, int n, double number) {
  // Rounding applies to a longint target: 2.6 arrives there as 3. Other targets get the real,
  // converted if they keep another type.
  if (GetArgumentType(params, n) == kZvLongint)
    return SetArgumentLongint(params, n, rinttol(number));
  OwnedValue value;
  value.type = kZvReal;
  value.real = number;
  SetArgumentValue(params, n, std::move(value));
}

void SetArgumentBoolean(const CommandParams& params, int n, bool boolean) {
  OwnedValue value;
  value.type = kZvBoolean;
  value.boolean = boolean;
  SetArgumentValue(params, n, std::move(value));
}

void SetArgumentDate(const CommandParams& params, int n, const ZvDate& date) {
  OwnedValue value;
  value.type = kZvDate;
  value.date = date;
  SetArgumentValue(params, n, std::move(value));
}

void SetArgumentTime(const CommandParams& params, int n, int32_t seconds) {
  OwnedValue value;
  value.type = kZvTime;
  value.time = seconds;
  SetArgumentValue(params, n, std::move(value));
}

// One variable may take all that nobody needs, whatever it is declared as: it is empty then, as the
// value from before would pass for the new one.
void SetArgumentValue(const CommandParams& params, int n, OwnedValue value) {
  // Noted now, because the value is moved away in the next statement.
  const bool isArray = IsArrayType(value.type);
  if (TrySetArgumentValue(params, n, std::move(value))) return;
  TypedValue* const target = ArgTarget(params, n, TargetUse::kChange);
  if (isArray || !target || IsArrayType(target->type)) return RaiseError(params, kElementTypeError);
  // Setting an empty text keeps the string a string; clearing it would lose the type.
  if (target->type == kZvString) return SetValueFromText({}, *target);
  // Clearing takes the type along, so it is noted before and put back after: a date that can't
  // take the value stays a date, but an empty one.
  const auto type = target->type;
  ClearValue(*target);
  target->type = type;
}

// False means just that a conversion failed. Where an error has been raised already, the answer is
// true, so that the caller doesn't report a second one.
bool TrySetArgumentValue(const CommandParams& params, int n, OwnedValue value) {
  if (IsField(params, n)) {
    const RecordField field =
        ResolveFieldReference(params.args[n - 1].field, StatementTable(params));
    if (!field || !field.buffer) {
      RaiseError(params, kNoRecordError);
      return true;
    }
    AssignFieldReference(params.args[n - 1].field, value, StatementTable(params));
    return true;
  }
  const ArgumentPlace place = PlaceOfArgument(params, n, TargetUse::kChange);
  // Conversion is for whole values that keep their type. A single element goes on to
  // SetParameterValueOfRef with its reference, and a value of the same type is stored without
  // conversion.
  const bool converts = place.keepsType && place.element == kNoElement;
  if (converts && place.value->type != value.type)
    return ConvertValue(value, *place.value, BooleanNumbers::kConverted);
  if (IsParameter(params, n)) {
    // The method was called with fewer parameters: the value is dropped without an error.
    if (!place.value) return true;
    // The flags of the slot mark that it keeps its type, as PlaceOfArgument reads them. They go
    // over to the new value, or the next assignment could change the type.
    value.flags = place.value->flags;
    ClearValue(*place.value);
    value.GiveTo(*place.value);
  } else if (VariableRef* variable = GetCommandArgument(params, n)) {
    SetParameterValueOfRef(*variable, std::move(value));
  }
  return true;
}

ArgumentPlace PlaceOfArgument(const CommandParams& params, int n, TargetUse use) {
  if (!HasArg(params, n)) return {};
  const CommandArgument& argument = params.args[n - 1];
  if (argument.kind == CommandArgument::kVariable) return PlaceOfVariable(argument.variable, use);
  if (argument.kind != CommandArgument::kParameter) return {};
  // The number may be negative, and its sign plays no part in finding the slot.
  OwnedValue* slot = SlotOfParameter(params, static_cast<int16_t>(std::abs(argument.parameter)));
  return {.value = slot, .keepsType = slot && slot->flags && slot->type != kZvUndefined};
}

TypedValue* ArgTarget(const CommandParams& params, int n, TargetUse use) {
  const ArgumentPlace place = PlaceOfArgument(params, n, use);
  // A single element has no TypedValue of its own to point to, so it gives null. A whole row of a
  // two-dimensional array does have one and is returned.
  return place.element == kNoElement ? place.value : nullptr;
}

TypedValue* ArgArray(const CommandParams& params, int n, TargetUse use) {
  TypedValue* target = ArgTarget(params, n, use);
  if (target && IsArrayType(target->type)) return target;
  RaiseError(params, kNotAnArrayError);
  return nullptr;
}

const TypedValue* GetNumericArrayArgument(const CommandParams& params, int n) {
  const TypedValue* array = ArgTarget(params, n, TargetUse::kRead);
  const bool isNumeric = array && (array->type == kZvRealArray || array->type == kZvIntegerArray ||
                                   array->type == kZvLongintArray);
  return isNumeric ? array : nullptr;
}

TypedValue* BeginResultTextArray(const CommandParams& params, int n, int32_t count) {
  return PrepareArray(params, n, count, EmptyArrayValue);
}

// An array of reals, integers or longints keeps its type and is just emptied. Anything else, also
// a text array, is cleared and starts over as an array of reals.
TypedValue* PrepareNumericArrayArgument(const CommandParams& params, int n, int32_t count) {
  if (GetNumericArrayArgument(params, n))
    return PrepareArray(params, n, count, EmptyNumericArrayValue);
  return PrepareArray(params, n, count, [](TypedValue& value) {
    ClearValue(value);
    InitRealArrayValue(value);
  });
}

bool AppendResultArrayElement(TypedValue& array, PView text) {
  return AppendTextArrayElement(array, text) || ReportNoRoom();
}

}  // namespace zv
