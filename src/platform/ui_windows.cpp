/*
 * Keeps the windows in one front-to-back list and carries out the calls that create, show, stack,
 * move, zoom, update and dispose of them. Restack sorts that list by the rank of each window's
 * group and passes the order to the host layers; FollowActivation then picks the frontmost
 * eligible window and tells the old and the new active one. Moves and size changes meet in
 * UiChangeBounds, which lets an event handler adjust the bounds first and reports the result
 * afterwards. Update regions are kept in global coordinates while ports draw in local ones, so
 * OriginOf is applied wherever the two meet.
 */
#include "platform/ui_windows.h"

#include <cairo.h>

#include <algorithm>

#include "platform/clock.h"
#include "platform/core_foundation.h"
#include "platform/draw_bits.h"
#include "platform/draw_port.h"
#include "platform/draw_region.h"
#include "platform/draw_screen.h"
#include "platform/icon_family.h"
#include "platform/memory.h"
#include "platform/ui_appearance.h"
#include "platform/ui_labels.h"
#include "platform/ui_menus.h"
#include "platform/ui_window_frame.h"

namespace zv {

// Null until a control implementation is set, so calls through it are guarded and windows work
// without controls.
const WindowControls* gWindowControls = nullptr;
bool (*gTypeIntoWindow)(WindowRef window, EventRef text) = nullptr;

namespace {

// A window whose update was offered but not begun is passed over for this long, so that
// UiNextUpdate can reach the windows behind it.
constexpr uint32_t kUpdateOfferedAgain = 30;  // ticks
// CanBeActive accepts kScopeAll alone; any other scope value keeps a window from becoming the
// active one.
constexpr uint32_t kScopeNone = 0, kScopeAll = 2;
constexpr int kReachableTitle = 40;  // points of a title bar that stay on the screen

// Lower ranks lie in front. Groups made by the program start between palettes and alerts.
struct ClassRank {
  // Classes with equal ranks mix freely: the sort in Restack is stable, so among them the order of
  // the list decides.
  uint32_t windowClass;
  int rank;
};
// The gaps of 100 leave room for SendWindowGroupBehind, which places a group one rank behind
// another, such as 301 behind utility windows.
constexpr int kCustomRank = 400;
constexpr ClassRank kClassRanks[] = {
    {kOverlayWindow, 100},      {kHelpWindow, 200},         {kUtilityWindow, 300},
    {kAlertWindow, 500},        {kMovableAlertWindow, 500}, {kModalWindow, 600},
    {kMovableModalWindow, 600}, {kSheetWindow, 600},        {kSheetAlertWindow, 600},
    {kFloatingWindow, 700},     {kToolbarWindow, 800},      {kDocumentWindow, 900},
    {kPlainWindow, 900},        {kDrawerWindow, 900},
};

// The concrete type of the groups made here, by CreateWindowGroup and GetWindowGroupOfClass.
// RankOf, ReleaseWindowGroup and SendWindowGroupBehind downcast to it without a check, so a group
// of another type must not reach them.
struct RankedGroup : WindowGroupObject {
  int rank = kCustomRank;
  uint32_t windowClass = 0;
};

struct WindowList {
  // Both the stacking order and the order in which clicks, updates and activation are tried. Code
  // that changes it must call Restack, or the layers on the screen no longer agree with it.
  std::vector<WindowObject*> windows;  // front to back
  // One group for each class asked for so far, made on demand by GetWindowGroupOfClass and kept
  // from then on.
  std::vector<RankedGroup*> classGroups;
  // Written by FollowActivation alone, so that each change is also announced. Null while the
  // program is inactive or no window qualifies.
  WindowObject* active = nullptr;
  WindowObject* focus = nullptr;  // set by the program; null: the active window
  bool applicationActive = true;
};
WindowList gList;

// A sheet takes the rank of its parent's group instead of its own. Otherwise a sheet on a document
// would sort at 600, and windows of ranks between 600 and 900 could not lie in front of it.
int RankOf(const WindowObject* window) {
  const WindowObject* ranked = window->sheetParent ? window->sheetParent : window;
  return static_cast<const RankedGroup*>(ranked->group)->rank;
}

int RankOfClass(uint32_t windowClass) {
  for (const ClassRank& entry : kClassRanks)
    if (entry.windowClass == windowClass) return entry.rank;
  // Classes missing from the table are stacked with the documents.
  return 900;
}

// These windows are highlighted whenever the program is active, independently of which window is
// the active one.
bool CountsAsActiveWithProgram(const WindowObject& window) {
  return window.windowClass == kFloatingWindow || window.windowClass == kToolbarWindow;
}

// A collapsed window shows no content to work in, so it gives up activation just as a hidden one
// does.
bool CanBeActive(const WindowObject& window) {
  return window.visible && !window.collapsed && window.activationScope == kScopeAll;
}

// The starting scope only; SetWindowActivationScope can change it for a single window later.
uint32_t ScopeOfClass(uint32_t windowClass) {
  switch (windowClass) {
    case kFloatingWindow:
    case kToolbarWindow:
    case kHelpWindow:
    case kOverlayWindow:
    case kUtilityWindow: return kScopeNone;
    default: return kScopeAll;
  }
}

// Restores the stacking rules after any change to the list, a group or a rank. Callers put a
// window where they want it and let the sort push it back into its rank. With a palette and
// documents A and B, moving B to the front gives B, palette, A, and sorting gives palette, B, A.
void Restack() {
  auto& windows = gList.windows;
  // The sort has to be stable, because the order inside a rank holds the user's own arrangement.
  std::stable_sort(
      windows.begin(), windows.end(),
      [](const WindowObject* a, const WindowObject* b) { return RankOf(a) < RankOf(b); });
  for (size_t i = 0; i < windows.size(); ++i) {  // sheets directly above their parents
    WindowObject* sheet = windows[i];
    if (!sheet->sheetParent) continue;
    const auto parent = std::find(windows.begin(), windows.end(), sheet->sheetParent);
    const auto at = windows.begin() + static_cast<std::ptrdiff_t>(i);
    // A sheet behind its parent is lifted to the parent's place, which moves the parent one back:
    // A, P, S becomes A, S, P. A sheet further in front is moved back until it touches the parent.
    if (parent < at)
      std::rotate(parent, at, at + 1);
    else
      std::rotate(at, at + 1, parent);
  }
  // Higher numbers lie in front. Three windows get kWindowBand + 3, + 2 and + 1 from front to
  // back.
  int32_t order = kWindowBand + static_cast<int32_t>(windows.size());
  for (WindowObject* window : windows) window->layer.SetOrder(order--);
}

// Does nothing when the state is unchanged, which spares redrawing the frame each time
// FollowActivation runs over the palettes.
void SetHilited(WindowObject& window, bool hilited) {
  if (window.hilited == hilited) return;
  window.hilited = hilited;
  DrawWindowFrame(window);
}

// Changes the frame first, then queues the activation event, then informs the controls, if there
// are any.
void SetActiveState(WindowObject& window, bool active) {
  SetHilited(window, active);
  QueueActivation(&window, active);
  if (gWindowControls) gWindowControls->activate(&window, active);
}

// After everything that may change which window is the active one: tells the old and the new one.
void FollowActivation() {
  // Stays null while the program is inactive, so that leaving the program deactivates the window
  // that was active.
  WindowObject* active = nullptr;
  if (gList.applicationActive)
    for (WindowObject* window : gList.windows)
      if (CanBeActive(*window)) {
        active = window;
        break;
      }
  // Done before the early return below, since palettes follow the state of the program even when
  // the active window stays the same.
  for (WindowObject* window : gList.windows)
    if (CountsAsActiveWithProgram(*window)) SetHilited(*window, gList.applicationActive);
  if (active == gList.active) return;
  // The new value is stored before anyone is told, so code called from SetActiveState that asks
  // for the active window already gets the new one.
  WindowObject* before = std::exchange(gList.active, active);
  // A focus chosen by the program lasts only until the active window changes; after that
  // GetUserFocusWindow falls back to the active one.
  gList.focus = nullptr;
  if (before) SetActiveState(*before, false);
  if (active) SetActiveState(*active, true);
}

// Must run after each change of the content's position or the collapsed state. The layer shows the
// frame at the title bar and the port at the content, and the port is told its global position so
// that the two stay in step.
void PlaceLayer(WindowObject& window) {
  std::vector<HostLayer::Piece> pieces;
  const Rect bar = TitleBarOf(window);
  if (window.frame) pieces.push_back({window.frame, {bar.top, bar.left}});
  if (!window.collapsed) pieces.push_back({window.port, {window.content.top, window.content.left}});
  window.layer.SetPieces(std::move(pieces));
  DrawSetPortGlobal(window.port, {window.content.top, window.content.left});
}

// A hidden or collapsed window gets an empty visible region, so drawing into its port is clipped
// away while the port itself remains usable.
void FollowVisibility(WindowObject& window) {
  const bool drawable = window.visible && !window.collapsed;
  const OwnedRegion nothing = MakeRegion();
  DrawSetPortVisible(window.port, drawable ? nullptr : nothing.get());
}

// From the port's coordinates to global ones.
Point OriginOf(const WindowObject& window) {
  // The port's bounds may start anywhere, and their top left corner lies at the top left of the
  // content. With content.left 100 and bounds starting at 10 the result is 90, so local 10 becomes
  // global 100. Subtract the result to go the other way.
  const Rect& map = (*window.port->map)->bounds;
  return {static_cast<int16_t>(window.content.top - map.top),
          static_cast<int16_t>(window.content.left - map.left)};
}

// Takes a global region and keeps only the part inside the content, so the update region never
// reaches over the frame or other windows.
void AddToUpdate(WindowObject& window, RgnHandle global) {
  const OwnedRegion content = MakeRegion(window.content);
  SectRgn(content.get(), global, content.get());
  if (EmptyRgn(content.get())) return;
  UnionRgn(window.update.get(), content.get(), window.update.get());
  // New damage makes the window eligible at once in UiNextUpdate, even if an earlier offer is
  // still waiting.
  window.updateOffered = 0;
}

void PaintBackground(WindowObject& window, const Rect& global) {
  const Rect& map = (*window.port->map)->bounds;
  Rect local = global;
  // The reverse of OriginOf: from global coordinates to those of the port.
  OffsetRect(&local, map.left - window.content.left, map.top - window.content.top);
  DrawWithCairo(window.port, local, [&window](cairo_t* cr) {
    SetCairoColor(cr, PixelOf(window.background));
    cairo_paint(cr);
  });
}

void InvalidateAll(WindowObject& window) {
  const OwnedRegion all = MakeRegion(window.content);
  AddToUpdate(window, all.get());
}

// Invalidates only what a size change added, since the port's old contents stay at its top left.
// Growing from 100 by 100 to 150 by 100 leaves a strip 50 wide on the right. A window that only
// shrank yields an empty region, which AddToUpdate ignores.
void InvalidateGrowth(WindowObject& window, const Rect& before) {
  const OwnedRegion grown = MakeRegion(window.content), old = MakeRegion(before);
  // Moves the old area to the new origin first; without this a window that moved and grew at once
  // would have the wrong part redrawn.
  OffsetRgn(old.get(), window.content.left - before.left, window.content.top - before.top);
  DiffRgn(grown.get(), old.get(), grown.get());
  AddToUpdate(window, grown.get());
}

// The caller owns the event and must release it. A handler may replace the current bounds in it,
// which UiChangeBounds reads back while the change is still pending.
EventRef MakeBoundsEvent(WindowObject& window, uint32_t kind, uint32_t attributes,
                         const Rect& current, const Rect& previous) {
  EventRef event;
  CreateEvent(kWindowEvents, kind, &event);
  SetEventValue(event, kParamDirect, "wind"_4, &window);
  SetEventValue(event, kParamAttributes, "magn"_4, attributes);
  SetEventValue(event, kParamCurrentBounds, "qdrt"_4, current);
  SetEventValue(event, kParamPreviousBounds, "qdrt"_4, previous);
  return event;
}

// An empty standardState means that none has been set. The window then fills the positioning area,
// less the height of its title bar, because the result describes the content and not the whole
// structure.
Rect StandardStateOf(const WindowObject& window) {
  if (!EmptyRect(&window.standardState)) return window.standardState;
  Rect free;
  GetAvailableWindowPositioningBounds(nullptr, &free);
  free.top = static_cast<int16_t>(free.top + TitleHeightOf(window));
  return free;
}

Rect ResizedTo(const Rect& r, int width, int height) {
  return {r.top, r.left, static_cast<int16_t>(r.top + height),
          static_cast<int16_t>(r.left + width)};
}

struct DefinitionParts {
  uint32_t windowClass;
  uint32_t attributes;
};

// Translates an old window definition number into a class and attributes. The close box is not
// part of it; NewCWindow adds that from its own argument.
DefinitionParts PartsOfDefinition(int16_t definition) {
  constexpr uint32_t kGrow = kWindowResizable;
  switch (definition) {
    case 0: return {kDocumentWindow, kGrow};
    case 4:
    case 16: return {kDocumentWindow, 0};
    case 8: return {kDocumentWindow, kGrow | kWindowFullZoom};
    case 12: return {kDocumentWindow, kWindowFullZoom};
    case 1:
    case 3: return {kModalWindow, 0};
    case 2: return {kPlainWindow, 0};
    case 5: return {kMovableModalWindow, 0};
    default: break;
  }
  // The range starts at a multiple of 16, so the low four bits act as flags. 1062 is 1056 + 6 and
  // has the bits 2 and 4: a floating window that can be resized and zoomed. 1064 has only the bit
  // 8, for a title bar at the side.
  if (definition >= 1056 && definition <= 1071) {
    uint32_t attributes = 0;
    if (definition & 2) attributes |= kGrow;
    if (definition & 4) attributes |= kWindowFullZoom;
    if (definition & 8) attributes |= kWindowSideTitlebar;
    return {kFloatingWindow, attributes};
  }
  return {kDocumentWindow, 0};
}

}  // namespace

// The port may come out null when it cannot be made. CreateNewWindow checks this before the window
// enters the list, so listed windows have a port.
WindowObject::WindowObject(uint32_t theClass, uint32_t theAttributes, const Rect& global)
    : windowClass(theClass),
      attributes(theAttributes),
      group(GetWindowGroupOfClass(theClass)),
      content(global),
      port(DrawMakeWindowPort(global.right - global.left, global.bottom - global.top)),
      layer(kWindowBand),
      activationScope(ScopeOfClass(theClass)),
      target(GetApplicationEventTarget()) {
  layer.SetShadow(theClass != kToolbarWindow && theClass != kOverlayWindow);
}

WindowObject::~WindowObject() {
  // The layer's pieces refer to the frame and the port, so they are dropped before either is
  // disposed of.
  layer.SetPieces({});
  if (frame) DisposePort(frame);
  if (port) DisposePort(port);
}

const std::vector<WindowObject*>& UiWindows() { return gList.windows; }

// Compares addresses without reading through the pointer, so null and windows already disposed of
// simply give false. UiChangeBounds and DisposeWindow ask again after sending an event, because a
// handler may have disposed of the window.
bool UiIsWindow(const void* window) {
  return std::find(gList.windows.begin(), gList.windows.end(), window) != gList.windows.end();
}

// The title bar extended down to the bottom of the content; a collapsed window consists of its
// title bar alone.
Rect UiStructureOf(const WindowObject& window) {
  Rect structure = TitleBarOf(window);
  if (!window.collapsed) structure.bottom = window.content.bottom;
  return structure;
}

// Returns the frontmost window with something to redraw. One offered at tick 1000 is passed over
// until tick 1030, unless AddToUpdate resets the time to zero first. Nothing is marked as offered
// here.
WindowObject* UiNextUpdate() {
  for (WindowObject* window : gList.windows) {
    if (!window->visible || window->collapsed || EmptyRgn(window->update.get())) continue;
    if (!window->updateOffered || TickCount() - window->updateOffered >= kUpdateOfferedAgain)
      return window;
  }
  return nullptr;
}

void UiSetApplicationActive(bool active) {
  gList.applicationActive = active;
  FollowActivation();
}
bool UiApplicationIsActive() { return gList.applicationActive; }

void UiScreenChanged(const Rect& from, const Rect& to) {
  // Walks a copy, because UiChangeBounds sends events whose handlers may create, reorder or
  // dispose of windows. Each entry is looked up in the real list before it is used.
  for (WindowObject* window : std::vector(gList.windows)) {
    if (!UiIsWindow(window)) continue;
    Rect content = window->content;
    // A toolbar at least as wide as the old screen is taken to span it and is fitted to the new
    // width instead of being moved.
    if (window->windowClass == kToolbarWindow && content.right - content.left >= from.right) {
      content.right = static_cast<int16_t>(content.left + to.right);
    } else {
      const int right = to.right - kReachableTitle, bottom = to.bottom - kReachableTitle;
      // Moves only left and up, and only as far as needed. On a screen 1024 wide the limit is 984,
      // so a window at 1200 moves by -216 and one at 500 stays.
      OffsetRect(&content, std::min(0, right - content.left), std::min(0, bottom - content.top));
    }
    UiChangeBounds(*window, content, 0, true);
  }
  InvalMenuBar();
}

// Changes the content area in two steps: an event announces the wanted bounds and may alter them,
// then the port, frame, layer, update region and sheets follow. A second event reports the final
// state. Pass update as false to leave newly uncovered areas out of the update region. The cause
// is passed on to handlers among the attributes.
void UiChangeBounds(WindowObject& window, Rect content, uint32_t cause, bool update) {
  // A copy, since window.content is overwritten below while the old bounds are still needed.
  const Rect before = window.content;
  const auto attributesOf = [&](const Rect& r) {
    const bool sized = r.right - r.left != before.right - before.left ||
                       r.bottom - r.top != before.bottom - before.top;
    const bool moved = r.left != before.left || r.top != before.top;
    return cause | (sized ? uint32_t{kBoundsSizeChanged} : 0) |
           (moved ? uint32_t{kBoundsOriginChanged} : 0);
  };
  if (content == before) return;
  // Inverted bounds become empty ones, so the width and height announced to the handler are not
  // negative.
  content.right = std::max(content.right, content.left);
  content.bottom = std::max(content.bottom, content.top);

  EventRef event =
      MakeBoundsEvent(window, kWindowBoundsChanging, attributesOf(content), content, before);
  SendEventToEventTarget(event, &window.target);
  GetEventValue(event, kParamCurrentBounds, "qdrt"_4, content);
  ReleaseEvent(event);
  // The handler may have disposed of the window or put the old bounds back; either way nothing is
  // left to do.
  if (!UiIsWindow(&window) || content == before) return;

  // Worked out anew, because the handler may have turned a resize into a plain move or the
  // reverse.
  const uint32_t attributes = attributesOf(content);
  if (attributes & kBoundsSizeChanged) {
    // If the port cannot be resized, the window keeps its old bounds and no changed event is sent.
    if (!DrawResizeWindowPort(window.port, content.right - content.left,
                              content.bottom - content.top))
      return;
    // Set before the frame is drawn, as the frame is laid out from the content.
    window.content = content;
    DrawWindowFrame(window);
    FollowVisibility(window);
  }
  window.content = content;
  // The update region is global, so damage not yet redrawn has to travel with the window.
  OffsetRgn(window.update.get(), content.left - before.left, content.top - before.top);
  PlaceLayer(window);
  if (update && (attributes & kBoundsSizeChanged)) InvalidateGrowth(window, before);
  // Sheets are moved along through this same method, each with its own events, hence the copied
  // list and the lookup.
  for (WindowObject* sheet : std::vector(gList.windows))
    if (UiIsWindow(sheet) && sheet->sheetParent == &window) UiPlaceSheet(*sheet);

  event = MakeBoundsEvent(window, kWindowBoundsChanged, attributes, content, before);
  SendEventToEventTarget(event, &window.target);
  ReleaseEvent(event);
}

// Needs sheetParent to be set. Centers the sheet on the parent's content and aligns their tops:
// for a parent from 100 to 500 and a sheet 200 wide, the left edge is (600 - 200) / 2 = 200.
void UiPlaceSheet(WindowObject& sheet) {
  const Rect& parent = sheet.sheetParent->content;
  Rect content = sheet.content;
  const int width = content.right - content.left;
  OffsetRect(&content, (parent.left + parent.right - width) / 2 - content.left,
             parent.top - content.top);
  UiChangeBounds(sheet, content, 0, true);
}

OSStatus CreateNewWindow(uint32_t windowClass, uint32_t attributes, const Rect* content,
                         WindowRef* out) {
  *out = nullptr;
  auto* window = LowMake<WindowObject>(windowClass, attributes, *content);
  if (!window) return kMemoryFull;
  if (!window->port) {
    LowDelete(window);
    return kMemoryFull;
  }
  // Enters at the very front; Restack then sinks it to the front of its own rank.
  gList.windows.insert(gList.windows.begin(), window);
  DrawWindowFrame(*window);
  PlaceLayer(*window);
  Restack();
  *out = window;
  return 0;
}

// The storage argument is ignored, as windows are allocated here. Returns null when the window
// cannot be created.
WindowRef NewCWindow(void*, const Rect* content, ConstStr255Param title, Boolean visible,
                     int16_t definition, WindowRef behind, Boolean closeBox, intptr_t refCon) {
  const DefinitionParts parts = PartsOfDefinition(definition);
  const uint32_t attributes = parts.attributes | (closeBox ? uint32_t{kWindowCloseBox} : 0);
  WindowRef window;
  if (CreateNewWindow(parts.windowClass, attributes, content, &window)) return nullptr;
  window->refCon = refCon;
  if (title) SetWTitle(window, title);
  // Title and position are settled before the window is shown, so it appears finished and in its
  // place. A null behind is not found in the list, and the window goes to the back of its rank.
  if (behind != kInFrontOfAll) SendBehind(window, behind);
  if (visible) ShowWindow(window);
  return window;
}

WindowRef NewWindow(void* storage, const Rect* content, ConstStr255Param title, Boolean visible,
                    int16_t definition, WindowRef behind, Boolean closeBox, intptr_t refCon) {
  return NewCWindow(storage, content, title, visible, definition, behind, closeBox, refCon);
}

// Hides the window while it is still listed, so that its sheets vanish and another window takes
// over activation. Whatever refers to the window is cleared before the memory is released.
void DisposeWindow(WindowRef window) {
  if (!UiIsWindow(window)) return;
  HideWindow(window);
  SendObjectEvent(&window->target, kWindowEvents, kWindowClosed, "wind"_4, window);
  // The handler of the closed event may itself have disposed of the window.
  if (!UiIsWindow(window)) return;
  if (gWindowControls) gWindowControls->disposeAll(window);
  ForgetEventsOf(window);
  UiForgetDragHandlers(window);
  UiForgetHelp(window);
  UiForgetDialog(*window);
  // Sheets outlive their parent as ordinary hidden windows. A pointer left behind would be
  // followed by RankOf at the next Restack.
  for (WindowObject* other : gList.windows)
    if (other->sheetParent == window) other->sheetParent = nullptr;
  std::erase(gList.windows, window);
  if (gList.focus == window) gList.focus = nullptr;
  ReleaseIconRef(window->proxyIcon);
  LowDelete(window);
}

Boolean IsValidWindowPtr(WindowRef window) { return UiIsWindow(window); }

void ShowWindow(WindowRef window) {
  if (!UiIsWindow(window) || window->visible) return;
  window->visible = true;
  FollowVisibility(*window);
  // Background and update region are prepared before the layer is shown, so that old pixels do not
  // appear first.
  PaintBackground(*window, window->content);
  InvalidateAll(*window);
  window->layer.Show(true);
  Restack();
  SendObjectEvent(&window->target, kWindowEvents, kWindowShown, "wind"_4, window);
  // Uses the list only, so it does no harm if the handler of the shown event disposed of the
  // window.
  FollowActivation();
}

void HideWindow(WindowRef window) {
  if (!UiIsWindow(window) || !window->visible) return;
  // Sheets are hidden with their parent. The recursion also covers sheets attached to sheets.
  for (WindowObject* sheet : std::vector(gList.windows))
    if (sheet->sheetParent == window) HideWindow(sheet);
  window->visible = false;
  window->layer.Show(false);
  FollowVisibility(*window);
  // Pending damage can be dropped, because ShowWindow invalidates the whole content again.
  SetEmptyRgn(window->update.get());
  if (gList.focus == window) gList.focus = nullptr;
  FollowActivation();
}

Boolean IsWindowVisible(WindowRef window) { return UiIsWindow(window) && window->visible; }

// Brings the window in front of its peers but not out of its rank, and activates it if it is then
// the frontmost eligible one.
void SelectWindow(WindowRef window) {
  if (!UiIsWindow(window)) return;
  auto& windows = gList.windows;
  const auto at = std::find(windows.begin(), windows.end(), window);
  std::rotate(windows.begin(), at, at + 1);
  Restack();
  FollowActivation();
}

void SendBehind(WindowRef window, WindowRef behind) {
  if (!UiIsWindow(window) || window == behind) return;
  auto& windows = gList.windows;
  // Removed first, so that the place searched for below belongs to the shortened list and stays
  // valid for the insertion.
  std::erase(windows, window);
  const auto at = std::find(windows.begin(), windows.end(), behind);
  // An unknown or null window to go behind means the back. Restack still keeps the rank, so a
  // palette cannot be sent behind a document this way.
  windows.insert(at == windows.end() ? at : at + 1, window);
  Restack();
  FollowActivation();
}

// Toolbars and floating windows count as active along with the program, so several windows can
// give true at once.
Boolean IsWindowActive(WindowRef window) {
  if (!UiIsWindow(window)) return false;
  if (CountsAsActiveWithProgram(*window)) return window->visible && gList.applicationActive;
  return window == gList.active;
}

Boolean IsWindowHilited(WindowRef window) { return UiIsWindow(window) && window->hilited; }

void HiliteWindow(WindowRef window, Boolean hilite) {
  if (UiIsWindow(window)) SetHilited(*window, hilite);
}

OSStatus SetWindowActivationScope(WindowRef window, uint32_t scope) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  window->activationScope = scope;
  FollowActivation();
  return 0;
}

