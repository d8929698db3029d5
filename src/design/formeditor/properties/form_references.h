// Properties of a form that name something of the database: what it inherits, its menus, who may
// use it.
#pragma once

#include "design/formeditor/properties/property_rows.h"

namespace zv {

std::vector<PropertyRow> ListFormReferences(LayoutEditor& editor);
PropertyRow SizeObjectRow(LayoutEditor& editor);  // whose corner ends the window

}  // namespace zv
