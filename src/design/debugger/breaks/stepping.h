// How the methods of each process go on from line to line, and who is called where they stop.
#pragma once

#include <cstdint>

#include "lang/interp/process/debugger_host.h"
#include "toolbox/core/pstring.h"

namespace zv {

class MethodFrame;
class AStack;

enum class StepWay : uint8_t {
  kNotAtAll,   // it runs on to the next break point
  kNextLine,   // of any method
  kNotDeeper,  // of this call, or of the one that it returns to
  kOut,        // of the one that it returns to
};
// For the running process, which stands in a method. The call is numbered as AStack has it.
void SetStepping(StepWay way, int32_t call = 0);
// Commands of methods stop the process no more, until the debugger has stopped it for another
// reason.
void IgnoreTraceCommands();
// The next process that runs a method begins with a stop.
void TraceNextProcess(bool traces);

// Shows the line that comes next, and returns when the user goes on. Answers the line to go on
// with. Nobody fills it: methods don't stop.
inline int32_t (*gShowStoppedLine)(MethodFrame& frame, int32_t line, PView reason) = nullptr;

// A trace that nobody has come to yet, when the running process has nothing more to run.
void EndIdleStepping();

void InstallStepping();

}  // namespace zv
