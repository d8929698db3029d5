/*
 * Keeps the selections and records of open lists while forms and methods work on the same tables.
 * NoteOpenTable tells by owner what is open, and ListsLeftAlone finds the lists among it that
 * relations keep away from. ListsBehind and RelationsOfMethod let relations lead there while they
 * exist and end that in their destructors. Both rely on SelectionOfList, which copies a selection
 * under a name and tells by change counts whether to select it again. What RelationsOfMethod notes
 * in gOfMethod stays until BringBackLists, and ListsBehind puts older entries aside meanwhile.
 */
#include "data/records/lists_behind.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/named_selections.h"
#include "data/records/past_open_records.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "net/link/process_status.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

struct Open {
  int16_t table;
  OpenTable what;
};
PerRequest<std::map<const void*, Open>> gOpen;

// Of lists whose tables the relations of a running method have led to.
PerRequest<std::vector<SelectionOfList>> gOfMethod;

TableSet SelectedBeside(int16_t walked) {
  TableSet tables = SelectedForRecords();
  tables.Remove(walked);
  return tables;
}

// Others may have seen to it already that relations lead there.
TableSet ListsLeftAlone() {
  TableSet tables;
  for (const auto& [owner, open] : *gOpen)
    if (open.what == OpenTable::kList && gRecordHost.Current().tablesLeftAlone.Has(open.table))
      tables.Add(open.table);
  // In a second pass, because the map is ordered by owner: a table open in another way as well may
  // come before or after its list.
  for (const auto& [owner, open] : *gOpen)
    if (open.what != OpenTable::kList) tables.Remove(open.table);
  return tables;
}

void LeaveAlone(const TableSet& tables, bool leaves) {
  TableSet& leftAlone = gRecordHost.Current().tablesLeftAlone;
  for (const TableState* state : StatesOf(tables))
    leaves ? leftAlone.Add(state->table) : leftAlone.Remove(state->table);
}

void NoteOfMethod(TableState& state) {
  const auto known = std::ranges::find(*gOfMethod, state.table, &SelectionOfList::Table);
  if (known != gOfMethod->end()) {
    // The selection noted first is the list's own. A later one may be what relations have
    // selected, and must not take its place unless a method has replaced the list's.
    if (!known->IsReplaced(state)) return;
    known->Drop();
    gOfMethod->erase(known);
  }
  gOfMethod->emplace_back(state);
}

// The server may have another stamp of it by now. Forms ask for that, and nobody has selected
// others.
const TableState& WithItsStamp(TableState& state) {
  RefreshCountsOfSameSelection(state.table);
  return state;
}

}  // namespace

void NoteOpenTable(const void* owner, int16_t table, OpenTable what) {
  // An owner has one entry; noting it again replaces what it had open.
  gOpen->insert_or_assign(owner, Open{table, what});
}

// What methods have selected for a list in front of the user's record was for that record.
void ForgetOpenTable(const void* owner) {
  // Taken out before IsListOpen asks below, or the list that closes would count as open itself.
  const auto closed = gOpen->extract(owner);
  if (closed.empty()) return;
  const int16_t table = closed.mapped().table;
  if (closed.mapped().what == OpenTable::kRecord) ForgetPassed(table);
  if (closed.mapped().what != OpenTable::kList) return;
  if (!IsListOpen(table) && gRecordHost.ShowsRecordOfOther(table)) SelectedForRecords().Add(table);
}

bool IsOpen(int16_t table, OpenTable what) {
  return std::ranges::any_of(*gOpen, [=](const auto& one) {
    return one.second.table == table && one.second.what == what;
  });
}
bool IsListOpen(int16_t table) { return IsOpen(table, OpenTable::kList); }
bool IsListInUse(int16_t table) { return IsOpen(table, OpenTable::kInUse); }

// --- Selections ---

SelectionOfList::SelectionOfList(TableState& state)
    : fTable(state.table),
      fKnown(WithItsStamp(state)),
      fIsForRecord(SelectedForRecords().Has(state.table)) {
  if (state.selectionCount > 0 || state.hasFailed) {
    fCopy = NewSelectionName();
    std::ignore = CopyNamedSelection(fCopy, fTable);  // coming back fails, too
  }
  // fIsForRecord remembers the mark. If it is there again later, the records were selected for
  // another table's record, by which IsReplaced tells them from those meant to stay.
  SelectedForRecords().Remove(fTable);
}

bool SelectionOfList::IsChanged(const TableState& state) const {
  return state.selectionChanges != fKnown.selectionChanges;
}

bool SelectionOfList::IsReplaced(const TableState& state) const {
  return state.otherSelections != fKnown.otherSelections && !SelectedForRecords().Has(fTable);
}

