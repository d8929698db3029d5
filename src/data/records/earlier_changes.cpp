/*
 * Notes copies of changed records and later turns the current records back into them. Note has to
 * run first: it fills the copies, the serials of records that were already left, and the record
 * number that each table had. BringBack then works outwards in a fixed order: records that forms
 * have left, related records, the table's own one, and last the tables to which its relations led
 * elsewhere. Copies are matched by record number and by the serial of the stored values, so one
 * that was saved since no longer counts.
 */
#include "data/records/earlier_changes.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <ranges>
#include <utility>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/field_conversion.h"
#include "data/records/kept_records.h"
#include "data/records/record_buffer.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/related_records.h"
#include "data/records/row_records.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "toolbox/core/last_error.h"
#include "zvnet.h"

namespace zv {
namespace {

bool IsChanged(const CurrentRecord& one) {
  return one.isLoaded && one.buffer && (one.isModified || IsRecordBufferModified(*one.buffer));
}

// Live counts and those in copies both pass through here, so they are cut to 16 bits alike before
// they are compared.
uint16_t ChangesOf(const FieldSlot& slot) { return static_cast<uint16_t>(CountSlotChanges(slot)); }

// What has changed in the record since can be seen by its copy.
void TakeChangeCounts(const RecordBuffer& buffer, RecordBuffer& copy) {
  // With the serial, a later comparison can tell whether the counts come from the same buffer at
  // all; those of another one say nothing.
  copy.serial = buffer.serial;
  for (size_t i = 0; i < copy.slots.size(); ++i)
    copy.slots[i].changeCount = ChangesOf(buffer.slots[i]);
}

// The values by which the current record relates to others.
std::vector<std::pair<RelatedField, TypedValue>> RelationsOf(const TableState& state) {
  std::vector<std::pair<RelatedField, TypedValue>> relations;
  const TableDefinition definition = GetTable(state.table);
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const FieldRecord& record = definition.Field(field);
    if (!record.RelatesToRecord() || !IsFieldFlagged(definition, field)) continue;
    relations.emplace_back(record.related, TypedValue());
    GetRecordFieldValue(definition, state.buffer.get(), field, relations.back().second);
  }
  return relations;
}

void Unload(TableState& state) {
  // This comes first: the entry is found by the serial of the buffer, which is gone after
  // unloading.
  ForgetEnteredRecord(state);
  UnloadCurrentRecord(state.table);
}

}  // namespace

// `own`: the table of a record that is about to be saved; 0: none is.
void EarlierChanges::Note(int16_t own) {
  fRecords.clear();
  fLeft.clear();
  fCurrent.clear();
  for (const LeftRecord& left : gRecordHost.Current().leftChanged)
    if (left.record.buffer) fLeft.push_back(left.record.buffer->serial);
  for (const auto& state : gRecordHost.Current().tables) {
    fCurrent.push_back({state->record, state->ledFrom});
    // A form around may be entering a subrecord, which only a copy can bring back.
    const bool hasSubrecord =
        state->isLoaded && state->buffer && HasCurrentSubrecord(*state->buffer);
    const bool isOpen = state->table == own || IsCopyOfRow(*state) ||
                        gRecordHost.Current().tablesLeftAlone.Has(state->table);
    // Example: with `own` 3, the loaded record of table 3 is copied though nothing in it has
    // changed; with 0 it is passed over.
    const bool isWanted = own != 0 && isOpen && state->isLoaded && state->buffer;
    if (!IsChanged(*state) && !hasSubrecord && !isWanted) continue;
    NoteRecord(state->table, *state);
  }
  // Methods may take them back into hand.
  VisitEnteredRecordsAside([this](int16_t table, CurrentRecord& record) {
    if (IsChanged(record)) NoteRecord(table, record);
  });
}

