/*
 * Finds the process that gets an event, and does at once what needs none, such as dragging a
 * window. While a process is set for the event method, presses and keys go to it first; it hands
 * them on through DispatchWindowEvent, which finds the target by the same helpers without
 * repeating the steps already taken. The router also remembers the process in front and installs
 * its menu bar when that changes. All of this shares one state, so a process that ends must be
 * taken out with ForgetEventProcess.
 */
#include "lang/interp/scheduler/event_router.h"

#include <utility>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/click_host.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/hidden_picture.h"
#include "lang/interp/scheduler/process_entry.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_menu.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/network_alert.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr int16_t kRefusalBeep = 8;
constexpr uint8_t kF9KeyCode = 101;

struct {
  ProcessNumber eventCall = 0;
  ProcessNumber appleEvents = 0;
  ProcessNumber front = 0;
  // Set by a key in RouteKey; stays until ClearEventMethodStop or a reset.
  bool eventMethodStopped = false;
  // True while UpdateFrontProcess installs a menu bar, so that a call from within returns at once.
  bool findsFront = false;
  bool isSuspended = false;
  WindowRef transient = nullptr;
} gRouter;

ProcessNumber FirstProcessIfInUse() {
  return IsProcessInUse(kApplicationProcessNumber) ? kApplicationProcessNumber : 0;
}

// Only a null window falls back to the first process; a window that belongs to nobody still gives
// 0.
ProcessNumber OwnerOrFirst(WindowRef window) {
  return window ? GetProcessOfWindow(window) : FirstProcessIfInUse();
}

bool HasAll(const EventRecord& event, int modifiers) {
  return (event.modifiers & modifiers) == modifiers;
}

// A key message holds the character in its lowest byte and the key code in the next: 0x6541 is
// character 0x41 with key code 0x65, which is 101.
uint8_t CharacterOf(const EventRecord& event) { return event.message & 0xFF; }
uint8_t KeyCodeOf(const EventRecord& event) { return event.message >> 8 & 0xFF; }

bool IsBehindModalWindow(WindowRef clicked) {
  // The list runs from front to back, so the walk meets only windows in front of the clicked one.
  // With a null window it runs to the end, and any visible modal window counts.
  for (WindowRef window = GetWindowList(); window && window != clicked;
       window = GetNextWindow(window)) {
    if (IsWindowVisible(window) && GetWindowEntryKind(window) == kModalKind) return true;
  }
  return false;
}

void DragClickedWindow(const EventRecord& event, WindowRef window) {
  if (IsBehindModalWindow(window)) {
    SysBeep(kRefusalBeep);
    return;
  }
  SelectWindowEntry(window);
  DragWindow(window, event.where, nullptr);
}

// With its outline, from any point of the window.
void DragWholeWindow(const EventRecord& event, WindowRef window) {
  const OwnedRegion outline = MakeRegion();
  GetWindowRegion(window, kWindowStructureRgn, outline.get());
  Rect limits;
  GetAvailableWindowPositioningBounds(nullptr, &limits);
  // The upper half of the result is the vertical way, the lower half the horizontal one, both
  // signed: 0x0005FFFD means 5 down and 3 to the left. Both at the least value mean that the mouse
  // was released outside the limits, and the window stays.
  const int32_t offset = DragGrayRgn(outline.get(), event.where, &limits, &limits, 0, nullptr);
  const auto dv = static_cast<int16_t>(offset >> 16), dh = static_cast<int16_t>(offset & 0xFFFF);
  if (dv == INT16_MIN && dh == INT16_MIN) return;
  Rect structure;
  GetWindowBounds(window, kWindowStructureRgn, &structure);
  MoveWindowStructure(window, static_cast<int16_t>(structure.left + dh),
                      static_cast<int16_t>(structure.top + dv));
}

// A click into a window that is not in front only brings it there, with few exceptions.
ProcessNumber DecideClickTarget(WindowRef window, int16_t part) {
  if (IsBehindModalWindow(window)) {
    SysBeep(kRefusalBeep);
    return 0;
  }
  const ProcessNumber owner = GetProcessOfWindow(window);
  const TaskUser* user = GetTaskUser(owner);
  const WindowEntry* current = user ? FindWindowEntry(user->currentWindow) : nullptr;
  // Comes before the comparison with the front window, which then sees the owner's current window
  // shown again. One that the program itself has hidden stays hidden.
  if (current && !current->isHiddenByProgram && !IsWindowVisible(current->window))
    ShowProcessWindow(current->window);
  if (window == GetFrontUserWindow()) {
    if (!IsFloatingKindWindow(window)) SelectProcessWindow(window);
    return owner;
  }
  // The close box and floating windows take the click without their window being brought to the
  // front.
  if (part == kInGoAway || IsFloatingKindWindow(window)) return owner;
  SelectWindowEntry(window);
  // The window has been brought to the front, and the press is used up by that unless the host
  // says otherwise.
  return gClickHost.TakesFirstPress(window) ? owner : 0;
}

