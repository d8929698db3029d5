/*
 * Ties the records to the server link and to the opening and closing of the database.
 * InstallRecords fills the hooks: a selection that the link reports goes into the table's state,
 * memory pressure disposes selection caches, opening sets up the table states, and closing clears
 * them in each process that has not ended. FindFirst looks a value up through the index of its
 * field, and finds nothing without one.
 */
#include "data/records/hooks.h"

#include <algorithm>

#include "data/records/field_index.h"
#include "data/records/relations.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "net/link/hooks.h"
#include "toolbox/core/hooks.h"

namespace zv {
namespace {

void TakeSelection(int16_t table, int32_t count, int32_t position, int32_t stamp) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  state->selectionCount = std::max(count, 0);
  state->selectionStamp = stamp;
  state->position = position;
  // What is cached belongs to the selection before.
  DisposeSelectionCache(table);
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

RelatedRecordChoice DataHost::FindFirst(int16_t table, int16_t field, int16_t,
                                        const TypedValue& value) {
  const int16_t index = GetFieldIndexRef(GetTable(table), field);
  if (index < 0) return {};
  TypedValue key = value;
  return {FindRecordByKey(key, index, table)};
}

void InstallRecords() {
  gLinkHost.TakeSelection = TakeSelection;
  gLinkHost.RefreshTableCounts = RefreshTableCounts;
  AtMemoryPressure(kFreeRecordBlocks, [](int32_t) { return DisposeAllSelectionCaches(); });
  AtDatabaseOpen(kLoadTables, OpenRecords);
  AtDatabaseClose(kReleaseTables, [](bool) {
    gRecordHost.ForEach([](RecordState& records) { records.tables.clear(); });
  });
}

}  // namespace zv
