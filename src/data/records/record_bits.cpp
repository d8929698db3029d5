/*
 * Sizes, clears, counts and searches sets of records kept as bits, and has the server make a
 * selection of them. Clearing, counting and searching stop at the current limit of the table, or
 * of its transaction records when the number is negative, and also at the end of the bytes.
 */
#include "data/records/record_bits.h"

#include <algorithm>
#include <string>

#include "data/records/record_errors.h"
#include "data/records/selection.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "net/link/request_link.h"
#include "platform/base/bytes.h"
#include "toolbox/core/bits.h"

namespace zv {
namespace {

// Counted in 64 bits, since eight times the number of bytes may not fit 32.
int32_t BitsToUse(const RecordBits& bits, int16_t table) {
  return static_cast<int32_t>(
      std::min(int64_t{8} * std::ssize(bits), int64_t{GetRecordBitLimit(table)}));
}

constexpr int16_t kOfNamedSet = 1024;  // added to the number of the table

// `table` negative: its records of the transaction.
int16_t SendBits(const RecordBits& bits, int16_t table, int16_t origin = 0) {
  ByteWriter body(ServerByteOrder());
  body.Bytes(bits.data(), bits.size());
  // Table 5 is sent as 5, from a named set as 1029, and for records of the transaction as -5 in 16
  // bits.
  body.U16(static_cast<uint16_t>(table + origin));
  body.U32(static_cast<uint32_t>(GetRecordBitLimit(table)));
  const int16_t error = sendxrequest(req_sheettosel, body.View()).Error();
  const auto selected = static_cast<int16_t>(std::abs(table));
  error == 0 ? RefreshTableCounts(selected) : SelectNothing(selected);
  return error;
}

}  // namespace

int32_t GetRecordBitLimit(int16_t table) {
  if (table > 0) return GetRecordsInTable(table);
  const TableState* state = StateOfTable(static_cast<int16_t>(-table));
  return state ? state->transactionRecordCount : 0;
}

void ResizeRecordBits(RecordBits& bits, int32_t count) {
  const int64_t bytes = (int64_t{std::max(count, 0)} + 7) / 8;
  // Rounds up to whole 16-bit words and adds one: 10 records need 2 bytes and get 4, none at all
  // get 2.
  bits.resize(static_cast<size_t>(2 * ((bytes + 3) / 2)));
}

void SizeRecordBitsToTable(RecordBits& bits, int16_t table) {
  if (table > 0) RefreshTableCounts(table);
  ResizeRecordBits(bits, GetRecordBitLimit(table));
}

void ClearRecordBits(RecordBits& bits, int16_t table) {
  // Clears whole words, so for 10 records 16 bits; what lies behind them stays.
  const int64_t words = (int64_t{BitsToUse(bits, table)} + 15) / 16;
  std::fill_n(bits.begin(), std::min(2 * words, int64_t{std::ssize(bits)}), uint8_t{0});
}

int32_t CountRecordBits(const RecordBits& bits, int16_t table) {
  return CountBits(bits, BitsToUse(bits, table));
}

int32_t FindNextRecordBit(const RecordBits& bits, int32_t from, int16_t table) {
  const int32_t end = BitsToUse(bits, table);
  return from < end ? FindNextSetBit(bits, std::max(from, 0), end) : -1;
}

int16_t SendRecordBitsAsSelection(const RecordBits& bits, int16_t table, BitsOrigin origin) {
  return SendBits(bits, table, origin == BitsOrigin::kNamedSet ? kOfNamedSet : int16_t{0});
}

int16_t SendTransactionBitsAsSelection(const RecordBits& bits, int16_t table) {
  return SendBits(bits, static_cast<int16_t>(-table));
}

}  // namespace zv
