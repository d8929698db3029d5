/*
 * Starts the processes that run methods, and runs methods in processes that exist already.
 * StartHandlerProcess puts the same beginning before each body: a method, the loop of the event
 * method, or nothing. The event loop shares gEventCall with the functions that start, stop and
 * filter it. Each run of a method lies between BeginRun and an end that either keeps what the
 * method has set or gives it up, and EndRunForNext chooses between them. RunMethodHere also clears
 * away what its method has left open, and puts the current window back.
 */
#include "shell/handler_processes.h"

#include <iterator>
#include <memory>
#include <span>

#include "data/records/current_record.h"
#include "data/records/query_run.h"
#include "data/records/record_host.h"
#include "data/records/run_locks.h"
#include "data/records/selection.h"
#include "data/records/transaction.h"
#include "data/structure/method_list.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/code_descriptor.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "lang/interp/values/field_value.h"
#include "lang/interp/values/process_windows.h"
#include "net/link/connection_hold.h"
#include "net/link/keep_alive.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/process_status.h"
#include "net/link/user_host.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "resources/app/main_window.h"
#include "resources/lang/errors.h"
#include "resources/net/link.h"
#include "shell/application_menus.h"
#include "shell/environment.h"
#include "shell/menu_bar.h"
#include "shell/printing/print_job.h"
#include "shell/progress.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/run_state.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// The character that all function keys send; DescribeKey tells them apart by their key code.
constexpr uint8_t kFunctionKey = 16;

// Of the event method; one process runs it.
struct {
  PStr<31> method;
  bool isStopped = false;
  bool isFiltered = false;  // the event that it looks at
} gEventCall;

// The method can be stopped here through StopEventProcess or from the scheduler's side, and either
// is enough.
bool IsEventMethodOn() { return !gEventCall.isStopped && !IsEventMethodStopped(); }

// What every such process does first. Its starter goes on.
void BeginHandlerProcess() {
  TaskUser& user = *CurrentTaskUser();
  if (!user.opensConnection) ConnectWhenNeeded();
  // Until now the starter has been waiting, as StartHandlerProcess asks for, so the connection is
  // there before it goes on.
  user.awaited = false;
  SetDelimiterParameters({});
  if (!user.isWeb) OfferEditMenu();
  if (!user.isWeb && LiveProcessCount() > 1) gLinkHost.OpenProcessWindow();
  // Last, so that the body begins without an error from the steps above.
  PendingRuntimeError() = 0;
}

ProcessNumber StartHandlerProcess(std::function<void()> body, PView name, int32_t kind,
                                  int32_t stackBytes) {
  // A name with $ in front means no connection of its own: "$Log" does without, "Log" gets one.
  return StartProcess({.main =
                           [body = std::move(body)] {
                             BeginHandlerProcess();
                             body();
                           },
                       .name = PStr<30>(name),
                       .kind = kind,
                       .stackBytes = stackBytes,
                       .waits = true,
                       .ownConnection = !name.starts_with('$')});
}

void MethodProcessBody(MethodStart& start) {
  const PrintingOfMethod printing;
  const auto run = [&] {
    if (CurrentTaskUser()->opensConnection) RefreshAllTableCounts();
    if (start.isTraced) gDebugger.RequestTrace(TraceReason::kNewProcess);
    StatementContext context;
    context.parameters = start.parameters.slots;
    RunProjectMethod(start.method, context);
  };
  // A wrapper gets the run as a function and has to call it, or the method never runs. It can thus
  // do work both before and after.
  start.around ? start.around(run) : run();
  FinishPrintJob();
}

// What a method has set stays for the next ones, also when "Stop method" has ended it; what an
// error has left half done doesn't.
void EndRunForNext(bool hasFailed) { hasFailed && !gProcesses.MustStop() ? EndRun() : KeepRun(); }

void RunForNext(const std::function<void()>& method) {
  // Older errors go first, so that HasMethodFailed speaks of this method alone.
  ForgetMethodErrors();
  BeginRun();
  method();
  EndRunForNext(HasMethodFailed());
}

