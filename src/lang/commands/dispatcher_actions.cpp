/*
 * Holds small commands that pass their work on at once: truth values and conversions set a result,
 * others act on the current task, the running form, the debugger or the clipboard. Commands for
 * data entry find their form through EntryOf, which starts from the statement context of the call.
 * Where no entry is going on they do nothing, except that Cancel may stop printing.
 */
#include "lang/commands/dispatcher_actions.h"

#include "forms/model/runtime/form_context.h"
#include "forms/print/print_totals.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "resources/lang/dispatcher_actions.h"
#include "shell/handler_processes.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/value_text.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

void Not(CommandParams& params) { SetResultBoolean(params, !ArgBoolean(params, 1)); }
void True(CommandParams& params) { SetResultBoolean(params, true); }
void False(CommandParams& params) { SetResultBoolean(params, false); }

void IsUndefined(CommandParams& params) {
  // Looks at the type alone, so the value is not converted.
  SetResultBoolean(params, ArgValue(params, 1).type == kZvUndefined);
}

void TextToDate(CommandParams& params) {
  SetResultDate(params, ParseDate(GetValueText80(ArgValue(params, 1))));
}

void TextToTime(CommandParams& params) {
  // Preset because the outcome of ParseTime is not examined: if it stores nothing, the result is
  // 0.
  int32_t seconds = 0;
  ParseTime(GetValueText80(ArgValue(params, 1)), seconds);
  SetResultTime(params, seconds);
}

void SetDefaultTable(CommandParams& params) {
  // Without a task user nothing happens, and the argument is not even looked up.
  if (TaskUser* user = CurrentTaskUser()) ForThisRun(user->defaultTable) = ArgTable(params, 1);
}

void FormEventCode(CommandParams& params) {
  // Gives 0 when the method runs without a statement context.
  SetResultNumber(params, params.statementContext ? params.statementContext->formEvent : 0);
}

// Null: the method runs for no form, or for one that is only shown.
EntryHost* EntryOf(const CommandParams& params) {
  const StatementContext* statement = params.statementContext;
  // Both the context and its form may be null, so each is tested before it is followed.
  return statement && statement->form ? statement->form->GetInputContext() : nullptr;
}

void Accept(CommandParams& params) {
  if (EntryHost* entry = EntryOf(params)) entry->EndEntry(true);
}
// A form that is printed takes no input: there it ends the printing.
void Cancel(CommandParams& params) {
  // An entry in progress comes before printing: if there are both, only the entry ends, and its
  // input is not accepted.
  if (EntryHost* entry = EntryOf(params)) {
    entry->EndEntry(false);
  } else if (GetPrintState().isPrinting) {
    StopPrinting();
  }
}

void StopEvent(CommandParams&) {
  // The flag is cleared through the reference that the function returns, before FilterEvent runs.
  FormEventPassesOn() = false;
  FilterEvent();
}

void SetKeystroke(CommandParams& params) {
  const std::string_view text = ArgText(params, 1);
  if (EntryHost* entry = EntryOf(params))
    entry->SetTypedKey(text.empty() ? uint8_t{0} : static_cast<uint8_t>(text[0]));
}

void Keystroke(CommandParams& params) {
  EntryHost* entry = EntryOf(params);
  const char key = entry ? static_cast<char>(entry->GetTypedKey()) : '\0';
  // Key 0 means none, so the length becomes 0; otherwise the result would be a text of one null
  // character.
  SetResultText(params, {&key, key ? size_t{1} : size_t{0}});
}

void Trace(CommandParams&) { gDebugger.RequestTrace(TraceReason::kCommand); }
void EmptyClipboard(CommandParams&) { ClearClipboard(); }

}  // namespace

void InstallDispatcherActions() {
  RegisterFunction(kNotCommand, Not);
  RegisterCommand(kDefaultTableCommand, SetDefaultTable);
  RegisterFunction(kUndefinedCommand, IsUndefined);
  RegisterFunction(kTextToDateCommand, TextToDate);
  RegisterCommand(kTraceCommand, Trace);
  RegisterFunction(kTextToTimeCommand, TextToTime);
  RegisterFunction(kTrueCommand, True);
  RegisterFunction(kFalseCommand, False);
  RegisterCommand(kAcceptCommand, Accept);
  RegisterCommand(kCancelCommand, Cancel);
  RegisterCommand(kFilterEventCommand, StopEvent);
  RegisterFunction(kFormEventCommand, FormEventCode);
  RegisterCommand(kSetKeystrokeCommand, SetKeystroke);
  RegisterCommand(kKeystrokeCommand, Keystroke);
  RegisterCommand(kClearClipboardCommand, EmptyClipboard);
}

}  // namespace zv
