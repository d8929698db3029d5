// What the processes of the language need of rooms above them. Each hook works by itself until a
// higher room fills it in its Install...().
#pragma once

#include <span>
#include <string>

#include "platform/memory.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

struct TaskUser;

// The line that the interpreter is running, as an error message shows it.
struct SourceLine {
  std::string text;
  int32_t selectionStart = 0, selectionEnd = 0;  // where the error is
};

// Default: no code runs.
struct RunningCode {
  // The tokens of the statement that is being evaluated; null: there is none.
  Handle (*CurrentStatement)() = []() -> Handle { return nullptr; };
  // `position` is a token's; -1: not known.
  SourceLine (*LineOfTokens)(Handle tokens, int32_t position) = [](Handle, int32_t) {
    return SourceLine();
  };
  // No code runs to draw the windows of the process while this is on. Calls nest; the scheduler
  // takes back what a process leaves.
  void (*SuspendUpdates)(bool on) = [](bool) {};
};
inline constinit RunningCode gRunningCode;

// Default: nobody traces.
struct Debugger {
  bool isInstalled = false;  // with the editor of methods
  void (*ProcessStarts)(TaskUser&) = [](TaskUser&) {};
  void (*ProcessEnds)(TaskUser&) = [](TaskUser&) {};
  void (*CloseTraceWindow)() = [] {};  // of the running process
  void (*RequestTrace)() = [] {};      // the running process stops at its next line
};
inline constinit Debugger gDebugger;

// Messages that all plug-ins get. Default: there are none.
enum PluginMessage : int16_t { kProcessStartsMessage = -3, kProcessEndsMessage = -4 };
struct PluginHost {
  void (*Broadcast)(PluginMessage) = [](PluginMessage) {};
};
inline constinit PluginHost gPluginHost;

}  // namespace zv
