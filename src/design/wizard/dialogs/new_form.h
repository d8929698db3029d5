// The dialog in which designers make a form: of a table, by a template, with the fields that they
// choose.
#pragma once

#include "data/structure/table_definition.h"

namespace zv {

// In the design process. None: the first table of the database.
void RunNewFormDialog(TableDefinition table);

// When the server is lost while it is open, it comes back with all that was chosen, unless that was
// for a subtable.
void InstallNewFormDialog();

}  // namespace zv
