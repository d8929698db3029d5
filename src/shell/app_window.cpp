/*
 * Makes the program's windows and keeps their sizes and places. From type and kind a model is
 * chosen, which says whether the platform makes the window by class or by definition number; the
 * new window is then registered, fitted, moved, and only then shown. Resizing and zooming share
 * one measure of the room on a screen, from which the tool bar is taken off. The icon for a title
 * bar is set beforehand and holds for one creation. The last functions answer questions about the
 * order of windows by walking the platform's list from the front.
 */
#include "shell/app_window.h"

#include <algorithm>
#include <array>

#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/icon_family.h"
#include "platform/files/process.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_controls.h"
#include "shell/dialogs.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// How the platform makes a window: by its class, or by a definition number and then put among the
// windows of the class.
struct WindowModel {
  // Also names the group that a window made by definition is put into.
  uint32_t windowClass;
  uint32_t attributes = 0;
  bool byDefinition = false;
  bool hasCloseBox = true;  // when one is asked for
};

// Both ranges begin at a multiple of 16, so the lowest four bits of a type are its variant, and
// PaletteModel can test them directly.
constexpr int16_t kFirstPalette = 1984, kLastPalette = 1999;
constexpr int16_t kFirstOldPalette = 720, kLastOldPalette = 735;

bool IsNewPalette(int16_t type) { return type >= kFirstPalette && type <= kLastPalette; }
bool IsOldPalette(int16_t type) { return type >= kFirstOldPalette && type <= kLastOldPalette; }

// No attributes here: the definition number itself determines the look.
WindowModel ByDefinition(uint32_t windowClass) { return {windowClass, 0, true}; }

// The four listed types have an equivalent in attributes. All others are left to their definition.
WindowModel DocumentModel(int16_t type) {
  switch (type) {
    case 0: return {kDocumentWindow, kWindowResizable | kWindowCollapseBox};
    case 4: return {kDocumentWindow, kWindowCollapseBox};
    case 8: return {kDocumentWindow, kWindowResizable | kWindowCollapseBox | kWindowFullZoom};
    case 12: return {kDocumentWindow, kWindowCollapseBox | kWindowFullZoom};
    default: return ByDefinition(kDocumentWindow);
  }
}

// The bits mean different things in the two ranges. 1990 is 1984 + 6, which gives a resizable
// palette with a zoom box; 726 is 720 + 6, which gives only a resizable one.
WindowModel PaletteModel(int16_t type) {
  uint32_t attributes = 0;
  if (IsNewPalette(type)) {
    if (type & 2) attributes |= kWindowResizable;
    if (type & 4) attributes |= kWindowFullZoom;
    if (type & 8) attributes |= kWindowSideTitlebar;
  } else if (IsOldPalette(type)) {
    if (type & 4) attributes |= kWindowResizable;
    if (type & 8) attributes |= kWindowFullZoom;
  } else {
    return ByDefinition(kFloatingWindow);
  }
  return {kFloatingWindow, attributes};
}

// Where the last member of a model is false, a wish for a close box is ignored. Type 0 is the
// exception: with a close box it is made by its definition instead.
WindowModel ModalModel(int16_t type, bool closeBox) {
  switch (type) {
    case 0:
      return closeBox ? ByDefinition(kMovableModalWindow)
                      : WindowModel{kMovableModalWindow, kWindowResizable};
    case 1: return {kModalWindow, 0, false, false};
    case 5: return {kMovableModalWindow, 0, false, false};
    case 7: return {kAlertWindow, 0, false, false};
    case 9: return {kMovableAlertWindow, 0, false, false};
    default: return ByDefinition(kAlertWindow);
  }
}

// Types 0 and 8 become sheets that can be resized, all others alert sheets. Neither gets a close
// box.
WindowModel SheetModel(int16_t type) {
  const bool isPlain = type == 0 || type == 8;
  return isPlain ? WindowModel{kSheetWindow, kWindowResizable, false, false}
                 : WindowModel{kSheetAlertWindow, 0, false, false};
}

// Further kinds that ModelOf tells apart, beside the named ones of the window table. They share
// one range of numbers, so a new one must not coincide with any of those.
enum { kPlainDocument = 0, kHelpByDefinition = 5, kOwnGroup = 6, kHelp = 7 };

