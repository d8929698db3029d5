// Texts beside an operator that compares.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// The right one may be a pattern, but not to "<" and ">".
bool CompareTextsBy(uint8_t code, std::string_view left, std::string_view right);

}  // namespace zv
