/*
 * Connects compiled code to the rest of the program: hooks of the interpreter, of processes and of
 * the opening and closing of a database all lead to the one object in gCode. The hooks are
 * installed once, but the object comes and goes with the database, so each of them tests for it
 * when called. Without it they do nothing or give a neutral answer.
 */
#include "lang/compiled/install_compiled.h"

#include <tuple>

#include "data/structure/method_list.h"
#include "lang/compiled/compiled_run.h"
#include "lang/interp/process/compiled_host.h"
#include "lang/interp/process/task_user.h"
#include "net/link/database_steps.h"
#include "net/link/language_host.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/memory_pressure.h"

namespace zv {
namespace {

std::unique_ptr<CompiledCode> gCode;

// The program's own dialogs run interpreted, also in a compiled database.
bool RunsCompiled() {
  const TaskUser* const user = CurrentTaskUser();
  return gCode && !(user && user->dialogContextEntered);
}

bool StartCode() {
  gCode = CompiledCode::Load();
  // A database without code still opens: true lets the opening go on, and the hooks find no
  // object.
  if (!gCode) return true;
  MethodListChanged();  // who has found their tokens before looks again
  for (const char* name : {"OK", "OKGS"}) {
    OwnedValue none;
    none.type = kZvLongint;
    none.longint = 0;
    SetVariableByName(kProcessScope, name, std::move(none));
  }
  std::ignore = gCode->Process();  // the user's forms may need the variables before any code runs
  return true;
}

void EndCode() { gCode = nullptr; }

}  // namespace

bool HasCompiledCode() { return gCode != nullptr; }

void InstallCompiledCode() {
  gCompiledVariables.AreUsed = RunsCompiled;
  gCompiledCode.RunMethod = [](int16_t codeId, const StatementContext& context) {
    if (gCode) RunCompiledMethod(*gCode, codeId, context);
  };
  gCompiledCode.RunningMethod = [](int32_t& line) {
    return gCode ? RunningMethodName(*gCode, line) : PStr<255>();
  };
  gCompiledCode.BringHome = [](VariableEntry& variable) {
    if (gCode) gCode->BringHome(variable);
  };
  gCompiledCode.CallOfLocal = [](PView name) { return gCode ? CallOfLocal(*gCode, name) : 0; };
  // The reference carries the window address negated in its call: -4096 stands for a local at
  // 4096.
  gCompiledCode.SetLocal = [](const VariableRef& variable, const TypedValue& value) {
    if (gCode)
      gCode->SetNotedLocal(static_cast<WindowAddress>(-variable.call), variable.element,
                           variable.secondElement, value);
  };
  // Without compiled code there is nothing to prepare, which counts as success.
  gLanguageHost.StartCompiledProcess = [] { return !gCode || gCode->Process(); };
  gLanguageHost.EndCompiledProcess = [] {
    if (gCode) gCode->EndProcess(gProcesses.Current());
  };
  AtDatabaseOpen(kStartCompiledCode, StartCode);
  AtDatabaseClose(kReleaseCompiledCode, [](bool) { EndCode(); });
  AtProcessEnd(kReleaseListsStep, [](ProcessNumber process) {
    if (gCode) gCode->EndProcess(process);
  });
  // Methods are dropped only while none runs, as running code would lose the ground under it; 0
  // reports that nothing was freed.
  AtMemoryPressure(kFreeCompiledCode,
                   [](int32_t) { return gCode && !gCode->IsRunning() ? gCode->DropMethods() : 0; });
}

}  // namespace zv
