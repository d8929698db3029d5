/*
 * Keeps what is known here of each table's selection, which itself lies on the server: its size, a
 * stamp that tells it from others, and its record numbers in blocks of 64, fetched when they are
 * needed. Counts from the server go through TakeSelectionCounts; if stamp or size differ,
 * NoteOtherSelection drops the blocks. Functions that change a selection tell the server first and
 * then note it here. Positions count from 0 and tables from 1.
 */
#include "data/records/selection.h"

#include <algorithm>
#include <utility>

#include "data/records/lists_behind.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "net/link/keep_alive.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "net/link/request_link.h"

namespace zv {
namespace {

constexpr int32_t kBlockSize = 64;
constexpr int32_t kStampToCome = -1;           // the server has told none when the selection failed
constexpr int32_t kUnknownRecord = INT32_MIN;  // in a block that is filled one by one

struct PositionAddress {
  be32 position;
  be16 table;
};
struct CacheRequest {
  be16 table;
  be32 first, count;
};
struct PutRequest {
  be32 position;
  be16 table;
  be32 record;
};
struct SizeRequest {
  be16 table;
  be32 count;
};
struct RecordInSelection {
  be16 table;
  be32 record;
};
static_assert(sizeof(PositionAddress) == 6 && sizeof(RecordInSelection) == 6 &&
              sizeof(CacheRequest) == 10 && sizeof(PutRequest) == 10 && sizeof(SizeRequest) == 6);

// Rounds up: 64 positions need 1 block, 65 need 2, and 0 need none.
int32_t BlocksOf(int32_t extent) { return (extent + kBlockSize - 1) / kBlockSize; }

std::optional<int32_t> AskForRecordNumber(int32_t position, int16_t table) {
  const PositionAddress body{be32(position), be16(table)};
  const ServerReply reply = sendxrequest(req_getfic, BytesOf(body));
  ByteReader reader = reply.Reader();
  const int32_t record = reader.S32();
  const int16_t error = reply.ErrorOf(reader);
  if (error == 0) return record;
  gProcessStatus->requestError = error;
  return {};
}

// Empty: they did not come.
std::vector<int32_t> FetchBlock(int16_t table, int32_t first, int32_t count) {
  const CacheRequest body{be16(table), be32(first), be32(count)};
  const ServerReply reply = sendxrequest(req_getcachefic, BytesOf(body));
  ByteReader reader = reply.Reader(ServerByteOrder());
  if (!reader.Expect(count, sizeof(int32_t))) return {};
  std::vector<int32_t> records(static_cast<size_t>(count));
  for (int32_t& record : records) record = reader.S32();
  return records;
}

// Makes the cache reach a block. Its last one may have been fetched when the selection was shorter.
void ExtendCache(TableState& state, int32_t block) {
  // With an extent of 100, block 1 has only 36 numbers. If block 2 of a selection of 200 is
  // needed, block 1 is emptied, to be fetched again in full, and the extent becomes min(192, 200)
  // = 192.
  const bool lastIsPartial = state.cacheExtent % kBlockSize != 0;
  if (lastIsPartial) state.recordBlocks[state.cacheExtent / kBlockSize].clear();
  state.recordBlocks.resize(static_cast<size_t>(block) + 1);
  state.cacheExtent = static_cast<int32_t>(
      std::min(int64_t{kBlockSize} * (block + 1), int64_t{state.selectionCount}));
}

// The size and stamp of the selection stay, so the blocks can be fetched again. The result is
// roughly the bytes freed: blocks of 64 and 36 numbers make 400, and the vectors themselves are
// added.
int32_t DisposeCacheOf(TableState& state) {
  const auto blocks = std::exchange(state.recordBlocks, {});
  state.cacheExtent = 0;
  size_t freed = blocks.size() * sizeof(blocks[0]);
  for (const auto& block : blocks) freed += block.size() * sizeof(int32_t);
  return static_cast<int32_t>(freed);
}

ServerReply AskForCounts(int16_t table) {
  const be16 body(table);
  ServerReply reply = sendxrequest(req_nbfic, BytesOf(body));
  PollServer();
  return reply;
}

struct TableCounts {
  int32_t records = 0, selected = 0, stamp = 0;
  int16_t error = 0;
  // Sets are made as long as the table.
  bool IsPossible() const { return records >= 0 && records <= kFirstTransactionRecord; }
};

// Of one table, whose size is known then.
TableCounts ReadCountsOf(int16_t table) {
  const ServerReply reply = AskForCounts(table);
  TableCounts counts;
  ByteReader reader = reply.Reader(ServerByteOrder());
  counts.records = reader.S32();
  counts.selected = reader.S32();
  reader.Skip(8);
  counts.stamp = reader.S32();
  counts.error = reply.ErrorOf(reader);
  // A size that cannot be counts as a failed reply, so that neither the table nor its selection
  // takes it over.
  if (counts.error == 0 && !counts.IsPossible()) counts.error = kNoReplyError;
  if (counts.error == 0) SetRecordsInTable(table, counts.records);
  return counts;
}

// Of a record whose number has come already. -1: the server may know.
int32_t FindKnownRecord(const TableState& state, int32_t record) {
  for (size_t block = 0; block < state.recordBlocks.size(); ++block) {
    const std::vector<int32_t>& known = state.recordBlocks[block];
    const auto found = std::ranges::find(known, record);
    if (found == known.end()) continue;
    const auto position = static_cast<int32_t>(block * kBlockSize + (found - known.begin()));
    return position < state.selectionCount ? position : -1;
  }
  return -1;
}

// As far as their numbers have come already.
std::vector<int32_t> KnownRecordsFrom(const TableState& state, int32_t position) {
  // Looks into one block only: from position 60 there are at most 4 numbers, up to 63. The first
  // unknown one ends the list, so it has no gaps.
  const size_t block = static_cast<size_t>(position) / kBlockSize;
  if (position < 0 || block >= state.recordBlocks.size()) return {};
  const std::vector<int32_t>& known = state.recordBlocks[block];
  const auto begin = known.begin() + std::min(std::ssize(known), ptrdiff_t{position % kBlockSize});
  return {begin, std::find(begin, known.end(), kUnknownRecord)};
}

}  // namespace

// Answers from the cache, or fetches the whole block around the position. kNoRecord means that the
// position is outside of the selection; an empty result means that the server's answer failed,
// with the error in requestError.
std::optional<int32_t> GetSelectedRecordNumber(int32_t position, int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state || position < 0 || position >= state->selectionCount) return kNoRecord;
  const int32_t block = position / kBlockSize, first = block * kBlockSize;
  if (position >= state->cacheExtent) ExtendCache(*state, block);
  const std::vector<int32_t>& known = state->recordBlocks[block];
  if (known.empty() || known[position % kBlockSize] == kUnknownRecord) {
    const int32_t count = std::min(kBlockSize, state->cacheExtent - first);
    const int32_t stamp = state->selectionStamp;
    std::vector<int32_t> records = FetchBlock(table, first, count);
    // Another selection may have been noted while the reply was awaited. Then the block belongs to
    // the old one and `known` may refer to one that is gone, so just this number is asked for.
    const bool isCurrent = stamp == state->selectionStamp && block < BlocksOf(state->cacheExtent);
    if (records.empty() || !isCurrent) return AskForRecordNumber(position, table);
    state->recordBlocks[block] = std::move(records);
  }
  return state->recordBlocks[block][position % kBlockSize];
}