void SelectionOfList::SelectAgain(TableState& state) {
  if (fCopy.empty()) {
    SetSelectionSize(fTable, 0);
  } else if (SelectNamedRecords(fCopy) != fTable) {
    NoteFailedSelection(state);
  }
  // An empty selection has no place of its own on the server, so the known one is set here.
  if (fCopy.empty() || IsBeforeFirst(fKnown.position)) state.position = fKnown.position;
  // The list stays where it is, unless others have deleted some.
  if (state.selectionCount == fKnown.selectionCount) {
    // These two go with the new selection, everything else returns to what was known. With 20
    // records before and 20 now the list has its old position; with 19 this is skipped.
    fKnown.selectionStamp = state.selectionStamp;
    fKnown.otherSelections = state.otherSelections;
    static_cast<KnownSelection&>(state) = fKnown;
  }
  // From here on changes count against this state, so a second call doesn't select again without
  // need.
  fKnown = state;
}

bool SelectionOfList::Keep(TableState& state) {
  if (state.otherSelections == fKnown.otherSelections) return false;
  SelectAgain(state);
  return true;
}

void SelectionOfList::BringBack(TableState& state) {
  // Others are selected on purpose. They stay, and only the copy is given up.
  if (IsReplaced(state)) return Drop();
  if (IsChanged(state)) SelectAgain(state);
  fIsForRecord ? SelectedForRecords().Add(fTable) : SelectedForRecords().Remove(fTable);
  Drop();
}

bool WalkedSelection::Keep() {
  const bool hadOthers = fSelection.Keep(fState);
  // Another count means that records were added or deleted, so the position may be that of another
  // record.
  if (fState.selectionCount != std::exchange(fCount, fState.selectionCount)) FindPosition();
  return hadOthers;
}

std::optional<int32_t> WalkedSelection::Take(int32_t position) {
  fPosition = position;
  const std::optional<int32_t> record = GetSelectedRecordNumber(position, fState.table);
  // Remembers the number, not the position, which moves when records before it are deleted.
  if (record) fTaken.insert(fLastTaken = *record);
  return record;
}

void WalkedSelection::PutBack() {
  fTaken.erase(fLastTaken);
  // FindPosition does nothing without taken records, so the place before the first is set here.
  fTaken.empty() ? void(fPosition = -1) : FindPosition();
}

// All that had their turn stand before the others.
void WalkedSelection::FindPosition() {
  if (fTaken.empty()) return;
  // Goes back to the last record that had its turn. If 0 to 5 were taken and two of them are gone,
  // it tries 5 and 4 and stops at 3, so the next is 4. If none is left, it ends at -1.
  for (fPosition = std::min(fPosition, fCount - 1); fPosition >= 0; --fPosition) {
    const std::optional<int32_t> record = GetSelectedRecordNumber(fPosition, fState.table);
    if (!record) return FailRecord(kRecordNotRead, GetLastRequestError(), fState.table);
    if (fTaken.contains(*record)) return;
  }
}

WalkedSelection::~WalkedSelection() {
  // Others were selected, so the current record may be one of theirs. Keep also takes the walked
  // selection as known, so BringBack doesn't see it as replaced.
  if (fSelection.Keep(fState)) UnloadCurrentRecord(fState.table);
  fSelection.BringBack(fState);
}

void SelectionOfList::Drop() {
  // The name is emptied with it, so a second call does nothing.
  if (!fCopy.empty()) std::ignore = ClearNamedSelection(std::exchange(fCopy, {}));
}

RowsOfOpenRecord::RowsOfOpenRecord(int16_t walked) : RowsOfOpenRecord(SelectedBeside(walked)) {}

RowsOfOpenRecord::RowsOfOpenRecord(const TableSet& tables) : fRecords(tables) {
  for (TableState* state : StatesOf(tables)) {
    KeepEnteredRecord(*state);
    fSelections.emplace_back(*state);
  }
}

RecordsInHand::RecordsInHand(int16_t printed) {
  TableSet kept;
  for (const auto& state : gRecordHost.Current().tables) {
    if (state->table == printed) continue;
    Before& before = fBefore.emplace_back(state->table, state->isLoaded, state->ledFrom,
                                          state->position, state->selectionCount);
    // Most tables have nothing, which takes no request.
    if (state->isLoaded || state->selectionCount > 0 || state->hasFailed ||
        SelectedForRecords().Has(state->table))
      kept.Add(state->table);
    else
      before.nothing = *state;
  }
  fKept.emplace(kept);
}

