// Ways along fields that name records of other tables.
#pragma once

#include <cstdint>
#include <vector>

#include "net/link/language_host.h"

namespace zv {

// From one table to another. The pairs begin at the end of the path, the related field before the
// one that names it. Empty: there is none. Where there are several, searches, sorts and lists take
// this one, through the lowest fields.
std::vector<TableField> FindRelationPath(int16_t from, int16_t to);

}  // namespace zv
