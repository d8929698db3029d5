// Starting processes of the language, and what is left when they end.
#pragma once

#include <functional>

#include "lang/interp/process/task_user.h"

namespace zv {

enum ProcessStackKind : int16_t { kPlainStack = 3, kUserStack = 4, kWebStack = 8 };
int32_t GetProcessStackSize(int16_t stackKind);  // in bytes

struct ProcessStart {
  std::function<void()> main;
  PStr<30> name;
  int32_t kind = kInternalProcess;
  int32_t stackBytes = 0;  // 0: that of plain ones
  int32_t sliceTicks = 1;
  bool waits = false;              // until the new process has cleared `awaited` or has ended
  bool keepsResourceFile = false;  // the caller's, instead of the structure's
  bool inProcessMenu = true;
  bool ownConnection = false;      // to the server
  bool runsWithoutServer = false;  // `main` also runs when that connection can't be opened
};

// The number of the process, whose first slice has run. 0: memory is short, see LastError, or the
// process reported that its start failed.
ProcessNumber StartProcess(const ProcessStart& start);
// The calling process gets a language side; the main program too.
ProcessNumber AdoptProcess(PView name, int32_t kind);

// The running process goes on as if it had just begun: with nothing that the language has left in
// it, and with a new connection if it has one of its own. What it held must have been released.
void RestartProcess();

// At the end of a process: what it owns is released, and its number is free.
void KeepBasicTaskUser(ProcessNumber process);

// After the tables of a database are known, or more of them.
void EnsureProcessTableStates();

}  // namespace zv
