// Records as they travel: the head, the data, then subrecords, then what lies in handles.
#pragma once

#include <bit>
#include <memory>

#include "data/records/record_buffer.h"
#include "platform/base/bytes.h"

namespace zv {

// The stream contradicts itself or ends too early.
constexpr int16_t kDamagedRecordError = -10502;

struct RecordReading {
  std::unique_ptr<RecordBuffer> buffer;  // null: an error, or the list of subrecords ends here
  int16_t error = 0;                     // kDamagedRecordError or kMemoryFull
};
// Numbers may have either byte order, as the stream's first word tells. `definition` says which
// subtables the subrecords belong to.
RecordReading ReadRecordStream(TableDefinition definition, ByteReader& reader);

// Packs the values without gaps. 0, or kDamagedRecordError for a record that is too large to
// travel.
[[nodiscard]] int16_t WriteRecordStream(TableDefinition definition, RecordBuffer& buffer,
                                        ByteWriter& writer);
bool HaveSameValues(TableDefinition definition, RecordBuffer& a, RecordBuffer& b);
int32_t ComputeRecordStreamSize(TableDefinition definition, RecordBuffer& buffer);

// Gives the subtable fields of the buffer those of the definition, which may have changed since.
void SyncSubtablesWithDefinition(TableDefinition definition, RecordBuffer& buffer);

}  // namespace zv
