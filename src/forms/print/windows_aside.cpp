#include "forms/print/windows_aside.h"

#include <memory>
#include <utility>

#include "data/records/named_selections.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/relations.h"
#include "data/records/selection.h"
#include "data/records/selection_order.h"
#include "data/structure/tables.h"

namespace zv {
namespace {

// What a method has looked up itself. On paper it would stand for all that lead to none.
TableSet ListLookedUp(const TableSet& related, int16_t printed) {
  const RecordState& records = gRecordHost.Current();
  TableSet tables;
  for (const auto& state : records.tables)
    if (related.Has(state->table) && state->table != printed && state->isLoaded &&
        state->ledFrom == 0 && !records.readOnlyTables.Has(state->table))
      tables.Add(state->table);
  return tables;
}

}  // namespace

StWindowsAside::StWindowsAside(TableDefinition printed, FollowRelations follow)
    : fPrinted(static_cast<int16_t>(printed->number)) {
  TableSet& marked = gRecordHost.Current().readOnlyTables;
  TableSet related, rows;
  MarkRelatedTables(related, printed);
  if (follow.manyToOne) fLookedUp = ListLookedUp(related, fPrinted);  // else rows may show it
  fInHand.emplace(fLookedUp);
  for (const auto& state : gRecordHost.Current().tables)
    if (fLookedUp.Has(state->table)) UnloadCurrentRecord(state->table);
  for (int16_t table = 1; table <= CountTables(); ++table) {
    if (table == fPrinted || !marked.Has(table)) continue;
    const TableState& state = *StateOfTable(table);
    const bool isRelated = state.isLoaded && related.Has(table);
    const bool isRow = !isRelated && follow.oneToMany && NamesRecordsOf(GetTable(table), fPrinted);
    if (state.isLoaded && !isRelated && !isRow) continue;
    if (isRelated) fEntered.push_back({table, state.record});
    if (state.isLoaded && isRow) rows.Add(table);
    fSelections.push_back({table, state});
    marked.Remove(table);
  }
  fRows.emplace(rows);
  for (const Selection& one : fSelections)
    if (rows.Has(one.table)) KeepEnteredRecord(*StateOfTable(one.table));
  if (!fEntered.empty()) fRecords.emplace(fPrinted, this);
  for (Selection& one : fSelections) one.temporary = SaveSelectionAsTemporary(one.table);
  SendPeutLoadRec();
}

StWindowsAside::~StWindowsAside() {
  for (Selection& one : fSelections) {
    RestoreTemporarySelection(one.temporary, one.table);
    UnloadCurrentRecord(one.table);
    const TableState& state = *StateOfTable(one.table);
    one.isBack = state.selectionCount == one.known.selectionCount;
    one.isSorted = IsSelectionSorted(state);
    one.known.selectionStamp = state.selectionStamp;
    gRecordHost.Current().readOnlyTables.Add(one.table);
  }
  fRecords.reset();
  fRows.reset();
  // The lists stay where they are, unless others have deleted some, or the server can't say which
  // they were.
  for (Selection& one : fSelections) {
    if (!one.isBack) continue;
    if (one.isSorted) LastOrderOf(one.table).selection = one.known.otherSelections;
    static_cast<KnownSelection&>(*StateOfTable(one.table)) = std::move(one.known);
  }
  fInHand.reset();
  for (const auto& state : gRecordHost.Current().tables)
    if (fLookedUp.Has(state->table)) state->ledFrom = 0;  // relations may have led there meanwhile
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
