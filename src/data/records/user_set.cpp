/*
 * Keeps the highlighted records of a table as two bit sets: one by record number, and one for
 * records of the open transaction, counted from kFirstTransactionRecord. Single records are added
 * and removed here, while LoadRange has the server work out a range of the selection and merges
 * its bits. Changes raise fChangeCount, by which Count knows that its cached number is out of
 * date.
 */
#include "data/records/user_set.h"

#include <algorithm>

#include "data/records/record_host.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "net/link/request_link.h"
#include "toolbox/core/bits.h"

namespace zv {
namespace {

constexpr int32_t kGrowBits = 256;

struct RangeRequest {
  be16 table;  // negated: its records of the transaction
  be32 anchor, end;
};
// The struct is sent as its bytes, so there must be no padding: 2 + 4 + 4.
static_assert(sizeof(RangeRequest) == 10);

bool IsInTransaction() { return gRecordHost.Current().inTransaction; }

bool Contains(const VUserSet::Bits& bits, int32_t bit) {
  return bit >= 0 && bit < bits.bitCount && (bits.bytes[bit / 8] >> bit % 8 & 1);
}

void Set(VUserSet::Bits& bits, int32_t bit) {
  // Grows in steps of 256, so that adding records one by one seldom resizes: bit 300 makes it 512.
  if (bit >= bits.bitCount) bits.SetBitCount((bit / kGrowBits + 1) * kGrowBits);
  SetForwardBit(bits.bytes, static_cast<uint32_t>(bit));
}

void Unset(VUserSet::Bits& bits, int32_t bit) {
  if (Contains(bits, bit)) bits.bytes[bit / 8] &= static_cast<uint8_t>(~(1 << bit % 8));
}

int32_t FindFirst(const VUserSet::Bits& bits, int32_t from) {
  return FindNextSetBit(bits.bytes, std::max(from, 0), bits.bitCount);
}

void AddRange(VUserSet::Bits& bits, int16_t table, int32_t anchor, int32_t end) {
  const RangeRequest body{be16(table), be32(anchor), be32(end)};
  const ServerReply reply = sendxrequest(req_selinlist, BytesOf(body));
  const std::string_view range = reply.Bytes();
  // After an error or an empty answer, what was highlighted before stays.
  if (reply.Error() != 0 || range.empty()) return;
  const auto count = static_cast<int32_t>(range.size() * 8);
  if (count > bits.bitCount) bits.SetBitCount(count);
  OrBytes(bits.bytes, {reinterpret_cast<const uint8_t*>(range.data()), range.size()});
}

}  // namespace

void VUserSet::Bits::SetBitCount(int32_t count) {
  bitCount = std::max(count, 0);
  bytes.resize((static_cast<size_t>(bitCount) + 7) / 8);
  // Clears what lies past the count in the last byte. For 10 bits there are two bytes, and the
  // second keeps its lowest two bits (mask 3). Otherwise old bits would show up again when the set
  // grows.
  if (bitCount % 8 != 0) bytes.back() &= static_cast<uint8_t>((1 << bitCount % 8) - 1);
}

bool VUserSet::Contains(int32_t record) const {
  return record < kFirstTransactionRecord
             ? zv::Contains(fRecords, record)
             : zv::Contains(fTransactionRecords, record - kFirstTransactionRecord);
}

int32_t VUserSet::Count() const {
  // Both start at 0, which is right for an empty set. ForgetTransactionRecords puts fCachedAt one
  // back to force a new count.
  if (fCachedAt != fChangeCount) {
    fCachedCount = CountBits(fRecords.bytes, fRecords.bitCount);
    if (IsInTransaction())
      fCachedCount += CountBits(fTransactionRecords.bytes, fTransactionRecords.bitCount);
    fCachedAt = fChangeCount;
  }
  return fCachedCount;
}

int32_t VUserSet::FirstMember(int32_t from, bool includeTransaction) const {
  if (from < kFirstTransactionRecord) {
    const int32_t found = FindFirst(fRecords, from);
    if (found >= 0 || !includeTransaction || !IsInTransaction()) return found;
  }
  // Coming from the stored records, the difference is negative, and FindFirst begins at bit 0.
  const int32_t found = FindFirst(fTransactionRecords, from - kFirstTransactionRecord);
  return found < 0 ? -1 : found + kFirstTransactionRecord;
}

bool VUserSet::Add(int32_t record) {
  if (record < 0) return false;
  const bool isOfTransaction = record >= kFirstTransactionRecord;
  Set(isOfTransaction ? fTransactionRecords : fRecords,
      isOfTransaction ? record - kFirstTransactionRecord : record);
  // Raised also when the record was in the set already.
  ++fChangeCount;
  return true;
}

void VUserSet::Remove(int32_t record) {
  const bool isOfTransaction = record >= kFirstTransactionRecord;
  Unset(isOfTransaction ? fTransactionRecords : fRecords,
        isOfTransaction ? record - kFirstTransactionRecord : record);
  ++fChangeCount;
}

void VUserSet::Clear() {
  fRecords = fTransactionRecords = {};
  ++fChangeCount;
}

int32_t VUserSet::LoadRange(int32_t anchorRecord, int32_t endPosition) {
  const TableState* state = StateOfTable(fTable);
  if (!state || state->selectionCount == 0) return 0;
  // Fits the set to the table, dropping bits past its end; the others stay, and the range is added
  // to them.
  fRecords.SetBitCount(GetRecordsInTable(fTable));
  fTransactionRecords.SetBitCount(IsInTransaction() ? state->transactionRecordCount : 0);
  AddRange(fRecords, fTable, anchorRecord, endPosition);
  if (IsInTransaction())
    AddRange(fTransactionRecords, static_cast<int16_t>(-fTable), anchorRecord, endPosition);
  ++fChangeCount;
  return state->position;
}

}  // namespace zv
