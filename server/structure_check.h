#pragma once

// Whether the records that are there fit into another structure.

#include <string>

#include "server/records.h"
#include "server/result.h"

namespace zv::server {

struct StructureCheck {
  // kMalformed: values would stand in another field, or in none. kDuplicateValue: a field is to
  // become unique whose values aren't.
  Result result = kDone;
  std::string field;  // "Companies.Since"; or the table that would be gone
};
StructureCheck CheckRecordsFit(Records& records, const Schema& before, const Schema& after);

}  // namespace zv::server
