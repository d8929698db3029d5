#pragma once

// Values as data files write them, which read the same on every desktop: 2004-03-08, 13:05:00, yes,
// 2.5.

#include <optional>
#include <string>

#include "server/record_stream.h"

namespace zv::server {

// Of no picture, BLOB or subtable.
std::string WriteDataValue(FieldType type, const Value& value);
// Nothing: the text is none of this type. An empty one is the empty value.
std::optional<Value> ReadDataValue(FieldType type, const std::string& text);

}  // namespace zv::server
