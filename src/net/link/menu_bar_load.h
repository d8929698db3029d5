#pragma once

#include <cstdint>
#include <vector>

namespace zv {

// The database's menu bars by their numbers, from 1: each the id of its 'BAZv' resource.
constexpr int16_t kDeletedMenuBar = -1;
inline std::vector<int16_t> gMenuBars;

// When the database opens, and when the list was changed. False: it is damaged, and there are none.
bool LoadMenuBars();

}  // namespace zv
