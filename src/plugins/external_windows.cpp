/*
 * Runs windows whose content a command of a plug-in draws and serves. Opening makes the window, a
 * counted area and an entry in gWindows, and then lets the plug-in accept or decline. From then on
 * the hooks set at the end of the file turn mouse, keys, updates, activation, menu commands and
 * idle time into area events, which go out through Send. Closing asks the plug-in first, waits for
 * a later idle pass if the window is being drawn, and ends in Remove, which also serves to force a
 * window away.
 */
#include "plugins/external_windows.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/database_steps.h"
#include "net/link/unsaved_work.h"
#include "platform/base/bytes.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menu_keys.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "plugins/plugin_area.h"
#include "plugins/plugin_call.h"
#include "resources/lang/plugins.h"
#include "resources/shell/menus.h"
#include "shell/app_window.h"
#include "shell/guest_windows.h"
#include "shell/menu_commands.h"
#include "shell/windows_menu.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/host/screens.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// kIsToClose marks a window that the idle pass of its process is to close. kCloses holds while the
// plug-in is being asked, and turns down a second request made from within that.
enum class CloseState { kOpen, kIsToClose, kCloses };

// Entries are held by unique_ptr, so a pointer to one stays good when gWindows grows. It dangles
// once that window is removed.
struct ExternalWindow {
  // Whoever tells plug-ins what has changed may still have the area.
  ~ExternalWindow() { area->watched = {}; }

  WindowRef window;
  ProcessNumber process;
  Counted<PluginArea> area;
  CloseState closeState = CloseState::kOpen;
};
// The windows of all processes, oldest first. Loops that go backwards therefore start with the
// newest.
std::vector<std::unique_ptr<ExternalWindow>> gWindows;

// Stands in `modifiers` of the answer when the plug-in has really given size limits. An event that
// comes back untouched lacks it.
constexpr uint16_t kHasSizeLimits = 121;

// The plug-in may close any window while it serves one: after each event its entry is looked for
// again.
ExternalWindow* Find(WindowRef window) {
  const auto found =
      std::ranges::find_if(gWindows, [=](const auto& entry) { return entry->window == window; });
  return found == gWindows.end() ? nullptr : found->get();
}

// Its plug-in is called only by the process that opened it.
ExternalWindow* FindOwn(WindowRef window) {
  ExternalWindow* entry = Find(window);
  return entry && entry->process == gProcesses.Current() ? entry : nullptr;
}

// For what menus do. Palettes of the window before may stand in front of it for a moment.
WindowRef FindOwnInFront() {
  // No entry has a null window, so a missing front window simply isn't found.
  for (const WindowRef window : {GetFrontVisibleWindow(), GetFrontDocumentWindow()})
    if (FindOwn(window)) return window;
  return nullptr;
}

// For what edits or prints: a page in a palette stands before the form, which keeps the keys.
WindowRef FindOwnWithKeys() {
  const WindowRef window = GetFrontProcessWindow();
  return FindOwn(window) ? window : nullptr;
}

// A copy, so that callers can close windows while they go through it. A window in it may be gone
// by its turn and has to be looked up again.
std::vector<WindowRef> WindowsOfProcess() {
  std::vector<WindowRef> windows;
  for (const auto& entry : gWindows)
    if (entry->process == gProcesses.Current()) windows.push_back(entry->window);
  return windows;
}

// --- Events ---

ZvEvent Send(WindowRef window, ZvEvent event) {
  const ExternalWindow* entry = FindOwn(window);
  // Callers get their own event back when there is no window to serve, so they read an answer that
  // says nothing special.
  if (!entry) return event;
  // This count keeps the area alive if the plug-in closes the window during the event. `entry` may
  // dangle after the call and isn't used there.
  const Counted<PluginArea> area = entry->area;
  // Measured anew for each event, so the plug-in sees the present size without having to be told
  // first.
  GetWindowPortBounds(window, &area->rect);
  area->visible = area->rect;
  return SendPluginAreaObjectEvent(area, event);
}

ZvEvent Send(WindowRef window, uint16_t what, intptr_t message = 0) {
  return Send(window, ZvEvent{.what = what, .message = message});
}