RecordsInHand::~RecordsInHand() {
  // Brings back what was kept first; the steps below correct the result.
  fKept.reset();
  for (Before& before : fBefore) {
    TableState* state = StateOfTable(before.table);
    if (!state) continue;  // the process is ending
    // There was no record before, so one that is here now was loaded meanwhile.
    if (!before.isLoaded) UnloadCurrentRecord(before.table);
    if (before.nothing && state->selectionChanges != before.nothing->selectionChanges) {
      if (state->selectionCount > 0) SetSelectionSize(before.table, 0);
      SelectedForRecords().Remove(before.table);
      // The selection is empty as before, but the stamp is that of now; the old one would come
      // back with the rest.
      before.nothing->selectionStamp = state->selectionStamp;
      static_cast<KnownSelection&>(*state) = std::move(*before.nothing);
    }
    // Where others have deleted some, the server has told the new place.
    if (state->selectionCount == before.count || IsBeforeFirst(before.position))
      state->position = before.position;
    if (state->isLoaded) state->ledFrom = before.ledFrom;  // relations may have led there meanwhile
  }
}

// --- Behind forms ---

ListsBehind::ListsBehind(int16_t formTable) : fOfMethod(std::exchange(*gOfMethod, {})) {
  TableSet tables = ListsLeftAlone();
  // The form works on its own table itself.
  tables.Remove(formTable);
  if (tables == TableSet{}) return;
  fCurrent.emplace(tables);
  for (TableState* state : StatesOf(tables)) {
    KeepEnteredRecord(*state);
    fLists.push_back({SelectionOfList(*state), state->record});
  }
  LeaveAlone(tables, false);
  SendPeutLoadRec();
}

ListsBehind::~ListsBehind() {
  BringBackLists();  // methods that run when the form closes have nobody else for that
  TableSet tables;
  for (const List& list : fLists) {
    const int16_t table = list.selection.Table();
    const TableState* state = StateOfTable(table);
    // Has to come before fCurrent ends and brings the records back: the entered record belongs to
    // a selection that was replaced.
    if (state && list.selection.IsReplaced(*state)) ForgetEnteredRecordAside(list.record, table);
  }
  fCurrent.reset();
  for (List& list : fLists) {
    TableState* state = StateOfTable(list.selection.Table());
    if (!state) continue;  // the process is ending
    tables.Add(state->table);
    // One that was created in a transaction has another number after it, and is there already.
    const bool wasRenumbered =
        list.record >= kFirstTransactionRecord && !gRecordHost.Current().inTransaction;
    // A replaced selection keeps the record that it has now. For a new record nothing is loaded,
    // since it has no number to load it by.
    if (!list.selection.IsReplaced(*state) && state->record != list.record && !wasRenumbered) {
      if (list.record >= 0)
        LoadRecord(list.record, state->table);  // it was stored with the form
      else if (list.record == kNoRecord)
        UnloadCurrentRecord(state->table);
    }
    list.selection.BringBack(*state);
  }
  // Only now that records and selections are back do relations keep away from the lists again.
  LeaveAlone(tables, true);
  SendPeutLoadRec();
  *gOfMethod = std::move(fOfMethod);
}

RelatedInHand::RelatedInHand(int16_t table) : fTable(table) {
  TableSet related;
  MarkRelatedTables(related, GetTable(table));
  related.Remove(table);
  for (const auto& state : gRecordHost.Current().tables)
    if (related.Has(state->table) && state->isLoaded && state->record >= 0)
      fRecords.push_back({state->table, state->record, state->ledFrom});
}

RelatedInHand::~RelatedInHand() {
  // A row that was picked may relate to nobody.
  if (const TableState* row = StateOfTable(fTable); row && row->isLoaded) return;
  for (const InHand& one : fRecords) {
    TableState* state = StateOfTable(one.table);
    // A table that has a record again keeps it.
    if (!state || state->isLoaded) continue;
    LoadRecord(one.record, one.table);
    if (IsStandIn(*state)) UnloadCurrentRecord(one.table);  // it was deleted meanwhile
    if (state->isLoaded) state->ledFrom = one.ledFrom;
  }
}

// --- Behind methods ---

RelationsOfMethod::RelationsOfMethod() : fLists(ListsLeftAlone()) {
  // Noted before relations may lead there, while the selection is still the list's.
  for (TableState* state : StatesOf(fLists)) NoteOfMethod(*state);
  LeaveAlone(fLists, false);
}

RelationsOfMethod::~RelationsOfMethod() { LeaveAlone(fLists, true); }

void BringBackLists() {
  // Emptied before the first comes back, so that no entry is brought back twice.
  for (SelectionOfList& one : std::exchange(*gOfMethod, {}))
    if (TableState* state = StateOfTable(one.Table())) one.BringBack(*state);
}

}  // namespace zv