// --- The event method ---

void SetEventVariable(const char* name, int32_t value) {
  VariableRef variable{.name = name, .scope = kProcessScope};
  SetVariableRefLongint(variable, value);
}

void DescribeClick(const EventRecord& event) {
  WindowRef window = nullptr;
  FindWindow(event.where, &window);
  const WindowRef own = CurrentTaskUser()->currentWindow;
  Point where = event.where;
  // The place is told in the window that was hit, else in the process's current window; with
  // neither it stays global. In a window whose content starts at 100 across and 50 down, a click
  // at 130, 70 gives Mousex 30 and Mousey 20.
  if (const WindowRef local = window ? window : own) {
    const StPort port(GetWindowPort(local));
    GlobalToLocal(&where);
  }
  SetEventVariable("Mousey", where.v);
  SetEventVariable("Mousex", where.h);
  SetEventVariable("Mouseproc", GetProcessOfWindow(window));
  SetEventVariable("Mousedown", 1);
  SetEventVariable("Keycode", 0);
}

void DescribeKey(const EventRecord& event) {
  // The lowest byte of the message is the character, the next one the key code. The message 0x7A10
  // has character 16 and key code 122, so Keycode becomes -122; a plain A gives 65. The minus
  // keeps function keys apart from characters.
  const auto character = static_cast<uint8_t>(event.message);
  const auto keyCode = static_cast<uint8_t>(event.message >> 8);
  SetEventVariable("Mousedown", 0);
  SetEventVariable("Keycode", character == kFunctionKey ? -keyCode : character);
}

void RunEventMethod(const EventRecord& event) {
  // Looked up by name for each event, so a method that was renamed or deleted meanwhile isn't run.
  // The event then goes on to its window as if unfiltered.
  const int16_t method = gLanguageHost.FindProjectMethod(gEventCall.method);
  if (method == 0) return;
  event.what == kMouseDown ? DescribeClick(event) : DescribeKey(event);
  SetEventVariable("Modifiers", event.modifiers);
  StopFlag() = false;
  RunForNext([=] { RunProjectMethod(method, {}); });
  gDebugger.CloseTraceWindow();
}

// The first `level` windows were there before.
void CloseLeftovers(int32_t level) {
  FinishPrintJob();
  // Windows are counted from 1: with two there before, closing goes down to the third.
  CloseProcessWindowsDownTo(level + 1);
  DisposeAllRecordBuffers();
}

void EventCallProcessBody() {
  constexpr int32_t kPatience = 60;  // ticks
  constexpr uint16_t kOfUser =
      EventMaskOf(kMouseDown) | EventMaskOf(kKeyDown) | EventMaskOf(kAutoKey);
  SetEventCallProcess(gProcesses.Current());
  while (IsEventMethodOn() && !gProcesses.MustStop()) {
    EventRecord event;
    // The wait ends after about a second even without an event, so that the loop notices when the
    // method is stopped.
    if (!ProcGetNextEvent(kEveryEvent, event, kPatience)) continue;
    // This process draws nothing, and an update that isn't validated would be reported again and
    // again.
    if (event.what == kUpdateEvent)
      ValidateProcessWindow(reinterpret_cast<WindowRef>(event.message));
    if (event.what != kMouseDown && event.what != kKeyDown && event.what != kAutoKey) continue;
    // The reference is held across the method's run, so that the event is still there to be passed
    // on afterwards.
    const auto taken = Counted<VZvEvent>::Share(GetCurrentProcessEvent());
    // Cleared for each event; FilterEvent sets it while the method runs. If it stays false, the
    // event goes on to its window.
    gEventCall.isFiltered = false;
    if (IsEventMethodOn()) RunEventMethod(event);  // it may have ended during the wait
    if (!gEventCall.isFiltered) DispatchWindowEvent(taken);
  }
  ClearEventMethodStop();
  // Clicks and keys that were queued for this process when the loop ended would otherwise be lost,
  // so they go to their windows without the method.
  while (const Counted<VZvEvent> late = TakeProcessEvent(gProcesses.Current(), kOfUser))
    DispatchWindowEvent(late);
}

}  // namespace

