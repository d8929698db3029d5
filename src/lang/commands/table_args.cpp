/*
 * Finds the table that a command on records works on, and leaves its selection in a known state
 * when the command can't go on. A table named by the argument comes first, then the default table
 * of the process, and 0 stands for neither. The functions for refusals share one pattern: end the
 * failed search or query, go to the first position, clear OK.
 */
#include "lang/commands/table_args.h"

#include "data/records/client_sort.h"
#include "data/records/query_run.h"
#include "data/records/record_errors.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"

namespace zv {
namespace {

// Null: there is none.
TableState* StateOfFirstArgument(const CommandParams& params) {
  // The kind is read only after HasArg, as there may be no first argument. A field leads to its
  // own table, and anything else to the named or default table.
  const bool isField = HasArg(params, 1) && params.args[0].kind == CommandArgument::kField;
  return StateOfTable(isField ? TableOfField(params, params.args[0].field)
                              : ArgTableOrDefault(params));
}

}  // namespace

int16_t ArgTableOrDefault(const CommandParams& params, int n) {
  if (const int16_t table = ArgTable(params, n)) return table;
  const TaskUser* user = CurrentTaskUser();
  return user ? user->defaultTable : int16_t{0};
}

TableState* ArgTableState(const CommandParams& params, int n) {
  TableState* state = StateOfTable(ArgTableOrDefault(params, n));
  if (!state) RaiseError(params, kNoTableError);
  return state;
}

int16_t TableOfField(const CommandParams& params, const ZvFieldReference& field) {
  if (field.table) return field.table;
  const TableDefinition table = StatementTable(params);
  return table ? int16_t{table->number} : int16_t{0};
}

LeadingTable ArgLeadingTable(const CommandParams& params) {
  // Only a table that was really named uses up an argument. If the default table stands in, the
  // other arguments still begin at 1.
  return {ArgTableOrDefault(params), ArgTable(params, 1) != 0 ? 2 : 1};
}

void GoToFirstRecord(TableState& state) { MoveToPosition(state, 0); }

void SelectNone(TableState& state) {
  EndFailedSearch(state.table);
  ClearUnusedSortCriteria(state.table);
  GoToFirstRecord(state);
  // Cleared last, so that nothing called above can leave another value in OK.
  SetOK(false);
}

void SelectNoneOfTable(CommandParams& params) {
  TableState* state = StateOfFirstArgument(params);
  // OK is cleared even if there is no table whose selection could be changed.
  state ? SelectNone(*state) : SetOK(false);
}

void SelectNoneOfAnyTable(CommandParams&) {
  SelectNoneAnywhere();
  SetOK(false);
}

void FindNone(CommandParams& params) {
  if (TableState* state = StateOfFirstArgument(params)) {
    EndFailedQuery(state->table);
    GoToFirstRecord(*state);
  }
  SetOK(false);
}

}  // namespace zv
