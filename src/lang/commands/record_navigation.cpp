#include "lang/commands/record_navigation.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/record_errors.h"
#include "data/records/record_save.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/structure/tables.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/scheduler/record_locks.h"
#include "lang/interp/values/field_value.h"
#include "net/link/process_status.h"
#include "resources/lang/record_navigation.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

constexpr int16_t kNoCurrentRecordError = 42, kNoOldValueError = 59;

// --- Moving ---

// A deleted record leaves its place in the selection to the next one, which "Next record" goes to.
struct Deletion {
  int32_t position = 0, changeCount = 0;  // as they were right afterwards
};
PerRequest<std::map<int16_t, Deletion>> gDeletions;  // by table

bool StandsBehindDeleted(const TableState& state) {
  const auto found = gDeletions->find(state.table);
  return found != gDeletions->end() && found->second.position == state.position &&
         found->second.changeCount == state.changeCount;
}

void FirstRecord(TableState& state) { MoveToPosition(state, 0); }
void LastRecord(TableState& state) { MoveToPosition(state, std::max(state.selectionCount - 1, 0)); }

void NextRecord(TableState& state) {
  const int32_t position = IsBeforeFirst(state.position) ? -1 : state.position;
  const bool moves = position < state.selectionCount && !StandsBehindDeleted(state);
  MoveToPosition(state, position + moves);
}

void SelectAll(TableState& state) { SelectAllRecords(state.table); }

void ReduceToRecord(TableState& state) {
  if (state.record < 0) {
    SetSelectionSize(state.table, 0);
  } else {
    SelectOneRecord(state.table, state.record);
  }
  state.position = 0;
}

// --- The current record ---

void CreateRecord(TableState& state) { LoadRecord(kNewRecord, state.table); }
// What others hold, or a sort only looks at, isn't stored.
void SaveRecord(TableState& state) {
  const bool isOurs = IsOurs(state);
  SetOK(SaveRecordAndSelect(state.table) && isOurs);
}
void UnloadRecord(TableState& state) { UnloadCurrentRecord(state.table); }

void DeleteRecord(TableState& state) {
  const int32_t before = state.selectionCount;
  if (state.isLoaded) {
    if (state.record == kNewRecord) ForgetEnteredRecord(state);
    if (state.record >= 0) std::ignore = DeleteRecordOnServer(state.table, state.record, true);
  } else if (HasRecordInTurn(state)) {
    if (const auto record = GetSelectedRecordNumber(state.position, state.table))
      std::ignore = DeleteRecordOnServer(state.table, *record);
    else
      FailRecord(kRecordNotDeleted, GetLastRequestError(), state.table);
  }
  UnloadCurrentRecord(state.table);
  if (state.selectionCount < before)
    (*gDeletions)[state.table] = {state.position, state.changeCount};
}

void PopRecord(TableState& state) { PopCurrentRecord(state.table); }

// Saving it then creates a second one with the same values. One that others have deleted has none.
void DuplicateRecord(TableState& state) {
  if (!state.isLoaded || !state.buffer || IsStandIn(state)) return;
  const TableDefinition definition = GetTable(state.table);
  if (state.buffer->content != RecordBuffer::kLoaded &&
      !LoadStubRecordBuffer(definition, *state.buffer))
    return;
  if (state.record >= 0 && !state.withoutLock) ReleaseRecordOnServer(state.record, state.table);
  state.record = kNewRecord;
  state.withoutLock = state.lockedByOther = state.isReleased = false;
  ++state.changeCount;
  MarkAllFieldsChanged(*state.buffer);
  state.isModified = true;
}

// --- Arguments: a table, a star, or both ---

struct TableAndStar {
  TableState* state = nullptr;
  bool hasStar = false;
};

TableAndStar ReadArguments(const CommandParams& params) {
  const bool namesTable = ArgTable(params, 1) != 0;
  const bool hasStar = params.Count() > (namesTable ? 1 : 0);
  int16_t table = ArgTableOrDefault(params);
  if (table == 0 && hasStar) table = 1;
  TableState* state = StateOfTable(table);
  if (!state) RaiseError(params, kNoTableError);
  return {state, hasStar};
}

template <void (*kAction)(TableState&)>
void OnTable(CommandParams& params) {
  if (TableState* state = ReadArguments(params).state) kAction(*state);
}

void PushRecord(CommandParams& params) {
  TableState* state = ReadArguments(params).state;
  if (state && !(state->isLoaded && PushCurrentRecord(state->table)))
    RaiseError(params, kNoCurrentRecordError);
}

// Where the user has highlighted others, a loop would wait without end for its records to go. One
// that couldn't be read looks empty, which may be why the method deletes it. That is refused once:
// loops that delete whatever they find come to their end.
void DeleteRecord(CommandParams& params) {
  TableState* state = ReadArguments(params).state;
  if (!state) return;
  if (IsLeftToHighlighted(*state) || std::exchange(state->isUnread, false))
    return RaiseError(params, kNoCurrentRecordError);
  DeleteRecord(*state);
}

void SetReadOnly(CommandParams& params, bool isReadOnly) {
  const auto [state, hasStar] = ReadArguments(params);
  if (!state) return;
  if (!hasStar) return SetReadOnly(*state, isReadOnly);
  SetAllReadOnly(isReadOnly);
}

