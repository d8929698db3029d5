// Variables and parameters that a command is given to read or to change. What is answered here is
// good until the next yield.
#pragma once

#include <optional>
#include <string_view>

#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/dispatcher.h"

namespace zv {

// Null: the argument is missing, or it is no variable, which has been reported.
VariableRef* GetCommandArgument(const CommandParams& params, int n);
// The slot of a parameter of the running method; null: it was called with fewer.
OwnedValue* SlotOfParameter(const CommandParams& params, int16_t parameter);

// Single values.

// A copy of what the argument is or names: a value, variable, element, parameter or field.
OwnedValue GetArgumentValue(const CommandParams& params, int n);
// Of the variable, element or parameter; of a field its FieldType.
uint8_t GetArgumentType(const CommandParams& params, int n);
// Reals are truncated. None: the variable holds no number.
std::optional<int32_t> GetVariableArgumentLongint(const CommandParams& params, int n);

// Into a variable or a parameter. A string keeps its type and cuts the text; a longint stays one,
// and all else becomes a real.
void SetVariableArgumentString(const CommandParams& params, int n, std::string_view text);
void SetArgumentTextHandle(const CommandParams& params, int n, Handle text);  // null: no change
void SetArgumentLongint(const CommandParams& params, int n, int32_t number);
void SetArgumentNumber(const CommandParams& params, int n, double number);  // the same, rounded
void SetArgumentBoolean(const CommandParams& params, int n, bool boolean);
void SetArgumentDate(const CommandParams& params, int n, const ZvDate& date);
void SetArgumentTime(const CommandParams& params, int n, int32_t seconds);
// Into a field, too. What keeps another type converts the value. When it can't, it is empty
// afterwards; with an array on either side, that is an error of the statement.
void SetArgumentValue(const CommandParams& params, int n, OwnedValue value);
// For who has an error of his own for that. False: it can't.
bool TrySetArgumentValue(const CommandParams& params, int n, OwnedValue value);

// In place.

enum class TargetUse : bool { kRead, kChange };  // changing makes variables that are missing

struct ArgumentPlace {
  TypedValue* value = nullptr;   // a variable, a row or a parameter; null: there is none
  int32_t element = kNoElement;  // that is meant of it
  bool keepsType = false;        // the value's, until it is cleared
};
ArgumentPlace PlaceOfArgument(const CommandParams& params, int n, TargetUse use);
// Null: the argument is no variable, row or parameter, which is no error.
TypedValue* ArgTarget(const CommandParams& params, int n, TargetUse use);

// Arrays.

// Null: it is no array, which has been reported.
TypedValue* ArgArray(const CommandParams& params, int n, TargetUse use);
// Null: it is no array of reals, integers or longints, which is no error.
const TypedValue* GetNumericArrayArgument(const CommandParams& params, int n);

// Make the variable an array of so many empty elements, for the command to fill. An array of such
// elements keeps its type. Null: there is no variable, or no memory, which has been reported.
TypedValue* BeginResultTextArray(const CommandParams& params, int n, int32_t count = 0);
TypedValue* PrepareNumericArrayArgument(const CommandParams& params, int n, int32_t count);
// False: there is no memory for it, which has been reported.
bool AppendResultArrayElement(TypedValue& array, PView text);

}  // namespace zv
