// The dialog in which the user puts a query together, line by line.
#pragma once

#include <cstdint>
#include <vector>

#include "data/records/query_run.h"

namespace zv {

// Runs what the user wrote; lines without a field or a comparison stay out. `lines` are shown at
// first, and are what he left. With the range of the selection he can't search the whole table.
// False, and ProcessOK too: he cancelled, nothing was left to search for, or the search failed.
bool RunQueryEditor(int16_t table, std::vector<QueryCriterion>& lines,
                    QueryRange range = QueryRange::kWholeTable);

// The window of the running process shows records that may be others now.
void RedrawProcessWindow();

}  // namespace zv
