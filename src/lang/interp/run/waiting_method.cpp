/*
 * Keeps, per process, the statement whose method only waits. A method is at work when the current
 * statement is another one, and only then does quitting become its pending error.
 */
#include "lang/interp/run/waiting_method.h"

#include <utility>

#include "lang/interp/run/interpreter_errors.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

PerProcess<const StatementContext*> gWaitingStatement;

}  // namespace

StWaitingMethod::StWaitingMethod()
    : fBefore(std::exchange(*gWaitingStatement, CurrentStatement())) {}
StWaitingMethod::~StWaitingMethod() { *gWaitingStatement = fBefore; }

bool IsMethodAtWork() { return CurrentStatement() && CurrentStatement() != *gWaitingStatement; }

void EndRunningMethod() {
  if (IsMethodAtWork()) PendingRuntimeError() = kUserLeaves;
}

void KeepRunningMethod() {
  // An error of another kind stays pending.
  if (PendingRuntimeError() == kUserLeaves) PendingRuntimeError() = 0;
}

}  // namespace zv
