// Copied subforms know by its name what they show: another database has other numbers.
#pragma once

#include <string>
#include <string_view>

#include "data/structure/table_definition.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

// "[Table]", or the name of the field that has the subtable. Empty: it shows nothing.
std::string NameOfSubformSource(const SubFormObject& subform, TableDefinition formTable);
// What has this name here; none, if nothing does. Without a name it stays as it is.
void TakeSubformSource(SubFormObject& subform, std::string_view name, TableDefinition formTable);

}  // namespace zv
