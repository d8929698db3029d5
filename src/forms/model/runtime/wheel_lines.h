// How far a turn of the wheel moves what has lines or rows.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

inline int32_t WheelLines(const EventRecord& event) {
  constexpr int32_t kLinesOfNotch = 3;
  return static_cast<int32_t>(event.message) * kLinesOfNotch;
}

}  // namespace zv
