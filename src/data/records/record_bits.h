// Sets of records as bits: bit n is record n of a table, the lowest of a byte first.
//
// Records created in the open transaction have bits of their own, from 0, and stand under the
// negated number of their table.
#pragma once

#include <cstdint>
#include <vector>

namespace zv {

using RecordBits = std::vector<uint8_t>;

// How many bits mean something: the table may have grown or shrunk since they were made.
int32_t GetRecordBitLimit(int16_t table);

// New bits are clear.
void ResizeRecordBits(RecordBits& bits, int32_t count);
void SizeRecordBitsToTable(RecordBits& bits, int16_t table);  // asks the server for its size
void ClearRecordBits(RecordBits& bits, int16_t table);
int32_t CountRecordBits(const RecordBits& bits, int16_t table);
// The first one set from there on; -1: none.
int32_t FindNextRecordBit(const RecordBits& bits, int32_t from, int16_t table);

// The records become the table's selection. Those of the transaction join it afterwards. 0 or an
// error, and then nothing is selected.
enum class BitsOrigin { kRecords, kNamedSet };  // the server is told which
[[nodiscard]] int16_t SendRecordBitsAsSelection(const RecordBits& bits, int16_t table,
                                                BitsOrigin origin = BitsOrigin::kRecords);
[[nodiscard]] int16_t SendTransactionBitsAsSelection(const RecordBits& bits, int16_t table);

}  // namespace zv
