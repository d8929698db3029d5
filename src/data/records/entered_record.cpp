#include "data/records/entered_record.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/structure/tables.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

struct Entered {
  int16_t table = 0;
  uint16_t serial = 0;  // of its buffer
  CurrentRecord aside;  // loaded: it isn't the current one
};
PerRequest<std::vector<Entered>>
    gEntered;  // by the forms that run methods, those of the innermost last

Entered* FindAside(int32_t record, int16_t table) {
  const auto found = std::ranges::find_if(*gEntered, [=](const Entered& one) {
    return one.table == table && one.aside.isLoaded && one.aside.record == record;
  });
  return record < 0 || found == gEntered->end() ? nullptr : &*found;
}

Entered* FindCurrent(const TableState& state) {
  if (!state.isLoaded || !state.buffer) return nullptr;
  const auto found = std::ranges::find_if(*gEntered, [&state](const Entered& one) {
    return one.table == state.table && one.serial == state.buffer->serial && !one.aside.isLoaded;
  });
  return found == gEntered->end() ? nullptr : &*found;
}

void MakeCurrent(TableState& state, Entered& entered) {
  const int32_t changeCount = state.changeCount;
  static_cast<CurrentRecord&>(state) = std::exchange(entered.aside, {});
  state.changeCount = changeCount + 1;
  ResetSubtableCaches(GetTable(state.table));
}

}  // namespace

EnteredRecords::EnteredRecords(const TableSet& tables) : fFirst(gEntered->size()) {
  for (int16_t table = 1; table <= CountTables(); ++table) {
    const TableState* state = tables.Has(table) ? StateOfTable(table) : nullptr;
    if (state && state->isLoaded && state->buffer)
      gEntered->push_back({.table = table, .serial = state->buffer->serial, .aside = {}});
  }
  fEnd = gEntered->size();
}

EnteredRecords::~EnteredRecords() {
  BringBack();
  if (fFirst < gEntered->size()) gEntered->resize(fFirst);
}

bool EnteredRecords::WasLeft(int16_t table) const {
  for (size_t i = fFirst; i < fEnd && i < gEntered->size(); ++i)
    if ((*gEntered)[i].table == table) return (*gEntered)[i].aside.isLoaded;
  return false;
}

void EnteredRecords::BringBack() {
  for (size_t i = fFirst; i < fEnd && i < gEntered->size(); ++i) {
    Entered& entered = (*gEntered)[i];
    TableState* state = entered.aside.isLoaded ? StateOfTable(entered.table) : nullptr;
    if (!state) continue;
    UnloadCurrentRecord(entered.table);
    MakeCurrent(*state, entered);
  }
}

bool SetEnteredRecordAside(TableState& state) {
  Entered* entered = FindCurrent(state);
  const bool isChanged =
      state.isModified || (state.buffer && IsRecordBufferModified(*state.buffer));
  if (!entered || !isChanged || state.withoutLock) return false;
  const int32_t changeCount = state.changeCount;
  entered->aside = std::exchange(static_cast<CurrentRecord&>(state), {});
  state.changeCount = changeCount + 1;
  return true;
}

bool TakeBackEnteredRecord(TableState& state, int32_t record) {
  Entered* entered = FindAside(record, state.table);
  if (entered) MakeCurrent(state, *entered);
  return entered != nullptr;
}

bool IsEnteredRecordAside(int32_t record, int16_t table) {
  return FindAside(record, table) != nullptr;
}

bool IsEnteredRecord(const TableState& state) { return FindCurrent(state) != nullptr; }

void ForgetEnteredRecord(const TableState& state) {
  if (Entered* entered = FindCurrent(state)) *entered = {};
}

void NoteEnteredCopy(const TableState& state, const RecordBuffer& copy) {
  if (Entered* entered = FindCurrent(state)) entered->serial = copy.serial;
}

}  // namespace zv
