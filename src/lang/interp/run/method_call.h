// Calls of project methods, and of the method that takes the errors of a process.
#pragma once

#include "lang/interp/run/expression.h"

namespace zv {

// One call from other code, which gives the parameters before it runs.
class MethodCall {
 public:
  explicit MethodCall(Counted<MethodCode> code);
  ~MethodCall();
  MethodCall(const MethodCall&) = delete;
  MethodCall& operator=(const MethodCall&) = delete;

  std::vector<OwnedValue>& Parameters();  // the first one is the result
  void Run(const RunState& caller);

 private:
  const Counted<MethodCode> fCode;
  std::unique_ptr<MethodFrame> fFrame;
};

// Evaluates the arguments behind the method's name and runs it. `result` is what it left in $0.
void CallProjectMethod(const CodeToken& method, ExprCursor& cursor, OwnedValue& result);

// By its number in the method list, for those who have the parameters already. Without `parameters`
// the method has none, nor a result. The user has been tested.
void RunProjectMethod(int16_t method, const StatementContext& context);

// The error method that the process has installed finds the code in ERROR. Without one, or when the
// user may not run it, nothing happens.
void CallErrorHandlerMethod();

constexpr int16_t kNoSuchMethodError = 44;

}  // namespace zv
