#pragma once

// The program as a process: its own file, its end, signals, work put off to the next event wait,
// child programs, and the old platform's error numbers.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/file_types.h"

namespace zv {

// The process list holds this program and the file manager, which only takes Apple events.
struct ProcessSerialNumber {
  uint32_t high = 0;
  uint32_t low = 0;  // 0, 0: before the first process of the list
  bool operator==(const ProcessSerialNumber&) const = default;
};

constexpr OSType kFileManagerSignature = "MACS"_4;

struct ProcessInfo {
  ProcessSerialNumber number;
  OSType signature = 0;
  FSSpec file;  // the executable
};

OSErr GetCurrentProcess(ProcessSerialNumber* process);
OSErr GetNextProcess(ProcessSerialNumber* process);  // kErrNoSuchProcess past the last one
OSErr GetProcessInformation(const ProcessSerialNumber& process, ProcessInfo* info);
OSErr SetFrontProcess(const ProcessSerialNumber& process);

// Process information then names this file, which must exist, as the program's.
void TestProgramFile(const std::string& path);

// Ends the program at once, from any fiber: output is flushed, no destructor runs.
[[noreturn]] void ExitToShell();

void DebugStr(ConstStr255Param message);

// Work for the next event wait, on the main fiber. May be called from any fiber, not from signal
// handlers or other threads.
void DeferToWait(std::function<void()> work);

// `function` runs at the next event wait after the signal, so it may do anything; null: ignore it.
void OnSignal(int signal, void (*function)(int signal));
bool IsSignalWaiting(int signal);  // its function has still to run

// For the event wait: readable while deferred work or a signal is waiting, and what does the work.
int DeferredWorkDescriptor();
void RunDeferredWork();

struct ChildSpec {
  std::string path;                    // as execve takes it: nothing is searched
  std::vector<std::string> arguments;  // the program's own name first; empty: the path alone
  std::optional<std::vector<std::string>> environment;  // "name=value"; none: inherited
  std::string directory;                                // empty: inherited
  bool pipeInput = false;
  bool pipeOutput = false;  // standard output and errors, each its own pipe
};

// Our ends, non-blocking; -1 without a pipe. The caller closes them.
struct ChildPipes {
  int input = -1;
  int output = -1;
  int errors = -1;
};

// The child's id, -1 when none could be made. A program or directory that can't be used ends the
// child with an error line and status 1.
int32_t ChildStart(const ChildSpec& spec, ChildPipes* pipes);

// False while the child runs. `status` is 0 after a clean end, and for a child that isn't ours.
bool ChildEnded(int32_t child, int* status);

// The regular file of that name in a folder of PATH; empty: none.
std::string FindOnSearchPath(const std::string& program);

// The number that the old platform gives to a host error, for results that are kept or shown.
int OldErrno(int hostErrno);

}  // namespace zv
