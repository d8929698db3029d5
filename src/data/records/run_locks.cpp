#include "data/records/run_locks.h"

#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/kept_records.h"
#include "data/records/record_host.h"
#include "toolbox/core/run_state.h"

namespace zv {

void ReleaseLocksAfterRun() {
  std::vector<int32_t> locked;  // by table, from 1
  for (const auto& state : gRecordHost.Current().tables) {
    const bool isLocked = state->isLoaded && !state->withoutLock;
    locked.push_back(isLocked ? state->record : kNoRecord);
  }
  PutBackAfterRun(nullptr, [locked = std::move(locked)] {
    for (const auto& state : gRecordHost.Current().tables) {
      const auto place = static_cast<size_t>(state->table - 1);
      if (place >= locked.size() || locked[place] != state->record)
        ReleaseCurrentLock(state->table);
    }
  });
}

ReleasedRecords::ReleasedRecords() {
  for (const auto& state : gRecordHost.Current().tables) {
    if (!state->isReleased || !state->withoutLock) continue;
    fTables.Add(state->table);
    TakeCurrentLockBack(state->table);
  }
}

ReleasedRecords::~ReleasedRecords() {
  for (const auto& state : gRecordHost.Current().tables) {
    if (!fTables.Has(state->table)) continue;
    ReleaseCurrentLock(state->table);
    // Also when it is still to be saved, or when somebody has it, who may be done the next time.
    state->isReleased = state->isLoaded;
  }
}

}  // namespace zv
