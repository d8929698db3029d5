/*
 * Stops a process at a line of its method, lets the user look, edit and step there, and answers
 * with the line to go on with. The interpreter comes in through ShowStoppedLine, which makes the
 * window of the process if needed and calls Run. Run holds a modal loop until a command reaches
 * Resume, or the process must stop or is aborted. Layout and expressions pass from one window to
 * the next through LastSettings, which is filled from the user's preferences at the first stop.
 */
#include "design/debugger/trace_window.h"

#include <algorithm>

#include "design/common/design_process.h"
#include "design/debugger/breaks/break_manager.h"
#include "design/debugger/trace_panel.h"
#include "design/debugger/watches/fact_watches.h"
#include "lang/interp/run/frame_evaluation.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/line_watch.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/database_steps.h"
#include "net/link/process_status.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/debugger/debugger.h"
#include "shell/common_commands.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/preferences.h"
#include "toolbox/screen/window_help.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr ResType kLayoutType = "dbpr"_4, kExpressionsType = "dbws"_4;
constexpr ResType kHideType = "dbgH"_4;  // of a message to the process itself

// What the next window begins with: as the last one was left, or as the user has saved it.
struct TraceSettings {
  bool isRead = false, isWhole = false;  // not whole: the expressions are unknown
  TraceLayout layout;
  std::vector<ListedWatch> expressions;
};
// Shared by the processes: Run writes it at its end, so a new window takes after whichever was
// left last.
TraceSettings& LastSettings() {
  static auto* settings = new TraceSettings;  // outlives all exits
  return *settings;
}

// The resource number is the negated user number, so user 3 reads and writes -3. Without a
// positive number it is -1, which user 1 has as well.
int16_t SettingOfUser() {
  const int16_t user = GetCurrentUserId();
  return user > 0 ? static_cast<int16_t>(-user) : int16_t{-1};
}

TraceSettings ReadStoredSettings() {
  TraceSettings settings{.isRead = true};
  const int16_t id = SettingOfUser();
  if (const OwnedHandle layout = ReadPrefResourceHandle(kLayoutType, id, kStructurePreferences))
    settings.layout = ReadTraceLayout({*layout, size_t(GetHandleSize(layout.get()))});
  // Counted after the layout is read, so an unreadable layout doesn't make the expressions count
  // as unknown.
  const int32_t unread = CountUnreadPreferences();
  const OwnedHandle watches = ReadPrefResourceHandle(kExpressionsType, id, kStructurePreferences);
  settings.expressions = ReadWatchList(watches.get());
  settings.isWhole = CountUnreadPreferences() == unread;
  return settings;
}

void ReadSettings() {
  if (!LastSettings().isRead) LastSettings() = ReadStoredSettings();
}

// Those that couldn't be read before stand behind the ones that have come since. False: they still
// can't, and must stay stored.
bool AddUnreadExpressions(std::vector<ListedWatch>& expressions) {
  TraceSettings& settings = LastSettings();
  if (settings.isWhole) return true;
  const TraceSettings stored = ReadStoredSettings();
  if (!stored.isWhole) return false;
  // Set as soon as the second reading succeeds, so the stored expressions are added one time and
  // not again at each save.
  settings.isWhole = true;
  expressions.insert(expressions.end(), stored.expressions.begin(), stored.expressions.end());
  return true;
}

PerProcess<std::unique_ptr<ADebugWindow>> gTraceWindow;

// The lower right of the main screen, with 150 left free at the right if there is room. On a
// screen of 1440 by 900 the window spans 460 to 1280 across and 250 to 890 down. On a low screen
// the top stops at kTitleBar, so the title bar stays in reach.
Rect UsualPlace() {
  constexpr int16_t kWidth = 820, kHeight = 640, kMargin = 10, kPalettes = 150, kTitleBar = 22;
  Rect screen = GetMainScreenBounds();
  if (screen.right - screen.left >= kWidth + kPalettes + kMargin) screen.right -= kPalettes;
  const int right = screen.right - kMargin, bottom = screen.bottom - kMargin;
  const int left = std::max<int>(right - kWidth, screen.left);
  Rect place;
  SetRect(&place, left, std::max(bottom - kHeight, screen.top + kTitleBar), left + kWidth, bottom);
  return place;
}

