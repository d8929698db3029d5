#include "plugins/services/services.h"

#include <algorithm>
#include <cstring>
#include <tuple>
#include <vector>

#include "data/records/client_sort.h"
#include "data/records/current_record.h"
#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/query_run.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/structure/tables.h"
#include "forms/runtime/userenv/query_editor.h"
#include "lang/interp/process/character_maps.h"
#include "net/link/process_status.h"
#include "net/protocol/result_codes.h"
#include "plugins/services/table_service.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// --- Moving ---

FollowRelations RelationsOfCall(const Call& call) {
  return {.manyToOne = call.flag1 != 0, .oneToMany = call.flag2 != 0};
}

void FollowFromCurrent(const TableState& state, FollowRelations follow) {
  if (state.isLoaded && (follow.manyToOne || follow.oneToMany))
    LoadRecord(kKeepRecord, state.table, follow);
}

void Move(Call& call, TableState& state, int32_t position) {
  MoveToPosition(state, position);
  FollowFromCurrent(state, RelationsOfCall(call));
}

void GoToFirst(Call& call, TableState& state) { Move(call, state, 0); }
void GoToNext(Call& call, TableState& state) {
  Move(call, state, state.position + (state.position < state.selectionCount));
}
void GoToPrevious(Call& call, TableState& state) {
  MoveToPrevious(state);
  FollowFromCurrent(state, RelationsOfCall(call));
}

void GoToPosition(Call& call, TableState& state) {
  const auto position = static_cast<int32_t>(call.longArg0);
  if (position < 0 || position >= state.selectionCount) {
    call.error = kZvNoSuchRecord;
  } else {
    Move(call, state, position);
  }
}

void GoToRecord(Call& call, TableState& state) {
  const auto record = static_cast<int32_t>(call.longArg0);
  state.position = 0;
  if (IsRecordNumber(record, state)) {
    GotoRecordNumber(record, state.table, true);
  } else {
    call.error = kZvNoSuchRecord;
  }
}

// --- The current record ---

// What others hold isn't stored. Notifiers compare the count of changes: what was stored may concern
// their selection.
void Store(Call& call, TableState& state) {
  const bool isHeld = state.isLoaded && !IsOurs(state);
  if (!SaveRecordAndSelect(state.table)) RecordAbortFlag() = true;
  if (isHeld) call.error = ServerResult::kRecordInUse;
  ++state.changeCount;
}

void AddRecordToSet(Call& call, TableState& state) {
  if (state.record >= 0) call.error = AddToNamedSet(PView(call.text), state.table, true);
}

// --- Selections ---

void DeleteRecords(Call&, TableState& state) {
  DeleteSelection(state);
  if (state.selectionCount > 0) SetSelectionSize(state.table, 0);
}

// Whoever builds the block says how many criteria it has.
std::span<const ZvCriterion> CriteriaOfCall(const Call& call) {
  const auto& block = reinterpret_cast<const ZvCriteriaBlock&>(call);
  return {block.criteria, static_cast<size_t>(std::max<int16_t>(block.count, 0))};
}

void Sort(Call& call, TableState& state) {
  if (reinterpret_cast<const ZvCriteriaBlock&>(call).count < 0) return;
  constexpr uint8_t kDescending = 5;
  ClearSortCriteria(state.table);
  for (const ZvCriterion& criterion : CriteriaOfCall(call))
    AddSortCriterion(state.table, {.ascending = criterion.op != kDescending,
                                   .field = criterion.field,
                                   .fieldTable = criterion.table});
  std::ignore = SortSelection(state.table);  // OK tells
  GoToFirst(call, state);
}

template <class Number>
Number NumberAt(const uint8_t* value) {
  Number number;
  std::memcpy(&number, value, sizeof number);
  return number;
}

// A value in the form of its field; undefined for types that no query compares.
TypedValue ValueOfCriterion(const ZvCriterion& criterion, uint8_t fieldType) {
  constexpr size_t kLongestText = sizeof criterion.value - 1;
  const uint8_t* given = criterion.value;
  TypedValue value{};
  value.type = fieldType;
  switch (fieldType) {
    case kAlphaField:
    case kTextField:
      value.type = kZvAlpha;
      PBuffer(value.alpha).Assign(PView(given).substr(0, kLongestText));
      break;
    case kRealField: value.real = NumberAt<double>(given); break;
    case kDateField: value.date = NumberAt<ZvDate>(given); break;
    case kBooleanField: value.boolean = given[0] != 0; break;
    case kIntegerField: value.integer = NumberAt<int16_t>(given); break;
    case kLongintField:
    case kTimeField: value.longint = NumberAt<int32_t>(given); break;
    case kInteger64Field: value.integer64 = NumberAt<int64_t>(given); break;
    default: value.type = kZvUndefined; break;
  }
  return value;
}

