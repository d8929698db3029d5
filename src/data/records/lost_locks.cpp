/*
 * Gives records back to the server and locks them again later, without overwriting what others
 * have stored meanwhile. Two maps hold copies of stored values by buffer serial: gLost for records
 * whose lock is gone, gHeld for those that somebody else had. To lock again, the record is
 * fetched, compared with such a copy, and kept locked only if both agree. So the copy has to be
 * noted before anybody can change the record, and its entry has to follow the buffer when that
 * gets a new serial or is unloaded.
 */
#include "data/records/lost_locks.h"

#include <map>
#include <memory>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/kept_records.h"
#include "data/records/record_errors.h"
#include "data/records/record_request.h"
#include "data/records/record_save.h"
#include "data/records/record_stream.h"
#include "data/records/row_records.h"
#include "data/structure/tables.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// By the serials of their buffers: what the server had then. Null: nobody knows.
PerRequest<std::map<uint32_t, std::unique_ptr<RecordBuffer>>> gLost;
// The same for those that others had.
PerRequest<std::map<uint32_t, std::unique_ptr<RecordBuffer>>> gHeld;

// `isAsBefore` looks at what the server has by now.
void LockUnlessChanged(TableState& state, const auto& isAsBefore) {
  const TableDefinition definition = GetTable(state.table);
  // Fetching asks for the lock as well. If it comes with changed values, it has to be released
  // again, or others would stay shut out of a record that can only be read here.
  const FetchedRecord now = FetchRecord(req_accesfiche, state.record, state.table, definition);
  const bool isOurs = now.buffer && !now.withoutLock;
  const bool isTaken = isOurs && isAsBefore(definition, *now.buffer);
  if (isOurs && !isTaken) ReleaseRecordOnServer(state.record, state.table);
  if (!now.buffer && now.error != kRecordLockedError)
    FailRecord(kRecordNotRead, now.error, state.table, state.record);
  state.withoutLock = !isTaken;
  state.lockedByOther = !isTaken && !state.isReadOnly;
}

// Methods may change a record that others have. It can be saved when they are done, unless they
// have changed it since it was noted.
void NoteHeldRecord(const TableState& state) {
  if (!state.withoutLock || state.isReadOnly || !state.buffer) return;
  gHeld->insert_or_assign(state.buffer->serial,
                          CopyRecordBuffer(GetTable(state.table), *state.buffer));
}

// NoteHeldRecord has kept the values from before the methods changed them, and the server's record
// must still equal these. Without such a note nothing is asked.
void LockHeldRecord(TableState& state) {
  if (!state.withoutLock || state.record < 0 || !state.buffer) return;
  const auto held = gHeld->find(state.buffer->serial);
  if (held == gHeld->end() || !held->second) return;
  LockUnlessChanged(state, [&held](TableDefinition definition, RecordBuffer& now) {
    return HaveSameValues(definition, *held->second, now);
  });
}

}  // namespace

void NoteLostLock(int16_t table, const CurrentRecord& waiting) {
  // Notes what is stored, not the waiting buffer, which may hold unsaved changes. If that can't be
  // loaded, null is noted, and LockAgain then refuses the lock. A second call leaves the first
  // note as it is.
  if (!waiting.buffer || waiting.withoutLock || waiting.record < 0 || IsLockLost(waiting)) return;
  std::unique_ptr<RecordBuffer> stored = LoadRecordCopy(waiting.record, table);
  gLost->emplace(waiting.buffer->serial, std::move(stored));
}

void NoteLostLocks(int16_t table) {
  const TableState* state = StateOfTable(table);
  ForEachWaitingRecord([=](int16_t owner, const CurrentRecord& waiting) {
    const bool isCurrent = waiting.record == state->record && !state->withoutLock;
    if (owner == table && !isCurrent) NoteLostLock(table, waiting);
  });
}

