// What the records need of rooms above them. Each hook works by itself until a higher room fills it
// in its Install...().
#pragma once

#include <functional>

#include "data/records/table_state.h"

namespace zv {

// The records of the running process, or of the one that it works for. Default: there is one.
struct RecordHost {
  static RecordState& TheOnlyState();

  RecordState& (*Current)() = TheOnlyState;
  // Of all processes that have not ended.
  void (*ForEach)(const std::function<void(RecordState&)>& visit) = [](const auto& visit) {
    visit(TheOnlyState());
  };
};
inline constinit RecordHost gRecordHost;

}  // namespace zv