// From global to content coordinates, vertical first. With the content at top 100 and left 50, the
// point v 130, h 75 becomes {30, 25}.
ZvPoint PlaceIn(WindowRef window, Point global) {
  const Rect content = GetWindowGlobalBounds(window);
  return {static_cast<int16_t>(global.v - content.top),
          static_cast<int16_t>(global.h - content.left)};
}

ZvEvent WithPlaceIn(WindowRef window, const EventRecord& event) {
  return {event.what, event.message, event.when, PlaceIn(window, event.where), event.modifiers};
}

// If the plug-in closes the window at the first event, the second Send finds no entry and does
// nothing.
void SetActive(WindowRef window, bool isActive) {
  Send(window, isActive ? kZvAreaSelect : kZvAreaDeselect);
  Send(window, isActive ? kZvAreaActivate : kZvAreaDeactivate);
}

void UpdateExternalWindow(WindowRef window, void*) {
  const StPort port(GetWindowPort(window));
  // A close that the plug-in asks for while the update is counted is just noted by
  // CloseExternalWindow. So the window is still there for EndWindowUpdate.
  BeginWindowUpdate(window);
  Send(window, kZvAreaUpdate, reinterpret_cast<intptr_t>(window));
  EndWindowUpdate(window);
}

// A window can't go while it is drawn. It goes in the next pass.
bool IsDrawn(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  return entry && entry->updateNesting > 0;
}

// Empty: it keeps its size.
Rect SizeLimitsOf(WindowRef window) {
  // Read as ResizeWindow does: top and left are the least height and width, bottom and right the
  // greatest.
  constexpr Rect kUsual{70, 100, 32000, 32000};
  const ZvEvent answer = Send(window, kZvAreaSizeLimits);
  if (answer.modifiers != kHasSizeLimits) return kUsual;
  // Has to be tested before unpacking, which would make -1 by -1 of it. The empty rectangle has a
  // bottom of 0, which Resize takes as its sign to stop.
  if (answer.message == -1) return {};
  Rect limits = kUsual;
  // The height is in the upper half and the width in the lower: 0x00C8012C gives at least 200 by
  // 300. The greatest size stays the usual one.
  limits.top = static_cast<int16_t>(answer.message >> 16);
  limits.left = static_cast<int16_t>(answer.message);
  return limits;
}

// Both events go out when the window already has its new size, and Send has put that size into the
// area by then.
void TellOfNewSize(WindowRef window) {
  InvalWindowBounds(window);
  Send(window, kZvAreaWillResize);
  Send(window, kZvAreaResized);
}

void Resize(WindowRef window, const EventRecord& event, int16_t part) {
  const Rect limits = SizeLimitsOf(window);
  // Asking for the limits was an event too, so the window may be gone. A plug-in that keeps its
  // size can't be zoomed either.
  if (!Find(window) || limits.bottom == 0) return;
  // The zoom box is tracked here and the limits aren't applied to it. For the grow box
  // ResizeWindow does the tracking itself and keeps within them.
  if (part != kInGrow) {
    if (!TrackBox(window, event.where, part)) return;
    ResizeAppWindow(window, part, 0, 0);
  } else if (!ResizeWindow(window, event.where, &limits, nullptr)) {
    return;
  }
  TellOfNewSize(window);
}

void Click(WindowRef window, const EventRecord& event, int16_t part) {
  switch (part) {
    case kInContent:
      SelectWindowEntry(window);
      Send(window, WithPlaceIn(window, event));
      break;
    case kInDrag: DragWindow(window, event.where, nullptr); break;
    case kInGrow:
    case kInZoomIn:
    case kInZoomOut: Resize(window, event, part); break;
    case kInGoAway:
      // Closed by the user, so the plug-in may still refuse and the window then stays.
      if (TrackGoAway(window, event.where)) CloseExternalWindow(window, ClosedBy::kUser);
      break;
    default: break;
  }
}

// What the menu Edit can do for the window with the keys. False: that is none of these.
bool UpdateEditMenu() {
  const WindowRef window = FindOwnWithKeys();
  if (!window) return false;
  Send(window, kZvAreaEditMenu, PrepareEditMenu());
  return true;
}

// Whoever runs the loop chooses from the menus next. False: the event is for the window.
bool LeaveToMenus(bool isForMenus) {
  if (isForMenus) UpdateEditMenu();
  return isForMenus;
}