struct ClickPlace {
  WindowRef window = nullptr;
  int16_t part = kInDesktop;
};

// Clicks beside the modal window count as its own.
ClickPlace FindClick(const EventRecord& event) {
  ClickPlace place;
  place.part = FindWindow(event.where, &place.window);
  const WindowRef modal = GetModalWindow();
  const bool isInTransient = gRouter.transient && place.window == gRouter.transient;
  const bool isBeside = modal && place.window != modal && !isInTransient;
  // The replaced place keeps kInDesktop as its part. RouteToPart knows a modal window with that
  // part and gives the click to its owner. The transient window is exempt, so a pop-up above a
  // modal window can still be clicked.
  return isBeside ? ClickPlace{modal} : place;
}

void CloseTransientWindow(WindowRef clicked) {
  if (gRouter.transient && clicked != gRouter.transient)
    CloseProcessWindow(std::exchange(gRouter.transient, nullptr));
}

ProcessNumber RouteToPart(const EventRecord& event, const ClickPlace& place) {
  switch (place.part) {
    case kInDesktop:
      return place.window && place.window == GetModalWindow() ? GetProcessOfWindow(place.window)
                                                              : 0;
    case kInMenuBar: return OwnerOrFirst(GetFrontDocumentWindow());
    case kInDrag: DragClickedWindow(event, place.window); return 0;
    default: return DecideClickTarget(place.window, place.part);
  }
}

ProcessNumber RouteClick(const EventRecord& event) {
  ClearTypedKeys();
  const ClickPlace place = FindClick(event);
  // Must come before the returns below, so that a click elsewhere closes the pop-up window even if
  // it only opens a menu or drags a window.
  CloseTransientWindow(place.window);
  if (ShowProcessPopupMenu(event, place.window)) return 0;
  if (HasAll(event, kCommandModifier | kControlModifier) && place.window &&
      place.part != kInDesktop && place.window != gProcessHost.ToolBarWindow()) {
    DragWholeWindow(event, place.window);
    return 0;
  }
  // The event method gets the press before the collapse box and the window parts are looked at.
  // Turns of the wheel pass it by and go on below.
  if (gRouter.eventCall && event.what == kMouseDown) return gRouter.eventCall;
  if (place.part == kInCollapseBox) {
    if (TrackBox(place.window, event.where, kInCollapseBox))
      CollapseWindow(place.window, !IsWindowCollapsed(place.window));
    return 0;
  }
  return RouteToPart(event, place);
}

ProcessNumber OwnerUnderMouse(const EventRecord& event) {
  WindowRef window = nullptr;
  FindWindow(event.where, &window);
  return GetProcessOfWindow(window);
}

// Cutting, copying, pasting and the like are for the window where the user types.
bool IsEditKey(uint8_t character) {
  // Setting bit 0x20 makes capitals small, so V (0x56) is found as v (0x76).
  return std::string_view("acvxz").find(static_cast<char>(character | 0x20)) !=
         std::string_view::npos;
}

bool IsMenuShortcut(const EventRecord& event) {
  // MenuEvent is asked last, once the modifiers fit and the key is no edit key. Command-V thus
  // goes to the front process window even when a menu has that shortcut.
  return HasAll(event, kCommandModifier) &&
         !(event.modifiers & (kOptionModifier | kControlModifier)) &&
         !IsEditKey(CharacterOf(event)) && MenuEvent(&event) != 0;
}

bool StopsEventMethod(const EventRecord& event) {
  return HasAll(event, kCommandModifier | kShiftModifier | kControlModifier) &&
         (CharacterOf(event) & 0xDF) == 8;
}

bool IsQuitKey(const EventRecord& event) {
  return HasAll(event, kCommandModifier) && (CharacterOf(event) | 0x20) == 'q';
}

