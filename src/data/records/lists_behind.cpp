#include "data/records/lists_behind.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/drawn_records.h"
#include "data/records/named_selections.h"
#include "data/records/record_buffer.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "net/protocol/result_codes.h"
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

// Open tables of which a form's running methods have another record in hand.
PerRequest<TableSet> gInTheirPlace;

// The methods of a form of a table work with another record of an open one.
struct PassedOne {
  int16_t form, open;
  int32_t record;   // this one
  bool isFollowed;  // what lies behind the open one belongs to the form, see TablesFollowedPast
};
PerRequest<std::vector<PassedOne>> gPassed;

std::vector<TableState*> StatesOf(const TableSet& tables) {
  std::vector<TableState*> states;
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (TableState* state = tables.Has(table) ? StateOfTable(table) : nullptr)
      states.push_back(state);
  return states;
}

TableSet SelectedBeside(int16_t walked) {
  TableSet tables = SelectedForRecords();
  tables.Remove(walked);
  return tables;
}

bool IsOpen(int16_t table, OpenTable what) {
  return std::ranges::any_of(*gOpen, [=](const auto& one) {
    return one.second.table == table && one.second.what == what;
  });
}

// Dialogs may show a record, too.
bool IsRecordOpen(int16_t table) {
  return IsOpen(table, OpenTable::kRecord) || IsOpen(table, OpenTable::kDialog);
}

// Others may have seen to it already that relations lead there.
TableSet ListsLeftAlone() {
  TableSet tables;
  for (const auto& [owner, open] : *gOpen)
    if (open.what == OpenTable::kList && gRecordHost.Current().readOnlyTables.Has(open.table))
      tables.Add(open.table);
  for (const auto& [owner, open] : *gOpen)
    if (open.what != OpenTable::kList) tables.Remove(open.table);
  return tables;
}

void LeaveAlone(const TableSet& tables, bool leaves) {
  TableSet& leftAlone = gRecordHost.Current().readOnlyTables;
  for (const TableState* state : StatesOf(tables))
    leaves ? leftAlone.Add(state->table) : leftAlone.Remove(state->table);
}

// The table's record has led there, and stays.
bool IsLedFrom(const TableState& state, int16_t table) {
  return std::ranges::any_of(ListRecordsLedFrom(table),
                             [&](const TableState* one) { return one == &state; });
}

// Whether the record names another one than that which a form has open. None: it names nobody
// there, as a new one that may be meant for it.
std::optional<bool> NamesAnother(const TableState& from, const TableState& open) {
  const TableDefinition definition = GetTable(from.table);
  const bool isFormsOwn = IsEnteredRecord(open) || !IsEnteredTable(open.table);
  std::optional<bool> answer;
  for (int16_t field = 1; from.buffer && field <= definition.FieldCount(); ++field) {
    const FieldRecord& relation = definition.Field(field);
    if (relation.related.table != open.table || !relation.RelatesToRecord() ||
        !IsFieldFlagged(definition, field))
      continue;
    if (LeadsToRecord(definition, *from.buffer, field, open)) return false;
    TypedValue key;
    GetRecordFieldValue(definition, from.buffer.get(), field, key);
    if (!isFormsOwn || !HasNoKeyYet(from, field, key)) answer = true;
  }
  return answer;
}

// Of the table's record and those to which it leads, the nearest one that names anybody in the
// table of the open one. Null: it names that.
const TableState* FindNamingAnother(int16_t table, const TableState& open) {
  std::vector<TableState*> records = ListRecordsLedFrom(table);
  records.insert(records.begin(), StateOfTable(table));
  for (const TableState* from : records) {
    if (IsLedFrom(*from, open.table)) continue;
    if (const std::optional<bool> answer = NamesAnother(*from, open))
      return *answer ? from : nullptr;
  }
  return nullptr;
}

