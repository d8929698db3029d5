// Records and their numbers, as the server keeps them and as they travel.
//
// A record is its head, an entry for each field, and the data of all fields. Then come the records
// of its subtables, one subtable after the other, each list ended by the marker 0; then what lies
// in handles: a length of 32 bits and the bytes.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

constexpr int16_t kMaxRecordFields = 511;
constexpr int32_t kMaxAlphaLength = 80;
constexpr int kMaxSubtableDepth = 5;

// In place of the number of a record on the server.
constexpr int32_t kNoRecord = -1;
constexpr int32_t kNewRecord = -3;  // not saved yet

// Records that were created inside the open transaction are numbered from here.
constexpr int32_t kFirstTransactionRecord = 18000000;

// How most requests about a record begin.
struct RecordAddress {
  be32 record;
  be16 table;  // negated: without lock
};
static_assert(sizeof(RecordAddress) == 6);

struct RecordHead {
  static constexpr int16_t kMarker = 1, kMarkerOfOtherOrder = 256, kEndOfList = 0;

  be16 marker;
  be16 dataSize;
  be16 fieldCount;
  uint8_t hasHandles, hasSubtables;
};
static_assert(sizeof(RecordHead) == 8);

struct RecordFieldEntry {
  uint8_t type, hasHandle;
  be16 offset;  // in the data
};
static_assert(sizeof(RecordFieldEntry) == 4);

}  // namespace zv
