/*
 * Carries out the commands that print records and labels, break pages and work with break levels,
 * totals and markers. TableToPrint guards the printing of records and labels. The group commands
 * share one PrintState: SetBreakLevels and Accumulate prepare it, usually before a printing, and
 * Subtotal and BreakLevel answer from it while one runs. The marker commands act on the form whose
 * method is running, and ReadTotalSource also serves callers outside.
 */
#include "lang/commands/print_commands.h"

#include <algorithm>

#include "data/records/form_settings.h"
#include "data/structure/tables.h"
#include "forms/print/form_printer.h"
#include "forms/print/printing_context.h"
#include "labels/label_document.h"
#include "labels/label_printing.h"
#include "lang/commands/language_documents.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/tokens/token_stream.h"
#include "net/link/process_status.h"
#include "resources/lang/print_commands.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/run_state.h"
#include "toolbox/graphics/printing/print_session.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

enum PrintError : int16_t {
  kNotSummedError = 2,
  kIsPrintingError = -3,
  kNoBreakLevelError = -4,
  kNoSubtotalError = -7,
  kNoFieldError = 28,
  kNoPrintedFormError = 71,
};

// --- Records ---

bool HasAnyMark(const CommandParams& params, uint8_t mark) {
  for (int n = 1; n <= params.Count(); ++n)
    if (HasMark(params, n, mark)) return true;
  return false;
}

// Null: the command says what is in its way.
const TableState* TableToPrint(CommandParams& params) {
  const TableState* state = ArgTableState(params);
  if (!state) return nullptr;
  // A printing can't be started from within another, for instance by a method of the printed form.
  if (GetPrintState().isPrinting) {
    RaiseError(params, kIsPrintingError);
    return nullptr;
  }
  // Form 0 has no access group to test. For another form the user must belong to its group, or an
  // alert is shown and OK becomes 0.
  const int16_t form = FormReferenceIndex(state->forms->outputForm);
  const bool isForUser =
      form == 0 || UserBelongsToGroup(GetTable(state->table).Form(form).accessGroup);
  if (isForUser) return state;
  ShowNoAccessAlert();
  SetOK(false);
  return nullptr;
}

void PrintRecords(CommandParams& params, bool currentOnly) {
  const TableState* state = TableToPrint(params);
  if (!state) return;
  // A ">" skips the dialogs and keeps the settings. A star alone skips the dialogs, but keeps the
  // settings only if they were chosen beforehand.
  const bool keepsSettings = HasAnyMark(params, kGreaterThan);
  PrintOptions& options = GetPrintOptions();
  PrintFormRecords(state->table, {.withoutDialogs = keepsSettings || HasAnyMark(params, kMultiply),
                                  .keepSettings = keepsSettings || options.settingsAreChosen,
                                  .currentRecordOnly = currentOnly});
  // Chosen settings serve one printing. With ">" they stay for the next one.
  if (!keepsSettings) GetPrintOptions().settingsAreChosen = false;
}

void PrintSelection(CommandParams& params) { PrintRecords(params, false); }
void PrintRecordCommand(CommandParams& params) { PrintRecords(params, true); }

void PrintLabelsCommand(CommandParams& params) {
  const TableState* state = TableToPrint(params);
  if (!state) return;
  // The position after the optional leading table, where the label document may be named.
  const int name = ArgLeadingTable(params).next;
  const uint8_t type = ArgValue(params, name).type;
  const bool keepsSettings = HasAnyMark(params, kGreaterThan);
  LabelRequest request{.withoutDialogs = keepsSettings || HasAnyMark(params, kMultiply),
                       .keepSettings = keepsSettings};
  // An argument of another type leaves the document unset, which PrintLabels gets as it is.
  if (type == kZvText || type == kZvString) request.document = ArgText(params, name);
  // Only a real name is looked up as a document. An empty text or kDesignLabels goes on unchanged,
  // and a document that can't be had ends the command with OK at 0.
  if (request.document && !request.document->IsEmpty() && !(*request.document == kDesignLabels)) {
    constexpr int16_t kNotLoaded = 71;
    const auto document = ChooseDocument(
        {.path = *request.document, .kind = kLabelDocumentType, .setDocument = false}, kNotLoaded);
    if (!document) return SetOK(false);
    request.document = document->path;
  }
  PrintLabels(state->table, request);
}

