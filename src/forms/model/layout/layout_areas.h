// The areas of plug-ins in a designed form, as their plug-ins are told of them.
#pragma once

#include "data/structure/table_definition.h"
#include "forms/model/layout/layout_object.h"
#include "plugins/designed_area.h"

namespace zv {

// Null: the object is none. `formTable`: whose form it stands in.
const VarObject* AsDesignedArea(const LayoutObject& object);
DesignedArea DescribeArea(const VarObject& object, TableDefinition formTable);

}  // namespace zv
