// Scrollable areas of one group show columns of one table: they scroll together.
#pragma once

#include <span>

#include "forms/model/records/form_record.h"

namespace zv {

// All get the tallest rows, and the height of the area that has them. The rightmost one heads the
// chain and shows the scroll bar.
void LinkScrollableAreas(std::span<ActiveObjectRecord* const> areas);

}  // namespace zv
