// The dialog in which visitors of the web server put a query together: six lines, and no lists that
// need a mouse.
#pragma once

#include <vector>

#include "data/records/query_run.h"
#include "data/structure/table_definition.h"

namespace zv {

// Lines without a field or a comparison stay out. False: cancelled.
bool RunWebQueryEditor(TableDefinition table, std::vector<QueryCriterion>& lines);

}  // namespace zv
