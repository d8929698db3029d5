// What the list of properties shows of a list box besides what all objects have, and of its
// columns.
#pragma once

#include "design/formeditor/properties/property_rows.h"

namespace zv {

std::vector<PropertyRow> ListBoxProperties(LayoutEditor& editor);     // none: it isn't one
std::vector<PropertyRow> ListBoxEvents(LayoutEditor& editor);         // the same
std::vector<PropertyRow> ListColumnProperties(LayoutEditor& editor);  // common to those selected

}  // namespace zv