void LoadRecord(std::optional<int32_t> record, int16_t table, FollowRelations follow) {
  if (record) return LoadRecord(*record, table, follow);
  // Read before the next load, which may make requests and replace the error.
  const int16_t error = GetLastRequestError();
  LoadRecord(kNoRecord, table, follow);
  if (TableState* state = StateOfTable(table)) state->isUnread = true;
  FailRecord(kRecordNotRead, error, table);
}

// Numbers can be filled in one by one. The rest of a new block is kUnknownRecord, and
// GetSelectedRecordNumber fetches the whole block when it meets that.
void NoteSelectedRecordNumber(int32_t position, int16_t table, int32_t record) {
  TableState* state = StateOfTable(table);
  if (!state || position < 0 || position >= state->selectionCount) return;
  const int32_t block = position / kBlockSize;
  if (position >= state->cacheExtent) ExtendCache(*state, block);
  std::vector<int32_t>& known = state->recordBlocks[block];
  if (known.empty()) {
    const int32_t count = std::min(kBlockSize, state->cacheExtent - block * kBlockSize);
    known.assign(static_cast<size_t>(count), kUnknownRecord);
  }
  known[position % kBlockSize] = record;
}

// The mark in SelectedForRecords is decided anew here, so callers that want to keep it have to add
// it again afterwards.
void NoteOtherSelection(TableState& state, int32_t count) {
  state.selectionCount = std::max(count, 0);
  state.hasFailed = false;
  if (gRecordHost.ShowsRecordOfOther(state.table) && !IsListOpen(state.table)) {
    SelectedForRecords().Add(state.table);
  } else {
    SelectedForRecords().Remove(state.table);
  }
  ++state.selectionChanges;
  ++state.otherSelections;
  DisposeCacheOf(state);
  NoteSelectionAside(state.table);
}

