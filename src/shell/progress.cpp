/*
 * Shows a window with a bar and a Stop button when work or a method takes longer than a second,
 * and tells the worker when the user wants it to end. InstallProgress connects it to the dialog
 * host, which reports the work, and to the running code, which asks between its steps whether to
 * go on. Works can nest: each is a level on a stack, the innermost is shown, and the last one to
 * close takes the window with it. GoOn does the periodic part, with events, drawing and the wish
 * to quit. What the user types meanwhile is set aside in fTyped, and later returned to the process
 * or dropped.
 */
#include "shell/progress.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

#include "forms/look/aligned_text.h"
#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_manager.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/waiting_method.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/process_status.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "resources/shell/progress.h"
#include "shell/app_window.h"
#include "shell/session.h"
#include "shell/work_hook.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/settings.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr uint32_t kDelayTicks = 60;   // shorter work shows nothing
constexpr uint32_t kRedrawTicks = 30;  // twice a second
constexpr uint16_t kOfMouse = EventMaskOf(kMouseDown) | EventMaskOf(kMouseUp);
constexpr uint16_t kOfKeys = EventMaskOf(kKeyDown) | EventMaskOf(kKeyUp) | EventMaskOf(kAutoKey);
constexpr uint16_t kOfUser = kOfMouse | kOfKeys;

struct KindTitle {
  WorkKind kind;
  TextId title;
};
constexpr KindTitle kTitles[] = {
    {kSearchWork, kSearchingText},      {kFormulaSearchWork, kSelectingRecordsText},
    {kSortWork, kSortingRecordsText},   {kRelateWork, kSelectingRecordsText},
    {kJoinWork, kSelectingRelatedText},
};

// A title of the work's own goes first. A kind that isn't in the table gets an empty title, not an
// error.
PStr<255> TitleOf(const Work& work) {
  if (!work.title.empty()) return PStr<255>(work.title);
  const auto title = std::ranges::find(kTitles, work.kind, &KindTitle::kind);
  return title == std::end(kTitles) ? PStr<255>() : GetIndexedString(title->title);
}

// While nobody else gets a turn, what the user does stays with the platform.
enum class EventsOf : bool { kProcess, kPlatform };

// There is one for each process. All its levels share the clock, the window and the stop flag, so
// a nested work doesn't wait its own second before something shows.
class ACadran_Ecran {
 public:
  void Open(const Work& work) { Begin({.title = TitleOf(work), .canStop = work.canStop}); }
  void OpenMethod(PView title) { Begin({.title = title, .isMethod = true}); }
  void Close();
  void CloseMethod();
  void Pause();
  void PauseForEntry();
  void Rest();
  void ReturnTyped(const PressTest& isStillMeant);
  void TakeReturned();
  bool Update(int32_t value, int32_t maximum);  // false: the user wants to stop
  // The same, without news.
  bool GoOn(EventsOf events = EventsOf::kProcess);
  bool IsQuitWanted();
  void LookForStop(const std::function<void()>& look);
  bool RunsMethod() const { return std::ranges::any_of(fLevels, &Level::isMethod); }
  WindowRef Window() const { return fWindow; }
  static Rect StopButton();  // in the window

 private:
  struct Level {
    PStr<255> title;
    bool canStop = true;
    bool isMethod = false;
    int32_t value = 0, maximum = 0;
  };

  void Begin(const Level& level);
  void CreateWindow();
  void CloseWindow();
  void Draw() const;
  void DrawBar() const;
  void TrackEvents(EventsOf events);
  void Track(const Counted<VZvEvent>& event);
  void KeepForNewRecord(const Counted<VZvEvent>& event);
  bool HasWaited() const { return !fLevels.empty() && TickCount() - fStart >= kDelayTicks; }
  bool IsStopWanted(const EventRecord& event) const;
  bool IsOnWindow(const EventRecord& event) const;
  bool IsOnStopButton(Point global) const;

  std::vector<Level> fLevels;  // the innermost one last
  uint32_t fStart = 0, fLastLook = 0, fLastDrawing = 0;
  uint32_t fQuitWish = 0;  // when it was seen
  // For all levels together. It is cleared when a first level begins, when a work closes and
  // leaves a method innermost, and when a method closes.
  bool fIsStopped = false;
  std::vector<Counted<VZvEvent>> fTyped;  // and clicked, until the process asks for events
  bool fIsFormGone = false;               // for which they were
  // 0 when nothing was returned.
  uint32_t fLastReturned = 0;             // of them, by its serial
  bool fOpensEntry = false;               // the form of a new record asks for events next
  WindowRef fWindow = nullptr;            // closes with the process
  WindowRef fModalBefore = nullptr;       // the dialog that it stands in front of
  Rect fPlace{};                          // where the last one was left
  WorkHookUse fHook{gProgressHook};       // in place of the window
};