// A key that the plug-in doesn't know is nobody's: the form behind would type it into its record,
// or close that.
bool TakeKey(const EventRecord& event) {
  const WindowRef window = GetEventTargetWindow(event);
  if (!FindOwn(window) || LeaveToMenus(event.modifiers & kCommandModifier && IsMenuKey(event)))
    return false;
  Send(window, KeyForArea(event));
  return true;
}

// The menu bar is tested first, as it belongs to no window of a plug-in. With a modal window open,
// clicks on other windows are left to the rest of the program.
bool TakeMouse(const EventRecord& event) {
  WindowRef window = nullptr;
  const int16_t part = FindWindow(event.where, &window);
  const WindowRef modal = GetModalWindow();
  if (LeaveToMenus(part == kInMenuBar) || !FindOwn(window) || (modal && modal != window))
    return false;
  // A wheel turned over the frame of the window is taken as well, but the plug-in doesn't hear of
  // it.
  if (event.what == kMouseDown)
    Click(window, event, part);
  else if (part == kInContent)
    Send(window, WithPlaceIn(window, event));
  return true;
}

bool ClickExternalWindow(const EventRecord& event) {
  if (gWindows.empty()) return false;
  // Only updates and activations carry a window in `message`. Mouse and keys find theirs by place
  // or by target.
  const auto window = reinterpret_cast<WindowRef>(event.message);
  switch (event.what) {
    case kMouseDown:
    case kMouseWheel: return TakeMouse(event);
    case kKeyDown:
    case kAutoKey: return TakeKey(event);
    case kUpdateEvent:
      if (!FindOwn(window)) return false;
      UpdateExternalWindow(window, nullptr);
      return true;
    case kActivateEvent:
    case kWindowActivation:
      if (!FindOwn(window)) return false;
      SetActive(window, event.modifiers & kActiveModifier);
      return true;
    default: return false;
  }
}

// Without an event the call means that the size has changed. The cast makes both branches void, as
// the operator needs.
void ServeWindowEvent(WindowRef window, const EventRecord* event, void*) {
  event ? void(ClickExternalWindow(*event)) : TellOfNewSize(window);
}

// --- In passing ---

void FollowMouse(WindowRef window) {
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef below = nullptr;
  // A window that lies over this one at that point gets the mouse, so nothing is sent then.
  if (FindWindow(mouse, &below) != kInContent || below != window) return;
  Send(window, {.what = kZvAreaMouseMoved, .where = PlaceIn(window, mouse)});
}

// Goes from the newest window to the oldest. A window marked kIsToClose is closed here instead of
// getting its idle event, and each is looked up again because an earlier one may have closed it.
void IdleExternalWindows() {
  std::vector<WindowRef> windows = WindowsOfProcess();
  std::ranges::reverse(windows);
  for (const WindowRef window : windows) {
    const ExternalWindow* entry = FindOwn(window);
    if (!entry) continue;
    if (entry->closeState == CloseState::kIsToClose)
      CloseExternalWindow(window, ClosedBy::kProgram);
    else
      Send(window, kZvAreaIdle);
  }
  UpdateEditMenu();
  if (const WindowRef front = FindOwnInFront()) FollowMouse(front);
  CallPluginNotifiers();
}

// --- Menus ---

// Items of the program that mean the document in front, if it has something to do there.
bool IsForWindowInFront(int32_t command) {
  return command == kPageSetupCommand || command == kPrintCommand;
}

// Others than the program's own wouldn't know what it means.
bool TakeOwnCommand(WindowRef window, int32_t command) {
  constexpr uint16_t kYes = 1;
  const PlugInRecord* plugin = PluginOfCommand(FindOwn(window)->area->command);
  return plugin && plugin->kind == kBuiltInPlugin &&
         Send(window, kZvAreaMenuCommand, command).modifiers == kYes;
}

bool SendExternalWindowMenuCommand(int32_t command) {
  const bool isOfPlugin = IsMenuOfPlugin(MenuOfCommand(command));
  // Commands in a plug-in's menu go to its window in front, even if that lacks the keys. Editing
  // and printing go where the keys go.
  const WindowRef window = isOfPlugin ? FindOwnInFront() : FindOwnWithKeys();
  if (!window) return false;
  if (IsForWindowInFront(command)) return TakeOwnCommand(window, command);
  // 0 means that this is no item of the menu Edit. The answer is then false and the command stays
  // with the program.
  uint16_t what = EventOfEditItem(GetEditItemOfCommand(command));
  if (isOfPlugin) what = kZvAreaMenuCommand;
  if (what != 0) Send(window, what, isOfPlugin ? command : 0);
  return what != 0;
}

