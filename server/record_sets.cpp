/*
 * Keeps sets of record numbers as sorted vectors and turns them into bit strings and back. MakeSet
 * brings about the order that the binary searches and the merging algorithms need, and the other
 * functions keep it, so a vector from elsewhere has to pass through MakeSet first. WriteBits takes
 * its numbers in whatever order they come; ReadBits finds them ascending, so its result is a set
 * without sorting.
 */
#include "server/record_sets.h"

#include <algorithm>
#include <iterator>

namespace zv::server {
namespace {

template <class Operation>
RecordSet Combine(const RecordSet& a, const RecordSet& b, Operation operation) {
  RecordSet result;
  operation(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(result));
  return result;
}

}  // namespace

RecordSet MakeSet(std::vector<int32_t> records) {
  std::sort(records.begin(), records.end());
  records.erase(std::unique(records.begin(), records.end()), records.end());
  return records;
}

bool Contains(const RecordSet& set, int32_t record) {
  return std::binary_search(set.begin(), set.end(), record);
}

void Insert(RecordSet& set, int32_t record) {
  const auto place = std::lower_bound(set.begin(), set.end(), record);
  if (place == set.end() || *place != record) set.insert(place, record);
}

void Erase(RecordSet& set, int32_t record) {
  const auto place = std::lower_bound(set.begin(), set.end(), record);
  if (place != set.end() && *place == record) set.erase(place);
}

RecordSet Union(const RecordSet& a, const RecordSet& b) {
  return Combine(a, b, [](auto... range) { std::set_union(range...); });
}

RecordSet Intersection(const RecordSet& a, const RecordSet& b) {
  return Combine(a, b, [](auto... range) { std::set_intersection(range...); });
}

RecordSet Difference(const RecordSet& a, const RecordSet& b) {
  return Combine(a, b, [](auto... range) { std::set_difference(range...); });
}

// Rounds up to words of 16 bits and adds one: 16 records need 2 bytes and get 4, 17 need 3 and get
// 6.
size_t BitBytes(int32_t count) { return 2 * ((size_t(count + 7) / 8 + 3) / 2); }

std::string WriteBits(const std::vector<int32_t>& records, int32_t first, int32_t count,
                      size_t bytes) {
  std::string bits(bytes, '\0');
  for (const int32_t record : records) {
    // In 64 bits the difference can't overflow. Numbers outside the range or the string are left
    // out. With first 8, record 10 sets bit 2 of byte 0.
    const int64_t bit = int64_t(record) - first;
    if (bit >= 0 && bit < count && size_t(bit / 8) < bytes)
      bits[size_t(bit / 8)] |= char(1 << bit % 8);
  }
  return bits;
}

RecordSet ReadBits(std::string_view bits, int32_t first, int32_t count) {
  RecordSet records;
  // A negative count reads nothing, and a short string ends the range early.
  const auto limit = std::min(uint64_t(std::max(count, 0)), uint64_t(bits.size()) * 8);
  for (uint64_t bit = 0; bit < limit; ++bit)
    if (bits[bit / 8] >> bit % 8 & 1) records.push_back(first + int32_t(bit));
  return records;
}

}  // namespace zv::server
