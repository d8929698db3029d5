// A menu of fields under the mouse, for a text that is written and shall show one of them.
#pragma once

#include "data/structure/table_definition.h"

namespace zv {

struct PickedField {
  int16_t table = 0, field = 0;
  explicit operator bool() const { return field != 0; }
};
// Of the table, or without one of all tables. Nothing: the user has chosen none. Other processes
// run meanwhile.
PickedField PickFieldForText(TableDefinition table);

}  // namespace zv
