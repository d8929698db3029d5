#pragma once

// Sets of record numbers, and the bit strings in which they travel.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "net/protocol/record_format.h"

namespace zv::server {

// Records made in a transaction have numbers of their own until it is validated.
constexpr bool IsNewRecord(int32_t record) { return record >= kFirstTransactionRecord; }

// Ascending, each number once.
using RecordSet = std::vector<int32_t>;

RecordSet MakeSet(std::vector<int32_t> records);
bool Contains(const RecordSet& set, int32_t record);
void Insert(RecordSet& set, int32_t record);
void Erase(RecordSet& set, int32_t record);
RecordSet Union(const RecordSet& a, const RecordSet& b);
RecordSet Intersection(const RecordSet& a, const RecordSet& b);
RecordSet Difference(const RecordSet& a, const RecordSet& b);

// Bit n stands for record first + n, the lowest bit of a byte first.
size_t BitBytes(int32_t count);  // whole words, and one to spare
std::string WriteBits(const std::vector<int32_t>& records, int32_t first, int32_t count,
                      size_t bytes);
RecordSet ReadBits(std::string_view bits, int32_t first, int32_t count);

}  // namespace zv::server
