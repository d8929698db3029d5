// Runs another program and talks to it through pipes, while other processes of ours go on.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "toolbox/core/object.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/string.h"

namespace zv {

class VArrayString;

class VProcessLauncher final : public VObject {
 public:
  VProcessLauncher();
  ~VProcessLauncher() override;  // waits
  VProcessLauncher(const VProcessLauncher&) = delete;
  VProcessLauncher& operator=(const VProcessLauncher&) = delete;

  // A name without "/" is looked for on the search path, then in the working directory.
  void SetProgramPath(const VString& path);
  void SetProgramPath(const char* path) { SetProgramPath(VMacText(PView(path))); }
  void SetDirectory(const VString& folder) { fDirectory = folder; }  // a colon path; empty: ours

  // The program's own name comes first. Without any, it is the path.
  void AddArgument(const VString& argument);
  void AddArgument(const char* argument) { AddArgument(VMacText(PView(argument))); }
  void SetArgumentVector(std::vector<std::string> arguments) { fArguments = std::move(arguments); }

  // In place of our own environment. Pairs without a name are left out; without any pair, or with
  // lists of different lengths, the child has ours. Web forms send the Windows set.
  void SetEnvironment(const VArrayString* names, const VArrayString* values,
                      CharSet charSet = kAnsiCharSet);

  void SetPipeInput(bool pipe) { fPipeInput = pipe; }
  void SetPipeOutput(bool pipe) { fPipeOutput = pipe; }  // else it writes where we do
  void SetWaitForExit(bool wait) { fWaitForExit = wait; }

  // 0, -1: no child could be made. A program that can't be started is a child that writes an error
  // line and fails.
  int32_t Launch();

  // All of these answer -1 without a child or its pipe.

  // Waits until all is written, the child takes no more or the time is over. Answers how much it
  // took.
  int32_t WriteToChild(const void* bytes, int32_t count, int32_t ticks = kNoLimit);
  void CloseChildInput();
  // How much there was, after a short wait if need be; 0: nothing yet, -1: that was all.
  int32_t ReadFromChild(void* bytes, int32_t count);
  int32_t ReadErrorsFromChild(void* bytes, int32_t count);

  void KillChild();  // at once; it still has to be waited for
  // Closes the pipes and waits for the child's end. -1: it failed.
  int32_t Wait();

 private:
  class Child;

  std::string fProgram;
  VText fDirectory;
  std::vector<std::string> fArguments;
  std::optional<std::vector<std::string>> fEnvironment;
  bool fPipeInput = true, fPipeOutput = true, fWaitForExit = true;
  std::unique_ptr<Child> fChild;
};

}  // namespace zv