// Also what no process has got yet, unless it is for another one.
void DropEvents() {
  while (TakeProcessEvent(gProcesses.Current(), kOfUser)) {
  }
  if (IsCurrentProcessFront()) FlushEvents(kOfUser, 0);
}

PerProcess<ACadran_Ecran> gProgress;
PerRun<bool> gIsHidden;

void ACadran_Ecran::Begin(const Level& level) {
  // Only the outermost level starts the clock: if that began 50 ticks ago, a work nested now shows
  // after 10 more.
  if (fLevels.empty()) {
    fStart = fLastLook = TickCount();
    fQuitWish = 0;
    fIsStopped = fOpensEntry = false;
  }
  fLevels.push_back(level);
  // Makes the next look redraw at once, with the title of the new level.
  fLastDrawing = 0;
}

void ACadran_Ecran::Close() {
  if (fLevels.empty()) return;
  fLevels.pop_back();
  if (fLevels.empty()) return CloseWindow();
  if (fLevels.back().isMethod) fIsStopped = false;  // it hears that its search was stopped
}

// What was stopped in a form doesn't end the method that waits for the form. Whoever shows that
// looks after a wish to quit himself.
void ACadran_Ecran::CloseMethod() {
  // Taken before Close, and cleared even when no level is left. An abort is forgiven only if the
  // stop came from here; one with another cause stays pending.
  const bool isStopped = std::exchange(fIsStopped, false);
  Close();
  const int16_t error = PendingRuntimeError();
  if (error == kUserLeaves || (isStopped && error == kAborted)) PendingRuntimeError() = 0;
}

void ACadran_Ecran::Pause() {
  // Input is dropped only after a wait long enough to show a window. After shorter work, what was
  // typed ahead stays in the queue.
  if (HasWaited()) DropEvents();
  // Sorts out what the old form has left unread, which is then cleared with the rest, so that it
  // doesn't reach the next form.
  TakeReturned();
  fTyped.clear();
  fOpensEntry = false;
  CloseWindow();
}

// Clicks were meant for what the user saw then.
void ACadran_Ecran::PauseForEntry() {
  // Unlike Pause, this keeps what was typed. Events of the process go to fTyped, and keys that are
  // still with the platform stay there; only its clicks are flushed. The flag makes the next Rest
  // hand them to the form.
  if (HasWaited()) {
    while (const Counted<VZvEvent> event = TakeProcessEvent(gProcesses.Current(), kOfUser))
      fTyped.push_back(event);
    if (IsCurrentProcessFront()) FlushEvents(kOfMouse, 0);
  }
  fOpensEntry = true;
  CloseWindow();
}

// A method has shown a form, or asks something.
void ACadran_Ecran::Rest() {
  // Must come before ReturnTyped, which returns nothing while the form counts as gone.
  fIsFormGone = false;
  if (std::exchange(fOpensEntry, false)) {
    // The list is emptied first and then refilled by KeepForNewRecord, which needs to see whether
    // anything has been kept yet.
    for (const Counted<VZvEvent>& event : std::exchange(fTyped, {})) KeepForNewRecord(event);
    ReturnTyped([](const EventRecord&) { return true; });
  }
  fTyped.clear();
  if (fLevels.empty()) return;
  CloseWindow();
  // The time that the user takes to answer isn't work, so the second starts anew.
  fStart = TickCount();
  fQuitWish = 0;  // whoever has answered sees that done
}

// In front of what came later.
void ACadran_Ecran::ReturnTyped(const PressTest& isStillMeant) {
  if (fTyped.empty() || fIsFormGone) return;
  // Empties the queue behind the events set aside, and posts all of them again below. That way the
  // older ones come first.
  while (const Counted<VZvEvent> event = TakeProcessEvent(gProcesses.Current(), kOfUser))
    fTyped.push_back(event);
  const auto isLost = [&](const auto& event) {
    return event->GetRecord().what == kMouseDown && !isStillMeant(event->GetRecord());
  };
  // The first click that has lost its target takes all that follows with it: of key, lost click,
  // key, only the first key is returned. Later keys may have been meant for what the click would
  // have chosen.
  fTyped.erase(std::ranges::find_if(fTyped, isLost), fTyped.end());
  if (fTyped.empty()) return;
  fLastReturned = fTyped.back()->GetSerial();
  for (const Counted<VZvEvent>& event : std::exchange(fTyped, {}))
    PostEventToProcess(event, gProcesses.Current());
}

