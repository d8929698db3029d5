/*
 * Runs tasks in processes of their own. Starting a task makes a Run, queues it and creates a
 * process that takes it from the queue, calls OnStart, serves events or steps until the task is to
 * end, then calls OnEnd. A Run is counted and can outlive its task, whose destructor clears the
 * Run's pointer, so the pointer must be tested again after calls that may delete the task. Ending
 * is cooperative: Stop sets a flag, resumes the process and waits until the Run has ended.
 */
#include "toolbox/system/host/task.h"

#include <algorithm>
#include <utility>

#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/screen/help_tip.h"
#include "toolbox/system/host/host_services.h"
#include "toolbox/system/host/task_windows.h"

namespace zv {
namespace {

constexpr int32_t kUsualStack = 16000;
constexpr uint16_t kEndEvent = 33;

}  // namespace

// One life of a task's process. It outlives the task, which anything that the process calls may
// delete, and tells whoever waits for the end.
class VTask::Run final : public IRefCountable, private ProcessClaim {
 public:
  explicit Run(VTask& task) : fTask(&task), fResources(CurResFile()) {}

  // Answers when the process works, or won't.
  bool Start();
  static void ServeFirstWaiting();

  void OwnTask(std::unique_ptr<VTask> task) { fOwned = std::move(task); }
  void LoseTask() { fTask = nullptr; }
  ProcessNumber Process() const { return fProcess; }
  bool HasEnded() const { return fHasEnded; }

 private:
  void Serve();
  void ServeWindows();
  void HandleEvent(const EventRecord& event);
  void End();
  // This way to the end doesn't pass through the rest of Serve, so OnEnd is not called here.
  void ReleaseAllOf(ProcessNumber) override { End(); }

  // While this holds there is a task.
  bool IsWanted() {
    // A stop asked of the process is copied into the task's own flag, so IsEnding reports it too.
    if (fTask && gProcesses.MustStop()) fTask->fIsEnding = true;
    return fTask && !fTask->fIsEnding;
  }

  // Whose processes have not begun yet, in the order in which they will.
  static inline std::deque<Counted<Run>> gWaiting;