OSStatus GetWindowActivationScope(WindowRef window, uint32_t* scope) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  *scope = window->activationScope;
  return 0;
}

// Null is allowed and returns the focus to the active window.
OSStatus SetUserFocusWindow(WindowRef window) {
  if (window && !UiIsWindow(window)) return kInvalidWindowErr;
  gList.focus = window;
  return 0;
}

WindowRef GetUserFocusWindow() { return gList.focus ? gList.focus : gList.active; }

OSStatus ShowSheetWindow(WindowRef sheet, WindowRef parent) {
  if (!UiIsWindow(sheet) || !UiIsWindow(parent) || sheet == parent) return kInvalidWindowErr;
  // The parent comes first, since both the placement and the stacking depend on it.
  sheet->sheetParent = parent;
  UiPlaceSheet(*sheet);
  ShowWindow(sheet);
  return 0;
}

OSStatus HideSheetWindow(WindowRef sheet) {
  if (!UiIsWindow(sheet)) return kInvalidWindowErr;
  HideWindow(sheet);
  // Cleared only after hiding; Restack then sorts the former sheet by its own group.
  sheet->sheetParent = nullptr;
  Restack();
  return 0;
}

OSStatus GetSheetWindowParent(WindowRef sheet, WindowRef* parent) {
  *parent = UiIsWindow(sheet) ? sheet->sheetParent : nullptr;
  return *parent ? 0 : int32_t{kInvalidWindowErr};
}

