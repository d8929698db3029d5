// The numbers of the resources that hold the fields and forms of a structure's tables. A table has
// its own number there.
#pragma once

#include <cstdint>

namespace zv {

constexpr int16_t kFirstSubtable = 10001;  // in the order in which a database's text has them

}  // namespace zv
