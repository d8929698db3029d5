// Selections: each session's ordered list of records of a table.

#include <algorithm>

#include "server/logins.h"
#include "server/relations.h"
#include "server/requests.h"

namespace zv::server {
namespace {

// Room beyond the table's slots that a client may ask for at once in ResizeSelection.
constexpr int32_t kMostEntriesAdded = 20'000'000;
constexpr int16_t kAllTables = -1;
constexpr int kSetTableOffset = 1024;  // added when the bits come from a set
constexpr int kPositionsAtOnce = 64;

// The table number comes from the client, so it is checked before it picks an entry. Null means
// that the schema has no such table, and the handlers must ask for that before they use the work.
TableWork* FindWork(Call& call, int table) {
  return call.server.schema.HasTable(table) ? &call.session.work.tables[table] : nullptr;
}

// The records come through SessionRecords, the session's own view of the table. The reply is the
// count, not the records; the client fetches those by position.
Result SelectAll(Call& call) {
  const int16_t table = call.body.S16();
  TableWork* work = FindWork(call, table);
  if (!work) return kOutOfRange;
  work->Select(SessionRecords(call.session).All(table));
  call.reply.U32(uint32_t(work->selection.size()));
  return kDone;
}

// Positions count from 0, and one outside the selection gives -1 instead of an error. They are 64
// bits wide so that a position computed from a client's numbers can't overflow before it is
// compared.
int32_t RecordAt(const TableWork& work, int64_t position) {
  const bool isInside = position >= 0 && position < int64_t(work.selection.size());
  return isInside ? work.selection[size_t(position)] : -1;
}

Result GetPosition(Call& call) {
  const int32_t position = call.body.S32();
  const TableWork* work = FindWork(call, call.body.S16());
  // An unknown table is answered like an empty selection, with -1, where GetPositions refuses it.
  call.reply.U32(uint32_t(work ? RecordAt(*work, position) : -1));
  return kDone;
}

// The reply has as many numbers as were asked for, even past the ends: from position -1, three of
// the selection 7, 9 are -1, 7 and 9.
Result GetPositions(Call& call) {
  const TableWork* work = FindWork(call, call.body.S16());
  const int32_t first = call.body.S32(), count = call.body.S32();
  if (!work || count < 1 || count > kPositionsAtOnce) return kOutOfRange;
  for (int64_t i = 0; i < count; ++i) call.reply.U32(uint32_t(RecordAt(*work, first + i)));
  return kDone;
}

// Replaces a record in place. The stamp stays as it is, unlike after the changes of length below.
Result SetPosition(Call& call) {
  const int32_t position = call.body.S32();
  TableWork* work = FindWork(call, call.body.S16());
  const int32_t record = call.body.S32();
  if (!work || position < 0 || size_t(position) >= work->selection.size()) return kOutOfRange;
  work->selection[size_t(position)] = record;  // the client has changed its copy likewise
  return kDone;
}

// The four bytes skipped stand where SetPosition has its position; a selection of one record needs
// none.
Result SelectOne(Call& call) {
  call.body.Skip(4);
  TableWork* work = FindWork(call, call.body.S16());
  if (!work) return kOutOfRange;
  work->Select({call.body.S32()});
  return kDone;
}

// Table 0 empties the selections of all tables and ignores the count. Otherwise the selection is
// cut or grown to the count, and new places hold -1 until SetPosition fills them.
Result ResizeSelection(Call& call) {
  const int16_t table = call.body.S16();
  const int32_t count = call.body.S32();
  if (table == 0) {
    for (auto& [number, work] : call.session.work.tables)
      if (!work.selection.empty()) work.Select({});
    return kDone;
  }
  TableWork* work = FindWork(call, table);
  if (!work || count < 0) return kOutOfRange;
  // The count is limited before memory is taken for it. The sum is made in 64 bits, since slots
  // and allowance together might pass 32.
  if (count > int64_t(call.server.records.Slots(table)) + kMostEntriesAdded) return kTooLarge;
  work->selection.resize(size_t(count), -1);
  ++work->stamp;
  return kDone;
}

// Doesn't lengthen: a count at or above the present size changes neither the selection nor the
// stamp, and still succeeds.
Result ShortenSelection(Call& call) {
  const int32_t count = call.body.S32();
  TableWork* work = FindWork(call, call.body.S16());
  if (!work || count < 0) return kOutOfRange;
  if (size_t(count) < work->selection.size()) {
    work->selection.resize(size_t(count));
    ++work->stamp;
  }
  return kDone;
}

Result AddToSelection(Call& call) {
  const int32_t record = call.body.S32();
  TableWork* work = FindWork(call, call.body.S16());
  if (!work) return kOutOfRange;
  work->selection.push_back(record);
  ++work->stamp;
  return kDone;
}

// The records behind the position move up by one, so a client that removes several must count with
// the new positions.
Result RemovePosition(Call& call) {
  const int32_t position = call.body.S32();
  TableWork* work = FindWork(call, call.body.S16());
  if (!work || position < 0 || size_t(position) >= work->selection.size()) return kOutOfRange;
  work->selection.erase(work->selection.begin() + position);
  ++work->stamp;
  return kDone;
}

Result Nothing(Call&) { return kDone; }

Result CountSelection(Call& call) {
  const int16_t table = call.body.S16();
  const Schema& schema = call.server.schema;
  // The reply for all tables is three runs, each in table order: slots, then selection sizes, then
  // stamps. With two tables that makes six numbers. A single table gets the same three, but with
  // eight zero bytes before the stamp.
  if (table == kAllTables) {
    for (int i = 1; i <= schema.TableCount(); ++i)
      call.reply.U32(uint32_t(call.server.records.Slots(i)));
    for (int i = 1; i <= schema.TableCount(); ++i)
      call.reply.U32(uint32_t(call.session.work.tables[i].selection.size()));
    for (int i = 1; i <= schema.TableCount(); ++i)
      call.reply.U32(uint32_t(call.session.work.tables[i].stamp));
    return kDone;
  }
  const TableWork* work = FindWork(call, table);
  if (!work) return kOutOfRange;
  call.reply.U32(uint32_t(call.server.records.Slots(table)));
  call.reply.U32(uint32_t(work->selection.size()));
  call.reply.Zeros(8);
  call.reply.U32(uint32_t(work->stamp));
  return kDone;
}

// What others hold stays selected, and goes into a set that tells of it.
Result DeleteAndKeepHeld(Call& call, int table, const std::vector<int32_t>& given) {
  if (!MayAccess(call.session, table, RecordAccess::kDelete)) return kNotAllowed;
  SessionRecords records(call.session);
  const std::vector<int32_t> held = records.Delete(table, given);
  TableWork& work = call.session.work.tables[table];
  work.Select(records.Living(table, work.selection));
  call.session.work.named.sets.Put({"LockedSet", int16_t(table), -1, MakeSet(held), {}});
  return held.empty() ? kDone : kRecordInUse;
}

Result DeleteSelection(Call& call) {
  const int16_t table = call.body.S16();
  const TableWork* work = FindWork(call, table);
  // Hands over a copy, because the selection itself is replaced on the way.
  return work ? DeleteAndKeepHeld(call, table, std::vector(work->selection)) : kOutOfRange;
}

// Bit strings come first, their count and table behind them.
constexpr size_t kBitsTailSize = 6;

// The count is capped at the records there are, so bits behind the last one are ignored. Bits of
// new records count from kFirstTransactionRecord, others from 0. Living then drops records that
// don't exist any more.
RecordSet ReadMarked(Call& call, int table, bool areNewRecords, std::string_view bits,
                     int32_t count) {
  SessionRecords records(call.session);
  const int32_t most =
      areNewRecords ? records.NewRecordCount(table) : call.server.records.Slots(table);
  const int32_t first = areNewRecords ? kFirstTransactionRecord : 0;
  return records.Living(table, ReadBits(bits, first, std::min(count, most)));
}

// The bits are what remains before the six bytes of the tail, so the body must have at least
// these. The tail has the count first here, but the table first in SelectMarked.
Result DeleteMarked(Call& call) {
  const std::string_view bits = call.body.Bytes(call.body.Left() - kBitsTailSize);
  const int32_t count = call.body.S32();
  const int16_t table = call.body.S16();
  if (!call.server.schema.HasTable(table)) return kOutOfRange;
  return DeleteAndKeepHeld(call, table, ReadMarked(call, table, false, bits, count));
}

Result SelectMarked(Call& call) {
  const std::string_view bits = call.body.Bytes(call.body.Left() - kBitsTailSize);
  const int16_t signedTable = call.body.S16();
  const int32_t count = call.body.S32();
  const bool areNewRecords = signedTable < 0;
  // The sign tells of new records, and the remainder takes off the offset of a set: 1027 is table
  // 3, and -1027 the new records of table 3.
  const int table = std::abs(signedTable) % kSetTableOffset;
  TableWork* work = FindWork(call, table);
  if (!work) return kOutOfRange;
  if (!areNewRecords) {
    work->Select(ReadMarked(call, table, false, bits, count));
    return kDone;
  }
  // Bits of new records replace just the new ones in the selection. The stored records stay
  // selected and in order, and the new ones go behind them.
  std::vector<int32_t> selection = work->selection;
  std::erase_if(selection, IsNewRecord);
  for (const int32_t record : ReadMarked(call, table, true, bits, count))
    selection.push_back(record);
  work->Select(std::move(selection));
  return kDone;
}

// As many bits as the table has records, or the transaction has made.
std::string BitsOf(Call& call, int16_t signedTable, const std::vector<int32_t>& records) {
  const int table = std::abs(signedTable);
  const int32_t first = signedTable < 0 ? kFirstTransactionRecord : 0;
  const int32_t count = signedTable < 0 ? SessionRecords(call.session).NewRecordCount(table)
                                        : call.server.records.Slots(table);
  return WriteBits(records, first, count, BitBytes(count));
}

Result SendMarked(Call& call) {
  const int16_t table = call.body.S16();
  const TableWork* work = FindWork(call, std::abs(table));
  if (!work) return kOutOfRange;
  SessionRecords records(call.session);
  call.reply.Bytes(BitsOf(call, table, records.Living(std::abs(table), work->selection)));
  return kDone;
}

// From the position of a record to another position, both included.
Result SendRange(Call& call) {
  const int16_t table = call.body.S16();
  const int32_t anchor = call.body.S32();
  const int64_t end = call.body.S32();
  const TableWork* work = FindWork(call, std::abs(table));
  if (!work || end < 0 || end >= int64_t(work->selection.size())) return kOutOfRange;
  const auto found = std::find(work->selection.begin(), work->selection.end(), anchor);
  const int64_t start = found == work->selection.end() ? end : found - work->selection.begin();
  const auto begin = work->selection.begin();
  call.reply.Bytes(
      BitsOf(call, table, {begin + std::min(start, end), begin + std::max(start, end) + 1}));
  return kDone;
}

// A record that isn't selected is answered with 0, the same as the one at the first position.
Result FindPosition(Call& call) {
  const TableWork* work = FindWork(call, call.body.S16());
  const int32_t record = call.body.S32();
  if (!work) return kOutOfRange;
  const auto found = std::find(work->selection.begin(), work->selection.end(), record);
  call.reply.U32(found == work->selection.end() ? 0 : uint32_t(found - work->selection.begin()));
  return kDone;
}

// kAllTables sets every table of the structure; another number must be a table's, and sets that
// one.
Result SetLocking(Call& call, bool loadsWithoutLock) {
  const int16_t table = call.body.S16();
  if (table != kAllTables && !call.server.schema.HasTable(table)) return kOutOfRange;
  for (int i = 1; i <= call.server.schema.TableCount(); ++i)
    if (table == kAllTables || table == i)
      call.session.work.tables[i].loadsWithoutLock = loadsWithoutLock;
  return kDone;
}

Result LoadWithoutLock(Call& call) { return SetLocking(call, true); }
Result LoadWithLock(Call& call) { return SetLocking(call, false); }

// The number beside the right is the size of what the handler reads from the body: GetPosition
// takes 4 and 2 bytes, hence 6. For bit strings it is the tail alone. It must change together with
// the handler's reads.
constexpr Request kRequests[] = {
    {req_getfic, Right::kLogin, 6, GetPosition},
    {req_putfic, Right::kLogin, 10, SetPosition},
    {req_fixfic, Right::kLogin, 6, ResizeSelection},
    {req_supsel, Right::kLogin, 2, DeleteSelection},
    {req_selectall, Right::kLogin, 2, SelectAll},
    {req_sheettosel, Right::kLogin, kBitsTailSize, SelectMarked},
    {req_seltosheet, Right::kLogin, 2, SendMarked},
    {req_getnumficinsel, Right::kLogin, 6, FindPosition},
    {req_put1fic, Right::kLogin, 10, SelectOne},
    {req_nbfic, Right::kLogin, 2, CountSelection},
    {req_getcachefic, Right::kLogin, 10, GetPositions},
    {req_effsel, Right::kObject, kBitsTailSize, DeleteMarked},
    {req_deldanstabfic, Right::kLogin, 6, RemovePosition},
    {req_protecr, Right::kLogin, 2, LoadWithoutLock},
    {req_deprotecr, Right::kLogin, 2, LoadWithLock},
    {req_selinlist, Right::kLogin, 10, SendRange},
    {req_reducesel, Right::kLogin, 6, ShortenSelection},
    {req_ficselverstabfic, Right::kLogin, 0, Nothing},
    {req_addtotabfic, Right::kLogin, 6, AddToSelection},
};

}  // namespace

std::span<const Request> SelectionRequests() { return kRequests; }

}  // namespace zv::server