// Palettes and collapsed windows count here too, so the result may differ from the active window.
WindowRef FrontWindow() {
  const auto front = std::find_if(gList.windows.begin(), gList.windows.end(),
                                  [](const WindowObject* window) { return window->visible; });
  return front == gList.windows.end() ? nullptr : *front;
}

WindowRef GetWindowList() { return gList.windows.empty() ? nullptr : gList.windows.front(); }

// The next window further back, visible or not; null for the last window and for one not in the
// list.
WindowRef GetNextWindow(WindowRef window) {
  const auto at = std::find(gList.windows.begin(), gList.windows.end(), window);
  return at == gList.windows.end() || at + 1 == gList.windows.end() ? nullptr : at[1];
}

// Here h and v give the top left of the content, not of the title bar; MoveWindowStructure takes
// the corner of the whole window instead.
void MoveWindow(WindowRef window, int16_t h, int16_t v, Boolean front) {
  if (!UiIsWindow(window)) return;
  Rect content = window->content;
  OffsetRect(&content, h - content.left, v - content.top);
  UiChangeBounds(*window, content, 0, true);
  if (front) SelectWindow(window);
}

OSStatus MoveWindowStructure(WindowRef window, int16_t h, int16_t v) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // With a title bar 20 points high, a v of 50 puts the content at 70.
  MoveWindow(window, h, static_cast<int16_t>(v + TitleHeightOf(*window)), false);
  return 0;
}

