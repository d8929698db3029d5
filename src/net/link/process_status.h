// What the last work of the running process came to, and whether it should go on. Each process has
// its own values, so a reference is good until the next yield.
#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

struct ProcessStatus {
  int16_t requestError = 0;
  int16_t databaseError = 0;
  int16_t runtimeError = 0;
  int16_t ok = 0;
  bool errorReported = false, stop = false, interrupted = false;
};
inline PerProcess<ProcessStatus> gProcessStatus;

// The user has stopped the work of a request: it comes as an error of it.
constexpr int16_t kStoppedByUser = -9994;

// Of the last request to the server.
inline int16_t GetLastRequestError() { return gProcessStatus->requestError; }
// Of the last work on records: an error of the server, or an access that was refused.
inline int16_t& DatabaseErrorValue() { return gProcessStatus->databaseError; }
// Waits for the interpreter, which ends the method or calls its error method. 0: none.
inline int16_t& PendingRuntimeError() { return gProcessStatus->runtimeError; }
// What most commands leave: 1 done, 0 not. SetOKVariable of LanguageHost shows it to the methods.
inline int16_t& ProcessOK() { return gProcessStatus->ok; }

// An error has been reported: the running method ends.
inline bool& ErrorReportedFlag() { return gProcessStatus->errorReported; }
// The user wants the long operation to end.
inline bool& StopFlag() { return gProcessStatus->stop; }
// The user cut a long operation short.
inline bool& InterruptedFlag() { return gProcessStatus->interrupted; }

}  // namespace zv