// Several may be open, each for a process.
Rect BesideOthers(Rect place) {
  constexpr int16_t kStep = 24;
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process) {
    const std::unique_ptr<ADebugWindow>* other = gTraceWindow.Of(process);
    const WindowRef window = other && *other ? (*other)->GetWindow() : nullptr;
    if (!window || !IsWindowVisible(window)) continue;
    const Rect taken = GetWindowGlobalBounds(window);
    // A window at 460, 250 sends the new one to 436, 226, which is then compared with the
    // processes still to come.
    if (taken.top == place.top && taken.left == place.left) OffsetRect(&place, -kStep, -kStep);
  }
  return place;
}

Rect LastPlace() {
  const Rect& last = LastSettings().layout.window;
  return EmptyRect(&last) ? UsualPlace() : last;
}

PStr<255> TitleOfProcess() {
  const TaskUser* user = CurrentTaskUser();
  PStr<255> title;
  AppendPascalString(title, GetIndexedString(kTraceTitleText), user ? user->name : PStr<30>());
  return title;
}

// The process's other windows keep still while it is stopped. What they had to draw waits for them.
class StillWindows {
 public:
  explicit StillWindows(WindowRef own) {
    const ProcessNumber process = gProcesses.Current();
    ForEachWindowEntry([&](WindowEntry& entry) {
      const bool isStill = entry.owner == process && entry.window != own &&
                           entry.window != gProcessHost.ToolBarWindow();
      if (isStill) fWindows.push_back(entry.window);
      return false;
    });
    for (const WindowRef window : fWindows) AdjustWindowUpdateSuspension(window, false);
  }
  ~StillWindows() {
    for (const WindowRef window : fWindows) {
      // A window may have been closed during the stop, so each is looked up again before it is
      // touched.
      if (!FindWindowEntry(window)) continue;
      AdjustWindowUpdateSuspension(window, true);
      InvalidatePendingUpdate(window);
    }
  }
  StillWindows(const StillWindows&) = delete;
  StillWindows& operator=(const StillWindows&) = delete;

 private:
  std::vector<WindowRef> fWindows;
};

}  // namespace

// --- What is stored ---

TraceLayout ReadTraceLayout(std::string_view stored) {
  // Read in three steps, so that a shorter record still gives what it has: 16 bytes for version,
  // window and splits, 24 with the options, 30 with the name shares. What isn't reached keeps the
  // defaults of TraceLayout.
  TraceLayout layout;
  ByteReader reader(stored.data(), stored.size());
  reader.S16();  // a version, which nobody has looked at yet
  Rect window{};
  for (int16_t* side : {&window.top, &window.left, &window.bottom, &window.right})
    *side = reader.S16();
  int16_t shares[3];
  for (int16_t& share : shares) share = reader.S16();
  if (!reader.Ok()) return layout;
  if (window.bottom > window.top && window.right > window.left) layout.window = window;
  const auto share = [](int16_t percent) { return std::clamp<int16_t>(percent, 5, 95); };
  layout.mainSplit = share(shares[0]);
  layout.leftSplit = share(shares[1]);
  layout.rightSplit = share(shares[2]);
  const uint32_t expressions = reader.U32(), groups = reader.U32();
  if (!reader.Ok()) return layout;
  layout.expressionOptions = expressions;
  layout.groupOptions = groups;
  std::array<int16_t, 3> names;
  for (int16_t& percent : names) percent = reader.S16();
  if (reader.Ok()) layout.nameShares = names;
  return layout;
}

// Must keep the order and widths that ReadTraceLayout expects, and new values belong at the end,
// where older records merely run out. Negative sides survive the cast: -24 is written as 65512 and
// read back as -24.
std::string WriteTraceLayout(const TraceLayout& layout) {
  constexpr int16_t kVersion = 1;
  ByteWriter writer;
  writer.U16(kVersion);
  for (const int16_t side :
       {layout.window.top, layout.window.left, layout.window.bottom, layout.window.right})
    writer.U16(static_cast<uint16_t>(side));
  for (const int16_t share : {layout.mainSplit, layout.leftSplit, layout.rightSplit})
    writer.U16(static_cast<uint16_t>(share));
  writer.U32(layout.expressionOptions);
  writer.U32(layout.groupOptions);
  for (const int16_t percent : layout.nameShares) writer.U16(static_cast<uint16_t>(percent));
  return std::string(writer.View());
}

// --- The window ---