void SizeWindow(WindowRef window, int16_t width, int16_t height, Boolean update) {
  if (!UiIsWindow(window)) return;
  UiChangeBounds(*window, ResizedTo(window->content, width, height), 0, update);
}

OSStatus SetWindowBounds(WindowRef window, uint16_t region, const Rect* global) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  if (region != kWindowStructureRgn && region != kWindowContentRgn) return kUiParamErr;
  Rect content = *global;
  // Only the top differs between the two regions, because the frame adds nothing at the left,
  // right and bottom.
  if (region == kWindowStructureRgn)
    content.top = static_cast<int16_t>(content.top + TitleHeightOf(*window));
  UiChangeBounds(*window, content, 0, true);
  return 0;
}

OSStatus GetWindowBounds(WindowRef window, uint16_t region, Rect* global) {
  const OwnedRegion area = MakeRegion();
  const OSStatus result = GetWindowRegion(window, region, area.get());
  if (!result) GetRegionBounds(area.get(), global);
  // For a collapsed window the region is empty, but the stored content bounds are still returned.
  if (!result && region == kWindowContentRgn) *global = window->content;  // also when it is empty
  return result;
}

OSStatus GetWindowStructureWidths(WindowRef window, Rect* widths) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  *widths = {static_cast<int16_t>(TitleHeightOf(*window)), 0, 0, 0};
  return 0;
}