void EarlierChanges::NoteRecord(int16_t table, CurrentRecord& record) {
  RecordBuffer& buffer = *record.buffer;
  // Has to be there before the serial of the stored values is taken below, because Find compares
  // by that serial.
  if (!buffer.oldValues)  // at most subrecords were changed
    buffer.oldValues = CopyRecordBuffer(GetTable(table), buffer, CopyDepth::kValues);
  std::optional<CurrentRecord> copy = CopyCurrentRecord(table, record);
  if (copy) TakeChangeCounts(buffer, *copy->buffer);
  // The entry stays even without memory for a copy. BringBackRecord then finds it and leaves the
  // record alone, where a missing entry would make it read the stored values and lose the earlier
  // changes.
  if (!copy) copy = CurrentRecord{.record = record.record, .buffer = {}};
  fRecords.push_back({table, SerialOfStoredValues(&buffer), std::move(*copy)});
}

const EarlierChanges::ChangedRecord* EarlierChanges::Find(int16_t table,
                                                          const CurrentRecord& current) const {
  const auto found = std::ranges::find_if(fRecords, [&](const ChangedRecord& one) {
    // A new one that was saved is new again behind a transaction that was cancelled.
    const bool isUnsaved = current.record == kNewRecord && one.record.made == current.made;
    return one.table == table && one.record.record == current.record &&
           (isUnsaved || one.stored == SerialOfStoredValues(current.buffer.get()));
  });
  return found == fRecords.end() ? nullptr : &*found;
}

// The form has gone from them to others.
void EarlierChanges::BringBackLeft() const {
  std::vector<LeftRecord>& changed = gRecordHost.Current().leftChanged;
  // Records left since the note come first, those left before it last. Of A, B and C with B noted,
  // A and C stay in `changed` while B waits in `before`, out of reach of DropChangedRecords, and
  // is put back at the end.
  const auto wasLeft = std::ranges::stable_partition(changed, [this](const LeftRecord& left) {
    return !left.record.buffer || std::ranges::count(fLeft, left.record.buffer->serial) == 0;
  });
  std::vector<LeftRecord> before(std::move_iterator(wasLeft.begin()),
                                 std::move_iterator(wasLeft.end()));
  changed.erase(wasLeft.begin(), wasLeft.end());
  // Gathered beforehand, since taking records back works on the list that is being read here.
  std::vector<std::pair<int16_t, int32_t>> noted;
  for (const LeftRecord& left : changed)
    if (Find(left.table, left.record) &&
        fCurrent[static_cast<size_t>(left.table) - 1].record == left.record.record)
      noted.emplace_back(left.table, left.record.record);
  for (const auto& [table, record] : noted) {
    TableState& state = *StateOfTable(table);
    BringBackRecord(state);
    UnloadCurrentRecord(table);  // a form around may wait for it
    TakeBackChangedRecord(state, record);
  }
  DropChangedRecords();
  changed = std::move(before);
}

// An unchanged record stays. A changed one without a copy is read again, or unloaded when it is
// new or can't be read. One with a copy gets the values of that copy, unless nothing has changed
// since.
void EarlierChanges::BringBackRecord(TableState& state) const {
  if (!IsChanged(state)) return;
  const ChangedRecord* earlier = Find(state.table, state);
  if (!earlier && state.record < 0) return Unload(state);
  if (!earlier) {
    if (ReadStoredValues(state.table, state)) return;
    // Who leaves because the server is lost has heard of that.
    if (LastError != kZvNetConnectionLost)
      FailRecord(kRecordNotRead, LastError, state.table, state.record);
    return Unload(state);
  }
  if (!earlier->record.buffer) return;
  RecordBuffer& now = *state.buffer;
  const RecordBuffer& before = *earlier->record.buffer;
  // A slot that counted 3 changes when noted and counts 3 now is the same; with 4 it has to come
  // back.
  const auto isSame = [&](size_t slot) {
    return now.serial == before.serial && slot < before.slots.size() &&
           ChangesOf(now.slots[slot]) == before.slots[slot].changeCount;
  };
  const auto slots = std::views::iota(size_t{0}, now.slots.size());
  if (std::ranges::all_of(slots, isSame)) return;
  const TableDefinition definition = GetTable(state.table);
  std::unique_ptr<RecordBuffer> copy = CopyRecordBuffer(definition, before);
  if (!copy) return;
  // The user may be entering one of the subrecords.
  for (const size_t slot : slots | std::views::filter(isSame))
    copy->slots[slot].subrecords = std::move(now.slots[slot].subrecords);
  copy->oldValues = std::move(now.oldValues);
  TakeStoredValues(state.table, std::move(*copy), state);
  // The flag comes from the copy too: a record noted only for its open subrecord, or before a
  // save, may have been unmodified.
  state.isModified = earlier->record.isModified;
}

