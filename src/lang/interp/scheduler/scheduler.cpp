/*
 * Shares the time of the program among its processes, which give up control themselves. A pass of
 * MainLoop first polls the network and fetches events while any come, then goes through the table
 * and gives a slice to each process whose turn it is. Yield leads from a process back to the
 * scheduler, and in the main program it makes a pass of its own. gLoop holds the state of the
 * loop; its `now` must be fresh before readiness or delays are tested. The install functions put
 * all this into tables of function pointers, through which other code reaches it.
 */
#include "lang/interp/scheduler/scheduler.h"

#include <algorithm>
#include <cstdlib>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/transaction.h"
#include "lang/interp/process/process_list.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/scheduler/activity_profile.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/exclusive_section.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_entry.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler_settings.h"
#include "lang/interp/scheduler/semaphores.h"
#include "lang/interp/scheduler/web_listener.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/components/component_table.h"
#include "net/components/network_call.h"
#include "net/components/stream_calls.h"
#include "net/link/database_steps.h"
#include "net/link/link_host.h"
#include "platform/base/clock.h"
#include "platform/ui/socket_waits.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_modal.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/window_host.h"

namespace zv {
namespace {

// In these units a sleep can grow by less than a tick: 128 of 256 is half a tick, so two quiet
// passes from 0 make the first whole one.
constexpr int32_t kSleepStep = 128;  // longer with every pass in which nothing happened
constexpr int32_t kSleepUnit = 256;  // of a tick

struct {
  SchedulerSettings settings;
  int32_t sleep = 0;       // in units
  uint32_t now = 0;        // ticks; read once for all processes that only wait
  uint32_t lastWait = 0;   // ticks
  uint32_t lastWork = 0;   // ticks; of the user, or of a process
  bool isRouting = false;  // as when the user drags a window
  bool isQuitting = false;
} gLoop;

// The unsigned difference survives a wrap of the counter. If the clock goes back from 1000 to 900,
// the result is 100 and not -100, so a delay can still end.
int32_t TicksSince(uint32_t ticks) {
  return std::abs(static_cast<int32_t>(gLoop.now - ticks));  // the clock may have been set back
}

bool IsToStop(ProcessNumber process) {
  const TaskUserBasic* user = GetTaskUserBasic(process);
  return user && !user->ended && user->abortRequested;
}

// Updates aren't in the queue: they are looked up in the windows, and only if the process accepts
// them.
bool HasEventFor(ProcessEntry& process) {
  return VZvEventIterator(process.events, process.eventMask).Current() ||
         ((process.eventMask & EventMaskOf(kUpdateEvent)) && HasUpdateFor(process.number));
}

// Some carets blink by these turns.
int32_t DelayOf(const ProcessEntry& process) {
  constexpr int32_t kQuietAfter = 60, kSoon = 5, kSeldom = 16;
  if (process.delay != kWhileIdle) return process.delay;
  return TicksSince(gLoop.lastWork) > kQuietAfter ? kSeldom : kSoon;
}

// More than the delay must have passed: one of 6 ticks is over when 7 have gone by. QuietTicks
// adds 1 for this reason.
bool IsDelayOver(const ProcessEntry& process) {
  return TicksSince(process.delayStart) > DelayOf(process);
}

// A pending connection counts only while the listener isn't busy, since HandConnectionToListener
// wouldn't hand it over before.
bool ListenerHasWork() {
  return gWebListener.pluginServes || gWebListener.isWoken || gWebListener.handed.session ||
         (!gWebListener.isBusy && gWebListener.pending.session) || gWebListener.hasWork();
}

enum class Readiness {
  kWaits,
  kWaitsIdly,  // for an event: it gets a turn once a tick without one
  kReady,
};

Readiness ReadyIf(bool condition) { return condition ? Readiness::kReady : Readiness::kWaits; }

// The order of the tests is the rule. An end or a pause outweighs a request to stop, which in turn
// outweighs all waits; a wait for a word outweighs events and delays.
Readiness ReadinessOf(ProcessEntry& process) {
  if (process.endRequested || (process.isPaused && !gLoop.isQuitting)) return Readiness::kWaits;
  if (IsToStop(process.number)) return Readiness::kReady;

  const bool isListener = process.number == gWebListener.process;
  // While the program quits, any delay counts as over, but a delay of 0 is none and ends nothing.
  const bool delayIsOver = process.delay && (gLoop.isQuitting || IsDelayOver(process));
  // Here the delay is a time limit for the word: whichever comes first ends the wait. Without a
  // delay, only the word does, or for the listener a wake-up.
  if (process.waitWord)
    return ReadyIf(*process.waitWord == 0 || delayIsOver || (isListener && gWebListener.isWoken));
  // Tested before isQuitting, so even then a process isn't resumed while its word is above 0.
  if (process.ioWaitWord) return ReadyIf(*process.ioWaitWord <= 0);
  if (gLoop.isQuitting) return Readiness::kReady;
  // Tested before the delay, so that an event ends a timed wait early.
  if (process.waitsForEvent && HasEventFor(process)) return Readiness::kReady;
  if (process.delay) return ReadyIf(delayIsOver);
  if (process.waitsForEvent && !process.waitsBriefly) return Readiness::kWaitsIdly;
  return ReadyIf(!isListener || ListenerHasWork());
}

// Visitors don't wait for what the user at the screen is asked.
bool ServesWeb(ProcessNumber process) {
  const TaskUser* user = GetTaskUser(process);
  return user && user->isWeb;
}

// Of those that stand still.
bool HasWindowToDraw(const ProcessEntry& process) {
  return process.waitsForEvent && !process.isPaused && !process.endRequested &&
         (process.eventMask & EventMaskOf(kUpdateEvent)) && HasUpdateFor(process.number);
}

// An idle waiter gets a turn only if its last slice began in another tick, so fast passes don't
// run it again and again.
bool HasTurn(ProcessEntry& process) {
  if (!MayRun(process.number)) return HasWindowToDraw(process);
  const Readiness readiness = ReadinessOf(process);
  return readiness == Readiness::kReady ||
         (readiness == Readiness::kWaitsIdly && process.sliceStart != gLoop.now);
}

// Stricter than HasTurn: idle waiters and mere redrawing don't count, or the loop would find work
// in each pass and hardly sleep.
bool IsReady(ProcessEntry& process) {
  return MayRun(process.number) && ReadinessOf(process) == Readiness::kReady;
}

void HandConnectionToListener() {
  if (gWebListener.isWoken || gLoop.isQuitting) gWebListener.handed = {};
  if (gWebListener.isBusy || gWebListener.handed.session) return;
  // Emptying `pending` makes room, so that PollWeb can accept the next connection.
  gWebListener.handed = std::exchange(gWebListener.pending, {});
}

void RunProcesses() {
  gLoop.now = TickCount();
  gExclusiveSection.CheckTime();
  // The last slot is asked for anew in each round, and each entry is looked up again, because a
  // slice can create and end processes.
  for (ProcessNumber number = 1; number <= LastProcessSlot(); ++number) {
    ProcessEntry* process = FindProcess(number);
    if (!process || !HasTurn(*process)) continue;
    if (number == gWebListener.process) HandConnectionToListener();
    // Found out before the slice, which may consume the events or end the process. Turns that only
    // blink a caret don't count as work: they would renew lastWork every few ticks, and DelayOf
    // would never reach its longer delay.
    const bool works =
        !process->looksAround && (process->delay != kWhileIdle || HasEventFor(*process));
    // The step back cancels the step of the loop, so the same number is looked up again.
    if (RunProcess(number) > 0) --number;  // it goes on with the process that it has created
    gLoop.now = TickCount();
    if (works) gLoop.lastWork = gLoop.now;
    gExclusiveSection.CheckTime();
  }
}

// Whether data moved lately, so that more is to be expected soon.
bool NetworkIsActive() {
  constexpr int32_t kSlots = 60;
  auto& activity = gNetworkStatistics.activity;
  static int32_t lastSlot = -1;
  const int32_t slot = static_cast<int32_t>(TickCount() % kSlots);
  if (slot != lastSlot) {
    // The 30 slots ahead still hold counts of the last round. From slot 50, this clears 51 to 59
    // and 0 to 20, before they could pass for recent.
    for (int32_t i = 1; i <= kSlots / 2; ++i) activity[(slot + i) % kSlots] = 0;
    lastSlot = slot;
  }
  const int32_t lookedAt = gLoop.settings.busySleep ? 2 : 20;
  for (int32_t i = 0; i < lookedAt; ++i) {
    if (activity[(slot + kSlots - i) % kSlots] > 0) return true;
  }
  return false;
}

// There is room for one connection at a time: as long as one is pending, handed over or being
// served, no other is accepted and only the streams are polled.
int16_t PollWeb() {
  const bool accepts = gWebListener.process && !gWebListener.isBusy &&
                       !gWebListener.handed.session && !gWebListener.pending.session;
  if (!accepts) return PollStreamConnections();
  WebListener::Connection connection;
  const int16_t result =
      PollIncomingConnection(connection.session, connection.connection, DefaultNetworkComponent(),
                             connection.peer, connection.local);
  if (result != 0 || !connection.session) return kIdleQuiet;
  gWebListener.pending = connection;
  return kIdleActive;
}

// Whether something moved.
bool NetworkPollStep() {
  if (!DefaultNetworkComponent()) return false;
  const StProfile profile(kProfileNetwork);
  int16_t result = NetworkIdleDefault();
  if (gWebListener.pluginPolls) {
    gWebListener.pluginPolls(result);
  } else if (const int16_t web = PollWeb(); result != kIdleActive) {
    // PollWeb has run in either case; its result only counts if the network itself wasn't active.
    result = web;
  }
  return result == kIdleActive || NetworkIsActive();
}

// Handlers of the platform's objects see the event first. Empty: it is done, or not for processes.
Counted<VZvEvent> OfferToHandlers(EventRef event) {
  // A result of 0 says that a handler took the event, so no process may see it again.
  if (SendEventToEventTarget(event, GetEventDispatcherTarget()) == 0) return {};
  EventRecord record;
  if (!ConvertEventRefToEventRecord(event, &record)) return {};
  const bool isMove = record.what == kSystemEvent && record.message == kMouseMovedMessage;
  return isMove ? Counted<VZvEvent>() : MakeCounted<VZvEvent>(event, &record);
}

void GiveToProcess(const Counted<VZvEvent>& event) {
  // Routing may last as long as the user drags; the flag keeps IsAnythingUnderWay from answering
  // for that time.
  gLoop.isRouting = true;
  const ProcessNumber target = RouteEventToProcess(*event);
  gLoop.isRouting = false;
  ProcessEntry* process = FindProcess(target);
  if (!process) return;
  EnqueueProcessEvent(process->events, event);
  // A process that stands in its wait gets the event at once, without waiting for the next pass.
  // In all other cases the event stays in its queue.
  const bool runsNow = process->waitsForEvent && !process->runsUpdateCallback &&
                       !process->isPaused && !gExclusiveSection.IsTaken();
  if (runsNow) RunProcess(target);
}

// Whether an event came.
bool WaitAndRouteEvent(int32_t ticks) {
  FlushLocalPseudoResFilesIfDue();
  RestoreEmergencyReserve();

  EventRef received = nullptr;
  {
    const StProfile profile(kProfileSystem);
    const bool wasHeld = std::exchange(gReserveIsHeld, true);
    // Sockets are served only inside the wait. Both flags go back before the event is handled,
    // which can run a process.
    gServesSockets = true;
    ReceiveNextEvent({}, ticks / double{kTicksPerSecond}, true, &received);
    gServesSockets = false;
    gReserveIsHeld = wasHeld;
  }
  Counted<VZvEvent> event;
  if (received) {
    gLoop.lastWork = TickCount();
    event = OfferToHandlers(received);
    // The event was taken out of the queue, so it must be released here, after OfferToHandlers has
    // made its own object of it.
    ReleaseEvent(received);
    UpdateFrontProcess();
  }
  gProcessHost.AfterEventWait(event ? event->GetRecord() : EventRecord());
  if (event) GiveToProcess(event);
  // True even if a handler took the event and no process got it.
  return received;
}

// While all processes wait for the user or for a time, only an event or the server needs the loop
// before the first of those times. 0: somebody may want it sooner.
int32_t QuietTicks() {
  constexpr int32_t kLongest = 30, kLongestWithWeb = 6;
  int32_t ticks = gWebListener.process ? kLongestWithWeb : kLongest;
  for (ProcessNumber number = 1; number <= LastProcessSlot(); ++number) {
    const ProcessEntry* process = FindProcess(number);
    if (!process || process->isPaused || number == gWebListener.process) continue;
    // Words that others clear wait for nothing but their turns.
    if (process->delay == 0 || process->ioWaitWord) return 0;
    // With a delay of 20 that began 15 ticks ago, this gives 20 - 15 + 1 = 6, the first moment at
    // which IsDelayOver holds. An overdue delay can make it negative, which the caller's maximum
    // evens out.
    ticks = std::min(ticks, DelayOf(*process) - TicksSince(process->delayStart) + 1);
  }
  return ticks;
}

// Whether to look again before the processes get their turns.
bool LookForEvent() {
  const bool networkMoved = NetworkPollStep();
  gLoop.now = TickCount();
  // Whoever runs alone asks the user something, and what is half drawn may wait for the answer.
  if (IsAnyWindowUpdating() && !AnyTaskUserTraced() && !gExclusiveSection.IsTaken()) {
    if (!AnyProcessReady()) HostRelax();  // its process waits for the server
    return false;
  }

  const SchedulerSettings& settings = gLoop.settings;
  const bool isAnyReady = AnyProcessReady();
  const bool isBusy = networkMoved || isAnyReady;
  // Work brings the sleep back to its short value at once, while quiet passes lengthen it step by
  // step up to the maximum.
  gLoop.sleep = isBusy ? settings.busySleep
                       : std::min<int32_t>(gLoop.sleep + kSleepStep, settings.maximumSleep);
  // What the user does is taken at once, unless a process has work.
  const int32_t interval = isAnyReady ? std::max<int32_t>(settings.eventInterval, 1)  //
                                      : settings.eventInterval;
  if (TicksSince(gLoop.lastWait) < interval) {
    // While the program quits, a process that waits for the user's answer counts as ready, too.
    if (!isAnyReady || gLoop.isQuitting) HostRelax();
    return false;
  }
  gLoop.lastWait = gLoop.now;
  const int32_t sleep = gLoop.sleep / kSleepUnit;
  // QuietTicks may lengthen the sleep only after a quiet pass whose sleep has reached a whole
  // tick.
  const bool came = WaitAndRouteEvent(isBusy || sleep == 0 ? sleep : std::max(sleep, QuietTicks()));
  if (!came && networkMoved && !isAnyReady) HostRelax();
  return came;
}

// Those that are older than the database.
void RegisterOpenWindows() {
  constexpr uint32_t kUntouchedClass = 9;
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window)) {
    uint32_t windowClass = 0;
    GetWindowClass(window, &windowClass);
    // Windows that have an entry keep their owner.
    if (windowClass == kUntouchedClass || FindWindowEntry(window)) continue;
    if (WindowEntry* entry = GetOrRegisterWindow(window))
      entry->owner = kApplicationProcessNumber;  // which starts later
  }
}