void OfferEditMenu() {
  VZvMenuBar* bar = GetCurrentMenuBar();
  if (!bar) return;
  if (const MenuRef menu = GetApplicationMenu(kPlainEditMenuId)) bar->InsertMenu(menu, 0);
  bar->EnablePreferences(false);  // until there is an item for them
}

ProcessNumber StartMethodProcess(MethodStart start) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  // Methods are numbered from 1. Number 0 or one past the end gets the code 0 instead of reading
  // outside the list.
  const bool exists = start.method > 0 && start.method <= std::ssize(methods);
  const int16_t code = exists ? int16_t{methods[start.method - 1].codeId} : int16_t{0};
  // A std::function needs a body that can be copied. Sharing the record allows that, while its
  // contents are moved just once. From here on start is empty, so name, kind and stack are read
  // from kept.
  const auto kept = std::make_shared<MethodStart>(std::move(start));
  const auto body = [kept, code] {
    kept->method = FindProjectMethodIndexById(code);  // others may change or rename it meanwhile
    MethodProcessBody(*kept);
  };
  return StartHandlerProcess(body, kept->name, kept->kind, kept->stackBytes);
}

ProcessNumber StartEventProcess(PView method, PView processName) {
  const ProcessNumber running = GetEventCallProcess();
  // This clears isStopped as well, so a loop that was told to stop but hasn't looked yet goes on
  // with the new method.
  gEventCall = {.method = PStr<31>(method)};
  if (TaskUser* user = GetTaskUser(running)) {
    // One event process is enough: the running one takes the new name and finds the new method at
    // its next event.
    user->name = processName;
    return running;
  }
  return StartHandlerProcess(EventCallProcessBody, processName, kMethodProcess, 0);
}

// Only a request: the loop sees it at its next test, after the current method or at the end of its
// wait.
void StopEventProcess() { gEventCall.isStopped = true; }

PStr<31> GetEventMethod() {
  return GetEventCallProcess() != 0 && IsEventMethodOn() ? gEventCall.method : PStr<31>();
}

void FilterEvent() {
  // Calls from other processes have no effect, as the event being looked at isn't theirs.
  if (gProcesses.Current() == GetEventCallProcess()) gEventCall.isFiltered = true;
}

ProcessNumber StartSerialProcess(PView processName) {
  return StartHandlerProcess([] {}, processName, kMethodProcess, 0);
}

void BeginUserRun() {
  BeginRun();
  ReleaseLocksAfterRun();
}

void EndUserRun() { EndRun(); }

void RunMethodHere(int16_t method, MethodParameters* parameters, bool isTraced) {
  TaskUser& user = *CurrentTaskUser();
  const StPort port;
  const WindowRef window = user.currentWindow;
  // Taken before the method runs: windows above this count are the ones it has opened.
  const auto level = static_cast<int32_t>(user.windows.size());
  const bool isForUser = gUserEnvironmentIsOn && IsApplicationProcess();
  // One that waits for its form goes on with what it has set, its document, and the records that it
  // has pushed.
  const bool methodWaits = CurrentStatement() != nullptr, hasDocument = HoldsPrintJob();
  const PrintingOfMethod printing;
  // The choice has to match the one at the end, where EndUserRun or EndRunForNext closes the run.
  isForUser ? BeginUserRun() : BeginRun();
  StopFlag() = false;
  ForgetMethodErrors();
  if (isTraced) gDebugger.RequestTrace(TraceReason::kCommand);
  StatementContext context;
  context.parameters = SlotsOf(parameters);
  const PStr<31> name = gLanguageHost.MethodName(method);
  BeginMethodProgress(name);
  RunProjectMethod(method, context);
  // Asked right after the run, because both the dropping of changes and the way the run ends
  // depend on it.
  const bool hasFailed = HasMethodFailed();
  EndMethodProgress();
  // Cleared again, so that a stop meant for this method doesn't end the one that called it.
  StopFlag() = false;
  gDebugger.CloseTraceWindow();
  // A document that was open before belongs to the caller and isn't finished here.
  if (!hasDocument) FinishPrintJob();  // with its own settings
  if (isForUser && hasFailed) DropChangesOfRun();
  // When another method waits, the run ends like a failed one: true leads EndRunForNext to EndRun,
  // unless the process must stop.
  isForUser ? EndUserRun() : EndRunForNext(hasFailed || methodWaits);
  // For a waiting method only the new windows are closed. CloseLeftovers would also take its
  // record buffers and its print job.
  methodWaits ? CloseProcessWindowsDownTo(level + 1) : CloseLeftovers(level);
  user.currentWindow = window;
}

