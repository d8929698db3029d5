// Indexes, which the server builds and keeps.
#pragma once

#include <cstdint>
#include <optional>

#include "data/structure/table_definition.h"

namespace zv {

// The server's reference of a usable index; -1: there is none.
int16_t GetFieldIndexRef(TableDefinition definition, int16_t field);

[[nodiscard]] bool CreateFieldIndex(TableDefinition definition, int16_t field, int16_t kind,
                                    std::optional<int16_t> option = {});
// 0 or an error.
[[nodiscard]] int16_t RemoveSubtableFieldIndex(TableDefinition definition, int16_t field);
[[nodiscard]] int16_t DropIndex(int16_t reference);

}  // namespace zv