// Whether a report could begin: the table shows no records yet.
void CheckReportTable(CommandParams& params) {
  constexpr int16_t kNotHereError = 51;
  SetOK(false);
  const TableState* state = ArgTableState(params);
  if (state && state->selectionCount > 0) RaiseError(params, kNotHereError);
}

// --- Pages ---

void ReportPrintError(int16_t error = PrintSessionError()) {
  // Silent after a cancel, which is the user's own choice, and while a runtime error is already
  // pending.
  if (error == 0 || error == kPMCancel || PendingRuntimeError()) return;
  SetOK(false);
  ReportError(46, error);
}

// A star drops the document; ">" goes on with it.
void PageBreak(CommandParams& params) {
  if (!HoldsPrintJob()) return;
  const bool drops = HasStar(params, 1);
  if (drops) StopPrinting();
  PrintPageEnd();
  ReportPrintError();
  // Read after the page has ended, because the calls above may have changed the state.
  const bool goesOn = GetPrintState().isPrinting || HasMark(params, 1, kGreaterThan);
  if (drops || !goesOn) {
    // While a form is still printing, the job is left open for it.
    if (!GetPrintState().isPrinting) ReportPrintError(ClosePrintJob());
  } else if (!PrintPageBegin()) {
    ReportPrintError();
  }
}

void PrintingPage(CommandParams& params) { SetResultLongint(params, GetPrintProgress().page); }

void SetPrintPreview(CommandParams& params) {
  ForThisRun(GetPrintOptions()).wantsPreview = ArgBoolean(params, 1);
}

// --- Groups ---

void Subtotal(CommandParams& params) {
  PrintState& state = GetPrintState();
  if (!state.isPrinting) return RaiseError(params, kNoSubtotalError);
  // Takes effect even if argument 1 is then refused as a source.
  if (HasArg(params, 2)) state.pageBreakLevel = ArgInteger(params, 2);
  TotalSource source;
  if (ReadTotalSource(params, params.args[0], source))
    SetResultNumber(params, state.totals.GetSubtotalValue(source, state.breakLevel));
}

void BreakLevel(CommandParams& params) {
  const PrintState& state = GetPrintState();
  if (!state.isPrinting) return RaiseError(params, kNoBreakLevelError);
  SetResultLongint(params, state.breakLevel);
}

// For a printing to come. That of a running one ends with it.
PrintState& StateToSet() {
  PrintState& state = GetPrintState();
  return state.isPrinting ? state : ForThisRun(state);
}

void SetBreakLevels(CommandParams& params) {
  PrintState& state = StateToSet();
  state.levelsAreSet = true;
  // Held between 0 and the most levels possible: with a limit of 8, 12 becomes 8 and -1 becomes 0.
  state.breakLevels = std::clamp<int16_t>(ArgInteger(params, 1), 0, state.mostLevels);
  state.pageBreakLevel = ArgInteger(params, 2);
}

void Accumulate(CommandParams& params) {
  PrintTotals& totals = StateToSet().totals;
  // Each call starts anew, so its arguments replace those of an earlier call instead of adding to
  // them. If one is refused, the ones before it stay registered.
  totals.ResetAggregateTable();
  totals.ResetSubtotalTable();
  for (const CommandArgument& argument : params.args) {
    TotalSource source;
    if (!ReadTotalSource(params, argument, source)) return;
    totals.AddAggregates(source);
    totals.AddSubtotal(source);
  }
}

// --- Markers ---

// Of the form whose method runs for a printed area. Null: it is not, which has been reported.
VPrintingFormContext* PrintedFormOf(const CommandParams& params) {
  const StatementContext* statement = params.statementContext;
  // Outside a method there may be no context. Event 0 then matches none of the printing events, so
  // the cast below isn't reached with a null statement.
  const int event = statement ? statement->formEvent : 0;
  const bool isPrinting = event == kEventHeader || event == kEventPrintBreak ||
                          event == kEventPrintFooter || event == kEventPrintRow;
  auto* form = isPrinting ? dynamic_cast<VPrintingFormContext*>(statement->form) : nullptr;
  SetOK(form != nullptr);
  if (!form) RaiseError(params, kNoPrintedFormError);
  return form;
}

