// What a formula needs of the database, so that it can be given no more than that.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/base/memory.h"

namespace zv {

// The fields of the table's current record that it reads. Nothing: it might do more, as when it
// calls a method, follows a pointer or names another table.
std::optional<std::vector<int16_t>> FieldsOfFormula(int16_t table, Handle formula);

}  // namespace zv
