#include "data/records/kept_records.h"

#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/drawn_records.h"
#include "data/records/form_settings.h"
#include "data/records/record_buffer.h"
#include "data/records/record_host.h"
#include "data/structure/tables.h"

namespace zv {
namespace {

bool IsCopyOf(const SetAsideTable& one, const TableState& state) {
  return one.table == state.table && one.record.buffer && state.buffer &&
         one.record.buffer->serial == state.buffer->serial;
}

}  // namespace

std::optional<CurrentRecord> CopyCurrentRecord(const TableState& state) {
  if (!state.isLoaded || !state.buffer) return {};
  // Its values may still be unread.
  const TableDefinition definition = GetTable(state.table);
  if (!LoadStubRecordBuffer(definition, *state.buffer)) return {};
  std::unique_ptr<RecordBuffer> copy = CopyRecordBuffer(definition, *state.buffer);
  if (!copy) return {};
  return CurrentRecord{.record = state.record,
                       .buffer = std::move(copy),
                       .isLoaded = true,
                       .isModified = state.isModified,
                       .withoutLock = state.withoutLock,
                       .lockedByOther = state.lockedByOther};
}

KeptRecords::KeptRecords() : fRecords(gRecordHost.Current()) {
  SetAsideRecords aside{.tables = {}, .leftChanged = std::exchange(fRecords.leftChanged, {})};
  for (const auto& state : fRecords.tables) {
    std::optional<CurrentRecord> copy = CopyCurrentRecord(*state);
    if (!copy) continue;
    copy->buffer->serial = state->buffer->serial;  // as long as they are the same record
    aside.tables.push_back({.table = state->table, .record = std::move(*copy)});
  }
  fRecords.setAside.push_back(std::move(aside));
}

KeptRecords::~KeptRecords() {
  if (fRecords.setAside.empty()) return;  // the process is ending
  std::vector<SetAsideTable>& tables = fRecords.setAside.back().tables;
  std::erase_if(tables, [this](const SetAsideTable& one) {
    return IsCopyOf(one, *StateOfTable(fRecords, one.table));
  });
  std::vector<int16_t> changed;
  for (SetAsideTable& one : tables) {
    const TableState& state = *StateOfTable(fRecords, one.table);
    one.selection = state;  // which the server has now
    one.record.buffer->serial = NextRecordBufferSerial();
    one.subtableChanges = GetSubtableChangeCounts(*state.forms);
    one.record.changeCount = state.changeCount + 2;  // unloading what is there counts, too
    changed.push_back(one.table);
  }
  BringBackTables(fRecords);
  for (const int16_t table : changed) {
    const TableState& state = *StateOfTable(fRecords, table);
    ResetSubtableCaches(GetTable(table));
    // The method may have saved the same record.
    if (!state.isModified && state.record >= 0) LoadRecord(state.record, table);
  }
}

void NoteRecordSaved(const TableState& state) {
  for (SetAsideRecords& aside : gRecordHost.Current().setAside) {
    for (SetAsideTable& one : aside.tables) {
      if (!IsCopyOf(one, state)) continue;
      one.record.record = state.record;
      one.record.isModified = false;
    }
  }
}

}  // namespace zv
