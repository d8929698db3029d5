#include "lang/commands/dispatcher_actions.h"

#include "forms/model/runtime/form_events.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "toolbox/core/value_text.h"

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

}  // namespace

void InstallDispatcherActions() {
  RegisterCommand(34, Not);
  RegisterCommand(46, SetDefaultTable);
  RegisterCommand(82, IsUndefined);
  RegisterCommand(102, TextToDate);
  RegisterCommand(179, TextToTime);
  RegisterCommand(214, True);
  RegisterCommand(215, False);
  RegisterCommand(388, FormEventCode);
}

}  // namespace zv
