#include "data/records/past_open_records.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/lists_behind.h"
#include "data/records/record_buffer.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "net/protocol/result_codes.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// Open tables of which a form's running methods have another record in hand.
PerRequest<TableSet> gInTheirPlace;

// The methods of a form of a table work with another record of an open one.
struct PassedOne {
  int16_t form, open;
  std::optional<int32_t> record;  // this one, as long as the form's own record names it
  // What lies behind the open one belongs to the form then, see TablesFollowedPast.
  bool isFollowed;
};
PerRequest<std::vector<PassedOne>> gPassed;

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

// Dialogs may show a record, too.
bool IsRecordOpen(int16_t table) {
  return IsOpen(table, OpenTable::kRecord) || IsOpen(table, OpenTable::kDialog);
}

// In the place of which relations from the table's record would find others.
std::vector<TableState*> OpenRecordsOfOthers(int16_t table) {
  std::vector<TableState*> open = StatesOf(gRecordHost.Current().tablesLeftAlone);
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
  for (const TableState* state : StatesOf(gRecordHost.Current().tablesLeftAlone))
    if (state->table != table) tables.Remove(state->table);
  return tables;
}

// Relations lead from the table's record to another one in the place of the open one. `led`: to
// which tables.
void LeadPast(const TableState& open, int16_t table, const TableSet& led) {
  if (const TableState* from = FindNamingAnother(table, open)) FollowOnlyTo(led, from->table);
}

PassedOne& NotePassed(int16_t form, int16_t open) {
  const auto known = std::ranges::find_if(
      *gPassed, [=](const PassedOne& one) { return one.form == form && one.open == open; });
  return known != gPassed->end() ? *known : gPassed->emplace_back(form, open, std::nullopt, false);
}

// What was changed where the relations have led before is stored with the form's record.
void FollowAnew(int16_t table) {
  TableSet behind = TablesFrom(table);
  behind.Remove(table);
  for (TableState* state : StatesOf(behind)) KeepChangedRecord(*state);
  LoadRecord(kKeepRecord, table, {.manyToOne = true});
}

}  // namespace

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
    if (!state->isModified || !isAnother || IsEnteredRecord(*state)) continue;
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
    if (one.form == form && one.isFollowed && one.record) tables.Add(one.open);
  return tables;
}

void GoBackToOpenOnes(int16_t form) {
  TableSet named = TablesFollowedPast(form);
  if (named == TableSet()) return;
  for (const TableState* open : OpenRecordsOfOthers(form)) named.Remove(open->table);
  for (const TableState* open : StatesOf(named)) {
    PassedOne& passed = NotePassed(form, open->table);
    if (passed.record == open->record) continue;  // methods are working with it
    passed.record.reset();
    FollowAnew(open->table);
  }
}

void ForgetPassed(int16_t form) {
  for (const TableState* open : StatesOf(TablesFollowedPast(form))) {
    NotePassed(form, open->table).record = open->record;
    LoadRecord(kKeepRecord, open->table, {.manyToOne = true});
  }
  if (IsOpen(form, OpenTable::kRecord)) return;  // another one, behind it
  std::erase_if(*gPassed, [form](const PassedOne& one) { return one.form == form; });
}

OpenRecordsPassed::OpenRecordsPassed(int16_t table) {
  TableSet& leftAlone = gRecordHost.Current().tablesLeftAlone;
  for (const TableState* open : StatesOf(table != 0 ? leftAlone : TableSet())) {
    if (open->table == table || !IsRecordOpen(open->table)) continue;
    fTables.Add(open->table);
    leftAlone.Remove(open->table);
  }
}

OpenRecordsPassed::~OpenRecordsPassed() {
  for (const TableState* open : StatesOf(fTables))
    gRecordHost.Current().tablesLeftAlone.Add(open->table);
}

}  // namespace zv
