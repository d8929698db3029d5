// Whose records the calls of this room mean.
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

// Keeps selections up to date with what queries find, and the records of each process with the
// tables of the database that opens or closes.
void InstallRecords();

}  // namespace zv
