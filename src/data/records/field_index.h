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
void RemoveSubtableFieldIndex(TableDefinition definition, int16_t field);
void DropIndex(int16_t reference);

}  // namespace zv