// What the form has left of it. The next one gets that only if it is for a new record.
void ACadran_Ecran::TakeReturned() {
  fIsFormGone = true;
  // The serial parts what was returned from what came later. If it is 7 and the queue holds 6, 7
  // and 9, then 6 and 7 go to fTyped and 9 goes back to the queue.
  const uint32_t last = std::exchange(fLastReturned, 0);
  if (last == 0) return;
  std::vector<Counted<VZvEvent>> later;
  while (const Counted<VZvEvent> event = TakeProcessEvent(gProcesses.Current(), kOfUser))
    (event->GetSerial() <= last ? fTyped : later).push_back(event);
  // Posted after the loop, as that would otherwise take the same events again without end.
  for (const Counted<VZvEvent>& event : later) PostEventToProcess(event, gProcesses.Current());
}

bool ACadran_Ecran::Update(int32_t value, int32_t maximum) {
  gProcesses.YieldIfSliceElapsed();
  // With no work open there is nothing to show, and only the end of the process counts.
  if (fLevels.empty()) return !gProcesses.MustStop();
  fLevels.back().value = value;
  fLevels.back().maximum = maximum;
  return GoOn();
}

// Needs an open level, which Update and the functions in InstallProgress make sure of. Events are
// handled before drawing, so a stop shows in the same pass.
bool ACadran_Ecran::GoOn(EventsOf events) {
  const uint32_t now = TickCount();
  // Does its work at most once a tick, so tight loops may call it freely; in between it repeats
  // the last answer.
  if (std::exchange(fLastLook, now) == now) return !fIsStopped;
  // Tried again at later looks as long as neither a window nor the hook came of it, for instance
  // while the process is drawing.
  if (!fWindow && !fHook.IsRunning() && now - fStart >= kDelayTicks) CreateWindow();
  if (fWindow) TrackEvents(events);
  if (fWindow && now - fLastDrawing >= kRedrawTicks) {
    fLastDrawing = now;
    Draw();
  }
  if (fHook.IsRunning() && now - fLastDrawing >= kRedrawTicks) {
    fLastDrawing = now;
    const Level& level = fLevels.back();
    // The level is read anew after the call: should the hook open one, the vector may move and the
    // reference would dangle.
    if (!fHook.GoOn(level.value, level.maximum) && fLevels.back().canStop) fIsStopped = true;
  }
  // A level that can't be stopped goes on even when the process is to end. The wish is looked at
  // again at the next level.
  if ((gProcesses.MustStop() || IsQuitWanted()) && fLevels.back().canStop) {
    fIsStopped = true;
    EndRunningMethod();
  }
  return !fIsStopped;
}

bool ACadran_Ecran::IsQuitWanted() {
  const bool isWanted = HasProcessMessage(kQuitMessage);
  // Notes when the wish was first seen, and forgets it when the message is gone. Calling this is
  // what starts the patience: seen at tick 1000, a method at work has until 1000 +
  // kPatienceForWork.
  if (!isWanted || fQuitWish == 0) fQuitWish = isWanted ? TickCount() : 0;
  return isWanted && (!IsMethodAtWork() || TickCount() - fQuitWish >= kPatienceForWork);
}

// Looking for events can lead through Rest, which resets the wish. Putting it back keeps a method
// from gaining new patience each time.
void ACadran_Ecran::LookForStop(const std::function<void()>& look) {
  const uint32_t wish = fQuitWish;
  look();
  fQuitWish = wish;
}

// A method that draws a row may search: the process would wait for the user while it draws.
bool MayShowProgress() {
  const TaskUser* user = CurrentTaskUser();
  return user && !user->isWeb && !*gIsHidden && !IsProcessDrawing(gProcesses.Current()) &&
         !IsProcessHidden(gProcesses.Current());
}

