/*
 * Gives forms and lists one way to walk through records, load, create and delete them. For a table
 * the work goes through its TableState and requests to the server; for a subtable it goes through
 * the list in memory that belongs to the owner's current record. A table stores its position,
 * while a subtable derives it from the current subrecord. Deletions shift positions, so records
 * are found again by their RecordIdentity.
 */
#include "data/records/table_context.h"

#include <algorithm>
#include <optional>
#include <span>
#include <tuple>

#include "data/records/lost_locks.h"
#include "data/records/named_sets.h"
#include "data/records/record_bits.h"
#include "data/records/record_errors.h"
#include "data/records/record_request.h"
#include "data/records/record_save.h"
#include "data/records/relations.h"
#include "data/records/selection.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "net/link/keep_alive.h"
#include "resources/data/records.h"
#include "toolbox/core/bits.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int16_t kRecordInUseError = -9986;

void AddToSelection(int16_t table, int32_t record) {
  const RecordAddress address = AddressOf(record, table);
  std::ignore = sendxrequest(req_addtotabfic, BytesOf(address));  // it is stored, shown or not
  // The new count must be known before CreateRecord takes the last position for the record that it
  // has added.
  RefreshCountsOfSameSelection(table);
}

void AskForSequence(int16_t table) {
  const be16 body(table);
  std::ignore = sendxrequest(req_autosequence, BytesOf(body));  // saving gives it a number, too
}

// Those that the open transaction has added, taken out of the set.
std::vector<int32_t> CreatedRecordsIn(VUserSet& userSet) {
  std::vector<int32_t> records;
  for (int32_t record = kFirstTransactionRecord; (record = userSet.FirstMember(record, true)) >= 0;
       ++record)
    records.push_back(record);
  // This must follow the loop, which still reads these numbers from the set.
  userSet.SetTransactionRecords({});
  return records;
}

// Ascending numbers.
int16_t DeleteAtOnce(std::span<const int32_t> records, int16_t table) {
  // The list must not be empty, and its last number must be the highest, as it gives the length of
  // the bit set. Records 3 and 5 make a set of 6 bits, with bits 3 and 5 on.
  const int32_t count = records.back() + 1;
  RecordBits bits;
  ResizeRecordBits(bits, count);
  for (const int32_t record : records) SetForwardBit(bits, static_cast<uint32_t>(record));
  ByteWriter body(ServerByteOrder());
  body.Bytes(bits.data(), bits.size());
  body.U32(static_cast<uint32_t>(count));
  body.U16(static_cast<uint16_t>(table));
  return sendxrequest(req_effsel, body.View()).Error();
}

// Part by part, so that the user sees how far it is, and can stop it. The server makes the set
// "LockedSet" of what others hold, for each part anew.
int16_t DeleteInParts(std::span<const int32_t> records, int16_t table) {
  constexpr size_t kAtOnce = 10'000;
  // Up to 10,000 records go in one request without a progress window. 25,000 go in parts of
  // 10,000, 10,000 and 5,000.
  if (records.size() <= kAtOnce) return records.empty() ? int16_t{0} : DeleteAtOnce(records, table);
  int16_t error = 0;
  VUserSet held(table);
  std::vector<int32_t> allHeld;
  gDialogHost.OpenProgress({.title = GetIndexedString(kDeletingRecordsText)});
  for (size_t done = 0; done < records.size();) {
    const auto part = records.subspan(done, std::min(kAtOnce, records.size() - done));
    done += part.size();
    if (const int16_t problem = DeleteAtOnce(part, table); problem != 0) {
      // Parts that succeed later don't clear this, so one held record is enough for the whole
      // deletion to return an error. Held records don't end the loop; another error does, and so
      // does a set of them that can't be read.
      error = problem;
      if (problem != kRecordInUseError || !LoadNamedSetIntoUserSet(held, kLockedSet)) break;
      for (int32_t record = 0; (record = held.FirstMember(record, false)) >= 0; ++record)
        allHeld.push_back(record);
    }
    if (!gDialogHost.UpdateProgress(int32_t(done), int32_t(records.size()))) break;
  }
  gDialogHost.CloseProgress();
  // The server's own set covers just the last part by now, so the records gathered from all parts
  // are stored in its place.
  StoreLockedSet(table, allHeld);
  return error;
}

}  // namespace

