// Copies of current records, for the time in which others may take their place.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "data/records/record_buffer.h"
#include "data/records/table_state.h"

namespace zv {

// With its changes. None: there is no record, or no memory for it.
std::optional<CurrentRecord> CopyCurrentRecord(int16_t table, const CurrentRecord& current);

// All that wait to be current records again.
void ForEachWaitingRecord(const std::function<void(int16_t table, CurrentRecord& record)>& visit);

// Goes on with a record that ReleaseCurrentLock has left to others, as it is by now. Where they
// have deleted it there is no current record, even if its number belongs to another one. A record
// without a unique field counts as another one when it was changed.
void TakeCurrentLockBack(int16_t table);

// The same for a form that shows the record.
enum class LentRecord : uint8_t {
  kAsItWas,
  kChanged,         // by others; it is here as it is by now, with its related ones
  kRelatedChanged,  // only one of these
  kRelatedInUse,    // or deleted, and none of them has changed
  kInUse,           // or deleted: it stays to be looked at
};
LentRecord TakeShownLockBack(int16_t table);
// For those to which relations have led from there: kAsItWas, or one of the two for related ones.
LentRecord TakeRelatedLocksBack(int16_t table);

// While a method runs beside a form that waits. It works on the form's records, and may save them.
// At its end the form finds its records, selections and places in them again, and no transaction
// that the method has forgotten. No record loses its lock.
class KeptRecords {
 public:
  KeptRecords();
  ~KeptRecords();
  KeptRecords(const KeptRecords&) = delete;
  KeptRecords& operator=(const KeptRecords&) = delete;

 private:
  RecordState& fRecords;
  const bool fWasInTransaction;
};

// For those who save the current record: kept copies of it are not to be saved again, and others
// that wait go on with what is stored by now.
void NoteRecordSaved(const TableState& state);
// Of a record that somebody works on: the current one, or one that waits. Changes that it hasn't
// saved stay.
void FollowStoredValues(TableState& state, CurrentRecord& one, RecordBuffer& stored);
// In records that nobody had to load. A transaction may take them back.
void NoteWrittenValues(int16_t table);

// For those who end a transaction in which records were saved that have kept copies. New ones get
// their lasting numbers; what isn't stored in the end counts as never saved.
void FollowKeptRecords();  // before it is validated
enum class TransactionEnd : uint8_t {
  kStored,
  kFailed,     // records keep their values, for another try
  kCancelled,  // saved ones are read anew: the next save would store what was taken back
};
void SettleKeptRecords(TransactionEnd end);

}  // namespace zv