// In the place of which relations from the table's record would find others.
std::vector<TableState*> OpenRecordsOfOthers(int16_t table) {
  std::vector<TableState*> open = StatesOf(gRecordHost.Current().readOnlyTables);
  std::erase_if(open, [table](const TableState* one) {
    return one->table == table || !IsRecordOpen(one->table) || !FindNamingAnother(table, *one);
  });
  return open;
}

// The tables to which the relations of one lead, with that. None that others have open.
TableSet TablesFrom(int16_t table) {
  TableSet tables;
  tables.Add(table);
  MarkRelatedTables(tables, GetTable(table));
  for (const TableState* state : StatesOf(gRecordHost.Current().readOnlyTables))
    if (state->table != table) tables.Remove(state->table);
  return tables;
}

// Relations lead from the table's record to another one in the place of the open one. `led`: to
// which tables.
void LeadPast(const TableState& open, int16_t table, const TableSet& led) {
  const TableState* from = FindNamingAnother(table, open);
  if (!from) return;
  TableSet& leftAlone = gRecordHost.Current().readOnlyTables;
  const TableSet before = leftAlone;
  for (int16_t other = 1; other <= CountTables(); ++other)
    led.Has(other) ? leftAlone.Remove(other) : leftAlone.Add(other);
  LoadRecord(kKeepRecord, from->table, {.manyToOne = true});
  leftAlone = before;
}

PassedOne& NotePassed(int16_t form, int16_t open) {
  const auto known = std::ranges::find_if(
      *gPassed, [=](const PassedOne& one) { return one.form == form && one.open == open; });
  return known != gPassed->end() ? *known : gPassed->emplace_back(form, open, kNoRecord, false);
}

// The form is done. What lies behind the open ones belongs to these again.
void ForgetPassed(int16_t form) {
  const TableSet followed = TablesFollowedPast(form);
  std::erase_if(*gPassed, [form](const PassedOne& one) { return one.form == form; });
  for (const TableState* open : StatesOf(followed))
    LoadRecord(kKeepRecord, open->table, {.manyToOne = true});
}

// What was changed where the relations have led before is stored with the form's record.
void FollowAnew(int16_t table) {
  TableSet behind = TablesFrom(table);
  behind.Remove(table);
  for (TableState* state : StatesOf(behind)) KeepChangedRecord(*state);
  LoadRecord(kKeepRecord, table, {.manyToOne = true});
}