WindowModel ModelOf(int32_t kind, const AppWindowOptions& options) {
  switch (kind) {
    case kPlainDocument: return {kDocumentWindow};
    case kDocumentKind: return DocumentModel(options.type);
    case kToolBarKind: return {kToolbarWindow};
    case kFloatingKind: return PaletteModel(options.type);
    case kModalKind:
      // A parent turns a modal window into a sheet; for other kinds it doesn't change the model.
      return options.sheetParent ? SheetModel(options.type)
                                 : ModalModel(options.type, options.closeBox);
    case kHelpByDefinition: return ByDefinition(kHelpWindow);
    case kOwnGroup: return ByDefinition(kAlertWindow);
    case kHelp: return {kHelpWindow};
    case kHelpKind: return {kHelpWindow, 0, false, false};
    default: return ByDefinition(kUtilityWindow);
  }
}

// In front of all alerts.
WindowGroupRef OwnGroup() {
  // Made at the first call and kept as long as the program runs. It gets the parent of the alerts'
  // group, since only groups with the same parent can be ordered among each other, and then the
  // alerts are sent behind it.
  static const WindowGroupRef made = [] {
    const WindowGroupRef alerts = GetWindowGroupOfClass(kAlertWindow);
    uint32_t attributes = 0;
    GetWindowGroupAttributes(GetWindowGroupOfClass(kMovableModalWindow), &attributes);
    WindowGroupRef group = nullptr;
    CreateWindowGroup(attributes, &group);
    SetWindowGroupParent(group, GetWindowGroupParent(alerts));
    SendWindowGroupBehind(alerts, group);
    return group;
  }();
  return made;
}

// Both ranges of palettes lead to the same 16 definitions: 1990 and 726 both give 1056 + 6 = 1062.
// Other types are definition numbers already.
int16_t DefinitionOf(int16_t type) {
  constexpr int16_t kPaletteDefinitions = 1056;
  if (IsNewPalette(type)) return static_cast<int16_t>(type - kFirstPalette + kPaletteDefinitions);
  if (IsOldPalette(type))
    return static_cast<int16_t>(type - kFirstOldPalette + kPaletteDefinitions);
  return type;
}

WindowRef MakeByDefinition(const WindowModel& model, int32_t kind,
                           const AppWindowOptions& options) {
  // Created invisible, so that it can still be grouped, sized and moved before ShowNewWindow.
  const WindowRef window =
      NewCWindow(nullptr, &options.content, PStr<255>(options.title), false,
                 DefinitionOf(options.type), options.behind, options.closeBox, options.refCon);
  if (!window) return nullptr;
  // The platform doesn't know the intended class of such a window, so its layer has to be set by
  // hand.
  SetWindowGroup(window, kind == kOwnGroup ? OwnGroup() : GetWindowGroupOfClass(model.windowClass));
  constexpr uint32_t kNeverActive = 0;
  // Floating windows of these two types never become active, so a click doesn't take the
  // activation from another window.
  if (kind == kFloatingKind && (options.type == 2 || options.type == 3))
    SetWindowActivationScope(window, kNeverActive);
  return window;
}

// --- Icons in title bars ---

constexpr int16_t kFirstProxyIcon = 200, kLastProxyIcon = 215;
// Holds for the next CreateAppWindow only, which sets it back to 0. A number outside the range
// means no icon.
int16_t gNextProxyIcon = 0;

// Null if the program's own file can't be found or the icon can't be registered; the window then
// goes without one.
SysIconRef RegisterProxyIcon(int16_t id) {
  ProcessSerialNumber self;
  ProcessInfo program;
  SysIconRef icon = nullptr;
  if (GetCurrentProcess(&self) == 0 && GetProcessInformation(self, &program) == 0)
    RegisterIconRefFromResource("Zv>6"_4, static_cast<OSType>(id), program.file, id, &icon);
  return icon;
}

// Each icon is registered when first wanted and then shared by all later windows. A failed attempt
// leaves null in its place and is repeated the next time.
SysIconRef NextProxyIcon() {
  static std::array<SysIconRef, kLastProxyIcon - kFirstProxyIcon + 1> icons{};
  const int16_t id = gNextProxyIcon;
  if (id < kFirstProxyIcon || id > kLastProxyIcon) return nullptr;
  SysIconRef& icon = icons[id - kFirstProxyIcon];
  if (!icon) icon = RegisterProxyIcon(id);
  return icon;
}

WindowRef MakeByClass(const WindowModel& model, const AppWindowOptions& options) {
  const uint32_t closeBox =
      options.closeBox && model.hasCloseBox ? uint32_t{kWindowCloseBox} : uint32_t{0};
  WindowRef window = nullptr;
  // Live resizing is added for every class, the close box only where both the caller and the model
  // want it.
  CreateNewWindow(model.windowClass, model.attributes | closeBox | kWindowLiveResize,
                  &options.content, &window);
  if (!window) return nullptr;
  SetWindowTitleText(window, options.title);
  SetWRefCon(window, options.refCon);
  // Moved back only when a place was asked for; otherwise it stays where the platform has put it.
  if (options.behind != kInFrontOfAll) SendBehind(window, options.behind);
  if (options.sheetParent) {
    constexpr int16_t kSheetBrush = 53;
    SetThemeWindowBackground(window, kSheetBrush, false);
    SetWindowAlpha(window, 0.95f);
  }
  if (const SysIconRef icon = NextProxyIcon()) SetWindowProxyIcon(window, icon);
  return window;
}

