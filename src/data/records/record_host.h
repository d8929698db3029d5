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
  // Whether the user has a record of another table open in his list. What is selected in this table
  // meanwhile serves that record, and isn't what he has chosen to see. Default: no.
  bool (*ShowsRecordOfOther)(int16_t table) = [](int16_t) { return false; };
};
inline constinit RecordHost gRecordHost;

// Keeps selections up to date with what queries find, and the records of each process with the
// tables of the database that opens or closes.
void InstallRecords();

}  // namespace zv