// Single records, by their number or their place in the selection.

void GoToRecord(CommandParams& params) {
  constexpr int16_t kNoSuchRecord = -10503;
  const auto [table, next] = ArgLeadingTable(params);
  TableState* state = StateOfTable(table);
  if (!state) return RaiseError(params, kNoTableError);
  const int32_t record = ArgLongint(params, next);
  UnloadCurrentRecord(table);
  RefreshTableCounts(table);
  state->position = 0;
  const bool exists = IsRecordNumber(record, *state);
  if (exists) LoadRecord(record, table);
  if (state->isLoaded || TablesWithheld().Has(table)) return SelectOneRecord(table, record);
  NoteFailedSelection(*state);
  UnloadCurrentRecord(table);
  if (!exists) FailRecord(kRecordNotRead, kNoSuchRecord, table, record);
}

void GoToNoRecord(CommandParams& params) {
  if (TableState* state = StateOfTable(ArgLeadingTable(params).table)) MoveToPosition(*state, -1);
  SetOK(false);
}

// Place 0 is asked for: it lies before the selection.
void GoToSelectedRecord(CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  TableState* state = StateOfTable(table);
  if (!state) return RaiseError(params, kNoTableError);
  const int32_t place = ArgLongint(params, next);
  if (place < 0 || place > state->selectionCount) return GoToNoRecord(params);
  MoveToPosition(*state, place - 1);
}

// As it was when the record was loaded.
void OldValue(CommandParams& params) {
  const ZvFieldReference& reference = params.args[0].field;
  const RecordField field = ResolveFieldReference(reference, StatementTable(params));
  const FieldPlace place = ResolveFieldToken(reference, StatementTable(params));
  if (!place) return;
  if (!field) TellIfWithheld(place.definition->number);
  TypedValue old{kZvUndefined};
  if (field) GetOldFieldValue(field.definition, field.buffer, field.field, old);
  const FieldRecord& definition = place.definition.Field(place.field);
  switch (definition.type) {
    case kAlphaField: return SetResultText(params, field ? std::string_view(PView(old.alpha)) : "");
    case kRealField: return SetResultNumber(params, field ? old.real : 0);
    case kDateField: return SetResultDate(params, field ? old.date : DateRecord());
    case kBooleanField: return SetResultBoolean(params, field && old.boolean == 1);
    case kIntegerField: return SetResultNumber(params, field ? old.integer : 0);
    case kLongintField: return SetResultNumber(params, field ? old.longint : 0);
    case kTimeField: return SetResultTime(params, field ? old.time : 0);
    case kInteger64Field: return SetResultInteger64(params, field ? old.integer64 : 0);
    default: return RaiseError(params, kNoOldValueError);  // nothing keeps texts and pictures
  }
}

// All but that of the current record.
void UnlockRecords(CommandParams& params) {
  if (const TableState* state = ArgTableState(params)) UnlockTableRecords(state->table);
}

void ReadOnly(CommandParams& params) { SetReadOnly(params, true); }
void ReadWrite(CommandParams& params) { SetReadOnly(params, false); }

}  // namespace

void InstallRecordNavigation() {
  RegisterCommand(kSelectAllRecordsCommand, OnTable<SelectAll>);
  RegisterCommand(kFirstRecordCommand, OnTable<FirstRecord>);
  RegisterCommand(kNextRecordCommand, OnTable<NextRecord>);
  RegisterCommand(kReloadRecordCommand, OnTable<ReloadCurrentRecord>);
  RegisterCommand(kSaveRecordCommand, OnTable<SaveRecord>);
  RegisterCommand(kDeleteRecordCommand, DeleteRecord);
  RegisterCommand(kDeleteSelectionCommand, OnTable<DeleteSelection>);
  RegisterCommand(kCreateRecordCommand, OnTable<CreateRecord>);
  RegisterCommand(kPreviousRecordCommand, OnTable<MoveToPrevious>);
  RegisterCommand(kReadOnlyCommand, ReadOnly);
  RegisterCommand(kReadWriteCommand, ReadWrite);
  RegisterCommand(kPushRecordCommand, PushRecord);
  RegisterCommand(kPopRecordCommand, OnTable<PopRecord>);
  RegisterCommand(kReduceToRecordCommand, OnTable<ReduceToRecord>);
  RegisterCommand(kLastRecordCommand, OnTable<LastRecord>);
  RegisterCommand(kUnloadRecordCommand, OnTable<UnloadRecord>);
  RegisterCommand(kDuplicateRecordCommand, OnTable<DuplicateRecord>);
  RegisterCommand(kGoToRecordCommand, GoToRecord);
  RegisterCommand(kGoToSelectedRecordCommand, GoToSelectedRecord);
  RegisterRefusal(kGoToRecordCommand, SelectNoneOfTable);
  RegisterRefusal(kGoToSelectedRecordCommand, GoToNoRecord);
  RegisterCommand(kOldValueCommand, OldValue);
  RegisterCommand(kUnlockRecordsCommand, UnlockRecords);
}

}  // namespace zv