// --- Opening ---

// From the plug-in's own file, where there is one. Null: none.
Handle ResourceOf(const PlugInRecord& plugin, ResType type) {
  // The plug-in's number is its position in Plugins() plus one, so the third has 3. `plugin` must
  // therefore be the record in that list itself, as a copy would give a wrong number.
  const PluginCallScope scope({static_cast<int16_t>(&plugin - Plugins().data() + 1), plugin.id});
  return GetResource(type, plugin.commandList);
}

// The count runs on as long as the program does, so closing a window doesn't free its number.
PStr<255> NumberedTitle() {
  static int32_t number = 0;
  PStr<255> title;
  AppendPascalString(title, GetIndexedString(kNumberedWindowText), std::to_string(++number));
  return title;
}

// The plug-in's size, or the usual one. It stays on the screen.
Rect UsualPlace(const PlugInRecord& plugin) {
  // With no window open, a screen from 0, 0 and bars that end at 60, the place is left 10, top 80,
  // right 360, bottom 300. The next window is 10 further right and 18 further down.
  constexpr int kWidth = 350, kHeight = 220, kStepRight = 10, kStepDown = 18, kGap = 2;
  const auto count = static_cast<int>(gWindows.size());
  int width = kWidth, height = kHeight;
  if (const Handle size = ResourceOf(plugin, "WNDX"_4)) {
    ByteReader bytes(*size, size_t(GetHandleSize(size)));
    // Width comes before height in the resource. Zero or less becomes 1, so the rectangle can't
    // turn inside out.
    width = std::max<int>(bytes.S16(), 1);
    height = std::max<int>(bytes.S16(), 1);
  }
  const Rect screen = GetMainScreenBounds();
  const int top = screen.top + VSystem::GetMenuBarHeight(false) + gWindowHost.ToolBarHeight();
  const int left = std::min(screen.left + kStepRight * (count + 1), screen.right - width);
  const int down = std::min(top + kStepDown * (count + 1) + kGap, screen.bottom - height);
  // For a window larger than the screen the lines above give a place beyond the upper left. This
  // pulls it back, and the right and bottom are cut off below.
  const int x = std::max<int>(left, screen.left), y = std::max(down, top);
  return {int16_t(y), int16_t(x), int16_t(std::min<int>(y + height, screen.bottom)),
          int16_t(std::min<int>(x + width, screen.right))};
}

// The entry goes first, so calls that come back here while the window closes don't find it. The
// menu is built last, when the window is no longer listed. The plug-in isn't asked.
void Remove(WindowRef window) {
  std::erase_if(gWindows, [=](const auto& entry) { return entry->window == window; });
  CloseProcessWindow(window);
  RebuildWindowsMenu();
}

// --- Closing ---

void CloseWindowsOfProcess() {
  std::vector<WindowRef> windows = WindowsOfProcess();
  std::ranges::reverse(windows);
  // The process is ending, so a refusal doesn't count. A window that is still there after one is
  // removed by force.
  for (const WindowRef window : windows)
    if (!CloseExternalWindow(window, ClosedBy::kProgram) && Find(window)) Remove(window);
}

// Stops at the first window that refuses and leaves the older ones untouched. Those that have
// closed by then stay closed.
bool LeaveWindowsOfProcess() {
  std::vector<WindowRef> windows = WindowsOfProcess();
  std::ranges::reverse(windows);
  return std::ranges::all_of(windows, [](WindowRef window) {
    return !Find(window) || CloseExternalWindow(window, ClosedBy::kUser);
  });
}

// A plug-in that refuses gets some time to finish what it does.
void CloseAllExternalWindows(bool) {
  constexpr int32_t kPatience = 1200;  // ticks
  // CloseExternalWindow works just for the running process. The mark makes the other processes
  // close theirs in their own idle passes while this one yields.
  for (const auto& entry : gWindows) entry->closeState = CloseState::kIsToClose;
  WaitYielding(
      [] {
        for (const WindowRef window : WindowsOfProcess())
          CloseExternalWindow(window, ClosedBy::kProgram);
        return gWindows.empty();
      },
      kPatience);
  while (!gWindows.empty()) Remove(gWindows.back()->window);
}

