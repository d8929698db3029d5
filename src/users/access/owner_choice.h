// Pop-up menus of the groups that something can belong to.
#pragma once

#include "data/structure/chooser_names.h"

namespace zv {

// All groups as they are at the moment, behind an element that stands for none. `owner`: the group
// that is selected; 0: none.
NameChoice MakeOwnerChoice(int16_t owner);

}  // namespace zv
