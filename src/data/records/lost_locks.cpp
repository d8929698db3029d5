#include "data/records/lost_locks.h"

#include <map>
#include <memory>
#include <string_view>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_request.h"
#include "data/records/record_stream.h"
#include "data/records/related_records.h"
#include "data/structure/tables.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// By the serials of their buffers: what the server had then. Null: nobody has looked.
PerRequest<std::map<uint16_t, std::unique_ptr<RecordBuffer>>> gLost;

std::string_view BytesOfSlot(TableDefinition definition, RecordBuffer& buffer, int16_t field) {
  const Handle value = SlotOfField(definition, buffer, field).value.get();
  return value ? std::string_view(*value, static_cast<size_t>(GetHandleSize(value)))
               : std::string_view();
}

// As far as can be told: of texts and pictures that were changed here nobody knows what was read.
bool IsAsItWasRead(TableDefinition definition, RecordBuffer& kept, RecordBuffer& now) {
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const uint8_t type = definition.Field(field).type;
    if (type == kSubtableField) continue;
    if (IsHandleField(type)) {
      if (!kept.changed[field] &&
          BytesOfSlot(definition, kept, field) != BytesOfSlot(definition, now, field))
        return false;
      continue;
    }
    TypedValue old, current;
    GetOldFieldValue(definition, &kept, field, old);
    GetRecordFieldValue(definition, &now, field, current);
    const bool isSame = old.type == kZvAlpha && current.type == kZvAlpha
                            ? PView(old.alpha) == PView(current.alpha)
                            : HaveSameValue(old, current);
    if (!isSame) return false;
  }
  return true;
}

// `isAsBefore` compares the record here with that of the server.
void LockUnlessChanged(TableState& state, const auto& isAsBefore) {
  const TableDefinition definition = GetTable(state.table);
  const FetchedRecord now = FetchRecord(req_accesfiche, state.record, state.table, definition);
  const bool isOurs = now.buffer && !now.withoutLock;
  const bool isTaken = isOurs && isAsBefore(definition, *state.buffer, *now.buffer);
  if (isOurs && !isTaken) ReleaseRecordOnServer(state.record, state.table);
  if (!now.buffer && now.error != kRecordLockedError)
    FailRecord(kRecordNotRead, now.error, state.table, state.record);
  state.withoutLock = !isTaken;
  state.lockedByOther = !isTaken && !state.isReadOnly;
}

}  // namespace

void NoteLostLock(const CurrentRecord& waiting) {
  if (waiting.buffer) gLost->try_emplace(waiting.buffer->serial);
}

void NoteLostLocks(int16_t table) {
  if (const TableState* state = StateOfTable(table))
    for (const CurrentRecord& pushed : state->pushed) NoteLostLock(pushed);
  for (const LeftRecord& left : gRecordHost.Current().leftChanged)
    if (left.table == table) NoteLostLock(left.record);
}

void LockAgain(TableState& state) {
  if (!state.buffer) return;
  const auto lost = gLost->extract(state.buffer->serial);
  if (lost.empty() || state.withoutLock || state.record < 0) return;
  RecordBuffer* stored = lost.mapped().get();
  LockUnlessChanged(state, [stored](TableDefinition definition, RecordBuffer& kept,
                                    RecordBuffer& now) {
    return stored ? HaveSameValues(definition, *stored, now) : IsAsItWasRead(definition, kept, now);
  });
}

void LendCurrentRecord(TableState& state) {
  if (!state.isModified || state.withoutLock || state.record < 0)
    return ReleaseCurrentLock(state.table);
  if (IsEnteredRecord(state)) return;  // a form works on it
  std::unique_ptr<RecordBuffer> stored = LoadRecordCopy(state.record, state.table);
  if (!stored) return;
  gLost->insert_or_assign(state.buffer->serial, std::move(stored));
  ReleaseRecordOnServer(state.record, state.table);
  state.isReleased = true;
}

void TakeReleasedLock(TableState& state) {
  LockUnlessChanged(state, [](TableDefinition definition, RecordBuffer& shown, RecordBuffer& now) {
    return shown.content != RecordBuffer::kLoaded || HaveSameValues(definition, shown, now);
  });
  state.isReleased = !state.withoutLock;
}

}  // namespace zv