// --- Places ---

void KeepBelowToolBar(WindowRef window) {
  constexpr int16_t kStep = 30;
  const WindowRef toolBar = gProcessHost.ToolBarWindow();
  if (!toolBar || !IsWindowVisible(toolBar)) return;
  Rect bar, own;
  GetWindowBounds(toolBar, kWindowStructureRgn, &bar);
  GetWindowBounds(window, kWindowStructureRgn, &own);
  // Compared by the structure, so that the title bar counts too. A window with its top at 50 under
  // a bar that ends at 60 moves to 80; one that begins at 60 stays.
  if (own.top < bar.bottom)
    MoveWindowStructure(window, own.left, static_cast<int16_t>(own.top + kStep));
}

// The standard state is the one a click in the zoom box leads to. Its top goes down by the height
// of the tool bar while the bottom stays, so the zoomed window gets shorter instead of covering
// the bar. Windows without a full zoom box have no need of it.
void LowerStandardState(WindowRef window) {
  uint32_t attributes = 0;
  GetWindowAttributes(window, &attributes);
  const int16_t height = gWindowHost.ToolBarHeight();
  if (!(attributes & kWindowFullZoom) || height == 0) return;
  Rect standard;
  GetWindowStandardState(window, &standard);
  standard.top = static_cast<int16_t>(standard.top + height);
  SetWindowStandardState(window, &standard);
}

void ShowNewWindow(WindowRef window, const AppWindowOptions& options) {
  if (!options.show || IsProcessHidden(GetCurrentProcessNumber())) return;
  ShowProcessWindow(window);
  // A window with a place behind another one is shown but not selected, as that would bring it to
  // the front.
  if (options.behind == kInFrontOfAll) SelectWindowEntry(window);
}

// A maximum can only reduce the room: with 1200 across, a maximum of 800 gives 800, while 2000 or
// 0 gives 1200.
void ZoomAppWindowIdeal(WindowRef window, int16_t zoomPart, int16_t maxWidth, int16_t maxHeight) {
  const Point room = GetRoomOfWindow(window);
  Point size{.v = maxHeight > 0 ? std::min(room.v, maxHeight) : room.v,
             .h = maxWidth > 0 ? std::min(room.h, maxWidth) : room.h};
  ZoomWindowIdeal(window, zoomPart, &size);
}

// Only makes a window smaller; one that already fits keeps its size.
void FitToScreen(WindowRef window) {
  const Rect content = GetWindowGlobalBounds(window);
  const Point room = GetRoomOfWindow(window);
  SizeWindow(window, static_cast<int16_t>(std::min<int>(content.right - content.left, room.h)),
             static_cast<int16_t>(std::min<int>(content.bottom - content.top, room.v)), false);
}

// Sizes as the platform takes them: the least ones at the top left, the greatest at the bottom
// right.
bool GrowCurrentWindow(const EventRecord& event, const Rect& limits) {
  // The window is the one of the running process, whatever window the event belongs to.
  const TaskUser* user = CurrentTaskUser();
  const WindowRef window = user ? user->currentWindow : nullptr;
  if (!window) return false;
  // Tracks the mouse until the button is released; 0 means that the size hasn't changed.
  const int32_t size = GrowWindow(window, event.where, &limits);
  if (size == 0) return false;
  // The width is in the low half and the height in the high half: 0x012C0190 is 400 wide and 300
  // high.
  SizeWindow(window, static_cast<int16_t>(size), static_cast<int16_t>(size >> 16), true);
  InvalWindowBounds(window);
  return true;
}

bool IsStacked(const TaskUser& user, WindowRef window) {
  return std::ranges::find(user.windows, window, &StackedWindow::window) != user.windows.end();
}

}  // namespace

