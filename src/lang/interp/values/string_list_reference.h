// Texts of forms, menus and formats that refer to others, which are kept in lists: ":15000,3".
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

// The item of the list, from the structure or else from the program; empty when it is missing. A
// text that is no reference is its own answer.
PStr<255> ResolveStringListReference(PView text);

// The digits of the text, or, with the mark of interprocess variables in front, the variable's
// number; 0 when it has none.
int16_t NumberFromTextOrVariable(PView text);

// Answers for rooms below.
void InstallStringListReferences();

}  // namespace zv
