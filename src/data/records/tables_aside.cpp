/*
 * Moves what a process holds of tables from the live states onto the stack records.setAside and
 * back, so that other records can take their place meanwhile. SetAsideRelated pushes one entry,
 * the main table first and then those that relations reach. BringBackTables pops the last entry,
 * so the innermost user has to bring back first. BringBackAll does the same and, once the stack is
 * empty, catches up with the selections that NoteSelectionAside has noted.
 */
#include "data/records/tables_aside.h"

#include <algorithm>
#include <utility>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/row_records.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

PerRequest<TableSet> gSelectedAside;

// Methods search, and other records have related ones: then the server has other selections than
// those that came back.
void FollowServer(RecordState& records) {
  // While outer entries remain, a noted table may still be set aside in one of them, so the notes
  // wait for the last.
  if (!records.setAside.empty()) return;
  const TableSet tables = std::exchange(*gSelectedAside, {});
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (TableState* state = tables.Has(table) ? StateOfTable(records, table) : nullptr)
      SelectLedRecord(*state);
}

}  // namespace

void MarkRelatedTables(TableSet& tables, TableDefinition definition) {
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    const FieldRecord& field = definition.Field(i);
    const int16_t related = field.related.table;
    if (field.IsSubtable() || !field.HasRelation() || field.relatedDepth != 0) continue;
    if (related > kMaxTables || tables.Has(related) || !IsFieldFlagged(definition, i)) continue;
    // Added before going deeper, which ends circles: from table 1 by way of 2 back to 1,
    // TablesReachedFrom has 1 in the set already, and the recursion stops.
    tables.Add(related);
    MarkRelatedTables(tables, GetTable(related));
  }
}

TableSet TablesReachedFrom(int16_t table, TableSet ends) {
  ends.Add(table);
  MarkRelatedTables(ends, GetTable(table));
  return ends;
}

SetAsideTable SetTableAside(TableState& state, bool isMain) {
  SetAsideTable aside{.table = state.table,
                      .subtableChanges = GetSubtableChangeCounts(*state.forms),
                      .wasReadOnly = state.isReadOnly};
  // The live state starts again from the defaults, changeCount included; the old count comes back
  // with the record.
  aside.record = std::exchange(static_cast<CurrentRecord&>(state), CurrentRecord());
  // The main table's selection stays live, and only the position is noted. BringBackTable must get
  // the same `isMain`, or it would overwrite the live selection with an empty one.
  if (isMain)
    aside.selection.position = state.position;
  else
    aside.selection = std::exchange(static_cast<KnownSelection&>(state), KnownSelection());
  return aside;
}

void BringBackTable(TableState& state, SetAsideTable& aside, bool isMain) {
  static_cast<CurrentRecord&>(state) = std::move(aside.record);
  SetSubtableChangeCounts(*state.forms, aside.subtableChanges);
  if (isMain)
    state.position = aside.selection.position;
  else
    static_cast<KnownSelection&>(state) = std::move(aside.selection);
}

void SetAsideRelated(RecordState& records, int16_t table, SetAsideTable main) {
  const TableSet tables = TablesReachedFrom(table, {});
  SetAsideRecords aside{.tables = {}, .leftChanged = std::exchange(records.leftChanged, {})};
  // It must be in front: BringBackTables knows the main table by that place alone.
  aside.tables.push_back(std::move(main));
  for (const auto& state : records.tables) {
    // Relations leave the record alone that is being entered, and rows show it as it is.
    const bool isReached = state->table != table && tables.Has(state->table);
    if (isReached && !records.tablesLeftAlone.Has(state->table))
      aside.tables.push_back(SetTableAside(*state, false));
  }
  records.setAside.push_back(std::move(aside));
}

