#include "lang/interp/run/method_call.h"

#include <algorithm>
#include <deque>
#include <functional>

#include "data/pseudores/pseudo_res_error.h"
#include "data/structure/method_list.h"
#include "lang/interp/process/compiled_host.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_runner.h"
#include "lang/interp/run/method_searches.h"
#include "lang/interp/run/prepared_code.h"
#include "lang/interp/run/record_formula.h"
#include "lang/values/value_ops.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "net/link/user_host.h"
#include "platform/files/res_file.h"
#include "shell/base/debug_log.h"
#include "toolbox/core/compiled_variables.h"

namespace zv {
namespace {

PerProcess<bool> gHasMetFailure;  // that would be a pending error without the error method

// A method under its name, as it was found last.
struct MethodTarget {
  PStr<31> name;
  int32_t listStamp = 0;               // 0: never looked up
  int16_t method = 0;                  // 0: there is none
  int16_t codeId = 0, ownerGroup = 0;  // who may run it; 0: everybody
  Counted<MethodCode> code;
  PreparedMethod* prepared = nullptr;  // the same code, if everybody may run it
  int32_t goneSince = 0;               // the first list without the name; the code's id stays

  bool IsUpToDate() const { return listStamp == MethodListStamp(); }
};

std::deque<MethodTarget>& Targets() {
  static auto* targets = new std::deque<MethodTarget>;  // outlives all exits
  return *targets;
}

MethodTarget& TargetOfMethod(PView name) {
  const auto found = std::ranges::find_if(
      Targets(), [name](const MethodTarget& target) { return target.name == name; });
  return found != Targets().end() ? *found : Targets().emplace_back(MethodTarget{.name = name});
}

// Calls don't hold the code that they run, so it is kept here when its target forgets it meanwhile.
void Forget(MethodTarget& target) {
  static auto* replaced = new std::vector<Counted<MethodCode>>;
  const auto isRunning = [](const Counted<MethodCode>& code) {
    return code && code->prepared && code->prepared->IsRunning();
  };
  std::erase_if(*replaced, std::not_fn(isRunning));
  if (isRunning(target.code)) replaced->push_back(std::move(target.code));
  target = {.name = target.name};
}

// Reading the list may ask the server. Others who call the method meanwhile look for themselves.
void LookUp(MethodTarget& target) {
  const int32_t stamp = MethodListStamp();
  const int16_t method = FindProjectMethodByName(target.name, MethodsFound::kAll);
  const MethodRecord record = method != 0 ? ProjectMethods()[method - 1] : MethodRecord();
  const int16_t codeId = target.codeId;
  const int32_t goneSince = target.goneSince;
  Forget(target);
  target.listStamp = stamp;
  target.method = method;
  target.codeId = method != 0 ? int16_t{record.codeId} : codeId;
  target.ownerGroup = record.ownerGroup;
  if (method == 0) target.goneSince = goneSince != 0 ? goneSince : stamp;
}

// A project method with its arguments: runs it in a frame of its own, and comes to $0.
class MethodCall final : public ExpressionNode {
 public:
  MethodCall(PView name, std::vector<Expression> arguments, int32_t position, int32_t result)
      : fTarget(&TargetOfMethod(name)),
        fArguments(std::move(arguments)),
        fPosition(position),
        fResult(result) {}

  Operand EvalStep(MethodFrame& caller) const override {
    if (caller.User().dialogContextEntered) [[unlikely]]
      return CallInProgram(caller);
    const bool isReady = fTarget->prepared && fTarget->IsUpToDate();
    if (!isReady && gCompiledVariables.AreUsed()) return CallCompiled(caller);
    PreparedMethod* const method = isReady ? fTarget->prepared : LoadFromDatabase(caller);
    return method ? Call(caller, *method, fTarget->method) : Operand::Undefined();
  }