void SetProcessIOWaitWord(const int32_t* word) {
  if (ProcessEntry* process = CurrentProcess()) process->ioWaitWord = word;
}

void InstallProcesses() {
  gProcesses.Current = GetCurrentProcessNumber;
  gProcesses.Yield = Yield;
  gProcesses.YieldIfSliceElapsed = YieldIfSliceElapsed;
  gProcesses.Delay = DelayProcess;
  gProcesses.MustStop = [] { return IsToStop(GetCurrentProcessNumber()); };
  gProcesses.Start = CreateProcess;
  gProcesses.IsFree = [](ProcessNumber process) { return process > 0 && !FindProcess(process); };
  gProcesses.Pause = PauseProcess;
  // The default of ResumeProcess applies, so resuming through the table also ends a delay.
  gProcesses.Resume = [](ProcessNumber process) { ResumeProcess(process); };
  gProcesses.RequestStop = [](ProcessNumber process) {
    // abortRequested is the flag that IsToStop reads, so MustStop becomes true for the process.
    if (TaskUser* user = GetTaskUser(process)) user->stopRequested = user->abortRequested = true;
    // Whatever it waits for, it gets a turn to look.
    if (ProcessEntry* entry = FindProcess(process)) entry->ioWaitWord = nullptr;
  };
  gProcesses.SetExclusive = [](bool on) {
    on ? gExclusiveSection.Enter() : gExclusiveSection.Leave();
  };
  gProcesses.MaySwitch = [] { return !SwitchingSuspended(); };
  gServesVisitor = [] { return ServesWeb(gProcesses.Current()); };
  gProcesses.SetIOWaitWord = SetProcessIOWaitWord;
}

