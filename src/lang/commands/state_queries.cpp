/*
 * Answers what a running method asks about its form event, the fields of the current record, and
 * the selection and record state of a table. The handlers read the statement context or a
 * TableState and write the answer into the result of the command; two of them put a question to
 * the server first. They keep no state of their own. Where an answer can't be found, some handlers
 * give 0 or false and others leave the result as it was, and that difference matters to the
 * calling method. InstallStateQueries has to run before the commands can be used.
 */
#include "lang/commands/state_queries.h"

#include <algorithm>
#include <optional>

#include "data/records/current_record.h"
#include "data/records/record_errors.h"
#include "data/records/record_request.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "lang/commands/relation_commands.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/values/field_value.h"
#include "resources/lang/state_queries.h"

namespace zv {
namespace {

constexpr int16_t kNoSubtableError = 6;

// --- Form events ---

uint8_t FormEventOf(const CommandParams& params) {
  // 0 stands for a method that runs without a form event. RecordsInSelection relies on this, and
  // no IsEvent list contains 0.
  return params.statementContext ? params.statementContext->formEvent : uint8_t{0};
}

// One instance serves each event command, with its event numbers as template arguments. For
// IsEvent<1, 8, 9, 23> and event 8 the fold gives false || true || false || false, so the answer
// is true.
template <uint8_t... kEvents>
void IsEvent(CommandParams& params) {
  const uint8_t event = FormEventOf(params);
  SetResultBoolean(params, ((event == kEvents) || ...));
}

// --- Fields of the current record ---

void IsFieldModified(CommandParams& params) {
  // Without an argument the result is left untouched, not set to false.
  if (!HasArg(params, 1)) return;
  const RecordField field = ResolveFieldReference(params.args[0].field, StatementTable(params));
  // A field that can't be resolved, or has no buffer, counts as unmodified. The tests must stand
  // before the lookup in `changed`, which goes through the buffer.
  SetResultBoolean(params, field && field.buffer && field.buffer->changed[field.field]);
}

void CountSubrecords(CommandParams& params) {
  // A real stays real when the caller expects one; any other expected type becomes a longint.
  if (params.result.type != kZvReal) params.result.type = kZvLongint;
  // 0 is stored first, so that it remains the answer on each of the early returns below.
  SetResultNumber(params, 0);
  if (!HasArg(params, 1)) return;
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  if (!place) return;
  // The kind of field is checked on the definition alone, so a wrong field is reported even when
  // no record is there to look into.
  if (!place.definition.Field(place.field).IsSubtable())
    return RaiseError(params, kNoSubtableError);
  const RecordField field = ResolveFieldReference(params.args[0].field, StatementTable(params));
  const Subrecords* subrecords =
      field ? GetSubrecordOfField(field.definition, field.buffer, field.field) : nullptr;
  // Counts the selected subrecords, not all that the record owns. With no subrecords to reach, the
  // 0 from above stands.
  if (subrecords) SetResultNumber(params, static_cast<double>(subrecords->selection.size()));
}

// Selections. Without a table, the answer of some is 0 beside the error. A number that the server
// refuses is none at all: it might be stored.

const TableState* StateOrZero(CommandParams& params) {
  // Null tells the caller to stop, as the result has been written already.
  const TableState* state = ArgTableState(params);
  if (!state) SetResultNumber(params, 0);
  return state;
}

void IsEndOfSelection(CommandParams& params) {
  const TableState* state = StateOrZero(params);
  if (state) SetResultBoolean(params, IsBehindSelection(*state));
}

void IsBeforeFirstRecord(CommandParams& params) {
  const TableState* state = StateOrZero(params);
  if (state) SetResultBoolean(params, IsBeforeSelection(*state));
}

// Relations select nothing in tables that the user may not read. The methods of forms do without
// those records; others would take the number for an answer, and delete who has none.
void RecordsInSelection(CommandParams& params) {
  const TableState* state = StateOrZero(params);
  if (!state) return;
  // All three must hold: nothing is selected, no form event is running, and the table is refused
  // to the user. Then an error is raised and no number is set. In a form event the same empty
  // selection simply answers 0.
  if (state->selectionCount == 0 && FormEventOf(params) == 0 && IsRelatedTableRefused(state->table))
    return FailRecord(kRecordsNotCounted, kAccessRefusedError, state->table);
  SetResultNumber(params, state->selectionCount);
}

void RecordsInTable(CommandParams& params) {
  const TableState* state = StateOrZero(params);
  // `count` is empty both without a table and when the server refuses. In the first case
  // StateOrZero has set 0; in the second the result stays unset.
  const auto count = state ? CountRecordsOnServer(state->table) : std::nullopt;
  if (count) SetResultNumber(params, *count);
}

void IsLocked(CommandParams& params) {
  if (const TableState* state = StateOrZero(params)) SetResultBoolean(params, state->lockedByOther);
}

void IsModified(CommandParams& params) {
  if (const TableState* state = StateOrZero(params)) SetResultBoolean(params, state->isModified);
}

void RecordNumber(CommandParams& params) {
  // Uses ArgTableState directly, so without a table no 0 is set, unlike in the handlers above.
  if (const TableState* state = ArgTableState(params)) SetResultNumber(params, state->record);
}

void SequenceNumber(CommandParams& params) {
  const TableState* state = ArgTableState(params);
  // The number is asked for only once the table is known. A refusal leaves the result unset, so
  // that no made-up number gets stored in a record.
  const auto number = state ? NextSequenceNumber(state->table) : std::nullopt;
  if (number) SetResultNumber(params, *number);
}

void SelectedRecordNumber(CommandParams& params) {
  const TableState* state = ArgTableState(params);
  if (!state) return;
  const bool isNowhere = IsBeforeSelection(*state);
  // Positions count from 0 and the answer from 1. With 5 records selected, position 2 gives 3.
  // Behind the selection min() caps the position at 5, so the answer is 6, one more than the
  // count; before the selection it is 0.
  SetResultNumber(params, isNowhere ? 0 : std::min(state->position, state->selectionCount) + 1);
}

void IsNewRecord(CommandParams& params) {
  // A table without state answers false here rather than 0 with an error, since StateOrZero isn't
  // involved.
  const TableState* state = StateOfTable(ArgTableOrDefault(params));
  SetResultBoolean(params, state && state->record == kNewRecord);
}

void IsRecordLoaded(CommandParams& params) {
  const TableState* state = StateOfTable(ArgTableOrDefault(params));
  SetResultBoolean(params, state && state->record != kNoRecord);
}

}  // namespace

void InstallStateQueries() {
  RegisterCommand(kSubrecordCountCommand, CountSubrecords);
  RegisterFunction(kInBeforeEventCommand, IsEvent<1, 8, 9, 23>);
  // Events 8, 9 and 23 stand in this list and in the one before it, so both commands answer true
  // for them. The lists needn't exclude each other.
  RegisterFunction(kInDuringEventCommand,
                   IsEvent<2, 4, 8, 9, 13, 14, 15, 18, 19, 20, 22, 23, 25, 26>);
  RegisterFunction(kInValidationEventCommand, IsEvent<3>);
  RegisterCommand(kFieldModifiedCommand, IsFieldModified);
  RegisterFunction(kEndOfSelectionCommand, IsEndOfSelection);
  RegisterFunction(kRecordsInSelectionCommand, RecordsInSelection);
  RegisterCommand(kRecordsInTableCommand, RecordsInTable);
  RegisterFunction(kInHeaderEventCommand, IsEvent<5>);
  RegisterFunction(kInBreakEventCommand, IsEvent<6>);
  RegisterFunction(kRecordLockedCommand, IsLocked);
  RegisterFunction(kInFooterEventCommand, IsEvent<7>);
  RegisterFunction(kBeforeSelectionCommand, IsBeforeFirstRecord);
  RegisterFunction(kRecordNumberCommand, RecordNumber);
  RegisterCommand(kSequenceNumberCommand, SequenceNumber);
  RegisterFunction(kSelectedRecordNumberCommand, SelectedRecordNumber);
  RegisterFunction(kRecordModifiedCommand, IsModified);
  RegisterFunction(kInCommitEventCommand, IsEvent<10>);
  RegisterFunction(kInActivationEventCommand, IsEvent<11>);
  RegisterFunction(kInDeactivationEventCommand, IsEvent<12>);
  RegisterFunction(kIsNewRecordCommand, IsNewRecord);
  RegisterFunction(kIsRecordLoadedCommand, IsRecordLoaded);
}

}  // namespace zv