bool TakeSelectionCounts(int16_t table, int32_t count, int32_t stamp) {
  TableState* state = StateOfTable(table);
  // After a failure the stamp may be unknown. If the server reports an empty selection, its stamp
  // is taken over silently, so that hasFailed survives and no other selection is noted.
  if (state && state->selectionStamp == kStampToCome && count == 0) state->selectionStamp = stamp;
  if (!state || (state->selectionStamp == stamp && state->selectionCount == count)) return false;
  // Read before NoteOtherSelection, which can take the mark off. If stamp 7 with 1 record becomes
  // stamp 9 with 1 record, the cache goes but the mark stays.
  const bool isStillForRecord = SelectedForRecords().Has(table) && state->selectionCount == count;
  state->selectionStamp = stamp;
  NoteOtherSelection(*state, count);
  if (isStillForRecord) SelectedForRecords().Add(table);
  return true;
}

bool HasMadeSelection(int16_t table) {
  constexpr int32_t kFirstStamp = 1;  // of the server, until something is selected
  const TableState* state = StateOfTable(table);
  // The first counts to arrive are noted as a change, too, with stamp 1 if nothing has been
  // selected. A second change, or another stamp, shows a real selection.
  return state && (state->selectionChanges > 1 ||
                   (state->selectionChanges == 1 && state->selectionStamp != kFirstStamp));
}

// Tries the current position, then the numbers that are here already, and only then has the server
// search. -1 also stands for a request that failed.
int32_t FindSelectedRecord(int32_t record, int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state || record < 0) return -1;
  const auto isThere = [&](int32_t at) { return GetSelectedRecordNumber(at, table) == record; };
  if (isThere(state->position)) return state->position;
  if (const int32_t known = FindKnownRecord(*state, record); known >= 0) return known;
  const RecordInSelection body{be16(table), be32(record)};
  const ServerReply reply = sendxrequest(req_getnumficinsel, BytesOf(body));
  const int32_t position = reply.Reader().S32();  // 0 also when it isn't there
  // As 0 can mean both, the number at that position is compared. If it can't be read, the optional
  // is empty and equals no record.
  return reply.Error() == 0 && isThere(position) ? position : -1;
}

void RefreshTableCounts(int16_t table) {
  const TableCounts counts = ReadCountsOf(table);
  if (counts.error != 0) return FailSelection(counts.error, table);
  TakeSelectionCounts(table, counts.selected, counts.stamp);
}

// Size, stamp and cache follow the server, but otherSelections and the mark are put back: whoever
// compares them still sees the same selection.
void RefreshCountsOfSameSelection(int16_t table) {
  TableState* state = StateOfTable(table);
  const int32_t others = state ? state->otherSelections : 0;
  const bool isForRecord = SelectedForRecords().Has(table);
  RefreshTableCounts(table);
  if (state) state->otherSelections = others;
  if (isForRecord) SelectedForRecords().Add(table);
}

void FollowDeletions(int16_t table, int32_t count) {
  TableState* state = StateOfTable(table);
  if (!state || state->selectionCount == count) return;
  // Has to be read before the refresh, which empties the cache.
  std::vector<int32_t> inTurn = KnownRecordsFrom(*state, state->position);
  if (inTurn.empty()) inTurn = {state->record};
  RefreshCountsOfSameSelection(table);
  // Say 10, 11 and 12 stand from position 4 on, and 10 and 11 are deleted: 12 is found at 4 and
  // the position becomes 3, so one step forward reaches 12. If none is found, the position stays.
  for (const int32_t record : inTurn) {
    const int32_t position = FindSelectedRecord(record, table);
    if (position < 0) continue;
    // Whoever goes on from one that is gone finds the one behind it.
    state->position = record == inTurn.front() ? position : position - 1;
    break;
  }
}

int16_t RefreshRecordsInTable(int16_t table) { return ReadCountsOf(table).error; }

std::optional<int32_t> CountRecordsOnServer(int16_t table) {
  const ServerReply reply = sendxrequest(req_nbrecords, BytesOf(be16(table)));
  ByteReader reader = reply.Reader();
  const int32_t count = reader.S32();
  const int16_t error = reply.ErrorOf(reader);
  if (error == 0) return count;
  FailRecord(kRecordsNotCounted, error, table);
  return {};
}