  VTask* fTask;  // null: it was deleted
  // Filled by StartOwned alone. The task counts its Run in fRun and the Run owns the task, so the
  // two hold each other until End resets this.
  std::unique_ptr<VTask> fOwned;
  int16_t fResources;
  ProcessNumber fProcess = 0;
  bool fHasStarted = false, fHasEnded = false;
  std::unique_ptr<TaskEvents> fEvents;
  Counted<Run> fSelf;  // while the process works
};

bool VTask::Run::Start() {
  // The process begins in a plain function without arguments, so its Run is handed over through
  // gWaiting. Letting one start through at a time keeps that queue matched to its processes.
  static ProcessLock starting;
  if (!starting.Take()) return false;
  gWaiting.push_back(Counted<Run>::Share(this));
  PStr<80> name;
  fTask->fName.ToPString(name);
  const ProcessNumber process = StartLanguageProcess(ServeFirstWaiting, name, fTask->fStackSize);
  if (process) {
    // The process may already have run to its end before its number arrives here. End has then set
    // fProcess to 0, and it must stay so.
    if (!fHasEnded) fProcess = process;
    WaitYielding([this] { return fHasStarted || fHasEnded; });
  } else {
    gWaiting.pop_back();
    End();
  }
  starting.Give();
  // Tests the local number, since fProcess is 0 again for a task that has already finished, which
  // still counts as started.
  return process != 0;
}

void VTask::Run::ServeFirstWaiting() {
  if (gWaiting.empty()) return;
  Run& run = *gWaiting.front();
  // The Run now holds itself, so the reference stays valid when the queue drops its entry.
  run.fSelf = std::move(gWaiting.front());
  gWaiting.pop_front();
  run.Serve();
}

void VTask::Run::Serve() {
  // Set here as well as in Start, because OnStart may need the number before Start has received
  // it.
  fProcess = gProcesses.Current();
  NoteHeldBy(fProcess);
  UseResFile(fResources);
  if (fTask) {
    const StPort port;
    fTask->OnStart();
  }
  fHasStarted = true;
  if (fTask && fTask->fHasWindows) {
    ServeWindows();
  } else {
    while (IsWanted() && fTask->Step()) gProcesses.YieldIfSliceElapsed();
  }
  if (fTask) fTask->OnEnd();
  NoteFreedBy(fProcess);
  // Must stay the last step: End gives up the Run's hold on itself, and the Run may be gone when
  // it returns.
  End();
}

void VTask::Run::ServeWindows() {
  fEvents = gTaskWindows.EventsOf(*fTask);
  while (IsWanted()) {
    EventRecord event;
    GetProcessEvent(kEveryEvent, fTask->fEventWait, event);
    // Other code runs during the wait for an event and in the dialogs, and may stop or delete the
    // task. That is why IsWanted is asked after each. An event that a dialog takes goes no
    // further.
    if (IsWanted() && !OfferEventToDialogs(event) && IsWanted()) HandleEvent(event);
  }
}

void VTask::Run::HandleEvent(const EventRecord& event) {
  if (event.what == kEndEvent) {
    SetTipFlag(true);
    fTask->fIsEnding = true;
    return;
  }
  if (event.what == kNullEvent) fTask->OnIdle();
  // OnIdle may have ended or deleted the task. fEvents is null when the views have supplied no
  // handler.
  if (IsWanted() && fEvents) fEvents->Handle(event);
}

void VTask::Run::End() {
  if (std::exchange(fHasEnded, true)) return;
  // Keeps the Run alive until this function returns, although resetting fOwned can destroy the
  // task and the count in its fRun. The exchange above makes a second call do nothing.
  const Counted<Run> self = std::move(fSelf);
  fProcess = 0;
  if (fTask) fTask->fIsEnding = true;
  fEvents.reset();
  fOwned.reset();
}

VTask::VTask(VObject* owner, const VString& name, int32_t stackSize, bool local)
    : fOwner(owner), fStackSize(stackSize ? stackSize : kUsualStack) {
  if (local) fName.AppendChar('$');
  fName.AppendString(name);
}

VTask::~VTask() {
  if (fRun) fRun->LoseTask();
}

bool VTask::Start() {
  if (GetProcess()) return false;
  fIsEnding = false;
  // The local count keeps the Run in being if OnStart deletes the task, and fRun with it.
  const Counted<Run> run = fRun = MakeCounted<Run>(*this);
  return run->Start();
}

bool VTask::StartOwned(std::unique_ptr<VTask> task) {
  const Counted<Run> run = task->fRun = MakeCounted<Run>(*task);
  run->OwnTask(std::move(task));
  return run->Start();
}

void VTask::Stop() {
  fIsEnding = true;
  const Counted<Run> run = fRun;  // the task may be gone before its process
  if (!GetProcess() || GetProcess() == gProcesses.Current()) return;
  // A paused process would never see the flag, and the wait below would not end.
  Resume();
  WaitYielding([&] { return run->HasEnded(); });
}

ProcessNumber VTask::GetProcess() const { return fRun ? fRun->Process() : 0; }

ProcessNumber VTask::ProcessOrCurrent() const {
  const ProcessNumber process = GetProcess();
  return process ? process : gProcesses.Current();
}

void VTask::Sleep(int32_t milliseconds) {
  // Turns milliseconds into ticks of a sixtieth of a second, rounding down: 500 become 30, and
  // anything below 17 becomes 0. The product is made in 64 bits so that long times don't overflow.
  gProcesses.Delay(ProcessOrCurrent(), static_cast<int32_t>(int64_t{milliseconds} * 6 / 100));
}

void VTask::AddWindow(VWindow* window) {
  fWindows.push_back(window);
  // GetProcess is 0 outside a run, so a window gets the task's own process only if it is added
  // while that works.
  SetProcessOfWindow(gTaskWindows.ReferenceOf(*window), GetProcess());
}

bool VTask::HasWindow(const VWindow* window) const {
  return std::ranges::find(fWindows, window) != fWindows.end();
}

void VTask::ShowWindows(bool show) {
  for (const VWindow* window : fWindows) {
    if (!gTaskWindows.IsVisible(*window)) continue;
    const WindowRef reference = gTaskWindows.ReferenceOf(*window);
    show ? ShowWindow(reference) : HideWindow(reference);
  }
}

void VTask::IdleWindows() {
  const std::vector<VWindow*> windows = fWindows;  // some may close, others open
  for (VWindow* window : windows) {
    // HasWindow merely compares pointers, so it must come first: an earlier Idle may have closed
    // and deleted this window.
    if (HasWindow(window) && gTaskWindows.IsVisible(*window)) gTaskWindows.Idle(*window);
  }
}

Counted<VMessage> VTask::PopMessage() {
  if (fMessages.empty()) return {};
  Counted<VMessage> oldest = std::move(fMessages.front());
  fMessages.pop_front();
  return oldest;
}

}  // namespace zv
