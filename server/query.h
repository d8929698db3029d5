#pragma once

// Queries and sorts: lines of conditions or keys, as clients send them.

#include "net/protocol/query_records.h"
#include "server/relations.h"

namespace zv::server {

struct QueryLine {
  int table;
  FieldPath field;
  uint8_t comparison;
  uint8_t conjunction;
  Value value;
  Wildcards wildcards = Wildcards::kAsSet;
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

}  // namespace zv::server
