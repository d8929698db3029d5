// Variables, and elements of arrays, that a command gets as arguments: read and assigned through a
// VariableRef.
//
// An index on a variable that is no array means another variable, whose name ends with the index.
// The reference then changes to that one. Unless the database allows it, this is a runtime error.
#pragma once

#include "lang/values/value_ops.h"
#include "toolbox/core/value.h"

namespace zv {

// Whether the database allows an index on variables that are no arrays.
bool LenientElementAccess();
void SetLenientElementAccess(bool lenient);

// Makes it the reference of that other variable, if it is one.
void ResolveElement(VariableRef& variable);

// Who sets a local variable later, while other methods run, still finds that of the running call.
void BindToRunningCall(VariableRef& variable);

// A value that was read. That of a variable shares its memory; that of an element is a copy.
// ResetValueForRef releases what has to be released.
void GetParameterValueOfRef(VariableRef& variable, TypedValue& value);
void ResetValueForRef(const VariableRef& variable, TypedValue& value);

// The variable, which is made when there is none, takes the value over.
void SetParameterValueOfRef(VariableRef& variable, OwnedValue value);
// The value turns into the type that the variable or the element has. False: it can't.
bool ConvertAndSetVariableRef(VariableRef& variable, const TypedValue& value,
                              BooleanNumbers booleans);

// String variables keep their type and the text is cut; any other becomes a text.
void SetVariableRefText(VariableRef& variable, PView text);
void SetVariableRefTextFromHandle(VariableRef& variable, Handle text);  // copied; null: empty
void SetVariableRefLongint(VariableRef& variable, int32_t number);      // a real, unless a longint
void SetVariableRefReal(VariableRef& variable, double number);
void SetVariableRefTime(VariableRef& variable, int32_t seconds);
void SetVariableRefBoolean(VariableRef& variable, bool boolean);
void SetVariableRefDate(VariableRef& variable, const DateRecord& date);

}  // namespace zv
