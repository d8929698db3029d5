/*
 * Keeps the records already fetched for each table and asks the database for more at once the
 * longer a run of rising record numbers lasts.
 */
#include "server/records_ahead.h"

#include <algorithm>

namespace zv::server {

std::string_view RecordsAhead::Load(int table, int32_t record) {
  constexpr int32_t kLargestGap = 4;  // of deleted records, or of those that nobody wants
  constexpr int32_t kShortestRow = 8, kMostAhead = 256;
  Row& row = fRows[table];
  if (row.changes != fRecords.Changes()) row = {.changes = fRecords.Changes()};
  if (record != row.last) {
    const bool isNext = record > row.last && record - row.last <= kLargestGap;
    row.length = isNext ? row.length + 1 : 0;
    row.last = record;
  }
  if (const std::string_view known = row.records.Stream(record); !known.empty()) return known;
  // A run of 7 still fetches one record, a run of 8 fetches 8, and from 256 on it stays at 256.
  const int32_t count = row.length < kShortestRow ? 1 : std::min(row.length, kMostAhead);
  fRecords.LoadRow(table, record, count, row.records);
  return row.records.Stream(record);
}

}  // namespace zv::server
