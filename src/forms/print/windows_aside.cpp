#include "forms/print/windows_aside.h"

#include <memory>
#include <utility>

#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/relations.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"

namespace zv {
namespace {

// What a method has looked up itself would stand for all that lead to none.
void UnloadLookedUp(const TableSet& related, int16_t printed) {
  const RecordState& records = gRecordHost.Current();
  for (const auto& state : records.tables)
    if (related.Has(state->table) && state->table != printed && state->isLoaded &&
        state->ledFrom == 0 && !records.tablesLeftAlone.Has(state->table))
      UnloadCurrentRecord(state->table);
}

}  // namespace

StWindowsAside::StWindowsAside(TableDefinition printed, FollowRelations follow)
    : fPrinted(static_cast<int16_t>(printed->number)) {
  TableSet& marked = gRecordHost.Current().tablesLeftAlone;
  TableSet related, rows;
  MarkRelatedTables(related, printed);
  if (follow.manyToOne) UnloadLookedUp(related, fPrinted);  // else rows may show it
  for (int16_t table = 1; table <= CountTables(); ++table) {
    if (table == fPrinted || !marked.Has(table)) continue;
    const TableState& state = *StateOfTable(table);
    const bool isRelated = state.isLoaded && related.Has(table);
    const bool isRow = !isRelated && follow.oneToMany && NamesRecordsOf(GetTable(table), fPrinted);
    if (state.isLoaded && !isRelated && !isRow) continue;
    if (isRelated) fEntered.push_back({table, state.record});
    if (state.isLoaded && isRow) rows.Add(table);
    fTables.Add(table);
    marked.Remove(table);
  }
  fRows.emplace(rows);
  for (const TableState* state : StatesOf(rows)) KeepEnteredRecord(*state);
  if (!fEntered.empty()) fRecords.emplace(fPrinted, this);
  SendPeutLoadRec();
}

StWindowsAside::~StWindowsAside() {
  for (const TableState* state : StatesOf(fTables)) {
    UnloadCurrentRecord(state->table);
    gRecordHost.Current().tablesLeftAlone.Add(state->table);
  }
  fRecords.reset();
  fRows.reset();
  SendPeutLoadRec();
}

void StWindowsAside::ShowEntered() const {
  for (const Entered& entered : fEntered) {
    const TableDefinition table = GetTable(entered.table);
    TableState& state = *StateOfTable(entered.table);
    const RecordBuffer* own = GetRecordOfForm(this, table);
    const bool mayBeNew = entered.record == kNewRecord && !state.isLoaded;
    if (!own || (state.record != entered.record && !mayBeNew)) continue;
    if (auto copy = CopyRecordBuffer(table, *own)) state.buffer = std::move(copy);
    ++state.changeCount;
    if (mayBeNew) ShowNew(state);
  }
}

// No relation finds it before it is stored.
void StWindowsAside::ShowNew(TableState& state) const {
  state.record = kNewRecord;
  state.isLoaded = state.withoutLock = true;
  state.ledFrom = FindTableNaming(state, fPrinted);
  if (state.ledFrom == 0) UnloadCurrentRecord(state.table);
}

}  // namespace zv