void NoteOfMethod(TableState& state) {
  const auto known = std::ranges::find(*gOfMethod, state.table, &SelectionOfList::Table);
  if (known != gOfMethod->end()) {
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
  gOpen->insert_or_assign(owner, Open{table, what});
}

// What methods have selected for a list in front of the user's record was for that record.
void ForgetOpenTable(const void* owner) {
  const auto closed = gOpen->extract(owner);
  if (closed.empty()) return;
  const int16_t table = closed.mapped().table;
  if (closed.mapped().what == OpenTable::kRecord && !IsOpen(table, OpenTable::kRecord))
    ForgetPassed(table);
  if (closed.mapped().what != OpenTable::kList) return;
  if (!IsListOpen(table) && gRecordHost.ShowsRecordOfOther(table)) SelectedForRecords().Add(table);
}

bool IsListOpen(int16_t table) { return IsOpen(table, OpenTable::kList); }
bool IsListInUse(int16_t table) { return IsOpen(table, OpenTable::kInUse); }

// --- Selections ---

SelectionOfList::SelectionOfList(TableState& state)
    : fTable(state.table),
      fKnown(WithItsStamp(state)),
      fIsForRecord(SelectedForRecords().Has(state.table)) {
  if (state.selectionCount > 0) {
    fCopy = NewSelectionName();
    std::ignore = CopyNamedSelection(fCopy, fTable);  // coming back fails, too
  }
  SelectedForRecords().Remove(fTable);
}

bool SelectionOfList::IsChanged(const TableState& state) const {
  return state.selectionChanges != fKnown.selectionChanges;
}

bool SelectionOfList::IsReplaced(const TableState& state) const {
  return state.otherSelections != fKnown.otherSelections && !SelectedForRecords().Has(fTable);
}

void SelectionOfList::SelectAgain(TableState& state) {
  if (fCopy.empty() || SelectNamedRecords(fCopy) != fTable) SetSelectionSize(fTable, 0);
  state.position = fKnown.position;
  // The list stays where it is, unless others have deleted some.
  if (state.selectionCount == fKnown.selectionCount) {
    fKnown.selectionStamp = state.selectionStamp;
    fKnown.otherSelections = state.otherSelections;
    static_cast<KnownSelection&>(state) = fKnown;
  }
  fKnown = state;
}

bool SelectionOfList::Keep(TableState& state) {
  if (state.otherSelections == fKnown.otherSelections) return false;
  SelectAgain(state);
  return true;
}

void SelectionOfList::BringBack(TableState& state) {
  if (IsReplaced(state)) return Drop();
  if (IsChanged(state)) SelectAgain(state);
  fIsForRecord ? SelectedForRecords().Add(fTable) : SelectedForRecords().Remove(fTable);
  Drop();
}

WalkedSelection::~WalkedSelection() {
  if (Keep()) UnloadCurrentRecord(fState.table);
  fSelection.BringBack(fState);
}

void SelectionOfList::Drop() {
  if (!fCopy.empty()) std::ignore = ClearNamedSelection(std::exchange(fCopy, {}));
}

RowsOfOpenRecord::RowsOfOpenRecord(int16_t walked) : RowsOfOpenRecord(SelectedBeside(walked)) {}

RowsOfOpenRecord::RowsOfOpenRecord(const TableSet& tables) : fRecords(tables) {
  for (TableState* state : StatesOf(tables)) {
    KeepEnteredRecord(*state);
    fSelections.emplace_back(*state);
  }
}

ShownRecords::ShownRecords() {
  for (const auto& state : gRecordHost.Current().tables)
    if (IsListOpen(state->table) || SelectedForRecords().Has(state->table))
      fSelections.emplace_back(*state);
}

// --- Behind forms ---

ListsBehind::ListsBehind(int16_t formTable) : fOfMethod(std::exchange(*gOfMethod, {})) {
  TableSet tables = ListsLeftAlone();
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
    if (!list.selection.IsReplaced(*state) && state->record != list.record && !wasRenumbered) {
      if (list.record >= 0)
        LoadRecord(list.record, state->table);  // it was stored with the form
      else if (list.record == kNoRecord)
        UnloadCurrentRecord(state->table);
    }
    list.selection.BringBack(*state);
  }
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
    if (!state || state->isLoaded) continue;
    LoadRecord(one.record, one.table);
    if (IsStandIn(*state)) UnloadCurrentRecord(one.table);  // it was deleted meanwhile
    if (state->isLoaded) state->ledFrom = one.ledFrom;
  }
}

// --- Behind methods ---

RelationsOfMethod::RelationsOfMethod() : fLists(ListsLeftAlone()) {
  for (TableState* state : StatesOf(fLists)) NoteOfMethod(*state);
  LeaveAlone(fLists, false);
}

RelationsOfMethod::~RelationsOfMethod() { LeaveAlone(fLists, true); }

void BringBackLists() {
  for (SelectionOfList& one : std::exchange(*gOfMethod, {}))
    if (TableState* state = StateOfTable(one.Table())) one.BringBack(*state);
}

// --- Open records ---