ADebugWindow::ADebugWindow()
    : AWindowDesc({.content = BesideOthers(LastPlace()), .title = TitleOfProcess()},
                  [this](const AreaPlace& place) { return new TracePanel(place, *this); }) {
  if (!GetWindow()) return;
  if (WindowEntry* entry = FindWindowEntry(GetWindow())) entry->isUnnoticed = true;
  // With Shift held the panel keeps its own defaults, though LastPlace has already set where the
  // window stands. Run later copies that panel's state into LastSettings, so the next window
  // starts from it too.
  if (IsShiftKeyDown()) return;
  Panel()->SetLayout(LastSettings().layout);
  Panel()->SetExpressions(LastSettings().expressions);
}

ADebugWindow::~ADebugWindow() = default;

TracePanel* ADebugWindow::Panel() const { return static_cast<TracePanel*>(GetView()); }

// The frame must live until this returns: the panel and fFrame point to it during the loop, and
// both let go of it at the end. The answer is the given line unless MoveArrow has set another
// meanwhile.
int32_t ADebugWindow::Run(MethodFrame& frame, int32_t line, PView reason) {
  TaskUser& user = *CurrentTaskUser();
  fFrame = &frame;
  fLine = line;
  // While this is set, CloseTraceWindow and HideTraceWindow leave the window alone.
  user.isTraced = true;
  // Whoever the process serves, the user at the screen answers its dialogs now.
  const bool isWeb = std::exchange(user.isWeb, false);
  const StPort port;
  const WindowRef window = user.currentWindow;
  {
    const StillWindows still(GetWindow());
    Panel()->Stop(frame, line, reason);
    Show();
    SelectWindowEntry(GetWindow());
    RunModal([] { return gProcesses.MustStop() || CurrentTaskUser()->abortRequested; });
  }
  TraceSettings& settings = LastSettings();
  settings.layout = Panel()->GetLayout();
  settings.layout.window = GetWindowGlobalBounds(GetWindow());
  settings.expressions = Panel()->GetExpressions();
  // From here on the frame may go. With fFrame null, DoTraceCommand refuses commands although the
  // window may still be on the screen.
  Panel()->Forget();
  fFrame = nullptr;
  user.isTraced = false;
  user.isWeb = isWeb;
  user.currentWindow = window;
  BreakManager().SaveIfChanged();
  return fLine;
}

// SetStepping gets the call that is on top now, against which kNotDeeper and kOut are measured;
// EndModal then lets Run return.
void ADebugWindow::Resume(StepWay way) {
  SetStepping(way, CurrentTaskUser()->callStack->TopCall());
  EndModal();
}

bool ADebugWindow::DoTraceCommand(int32_t command) {
  if (!fFrame) return false;
  const bool goesOn = command == kTraceContinue || command == kTraceStepInto ||
                      command == kTraceStepIntoProcesses || command == kTraceStepOver ||
                      command == kTraceStepOut;
  // A value being typed is taken before the method moves. If it is refused, the process stays
  // stopped and the command is used up. The two aborts aren't in goesOn, so a bad value can't hold
  // them back.
  if (goesOn && !Panel()->TakeTypedValue()) return true;
  // Called for each command that gets here, so another one than kTraceStepIntoProcesses switches
  // it off again.
  TraceNextProcess(command == kTraceStepIntoProcesses);
  switch (command) {
    case kTraceContinue:
      Resume(StepWay::kNotAtAll);
      if (IsShiftKeyDown()) IgnoreTraceCommands();
      return true;
    case kTraceStepInto:
    case kTraceStepIntoProcesses: Resume(StepWay::kNextLine); return true;
    case kTraceStepOver: Resume(StepWay::kNotDeeper); return true;
    case kTraceStepOut: Resume(StepWay::kOut); return true;
    case kTraceAbortAndEdit:
      // The editor is opened while the frame shown is still there to tell method and line. The
      // error is set before Resume, so it is waiting when Run returns.
      EditMethod();
      PendingRuntimeError() = kEditAfterError;
      Resume(StepWay::kNotAtAll);
      return true;
    case kTraceAbort:
      PendingRuntimeError() = kAborted;
      Resume(StepWay::kNotAtAll);
      return true;
    case kTraceEdit: EditMethod(); return true;
    case kTraceWatchSelection: Panel()->WatchSelection(); return true;
    case kTraceEvaluateAll: Panel()->EvaluateAll(); return true;
    case kTraceSaveSettings: {
      const int16_t id = SettingOfUser();
      TraceLayout layout = Panel()->GetLayout();
      layout.window = GetWindowGlobalBounds(GetWindow());
      const std::string bytes = WriteTraceLayout(layout);
      const OwnedHandle stored(NewHandleOf(bytes.data(), bytes.size()));
      std::vector<ListedWatch> expressions = Panel()->GetExpressions();
      const size_t shown = expressions.size();
      if (!AddUnreadExpressions(expressions)) return true;
      // The added expressions go into the panel at once: isWhole is now true, so the next save
      // writes just what the panel has.
      if (expressions.size() > shown) Panel()->SetExpressions(expressions);
      const OwnedHandle watches = WriteWatchList(expressions);
      WritePrefResourceHandle(kLayoutType, id, stored.get(), kStructurePreferences);
      WritePrefResourceHandle(kExpressionsType, id, watches.get(), kStructurePreferences);
      return true;
    }
    default: return false;
  }
}