 private:
  // `number` is that of the method list; 0: it has only a name.
  [[gnu::always_inline]] Operand Call(MethodFrame& caller, PreparedMethod& method,
                                      int16_t number) const {
    if (!caller.HasStackForCall()) return Operand::Undefined();
    MethodFrame& frame = *method.TakeFrame();
    OwnedValue* const lastParameter = PutArguments(caller, frame.MakeSlots(fArguments.size()));
    AStack& stack = *caller.User().callStack;
    stack.Call(frame.call, number);
    if (number == 0) [[unlikely]]
      NameCall(frame.call);
    frame.BeginCall(caller, lastParameter);
    gDebugLogIsOn ? RunLogged(method, frame) : RunMethodLines(method, frame);
    stack.Return(frame.call);
    frame.EndCall(lastParameter);
    method.GiveBack(&frame);
    return caller.TakeResult(frame.Result(), fResult);
  }

  [[gnu::noinline]] Operand CallInProgram(MethodFrame& caller) const {
    const int16_t codeId = FindApplicationMethod(fTarget->name);
    if (codeId == 0) return caller.Raise(kNoSuchMethodError, fPosition);
    const Counted<MethodCode> code = LoadCodeToRun(codeId);
    return code ? Call(caller, PreparedCodeOf(*code), 0) : Operand::Undefined();
  }

  [[gnu::noinline]] Operand CallCompiled(MethodFrame& caller) const {
    if (!MayCall(caller)) return Operand::Undefined();
    MethodParameters parameters;
    for (const Expression& argument : fArguments)
      argument.EvalStep(caller).MoveTo(parameters.slots.emplace_back());
    StatementContext context = caller.statement;
    context.parameters = parameters.slots;
    gCompiledCode.RunMethod(fTarget->codeId, context);
    caller.Resume();
    return caller.TakeResult(parameters.slots[0], fResult);
  }

  [[gnu::noinline]] void NameCall(StackEntry& call) const {
    call.descriptor = std::make_unique<AProcDesc>(fTarget->name);
    call.descriptor->SetId(call.codeId);
  }

  // Who renames a method changes the lines that call it, but not those that are running.
  bool FollowsRename() const {
    if (fTarget->codeId == 0 || fLoadedAt >= fTarget->goneSince) return false;
    const int16_t method = FindProjectMethodIndexById(fTarget->codeId);
    if (method != 0) fTarget = &TargetOfMethod(ProjectMethods()[method - 1].name);
    return method != 0;
  }

  // False: there is no such method, or the user may not run it, which is an error.
  bool MayCall(const MethodFrame& caller) const {
    constexpr int16_t kNoAccessMessage = 63, kNoAccessError = -9991;
    if (!fTarget->IsUpToDate()) LookUp(*fTarget);
    if (fTarget->method == 0 && FollowsRename()) LookUp(*fTarget);
    const bool mayRun = fTarget->ownerGroup == 0 || gUserHost.BelongsToGroup(fTarget->ownerGroup);
    if (fTarget->method != 0 && mayRun) return true;
    SetOK(false);  // what was there before isn't the method's answer
    if (mayRun)
      caller.Raise(kNoSuchMethodError, fPosition);
    else
      ReportError(kNoAccessMessage, kNoAccessError);
    return false;
  }

  // Null: there is none to run, with an error unless the method is empty.
  [[gnu::noinline]] PreparedMethod* LoadFromDatabase(const MethodFrame& caller) const {
    if (!MayCall(caller)) return nullptr;
    if (!fTarget->code) {
      Counted<MethodCode> loaded = LoadCodeToRun(fTarget->codeId);
      // Another process may have loaded it meanwhile, and runs what it has.
      if (!fTarget->code) fTarget->code = std::move(loaded);
    }
    if (!fTarget->code) return nullptr;
    PreparedMethod& prepared = PreparedCodeOf(*fTarget->code);
    if (fTarget->ownerGroup == 0) fTarget->prepared = &prepared;
    return &prepared;
  }

  [[gnu::noinline]] void RunLogged(const PreparedMethod& method, MethodFrame& frame) const {
    const LoggedCall logged(true, "meth", fTarget->name.View());
    RunMethodLines(method, frame);
  }

  // Behind the slot of the result. After an error the method is entered all the same: its error
  // method may let it run. Answers the last one.
  [[gnu::always_inline]] OwnedValue* PutArguments(MethodFrame& caller, OwnedValue* slot) const {
    for (const Expression& argument : fArguments) {
      const Operand value = argument.EvalStep(caller);
      MethodFrame::PutParameter(*++slot, value);
      if (!value.IsReal() && caller.HasError()) break;
    }
    return slot;
  }

