// Tables that commands on records work on.
#pragma once

#include "data/records/table_state.h"
#include "lang/interp/run/dispatcher.h"

namespace zv {

constexpr int16_t kNoTableError = 5;

// Positions in a selection count from 0. Some commands leave this one before the first record,
// others a negative one.
constexpr int32_t kBeforeFirst = 17000000;
constexpr bool IsBeforeFirst(int32_t position) { return position < 0 || position == kBeforeFirst; }

// What the argument names, else the default table of the process; 0: neither.
int16_t ArgTableOrDefault(const CommandParams& params, int n = 1);
// Null: there is none, which has been reported.
TableState* ArgTableState(const CommandParams& params, int n = 1);

// After a command that left another selection, or another order.
void GoToFirstRecord(TableState& state);

}  // namespace zv
