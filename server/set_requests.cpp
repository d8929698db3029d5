// Sets and selections that have a name.

#include <algorithm>
#include <utility>

#include "server/query.h"
#include "server/requests.h"

namespace zv::server {
namespace {

// One length byte and room for 80 bytes of text. The header that ReceiveSet and SendSet use has a
// slot one byte wider.
constexpr size_t kSetNameWidth = 81;
constexpr size_t kSetHeaderNameWidth = 82;

// In a transaction a set has a companion for the new records, called by a negative length.
struct SetName {
  // Without the sign of the length, so a set and its companion are looked up under the same text.
  std::string text;
  bool isCompanion;
};

// The slot is cut to what is left of the body, so a name at the end may come without its padding.
// A length byte of 0xFB is -5: five bytes of text follow, and the companion is meant.
SetName ReadName(Call& call, size_t width = kSetNameWidth) {
  ByteReader slot = call.body.Block(std::min(width, call.body.Left()));
  const auto length = int8_t(slot.U8());
  return {std::string(slot.Bytes(size_t(std::abs(length)))), length < 0};
}

// The name alone decides which collection is used. Finding, putting and removing all have to go
// through here, or a set could be put in one place and sought in another.
NamedItems<NamedSet>& SetsFor(Call& call, std::string_view name) {
  return call.session.NamedWorkFor(name).sets;
}

// Null when there is none. The pointer leads into the collection itself, which is how ChangeSet
// changes a set in place.
NamedSet* FindSet(Call& call, std::string_view name) { return SetsFor(call, name).Find(name); }

// Fill gets the process along with the records, because the numbers of new records mean something
// only to the process that made them.
void PutSet(Call& call, const std::string& name, int table, int32_t current,
            const RecordSet& records) {
  NamedSet set{name, int16_t(table), current, {}, {}};
  set.Fill(call.session.Process(), records);
  SetsFor(call, name).Put(std::move(set));
}

// The record's number comes before the name in the body. The answer is 1 or 0 in 16 bits.
Result IsInNamedSet(Call& call) {
  const int32_t record = call.body.S32();
  const NamedSet* set = FindSet(call, ReadName(call).text);
  if (!set) return kNoSuchSet;
  call.reply.U16(Contains(set->SeenBy(call.session.Process()), record));
  return kDone;
}

// Deleted records may still be in the set; they are left out of the count, but the set itself
// isn't changed.
Result CountSet(Call& call) {
  const NamedSet* set = FindSet(call, ReadName(call).text);
  if (!set) return kNoSuchSet;
  const RecordSet records = set->SeenBy(call.session.Process());
  call.reply.U32(uint32_t(SessionRecords(call.session).Living(set->table, records).size()));
  return kDone;
}

// The block that several requests share: a name, a table, and two numbers.
struct SetBlock {
  std::string name;
  int table;
  int32_t number, action;
};

// Takes 81 + 1 + 4 + 4 + 4 = 94 bytes, which is kSetBlockSize. What the number means is up to the
// caller: CreateSet takes it as a place in the selection, ChangeSet as a record.
SetBlock ReadSetBlock(Call& call) {
  SetBlock block;
  block.name = ReadName(call).text;
  call.body.Skip(1);
  block.table = call.body.S32();
  block.number = call.body.S32();
  block.action = call.body.S32();
  return block;
}

// The set's current record is looked up by its place in the selection as the client knows it,
// before deleted records are left out. With the selection 7, 3, 9 the number 1 makes record 3
// current; -1 or 3 lies outside and gives -1, no current record.
Result CreateSet(Call& call) {
  const SetBlock block = ReadSetBlock(call);
  if (!call.server.schema.HasTable(block.table)) return kOutOfRange;
  const std::vector<int32_t>& selection = call.session.work.tables[block.table].selection;
  const bool isInside = block.number >= 0 && size_t(block.number) < selection.size();
  PutSet(call, block.name, block.table, isInside ? selection[size_t(block.number)] : -1,
         MakeSet(SessionRecords(call.session).Living(block.table, selection)));
  return kDone;
}

Result CreateEmptySet(Call& call) {
  const SetBlock block = ReadSetBlock(call);
  if (!call.server.schema.HasTable(block.table)) return kOutOfRange;
  SetsFor(call, block.name).Put({block.name, int16_t(block.table), -1, {}});
  return kDone;
}

// Any action but 0 adds the record, 0 takes it out. A negative record changes nothing and is still
// answered as done, but only after the set and its table were found to fit.
Result ChangeSet(Call& call) {
  const SetBlock block = ReadSetBlock(call);
  NamedSet* set = FindSet(call, block.name);
  if (!set) return kNoSuchSet;
  if (set->table != block.table) return kDifferentTables;
  if (block.number < 0) return kDone;
  // A new record goes into the part that belongs to this process, which is made here if it is the
  // first one; any other record goes into the part that all processes share.
  RecordSet& records =
      IsNewRecord(block.number) ? set->created[call.session.Process()] : set->records;
  if (block.action != 0)
    Insert(records, block.number);
  else
    Erase(records, block.number);
  return kDone;
}

// The sign of the table tells which half arrives. A positive one replaces the whole set; -3 means
// the new records of table 3, and the set must be there already, so the main half has to be sent
// first.
Result ReceiveSet(Call& call) {
  call.body.Skip(4);
  const int32_t current = call.body.S32();
  const int16_t signedTable = call.body.S16();
  const int32_t count = call.body.S32();
  const std::string name = ReadName(call, kSetHeaderNameWidth).text;
  const int table = std::abs(signedTable);
  if (!call.body.Ok()) return kMalformed;
  if (!call.server.schema.HasTable(table)) return kOutOfRange;
  const std::string_view bits = call.body.Rest();
  if (signedTable > 0) {
    // Bits beyond the slots that the table has stand for no record and aren't read.
    const int32_t slots = std::min(count, call.server.records.Slots(table));
    PutSet(call, name, table, current, ReadBits(bits, 0, slots));
    return kDone;
  }
  NamedSet* set = FindSet(call, name);
  if (!set) return kNoSuchSet;
  const int32_t made = std::min(count, SessionRecords(call.session).NewRecordCount(table));
  // Bit 0 stands for kFirstTransactionRecord here. This process's new records are replaced as a
  // whole; those of other processes stay.
  set->created[call.session.Process()] = ReadBits(bits, kFirstTransactionRecord, made);
  return kDone;
}

// Answers in the layout that ReceiveSet reads: 4 + 4 + 2 + 4 + 82 = 96 bytes, then the bits. For a
// companion the table is negated and the bits count from the first new record.
Result SendSet(Call& call) {
  const SetName name = ReadName(call);
  const NamedSet* set = FindSet(call, name.text);
  if (!set) return kNoSuchSet;
  const int32_t count = name.isCompanion ? SessionRecords(call.session).NewRecordCount(set->table)
                                         : call.server.records.Slots(set->table);
  call.reply.U32(0);
  call.reply.U32(uint32_t(set->current));
  call.reply.U16(uint16_t(name.isCompanion ? -set->table : set->table));
  call.reply.U32(uint32_t(count));
  call.reply.PStringSlot(set->name, kSetHeaderNameWidth);
  // Rounded up to whole bytes, plus two: 10 records take 17 / 8 = 2 bytes, so 4 are sent.
  call.reply.Bytes(WriteBits(set->SeenBy(call.session.Process()),
                             name.isCompanion ? kFirstTransactionRecord : 0, count,
                             size_t(count + 7) / 8 + 2));
  return kDone;
}

// A name that isn't there is answered as done, too.
Result DeleteSet(Call& call) {
  const std::string name = ReadName(call).text;
  SetsFor(call, name).Remove(name);
  return kDone;
}

// The place of the current record is sought in the new selection, after deleted records have left.
// If 3, 7, 9 loses 7 and 9 is current, the answer is 1. When the current record is gone, or there
// was none, it is 0.
Result UseSet(Call& call) {
  const NamedSet* set = FindSet(call, ReadName(call).text);
  if (!set) return kNoSuchSet;
  TableWork& work = call.session.work.tables[set->table];
  work.Select(SessionRecords(call.session).Living(set->table, set->SeenBy(call.session.Process())));
  const auto place = std::find(work.selection.begin(), work.selection.end(), set->current);
  call.reply.U16(uint16_t(set->table));
  call.reply.U32(place == work.selection.end() ? 0 : uint32_t(place - work.selection.begin()));
  return kDone;
}

// The result takes its current record from the first set, also when that record isn't part of it.
// From 1, 2, 3 and 2, 3, 4 the difference is 1; an unknown operation gives the first set as it is.
Result CombineSets(Call& call) {
  enum Operation : int16_t { kIntersection = 1, kUnion = 2, kDifference = 3 };
  const int16_t operation = call.body.S16();
  const NamedSet* first = FindSet(call, call.body.PString());
  const NamedSet* second = FindSet(call, call.body.PString());
  const std::string name(call.body.PString());
  if (!call.body.Ok()) return kMalformed;
  if (!first || !second) return kNoSuchSet;
  if (first->table != second->table) return kDifferentTables;
  // Both are read before PutSet, since the result may get the name of one of them and replace it.
  const RecordSet a = first->SeenBy(call.session.Process()),
                  b = second->SeenBy(call.session.Process());
  PutSet(call, name, first->table, first->current,
         operation == kIntersection ? Intersection(a, b)
         : operation == kUnion      ? Union(a, b)
         : operation == kDifference ? Difference(a, b)
                                    : a);
  return kDone;
}

// Both names are plain strings here, one behind the other, and not slots of a fixed width.
Result CopySet(Call& call) {
  const NamedSet* source = FindSet(call, call.body.PString());
  const std::string name(call.body.PString());
  if (!call.body.Ok()) return kMalformed;
  if (!source) return kNoSuchSet;
  PutSet(call, name, source->table, source->current, source->SeenBy(call.session.Process()));
  return kDone;
}

// Table 0 says that there is no such set; that isn't an error here.
Result FindSetTable(Call& call) {
  const NamedSet* set = FindSet(call, ReadName(call).text);
  call.reply.U16(uint16_t(set ? set->table : 0));
  return kDone;
}

// Overloaded for sets and selections, so that List can count either kind.
RecordSet RecordsOf(Call& call, const NamedSet& set) { return set.SeenBy(call.session.Process()); }

// New records of another process mean nothing here.
std::vector<int32_t> RecordsOf(Call& call, const NamedSelection& selection) {
  std::vector<int32_t> records = selection.records;
  if (selection.process != call.session.Process()) std::erase_if(records, IsNewRecord);
  return records;
}

// The sizes are as kept: unlike CountSet, this doesn't ask Living, so records deleted since are
// counted.
template <class Items>
void List(Call& call, Items& items) {
  for (const auto& [key, item] : items) {
    call.reply.PString(item.name);
    call.reply.U16(uint16_t(item.table));
    call.reply.U32(uint32_t(RecordsOf(call, item).size()));
  }
}

// The session's own come first, then those shared by its client. A single zero byte ends both
// together, where the length of another name would stand.
Result ListSets(Call& call) {
  List(call, call.session.work.named.sets);
  List(call, call.session.GetClient().sharedWork.sets);
  call.reply.U8(0);
  return kDone;
}

Result ListSelections(Call& call) {
  List(call, call.session.work.named.selections);
  List(call, call.session.GetClient().sharedWork.selections);
  call.reply.U8(0);
  return kDone;
}

// Named selections share a block, too: table, name, and the position that is kept with them.
struct SelectionBlock {
  int16_t table;
  std::string name;
  int32_t position;
};

// Takes 2 + 81 + 1 + 4 = 88 bytes, which is kSelectionBlockSize.
SelectionBlock ReadSelectionBlock(Call& call) {
  SelectionBlock block;
  block.table = call.body.S16();
  block.name = ReadName(call).text;
  call.body.Skip(1);
  block.position = call.body.S32();
  return block;
}

NamedItems<NamedSelection>& SelectionsFor(Call& call, std::string_view name) {
  return call.session.NamedWorkFor(name).selections;
}

// The process is kept with the records, so that RecordsOf can drop the new ones when another
// process uses the selection. The arrays go along with it.
Result CopySelection(Call& call) {
  const SelectionBlock block = ReadSelectionBlock(call);
  if (!call.server.schema.HasTable(block.table)) return kOutOfRange;
  const TableWork& work = call.session.work.tables[block.table];
  SelectionsFor(call, block.name)
      .Put({block.name, block.table, block.position, work.selection, call.session.Process(),
            work.arrays});
  return kDone;
}

// The table is read from a copy of the reader, because CopySelection must find the body at its
// beginning. The current selection is emptied only once the copy was made.
Result MoveSelection(Call& call) {
  const int16_t table = ByteReader(call.body).S16();
  const Result result = CopySelection(call);
  if (result == kDone) call.session.work.tables[table].Select({});
  return result;
}

// A missing selection is answered with table -1 and position 0, and leaves the current selection
// alone. The table in the block isn't used; the one kept with the selection counts.
Result UseSelection(Call& call) {
  const SelectionBlock block = ReadSelectionBlock(call);
  NamedSelection* selection = SelectionsFor(call, block.name).Find(block.name);
  call.reply.U16(uint16_t(selection ? selection->table : -1));
  if (!selection) {
    call.reply.U32(0);
    return kDone;
  }
  // Those that were deleted meanwhile are left out.
  const std::vector<int32_t> named = RecordsOf(call, *selection);
  SessionRecords records(call.session);
  // The position came from a client and may lie outside, so it is brought to between 0 and the
  // length before it is used as an end.
  const auto place = std::clamp<ptrdiff_t>(selection->position, 0, std::ssize(named));
  // The new position is the number of living records before the old one. With 5, 8, 2, 9 at
  // position 3 and 8 deleted, 5 and 2 remain, so the answer is 2, where 9 now stands.
  const auto before = records.Living(selection->table, {named.begin(), named.begin() + place});
  call.reply.U32(uint32_t(before.size()));
  TableWork& work = call.session.work.tables[selection->table];
  // The arrays belong to the list before deleted records leave it, so both are put back first and
  // Keep comes last. The named selection gives its arrays away: used a second time, it brings
  // none.
  work.Select(named);
  work.arrays = std::exchange(selection->arrays, {});  // else rows could never be added to it
  work.Keep(records.Living(selection->table, named));
  return kDone;
}

Result DeleteSelection(Call& call) {
  const SelectionBlock block = ReadSelectionBlock(call);
  SelectionsFor(call, block.name).Remove(block.name);
  return kDone;
}

// The reply is bare numbers without a count. An unknown name gives an empty reply, not an error.
// The block's table must exist even when a named selection with a table of its own is sent.
Result SendNumbers(Call& call) {
  const SelectionBlock block = ReadSelectionBlock(call);
  if (!call.server.schema.HasTable(block.table)) return kOutOfRange;
  // Without a name the current one is meant, also when one is kept under no name.
  const NamedSelection* named =
      block.name.empty() ? nullptr : SelectionsFor(call, block.name).Find(block.name);
  SessionRecords records(call.session);
  for (const int32_t record : named ? records.Living(named->table, RecordsOf(call, *named))
                              : block.name.empty() ? records.Selected(block.table)
                                                   : std::vector<int32_t>())
    call.reply.U32(uint32_t(record));
  return kDone;
}

// The kind says where the numbers go: 0 into the current selection, 1 into a named one at position
// 0, anything else into a set without a current record.
Result ReceiveNumbers(Call& call) {
  enum Kind : int16_t { kCurrent = 0, kNamed = 1 };
  const std::string name = ReadName(call, kSetHeaderNameWidth).text;
  call.body.Skip(2);
  const int16_t table = call.body.S16(), kind = call.body.S16();
  const int32_t count = call.body.S32();
  // Asked before the loop, so that a count larger than the body is refused instead of being read.
  if (!call.body.Expect(count, 4)) return kMalformed;
  if (!call.server.schema.HasTable(table)) return kOutOfRange;
  std::vector<int32_t> records;
  for (int32_t i = 0; i < count; ++i) records.push_back(call.body.S32());
  if (kind == kCurrent)
    call.session.work.tables[table].Select(std::move(records));
  else if (kind == kNamed)
    SelectionsFor(call, name).Put({name, table, 0, std::move(records), call.session.Process()});
  else
    PutSet(call, name, table, -1, MakeSet(std::move(records)));
  return kDone;
}

// These two are the sums of the fields that ReadSetBlock and ReadSelectionBlock take, and must
// change along with them.
constexpr int32_t kSetBlockSize = 94;
constexpr int32_t kSelectionBlockSize = 88;
// The third value fits what each function reads. A name at the end counts with its length byte
// alone, as ReadName accepts a short slot: IsInNamedSet has 4 + 1 = 5, CombineSets 2 + 1 + 1 + 1 =
// 5.
constexpr Request kRequests[] = {
    {req_copyselet, Right::kLogin, kSelectionBlockSize, CopySelection},
    {req_useselect, Right::kLogin, kSelectionBlockSize, UseSelection},
    {req_killselect, Right::kLogin, kSelectionBlockSize, DeleteSelection},
    {req_moveselect, Right::kLogin, kSelectionBlockSize, MoveSelection},
    {req_ens_isdedans, Right::kLogin, 5, IsInNamedSet},
    {req_ens_cardinal, Right::kLogin, 1, CountSet},
    {req_ens_createset, Right::kLogin, kSetBlockSize, CreateSet},
    {req_ens_createemptyset, Right::kLogin, kSetBlockSize, CreateEmptySet},
    {req_ens_addtoset, Right::kLogin, kSetBlockSize, ChangeSet},
    {req_ens_sendset, Right::kLogin, 96, ReceiveSet},
    {req_ens_getset, Right::kLogin, 1, SendSet},
    {req_ens_deleteset, Right::kLogin, 1, DeleteSet},
    {req_ens_useset, Right::kLogin, 1, UseSet},
    {req_ens_melange, Right::kLogin, 5, CombineSets},
    {req_ens_copy, Right::kLogin, 2, CopySet},
    {req_getlistsets, Right::kLogin, 0, ListSets},
    {req_getlistsels, Right::kLogin, 0, ListSelections},
    {req_ens_findfile, Right::kLogin, 1, FindSetTable},
    {req_RecNumsToSelOrSet, Right::kLogin, 92, ReceiveNumbers},
    {req_SelToRecNums, Right::kLogin, kSelectionBlockSize, SendNumbers},
};

}  // namespace

// The table is static, so the span stays good for as long as the program runs.
std::span<const Request> SetRequests() { return kRequests; }

}  // namespace zv::server
