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

// Fields of the table whose method runs need no table. 0: none runs.
int16_t TableOfField(const CommandParams& params, const ZvFieldReference& field);

// A table that may stand before the other arguments, which begin at `next`. Without one it is the
// default table; 0: there is none.
struct LeadingTable {
  int16_t table = 0;
  int next = 1;
};
LeadingTable ArgLeadingTable(const CommandParams& params);

// After a command that left another selection, or another order.
void GoToFirstRecord(TableState& state);

// Where the arguments are wrong, or can't be had. Whoever goes on would take the records from
// before for those that he has asked for. OK is 0.
void SelectNone(TableState& state);
// The same in the table that the first argument names, or whose field it is, for RegisterRefusal.
void SelectNoneOfTable(CommandParams& params);
// The same where the name that says the table can't be had.
void SelectNoneOfAnyTable(CommandParams& params);
// Of queries, whose result may go elsewhere.
void FindNone(CommandParams& params);

}  // namespace zv
