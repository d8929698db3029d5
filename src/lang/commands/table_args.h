// Tables that commands on records work on.
#pragma once

#include "data/records/selection_moves.h"
#include "lang/interp/run/dispatcher.h"

namespace zv {

constexpr int16_t kNoTableError = 5;

// What the argument names, else the default table of the process; 0: neither.
int16_t ArgTableOrDefault(const CommandParams& params, int n = 1);
// Null: there is none, which has been reported.
TableState* ArgTableState(const CommandParams& params, int n = 1);

// A table that may stand before the other arguments, which begin at `next`. Without one it is the
// default table; 0: there is none.
struct LeadingTable {
  int16_t table = 0;
  int next = 1;
};
LeadingTable ArgLeadingTable(const CommandParams& params);

// After a command that left another selection, or another order.
void GoToFirstRecord(TableState& state);

}  // namespace zv
