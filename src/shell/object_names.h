// Names that users give to what they add to a structure.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

// Whether a table may have this name; if not, the user has been told why. Table 0: a new one.
bool ValidateObjectName(PView name, int16_t table);

}  // namespace zv