void ACadran_Ecran::CreateWindow() {
  constexpr int16_t kWidth = 320, kTop = 90, kBottom = 200;
  constexpr int16_t kMovableDialog = 5, kPalette = 1984;
  if (!MayShowProgress()) return;
  gDebugger.CloseTraceWindow();
  // The hook is offered the display first; if it takes it, no window is made.
  if (fHook.Begin({.title = fLevels.back().title})) return;
  if (EmptyRect(&fPlace)) {
    const Rect screen = GetMainScreenBounds();
    // On a screen from 0 to 1440, left is (1440 - 320) / 2 = 560. This happens only the first
    // time, as CloseWindow remembers where the user has left it.
    const int left = screen.left + (screen.right - screen.left - kWidth) / 2;
    SetRect(&fPlace, left, kTop, left + kWidth, kBottom);
  }
  const WindowRef modal = GetModalWindow();
  const bool isModalOurs = modal && FindWindowEntry(modal)->owner == gProcesses.Current();
  const bool isInDialog = isModalOurs || IsProcessInDialog();
  fWindow = CreateAppWindow({.content = fPlace,
                             .type = isInDialog ? kMovableDialog : kPalette,
                             .kind = isInDialog ? kModalKind : kFloatingKind});
  if (!fWindow) return;
  fModalBefore = isModalOurs ? modal : nullptr;
  ShowProcessWindow(fWindow);
  // Takes the modal place from the process's own dialog, which gets it back in CloseWindow if it
  // still exists.
  if (isModalOurs) SetModalWindow(fWindow);
  SetProcessMayBeStopped(!RunsMethod());
}

void ACadran_Ecran::CloseWindow() {
  fHook.End();
  if (!fWindow) return;
  // Must be read while the window still exists.
  fPlace = GetWindowGlobalBounds(fWindow);
  // fWindow is emptied before the window closes, so that nothing reached from there uses it.
  CloseProcessWindow(std::exchange(fWindow, nullptr));
  if (const WindowRef dialog = std::exchange(fModalBefore, nullptr); IsValidWindowPtr(dialog))
    SetModalWindow(dialog);
  SetProcessMayBeStopped(false);
}

// Top, left, bottom, right: 90 wide and centred in the 320 of the window, as (115 + 205) / 2 is
// 160. Drawing, clicks and FindProgressButton all rely on it.
Rect ACadran_Ecran::StopButton() { return {70, 115, 90, 205}; }

void ACadran_Ecran::Draw() const {
  const StPort port(GetWindowPort(fWindow));
  const StPortColors colours;
  const FontSaver font;
  const Level& level = fLevels.back();
  Rect bounds;
  DrawLookObject(*GetWindowPortBounds(fWindow, &bounds), &LookManager().GetInterfaceHandler());
  SetTextFont(gSettings.interfaceFont);
  TextSize(gSettings.interfaceFontSize);
  DrawAlignedText(VText(PView(level.title)), {10, 10, 30, 310}, kJustifyCenter, true);
  DrawBar();

  VIObj stop;
  stop.SetKind(kKindPushButton);
  stop.SetBounds(StopButton());
  stop.SetTitle(GetIndexedString(kStopButtonText));
  // Dimmed once the stop is noted, which tells the user that it was heard while the work still
  // winds up.
  stop.enabled = level.canStop && !fIsStopped;
  stop.forceActive = true;
  stop.Draw(kActivityOfWindow, &LookManager().GetInterfaceHandler());
  // Everything has just been drawn, so no update needs to follow.
  ValidateProcessWindow(fWindow);
}

void ACadran_Ecran::DrawBar() const {
  const Level& level = fLevels.back();
  VIObj bar;
  bar.SetKind(kKindThermometer);
  bar.SetBounds({35, 10, 51, 310});
  // A work that gives no maximum has 0 there, and the scale would have no length.
  bar.scale = IndicatorScale{.maximum = static_cast<double>(std::max(level.maximum, 1))};
  bar.enterable = bar.enabled = bar.forceActive = true;
  bar.real = level.value;
  bar.Draw(kActivityOfWindow, &LookManager().GetInterfaceHandler());
}

void ACadran_Ecran::TrackEvents(EventsOf events) {
  while (const Counted<VZvEvent> event = TakeProcessEvent(gProcesses.Current(), kOfUser))
    Track(event);
  // What waits at the platform belongs to the front process, so one behind must leave it alone.
  if (events == EventsOf::kProcess || !IsCurrentProcessFront()) return;
  for (EventRecord event; WaitNextEvent(kOfUser, &event, 0, nullptr);)
    Track(MakeCounted<VZvEvent>(event));
}

void ACadran_Ecran::Track(const Counted<VZvEvent>& event) {
  // After a stop, further input is swallowed: it has left its queue and isn't kept.
  if (fIsStopped) return;
  if (!IsOnWindow(event->GetRecord())) fTyped.push_back(event);
  if (!IsStopWanted(event->GetRecord())) return;
  // A stop also throws away what was typed before it, including the stop key itself, which has
  // just been added.
  fTyped.clear();
  fIsStopped = true;
  fLastDrawing = 0;
}