WindowRef CreateAppWindow(const AppWindowOptions& options) {
  const int32_t kind = WindowKindForType(options.type, options.kind);
  const WindowModel model = ModelOf(kind, options);
  const WindowRef window =
      model.byDefinition ? MakeByDefinition(model, kind, options) : MakeByClass(model, options);
  // Reset in every case, also when the window couldn't be made or was made by definition, which
  // uses no icon. Otherwise a later window would get it.
  gNextProxyIcon = 0;
  if (!window) return nullptr;
  RegisterWindow(window, 0, GetWindowEntryKind(options.sheetParent), options.sheetParent);
  // The size comes before the place: the window is moved onto the screen by the size it will keep.
  if (options.fitToScreen) FitToScreen(window);
  if (options.keepOnScreen) {
    ConstrainWindowToScreen(window, kWindowStructureRgn,
                            kConstrainMoveAnyway | kConstrainAllowPartial, nullptr, nullptr);
    KeepBelowToolBar(window);
  }
  // Shown after it has its final place, so that the user doesn't see it jump.
  ShowNewWindow(window, options);
  LowerStandardState(window);
  return window;
}

void SetNextWindowProxyIcon(int16_t icon) { gNextProxyIcon = icon; }
int16_t GetNextWindowProxyIcon() { return gNextProxyIcon; }

void SetWindowTitleText(WindowRef window, PView title) { SetWTitle(window, PStr<255>(title)); }

void InvalWindowBounds(WindowRef window) {
  if (!window) return;
  Rect bounds;
  GetWindowPortBounds(window, &bounds);
  // The whole content, not just the new strip, since a form may move its parts with the size.
  InvalProcessWindowRect(window, bounds);
}

// Measured on the screen that holds the largest part of the window, less the frame on all four
// sides. With 44 to 900 available, a tool bar of 40 and a title bar of 22, the height is 900 - 84
// - 22 = 794.
Point GetRoomOfWindow(WindowRef window) {
  Rect available, frame;
  GDHandle screen = nullptr;
  GetWindowGreatestAreaDevice(window, kWindowStructureRgn, &screen, nullptr);
  GetAvailableWindowPositioningBounds(screen, &available);
  // The tool bar takes room on the main screen only. If no screen was found, the main one is
  // assumed.
  if (!screen || screen == GetMainDevice())
    available.top = static_cast<int16_t>(available.top + gWindowHost.ToolBarHeight());
  GetWindowStructureWidths(window, &frame);
  return {static_cast<int16_t>(available.bottom - available.top - frame.top - frame.bottom),
          static_cast<int16_t>(available.right - available.left - frame.left - frame.right)};
}

void ResizeAppWindow(WindowRef window, int16_t zoomPart, int16_t maxWidth, int16_t maxHeight) {
  ZoomAppWindowIdeal(window, zoomPart, maxWidth, maxHeight);
  InvalWindowBounds(window);
}

bool ResizeWindowWithGrow(const EventRecord& event, const Rect& minimum) {
  constexpr int16_t kLargest = 32000;
  // The right and bottom of the rectangle are taken as the least width and height, so it is
  // expected to begin at 0, 0.
  return GrowCurrentWindow(event, {minimum.bottom, minimum.right, kLargest, kLargest});
}

bool ResizeWindowWithGrowLimits(const EventRecord& event, Point minimum, Point maximum) {
  // Equal limits in both directions mean a fixed size, so the mouse isn't followed at all.
  return (minimum.h != maximum.h || minimum.v != maximum.v) &&
         GrowCurrentWindow(event, {minimum.v, minimum.h, maximum.v, maximum.h});
}

// Both strips are taken off even if a control is null. For content of 400 by 300 and bars of 15
// the list is 385 by 285; the vertical bar ends at 285 and the horizontal one at 385, which leaves
// the corner free for the grow box.
Rect FitListControlToWindow(const Rect& content, ControlRef vertical, ControlRef horizontal) {
  Rect list = content;
  list.right = static_cast<int16_t>(list.right - GetScrollBarWidth());
  list.bottom = static_cast<int16_t>(list.bottom - GetScrollBarWidth());
  const Rect right{list.top, list.right, list.bottom, content.right};
  const Rect below{list.bottom, list.left, content.bottom, list.right};
  if (vertical) SetControlBounds(vertical, &right);
  if (horizontal) SetControlBounds(horizontal, &below);
  return list;
}

bool IsFrontStackedDialogWindow(WindowRef window) {
  const TaskUser* user = CurrentTaskUser();
  if (!user || !window) return false;
  WindowRef front = GetWindowList();
  while (front && !IsStacked(*user, front)) front = GetNextWindow(front);
  return front == window;
}

bool IsFormWindowBehindProcessDialog(WindowRef formWindow) {
  const TaskUser* user = CurrentTaskUser();
  if (!user || InProgramDialog()) return false;
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window)) {
    // Tested before the others, so that a form window that is itself the current or a stacked one
    // isn't taken to be behind itself. If the walk finds neither it nor any of the others, the
    // answer is true.
    if (window == formWindow) return false;
    if (window == user->currentWindow || IsStacked(*user, window)) break;
  }
  return true;
}

}  // namespace zv
