/*
 * Keeps one entry for each locked record, with the one process that holds it. An entry lasts while
 * at least one of three reasons does: the record is current, it is pushed, or it was changed in a
 * transaction. The methods set or clear these reasons and drop the entry when none is left, so
 * between calls an entry means that the record is taken.
 */
#include "server/locks.h"

#include <algorithm>

namespace zv::server {

Locks::Lock* Locks::Find(int16_t process, int table, int32_t record) {
  const auto found = fLocks.find({table, record});
  return found != fLocks.end() && found->second.process == process ? &found->second : nullptr;
}

// The entry must exist: callers come here from Find or from the walk over the map.
void Locks::DropIfFree(int table, int32_t record) {
  const auto found = fLocks.find({table, record});
  const Lock& lock = found->second;
  if (!lock.isCurrent && lock.pushed == 0 && !lock.isChanged) fLocks.erase(found);
}

// After `change`, locks that no longer hold anything go.
template <class Change>
void Locks::ForProcess(int16_t process, const Change& change) {
  for (auto entry = fLocks.begin(); entry != fLocks.end();) {
    // Taken first, since DropIfFree may erase `entry`; erasing from a map leaves the other
    // iterators valid.
    const auto next = std::next(entry);
    if (entry->second.process == process) {
      change(entry->first, entry->second);
      DropIfFree(entry->first.first, entry->first.second);
    }
    entry = next;
  }
}

bool Locks::Take(int16_t process, int table, int32_t record) {
  // Creates an entry with process 0 if there is none. A refusal can only meet an entry that
  // existed before, so it leaves nothing behind.
  Lock& lock = fLocks[{table, record}];
  if (lock.process != 0 && lock.process != process) return false;
  lock.process = process;
  lock.isCurrent = true;
  return true;
}

void Locks::Release(int16_t process, int table, int32_t record) {
  Lock* lock = Find(process, table, record);
  if (!lock) return;
  lock->isCurrent = false;
  DropIfFree(table, record);
}

// Take, Push, Take, Push leaves `pushed` at 2, so ReleasePushed must come twice before the lock
// can go.
void Locks::Push(int16_t process, int table, int32_t record) {
  Lock* lock = Find(process, table, record);
  if (!lock) return;
  lock->isCurrent = false;
  ++lock->pushed;
}

void Locks::Pull(int16_t process, int table, int32_t record) {
  Lock* lock = Find(process, table, record);
  if (lock && lock->pushed > 0) {
    --lock->pushed;
    lock->isCurrent = true;
  }
}

void Locks::ReleasePushed(int16_t process, int table, int32_t record) {
  Lock* lock = Find(process, table, record);
  if (!lock || lock->pushed == 0) return;
  --lock->pushed;
  DropIfFree(table, record);
}

void Locks::Keep(int16_t process, int table, int32_t record) {
  Lock& lock = fLocks[{table, record}];
  lock.process = process;
  lock.isChanged = true;
}

void Locks::EndTransaction(int16_t process) {
  ForProcess(process, [](const Key&, Lock& lock) { lock.isChanged = false; });
}

// Leaves isChanged alone, so changed records of the table stay locked after this.
void Locks::ReleaseOthers(int16_t process, int table, int32_t record) {
  ForProcess(process, [&](const Key& key, Lock& lock) {
    if (key.first != table || key.second == record) return;
    lock.isCurrent = false;
    lock.pushed = 0;
  });
}

void Locks::ReleaseAll(int16_t process) {
  // Resets everything but the process, isChanged included, so ForProcess then drops each of these
  // entries.
  ForProcess(process, [](const Key&, Lock& lock) { lock = {lock.process}; });
}

int16_t Locks::Holder(int table, int32_t record) const {
  const auto found = fLocks.find({table, record});
  return found == fLocks.end() ? int16_t(0) : found->second.process;
}

int Locks::CountHeldBy(int16_t process) const {
  const auto isHis = [process](const auto& entry) { return entry.second.process == process; };
  return int(std::count_if(fLocks.begin(), fLocks.end(), isHis));
}

bool Locks::IsHeldByOther(int16_t process, int table, int32_t record) const {
  const int16_t holder = Holder(table, record);
  return holder != 0 && holder != process;
}

}  // namespace zv::server
