// The debugger, as processes and the interpreter see it.
#pragma once

#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct TaskUser;

// Why a process is to stop before its next line.
enum class TraceReason {
  kNewProcess,  // it has just begun
  kCommand,     // of the method, or it was started so
  kUser,        // asked for it
  kBreakPoint,
  kCatch,
};

// Default: nobody traces.
struct Debugger {
  bool isInstalled = false;
  void (*ProcessStarts)(TaskUser&) = [](TaskUser&) {};
  void (*ProcessEnds)(TaskUser&) = [](TaskUser&) {};
  void (*CloseTraceWindow)() = [] {};  // of the running process, unless it is stopped
  // The running method in its editor, with the message beside its line.
  void (*EditRunningMethod)(PView error) = [](PView) {};
  void (*RequestTraceForProcess)(TraceReason, ProcessNumber) = [](TraceReason, ProcessNumber) {};
  // Stops right where the running process is, in the middle of a line that has failed.
  void (*ShowFailedLine)(PView error) = [](PView) {};

  void RequestTrace(TraceReason reason) const {  // of the running process
    RequestTraceForProcess(reason, gProcesses.Current());
  }
};
inline constinit Debugger gDebugger;

}  // namespace zv
