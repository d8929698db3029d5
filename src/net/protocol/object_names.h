// Names of tables, fields and other objects of a structure.
#pragma once

#include <cstddef>
#include <string_view>

namespace zv {

constexpr size_t kLongestObjectName = 31;

// Whether a method reads it as one name. In the program's character set.
bool IsPlainObjectName(std::string_view name);

}  // namespace zv
