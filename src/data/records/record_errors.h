// Work on records that fails: the user or the method is told, OK is 0, and DatabaseErrorValue and
// RecordAbortFlag keep it. Table 0: it is about no single one.
#pragma once

#include <cstdint>

#include "data/records/table_state.h"

namespace zv {

enum RecordMessage : int16_t {
  kRecordNotRead = 22,
  kRecordNotSaved = 23,
  kRecordsNotCounted = 24,
  kSetNotMade = 55,
  kRecordNotCreated = 64,
  kRecordNotDeleted = 65,
  kRecordNotModified = 67,
  kTransactionNotStarted = 81,
  kTransactionNotCancelled = 82,
  kSelectionNotMade = 83,
  kNamedSelectionNotUsed = 84,
  kRecordsNotTaken = 86,
  kRecordsNotGiven = 87,
};

// Of each process: tables that would have a current record if the user might read them.
TableSet& TablesWithheld();
// Who goes on without that record hears why: its empty values would pass for its own.
void TellIfWithheld(int16_t table);

constexpr int16_t kHasBeenTold = INT16_MAX;  // an error that was reported where it came up

void FailRecord(RecordMessage message, int16_t error, int16_t table, int32_t record = kNoRecord);

// A table's records couldn't be selected: the same, and nothing is selected there. Who goes on
// would take the records from before for those that he has asked for.
void FailSelection(int16_t error, int16_t table);
// The same for a search or a sort, which the user may have asked for without a method. He sees that
// he still has what he had, and needn't be told that he has stopped it.
void FailSearch(int16_t error, int16_t table);
// When that has been reported already.
void EndFailedSearch(int16_t table);
void SelectNothing(int16_t table);  // the same where nobody keeps what he had

}  // namespace zv
