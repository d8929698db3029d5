// Formulas that are run here for one record after the other, while the user sees how far it is.
#pragma once

#include <cstddef>
#include <cstdint>

#include "net/link/query_lines.h"
#include "platform/base/memory.h"

namespace zv {

// Finds the records for which the formula is true, or true for one of their subrecords. They go
// where the process leaves what it finds. When the user stops it, that is what it has found so far.
// ProcessOK is 0 when the search failed; then nothing changes.
void QueryByFormula(Handle formula, int16_t table, QueryRange range = QueryRange::kWholeTable);

// Runs the formula, an assignment for instance, for each record of the selection, and saves what it
// changed. Records that others hold stay as they are and become the set "LockedSet". ProcessOK: it
// ran to its end; otherwise the rest stays as it was.
void ApplyFormulaToSelection(Handle formula, int16_t table);

// The same with formulas that the user writes first. False: he cancelled. Who stops the changes in
// their middle, or quits then, hears how many are done and may go on. Records that stay as they
// were are highlighted afterwards.
bool QueryByFormulaEditor(int16_t table, QueryRange range = QueryRange::kWholeTable);
bool ApplyFormulaEditor(int16_t table);

}  // namespace zv
