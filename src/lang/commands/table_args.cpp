#include "lang/commands/table_args.h"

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

void GoToFirstRecord(TableState& state) { MoveToPosition(state, 0); }

}  // namespace zv