void RefreshAllTableCounts(int16_t exceptTable) {
  const ServerReply reply = AskForCounts(-1);
  if (reply.Error() != 0) {
    // Table 0 means all of them: without counts, each selection becomes empty.
    SetSelectionSize(0, 0);
    return FailRecord(kSelectionNotMade, reply.Error(), 0);
  }
  // The reply has three rows of int32_t, one after another, with a number for each table: 120
  // bytes are 10 tables.
  const auto tables = static_cast<int16_t>(reply.Bytes().size() / (3 * sizeof(int32_t)));
  std::vector<TableCounts> all(static_cast<size_t>(tables));
  ByteReader reader = reply.Reader(ServerByteOrder());
  for (TableCounts& counts : all) counts.records = reader.S32();
  for (TableCounts& counts : all) counts.selected = reader.S32();
  for (TableCounts& counts : all) counts.stamp = reader.S32();
  for (int16_t table = 1; table <= tables; ++table) {
    if (table == exceptTable || !all[table - 1].IsPossible()) continue;
    SetRecordsInTable(table, all[table - 1].records);
    TakeSelectionCounts(table, all[table - 1].selected, all[table - 1].stamp);
  }
}

void SelectOneRecord(int16_t table, int32_t record) {
  const PutRequest body{be32(0), be16(table), be32(record)};
  const int16_t error = sendxrequest(req_put1fic, BytesOf(body)).Error();
  if (error != 0) return FailSelection(error, table);
  // The stamp here is still the old one. The next counts bring the new one, and if there is still
  // 1 record, the mark survives them.
  if (TableState* state = StateOfTable(table)) NoteOtherSelection(*state, 1);
}

void SetSelectedRecordNumber(int32_t position, int16_t table, int32_t record) {
  const PutRequest body{be32(position), be16(table), be32(record)};
  const int16_t error = sendxrequest(req_putfic, BytesOf(body)).Error();
  if (error != 0) return FailSelection(error, table);
  TableState* state = StateOfTable(table);
  // Only numbers that are cached already are corrected. A block that is still empty gets the new
  // one when it is fetched.
  if (!state || position < 0 || position >= state->cacheExtent) return;
  std::vector<int32_t>& block = state->recordBlocks[position / kBlockSize];
  if (position % kBlockSize < std::ssize(block)) block[position % kBlockSize] = record;
}

void SetSelectionSize(int16_t table, int32_t count) {
  const SizeRequest body{be16(table), be32(count)};
  TellServer(req_fixfic, BytesOf(body));
  for (const auto& state : gRecordHost.Current().tables) {
    if (table != 0 && state->table != table) continue;
    // Here table 0 empties all selections, whatever `count` is, and a negative count becomes 0.
    const int32_t newCount = table == 0 ? 0 : std::max(count, 0);
    if (newCount != state->selectionCount) {
      NoteOtherSelection(*state, newCount);
    } else {
      if (newCount == 0) state->hasFailed = false;  // it is empty on purpose now
      NoteSelectionAside(state->table);
    }
  }
}

void NoteFailedSelection(TableState& state) {
  // Kept across the requests below, which can set another error, so that the caller still finds
  // why the selection failed.
  const int16_t error = GetLastRequestError();
  SetSelectionSize(state.table, 0);
  // Else the next look at the counts would take the empty selection for another one.
  const TableCounts counts = ReadCountsOf(state.table);
  state.selectionStamp = counts.error == 0 ? counts.stamp : kStampToCome;
  // Has to follow SetSelectionSize, which clears it.
  state.hasFailed = true;
  gProcessStatus->requestError = error;
}

bool HasFailedSelection(int16_t table) {
  const TableState* state = StateOfTable(table);
  return state && state->hasFailed;
}

int32_t DisposeSelectionCache(int16_t table) {
  TableState* state = StateOfTable(table);
  return state ? DisposeCacheOf(*state) : 0;
}

// Covers all processes. The selections stay as they are, and GetSelectedRecordNumber fetches their
// blocks again when needed.
int32_t DisposeAllSelectionCaches() {
  int32_t freed = 0;
  gRecordHost.ForEach([&freed](RecordState& records) {
    for (const auto& state : records.tables) freed += DisposeCacheOf(*state);
  });
  return freed;
}

}  // namespace zv
