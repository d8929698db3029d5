#include "lang/interp/run/method_call.h"

#include <deque>

#include "data/structure/method_list.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/run/method_targets.h"
#include "net/link/hooks.h"
#include "toolbox/containers/resource_listeners.h"

namespace zv {
namespace {

constexpr int16_t kNoAccessMessage = 63;
constexpr int16_t kNoAccessError = -9991;

// A method under its name, as it was found last.
struct MethodTarget {
  PStr<31> name;
  uint32_t resourceChanges = 0;
  int32_t listStamp = 0;  // 0: never looked up
  int16_t method = 0;     // 0: there is none
  MethodRecord record{};
  Counted<MethodCode> code;
};

std::deque<MethodTarget>& Targets() {
  static auto* targets = new std::deque<MethodTarget>;  // outlives all exits
  return *targets;
}

void LookUp(MethodTarget& target) {
  if (target.listStamp == MethodListStamp() && target.resourceChanges == gResourceChanges) return;
  target.listStamp = MethodListStamp();
  target.resourceChanges = gResourceChanges;
  target.method = FindProjectMethodByName(target.name, MethodsFound::kAll);
  if (target.method != 0) target.record = ProjectMethods()[target.method - 1];
  target.code = {};
}

// What a name stands for. Without code: see the pending error.
struct CalledMethod {
  Counted<MethodCode> code;
  int16_t method = 0;  // 0: one of the program's own, which has only a name
  PStr<31> name;
};

CalledMethod FindInProgram(const PStr<31>& name, const ExprCursor& cursor) {
  const int16_t codeId = FindApplicationMethod(name);
  if (codeId == 0) cursor.Raise(kNoSuchMethodError);
  return {LoadMethodCode(codeId).code, 0, name};
}

CalledMethod FindInDatabase(MethodTarget& target, const ExprCursor& cursor) {
  LookUp(target);
  if (target.method == 0) {
    cursor.Raise(kNoSuchMethodError);
    return {};
  }
  if (target.record.ownerGroup != 0 && !gUserHost.BelongsToGroup(target.record.ownerGroup)) {
    ReportError(kNoAccessMessage, kNoAccessError);
    return {};
  }
  if (!target.code) target.code = LoadMethodCode(target.record.codeId).code;
  return {target.code, target.method, {}};
}

CalledMethod FindCalled(int32_t number, const ExprCursor& cursor) {
  MethodTarget& target = Targets()[number];
  return cursor.Run().User()->dialogContextEntered ? FindInProgram(target.name, cursor)
                                                   : FindInDatabase(target, cursor);
}

// An empty pair of parentheses is one undefined argument.
void TakeArguments(ExprCursor& cursor, std::vector<OwnedValue>& parameters) {
  if (!cursor.TakeIf(kOpenParenthesis)) return;
  do {
    Operand argument;
    EvalStep(cursor, argument);
    parameters.push_back(argument.Take());
  } while (cursor.EndedBy() == kSeparator && !cursor.Run().HasError());
}

}  // namespace

int32_t TargetOfMethod(PView name) {
  std::deque<MethodTarget>& targets = Targets();
  const auto found = std::ranges::find_if(
      targets, [name](const MethodTarget& target) { return target.name == name; });
  if (found != targets.end()) return static_cast<int32_t>(found - targets.begin());
  targets.push_back({.name = name});
  return static_cast<int32_t>(targets.size()) - 1;
}

void ForgetLoadedMethods() {
  for (MethodTarget& target : Targets()) {
    target.listStamp = 0;
    target.code = {};
  }
}

void CallProjectMethod(const CodeToken& method, ExprCursor& cursor, OwnedValue& result) {
  const CalledMethod called = FindCalled(method.slot, cursor);
  if (!called.code) return;
  MethodCall call(called.code);
  TakeArguments(cursor, call.Parameters());
  TaskUser& user = *cursor.Run().User();
  if (called.method != 0) {
    user.callStack->PushMethod(called.method, user.localVariables.get());
  } else {
    PushNamedMethodDescriptor(called.name);
  }
  call.Run(cursor.Run());
  user.callStack->Pop();
  result = std::move(call.Parameters()[0]);
  result.flags = 0;
}

void RunProjectMethod(int16_t method, const StatementContext& context) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  if (method < 1 || method > std::ssize(methods)) return;
  const Counted<MethodCode> code = LoadMethodCode(methods[method - 1].codeId).code;
  if (!code) return;
  PushMethodDescriptor(method);
  RunMethod(code, context);
  PopCodeDescriptor();
}

void CallErrorHandlerMethod() {
  TaskUser* user = CurrentTaskUser();
  const int16_t method = FindProjectMethodByName(user->errorMethod, MethodsFound::kAll);
  if (method != 0 && gLanguageHost.MayRunMethod(method)) {
    user->inErrorMethod = true;
    RunProjectMethod(method, {});
    user->inErrorMethod = false;  // it may not have come to run
  }
  user->errorCode = 0;
}

}  // namespace zv