Rect* GetWindowPortBounds(WindowRef window, Rect* local) {
  return GetPortBounds(GetWindowPort(window), local);
}

OSStatus GetWindowRegion(WindowRef window, uint16_t code, RgnHandle global) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  Rect area{};
  switch (code) {
    case kWindowTitleBarRgn: area = TitleBarOf(*window); break;
    case kWindowCloseBoxRgn: area = FrameButtonOf(*window, kInGoAway); break;
    case kWindowStructureRgn: area = UiStructureOf(*window); break;
    case kWindowContentRgn: area = window->collapsed ? Rect{} : window->content; break;
    // Copied as it stands, being global already; BeginUpdate hands out the same area in local
    // coordinates.
    case kWindowUpdateRgn: CopyRgn(window->update.get(), global); return 0;
    default: return kUiParamErr;
  }
  RectRgn(global, &area);
  return 0;
}

void ZoomWindow(WindowRef window, int16_t part, Boolean front) {
  if (!UiIsWindow(window)) return;
  const bool toStandard = part == kInZoomOut;
  // Saved only when the window is somewhere else. Zooming out twice would otherwise replace the
  // user's own bounds with the standard ones.
  if (toStandard && !IsWindowInStandardState(window, nullptr, nullptr))
    window->userState = window->content;
  // Without a saved user state, zooming back in leaves the window where it is.
  const Rect content = toStandard                      ? StandardStateOf(*window)
                       : EmptyRect(&window->userState) ? window->content
                                                       : window->userState;
  UiChangeBounds(*window, content, 0, true);
  if (front) SelectWindow(window);
}