// For the script that plays the user: an answer of the server is still to come, or work to be done,
// or another process takes over the menus. Whoever follows the mouse keeps the others from running.
bool IsAnythingUnderWay() {
  if (CurrentProcess() || gLoop.isRouting) return false;
  const ProcessNumber front = GetFrontProcessNumber();
  if (GetFrontProcessNumber(true) != front) return true;
  gLoop.now = TickCount();
  for (ProcessNumber number = 1; number <= LastProcessSlot(); ++number) {
    ProcessEntry* process = FindProcess(number);
    if (!process || process->mayBeStopped) continue;
    if (GetProcessState(number) == kProcessWaitsForIO || IsReady(*process)) return true;
  }
  return false;
}

void InstallWindowHost() {
  gWindowHost.FrontDocument = GetFrontDocumentWindow;
  gWindowHost.FrontVisible = GetFrontVisibleWindow;
  gWindowHost.ProcessOf = GetProcessOfWindow;
  gWindowHost.KindOf = GetWindowEntryKind;
  gWindowHost.IsActive = IsWindowActiveForProcess;
  gWindowHost.Select = SelectWindowEntry;
  gWindowHost.Show = ShowProcessWindow;
  gWindowHost.Close = CloseProcessWindow;
  gWindowHost.AllowInFront = FindWindowEntryAndSetState;
}

}  // namespace

