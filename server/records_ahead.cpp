#include "server/records_ahead.h"

#include <algorithm>
#include <utility>

namespace zv::server {

std::string RecordsAhead::Load(int table, int32_t record) {
  constexpr int32_t kLargestGap = 4;  // of deleted records, or of those that nobody wants
  constexpr int32_t kShortestRow = 8, kMostAhead = 256;
  Row& row = fRows[table];
  if (row.changes != fRecords.Changes()) row = {.changes = fRecords.Changes()};
  const bool isNext = record > row.last && record - row.last <= kLargestGap;
  row.length = isNext ? row.length + 1 : 0;
  row.last = record;

  const auto place = size_t(int64_t(record) - row.first);
  if (place < row.streams.size() && !row.streams[place].empty())
    return std::exchange(row.streams[place], {});
  if (row.length < kShortestRow) return fRecords.Load(table, record);
  row.first = record;
  row.streams = fRecords.LoadRow(table, record, std::min(row.length, kMostAhead));
  return std::exchange(row.streams[0], {});
}

}  // namespace zv::server