// Opens the method of the frame shown, which may be a caller of the running one, at the matching
// line of the stored method.
void ADebugWindow::EditMethod() {
  const MethodFrame* shown = Panel()->GetShown();
  if (!shown || !shown->code || IsQuitting()) return;
  const int32_t line = BreakManager().StoredLine(*shown->code, Panel()->GetShownLine());
  OpenObject(kCodeType, shown->code->id, {.line = line});
}

// The method ends, as it might ask the user something. The process itself then knows what to do.
void ADebugWindow::OtherEvent(const EventRecord& event) {
  if (HandleCommonHICommand(event)) return;
  if (!IsProcessMessage(event, kQuitMessage)) return;
  // Aborting ends the modal loop. The message is posted again because this loop has used it up.
  DoTraceCommand(kTraceAbort);
  PostProcessEvent(event, gProcesses.Current());
}

void ADebugWindow::BeIdle() { BreakManager().SaveIfChanged(); }

// --- What processes and the interpreter ask for ---

namespace {

int32_t ShowStoppedLine(MethodFrame& frame, int32_t line, PView reason) {
  // Must come before the window is made, as its constructor takes place, layout and expressions
  // from LastSettings.
  ReadSettings();
  FlushProcessEvents();
  std::unique_ptr<ADebugWindow>& window = *gTraceWindow;
  if (!window) window = std::make_unique<ADebugWindow>();
  if (!window->GetWindow()) {
    window.reset();
    return line;
  }
  return window->Run(frame, line, reason);
}

// When the process next waits for the user. Until then it may stop again, and the window stays.
void HideTraceWindow(uint32_t, int16_t, int16_t) {
  const TaskUser* user = CurrentTaskUser();
  const std::unique_ptr<ADebugWindow>& window = *gTraceWindow;
  // Between the posting and this call the process may have stopped anew; isTraced then keeps the
  // window open.
  if (window && user && !user->isTraced) window->Hide();
}

void CloseTraceWindow() {
  const TaskUser* user = CurrentTaskUser();
  if (!user || user->isTraced) return;
  EndIdleStepping();
  const std::unique_ptr<ADebugWindow>* window = gTraceWindow.Of(gProcesses.Current());
  if (!window || !*window || !IsWindowVisible((*window)->GetWindow())) return;
  RegisterResourceListener(kHideType, HideTraceWindow);
  PostResourceMessage(gProcesses.Current(), HideTraceWindow, kHideType, 0, kResourceWritten);
}

void EditRunningMethod(PView error) {
  const std::vector<CalledMethod> chain = GetCallChain();
  if (chain.empty()) return;
  const MethodFrame& frame = *chain.front().frame;
  const int32_t line = BreakManager().StoredLine(*frame.code, LineOfFrame(frame));
  OpenObject(kCodeType, frame.code->id, {.line = line, .error = error});
}

}  // namespace

void InstallDebugger() {
  InstallStepping();
  InstallFacts();
  gShowStoppedLine = ShowStoppedLine;
  gDebugger.isInstalled = true;
  gDebugger.CloseTraceWindow = CloseTraceWindow;
  gDebugger.EditRunningMethod = EditRunningMethod;
  // Before the windows of the process close, and while its records are still there.
  AtProcessEnd(kCloseDialogsStep, [](ProcessNumber process) {
    if (std::unique_ptr<ADebugWindow>* window = gTraceWindow.Of(process)) window->reset();
  });
  // With isRead cleared, the next stop reads the settings anew, so those of one database don't
  // reach another.
  AtDatabaseClose(kReleaseDebugger, [](bool) { LastSettings() = {}; });
}

}  // namespace zv