void InstallScheduler() {
  InstallProcesses();
  InstallWindowHost();
  // The flag is turned round: suspending updates passes false to AdjustProcessNesting.
  gRunningCode.SuspendUpdates = [](bool on) { AdjustProcessNesting(gProcesses.Current(), !on); };
  gLinkHost.AdjustProcessNesting = AdjustProcessNesting;
  gLinkHost.NextEvent = [](EventRecord& event) { return WaitProcessEvent(kEveryEvent, event); };
  gLinkHost.IsShuttingDown = IsQuitting;
  // InitScheduler puts the settings back to their defaults, so the stored ones have to be applied
  // after it.
  AtDatabaseOpen(kReadStructureSettings, [] {
    UseStoredSchedulerSettings();
    return true;
  });
  InstallSemaphores();
  InstallSchedulerParameter();
  UiSetBusyProbe(IsAnythingUnderWay);
  UiSetKeyReturner([] {
    gRunningCode.OpensQuestion();
    gRunningCode.AsksForEvents();  // through the platform
    ReturnKeysToPlatform();
  });
  UiSetUserProbe([] { return !gServesVisitor(); });
}

void InitScheduler() {
  gLoop = {};
  ResetEventRouter();
  gWebListener = {};
  // The purge comes first, because RegisterOpenWindows skips each window that still has an entry.
  PurgeWindowTable();
  RegisterOpenWindows();
}

