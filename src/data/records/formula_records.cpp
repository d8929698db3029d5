/*
 * Lets a formula read records of a table and of those related to it, while the selections and
 * records open in the related ones are kept for later. The first methods check what the formula
 * needs and may read. The constructor then either prepares columns or sets the reached tables
 * aside, MakeCurrent or LoadRelated brings up the data, and the destructor puts those tables back,
 * so an object must live as long as its formula runs.
 */
#include "data/records/formula_records.h"

#include <algorithm>

#include "data/records/auto_relations.h"
#include "data/records/named_selections.h"
#include "data/records/record_host.h"
#include "data/records/selection_moves.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"

namespace zv {
namespace {

bool LeadsToSelectionOf(int16_t from, int16_t to) {
  const TableDefinition definition = GetTable(from);
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    if (!definition.Field(field).IsSubtable() && IsOneToManyTarget(from, field) &&
        FindAutoOneToManyIn(from, field, GetTable(to)))
      return true;
  }
  return false;
}

TableSet TablesRelatedTo(int16_t table) {
  TableSet related;
  MarkRelatedTables(related, GetTable(table));
  related.Remove(table);
  return related;
}

// As one of settings: only its current record can be meant.
bool HasNoRelations(int16_t table) {
  const TableDefinition definition = GetTable(table);
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const bool isTarget = definition.Field(field).relationFlags & kRelationTarget;
    if (!definition.Field(field).IsSubtable() &&
        (isTarget || definition.Field(field).HasRelation()))
      return false;
  }
  return true;
}

}  // namespace

// Fields don't read the selection that a relation leads to: it has no current record.
int16_t FormulaRecords::TableOutOfReach(int16_t table, const FormulaNeeds& needs, bool isUsersOwn) {
  if (!needs.areAll) return 0;
  const TableSet related = TablesRelatedTo(table);
  for (const TableField& field : needs.fields) {
    const TableState* state = StateOfTable(field.table);
    // With isUsersOwn, a loaded record counts only when its table has no relations; otherwise any
    // loaded one does.
    const bool isMeant = !isUsersOwn || HasNoRelations(field.table);
    const bool isInHand = isMeant && state && state->isLoaded;
    const bool isReached = field.table == table || related.Has(field.table) || isInHand;
    if (!isReached) return field.table;
  }
  return 0;
}

bool FormulaRecords::AreOpen(const FormulaNeeds& needs) {
  return std::ranges::all_of(needs.fields, [](const TableField& field) {
    return MayAccessRecords(field.table, RecordAccess::kLoad);
  });
}

bool FormulaRecords::MayRead(int16_t table, const FormulaNeeds& needs, RecordMessage failure) {
  const auto mayRead = [&](int16_t one) {
    const bool isAllowed = MayAccessRecords(one, RecordAccess::kLoad);
    if (!isAllowed) FailRecord(failure, kAccessRefusedError, one);
    return isAllowed;
  };
  // The table comes first and the check stops at the first refusal, so at most one failure is
  // reported.
  return mayRead(table) && std::ranges::all_of(needs.fields, mayRead, &TableField::table);
}

void FormulaRecords::AddRelated(int16_t table, FollowRelations follow, FormulaNeeds& needs) {
  const TableSet related = TablesRelatedTo(table);
  for (int16_t other = 1; other <= CountTables(); ++other) {
    const bool isReached = (follow.manyToOne && related.Has(other)) ||
                           (follow.oneToMany && LeadsToSelectionOf(table, other));
    // Field 0 stands for no particular field: the constructor looks only at the table when it
    // chooses which relations to follow.
    if (other != table && isReached) needs.fields.push_back({other, 0});
  }
}

bool FormulaRecords::MayReadColumns(int16_t table, const FormulaNeeds& needs) {
  return needs.areAll && !needs.assigns && SelectionColumns::CanRead(table, needs.fields);
}