// A collapsed window gets none: nobody would see what he types there.
ProcessNumber OwnerOfKey(const EventRecord& event) {
  const WindowRef window = GetEventTargetWindow(event);
  return window && IsWindowCollapsed(window) ? 0 : OwnerOrFirst(window);
}

ProcessNumber RouteKey(const EventRecord& event) {
  // Repeats of a key held down aren't noted.
  if (event.what == kKeyDown) NoteTypedKey(CharacterOf(event));
  const bool isExplorerKey = KeyCodeOf(event) == kF9KeyCode && HasAll(event, kShiftModifier) &&
                             (event.modifiers & (kCommandModifier | kControlModifier));
  // Stands before the test for the event method, so the explorer opens even while that method
  // takes the keys.
  if (isExplorerKey) {
    gProcessHost.OpenRuntimeExplorer();
    return 0;
  }
  if (CharacterOf(event) == kEscapeCharacter && HasAll(event, kControlModifier)) return 0;
  if (!gRouter.eventCall) {
    const ProcessNumber owner = OwnerOfKey(event);
    // The quit key is first offered for giving up a silent server; if that succeeds, the process
    // never sees the key.
    return IsQuitKey(event) && GiveUpSilentServer(owner) ? 0 : owner;
  }
  if (!StopsEventMethod(event)) return gRouter.eventCall;
  gRouter.eventMethodStopped = true;
  // From here on clicks and keys go straight to their windows, until a process is set for the
  // event method again.
  gRouter.eventCall = 0;
  return 0;
}

ProcessNumber RouteSystemEvent(const EventRecord& event) {
  const uint32_t message = static_cast<uint32_t>(event.message);
  if (message >> 24 != kSuspendMessage >> 24) return GetProcessOfWindow(GetFrontVisibleWindow());
  // Bit 0 is set when the application comes back to the front and clear when it leaves.
  gRouter.isSuspended = !(message & 1);
  return GetProcessOfWindow(GetFrontDocumentWindow());
}

ProcessNumber RouteUpdate(WindowRef window) {
  const ProcessNumber owner = GetProcessOfWindow(window);
  if (!owner && IsValidWindowPtr(window)) {
    // An empty update clears the window's update region. Without it the platform would report the
    // same update again and again, as no process will draw here.
    BeginWindowUpdate(window);
    EndWindowUpdate(window);
  }
  return owner;
}

ProcessNumber RouteAppleEvent(const EventRecord& event) {
  constexpr int16_t kAppleEventStack = 10;
  // The class of an Apple event is in the message and its ID in the mouse position, upper half in
  // v: for "quit", v is 0x7175 and h is 0x6974. The unsigned casts keep a negative h from filling
  // the upper half with ones.
  const uint32_t id = static_cast<uint32_t>(static_cast<uint16_t>(event.where.v)) << 16 |
                      static_cast<uint16_t>(event.where.h);
  const bool isForProgram = static_cast<uint32_t>(event.message) == "aevt"_4;
  if (isForProgram && id == "quit"_4) {
    gProcessHost.Quit();
    return 0;
  }
  if (isForProgram && id == "pref"_4) {
    PostProcessMessage(kFrontProcess, "PREF"_4);
    return 0;
  }
  // Started with the first event that needs it and then kept. When it ends, ForgetEventProcess
  // sets the number to 0, and the next event starts another.
  if (!gRouter.appleEvents) {
    gRouter.appleEvents = StartProcess({.main = gProcessHost.RunAppleEvents,
                                        .name = "Apple events",
                                        .kind = kMainLoopProcess,
                                        .stackBytes = GetProcessStackSize(kAppleEventStack)});
  }
  return gRouter.appleEvents;
}

// A collapsed one stays where it is in the row, and the user works in the next one.
WindowRef FindFrontWindow() {
  WindowRef window = GetWindowList();
  while (window && (!IsDocumentKindWindow(window) || IsWindowCollapsed(window)))
    window = GetNextWindow(window);
  // With no open document window, the front registered window stands in, whatever its kind.
  return window ? window : GetFrontRegisteredWindow();
}

// The front-most one that the user works in; process 1 when it is nobody's.
ProcessNumber FindFrontProcess() {
  const WindowRef window = FindFrontWindow();
  if (!window) return 0;
  const ProcessNumber owner = FindWindowEntry(window)->owner;
  return owner ? owner : kApplicationProcessNumber;
}

}  // namespace

