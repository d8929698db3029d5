// Work on records that fails: the user is told, and DatabaseErrorValue and RecordAbortFlag keep it.
#pragma once

#include <cstdint>

#include "data/records/table_state.h"

namespace zv {

enum RecordMessage : int16_t {
  kRecordNotRead = 22,
  kRecordNotSaved = 23,
  kRecordNotCreated = 64,
  kRecordNotDeleted = 65,
  kRecordNotModified = 67,
  kSelectionNotMade = 83,
};

void FailRecord(RecordMessage message, int16_t error, int16_t table, int32_t record = kNoRecord);

}  // namespace zv
