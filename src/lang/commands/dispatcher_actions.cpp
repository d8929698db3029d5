#include "lang/commands/dispatcher_actions.h"

#include "forms/model/runtime/form_context.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/scheduler/web_listener.h"
#include "toolbox/core/value_text.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

void Not(CommandParams& params) { SetResultBoolean(params, !ArgBoolean(params, 1)); }
void True(CommandParams& params) { SetResultBoolean(params, true); }
void False(CommandParams& params) { SetResultBoolean(params, false); }

void IsUndefined(CommandParams& params) {
  SetResultBoolean(params, ArgValue(params, 1).type == kZvUndefined);
}

void TextToDate(CommandParams& params) {
  SetResultDate(params, ParseDate(GetValueText80(ArgValue(params, 1))));
}

void TextToTime(CommandParams& params) {
  int32_t seconds = 0;
  ParseTime(GetValueText80(ArgValue(params, 1)), seconds);
  SetResultTime(params, seconds);
}

void SetDefaultTable(CommandParams& params) {
  if (TaskUser* user = CurrentTaskUser()) user->defaultTable = ArgTable(params, 1);
}

void FormEventCode(CommandParams& params) {
  SetResultNumber(params, params.statementContext ? params.statementContext->formEvent : 0);
}

// Null: the method runs for no form, or for one that is only shown.
EntryHost* EntryOf(const CommandParams& params) {
  const StatementContext* statement = params.statementContext;
  return statement && statement->form ? statement->form->GetInputContext() : nullptr;
}

void Accept(CommandParams& params) {
  if (EntryHost* entry = EntryOf(params)) entry->EndEntry(true);
}
void Cancel(CommandParams& params) {
  if (EntryHost* entry = EntryOf(params)) entry->EndEntry(false);
}

void FilterEvent(CommandParams&) { FormEventPassesOn() = false; }

void SetKeystroke(CommandParams& params) {
  const std::string_view text = ArgText(params, 1);
  if (EntryHost* entry = EntryOf(params))
    entry->SetTypedKey(text.empty() ? uint8_t{0} : static_cast<uint8_t>(text[0]));
}

void Keystroke(CommandParams& params) {
  EntryHost* entry = EntryOf(params);
  const char key = entry ? static_cast<char>(entry->GetTypedKey()) : '\0';
  SetResultText(params, {&key, key ? size_t{1} : size_t{0}});
}

void Trace(CommandParams&) { gDebugger.RequestTrace(); }
void StopWebServer(CommandParams&) {
  if (gWebListener.stop) gWebListener.stop();
}
void EmptyClipboard(CommandParams&) { ClearClipboard(); }

}  // namespace

void InstallDispatcherActions() {
  RegisterFunction(34, Not);
  RegisterCommand(46, SetDefaultTable);
  RegisterFunction(82, IsUndefined);
  RegisterFunction(102, TextToDate);
  RegisterCommand(157, Trace);
  RegisterFunction(179, TextToTime);
  RegisterFunction(214, True);
  RegisterFunction(215, False);
  RegisterCommand(269, Accept);
  RegisterCommand(270, Cancel);
  RegisterCommand(321, FilterEvent);
  RegisterFunction(388, FormEventCode);
  RegisterCommand(389, SetKeystroke);
  RegisterCommand(390, Keystroke);
  RegisterCommand(402, EmptyClipboard);
  RegisterCommand(618, StopWebServer);
}

}  // namespace zv