Counted<VDBTableContext> VDBTableContext::Make(TableDefinition definition) {
  if (!definition) return {};
  // Tables have positive numbers; every other definition is taken for a subtable.
  if (definition->number > 0) {
    return Counted<VDBTableContext>(new VDBTableContext_Table(definition));
  }
  return Counted<VDBTableContext>(new VDBTableContext_SubTable(definition));
}

uint32_t GetContextRecordSerial(VDBTableContext& context) {
  const RecordBuffer* buffer = context.GetRecordBuffer();
  return buffer ? buffer->serial : 0;
}

// The selection of a table

VDBTableContext_Table::VDBTableContext_Table(TableDefinition definition)
    : VDBTableContext(definition, definition->number), fState(*StateOfTable(definition->number)) {}

int32_t VDBTableContext_Table::GetRecordsInSelection() { return fState.selectionCount; }
int32_t VDBTableContext_Table::GetSelectionStamp() { return fState.selectionChanges; }
RecordBuffer* VDBTableContext_Table::GetRecordBuffer() { return fState.buffer.get(); }

// All places outside the selection become -1 here, be they negative, `kBeforeFirst` or behind the
// last. Of 5 records, positions 0 to 4 come back unchanged and 5 gives -1.
int32_t VDBTableContext_Table::GetPosition() {
  return fState.position >= 0 && fState.position < fState.selectionCount ? fState.position : -1;
}

RecordIdentity VDBTableContext_Table::IdentityAt(int32_t position) {
  return {.record = GetSelectedRecordNumber(position, OwnerTable()).value_or(kNoRecord)};
}

int32_t VDBTableContext_Table::FindPosition(const RecordIdentity& record) {
  return FindSelectedRecord(record.record, OwnerTable());
}

void VDBTableContext_Table::GoToPosition(int32_t position) {
  // Going to where the table already is keeps the loaded record. That includes -1 while the place
  // is outside the selection.
  if (position == GetPosition()) return;
  UnloadCurrentRecord(OwnerTable());
  fState.position = position >= 0 && position < fState.selectionCount ? position : -1;
}

// A loaded record is used again only if it stands at this place, has the number that the selection
// has there, and is locked or needs no lock because the table is read-only. In all other cases it
// is loaded anew. False can also mean that no record came or that its relations failed.
bool VDBTableContext_Table::LoadRecordAt(int32_t position, FollowRelations follow) {
  if (position < 0 || position >= fState.selectionCount) return false;
  LockAgain(fState);
  const std::optional<int32_t> record = GetSelectedRecordNumber(position, OwnerTable());
  // A method may have made another one, which stands nowhere in the selection.
  const bool isThere = fState.buffer && position == GetPosition() && record == fState.record;
  // One that was only looked at is loaded anew for those who want to change it.
  if (isThere && (!fState.withoutLock || fState.isReadOnly)) {
    fState.isReleased = false;  // it is kept from now on
    // A method that sorts or searches has made it the current one, and followed no relations.
    return !follow.manyToOne || LoadRelatedRecords(OwnerTable(), {.manyToOne = true}, Definition(),
                                                   fState.buffer.get());
  }
  LoadRecord(record, OwnerTable(), follow);
  // LoadRecord is given a record number and no place, so the place is set here, even if nothing
  // was loaded.
  fState.position = position;
  return fState.buffer != nullptr;
}

void VDBTableContext_Table::UnloadRecord(bool keepPosition) {
  UnloadCurrentRecord(OwnerTable());
  if (!keepPosition) fState.position = -1;
}

bool VDBTableContext_Table::HasPrevious() { return GetPosition() > 0; }

bool VDBTableContext_Table::HasNext() {
  // Without the first test, -1 + 1 = 0 would pass as a next record whenever the selection isn't
  // empty.
  return GetPosition() >= 0 && GetPosition() + 1 < fState.selectionCount;
}

// The server takes it out of the selection, too.
bool VDBTableContext_Table::DeleteRecord(const RecordIdentity& record, bool) {
  if (record.record < 0) return false;
  // Cleared beforehand, so that what is read afterwards comes from this deletion. The exchange
  // then leaves 0 behind for later readers.
  DatabaseErrorValue() = 0;
  const bool isDeleted = DeleteRecordOnServer(OwnerTable(), record.record);
  const int16_t error = std::exchange(DatabaseErrorValue(), int16_t{0});
  if (error == kRecordInUseError) Alert(kRecordStaysText);
  return isDeleted;
}

