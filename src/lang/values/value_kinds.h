// What kinds of values have in common.
#pragma once

#include "toolbox/core/typed_value.h"

namespace zv {

// Variables hold numbers of these types, fields and arrays also short integers.
constexpr bool IsTextType(uint8_t type) { return type == kZvText || type == kZvString; }
constexpr bool IsVariableNumber(uint8_t type) {
  return type == kZvReal || type == kZvLongint || type == kZvTime || type == kZvInteger64;
}
constexpr bool IsAnyNumber(uint8_t type) { return IsVariableNumber(type) || type == kZvInteger; }
constexpr bool IsPureNumber(uint8_t type) { return IsAnyNumber(type) && type != kZvTime; }

}  // namespace zv