void FollowPastOpenRecords(int16_t table) {
  for (TableState* open : OpenRecordsOfOthers(table)) {
    // Without a form's method nobody would give its record back.
    if (!IsEnteredTable(open->table) || IsListInUse(open->table)) continue;
    KeepEnteredRecord(*open, KeptRelated::kYes);
    LeadPast(*open, table, TablesFrom(open->table));
    if (IsEnteredRecord(*open)) open->ledFrom = 0;  // it is the form's own again
  }
  for (const TableState* state : StatesOf(*gInTheirPlace)) {
    const TableState* from = StateOfTable(state->ledFrom);
    if (!from || !(from->table == table || IsLedFrom(*from, table))) continue;
    KeepEnteredRecord(*state, KeptRelated::kYes);
    LoadRecord(kKeepRecord, state->table, {.manyToOne = true});
  }
}

bool IsOpenRecordOfOthers(int16_t form, int16_t table) {
  const TableState* state = StateOfTable(table);
  const bool hasRecords = IsOpen(form, OpenTable::kRecord) || IsListOpen(form);
  return state && hasRecords &&
         std::ranges::any_of(OpenRecordsOfOthers(form), [&](const TableState* open) {
           return open == state || IsLedFrom(*state, open->table);
         });
}

RecordsPastOpenOnes::RecordsPastOpenOnes(int16_t table) : fForm(table) {
  const std::vector<TableState*> open = OpenRecordsOfOthers(table);
  if (open.empty()) return;
  for (const TableState* one : open) fTables.Add(one->table);
  fBefore.emplace(fTables);
  for (const TableState* one : open) {
    one->isLoaded ? KeepEnteredRecord(*one) : fEmpty.Add(one->table);
    TableSet led;
    led.Add(one->table);
    LeadPast(*one, table, led);
    gInTheirPlace->Add(one->table);
    PassedOne& passed = NotePassed(table, one->table);
    const bool isAnother = std::exchange(passed.record, one->record) != one->record;
    if (isAnother && passed.isFollowed) FollowAnew(one->table);
  }
}

void RecordsPastOpenOnes::KeepChanges() {
  for (TableState* state : StatesOf(fTables)) {
    const bool isAnother = fEmpty.Has(state->table) || fBefore->WasLeft(state->table);
    if (!state->isModified || !isAnother) continue;
    if (!IsOurs(*state))
      FailRecord(kRecordNotSaved, ServerResult::kRecordInUse, state->table, state->record);
    KeepChangedRecord(*state);
  }
}

RecordsPastOpenOnes::~RecordsPastOpenOnes() {
  for (const TableState* state : StatesOf(fTables))
    NotePassed(fForm, state->table).isFollowed |= fBefore->IsFollowed(state->table);
  if (fBefore) fBefore->BringBack(KeptRelated::kNo);
  for (const TableState* state : StatesOf(fEmpty)) UnloadCurrentRecord(state->table);
  for (const TableState* state : StatesOf(fTables)) gInTheirPlace->Remove(state->table);
  GoBackToOpenOnes(fForm);
}

TableSet TablesFollowedPast(int16_t form) {
  TableSet tables;
  for (const PassedOne& one : *gPassed)
    if (one.form == form && one.isFollowed) tables.Add(one.open);
  return tables;
}

void GoBackToOpenOnes(int16_t form) {
  TableSet named = TablesFollowedPast(form);
  if (named == TableSet()) return;
  for (const TableState* open : OpenRecordsOfOthers(form)) named.Remove(open->table);
  for (const TableState* open : StatesOf(named)) {
    PassedOne& passed = NotePassed(form, open->table);
    if (passed.record == open->record) continue;  // methods are working with it
    passed.isFollowed = false;
    FollowAnew(open->table);
  }
}

OpenRecordsPassed::OpenRecordsPassed(int16_t table) {
  for (int16_t other = 1; table != 0 && other <= CountTables(); ++other)
    if (other != table && IsRecordOpen(other) && gRecordHost.Current().readOnlyTables.Has(other))
      fTables.Add(other);
  LeaveAlone(fTables, false);
}

OpenRecordsPassed::~OpenRecordsPassed() { LeaveAlone(fTables, true); }

}  // namespace zv
