// Records that wait to become current again keep their locks. When these were given back meanwhile,
// the record is locked again; if others hold or have changed it by then, it can only be read. One
// that was changed here stays lost, so that whoever saves it tries again, and hears of a failure.
#pragma once

#include <cstdint>

#include "data/records/table_state.h"

namespace zv {

// While the record is still as it was, best before the server gives up the lock.
void NoteLostLock(int16_t table, const CurrentRecord& waiting);
// The locks of all records of a table but the current one.
void NoteLostLocks(int16_t table);
// For those who make a waiting record the current one again.
void LockAgain(TableState& state);
// The same for one that was only looked at: it is as it is by now, with its lock if nobody has
// that.
void LookAgain(TableState& state);
// Before methods change what the table's current record relates to, and before that is stored: what
// others had may be free by now. Asks the server only for such ones.
void LookAgainAtHeldRecords(int16_t table);
bool IsLockLost(const CurrentRecord& current);
void GiveNewSerial(RecordBuffer& waiting);  // for views; its lock stays lost
void ForgetLostLock(const CurrentRecord& unloaded);
// Others may have the current record, also when it was changed and may still be saved.
void LendCurrentRecord(TableState& state);
// For those who change a record that ReleaseCurrentLock has left to others.
void TakeReleasedLock(TableState& state);

}  // namespace zv
