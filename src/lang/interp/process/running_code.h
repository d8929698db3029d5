// The code that runs, as an error message and the windows need to know it.
#pragma once

#include <cstdint>
#include <string>

#include "platform/base/memory.h"

namespace zv {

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
  // Asked now and then while methods run: the user wants them to end.
  bool (*IsStopped)() = [] { return false; };
  // The same for code that lets nobody else have a turn, so that no process gets its events.
  bool (*IsStoppedAlone)() = [] { return false; };
  // Before something opens that the user is to answer: what he did earlier wasn't meant for it.
  void (*OpensQuestion)() = [] {};
  // The running process asks for events: the user has it back, however long its methods have
  // worked.
  void (*AsksForEvents)() = [] {};
  // No code runs to draw the windows of the process while this is on. Calls nest; the scheduler
  // takes back what a process leaves.
  void (*SuspendUpdates)(bool on) = [](bool) {};
};
inline constinit RunningCode gRunningCode;

}  // namespace zv