OSStatus ZoomWindowIdeal(WindowRef window, int16_t part, Point* idealSize) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // Stores the standard state computed from the ideal size, which ZoomWindow then picks up through
  // StandardStateOf. The wanted size has to be read here, before the resulting size overwrites it
  // below.
  if (part == kInZoomOut) IsWindowInStandardState(window, idealSize, &window->standardState);
  ZoomWindow(window, part, false);
  *idealSize = {static_cast<int16_t>(window->content.bottom - window->content.top),
                static_cast<int16_t>(window->content.right - window->content.left)};
  return 0;
}

// With an ideal size the standard state is that size, moved onto the screen as far as it fits.
Boolean IsWindowInStandardState(WindowRef window, const Point* idealSize, Rect* idealStandard) {
  if (!UiIsWindow(window)) return false;
  Rect standard = StandardStateOf(*window);
  if (idealSize && idealSize->h > 0 && idealSize->v > 0) {
    Rect free;
    GetAvailableWindowPositioningBounds(nullptr, &free);
    free.top = static_cast<int16_t>(free.top + TitleHeightOf(*window));
    // The size is cut to the free area first, so the moves below can always bring the window fully
    // inside.
    standard = ResizedTo(window->content, std::min<int>(idealSize->h, free.right - free.left),
                         std::min<int>(idealSize->v, free.bottom - free.top));
    // Left and up first, for an overhang at the right or bottom, then right and down. With free
    // space from 0 to 1000, a window at 700 and an ideal width of 500, the right edge of 1200
    // gives a move of -200, to 500.
    OffsetRect(&standard, std::min(0, free.right - standard.right),
               std::min(0, free.bottom - standard.bottom));
    OffsetRect(&standard, std::max(0, free.left - standard.left),
               std::max(0, free.top - standard.top));
  }
  if (idealStandard) *idealStandard = standard;
  return window->content == standard;
}

void GetWindowStandardState(WindowRef window, Rect* content) {
  if (UiIsWindow(window)) *content = StandardStateOf(*window);
}

void SetWindowStandardState(WindowRef window, const Rect* content) {
  if (UiIsWindow(window)) window->standardState = *content;
}

OSStatus GetWindowIdealUserState(WindowRef window, Rect* content) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  *content = EmptyRect(&window->userState) ? window->content : window->userState;
  return 0;
}

OSStatus SetWindowIdealUserState(WindowRef window, const Rect* content) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  window->userState = *content;
  return 0;
}

OSStatus ConstrainWindowToScreen(WindowRef window, uint16_t region, uint32_t options,
                                 const Rect* bounds, Rect* outStructure) {
  Rect area, free;
  if (const OSStatus result = GetWindowBounds(window, region, &area)) return result;
  if (bounds)
    free = *bounds;
  else
    GetAvailableWindowPositioningBounds(nullptr, &free);

  const bool fits = area.right - area.left <= free.right - free.left &&
                    area.bottom - area.top <= free.bottom - free.top;
  Rect shared;
  // Enough of the window must overlap the free area to grab it, and its top must not lie above
  // that area, where the title bar would be out of reach.
  const bool reachable = SectRect(&area, &free, &shared) && area.top >= free.top &&
                         shared.right - shared.left >= kReachableTitle;
  const bool mayStay = !(options & kConstrainMoveAnyway) && (options & kConstrainAllowPartial);
  if (!(reachable && (mayStay || (!fits && (options & kConstrainAllowPartial) == 0)))) {
    // The right and bottom overhang is corrected first, then the left and top edges win. In free
    // space from 0 to 1000, an area from 900 to 1200 moves by -200, while one from 100 to 1300 is
    // too wide and moves by only -100, to start at 0.
    int dh = std::min(0, free.right - area.right), dv = std::min(0, free.bottom - area.bottom);
    dh = std::max(dh, free.left - area.left);
    dv = std::max(dv, free.top - area.top);
    // The distances come from the chosen region but apply equally to the content, since both move
    // together.
    Rect content = window->content;
    OffsetRect(&content, dh, dv);
    UiChangeBounds(*window, content, 0, true);
  }
  if (outStructure) *outStructure = UiStructureOf(*window);
  return 0;
}

// The second window is ignored; the position is worked out on the main screen alone.
OSStatus RepositionWindow(WindowRef window, WindowRef, uint32_t method) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  const Rect structure = UiStructureOf(*window);
  Rect free;
  GetAvailableWindowPositioningBounds(nullptr, &free);
  const int above = method == kAlertPositionOnMainScreen ? 3 : 2;  // share of the free height
  const int left = free.left + (free.right - free.left - (structure.right - structure.left)) / 2;
  // Of 900 free points, a window 300 high leaves 600: an alert on the main screen starts 200 below
  // the top, others 300. A window too high starts at the top.
  const int top =
      free.top + std::max(0, free.bottom - free.top - (structure.bottom - structure.top)) / above;
  return MoveWindowStructure(window, static_cast<int16_t>(left), static_cast<int16_t>(top));
}

OSStatus CollapseWindow(WindowRef window, Boolean collapse) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // Without a title bar nothing of a collapsed window would remain on the screen.
  if (!TitleHeightOf(*window)) return kUiParamErr;
  if (window->collapsed == static_cast<bool>(collapse)) return 0;
  window->collapsed = collapse;
  FollowVisibility(*window);
  PlaceLayer(*window);
  // A collapsed window cannot be active, so activation may pass on, and may return when it is
  // expanded.
  FollowActivation();
  return 0;
}

