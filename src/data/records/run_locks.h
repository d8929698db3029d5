// Records that the methods of a run (see run_state.h) have looked at.
#pragma once

#include "net/protocol/table_set.h"

namespace zv {

// To be called when a run has just begun: those that it hasn't changed are free for others when it
// ends. What the process had locked before stays so.
void ReleaseLocksAfterRun();
// To be called before a run ends that an error has cut short: nobody saves what it has changed and
// not saved, so those are free, too. While something else is open they stay, as it may show them.
void DropChangesOfRun();

// While the methods of a button or menu run, current records that were left to others are here as
// they are by now, and locked.
class ReleasedRecords {
 public:
  ReleasedRecords();
  ~ReleasedRecords();
  ReleasedRecords(const ReleasedRecords&) = delete;
  ReleasedRecords& operator=(const ReleasedRecords&) = delete;

 private:
  TableSet fTables, fRelated;
};

}  // namespace zv