void GetMarker(CommandParams& params) {
  // The answer for each failure below; it is replaced once the marker is found.
  SetResultLongint(params, -1);
  const VPrintingFormContext* form = PrintedFormOf(params);
  if (!form) return;
  // Find gives a rank in the sorted order, not an index into the markers. InOrder translates the
  // one into the other.
  const int found = form->markers.Find(ArgLongint(params, 1));
  SetOK(found >= 0);
  if (found < 0) return;
  const int place = form->markers.InOrder()[static_cast<size_t>(found)];
  SetResultLongint(params, std::max<int16_t>(form->markers.at[static_cast<size_t>(place)], -1));
}

// With a star all markers below move, too, and the objects there.
void SetMarker(CommandParams& params) {
  VPrintingFormContext* form = PrintedFormOf(params);
  if (!form) return;
  PrintMarkers& markers = form->markers;
  const int found = markers.Find(ArgLongint(params, 1));
  SetOK(found >= 0);
  if (found < 0) return;
  const std::vector<int> order = markers.InOrder();
  // The nth marker in order, as a reference into the form's own markers. The order was taken
  // before the change and stays fixed while they move.
  const auto at = [&](size_t n) -> int16_t& { return markers.at[static_cast<size_t>(order[n])]; };
  const auto marker = static_cast<size_t>(found);
  // A marker can't rise above its upper neighbour, or above 0 if it is the first. The old position
  // is copied, since the loop below overwrites it in its first round.
  const int16_t above = marker > 0 ? at(marker - 1) : int16_t{0}, before = at(marker);
  const int16_t wanted = std::max(ArgInteger(params, 2), above);
  if (!HasArg(params, 3)) {
    constexpr int16_t kLowest = 32000;
    // Nor can it pass the one below: between neighbours at 100 and 300, a wish for 350 gives 300
    // and one for 50 gives 100.
    at(marker) = std::min(marker + 1 < order.size() ? at(marker + 1) : kLowest, wanted);
    return;
  }
  // All move by the same distance: with markers at 100, 150 and 300, setting the second to 200
  // gives 100, 200 and 350, and the objects from 150 on are shifted by 50. The clamp keeps the
  // sums within 16 bits.
  for (size_t n = marker; n < order.size(); ++n) at(n) = ClampToWord(at(n) + wanted - before);
  form->ShiftPrintedObjects(before, ClampToWord(wanted - before), true);
}

}  // namespace

bool ReadTotalSource(const CommandParams& params, const CommandArgument& argument,
                     TotalSource& source) {
  // A variable is passed on by name without a look at its type. Only fields are tested here.
  if (argument.kind != CommandArgument::kField) {
    source = {.variable = argument.variable.name};
    return true;
  }
  const FieldPlace place = ResolveFieldToken(argument.field, StatementTable(params));
  if (place && IsNumericField(place.definition.Field(place.field).type)) {
    source = {.field = place.field, .table = place.definition->number};
    return true;
  }
  // A field that was found but isn't numeric gets a different error from one that wasn't found.
  RaiseError(params, place ? kNotSummedError : kNoFieldError);
  return false;
}

void InstallPrintCommands() {
  RegisterCommand(kCheckReportTableCommand, CheckReportTable);
  RegisterCommand(kPageBreakCommand, PageBreak);
  RegisterCommand(kPrintLabelsCommand, PrintLabelsCommand);
  RegisterCommand(kPrintSelectionCommand, PrintSelection);
  RegisterCommand(kPrintRecordCommand, PrintRecordCommand);
  RegisterCommand(kPrintingPageCommand, PrintingPage);
  RegisterCommand(kSetPrintPreviewCommand, SetPrintPreview);
  RegisterCommand(kSubtotalCommand, Subtotal);
  RegisterCommand(kBreakLevelCommand, BreakLevel);
  RegisterCommand(kSetBreakLevelsCommand, SetBreakLevels);
  RegisterCommand(kAccumulateCommand, Accumulate);
  RegisterCommand(kGetPrintMarkerCommand, GetMarker);
  RegisterCommand(kSetPrintMarkerCommand, SetMarker);
}

}  // namespace zv
