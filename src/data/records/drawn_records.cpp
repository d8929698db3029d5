/*
 * Lets lists draw by swapping records through the process's own table states. The constructor sets
 * the table and its related ones aside, Show and ShowPlaceholder then put one row after the other
 * in their place, and the destructor brings everything back. Both work on the last entry of
 * setAside, so objects that are nested must end in reverse order.
 */
#include "data/records/drawn_records.h"

#include <algorithm>
#include <tuple>

#include "data/records/current_record.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "data/records/tables_aside.h"

namespace zv {

DrawnRecords::DrawnRecords(int16_t table)
    : fRecords(gRecordHost.Current()), fMain(*StateOfTable(table)) {
  SetAsideRelated(fRecords, table, SetTableAside(fMain, true));
  const TableSet ofRows = TablesReachedFrom(table, fRecords.tablesLeftAlone);
  std::ignore = ShowThoseOfOpenRecords(fRecords, ofRows);  // nobody changes rows that are drawn
}

DrawnRecords::~DrawnRecords() { BringBackAll(fRecords); }

void DrawnRecords::Show(int32_t position, Related related) {
  const std::vector<SetAsideTable>& aside = fRecords.setAside.back().tables;
  for (const SetAsideTable& one : aside) StateOfTable(fRecords, one.table)->isReadOnly = true;
  const int32_t record = GetSelectedRecordNumber(position, fMain.table).value_or(kNoRecord);
  LoadContext context;
  context.visited = fRecords.tablesLeftAlone;
  context.follow.manyToOne = record >= 0 && related == Related::kYes;
  context.onlyLooks = true;
  LoadRecordWithRelations(record < 0 ? kNoRecord : record, fMain.table, context);
  // Positions count from 0: in a selection of 5, a row without a record gets 5, which is past the
  // last one.
  fMain.position = record < 0 ? fMain.selectionCount : position;
  for (const SetAsideTable& one : aside)
    StateOfTable(fRecords, one.table)->isReadOnly = one.wasReadOnly;
}

void DrawnRecords::ShowPlaceholder(int16_t table, int32_t record, int32_t position, int32_t key) {
  const auto isOfTable = [table](const SetAsideTable& one) { return one.table == table; };
  // A table that wasn't set aside wouldn't be put back at the end, so it isn't touched.
  if (std::ranges::none_of(fRecords.setAside.back().tables, isOfTable)) return;
  TableState& state = *StateOfTable(fRecords, table);
  UnloadCurrentRecord(table);
  // The drawn table keeps its selection and only moves in it. A related one gets a selection of
  // this one record, or an empty one.
  if (&state == &fMain)
    state.position = position;
  else
    static_cast<KnownSelection&>(state) = {.selectionCount = record >= 0, .recordBlocks = {}};
  if (record < 0) return;
  if (&state != &fMain) NoteSelectedRecordNumber(0, table, record);
  state.record = record;
  state.isLoaded = state.withoutLock = true;
  state.buffer = NewRecordStub(record);
  state.buffer->content = RecordBuffer::kPrefetched;
  state.buffer->prefetchRow = key;
  ++state.changeCount;
}

}  // namespace zv