void EarlierChanges::BringBackRelated(int16_t table) const {
  // Goes first because it can make other records current, and the list of related ones is made
  // from what is current.
  BringBackLeft();
  for (TableState* related : ListRelatedRecords(table)) BringBackRecord(*related);
}

void EarlierChanges::BringBack(int16_t table) const {
  BringBackRelated(table);
  TableState* state = StateOfTable(table);
  if (!state || !IsChanged(*state)) return;
  // Both lists run through the same definition in the same order, so entry i is the same field in
  // each. If a field named 7 when noted and 9 before this call, it names 7 again now: its table
  // and those further on have to go back as well.
  const auto before = RelationsOf(*state);
  BringBackRecord(*state);
  const auto now = RelationsOf(*state);
  TableSet moved;
  for (size_t i = 0; i < std::min(before.size(), now.size()); ++i) {
    const auto& [related, value] = now[i];
    if (HaveSameValue(before[i].second, value)) continue;
    moved.Add(related.table);
    MarkRelatedTables(moved, GetTable(related.table));
  }
  // Relations can lead around in a circle to the table itself, whose record is already back.
  moved.Remove(table);
  for (int16_t other = 1; other <= std::ssize(fCurrent); ++other)
    if (moved.Has(other) && !gRecordHost.Current().tablesLeftAlone.Has(other)) GoBack(other);
}

void EarlierChanges::BringBackRefused(int16_t table) const {
  BringBack(table);
  for (size_t i = 0; i < fCurrent.size(); ++i) {
    TableState* state = StateOfTable(static_cast<int16_t>(i + 1));
    // Reaches changed records that no relation leads to, but only where the table still has the
    // record it had when noted. A new one without a copy is left alone, as BringBackRecord would
    // unload it.
    if (!state || !IsChanged(*state) || state->record != fCurrent[i].record) continue;
    if (state->record >= 0 || Find(state->table, *state)) BringBackRecord(*state);
  }
}

void EarlierChanges::BringBackUnstored(int16_t table) {
  for (ChangedRecord& earlier : fRecords) {
    const TableState& state = *StateOfTable(earlier.table);
    CurrentRecord& record = earlier.record;
    if (!record.buffer || !state.buffer || record.buffer->serial != state.buffer->serial) continue;
    // Find compares record numbers, so the copy takes the one that the record has by now.
    record.record = state.record;
    if (state.isModified) CountAsUnsaved(record);
    // What was stored before the save is so again.
    state.buffer->oldValues = std::move(record.buffer->oldValues);
  }
  BringBackRefused(table);
}

void EarlierChanges::GoBack(int16_t table) const {
  const Current& earlier = fCurrent[static_cast<size_t>(table) - 1];
  TableState& state = *StateOfTable(table);
  // Anything below kNoRecord becomes kNoRecord, and the table is left without a current record.
  const int32_t record = std::max(earlier.record, kNoRecord);
  if (state.record == record) return;
  const bool isForRecord = SelectedForRecords().Has(table);
  // A selection that was made for a record is reduced to the earlier one; any other selection
  // stays whole.
  GotoRecordNumber(record, table, isForRecord);  // else the selection hasn't changed
  if (isForRecord) SelectedForRecords().Add(table);
  if (state.isLoaded) state.ledFrom = earlier.ledFrom;
}

}  // namespace zv