// `own` keeps its buffer and its lock, and the state gets a second buffer. If the stub can't be
// loaded, the state stays as it was; if copying fails, it is left without a record.
bool ShowCopy(TableState& state, CurrentRecord& own) {
  const TableDefinition definition = GetTable(state.table);
  if (!own.buffer || !LoadStubRecordBuffer(definition, *own.buffer)) return false;
  state.buffer = CopyRecordBuffer(definition, *own.buffer);
  // Marked as without lock, so that unloading the copy releases nothing that `own` still needs.
  state.isLoaded = state.withoutLock = state.buffer != nullptr;
  state.record = state.isLoaded ? own.record : kNoRecord;
  state.lockedByOther = own.lockedByOther;
  state.ledFrom = own.ledFrom;
  ++state.changeCount;
  return state.isLoaded;
}

std::vector<uint32_t> ShowThoseOfOpenRecords(RecordState& records, const TableSet& ofRows) {
  std::vector<uint32_t> copies;
  // Reads the innermost entry, so something must have been set aside before. Tables in `ofRows`
  // are passed over, since the rows load their own records of these.
  for (SetAsideTable& one : records.setAside.back().tables) {
    TableState* state = ofRows.Has(one.table) ? nullptr : StateOfTable(records, one.table);
    if (state && ShowCopy(*state, one.record)) copies.push_back(state->buffer->serial);
  }
  return copies;
}

void SelectLedRecord(TableState& state) {
  const bool isLed = state.selectionCount == 1 && state.record >= 0 && state.ledFrom != 0;
  if (!isLed) return RefreshTableCounts(state.table);
  // Read before and put back after, so that the mark outlasts whatever SelectOneRecord does to it.
  const bool isForRecord = SelectedForRecords().Has(state.table);
  SelectOneRecord(state.table, state.record);
  if (isForRecord) SelectedForRecords().Add(state.table);
  state.position = 0;
}

void NoteSelectionAside(int16_t table) {
  if (!gRecordHost.Current().setAside.empty()) gSelectedAside->Add(table);
}

bool IsSetAside(int32_t record, int16_t table) {
  const auto holds = [&](const auto& one) {
    // Records without lock don't count, which leaves out the copies made by ShowCopy.
    return one.table == table && one.record.record == record && !one.record.withoutLock;
  };
  return IsEnteredRecordAside(record, table) ||
         std::ranges::any_of(gRecordHost.Current().setAside, [&](const SetAsideRecords& aside) {
           return std::ranges::any_of(aside.tables, holds) ||
                  std::ranges::any_of(aside.leftChanged, holds);
         });
}

bool AreRecordsAsideModified() {
  const std::vector<SetAsideRecords>& aside = gRecordHost.Current().setAside;
  // Records left behind count by being in the list; those of tables count by their flag. Outer
  // entries aren't looked at.
  return !aside.empty() && (!aside.back().leftChanged.empty() ||
                            std::ranges::any_of(aside.back().tables, [](const SetAsideTable& one) {
                              return one.record.isModified;
                            }));
}

void BringBackTables(RecordState& records) {
  if (records.setAside.empty()) return;  // the process has ended meanwhile
  // While those that come back still count as in use.
  for (const SetAsideTable& one : records.setAside.back().tables) UnloadCurrentRecord(one.table);
  DropChangedRecords();
  SetAsideRecords aside = std::move(records.setAside.back());
  records.setAside.pop_back();
  // Gets the depth after the pop: with two entries before, it is 1.
  ForgetFormsAround(records.setAside.size());
  // Without tables there is nobody to take the records back, and they go away with `aside`.
  if (!records.tables.empty()) records.leftChanged = std::move(aside.leftChanged);
  for (SetAsideTable& one : aside.tables) {
    if (TableState* state = StateOfTable(records, one.table))
      BringBackTable(*state, one, &one == &aside.tables.front());
  }
}

void BringBackAll(RecordState& records) {
  BringBackTables(records);
  FollowServer(records);
}

bool IsSelectedAside(int16_t table) { return gSelectedAside->Has(table); }

}  // namespace zv
