// Objects with a process of their own, in which they serve their windows or work step by step.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

#include "toolbox/core/object.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/string.h"
#include "toolbox/system/host/message.h"

namespace zv {

class VWindow;

class VTask : public VObject {
 public:
  // The owner is only remembered. A stack of 0 bytes: the usual one. Names of local tasks get a "$"
  // in front.
  VTask(VObject* owner, const VString& name, int32_t stackSize = 0, bool local = false);
  ~VTask() override;  // its process then ends by itself
  VTask(const VTask&) = delete;
  VTask& operator=(const VTask&) = delete;

  // Returns when OnStart has run. False: there is no process.
  bool Start();
  // The task deletes itself at its end.
  static bool StartOwned(std::unique_ptr<VTask> task);
  // Returns when the process has ended, but at once when called in that process.
  void Stop();

  void Pause() { gProcesses.Pause(GetProcess()); }
  void Resume() { gProcesses.Resume(ProcessOrCurrent()); }
  void Sleep(int32_t milliseconds);

  VObject* GetOwner() const { return fOwner; }
  ProcessNumber GetProcess() const;  // 0: none
  int32_t GetStackSize() const { return fStackSize; }
  bool IsEnding() const { return fIsEnding; }  // or has ended

  // Windows stay their makers'.
  void AddWindow(VWindow* window);
  void RemoveWindow(VWindow* window) { std::erase(fWindows, window); }
  bool HasWindow(const VWindow* window) const;
  const std::vector<VWindow*>& GetWindows() const { return fWindows; }
  // The visible ones. They count as visible while they are hidden.
  void ShowWindows(bool show);
  void IdleWindows();

  void PostMessage(Counted<VMessage> message) { fMessages.push_back(std::move(message)); }
  Counted<VMessage> PopMessage();  // the oldest; empty when there is none

 protected:
  // Before Start: the process calls Step instead of serving windows.
  void WorkInSteps() { fHasWindows = false; }
  void SetEventWait(int32_t ticks) { fEventWait = ticks; }

  // All are called in the task's process.
  virtual void OnStart() {}
  virtual bool Step() { return false; }  // whether there is more to do
  virtual void OnIdle() {}               // no event came
  virtual void OnEnd() {}

 private:
  class Run;
  ProcessNumber ProcessOrCurrent() const;

  VObject* fOwner;
  VStr<255> fName;
  int32_t fStackSize;
  int32_t fEventWait = 0;
  bool fHasWindows = true;
  bool fIsEnding = false;
  std::vector<VWindow*> fWindows;
  std::deque<Counted<VMessage>> fMessages;
  Counted<Run> fRun;  // the latest
};

// Serves the floating windows of its owner.
class VFloaterTask final : public VTask {
 public:
  VFloaterTask(VObject* owner, const VString& name) : VTask(owner, name, 0, true) {
    SetEventWait(10);
  }
};

}  // namespace zv
