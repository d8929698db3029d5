// Any argument as text, and texts into whatever an argument names, converted to its type. Texts are
// in the program's character set, numbers, dates and times as XML has them on every desktop.
#pragma once

#include <string>
#include <string_view>

#include "lang/interp/run/dispatcher.h"

namespace zv {

// Of a value, or of the field, variable or parameter that the argument names. BLOBs are their
// bytes; what has no text, and a missing argument, are empty.
std::string GetArgumentText(const CommandParams& params, int n);
OwnedHandle GetArgumentTextHandle(const CommandParams& params, int n);  // null: no memory
std::string ValueToText(const TypedValue& value);

// A variable without a type becomes a text. Longer texts are cut to what a text may hold. Nothing
// happens to what has no text.
void SetArgumentFromText(const CommandParams& params, int n, std::string_view text);
// What isn't found or made: a loop would take what the variable had before for it. Fields keep what
// they have, or the record would be stored without it.
void EmptyTextArgument(const CommandParams& params, int n);

}  // namespace zv
