// The order in which users come from one object of a form to the next: that of the page's objects.
#pragma once

#include <functional>

#include "forms/model/layout/form_layout.h"

namespace zv {

bool IsEntryOrderObject(const LayoutObject& object);

// Puts the objects that users reach into the order of reading. The others stay where they are, and
// no object gets in front of one that it would cover. `takesPart`: which of them move.
void SortEntryOrder(PageObjects& page, const std::function<bool(const LayoutObject&)>& takesPart);
// All pages of a form, unless it keeps its order.
void SortEntryOrder(FormLayout& form);

}  // namespace zv
