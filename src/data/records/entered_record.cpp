/*
 * Keeps the records that forms are entering while methods make others current. gEntered works like
 * a stack: each EnteredRecords appends its entries, and its destructor brings the records back and
 * cuts the list to its old length. An entry is either in hand, when the current record's buffer
 * has its serial, or aside, when it holds the record itself. SetEnteredRecordAside moves a record
 * from the first state to the second; TakeBackEnteredRecord and BringBack move it back. A related
 * record whose form no longer leads to it goes to leftChanged instead.
 */
#include "data/records/entered_record.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/records/lost_locks.h"
#include "data/records/past_open_records.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/related_records.h"
#include "data/structure/tables.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// Entries are cleared but not erased, since every EnteredRecords finds its own by position. A
// cleared one has serial 0 and nothing aside.
struct Entered {
  int16_t table = 0;
  uint32_t serial = 0;      // of its buffer
  bool isKept = false;      // also without changes
  bool isFollowed = false;  // again, when it comes back
  int16_t form = 0;         // a related record: the table of the form that stores it
  uint32_t formSerial = 0;
  uint32_t changes = 0;  // of a related record, when the methods began
  CurrentRecord aside;   // loaded: it isn't the current one
};
PerRequest<std::vector<Entered>> gEntered;  // those of the innermost form that runs methods last

constexpr int16_t kLeftUnsaved = -10611;

Entered* FindAside(int32_t record, int16_t table) {
  const auto found = std::ranges::find_if(*gEntered, [=](const Entered& one) {
    return one.table == table && one.aside.isLoaded && one.aside.record == record;
  });
  // A negative number doesn't tell one record from another, as new ones share theirs, so it finds
  // nothing.
  return record < 0 || found == gEntered->end() ? nullptr : &*found;
}

bool IsInHand(const Entered& one, int16_t table, const CurrentRecord& record) {
  return record.isLoaded && record.buffer && one.table == table &&
         one.serial == record.buffer->serial && !one.aside.isLoaded;
}

// Searches from the front, unlike FindCurrent: where several forms have the record, the outermost
// one counts.
Entered* FindInHand(int16_t table, const CurrentRecord& record) {
  const auto found = std::ranges::find_if(
      *gEntered, [&](const Entered& one) { return IsInHand(one, table, record); });
  return found == gEntered->end() ? nullptr : &*found;
}

// That of the innermost form, which goes on first.
Entered* FindCurrent(const TableState& state) {
  const auto found = std::find_if(gEntered->rbegin(), gEntered->rend(), [&](const Entered& one) {
    return IsInHand(one, state.table, state);
  });
  return found == gEntered->rend() ? nullptr : &*found;
}

// Looks at every entry of the record, as it may be a form further out that keeps it.
bool IsKept(const TableState& state) {
  return std::ranges::any_of(*gEntered, [&](const Entered& one) {
    return one.isKept && IsInHand(one, state.table, state);
  });
}

uint32_t SerialOf(const TableState* state) {
  return state && state->buffer ? state->buffer->serial : 0;
}

bool Names(const TableState& state, int16_t table, const CurrentRecord& record) {
  const TableDefinition definition = GetTable(state.table);
  for (int16_t field = 1; state.buffer && field <= definition.FieldCount(); ++field)
    if (definition.Field(field).related.table == table &&
        LeadsToRecord(definition, *state.buffer, field, record))
      return true;
  return false;
}

// The record of the form still leads to it.
bool IsStillRelated(const Entered& entered) {
  std::vector<TableState*> records = ListRelatedRecords(entered.form);
  // The form's own record isn't among its related ones, but its fields can name the entered record
  // just as well.
  records.push_back(StateOfTable(entered.form));
  return std::ranges::any_of(
      records, [&](const TableState* one) { return Names(*one, entered.table, entered.aside); });
}

// Needs a loaded buffer. A related record that lies aside for this one counts as a change too,
// though it is no longer current and the checks before can't see it.
bool HasChanges(const TableState& state) {
  return state.isModified || IsRecordBufferModified(*state.buffer) ||
         AreRelatedRecordsModified(state.table) ||
         std::ranges::any_of(*gEntered, [&](const Entered& one) {
           return one.aside.isLoaded && one.formSerial == state.buffer->serial;
         });
}

void MakeCurrent(TableState& state, Entered& entered) {
  // Emptying `aside` puts the entry in hand again, as its serial is that of the buffer that
  // becomes current.
  state.ReplaceRecord(std::exchange(entered.aside, {}));
  LockAgain(state);
  ResetSubtableCaches(GetTable(state.table));
}

