// Fields that a method names without their table: those of the table in whose forms it was written.
// Elsewhere such a name would mean another field, or none. So whatever code leaves these forms
// names the table from then on.
#pragma once

#include <string>
#include <string_view>

#include "data/structure/table_definition.h"
#include "platform/base/memory.h"

namespace zv {

// Of one line. `home`: the table or subtable; none: the line stays as it is.
void NameHomeTable(TableDefinition home, Handle tokens);
// Of a whole method, as it is stored. A damaged one stays as it is.
std::string WithHomeTable(TableDefinition home, std::string_view method);

}  // namespace zv
