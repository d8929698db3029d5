#pragma once

// Queries and sorts: lines of conditions or keys, as clients send them.

#include "server/relations.h"

namespace zv {

enum Comparison : uint8_t {
  kEqual = 1,
  kNotEqual = 2,
  kGreater = 3,
  kGreaterOrEqual = 4,
  kLess = 5,
  kLessOrEqual = 6,
  kContains = 7,
  kLacks = 8,
};
constexpr uint8_t kAscending = 3, kDescending = 5;  // in the same place, when sorting

enum Conjunction : uint8_t { kFirst = 0, kAnd = 1, kOr = 2, kExcept = 3 };

struct QueryLine {
  int table;
  FieldPath field;
  uint8_t comparison;
  uint8_t conjunction;
  Value value;
};

struct QueryBlock {
  int table;
  bool isInternal;  // not the user's: his limit and his destination don't count
  std::vector<QueryLine> lines;
};

Result ReadQueryBlock(const Schema& schema, ByteReader& body, std::endian order, QueryBlock& block);

// Whether the value fits the line, which says nothing about pictures and BLOBs.
bool Matches(const QueryLine& line, const Value& value);

// Ascending. `within` confines the search; 0 is no limit.
RecordSet FindRecords(SessionRecords& records, const QueryBlock& query,
                      const std::vector<int32_t>* within, int32_t limit, Progress& progress);

// Records with equal keys keep their order.
std::vector<int32_t> SortRecords(SessionRecords& records, const QueryBlock& keys,
                                 const std::vector<int32_t>& given, Progress& progress);

}  // namespace zv