  mutable MethodTarget* fTarget;
  const int32_t fLoadedAt = MethodListStamp();
  const std::vector<Expression> fArguments;
  const int32_t fPosition, fResult;
};

class CallInFormula final : public ExpressionNode {
 public:
  explicit CallInFormula(const MethodCall* call) : fCall(call) {}
  Operand EvalStep(MethodFrame& caller) const override {
    const Operand result = fCall->EvalStep(caller);
    BringBackRecordOfFormula(caller.statement);
    return result;
  }

 private:
  const MethodCall* const fCall;
};

bool IsOKZero() {
  const OwnedValue value = gLanguageHost.GetVariable({.name = "OK", .scope = kProcessScope});
  return value.type != kZvUndefined && ValueToLongint(value) == 0;
}

bool IsForErrorMethod() {
  const int16_t error = PendingRuntimeError();
  const bool isFailure = error != 0 && error != kShownError && !EndsAllMethods(error);
  return isFailure && HasErrorMethod() && !CurrentTaskUser()->abortRequested;
}

}  // namespace

Expression CallProjectMethod(CodeTree& tree, PView name, std::vector<Expression> arguments,
                             int32_t position) {
  const auto* call =
      tree.Make<MethodCall>(name, std::move(arguments), position, tree.NewTemporary());
  return tree.IsFormula() ? Expression(tree.Make<CallInFormula>(call)) : Expression(call);
}

void ForgetLoadedMethods() { std::ranges::for_each(Targets(), Forget); }

bool IsUnreadable(const LoadedMethod& method) {
  return method.error != 0 && method.error != kPseudoResNotFound && method.error != kErrResNotFound;
}

Counted<MethodCode> LoadCodeToRun(int16_t id) {
  constexpr int16_t kNotLoaded = 15;  // message
  LoadedMethod loaded = LoadMethodCode(id);
  if (IsUnreadable(loaded)) ReportError(kNotLoaded, loaded.error);
  return std::move(loaded.code);
}

void RunProjectMethod(int16_t method, const StatementContext& context) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  if (method < 1 || method > std::ssize(methods)) return;
  const Counted<MethodCode> code = LoadCodeToRun(methods[method - 1].codeId);
  if (!code) return;
  PushMethodDescriptor(method);
  const LoggedCall logged(gDebugLogIsOn, "meth", methods[method - 1].name.View());
  RunMethod(code, context);
  PopCodeDescriptor();
}

void CallErrorHandlerMethod() {
  TaskUser& user = *CurrentTaskUser();
  const int16_t method = FindProjectMethodByName(user.errorMethod, MethodsFound::kAll);
  if (method == 0 || !gLanguageHost.MayRunMethod(method)) return;
  const StatementContext* const statement = CurrentStatement();
  const bool isOfForm = !statement || statement->form;
  user.inErrorMethod = true;
  const LoggedCall logged(gDebugLogIsOn, "onErrCall", user.errorMethod.View());
  const bool hasFailed = IsOKZero();
  if (hasFailed) ProcessOK() = 0;
  RunProjectMethod(method, {});
  user.inErrorMethod = false;  // it may not have come to run
  if (PendingRuntimeError() == kAbortedByCommand) {
    NoteStopOfErrorMethod();
    if (!isOfForm) *gHasMetFailure = true;
  }
  // The next line finds the failure, also when the error method has written it into a document.
  // What that itself assigns to OK stays.
  if (!hasFailed || ProcessOK() == 0) return;
  ProcessOK() = 0;
  gLanguageHost.SetOKVariable();
}

void MeetLeftError() {
  if (CurrentStatement() || !IsForErrorMethod()) return;
  *gHasMetFailure = true;
  CallErrorHandlerMethod();
}

void MeetErrorOfForm() {
  if (IsForErrorMethod()) CallErrorHandlerMethod();
}

bool HasMethodFailed() {
  const int16_t error = PendingRuntimeError();
  return *gHasMetFailure || (error != 0 && error != kAbortedByCommand);
}

void ForgetMethodErrors() {
  PendingRuntimeError() = 0;
  *gHasMetFailure = false;
}

}  // namespace zv