FormulaRecords::FormulaRecords(TableState& state, const FormulaNeeds& needs, bool readsColumns)
    : fState(state) {
  if (readsColumns && MayReadColumns(state.table, needs)) {
    // Nothing is set aside then, so fSelections and fLeftAlone stay empty and the destructor body
    // has nothing to undo.
    fColumns.emplace(state, needs.fields);
    return;
  }
  const TableSet related = TablesRelatedTo(state.table);
  for (const TableField& field : needs.fields) {
    if (field.table == state.table) continue;
    // Many-to-one wins where both kinds lead to the table. One-to-many is followed only when the
    // needs are incomplete; different tables can set both flags.
    if (related.Has(field.table))
      fFollow.manyToOne = true;
    else if (!needs.areAll && LeadsToSelectionOf(state.table, field.table))
      fFollow.oneToMany = true;
  }
  // Open lists and records keep those of their table from changing. What is aside can't.
  TableSet& leftAlone = gRecordHost.Current().tablesLeftAlone;
  fLeftAlone = leftAlone;
  std::vector<int16_t> reached;
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (table != state.table && IsReached(table, related)) reached.push_back(table);
  for (const int16_t table : reached) leftAlone.Remove(table);
  if (fFollow.manyToOne) fRelatedAside.emplace(state.table);
  for (const int16_t table : reached) SetAside(table);
}

// Relations go on from the records that others have led to.
bool FormulaRecords::IsReached(int16_t table, const TableSet& related) const {
  if (fFollow.manyToOne && related.Has(table)) return true;
  // One step of one-to-many, from the table itself or from one that many-to-one reaches: with both
  // flags set, if table 1 leads to a record in 2, and 2 to a selection in 5, then 5 is reached.
  for (int16_t from = 1; fFollow.oneToMany && from <= CountTables(); ++from) {
    const bool isOnTheWay = from == fState.table || (fFollow.manyToOne && related.Has(from));
    if (isOnTheWay && LeadsToSelectionOf(from, table)) return true;
  }
  return false;
}

// The record that the formula left must go before the pushed one returns; unloading after the pop
// would drop the one just brought back. Each table is listed once, so their order doesn't matter.
// fRelatedAside outlives this body, as members are destroyed after it.
FormulaRecords::~FormulaRecords() {
  for (const Selection& one : fSelections) {
    RestoreTemporarySelection(one.temporary, one.table);
    UnloadCurrentRecord(one.table);
    if (one.hasPushed) PopCurrentRecord(one.table);
    if (one.isLocked) SetReadOnly(*StateOfTable(one.table), false);
  }
  if (fLeftAlone) gRecordHost.Current().tablesLeftAlone = *fLeftAlone;
}

// Nobody else waits for what is only looked at.
void FormulaRecords::SetAside(int16_t table) {
  TableState& state = *StateOfTable(table);
  // False when nothing was loaded or the push failed; the destructor then pops nothing.
  const bool hasPushed = state.isLoaded && PushCurrentRecord(table);
  // The last value remembers that read-only is switched on here, so a table that was read-only
  // before stays so afterwards.
  fSelections.push_back({table, SaveSelectionAsTemporary(table), hasPushed, !state.isReadOnly});
  if (!state.isReadOnly) SetReadOnly(state, true);
}

bool FormulaRecords::LoadRelated() {
  // Cleared first, so that the answer tells only of this load. With no record loaded or no
  // relations to follow, it is true.
  DatabaseErrorValue() = 0;
  if (fState.isLoaded && (fFollow.manyToOne || fFollow.oneToMany))
    LoadRecord(kKeepRecord, fState.table, fFollow);
  return DatabaseErrorValue() == 0;
}

bool FormulaRecords::MakeCurrent(std::span<const int32_t> records, int32_t position) {
  // position must lie within records. With columns, the load below is skipped altogether.
  if (fColumns) return fColumns->MakeCurrent(position, records[position]);
  const LoadsWithoutLock looks(fState);
  DatabaseErrorValue() = 0;
  LoadRecord(records[position], fState.table, fFollow);
  if (IsStandIn(fState)) UnloadCurrentRecord(fState.table);  // it is gone, or wasn't read
  // The span starts at this record: at position 3 of 10 it holds the last 7. Nothing is asked
  // ahead while relations are followed.
  if (!fFollow.manyToOne && !fFollow.oneToMany) fAhead.Ask(records.subspan(position), fState.table);
  return DatabaseErrorValue() == 0;
}

}  // namespace zv
