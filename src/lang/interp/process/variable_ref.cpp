/*
 * Reads and assigns the variable or element that a reference names, looking the name up in its
 * scope's table on each call. A reference may change on the way: Resolve turns an index on
 * something without elements into part of the name, which is why most functions take it by
 * non-const reference and test the element after resolving. What GetParameterValueOfRef gave goes
 * back to ResetValueForRef with that same reference, since its element tells a shared value from a
 * copy. The typed setters build a value and pass it to SetParameterValueOfRef.
 */
#include "lang/interp/process/variable_ref.h"

#include <string>

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/compiled_host.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/variable_table.h"
#include "toolbox/core/compiled_variables.h"

namespace zv {
namespace {

bool gLenientElementAccess = true;  // until a database says otherwise

VariableEntry* FindEntry(const VariableRef& variable) {
  VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
  return variables ? variables->FindVariableEntry(variable.name) : nullptr;
}

bool HasElements(const VariableEntry* entry) {
  return entry && (IsArrayType(entry->value.type) || entry->value.type == kZvBlob);
}

// x{3} names the variable x3 when x is no array.
void MakeNameOfElement(VariableRef& variable) {
  if (!LenientElementAccess()) ReportStatementError(kNotAnArrayError);
  // The exchange also takes the index away: x with element 3 becomes x3 with no element, so
  // resolving the reference again leaves it as it is.
  variable.name = std::string(variable.name.View()) +
                  std::to_string(std::exchange(variable.element, kNoElement));
}

// The variable that is meant at last. Null: it doesn't exist.
VariableEntry* Resolve(VariableRef& variable) {
  VariableEntry* entry = FindEntry(variable);
  // A variable that doesn't exist has no elements either, so x{3} then means x3, and an assignment
  // makes that one.
  if (variable.element == kNoElement || HasElements(entry)) return entry;
  MakeNameOfElement(variable);
  return FindEntry(variable);
}

uint8_t TypeOf(VariableRef& variable) {
  TypedValue before;
  GetParameterValueOfRef(variable, before);
  const uint8_t type = before.type;
  ResetValueForRef(variable, before);
  return type;
}

// A string keeps its room.
void SetText(VariableRef& variable, std::string_view text) {
  TypedValue before;
  GetParameterValueOfRef(variable, before);
  OwnedValue value;
  if (before.type == kZvString) {
    value.type = kZvString;
    // Only the capacity is taken over, which SetValueFromText needs to know how much of the text
    // may stay.
    value.string = {before.string.capacity, {}};
  }
  // Comes before the assignment, because the value read may share memory that the assignment
  // releases.
  ResetValueForRef(variable, before);
  SetValueFromText(text, value);
  SetParameterValueOfRef(variable, std::move(value));
}

template <class Set>
void SetValue(VariableRef& variable, uint8_t type, Set set) {
  OwnedValue value;
  value.type = type;
  set(value);
  SetParameterValueOfRef(variable, std::move(value));
}

}  // namespace

bool LenientElementAccess() { return gLenientElementAccess; }
void SetLenientElementAccess(bool lenient) { gLenientElementAccess = lenient; }

void ResolveElement(VariableRef& variable) { Resolve(variable); }

void BindToRunningCall(VariableRef& variable) {
  // Call 0 means whichever call runs at the time of the lookup. A reference that is bound already
  // keeps its call.
  if (variable.scope != kLocalScope || variable.call != 0) return;
  variable.call =
      gCompiledVariables.AreUsed() ? gCompiledCode.CallOfLocal(variable.name) : GetTopFrameSerial();
}

void GetParameterValueOfRef(VariableRef& variable, TypedValue& value) {
  MakeUndefined(value);
  const VariableEntry* entry = Resolve(variable);
  if (!entry) return;
  if (variable.element == kNoElement) return CopyValue(entry->value, value);
  GetArrayElementValue(entry->value, variable.element, variable.secondElement, value);
}

void ResetValueForRef(const VariableRef& variable, TypedValue& value) {
  variable.element == kNoElement ? MakeUndefined(value) : ReleaseElementValue(value);
}

void SetParameterValueOfRef(VariableRef& variable, OwnedValue value) {
  // Locals with a negative call are stored by the compiled code, so the tables are not asked for
  // them.
  if (variable.call < 0) return gCompiledCode.SetLocal(variable, value);
  VariableEntry* entry = Resolve(variable);
  if (variable.element == kNoElement) {
    return SetVariableByName(variable.scope, variable.name, std::move(value), variable.call);
  }
  // An index is still there only if Resolve found an array or a blob, so the entry is not null
  // here.
  if (!SetArrayElementValue(entry->value, variable.element, variable.secondElement, value)) return;
  ++entry->changeStamp;
  if (IsArrayType(value.type)) MakeUndefined(value);  // the row has it now
}

bool ConvertAndSetVariableRef(VariableRef& variable, const TypedValue& value,
                              BooleanNumbers booleans) {
  Resolve(variable);
  if (variable.element == kNoElement) {
    VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
    return variables && variables->AssignVariable(variable.name, value, booleans);
  }
  TypedValue element;
  GetParameterValueOfRef(variable, element);
  // The element that was read gives the type to convert to. A row of a two-dimensional array is no
  // single value and is refused.
  const bool converts = !IsArrayType(element.type) && ConvertValue(value, element, booleans);
  if (converts) SetParameterValueOfRef(variable, OwnedValue::CopyOf(element));
  ReleaseElementValue(element);
  return converts;
}

void SetVariableRefText(VariableRef& variable, PView text) { SetText(variable, text); }

void SetVariableRefTextFromHandle(VariableRef& variable, Handle text) {
  SetText(variable, text ? std::string_view(*text, GetHandleSize(text)) : std::string_view());
}

void SetVariableRefLongint(VariableRef& variable, int32_t number) {
  if (TypeOf(variable) == kZvLongint) {
    SetValue(variable, kZvLongint, [&](TypedValue& value) { value.longint = number; });
  } else {
    SetVariableRefReal(variable, number);
  }
}

void SetVariableRefReal(VariableRef& variable, double number) {
  SetValue(variable, kZvReal, [&](TypedValue& value) { value.real = number; });
}
void SetVariableRefTime(VariableRef& variable, int32_t seconds) {
  SetValue(variable, kZvTime, [&](TypedValue& value) { value.time = seconds; });
}
void SetVariableRefBoolean(VariableRef& variable, bool boolean) {
  SetValue(variable, kZvBoolean, [&](TypedValue& value) { value.boolean = boolean; });
}
void SetVariableRefDate(VariableRef& variable, const DateRecord& date) {
  SetValue(variable, kZvDate, [&](TypedValue& value) { value.date = date; });
}

}  // namespace zv
