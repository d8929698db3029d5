#pragma once

// Fields that get another type with a new structure. Their values are stored anew: server and
// clients would read the old ones each in their own way, and clients as their desktops write
// numbers.

#include <optional>

#include "server/records.h"

namespace zv::server {

bool IsEmptyValue(const Value& value, FieldType type);
// What the value is in its field then. Nothing: some of it would be lost.
std::optional<Value> RetypedValue(const Value& value, const FieldDefinition& before,
                                  const FieldDefinition& after);

// Inside a Change.
void RetypeRecords(Store& store, Records& records, const Schema& before, const Schema& after);

}  // namespace zv::server
