#include "data/records/record_host.h"

#include "data/records/data_host.h"
#include "data/records/field_index.h"
#include "data/records/record_buffer.h"
#include "data/records/relations.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "net/link/database_steps.h"
#include "net/link/link_host.h"
#include "toolbox/core/memory_pressure.h"

namespace zv {
namespace {

void TakeSelection(int16_t table, int32_t count, int32_t position, int32_t stamp) {
  // What was found may have gone elsewhere: the process then stays where it is.
  if (TakeSelectionCounts(table, count, stamp)) StateOfTable(table)->position = position;
}

bool OpenRecords() {
  InitTableStates(gRecordHost.Current());
  RefreshAllTableCounts();
  return true;
}

}  // namespace

RecordState& RecordHost::TheOnlyState() {
  static auto* state =
      new RecordState;  // never destroyed: it may hold what the platform ends first
  return *state;
}

void InstallRecords() {
  gLinkHost.TakeSelection = TakeSelection;
  gLinkHost.RefreshTableCounts = RefreshTableCounts;
  AtMemoryPressure(kFreeRecordBlocks, [](int32_t) { return DisposeAllSelectionCaches(); });
  AtDatabaseOpen(kLoadTables, OpenRecords);
  AtDatabaseClose(kReleaseTables, [](bool) {
    gRecordHost.ForEach([](RecordState& records) {
      records.leftChanged.clear();
      records.tables.clear();
    });
  });
}

}  // namespace zv