void DisposeProcessTables() {
  ReleaseAllProcessSlots();
  DisposeWindowTable();
  ResetEventRouter();
}

// Events are fetched until none comes or LookForEvent wants the processes to run. Without
// waitForEvents, only the processes get their turns.
void MainLoop(bool waitForEvents) {
  while (waitForEvents && LookForEvent()) {
  }
  RunProcesses();
}

void Yield() {
  // No other process may run now, but the connection still has to be served while the caller
  // waits.
  if (SwitchingSuspended()) {
    NetworkIdleDefault();
    HostRelax();
  } else if (CurrentProcess()) {
    SwitchToScheduler();
  } else {
    MainLoop();
  }
}

// In the main program there is no slice to measure, so it yields at each call. While switching is
// suspended, not even the network is polled.
void YieldIfSliceElapsed() {
  if (SwitchingSuspended()) return;
  if (!CurrentProcess() || IsSliceOver()) Yield();
}

// Besides those that the exclusive section lets run, web processes and the holder of an exclusive
// transaction go on. While the program quits, all may run, so that they can come to their end.
bool MayRun(ProcessNumber process) {
  return gLoop.isQuitting || gExclusiveSection.LetsRun(process) || ServesWeb(process) ||
         process == ExclusiveTransactionHolder();
}

void SetQuitting(bool quitting) { gLoop.isQuitting = quitting; }
bool IsQuitting() { return gLoop.isQuitting; }

void SetSchedulerSettings(const SchedulerSettings& settings) { gLoop.settings = settings; }
const SchedulerSettings& GetSchedulerSettings() { return gLoop.settings; }

bool AnyProcessReady() {
  // Refreshes `now` itself, so callers needn't do it before.
  gLoop.now = TickCount();
  for (ProcessNumber number = 1; number <= LastProcessSlot(); ++number) {
    ProcessEntry* process = FindProcess(number);
    if (process && IsReady(*process)) return true;
  }
  return false;
}

// Process 0 stands for the current one.
void SetTaskUserTraceFlag(ProcessNumber process, bool traced) {
  if (TaskUser* user = process ? GetTaskUser(process) : CurrentTaskUser()) user->isTraced = traced;
}

bool AnyTaskUserTraced() {
  return std::ranges::any_of(ProcessUserList(), [](const auto& user) {
    return user && !user->ended && static_cast<const TaskUser&>(*user).isTraced;
  });
}

}  // namespace zv