void Query(Call& call, TableState& state) {
  std::vector<QueryCriterion> lines;
  for (const ZvCriterion& criterion : CriteriaOfCall(call)) {
    const int16_t table = criterion.table != 0 ? criterion.table : state.table;
    const TableDefinition definition = GetTable(table);
    if (!definition.HasField(criterion.field)) {
      call.error = kZvNoSuchField;
      return;
    }
    QueryCriterion& line = lines.emplace_back(
        CriterionOfField({.field = criterion.field, .table = table}, state.table));
    line.line.comparison = criterion.op;
    line.line.conjunction = criterion.conjunction;
    line.SetValue(ValueOfCriterion(criterion, definition.Field(criterion.field).type));
  }
  if (lines.empty()) {
    if (!RunQueryEditor(state.table, lines)) return;
  } else if (!RunQueryLines(state.table, lines, QueryRange::kWholeTable)) {
    call.error = GetLastRequestError();
  }
  if (gRecordHost.Current().queryDestination.kind == QueryDestination::kCurrentSelection)
    GoToFirst(call, state);
}

// --- Sets and named selections. Their errors are those of the call. ---

void UseSet(Call& call, TableState&) {
  const UsedSet used = UseNamedSet(PView(call.text));
  call.error = used.error;
  GoToPlaceInSet(used);
  if (const TableState* state = StateOfTable(used.table))
    FollowFromCurrent(*state, RelationsOfCall(call));
}

void KeepSelection(Call& call, TableState& state) {
  const PView name(call.text);
  call.error = call.flag1 == 1 ? CopyNamedSelection(name, state.table)
                               : CutNamedSelection(name, state.table);
}

constexpr TableService kServices[] = {
    {kZvCreateRecord,
     [](Call& call, TableState& state) {
       LoadRecord(kNewRecord, state.table, RelationsOfCall(call));
     }},
    {kZvStoreRecord, Store},
    {kZvReloadRecord, [](Call&, TableState& state) { ReloadCurrentRecord(state); }},
    {kZvLoadRelatedOne,
     [](Call&, TableState& state) { FollowFromCurrent(state, {.manyToOne = true}); }},
    {kZvSelectRelatedMany,
     [](Call&, TableState& state) { FollowFromCurrent(state, {.oneToMany = true}); }},
    {kZvIsRecordLocked, [](Call& call, TableState& state) { call.long1 = state.lockedByOther; }},
    {kZvRecordNumber, [](Call& call, TableState& state) { call.longArg0 = state.record; }},
    {kZvSetReadOnly, [](Call& call, TableState& state) { SetReadOnly(state, call.long1 == 1); }},

    {kZvFirstRecord, GoToFirst},
    {kZvNextRecord, GoToNext},
    {kZvPreviousRecord, GoToPrevious},
    {kZvGoToPosition, GoToPosition},
    {kZvGoToRecord, GoToRecord, false},
    {kZvCountSelection, [](Call& call, TableState& state) { call.long1 = state.selectionCount; }},
    {kZvSelectedPosition, [](Call& call, TableState& state) { call.long1 = state.position; }},
    {kZvIsBeforeSelection,
     [](Call& call, TableState& state) { call.long1 = IsBeforeSelection(state); }},
    {kZvIsBehindSelection,
     [](Call& call, TableState& state) { call.long1 = IsBehindSelection(state); }},
    {kZvDeleteSelection, DeleteRecords},
    {kZvSortSelection, Sort},
    {kZvQueryTable, Query},

    {kZvMakeSet,
     [](Call& call, TableState& state) {
       call.error = CreateSetFromSelection(PView(call.text), state.table, state.position);
     }},
    {kZvMakeEmptySet,
     [](Call& call, TableState& state) {
       call.error = CreateEmptySet(PView(call.text), state.table);
     }},
    {kZvAddToSet, AddRecordToSet},
    {kZvUseSet, UseSet},
    {kZvDeleteSet, [](Call& call, TableState&) { call.error = ClearNamedSet(PView(call.text)); }},
    {kZvKeepSelection, KeepSelection, false},
};

// The process's own: what a plug-in changes there holds as long as what a method sets.
constexpr HostService kCharacterMaps[] = {
    {kZvOutputMap,
     [](Call& call, int16_t) {
       call.handle = reinterpret_cast<intptr_t>(ForThisRun(GetCharacterMaps().output).data());
     },
     true},
    {kZvInputMap,
     [](Call& call, int16_t) {
       call.handle = reinterpret_cast<intptr_t>(ForThisRun(GetCharacterMaps().input).data());
     },
     true},
};

}  // namespace

void InstallRecordServices() {
  RegisterTableServices(kServices);
  RegisterHostServices(kCharacterMaps);
}

}  // namespace zv