bool VDBTableContext_Table::CreateRecord(const std::function<void()>& prepare) {
  const int16_t table = OwnerTable();
  PollServer();
  // Asked before anything is loaded, so a refusal leaves the current record in place.
  if (!MayAccessRecords(table, RecordAccess::kCreate)) {
    Alert(kMayNotAddRecordsText);
    return false;
  }
  AskForSequence(static_cast<int16_t>(-table));
  LoadRecord(kNewRecord, table, {.manyToOne = true});
  CopyRelatedFieldValues(table);
  // Cleared right before `prepare`, so that an earlier abort doesn't count. If `prepare` sets it,
  // the record is not saved but unloaded below.
  RecordAbortFlag() = false;
  if (prepare) prepare();
  const bool isSaved = !RecordAbortFlag() && SaveCurrentRecord(table);
  if (isSaved) {
    AddToSelection(table, fState.record);
    // The added record is taken to be the last of the selection: with 8 records after the refresh,
    // its position is 7.
    fState.position = fState.selectionCount - 1;
  } else {
    UnloadCurrentRecord(table);
  }
  fState.recordNumbersSent = true;
  return isSaved;
}

void VDBTableContext_Table::AddRecordNumber(int32_t record) {
  AddToSelection(OwnerTable(), record);
}

bool VDBTableContext_Table::DeleteUserSetRecords(VUserSet& userSet) {
  const int16_t table = OwnerTable();
  if (!MayAccessRecords(table, RecordAccess::kDelete)) {
    FailRecord(kRecordNotDeleted, kAccessRefusedError, table);
    return false;
  }
  // Records of the open transaction are taken out first and deleted one by one further down; the
  // rest goes to the server as bit sets.
  const std::vector<int32_t> created = CreatedRecordsIn(userSet);
  const VUserSet::Bits marked = userSet.TakeBits();
  // ListSetBits writes through a bare pointer, so the list needs its full size beforehand. Bits 2
  // and 5 give a list of two: 2, 5.
  std::vector<int32_t> records(size_t(CountBits(marked.bytes, marked.bitCount)));
  ListSetBits(marked.bytes, marked.bitCount, records.data());
  const int16_t error = DeleteInParts(records, table);
  LastError = error;
  if (error != 0) FailRecord(kRecordNotDeleted, error, table);
  // Changes are noted and counts refreshed after an error, too, since some of the records may be
  // gone.
  NoteRecordChange(table);
  RefreshCountsOfSameSelection(table);
  if (error != 0 && records.size() > 1) Alert(kSomeRecordsStayText);
  // This stops at the first record that can't be deleted; those after it aren't tried.
  const bool areGone = std::ranges::all_of(
      created, [&](int32_t record) { return DeleteRecordOnServer(table, record); });
  DatabaseErrorValue() = 0;
  ++fState.selectionChanges;  // so that views draw again
  return error == 0 && areGone;
}

// The subrecords of the current record

VDBTableContext_SubTable::VDBTableContext_SubTable(TableDefinition definition)
    : VDBTableContext(definition, FindOwningTable(definition)->number),
      fPlace(FindFieldInSubtables(definition)) {}

// Looked up at each call and not kept, because another current record of the owner has another
// list.
Subrecords* VDBTableContext_SubTable::List() const { return GetSubrecordsAt(fPlace); }

// Null stands for no list as well as for a position outside it. The other methods rely on this
// check and pass positions such as -1 without testing them.
RecordBuffer* VDBTableContext_SubTable::At(int32_t position) const {
  const Subrecords* list = List();
  const bool exists = list && position >= 0 && position < std::ssize(list->selection);
  return exists ? list->selection[position] : nullptr;
}

int32_t VDBTableContext_SubTable::GetRecordsInSelection() {
  const Subrecords* list = List();
  return list ? static_cast<int32_t>(list->selection.size()) : 0;
}

int32_t VDBTableContext_SubTable::GetSelectionStamp() { return fPlace.Settings().listChangeCount; }

RecordBuffer* VDBTableContext_SubTable::GetRecordBuffer() {
  const Subrecords* list = List();
  return list ? list->current : nullptr;
}

