/*
 * Frees records that the methods of a run have locked, and takes those back for a run that were
 * left to others. ReleaseLocksAfterRun notes the locks at the beginning and hands PutBackAfterRun
 * the work for the end, where the flag of DropChangesOfRun is looked at. ReleasedRecords is
 * independent of both and does its work in constructor and destructor.
 */
#include "data/records/run_locks.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/kept_records.h"
#include "data/records/lost_locks.h"
#include "data/records/record_host.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

PerProcess<bool> gDropsChanges;

}  // namespace

void ReleaseLocksAfterRun() {
  std::vector<int32_t> locked;  // by table, from 1
  for (const auto& state : gRecordHost.Current().tables) {
    const bool isLocked = state->isLoaded && !state->withoutLock;
    locked.push_back(isLocked ? state->record : kNoRecord);
  }
  PutBackAfterRun(nullptr, [locked = std::move(locked)] {
    const bool wasOpen = std::ranges::any_of(locked, [](int32_t one) { return one != kNoRecord; });
    // The exchange stands first, so the flag is cleared even if records were locked before and the
    // changes stay.
    const bool dropsChanges = std::exchange(*gDropsChanges, false) && !wasOpen;
    for (const auto& state : gRecordHost.Current().tables) {
      const auto place = static_cast<size_t>(state->table - 1);
      // With locked[2] == 15, table 3 keeps its lock if it is still at record 15, and is released
      // if a method has gone on to 20.
      if (place < locked.size() && locked[place] == state->record) continue;
      if (dropsChanges && state->isModified) UnloadCurrentRecord(state->table);
      ReleaseCurrentLock(state->table);
    }
  });
}

void DropChangesOfRun() { *gDropsChanges = true; }

ReleasedRecords::ReleasedRecords() {
  const auto& tables = gRecordHost.Current().tables;
  TableSet without;  // a record
  for (const auto& state : tables) {
    if (!state->isLoaded) without.Add(state->table);
    if (!state->isReleased) continue;
    fTables.Add(state->table);
    if (state->ledFrom != 0) fRelated.Add(state->table);
  }
  // One that others have changed may bring other related ones with it.
  for (const auto& state : tables)
    if (state->isReleased)
      state->withoutLock ? TakeCurrentLockBack(state->table) : LockAgain(*state);
  for (const auto& state : tables) {
    if (!state->isLoaded || !without.Has(state->table)) continue;
    fTables.Add(state->table);
    fRelated.Add(state->table);
  }
}

ReleasedRecords::~ReleasedRecords() {
  for (const auto& state : gRecordHost.Current().tables) {
    // Where a method has put a record of its own in place of a related one, that is not lent.
    const bool isOther = fRelated.Has(state->table) && state->ledFrom == 0;  // loaded by a method
    if (!fTables.Has(state->table) || isOther) continue;
    LendCurrentRecord(*state);
    state->isReleased = state->isLoaded;  // also when somebody has it, who may be done next time
  }
}

}  // namespace zv
