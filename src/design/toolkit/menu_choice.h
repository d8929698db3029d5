#pragma once

#include <cstdint>
#include <vector>

namespace zv {

// Asks for one of the database's menus that a bar doesn't have yet. 0: none.
int16_t ChooseOtherMenu(const std::vector<int16_t>& own);

}  // namespace zv