ProcessNumber RouteEventToProcess(VZvEvent& queued) {
  const EventRecord& event = queued.GetRecord();
  // A window only for update and activate events; the other cases must not use it.
  const WindowRef window = reinterpret_cast<WindowRef>(event.message);
  switch (event.what) {
    case kSystemEvent: return RouteSystemEvent(event);
    case kMouseDown:
    case kMouseWheel: return RouteClick(event);
    case kMouseUp: return OwnerUnderMouse(event);
    case kKeyDown:
    case kAutoKey: return RouteKey(event);
    case kUpdateEvent: return RouteUpdate(window);
    case kActivateEvent: return HearsOfActivation(window, event) ? GetProcessOfWindow(window) : 0;
    case kHighLevelEvent: return RouteAppleEvent(event);
    default: return GetProcessOfWindow(GetFrontVisibleWindow());
  }
}

void DispatchWindowEvent(const Counted<VZvEvent>& queued) {
  const EventRecord& event = queued->GetRecord();
  ProcessNumber target = 0;
  switch (event.what) {
    case kMouseDown: target = RouteToPart(event, FindClick(event)); break;
    case kMouseUp:
    case kMouseWheel: target = OwnerUnderMouse(event); break;
    case kKeyDown:
    case kAutoKey: target = OwnerOfKey(event); break;
    default: break;
  }
  // The process of the event method has already had this event, so it isn't posted there a second
  // time.
  if (target != gRouter.eventCall) PostEventToProcess(queued, target);
}

ProcessNumber GetProcessOfWindow(WindowRef window) {
  if (!window) return 0;
  if (window == gProcessHost.ToolBarWindow() || window == gProcessHost.SplashWindow())
    return kApplicationProcessNumber;
  const WindowEntry* entry = FindWindowEntry(window);
  // A window whose owner has ended counts as nobody's.
  return entry && IsProcessInUse(entry->owner) ? entry->owner : 0;
}

ProcessNumber GetFrontProcessNumber(bool recompute) {
  if (recompute || !gRouter.front) UpdateFrontProcess();
  return gRouter.front;
}

void UpdateFrontProcess() {
  if (gRouter.findsFront) return;
  const ProcessNumber front = FindFrontProcess();
  const ProcessEntry* process = FindProcess(front);
  // The old process stays in front when the new one is gone or has no user data, so the menu bar
  // changes only for a process that can be found.
  if (front == gRouter.front || !process || !GetTaskUser(front)) return;
  gRouter.findsFront = true;
  // Set before the menu bar is installed, so that code called from there already gets the new
  // number.
  gRouter.front = front;
  if (const Counted<ProcessMenuBar> bar = process->menuBar) {
    bar->Install();
    InvalMenuBar();
  }
  PostProcessMessage(kApplicationProcessNumber, kFrontProcessChangedMessage);
  gRouter.findsFront = false;
}

bool IsCurrentProcessFront() {
  const ProcessNumber current = GetCurrentProcessNumber();
  if (current == 0 || current == gRouter.front) return true;
  if (current == kApplicationProcessNumber && gRouter.front == 0) return true;
  // The remembered number may be behind the windows, so the owner of the front window decides in
  // the end.
  return GetProcessOfWindow(GetFrontProcessWindow()) == current;
}

WindowRef GetEventTargetWindow(const EventRecord& event) {
  if (const WindowRef modal = GetModalWindow()) return modal;
  return IsMenuShortcut(event) ? GetFrontDocumentWindow() : GetFrontProcessWindow();
}

void SetEventCallProcess(ProcessNumber process) { gRouter.eventCall = process; }
ProcessNumber GetEventCallProcess() { return gRouter.eventCall; }

void ForgetEventProcess(ProcessNumber process) {
  // One process may hold several of these roles, so all three are checked. A front of 0 makes
  // GetFrontProcessNumber search anew.
  for (ProcessNumber* kept : {&gRouter.eventCall, &gRouter.appleEvents, &gRouter.front}) {
    if (*kept == process) *kept = 0;
  }
}

bool IsEventMethodStopped() { return gRouter.eventMethodStopped; }
void ClearEventMethodStop() { gRouter.eventMethodStopped = false; }

void SetTransientWindow(WindowRef window) { gRouter.transient = window; }
WindowRef GetTransientWindow() { return gRouter.transient; }

bool IsApplicationSuspended() { return gRouter.isSuspended; }

void ResetEventRouter() { gRouter = {}; }

}  // namespace zv