// Lists only read theirs.
bool IsOpen(const TableState& state) {
  return state.isLoaded &&
         (!state.withoutLock || gRecordHost.Current().tablesLeftAlone.Has(state.table));
}

void AddRelated(int16_t table, const RecordBuffer& buffer, int16_t form, uint32_t formSerial) {
  gEntered->push_back({.table = table,
                       .serial = buffer.serial,
                       .form = form,
                       .formSerial = formSerial,
                       .changes = CountFieldChanges(buffer),
                       .aside = {}});
}

void AddChangedRelated(int16_t form, uint32_t formSerial) {
  for (const TableState* one : ListRelatedRecords(form))
    if (one->isModified) AddRelated(one->table, *one->buffer, form, formSerial);
}

TableSet ListOpenRecords() {
  TableSet tables;
  for (const auto& state : gRecordHost.Current().tables)
    if (IsOpen(*state)) tables.Add(state->table);
  return tables;
}

}  // namespace

// A record may get several entries: as an open one, and as a related one of this form or of one
// around it.
EnteredRecords::EnteredRecords(const TableSet& tables, int16_t form) : fFirst(gEntered->size()) {
  for (const TableState* state : StatesOf(tables))
    if (state->isLoaded && state->buffer)
      gEntered->push_back({.table = state->table, .serial = state->buffer->serial, .aside = {}});
  const uint32_t own = SerialOf(StateOfTable(form));
  if (own != 0) AddChangedRelated(form, own);
  // What the open records of forms around lead to is stored by those, whatever the methods look
  // for.
  for (const TableState* open : own != 0 ? StatesOf(tables) : std::vector<TableState*>())
    if (open->table != form && SerialOf(open) != 0 && !IsOpenRecordOfOthers(form, open->table))
      AddChangedRelated(open->table, open->buffer->serial);
  for (const LeftRecord& left : gRecordHost.Current().leftChanged)
    if (own != 0 && left.record.buffer) AddRelated(left.table, *left.record.buffer, form, own);
  // Inner objects append behind this. With 4 entries before and 3 added here, fFirst is 4 and fEnd
  // is 7, and entry 7 is already that of an inner one.
  fEnd = gEntered->size();
}

EnteredRecords::~EnteredRecords() {
  // Before the cut, because entries that are aside hold their records and would take them along.
  // The size is checked as resize would otherwise add empty entries to a shorter list.
  BringBack();
  if (fFirst < gEntered->size()) gEntered->resize(fFirst);
}

bool EnteredRecords::WasLeft(int16_t table) const {
  for (size_t i = fFirst; i < fEnd && i < gEntered->size(); ++i)
    if ((*gEntered)[i].table == table) return (*gEntered)[i].aside.isLoaded;
  return false;
}

bool EnteredRecords::IsFollowed(int16_t table) const {
  for (size_t i = fFirst; i < fEnd && i < gEntered->size(); ++i)
    if ((*gEntered)[i].table == table && (*gEntered)[i].isFollowed) return true;
  return false;
}

OpenRecords::OpenRecords() : fRecords(ListOpenRecords()) {
  // The entries exist by now, made with fRecords. Marking them as kept makes SetEnteredRecordAside
  // save them from being unloaded even when they are unchanged.
  for (const auto& state : gRecordHost.Current().tables)
    if (IsOpen(*state)) KeepEnteredRecord(*state);
}

void EnteredRecords::BringBack(KeptRelated related) {
  std::vector<std::pair<int16_t, int32_t>> unsaved;
  for (size_t i = fFirst; i < fEnd && i < gEntered->size(); ++i) {
    Entered& entered = (*gEntered)[i];
    TableState* state = entered.aside.isLoaded ? StateOfTable(entered.table) : nullptr;
    if (!state) continue;
    const bool hasPlace = !gRecordHost.Current().tablesLeftAlone.Has(entered.table);
    // A related record returns only if its table isn't left alone and the form still leads to it.
    // Otherwise it joins the records that were left with changes.
    if (entered.form != 0 && !(hasPlace && IsStillRelated(entered))) {
      gRecordHost.Current().leftChanged.push_back(
          {entered.table, std::exchange(entered.aside, {})});
      continue;
    }
    if (entered.form != 0) KeepChangedRecord(*state);
    // Noted before the unload, after which the state no longer knows it: a changed record that was
    // reached by a relation and that no form is entering. The user hears of it after the loop,
    // once all records are back.
    if (entered.isFollowed && state->isModified && state->ledFrom != 0 && !FindCurrent(*state))
      unsaved.emplace_back(entered.table, state->record);
    UnloadCurrentRecord(entered.table);
    MakeCurrent(*state, entered);
    // Relations may have led elsewhere meanwhile. kKeepRecord leaves the record itself as it is
    // and loads only those that its fields name.
    if (entered.isFollowed && related == KeptRelated::kYes)
      LoadRecord(kKeepRecord, state->table, {.manyToOne = true});
  }
  // Others may run while the user reads it.
  for (const auto& [table, record] : unsaved)
    FailRecord(kRecordNotSaved, kLeftUnsaved, table, record);
}