// Drops the entries alone: neither the windows nor the menu are touched here.
void ForgetWindowsOf(ProcessNumber process) {
  std::erase_if(gWindows, [=](const auto& entry) { return entry->process == process; });
}

// --- The menu of plug-ins ---

struct PluginMenuItem {
  PStr<63> text;  // empty: a line
  int16_t command = 0;
  WindowRef window = nullptr;
  bool operator==(const PluginMenuItem&) const = default;
};
// What the menu shows now, so that a chosen number means what the user saw even if windows have
// come or gone since.
std::vector<PluginMenuItem> gMenuItems;  // behind the menu's own

// The line comes with the group, so an empty group leaves no line behind. Two commands and one
// window make five items: line, two commands, line, window.
template <class Items>
void AddGroup(std::vector<PluginMenuItem>& menu, const Items& items) {
  if (items.empty()) return;
  menu.emplace_back();
  menu.insert(menu.end(), items.begin(), items.end());
}

std::vector<PluginMenuItem> MenuItems() {
  std::vector<PluginMenuItem> menu, commands, windows;
  // Commands are numbered from 1, which leaves 0 to mean that an item is no command.
  for (int16_t number = 1; number <= std::ssize(gPluginNames.commands); ++number) {
    const PluginNames::Command& command = gPluginNames.commands[size_t(number - 1)];
    const PlugInRecord* plugin = PluginOfCommand(number);
    if (command.isInMenu && plugin && plugin->isEnabled && UserBelongsToGroup(plugin->accessGroup))
      commands.push_back({.text = command.name.View().substr(1), .command = number});
  }
  for (const auto& entry : gWindows) {
    Str255 title;
    GetWTitle(entry->window, title);
    windows.push_back({.text = PView(title), .window = entry->window});
  }
  AddGroup(menu, commands);
  AddGroup(menu, windows);
  return menu;
}

}  // namespace

WindowRef OpenExternalWindow(const ExternalWindowOptions& options) {
  const int16_t command = FindPluginCommand(options.routine);
  const PlugInRecord* plugin = PluginOfCommand(command);
  if (!plugin) return nullptr;
  const bool startsHidden = ResourceOf(*plugin, "WNVS"_4) != nullptr;
  const WindowRef window =
      CreateAppWindow({.content = options.content,
                       .title = options.title.empty() ? NumberedTitle() : PStr<255>(options.title),
                       .type = options.type,
                       .closeBox = true,
                       .keepOnScreen = options.keepOnScreen,
                       .show = !startsHidden});
  if (!window) return nullptr;
  auto area = MakeCounted<PluginArea>();
  area->command = command;
  area->window = window;
  // The entry has to exist before the first event, or Send would find no window and the plug-in
  // would never hear of it.
  gWindows.push_back(std::make_unique<ExternalWindow>(window, gProcesses.Current(), area));
  GetWindowEntryCallbacks(window, {UpdateExternalWindow});
  GetWindowEntryInfo(window, {ServeWindowEvent});

  constexpr uint32_t kIsWindow = UINT32_MAX;
  // `when` is no time here: it tells the plug-in that the area is a whole window.
  Send(window, {.what = kZvAreaInitialise, .when = kIsWindow, .where = {0, 1}, .modifiers = 1});
  // A reference that is still 0 means that the plug-in wants no window. The local count keeps
  // `area` readable even if the window was closed during the event.
  if (area->reference == 0) {
    if (Find(window)) Remove(window);
    return nullptr;
  }
  RebuildWindowsMenu();
  Send(window, kZvAreaOpened);
  if (!Find(window)) return nullptr;
  InvalWindowBounds(window);
  if (!startsHidden) SelectWindowEntry(window);
  return window;
}

// The record is needed first, because the plug-in's own resource may set the size. The title stays
// empty, so the window gets a number.
WindowRef OpenExternalWindow(PView routine) {
  constexpr int16_t kZoomableDocument = 8;
  const PlugInRecord* plugin = PluginOfCommand(FindPluginCommand(routine));
  if (!plugin) return nullptr;
  return OpenExternalWindow(
      {.routine = routine, .content = UsualPlace(*plugin), .type = kZoomableDocument});
}

