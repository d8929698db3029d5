/*
 * Holds the record state of a process, one entry per table, and finds entries by table number.
 * InitTableStates has to run before a lookup finds anything; for other numbers the lookup gives
 * null, which callers must check.
 */
#include "data/records/table_state.h"

#include <utility>

#include "data/records/form_settings.h"
#include "data/records/record_host.h"
#include "data/records/user_set.h"
#include "data/structure/tables.h"

namespace zv {

TableState::TableState(int16_t number)
    : table(number),
      userSet(MakeCounted<VUserSet>(number)),
      forms(std::make_unique<TableFormSettings>(GetTable(number))) {}
TableState::~TableState() = default;

CurrentRecord TableState::ReplaceRecord(CurrentRecord next) {
  // The count goes on from this state's own, whatever `next` brings along: after 7 comes 8, also
  // when no record follows.
  next.changeCount = changeCount + 1;
  return std::exchange(static_cast<CurrentRecord&>(*this), std::move(next));
}

RecordState::RecordState() = default;
RecordState::~RecordState() = default;

TableState* StateOfTable(RecordState& records, int16_t table) {
  const bool exists = table > 0 && table <= std::ssize(records.tables);
  return exists ? records.tables[table - 1].get() : nullptr;
}

TableState* StateOfTable(int16_t table) { return StateOfTable(gRecordHost.Current(), table); }

// Another process may call this while a loop over the tables waits for the server.
void InitTableStates(RecordState& records) {
  // With the room reserved, appending moves no entries under a loop that is waiting.
  records.tables.reserve(kMaxTables);
  while (std::ssize(records.tables) < CountTables()) {
    const auto table = static_cast<int16_t>(records.tables.size() + 1);
    records.tables.push_back(std::make_unique<TableState>(table));
  }
}

}  // namespace zv