// Return before anything else was meant for the form that is gone, and would store an empty record.
void ACadran_Ecran::KeepForNewRecord(const Counted<VZvEvent>& event) {
  const EventRecord& record = event->GetRecord();
  const auto key = static_cast<char>(record.message);
  const bool isTyped = EventMaskOf(record.what) & kOfKeys && !(record.modifiers & kCommandModifier);
  const bool beginsNothing =
      record.what == kKeyUp || key == kReturnCharacter || key == kEnterCharacter;
  // Of Return, a, Return, the last two are kept. Clicks and command keys are dropped wherever they
  // stand.
  if (isTyped && !(beginsNothing && fTyped.empty())) fTyped.push_back(event);
}

bool ACadran_Ecran::IsStopWanted(const EventRecord& event) const {
  const bool isKey = event.what == kKeyDown;
  const auto key = static_cast<char>(event.message);
  const bool hasCommand = event.modifiers & kCommandModifier;
  // Posted even where the work can't be stopped, so that the wish isn't lost. It doesn't count as
  // a stop here: IsQuitWanted finds the message and decides when.
  if (isKey && hasCommand && (key == 'q' || key == 'Q'))
    PostProcessMessage(gProcesses.Current(), kQuitMessage);
  if (!fLevels.back().canStop) return false;
  if (isKey) return key == kEscapeCharacter || (hasCommand && key == '.');
  return event.what == kMouseDown && IsOnStopButton(event.where);
}

bool ACadran_Ecran::IsOnWindow(const EventRecord& event) const {
  WindowRef clicked = nullptr;
  // For keys nothing is looked up and clicked stays null, so they count as elsewhere and are set
  // aside.
  if (EventMaskOf(event.what) & kOfMouse) FindWindow(event.where, &clicked);
  return clicked && clicked == fWindow;
}

// Being pressed is enough: the process looks too rarely to follow the mouse.
bool ACadran_Ecran::IsOnStopButton(Point global) const {
  WindowRef clicked = nullptr;
  if (FindWindow(global, &clicked) != kInContent || clicked != fWindow) return false;
  // GlobalToLocal converts for the current port, so the window's must be set first.
  const StPort port(GetWindowPort(fWindow));
  const Rect button = StopButton();
  GlobalToLocal(&global);
  return PtInRect(global, &button);
}

}  // namespace

void SetProgressShown(bool isShown) { *gIsHidden = !isShown; }

void PauseProgress() { gProgress->Pause(); }
void PauseProgressForEntry() { gProgress->PauseForEntry(); }

void ReturnTypedEvents(const PressTest& isStillMeant) { gProgress->ReturnTyped(isStillMeant); }
void TakeReturnedEvents() { gProgress->TakeReturned(); }

void BeginMethodProgress(PView title) { gProgress->OpenMethod(title); }
void EndMethodProgress() { gProgress->CloseMethod(); }

void InstallProgress() {
  gDialogHost.OpenProgress = [](const Work& work) { gProgress->Open(work); };
  gDialogHost.UpdateProgress = [](int32_t value, int32_t maximum) {
    return gProgress->Update(value, maximum);
  };
  gDialogHost.CloseProgress = [] { gProgress->Close(); };
  gRunningCode.AsksForEvents = [] {
    // A process without progress has nothing to rest, and asking for events doesn't give it one.
    if (ACadran_Ecran* progress = gProgress.Of(gProcesses.Current())) progress->Rest();
  };
  // RunsMethod is asked first, as GoOn needs a level. Without a method level, a stop is left to
  // the work that reports its own progress.
  gRunningCode.IsStopped = [] { return gProgress->RunsMethod() && !gProgress->GoOn(); };
  gRunningCode.IsStoppedAlone = [] {
    return gProgress->RunsMethod() && !gProgress->GoOn(EventsOf::kPlatform);
  };
  gRunningCode.OpensQuestion = PauseProgress;
}

bool MustWorkEnd() { return gProgress->IsQuitWanted(); }
void LookForStop(const std::function<void()>& look) { gProgress->LookForStop(look); }

bool FindProgressButton(std::string_view name, Rect* global) {
  if (name != "bStop") return false;
  for (ProcessNumber process = 1; process <= LastProcessSlot(); ++process) {
    const ACadran_Ecran* progress = gProgress.Of(process);
    if (!progress || !progress->Window()) continue;
    *global = ACadran_Ecran::StopButton();
    // The button is given in the window and moved to the screen: with the content at left 560 and
    // top 90, it begins at 675 and 160. The first process that has a window answers.
    const Rect content = GetWindowGlobalBounds(progress->Window());
    OffsetRect(global, content.left, content.top);
    return true;
  }
  return false;
}

}  // namespace zv