Boolean IsWindowCollapsed(WindowRef window) { return UiIsWindow(window) && window->collapsed; }

int16_t FindWindow(Point global, WindowRef* window) {
  if (window) *window = nullptr;
  // The menu bar is tested first and so wins over a window lying under it.
  if (global.v < GetMBarHeight()) return kInMenuBar;
  for (WindowObject* candidate : gList.windows) {
    // Windows that ignore clicks are passed over, so the click reaches what lies behind them.
    if (!candidate->visible || (candidate->attributes & kWindowIgnoreClicks)) continue;
    const int16_t part = FramePartAt(*candidate, global);
    if (part == kInDesktop) continue;
    if (window) *window = candidate;
    return part;
  }
  return kInDesktop;
}

// Limits drawing to the damaged area until the matching EndUpdate. The former visible regions are
// kept on a stack, so pairs may be nested.
void BeginUpdate(WindowRef window) {
  if (!UiIsWindow(window)) return;
  OwnedRegion visible = MakeRegion();
  GetPortVisibleRegion(window->port, visible.get());
  const Point origin = OriginOf(*window);
  // The update region is emptied before drawing starts. Areas invalidated while the program draws
  // collect in the new one and cause another update.
  const OwnedRegion toDraw = std::exchange(window->update, MakeRegion());
  window->updateOffered = 0;
  OffsetRgn(toDraw.get(), -origin.h, -origin.v);
  SectRgn(toDraw.get(), visible.get(), toDraw.get());
  SetPortVisibleRegion(window->port, toDraw.get());
  window->updating.push_back(std::move(visible));
}

void EndUpdate(WindowRef window) {
  if (!UiIsWindow(window) || window->updating.empty()) return;
  SetPortVisibleRegion(window->port, window->updating.back().get());
  window->updating.pop_back();
}

OSStatus InvalWindowRgn(WindowRef window, RgnHandle local) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  const OwnedRegion global = MakeRegion();
  // Works on a copy, as the shift to global coordinates would otherwise change the caller's
  // region.
  CopyRgn(local, global.get());
  const Point origin = OriginOf(*window);
  OffsetRgn(global.get(), origin.h, origin.v);
  // A hidden window collects no damage, since ShowWindow invalidates everything.
  if (window->visible) AddToUpdate(*window, global.get());
  return 0;
}

OSStatus InvalWindowRect(WindowRef window, const Rect* local) {
  return InvalWindowRgn(window, MakeRegion(*local).get());
}

OSStatus ValidWindowRgn(WindowRef window, RgnHandle local) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  const OwnedRegion global = MakeRegion();
  CopyRgn(local, global.get());
  const Point origin = OriginOf(*window);
  OffsetRgn(global.get(), origin.h, origin.v);
  // Takes the area out of the pending update, for parts the program has already redrawn.
  DiffRgn(window->update.get(), global.get(), window->update.get());
  return 0;
}

OSStatus ValidWindowRect(WindowRef window, const Rect* local) {
  return ValidWindowRgn(window, MakeRegion(*local).get());
}

Boolean IsWindowUpdatePending(WindowRef window) {
  return UiIsWindow(window) && !EmptyRgn(window->update.get());
}

OSStatus ScrollWindowRect(WindowRef window, const Rect* local, int16_t dh, int16_t dv, uint32_t,
                          RgnHandle exposed) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  CGrafPtr port;
  GetPort(&port);
  // ScrollRect works on the current port, so the window's port is set for the call and the
  // caller's is restored afterwards.
  SetPort(window->port);
  const OwnedRegion uncovered = MakeRegion();
  ScrollRect(local, dh, dv, uncovered.get());
  SetPort(port);
  // The uncovered area is only reported. It does not join the update region here, so the caller
  // has to draw or invalidate it.
  if (exposed) CopyRgn(uncovered.get(), exposed);
  return 0;
}

// Draws nothing itself, but marks the area of the grow box, shifted to local coordinates, as
// changed in the port.
void DrawGrowIcon(WindowRef window) {
  if (!UiIsWindow(window)) return;
  const Point origin = OriginOf(*window);
  Rect box = GrowBoxOf(*window);
  OffsetRect(&box, -origin.h, -origin.v);
  DrawMarkDirty(window->port, box);
}

OSStatus GetWindowClass(WindowRef window, uint32_t* windowClass) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  *windowClass = window->windowClass;
  return 0;
}

OSStatus GetWindowAttributes(WindowRef window, uint32_t* attributes) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  *attributes = window->attributes;
  return 0;
}

OSStatus ChangeWindowAttributes(WindowRef window, uint32_t set, uint32_t clear) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // A bit present in both set and clear ends up set.
  window->attributes = (window->attributes & ~clear) | set;
  DrawWindowFrame(*window);
  return 0;
}

int16_t GetWindowKind(WindowRef window) { return UiIsWindow(window) ? window->kind : int16_t{0}; }
void SetWindowKind(WindowRef window, int16_t kind) {
  if (UiIsWindow(window)) window->kind = kind;
}

int16_t GetWVariant(WindowRef window) {
  return UiIsWindow(window) && (window->attributes & kWindowResizable) ? int16_t{2} : int16_t{0};
}

intptr_t GetWRefCon(WindowRef window) { return UiIsWindow(window) ? window->refCon : 0; }
void SetWRefCon(WindowRef window, intptr_t refCon) {
  if (UiIsWindow(window)) window->refCon = refCon;
}

void SetWTitle(WindowRef window, ConstStr255Param title) {
  if (!UiIsWindow(window)) return;
  window->title = UnicodeOf(title);
  DrawWindowFrame(*window);
}

void GetWTitle(WindowRef window, StringPtr title) {
  CopyToPString(UiIsWindow(window) ? window->title : std::u16string(), title);
}

OSStatus SetWindowTitleWithCFString(WindowRef window, const CFString* title) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  window->title = title ? title->text : std::u16string();
  DrawWindowFrame(*window);
  return 0;
}

