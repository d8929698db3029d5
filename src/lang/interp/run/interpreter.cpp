/*
 * Connects the interpreter with code that reaches it through hooks. InstallInterpreter fills them
 * in and registers what to do when a database opens and closes. The functions before it do the
 * work behind some hooks: one turns tokens into text with a selection, the others build a
 * StatementContext and run a formula or a method with it.
 */
#include "lang/interp/run/interpreter.h"

#include <memory>

#include "data/structure/tables.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/expression.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/record_formula.h"
#include "lang/interp/run/waiting_method.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/process_status.h"
#include "platform/ui/ui_modal.h"
#include "shell/base/debug_log.h"

namespace zv {
namespace {

SourceLine LineOfTokens(Handle tokens, int32_t position) {
  const StatementContext* statement = CurrentStatement();
  const TableDefinition table = statement ? GetTable(statement->table) : TableDefinition();
  const LineText line = TokensToText(table, tokens, position);
  const int32_t end = static_cast<int32_t>(line.text.size());
  // A negative position selects the whole line: 0 to 6 for a text of 6 characters. If a position
  // has no selection in the text, both ends are 6, an empty selection behind it.
  if (position < 0) return {line.text, 0, end};
  if (line.selectionStart < 0) return {line.text, end, end};
  return {line.text, line.selectionStart, line.selectionStart + line.selectionLength};
}

// In the place of the statement that wants it, whose parameters it sees.
LanguageHost::RecordFormula PrepareFormula(int16_t table, Handle tokens) {
  StatementContext context;
  if (const StatementContext* statement = CurrentStatement())
    context.parameters = statement->parameters;
  context.table = table;
  // The context is copied into the function, while copies of the function share one prepared
  // formula.
  return [context, formula = std::make_shared<RecordFormula>(table, tokens)](int32_t,
                                                                             TypedValue& result) {
    const int32_t errorsBefore = CountShownErrors();
    PushExpressionDescriptor();
    OwnedValue value = formula->Evaluate(context);
    PopCodeDescriptor();
    value.GiveTo(result);
    // An error may have been shown and be pending no longer, so both are checked. The count is
    // compared with the one from before, as earlier errors don't matter here.
    return PendingRuntimeError() == 0 && CountShownErrors() == errorsBefore;
  };
}

void RunWithParameters(int16_t method, std::span<TypedValue> values) {
  MethodParameters parameters;
  // The method works on copies, which live in this function until it returns; the caller's values
  // stay as they are.
  for (const TypedValue& value : values) parameters.slots.push_back(OwnedValue::CopyOf(value));
  StatementContext context;
  context.parameters = parameters.slots;
  RunProjectMethod(method, context);
}

}  // namespace

void InstallInterpreter() {
  gRunningCode.CurrentStatement = []() -> Handle {
    const StatementContext* statement = CurrentStatement();
    return statement ? statement->line : nullptr;
  };
  gRunningCode.LineOfTokens = LineOfTokens;
  gDebugLogDepth = []() -> int32_t {
    const TaskUser* user = CurrentTaskUser();
    // Without a process or a call stack the depth is 0.
    return user && user->callStack ? user->callStack->GetCount() : 0;
  };
  gDebugLogApplies = [] {
    const TaskUser* user = CurrentTaskUser();
    // Code without a task user may log too, as long as the database is open.
    return gDatabaseIsOpen && !(user && user->dialogContextEntered);
  };
  gLinkHost.WriteDebugLog = [](PView line) { WriteDebugLogLine(line); };
  gLanguageHost.PrepareFormula = PrepareFormula;
  gLanguageHost.IsRunningMethod = IsMethodAtWork;
  gLanguageHost.RunMethod = RunWithParameters;
  UiSetLeaver(EndRunningMethod);
  AtDatabaseOpen(kReadStructureSettings, [] {
    UpdateSortOrder(true);
    return true;
  });
  AtDatabaseClose(kReleaseCompiledCode, [](bool) { ForgetLoadedMethods(); });
}

}  // namespace zv
