// What shows in place of a number that is too wide: without some of its digits it would be another.
#pragma once

#include <algorithm>
#include <string>

#include "lang/values/value_kinds.h"

namespace zv {

inline bool IsNumber(const TypedValue& value) { return IsPureNumber(value.type); }

inline std::string MarksOfCutNumber(int room, int widthOfMark) {
  return std::string(static_cast<size_t>(std::max(room / std::max(widthOfMark, 1), 1)), '<');
}

}  // namespace zv
