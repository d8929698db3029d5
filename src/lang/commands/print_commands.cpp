#include "lang/commands/print_commands.h"

#include <algorithm>

#include "data/records/form_settings.h"
#include "data/structure/tables.h"
#include "forms/print/form_printer.h"
#include "forms/print/print_totals.h"
#include "forms/print/printing_context.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/tokens/token_stream.h"
#include "net/link/process_status.h"
#include "resources/lang/print_commands.h"
#include "shell/printing/print_job.h"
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

void PrintRecords(CommandParams& params, bool currentOnly) {
  const TableState* state = ArgTableState(params);
  if (!state) return;
  if (GetPrintState().isPrinting) return RaiseError(params, kIsPrintingError);
  const int16_t form = FormReferenceIndex(state->forms->outputForm);
  if (form && !UserBelongsToGroup(GetTable(state->table).Form(form).accessGroup))
    return ShowNoAccessAlert();
  const bool keepsSettings = HasAnyMark(params, kGreaterThan);
  PrintOptions& options = GetPrintOptions();
  PrintFormRecords(state->table, {.withoutDialogs = keepsSettings || HasAnyMark(params, kMultiply),
                                  .keepSettings = keepsSettings || options.settingsAreChosen,
                                  .currentRecordOnly = currentOnly});
  if (!keepsSettings) GetPrintOptions().settingsAreChosen = false;
}

void PrintSelection(CommandParams& params) { PrintRecords(params, false); }
void PrintRecordCommand(CommandParams& params) { PrintRecords(params, true); }

// --- Pages ---

void ReportPrintError() {
  const int16_t error = PrintSessionError();
  if (error != 0 && error != kPMCancel && !PendingRuntimeError()) ReportError(46, error);
}

// A star drops the document; ">" goes on with it.
void PageBreak(CommandParams& params) {
  if (!HoldsPrintJob()) return;
  const bool drops = HasStar(params, 1);
  if (drops) StopPrinting();
  PrintPageEnd();
  ReportPrintError();
  const bool goesOn = GetPrintState().isPrinting || HasMark(params, 1, kGreaterThan);
  if (drops || !goesOn) {
    if (!GetPrintState().isPrinting) ClosePrintJob();
  } else if (!PrintPageBegin()) {
    ReportPrintError();
  }
}

void PrintingPage(CommandParams& params) { SetResultLongint(params, GetPrintProgress().page); }

void SetPrintPreview(CommandParams& params) {
  GetPrintOptions().wantsPreview = ArgBoolean(params, 1);
}

// --- Groups ---

// False: the argument is no number to sum, which has been reported.
bool ReadSource(const CommandParams& params, const CommandArgument& argument, TotalSource& source) {
  if (argument.kind != CommandArgument::kField) {
    source.variable = argument.variable.name;
    return true;
  }
  const FieldPlace place = ResolveFieldToken(argument.field, StatementTable(params));
  if (!place) {
    RaiseError(params, kNoFieldError);
    return false;
  }
  const uint8_t type = place.definition.Field(place.field).type;
  if (type != kRealField && type != kIntegerField && type != kLongintField && type != kTimeField) {
    RaiseError(params, kNotSummedError);
    return false;
  }
  source = {place.field, place.definition->number, {}};
  return true;
}

void Subtotal(CommandParams& params) {
  PrintState& state = GetPrintState();
  if (!state.isPrinting) return RaiseError(params, kNoSubtotalError);
  if (HasArg(params, 2)) state.pageBreakLevel = ArgInteger(params, 2);
  TotalSource source;
  if (ReadSource(params, params.args[0], source))
    SetResultNumber(params, state.totals.GetSubtotalValue(source, state.breakLevel));
}

void BreakLevel(CommandParams& params) {
  const PrintState& state = GetPrintState();
  if (!state.isPrinting) return RaiseError(params, kNoBreakLevelError);
  SetResultLongint(params, state.breakLevel);
}

