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

// A table that may stand before the other arguments, which begin at `next`. Without one it is the
// default table; 0: there is none.
struct LeadingTable {
  int16_t table = 0;
  int next = 1;
};
LeadingTable ArgLeadingTable(const CommandParams& params);

// Whether the table may have such a record, by the counts that the client knows.
bool IsRecordNumber(int32_t record, const TableState& state);

// After a command that left another selection, or another order.
void GoToFirstRecord(TableState& state);

}  // namespace zv