OSStatus SetThemeWindowBackground(WindowRef window, int16_t brush, Boolean update) {
  RGBColor color;
  if (const OSStatus result = GetThemeBrushAsColor(brush, 32, true, &color)) return result;
  const OSStatus result = SetWindowContentColor(window, &color);
  // A zero result means that SetWindowContentColor found the window in the list, so it can be used
  // here without another check.
  if (!result && update) InvalidateAll(*window);
  return result;
}

OSStatus SetWindowContentColor(WindowRef window, const RGBColor* color) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  window->background = *color;
  // Paints over the content at once. Without an invalidation, as SetThemeWindowBackground can add,
  // the program is not asked to draw on it again.
  PaintBackground(*window, window->content);
  return 0;
}

OSStatus SetWindowAlpha(WindowRef window, float alpha) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  window->layer.SetAlpha(std::clamp(alpha, 0.0f, 1.0f));
  return 0;
}

OSStatus SetWindowProxyIcon(WindowRef window, SysIcon* icon) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // The new icon is acquired before the old one is released; if both are the same, its last
  // reference is not lost in between. A null icon removes the current one.
  if (icon) AcquireIconRef(icon);
  ReleaseIconRef(std::exchange(window->proxyIcon, icon));
  DrawWindowFrame(*window);
  return 0;
}

CGrafPtr GetWindowPort(WindowRef window) { return UiIsWindow(window) ? window->port : nullptr; }

// Finds content ports only; the port of a window's frame gives null.
WindowRef GetWindowFromPort(CGrafPtr port) {
  for (WindowObject* window : gList.windows)
    if (window->port == port) return window;
  return nullptr;
}

void SetPortWindowPort(WindowRef window) { SetPort(GetWindowPort(window)); }

OSStatus SetWindowProperty(WindowRef window, uint32_t creator, uint32_t tag, int32_t size,
                           const void* data) {
  return UiIsWindow(window) ? window->properties.Set(creator, tag, size, data)
                            : int32_t{kInvalidWindowErr};
}

OSStatus GetWindowProperty(WindowRef window, uint32_t creator, uint32_t tag, int32_t size,
                           int32_t* actualSize, void* data) {
  return UiIsWindow(window) ? window->properties.Get(creator, tag, size, actualSize, data)
                            : int32_t{kInvalidWindowErr};
}

OSStatus RemoveWindowProperty(WindowRef window, uint32_t creator, uint32_t tag) {
  return UiIsWindow(window) ? window->properties.Remove(creator, tag) : int32_t{kInvalidWindowErr};
}

// The caller keeps the group until ReleaseWindowGroup. It starts at kCustomRank, in front of
// alerts and documents.
OSStatus CreateWindowGroup(uint32_t attributes, WindowGroupRef* out) {
  auto* group = LowMake<RankedGroup>();
  if (!group) return kMemoryFull;
  group->attributes = attributes;
  *out = group;
  return 0;
}

OSStatus ReleaseWindowGroup(WindowGroupRef group) {
  // Class groups are shared by the windows of a class and handed out again later, so they cannot
  // be released.
  if (!group || group->ofClass) return kUiParamErr;
  // Windows return to the group of their class before the memory goes, because RankOf reads each
  // window's group in the Restack below.
  for (WindowObject* window : gList.windows)
    if (window->group == group) window->group = GetWindowGroupOfClass(window->windowClass);
  LowDelete(static_cast<RankedGroup*>(group));
  Restack();
  return 0;
}

// Makes the group at the first request for a class and returns the same one afterwards.
WindowGroupRef GetWindowGroupOfClass(uint32_t windowClass) {
  for (RankedGroup* group : gList.classGroups)
    if (group->windowClass == windowClass) return group;
  auto* group = LowMake<RankedGroup>();
  group->ofClass = true;
  group->rank = RankOfClass(windowClass);
  group->windowClass = windowClass;
  gList.classGroups.push_back(group);
  return group;
}

WindowGroupRef GetWindowGroup(WindowRef window) {
  return UiIsWindow(window) ? window->group : nullptr;
}

OSStatus SetWindowGroup(WindowRef window, WindowGroupRef group) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  if (!group) return kUiParamErr;
  window->group = group;
  Restack();
  FollowActivation();
  return 0;
}

OSStatus SetWindowGroupParent(WindowGroupRef group, WindowGroupRef parent) {
  // Only recorded: Restack goes by ranks and does not look at parents.
  group->parent = parent;
  return 0;
}

WindowGroupRef GetWindowGroupParent(WindowGroupRef group) { return group->parent; }

OSStatus SendWindowGroupBehind(WindowGroupRef group, WindowGroupRef behind) {
  if (!group || !behind) return kUiParamErr;
  // A group sent behind the documents at 900 gets 901. Sending a class group moves the other
  // windows of that class as well.
  static_cast<RankedGroup*>(group)->rank = static_cast<RankedGroup*>(behind)->rank + 1;
  Restack();
  FollowActivation();
  return 0;
}

OSStatus GetWindowGroupAttributes(WindowGroupRef group, uint32_t* attributes) {
  *attributes = group->attributes;
  return 0;
}

OSStatus GetAvailableWindowPositioningBounds(GDHandle screen, Rect* global) {
  const GDHandle main = GetMainDevice();
  if (!screen) screen = main;
  *global = (*screen)->rect;
  // Only the main screen gives up room for the menu bar.
  if (screen == main) global->top = static_cast<int16_t>(global->top + GetMBarHeight());
  return 0;
}

// Compares the overlap of the window with each screen. If it touches none, the screen is null, the
// bounds stay untouched and the result is still zero.
OSStatus GetWindowGreatestAreaDevice(WindowRef window, uint16_t region, GDHandle* screen,
                                     Rect* global) {
  Rect area;
  if (const OSStatus result = GetWindowBounds(window, region, &area)) return result;
  int64_t greatest = 0;
  *screen = nullptr;
  for (GDHandle device = GetDeviceList(); device; device = GetNextDevice(device)) {
    Rect shared;
    if (!SectRect(&area, &(*device)->rect, &shared)) continue;
    // Computed in 64 bits, since the product of two 16-bit ranges can exceed a 32-bit int.
    const int64_t size = int64_t{shared.right - shared.left} * (shared.bottom - shared.top);
    // On equal areas the screen found first is kept.
    if (size <= greatest) continue;
    greatest = size;
    *screen = device;
    if (global) *global = (*device)->rect;
  }
  return 0;
}

}  // namespace zv
