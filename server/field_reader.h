#pragma once

// One field of many records, without reading the others where that is possible.

#include <span>
#include <string_view>
#include <vector>

#include "server/record_stream.h"

namespace zv::server {

class FieldReader {
 public:
  FieldReader(const Schema& schema, int table, FieldPath field)
      : fSchema(schema), fTable(table), fField(std::move(field)) {}

  // As ReadValues. They are the caller's until the next record.
  std::span<Value> Read(std::string_view stream);

 private:
  const Schema& fSchema;
  const int fTable;
  const FieldPath fField;
  std::vector<Value> fValues;
};

}  // namespace zv::server
