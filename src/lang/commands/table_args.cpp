#include "lang/commands/table_args.h"

#include "data/records/current_record.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"

namespace zv {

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

LeadingTable ArgLeadingTable(const CommandParams& params) {
  return {ArgTableOrDefault(params), ArgTable(params, 1) != 0 ? 2 : 1};
}

bool IsRecordNumber(int32_t record, const TableState& state) {
  if (record < kFirstTransactionRecord)
    return record >= 0 && record < GetRecordsInTable(state.table);
  return gRecordHost.Current().inTransaction &&
         record - kFirstTransactionRecord < state.transactionRecordCount;
}

void GoToFirstRecord(TableState& state) {
  state.position = 0;
  if (state.selectionCount > 0)
    GotoRecordNumber(GetSelectedRecordNumber(0, state.table), state.table);
  else
    UnloadCurrentRecord(state.table);
}

}  // namespace zv
