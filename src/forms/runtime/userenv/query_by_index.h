// The dialog that asks for the indexed fields of a table, one beside the other.
#pragma once

#include <cstdint>

namespace zv {

// Searches for records that have all the values. False, and ProcessOK too: the user cancelled, gave
// no value, or was told that the table has no such field or that the search failed.
bool RunQueryByExampleWindow(int16_t table);

}  // namespace zv
