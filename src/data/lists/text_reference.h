// Texts that refer to others, which are kept in lists of the structure: ":15000,3".
#pragma once

#include "toolbox/core/pstring.h"

namespace zv {

// The text referred to; empty when it is missing. A text that is no reference is its own answer.
PStr<255> ResolveStringListReference(PView text);

}  // namespace zv
