// Objects of forms name the formats that they use, "|Phone": who renames one finds them here.
#pragma once

#include <cstdint>

#include "design/common/design_change.h"

namespace zv {

int32_t CountFormsWithFormat(PView format);
// A step of a change: 0 or an error. Forms that somebody else is changing stay as they are.
[[nodiscard]] OSErr RenameFormatInForms(DesignChange& change, PView format, PView name);

}  // namespace zv