void CloseWhatOthersLeft() {
  StopFlag() = false;
  if (gRecordHost.Current().inTransaction) CancelTransaction();
  ResetQueryDestination();
  // Level 0 closes from the first window on, so none of the process's windows stays.
  CloseLeftovers(0);
}

PStr<30> NextProcessName(PView prefix) {
  // One count serves all prefixes: "A" and then "B" give A1 and B2.
  static int32_t count = 0;
  return PStr<30>(std::string(prefix) + std::to_string(++count));
}

// The database's own method comes before a project method with the fixed name. An empty function
// means that there is neither, so test it before calling.
std::function<void()> FindDatabaseMethod(DatabaseMethod method) {
  const bool isStartup = method == DatabaseMethod::kStartup;
  const int16_t number = isStartup ? 1 : 2;
  ADBProcDesc own(number);
  own.Resolve();
  if (const int16_t code = own.Id(); code > 0) {
    return [=] {
      // The descriptor is current only while the method runs, so each push needs its pop.
      PushDatabaseMethodDescriptor(number);
      RunMethod(LoadCodeToRun(code), {});
      PopCodeDescriptor();
    };
  }
  // It may have a project method of that name.
  const int16_t named = gLanguageHost.FindProjectMethod(
      GetIndexedString(isStartup ? kStartupMethodText : kExitMethodText));
  if (named == 0) return {};
  return [=] { RunProjectMethod(named, {}); };
}

void RunStartupMethods() {
  // Cleared here so that the test below sees only what the startup method has caused.
  PendingRuntimeError() = 0;
  if (const std::function<void()> method = FindDatabaseMethod(DatabaseMethod::kStartup))
    RunForNext(method);
  // When the user is leaving, the user's own startup method is skipped and no alert is shown.
  if (PendingRuntimeError() == kUserLeaves) return;
  const PStr<31> ofUser = gUserHost.StartupMethod();
  if (ofUser.IsEmpty()) return;
  if (const int16_t method = gLanguageHost.FindProjectMethod(ofUser))
    return RunForNext([=] { RunProjectMethod(method, {}); });
  // Whoever was to work with its dialogs alone doesn't get all tables in their place.
  Alert(FormatIndexedString(kStartMethodIsGoneText, {PView(ofUser)}));
  // Whoever has design access can go on without the method; for others the application process is
  // told to quit.
  if (!gUserHost.HasDesignAccess()) PostProcessMessage(kApplicationProcessNumber, kQuitMessage);
}

// Answers 0, after an alert, when no method has this name; callers must not run that number.
int16_t FindChosenMethod(PView name) {
  PollServer();
  const int16_t method = gLanguageHost.FindProjectMethod(name);
  if (method == 0) Alert(kNoSuchMethodText);
  return method;
}

// A refusal has been reported by the time this answers false, so the caller just has to stop.
bool MayUserRunMethod(int16_t method) {
  constexpr int16_t kMethodRefused = 63, kNoAccess = -9991;
  if (gLanguageHost.MayRunMethod(method)) return true;
  gLanguageHost.ReportError(kMethodRefused, kNoAccess);
  return false;
}

}  // namespace zv
