// The current record of each table, which field references, forms and saving work on. Each process
// has its own.
#pragma once

#include <cstdint>

#include "data/records/record_buffer.h"
#include "data/records/table_state.h"

namespace zv {

constexpr int16_t kRecordLockedError = -10011;  // or the record is gone
constexpr int16_t kAccessRefusedError = -9991;

// Work on records went wrong and has been reported; callers stop. Cleared by the next load or save.
bool& RecordAbortFlag();

struct FollowRelations {
  bool manyToOne = false;  // load the record that each field names
  bool oneToMany = false;  // select the records that name this one
};
constexpr FollowRelations kAllRelations{.manyToOne = true, .oneToMany = true};

// Unloads the table's record and makes another one current: of the server, kNoRecord, or kNewRecord
// for an empty one. With kKeepRecord it stays. Then automatic relations are followed. A record that
// another process holds comes without lock. See RecordAbortFlag.
constexpr int32_t kKeepRecord = -2;
void LoadRecord(int32_t record, int16_t table, FollowRelations follow = {});
// Whether the current record is an empty one in the place of one that couldn't be read together
// with its relations, as when it was deleted.
bool IsStandIn(const CurrentRecord& current);
// Follows only the relations that start in this definition and buffer, or at one of its fields; the
// table's current record stays. For fields that the user has entered. False: nobody could look for
// a record that a field names, which has been reported.
constexpr int16_t kAllFields = -1;
bool LoadRelatedRecords(int16_t table, FollowRelations follow, TableDefinition definition,
                        RecordBuffer* buffer, int16_t field = kAllFields);

// While it lives, records of the table are only looked at: others may work on them.
class LoadsWithoutLock {
 public:
  explicit LoadsWithoutLock(TableState& state, bool applies = true)
      : fState(state), fBefore(state.isReadOnly) {
    fState.isReadOnly |= applies;
  }
  ~LoadsWithoutLock() { fState.isReadOnly = fBefore; }
  LoadsWithoutLock(const LoadsWithoutLock&) = delete;
  LoadsWithoutLock& operator=(const LoadsWithoutLock&) = delete;

 private:
  TableState& fState;
  const bool fBefore;
};

// Related records that were changed before the form went to others: they are not saved.
void DropChangedRecords();

// Others may work on the current record, which stays to be looked at; nothing when it was changed.
void ReleaseCurrentLock(int16_t table);
// The same for those to which relations have led from there; not for those that had their locks
// before.
void ReleaseRelatedLocks(int16_t table);
// Whoever changes the current record says so before. One that was released is locked again until it
// is saved. When others have it by then, or have changed it, it counts as held by them.
void BeginRecordChange(TableState& state);
void BeginRecordChange(TableDefinition definition);  // a record changes with its subrecords
// Changes of it can be saved, as far as is known here.
bool IsOurs(const CurrentRecord& current);

enum class RecordLock { kRelease, kKeep };
void UnloadCurrentRecord(int16_t table, RecordLock lock = RecordLock::kRelease);
// A record beside the current one, without its lock. Null, and LastError, when it can't be read.
std::unique_ptr<RecordBuffer> LoadRecordCopy(int32_t record, int16_t table);

// Puts another record in the place of the current one. `reduce`: the selection becomes that record,
// or empty.
void GotoRecordNumber(int32_t record, int16_t table, bool reduce = false);

// And loads the first one.
void SelectAllRecords(int16_t table);

// Leaves the table without a current record. `isCurrent`: it is the one that this process has
// locked. False: refused or failed, which has been reported.
[[nodiscard]] bool DeleteRecordOnServer(int16_t table, int32_t record, bool isCurrent = false);

// The current record, with its changes and its lock, while others take its place. False: there is
// none, or no memory for it.
[[nodiscard]] bool PushCurrentRecord(int16_t table);
void PopCurrentRecord(int16_t table);
void DropPushedRecord(TableState& state);  // in place of that
// Drops what was pushed, in all tables, and releases its locks.
void DisposeAllRecordBuffers();

// For a new record that isn't made after all: the next one may have the number that was reserved.
void GiveNumberBack(int16_t table);

// At the end of a process: its transaction is cancelled, its records are unlocked, and it has no
// tables any more.
void ReleaseTableStates();

// The server unlocks the record.
void ReleaseRecordOnServer(int32_t record, int16_t table);

// Tells the server after a change of the process's tablesLeftAlone.
void SendPeutLoadRec();

}  // namespace zv
