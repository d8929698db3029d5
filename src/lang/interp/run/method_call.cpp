#include "lang/interp/run/method_call.h"

#include <algorithm>
#include <deque>

#include "data/structure/method_list.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/prepared_code.h"
#include "lang/interp/run/stack_guard.h"
#include "net/link/language_host.h"
#include "net/link/user_host.h"
#include "shell/base/debug_log.h"

namespace zv {
namespace {

// A method under its name, as it was found last.
struct MethodTarget {
  PStr<31> name;
  int32_t listStamp = 0;  // 0: never looked up
  int16_t method = 0;     // 0: there is none
  int16_t codeId = 0, ownerGroup = 0;
  Counted<MethodCode> code;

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

void LookUp(MethodTarget& target) {
  const int16_t method = FindProjectMethodByName(target.name, MethodsFound::kAll);
  const MethodRecord record = method ? ProjectMethods()[method - 1] : MethodRecord{};
  target = {target.name, MethodListStamp(), method, record.codeId, record.ownerGroup};
}

class MethodCall final : public ExpressionNode {
 public:
  MethodCall(PView name, std::vector<Expression> arguments, int32_t position, int32_t result)
      : fTarget(TargetOfMethod(name)),
        fArguments(std::move(arguments)),
        fPosition(position),
        fResult(result) {}

  Operand EvalStep(MethodFrame& caller) const override {
    TaskUser& user = caller.User();
    const bool isOfProgram = user.dialogContextEntered;
    const Counted<MethodCode> code = isOfProgram ? FindInProgram(caller) : FindInDatabase(caller);
    if (!code || !caller.HasStackForCall()) return Operand::Undefined();
    const int32_t method = fTarget.method;

    PreparedMethod& prepared = PreparedCodeOf(*code);
    const BorrowedFrame frame(prepared);
    TakeArguments(caller, *frame);
    if (isOfProgram) [[unlikely]] {
      PushNamedMethodDescriptor(fTarget.name);
      user.callStack->Enter(&*frame, prepared.CodeId(), frame->locals.get());
    } else {
      user.callStack->Call(method, prepared.CodeId(), &*frame, frame->locals.get());
    }
    const LoggedCall logged(gDebugLogIsOn, "meth", fTarget.name.View());
    frame->BeginCall(caller);
    RunMethodLines(prepared, *frame);
    frame->Leave();
    user.callStack->Pop();
    return caller.TakeResult(frame->parameters.slots[0], fResult);
  }

 private:
  // Each answers no code where there is none to run, with an error unless the method is empty.

  [[gnu::noinline]] Counted<MethodCode> FindInProgram(const MethodFrame& caller) const {
    const int16_t codeId = FindApplicationMethod(fTarget.name);
    if (codeId != 0) return LoadMethodCode(codeId).code;
    caller.Raise(kNoSuchMethodError, fPosition);
    return {};
  }

  Counted<MethodCode> FindInDatabase(const MethodFrame& caller) const {
    if (fTarget.code && fTarget.ownerGroup == 0 && fTarget.IsUpToDate()) [[likely]]
      return fTarget.code;
    return LoadFromDatabase(caller);
  }

  [[gnu::noinline]] Counted<MethodCode> LoadFromDatabase(const MethodFrame& caller) const {
    constexpr int16_t kNoAccessMessage = 63, kNoAccessError = -9991;
    if (!fTarget.IsUpToDate()) LookUp(fTarget);
    if (fTarget.method == 0) {
      caller.Raise(kNoSuchMethodError, fPosition);
      return {};
    }
    if (fTarget.ownerGroup != 0 && !gUserHost.BelongsToGroup(fTarget.ownerGroup)) {
      ReportError(kNoAccessMessage, kNoAccessError);
      return {};
    }
    if (!fTarget.code) fTarget.code = LoadMethodCode(fTarget.codeId).code;
    return fTarget.code;
  }

  // After an error the method is entered all the same: its error method may let it run.
  void TakeArguments(MethodFrame& caller, MethodFrame& called) const {
    for (const Expression& argument : fArguments) {
      const Operand value = argument.EvalStep(caller);
      called.AddParameter(value);
      if (!value.IsReal() && caller.HasError()) return;
    }
  }

  MethodTarget& fTarget;
  const std::vector<Expression> fArguments;
  const int32_t fPosition, fResult;
};

void RunErrorHandlerMethod(TaskUser& user) {
  const int16_t method = FindProjectMethodByName(user.errorMethod, MethodsFound::kAll);
  if (method == 0 || !gLanguageHost.MayRunMethod(method)) return;
  user.inErrorMethod = true;
  const LoggedCall logged(gDebugLogIsOn, "onErrCall", user.errorMethod.View());
  RunProjectMethod(method, {});
  user.inErrorMethod = false;  // it may not have come to run
}

}  // namespace

Expression CallProjectMethod(CodeTree& tree, PView name, std::vector<Expression> arguments,
                             int32_t position) {
  return Expression(
      tree.Make<MethodCall>(name, std::move(arguments), position, tree.NewTemporary()));
}

void ForgetLoadedMethods() {
  for (MethodTarget& target : Targets()) target = {.name = target.name};
}

void RunProjectMethod(int16_t method, const StatementContext& context) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  if (method < 1 || method > std::ssize(methods)) return;
  const Counted<MethodCode> code = LoadMethodCode(methods[method - 1].codeId).code;
  if (!code) return;
  PushMethodDescriptor(method);
  const LoggedCall logged(gDebugLogIsOn, "meth", methods[method - 1].name.View());
  RunMethod(code, context);
  PopCodeDescriptor();
}

void CallErrorHandlerMethod() {
  TaskUser& user = *CurrentTaskUser();
  RunErrorHandlerMethod(user);
  user.errorCode = 0;
}

}  // namespace zv
