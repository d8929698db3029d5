// The debugger, as processes and the interpreter see it.
#pragma once

namespace zv {

struct TaskUser;

// Default: nobody traces.
struct Debugger {
  bool isInstalled = false;  // with the editor of methods
  void (*ProcessStarts)(TaskUser&) = [](TaskUser&) {};
  void (*ProcessEnds)(TaskUser&) = [](TaskUser&) {};
  void (*CloseTraceWindow)() = [] {};  // of the running process
  void (*RequestTrace)() = [] {};      // the running process stops at its next line
};
inline constinit Debugger gDebugger;

}  // namespace zv
