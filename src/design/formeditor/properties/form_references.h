// Properties of a form that name something of the database: what it inherits, its menus, who may
// use it.
#pragma once

#include "design/formeditor/properties/property_rows.h"

namespace zv {

std::vector<PropertyRow> ListFormReferences(LayoutEditor& editor);
// Where the window ends: behind all objects, behind one of them, or at a fixed place.
PropertyRow SizeRuleRow(LayoutEditor& editor);
bool HasFixedSize(const FormPropertiesBlock& properties);

}  // namespace zv