void SetBreakLevels(CommandParams& params) {
  PrintState& state = GetPrintState();
  state.levelsAreSet = true;
  state.breakLevels = std::max<int16_t>(ArgInteger(params, 1), 0);
  state.pageBreakLevel = ArgInteger(params, 2);
}

void Accumulate(CommandParams& params) {
  PrintTotals& totals = GetPrintState().totals;
  totals.ResetAggregateTable();
  totals.ResetSubtotalTable();
  for (const CommandArgument& argument : params.args) {
    TotalSource source;
    if (!ReadSource(params, argument, source)) return;
    totals.AddAggregates(source);
    totals.AddSubtotal(source);
  }
}

// --- Markers ---

// Of the form whose method runs for a printed area. Null: it is not, which has been reported.
VPrintingFormContext* PrintedFormOf(const CommandParams& params) {
  const StatementContext* statement = params.statementContext;
  const int event = statement ? statement->formEvent : 0;
  const bool isPrinting = event == kEventHeader || event == kEventPrintBreak ||
                          event == kEventPrintFooter || event == kEventPrintRow;
  auto* form = isPrinting ? dynamic_cast<VPrintingFormContext*>(statement->form) : nullptr;
  SetOK(form != nullptr);
  if (!form) RaiseError(params, kNoPrintedFormError);
  return form;
}

// The places of the markers from the top of the form downwards.
std::vector<int> MarkersInOrder(const PrintMarkers& markers) {
  std::vector<int> places{2};
  for (int level = 1; level <= markers.at[0]; ++level) places.push_back(13 + level);
  places.push_back(3);
  for (int area = 1; area <= markers.breakAreas; ++area) places.push_back(3 + area);
  places.push_back(1);
  return places;
}

// By the number that methods give it; the place in that order, or -1.
int FindMarker(const PrintMarkers& markers, int32_t number) {
  constexpr int kHead = 200, kFoot = 100, kBreaks = 300;
  const int levels = markers.at[0], areas = markers.breakAreas;
  if (number >= kHead && number <= kHead + levels) return number - kHead;
  if (number == 0) return levels + 1;
  if (number >= kBreaks && number < kBreaks + areas) return levels + 1 + areas - (number - kBreaks);
  return number == kFoot ? levels + areas + 2 : -1;
}

void GetMarker(CommandParams& params) {
  SetResultLongint(params, -1);
  const VPrintingFormContext* form = PrintedFormOf(params);
  if (!form) return;
  const int found = FindMarker(form->markers, ArgLongint(params, 1));
  SetOK(found >= 0);
  if (found < 0) return;
  const int place = MarkersInOrder(form->markers)[static_cast<size_t>(found)];
  SetResultLongint(params, std::max<int16_t>(form->markers.at[static_cast<size_t>(place)], -1));
}

// With a star all markers below move, too, and the objects there.
void SetMarker(CommandParams& params) {
  VPrintingFormContext* form = PrintedFormOf(params);
  if (!form) return;
  PrintMarkers& markers = form->markers;
  const int found = FindMarker(markers, ArgLongint(params, 1));
  SetOK(found >= 0);
  if (found < 0) return;
  const std::vector<int> order = MarkersInOrder(markers);
  const auto at = [&](size_t n) -> int16_t& { return markers.at[static_cast<size_t>(order[n])]; };
  const auto marker = static_cast<size_t>(found);
  const int16_t above = marker > 0 ? at(marker - 1) : int16_t{0}, before = at(marker);
  const int16_t wanted = std::max(ArgInteger(params, 2), above);
  if (!HasArg(params, 3)) {
    constexpr int16_t kLowest = 32000;
    at(marker) = std::min(marker + 1 < order.size() ? at(marker + 1) : kLowest, wanted);
    return;
  }
  for (size_t n = marker; n < order.size(); ++n) at(n) = ClampToWord(at(n) + wanted - before);
  form->ShiftPrintedObjects(before, ClampToWord(wanted - before), true);
}

}  // namespace

void InstallPrintCommands() {
  RegisterCommand(kPageBreakCommand, PageBreak);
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
