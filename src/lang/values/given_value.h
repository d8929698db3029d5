// Values of the language that plug-ins fill.
#pragma once

#include "lang/values/value_ops.h"

namespace zv {

// Whether all that the value claims is there: its handles are some, and as large as it says. A text
// is cut to its handle. False: nothing in it may be used or released.
bool IsSoundValue(TypedValue& value);

// The memory of a text, a picture or a BLOB; null for others.
Handle HandleOfValue(const TypedValue& value);

// What the value owns is the answer's from now on. Undefined when it isn't sound.
OwnedValue TakeGivenValue(TypedValue& value);

// Into memory that the plug-in hasn't filled.
void GiveValue(OwnedValue value, TypedValue& target);

}  // namespace zv