// Without a current subrecord the identity is empty, and the result is -1.
int32_t VDBTableContext_SubTable::GetPosition() {
  return FindPosition({.subrecord = GetRecordBuffer()});
}

RecordIdentity VDBTableContext_SubTable::IdentityAt(int32_t position) {
  return {.subrecord = At(position)};
}

// Pointers are compared and never followed, so the identity of a subrecord that no longer exists
// does no harm here. The third in the list gives 2.
int32_t VDBTableContext_SubTable::FindPosition(const RecordIdentity& record) {
  const Subrecords* list = List();
  if (!list || !record.subrecord) return -1;
  const auto found = std::ranges::find(list->selection, record.subrecord);
  return found == list->selection.end() ? -1
                                        : static_cast<int32_t>(found - list->selection.begin());
}

void VDBTableContext_SubTable::GoToPosition(int32_t position) {
  // A position outside the list gives null, which leaves no subrecord current.
  if (position != GetPosition()) SetCurrentSubrecord(fPlace, At(position));
}

bool VDBTableContext_SubTable::LoadRecordAt(int32_t position, FollowRelations follow) {
  RecordBuffer* subrecord = At(position);
  if (!subrecord) return false;
  // For the current subrecord the relations aren't followed again.
  if (subrecord == GetRecordBuffer()) return true;
  LoadRelatedRecords(OwnerTable(), follow, Definition(), subrecord);
  SetCurrentSubrecord(fPlace, subrecord);
  return true;
}

void VDBTableContext_SubTable::UnloadRecord(bool keepPosition) {
  // The position is that of the current subrecord, so keeping it means that nothing is to be done.
  if (!keepPosition) SetCurrentSubrecord(fPlace, nullptr);
}

bool VDBTableContext_SubTable::HasPrevious() { return GetPosition() > 0; }

bool VDBTableContext_SubTable::HasNext() {
  return GetPosition() >= 0 && At(GetPosition() + 1) != nullptr;
}

bool VDBTableContext_SubTable::DeleteRecord(const RecordIdentity& record, bool clearSelection) {
  const TableDefinition owner = fPlace.owner->definition;
  RecordBuffer* buffer = GetCurrentRecordBuffer(owner);
  // An identity that is no longer in the list gives -1 and then null. Nothing is deleted in that
  // case, and the result is still true.
  if (RecordBuffer* subrecord = At(FindPosition(record))) {
    // DeleteSubrecord is told the field but not which subrecord, so the one to delete must be made
    // current first.
    SetCurrentSubrecord(fPlace, subrecord);
    DeleteSubrecord(owner, *buffer, fPlace.field, clearSelection);
  }
  return true;
}

void VDBTableContext_SubTable::DeleteSetRecords(VUserSet& userSet) {
  const VUserSet::Bits positions = userSet.TakeBits();
  // From the end, so that those before it keep their positions.
  for (int32_t position = std::min(positions.bitCount, GetRecordsInSelection()); position-- > 0;) {
    // The range covers one bit, so this asks whether just this position is marked. With 2 and 5
    // marked, 5 goes first; if 2 went first, the former 6 would stand at 5 and be deleted instead.
    if (FindNextSetBit(positions.bytes, position, position + 1) == position)
      std::ignore = DeleteRecordAt(position);  // it is in memory
  }
}

bool VDBTableContext_SubTable::CreateRecord(const std::function<void()>& prepare) {
  const TableDefinition owner = fPlace.owner->definition;
  if (!GetCurrentRecordBuffer(owner)) return false;
  std::unique_ptr<RecordBuffer> subrecord = NewRecordBuffer(Definition());
  LoadRelatedRecords(OwnerTable(), {.manyToOne = true}, Definition(), subrecord.get());
  subrecord->changedForForms.reset();
  // The owner's buffer is fetched again, as it may be another one, or gone, after relations were
  // followed.
  RecordBuffer* buffer = GetCurrentRecordBuffer(owner);
  if (!buffer || !AppendSubrecord(owner, *buffer, fPlace.field, std::move(subrecord))) return false;
  // Unlike in a table, the values are filled in when the subrecord already stands in the list.
  // Nothing is saved here.
  if (prepare) prepare();
  return true;
}

}  // namespace zv