bool SetEnteredRecordAside(TableState& state) {
  Entered* entered = FindCurrent(state);
  // Worth keeping is a record that was marked as kept, or one with a lock and with changes of its
  // own or in related records. For others the answer is false, and nothing has moved.
  if (!entered || !(IsKept(state) || (!state.withoutLock && HasChanges(state)))) return false;
  entered->aside = state.ReplaceRecord();
  return true;
}

bool TakeBackEnteredRecord(TableState& state, int32_t record) {
  Entered* entered = FindAside(record, state.table);
  if (!entered) return false;
  MakeCurrent(state, *entered);
  LookAgain(state);
  return true;
}

bool IsEnteredRecordAside(int32_t record, int16_t table) {
  return FindAside(record, table) != nullptr;
}

void VisitEnteredRecordsAside(
    const std::function<void(int16_t table, CurrentRecord& record)>& visit) {
  // The visitor gets the record itself and may change it, but must not add entries: the loop runs
  // over the list directly.
  for (Entered& one : *gEntered)
    if (one.aside.isLoaded) visit(one.table, one.aside);
}

std::vector<int32_t> ListRecordsAside(int16_t table) {
  std::vector<int32_t> records;
  VisitEnteredRecordsAside([&](int16_t owner, const CurrentRecord& one) {
    if (owner == table) records.push_back(one.record);
  });
  for (const LeftRecord& left : gRecordHost.Current().leftChanged)
    if (left.table == table) records.push_back(left.record.record);
  return records;
}

void ForgetEnteredRecordAside(int32_t record, int16_t table) {
  Entered* entered = FindAside(record, table);
  if (!entered) return;
  *entered = {};
  ReleaseRecordOnServer(record, table);
}

void ForgetRecordAside(int32_t record, int16_t table) {
  ForgetEnteredRecordAside(record, table);
  // The number of erased entries decides about the lock, so the server is asked only when a record
  // was really given up.
  const size_t left = std::erase_if(gRecordHost.Current().leftChanged, [=](const LeftRecord& one) {
    return one.table == table && one.record.record == record;
  });
  if (left > 0) ReleaseRecordOnServer(record, table);
}

void KeepEnteredRecord(const TableState& state, KeptRelated related) {
  if (Entered* entered = FindCurrent(state)) entered->isKept = true;
  if (related == KeptRelated::kNo) return;
  // Goes by table, not by record: a kept entry may be aside while another record is current, and
  // its relations are to be followed when it returns.
  for (Entered& one : *gEntered)
    if (one.table == state.table && one.isKept) one.isFollowed = true;
}

bool IsEnteredRecord(const TableState& state) { return FindCurrent(state) != nullptr; }

bool IsEnteredTable(int16_t table) {
  return std::ranges::find(*gEntered, table, &Entered::table) != gEntered->end();
}

// Forms inside one another can each have an entry for the same record. A cleared entry no longer
// matches, so the loop ends when the last one is gone.
void ForgetEnteredRecord(const TableState& state) {
  while (Entered* entered = FindCurrent(state)) *entered = {};
}

// True when a form with another record than the table's current one stores the related record, and
// methods haven't touched it. With 2 changes noted and 2 now it belongs to that form; with 3 it
// doesn't.
bool BelongsToFormAround(int16_t table, int16_t relatedTable, const CurrentRecord& related) {
  const Entered* entered = FindInHand(relatedTable, related);
  return entered && entered->form != 0 && entered->formSerial != SerialOf(StateOfTable(table)) &&
         entered->changes == CountFieldChanges(*related.buffer);
}

bool GiveToFormAround(LeftRecord& related) {
  Entered* entered = FindInHand(related.table, related.record);
  // The record moves into the entry and `related` is left empty. Without an entry it stays with
  // the caller.
  if (entered) entered->aside = std::exchange(related.record, {});
  return entered != nullptr;
}

}  // namespace zv
