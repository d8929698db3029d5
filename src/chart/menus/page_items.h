// The items of the menus Page, Edit, Object, Fields and View.
#pragma once

#include <span>

#include "chart/menus/page_state.h"

namespace zv {

std::span<const PageItem> GetPageItems();

}  // namespace zv