// True means that the window is gone or will go in a later pass. A second call made while the
// plug-in is being asked gets false.
bool CloseExternalWindow(WindowRef window, ClosedBy by) {
  ExternalWindow* entry = FindOwn(window);
  if (!entry || entry->closeState == CloseState::kCloses) return false;
  if (IsDrawn(window)) {
    entry->closeState = CloseState::kIsToClose;
    return true;
  }
  const CloseState before = std::exchange(entry->closeState, CloseState::kCloses);
  Send(window, kZvAreaDeactivate);
  const ZvEvent answer =
      Send(window, kZvAreaEnd, by == ClosedBy::kProgram ? kZvClosedByProgram : 0);
  // The plug-in may have removed the window itself by now, so the old pointer can't be used. That
  // counts as closed.
  entry = Find(window);
  if (!entry) return true;
  if (answer.message == kZvStaysOpen) {
    // The former state comes back, so a window that was marked kIsToClose is asked again in the
    // next idle pass. Activating makes up for the deactivation above.
    entry->closeState = before;
    Send(window, kZvAreaActivate);
    return false;
  }
  Remove(window);
  return true;
}

bool IsExternalWindow(WindowRef window) { return Find(window) != nullptr; }
bool HasExternalWindows() { return !WindowsOfProcess().empty(); }

int32_t GetExternalWindowReference(WindowRef window) {
  const ExternalWindow* entry = Find(window);
  return entry ? entry->area->reference : 0;
}

// Searches the windows of all processes, from the end, where the latest was added.
WindowRef FindExternalWindowByRef(int32_t reference) {
  const auto found = std::find_if(gWindows.rbegin(), gWindows.rend(), [=](const auto& entry) {
    return entry->area->reference == reference;
  });
  return found == gWindows.rend() ? nullptr : (*found)->window;
}

bool UpdatePluginMenu(MenuRef menu, int16_t ownItems) {
  constexpr uint8_t kLine[] = {2, '(', '-'};
  std::vector<PluginMenuItem> items = MenuItems();
  // The number of items is compared too: equal lists don't help if the menu itself has been built
  // anew without them.
  if (items == gMenuItems && CountMenuItems(menu) == ownItems + std::ssize(items)) return false;
  // Taken from the end, so the numbers of the menu's own items don't shift.
  while (CountMenuItems(menu) > ownItems)
    DeleteMenuItem(menu, static_cast<int16_t>(CountMenuItems(menu)));
  // AppendMenu reads characters such as the bracket as instructions, which makes the line. Names
  // and titles go through AppendMenuItemText instead, so such characters in them show as they are.
  for (const PluginMenuItem& item : items)
    item.text.IsEmpty() ? AppendMenu(menu, kLine) : void(AppendMenuItemText(menu, item.text));
  gMenuItems = std::move(items);
  return true;
}

void ChoosePluginMenuItem(int16_t number, int16_t ownItems) {
  // With 3 own items, number 5 is index 1, the first one behind the line.
  const int index = number - ownItems - 1;
  if (index < 0 || index >= std::ssize(gMenuItems)) return;
  // A copy, as opening a window rebuilds menus and could replace the list behind it.
  const PluginMenuItem item = gMenuItems[size_t(index)];
  if (item.command != 0) {
    OpenExternalWindow(gPluginNames.commands[size_t(item.command - 1)].name);
  } else if (Find(item.window)) {
    SelectWindowEntry(item.window);
  }
}

// Sets the hooks through which the rest of the program reaches these windows. At the end of a
// process the entries are just forgotten, while closing the database first gives the plug-ins time
// to finish.
void InstallExternalWindows() {
  gGuestWindows = {.TakeEvent = ClickExternalWindow,
                   .TakeMenuCommand = SendExternalWindowMenuCommand,
                   .UpdateEditMenu = UpdateEditMenu,
                   .Idle = IdleExternalWindows,
                   .List = [] {
                     std::vector<WindowRef> windows;
                     for (const auto& entry : gWindows) windows.push_back(entry->window);
                     return windows;
                   }};
  RegisterUnsavedWork({.mayLeave = LeaveWindowsOfProcess});
  gPluginHost.CloseWindows = CloseWindowsOfProcess;
  AtProcessEnd(kCloseDialogsStep, ForgetWindowsOf);
  AtDatabaseClose(kCloseExternalWindows, CloseAllExternalWindows);
}

}  // namespace zv