void LockAgain(TableState& state) {
  if (!state.buffer || state.isReadOnly) return;  // it may be shown only, and come back later
  // Taking the entry out ends the lost state. It is put back below only for a changed record that
  // couldn't be locked.
  auto lost = gLost->extract(state.buffer->serial);
  if (lost.empty() || state.withoutLock || state.record < 0) return;
  RecordBuffer* stored = lost.mapped().get();
  LockUnlessChanged(state, [stored](TableDefinition definition, RecordBuffer& now) {
    return stored && HaveSameValues(definition, *stored, now);
  });
  if (!state.withoutLock || !state.isModified) return;
  // A cleared withoutLock together with an entry in gLost means lost: the record passes for one
  // that can be saved, and the next LockAgain compares with the same copy once more.
  state.withoutLock = false;
  gLost->insert(std::move(lost));
}

void LookAgain(TableState& state) {
  const bool isShown = state.withoutLock && !state.isReleased && !state.isModified;
  if (!isShown || state.isReadOnly || state.record < 0 || !state.buffer) return;
  FetchedRecord now = FetchRecord(req_accesfiche, state.record, state.table, GetTable(state.table));
  if (!now.buffer) return;
  TakeStoredValues(state.table, std::move(*now.buffer), state);
  state.withoutLock = state.lockedByOther = now.withoutLock;
}

void LookAgainAtHeldRecords(int16_t table) {
  for (TableState* related : ListRelatedRecords(table)) {
    if (!related->lockedByOther || IsCopyOfRow(*related)) continue;
    LockAgain(*related);
    if (related->isModified) {
      LockHeldRecord(*related);
    } else {
      // LookAgain comes first, so that NoteHeldRecord copies the values that the server has just
      // sent. If the lock came with them, there is nothing left to note.
      LookAgain(*related);
      NoteHeldRecord(*related);
    }
  }
}

bool IsLockLost(const CurrentRecord& current) {
  return current.buffer && gLost->contains(current.buffer->serial);
}

void GiveNewSerial(RecordBuffer& waiting) {
  auto lost = gLost->extract(waiting.serial);
  waiting.serial = NextRecordBufferSerial();
  if (lost.empty()) return;
  lost.key() = waiting.serial;
  gLost->insert(std::move(lost));
}

void ForgetLostLock(const CurrentRecord& unloaded) {
  if (unloaded.buffer) gHeld->erase(unloaded.buffer->serial);
  if (!IsLockLost(unloaded)) return;
  const uint32_t serial = unloaded.buffer->serial;
  bool hasCopy = false;
  // Several waiting records may carry the same serial, and the entry has to last until none of
  // them is left.
  ForEachWaitingRecord([&](int16_t, const CurrentRecord& waiting) {
    hasCopy |= waiting.buffer && waiting.buffer->serial == serial;
  });
  if (!hasCopy) gLost->erase(serial);
}

void LendCurrentRecord(TableState& state) {
  if (!state.isModified || state.withoutLock || state.record < 0)
    return ReleaseCurrentLock(state.table);
  if (IsEnteredRecord(state) || IsLockLost(state)) return;  // a form works on it; others have it
  std::unique_ptr<RecordBuffer> stored = LoadRecordCopy(state.record, state.table);
  // Without a copy to compare with, the lock is kept, since nobody could tell later whether others
  // had changed the record.
  if (!stored) return;
  gLost->insert_or_assign(state.buffer->serial, std::move(stored));
  ReleaseRecordOnServer(state.record, state.table);
  state.isReleased = true;
}

void TakeReleasedLock(TableState& state) {
  LockUnlessChanged(state, [&state](TableDefinition definition, RecordBuffer& now) {
    RecordBuffer& shown = *state.buffer;
    return shown.content != RecordBuffer::kLoaded || HaveSameValues(definition, shown, now);
  });
  state.isReleased = !state.withoutLock;
  const bool isShown = state.withoutLock && state.buffer->content == RecordBuffer::kLoaded;
  if (!isShown || state.ledFrom == 0 || state.isModified) return;
  // A related record is stored with that of the form, which may be when the others are done.
  gLost->insert_or_assign(state.buffer->serial,
                          CopyRecordBuffer(GetTable(state.table), *state.buffer));
  state.withoutLock = false;
}

}  // namespace zv
