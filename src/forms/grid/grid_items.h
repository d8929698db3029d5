// The parts of a list box that commands name as if they were objects.
#pragma once

#include <cstdint>
#include <vector>

#include "forms/model/runtime/form_object_ref.h"

namespace zv {

class VFormGrid;

struct GridItem {
  enum Kind : uint8_t { kGrid = 1, kColumn = 2, kHeader = 4 } kind;
  int32_t column;  // 0: the list box itself
};

// In this order. Both a column and its header may have the name. Null: the list box itself.
std::vector<GridItem> FindGridItems(VFormGrid& grid, const VFormObjectRef* reference,
                                    int32_t kinds);

}  // namespace zv
