// Copies of current records, for the time in which others may take their place.
#pragma once

#include <optional>

#include "data/records/table_state.h"

namespace zv {

// With its changes. None: there is no record, or no memory for it.
std::optional<CurrentRecord> CopyCurrentRecord(const TableState& state);

// While a method runs beside a form that waits. It works on the form's records, and may save them;
// where it has loaded others, those of the form come back. No record loses its lock.
class KeptRecords {
 public:
  KeptRecords();
  ~KeptRecords();
  KeptRecords(const KeptRecords&) = delete;
  KeptRecords& operator=(const KeptRecords&) = delete;

 private:
  RecordState& fRecords;
};

// For those who save the current record: kept copies of it are not to be saved again.
void NoteRecordSaved(const TableState& state);

}  // namespace zv
