// Arranging the boxes of all tables in the plan of a structure, as plug-ins ask for it when they
// have built one.
#pragma once

#include <cstdint>

namespace zv {

// In the file of structure resources. 0 or an error; nothing has moved when a relation leads to a
// table that isn't there, or the user stops the work.
[[nodiscard]] int16_t ArrangeStructureTables(int16_t file);

void InstallArrangement();

}  // namespace zv
