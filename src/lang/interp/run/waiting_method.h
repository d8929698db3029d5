// Methods whose command works for the user, or waits until he is done with what it shows.
#pragma once

#include "lang/interp/run/method_runner.h"

namespace zv {

// While this stands, the running method only waits: for a form that it shows. What the user does
// there isn't its work.
class StWaitingMethod {
 public:
  StWaitingMethod();
  ~StWaitingMethod();
  StWaitingMethod(const StWaitingMethod&) = delete;
  StWaitingMethod& operator=(const StWaitingMethod&) = delete;

 private:
  const StatementContext* const fBefore;
};
bool IsMethodAtWork();  // one runs, and doesn't wait

// For who quits, or has gone, while a command works or waits for his answer: what comes behind it
// in the method expects that it has done all of it. Nothing happens while no method is at work.
void EndRunningMethod();
// He has stayed after all, in the dialog or form in which that has happened.
void KeepRunningMethod();

}  // namespace zv
