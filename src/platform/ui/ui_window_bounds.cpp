// Where windows are, and how they get there.
#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_window_frame.h"

namespace zv {
namespace {

constexpr int kReachableTitle = 40;  // points of a title bar that stay on the screen

// What the window gained on any side.
void ShowGrowth(WindowObject& window, const Rect& before, bool update) {
  // The old area is shifted to the new top left corner before it is subtracted, because pixels
  // keep their distance from that corner. From 100 by 100 to 120 by 100 this leaves a strip 20
  // wide at the right, wherever the window has moved.
  const OwnedRegion grown = MakeRegion(window.content), old = MakeRegion(before);
  OffsetRgn(old.get(), window.content.left - before.left, window.content.top - before.top);
  DiffRgn(grown.get(), old.get(), grown.get());
  for (const RegionBox& box : RegionBoxes(grown.get()))
    UiPaintBackground(window, {static_cast<int16_t>(box.top), static_cast<int16_t>(box.left),
                               static_cast<int16_t>(box.bottom), static_cast<int16_t>(box.right)});
  // Without `update` the strip is still painted, but the program isn't asked to draw it.
  if (update) UiAddToUpdate(window, grown.get());
}

// The caller owns the event and releases it. Handlers can answer through the current bounds, so
// whoever sends it has to read that value back.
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

bool AreTogether(const WindowObject& a, const WindowObject& b, uint32_t attribute) {
  return a.group == b.group && (a.group->attributes & attribute);
}

// Sheets and companions hide while the window is collapsed.
void FollowCollapse(WindowObject& other, const WindowObject& window) {
  // Showing or hiding the windows before this one in the list may have closed it, so the reference
  // is checked before anything is read from it.
  if (&other == &window || !UiIsWindow(&other)) return;
  if (!window.collapsed) {
    // Only what this very window hid comes back; a window that was already hidden before the
    // collapse has another value here and stays hidden.
    if (other.hiddenWith != &window) return;
    other.hiddenWith = nullptr;
    ShowWindow(&other);
  } else if (other.visible &&
             (other.sheetParent == &window || AreTogether(other, window, kGroupHideOnCollapse))) {
    HideWindow(&other);
    other.hiddenWith = &window;
  }
}

// An empty `standardState` means that none was set. Then the whole available area serves, its top
// lowered by the title bar because the result is a content rectangle: a free top of 20 gives 42
// under a title of 22.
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

// What is too large begins at the top left.
void MoveInto(const Rect& free, Rect& r) {
  // The second shift wins over the first, and that order puts the top left of a large rectangle in
  // sight. With 0 to 800 free, 700 to 1600 first becomes -100 to 800, then 0 to 900.
  OffsetRect(&r, std::min(0, free.right - r.right), std::min(0, free.bottom - r.bottom));
  OffsetRect(&r, std::max(0, free.left - r.left), std::max(0, free.top - r.top));
}

// The width is measured against the right edge of the screen, which equals the screen's width when
// its left is 0.
bool IsWholeBar(const WindowObject& window, const Rect& screen) {
  return window.windowClass == kToolbarWindow &&
         window.content.right - window.content.left >= screen.right;
}

// Below the menu bar and the tool bar.
int16_t TopOfRoom(const Rect& screen) {
  int16_t top = GetMBarHeight();
  for (const WindowObject* window : UiWindows())
    if (window->visible && IsWholeBar(*window, screen)) top = std::max(top, window->content.bottom);
  return top;
}

// A window that was in sight stays so; else its title can be reached. It has its place and size
// again when there is room for them, unless it has got others meanwhile.
void FitToScreen(WindowObject& window, const Rect& from, const Rect& to, Rect& content) {
  // If the bounds still equal the last result, nobody has moved or sized the window since, and the
  // fit starts again from its earlier place. So a screen that shrinks and grows back leaves no
  // trace, and several changes in a row don't add up.
  const bool isAsFitted = !EmptyRect(&content) && content == window.fitted.after;
  const bool wasInSight = isAsFitted ? window.fitted.wasInSight
                                     : content.right <= from.right && content.bottom <= from.bottom;
  if (isAsFitted) content = window.fitted.before;
  window.fitted = {content, {}, wasInSight};
  // Top of the title bar, not of the content; the vertical limit below is meant for it.
  const int top = content.top - TitleHeightOf(window);
  // Both shifts are zero or negative: windows are only moved left and up here, until the left edge
  // is at least 40 points inside the right border and the content's top 40 above the bottom.
  int h = std::min(0, to.right - kReachableTitle - content.left);
  int v = std::min(0, to.bottom - kReachableTitle - content.top);
  if (wasInSight) {  // first it moves, then it shrinks
    // It moves by what hangs over, but not past the left border. On a screen 640 wide, content
    // from 100 to 800 hangs over by 160 and may move by 100 only; it lands at 0 to 700, and the
    // cut below makes that 640 if the window is resizable.
    h = std::min(h, std::max(to.right - content.right, std::min<int>(0, -content.left)));
    v = std::min(v, std::max(to.bottom - content.bottom, std::min(0, to.top - top)));
  }
  OffsetRect(&content, static_cast<int16_t>(h), static_cast<int16_t>(v));
  // A window of fixed size keeps it, even if part of it then hangs over the edge.
  if (wasInSight && window.attributes & kWindowResizable) {
    content.right = std::min(content.right, to.right);
    content.bottom = std::min(content.bottom, to.bottom);
  }
  // This is what was asked for. If a handler settles on other bounds, the comparison at the next
  // change fails and the window counts as newly placed.
  window.fitted.after = content;
}

}  // namespace

// The content rectangle is kept while a window is collapsed, so only this function and the region
// calls show that just the title bar is left.
Rect UiStructureOf(const WindowObject& window) {
  Rect structure = TitleBarOf(window);
  if (!window.collapsed) structure.bottom = window.content.bottom;
  return structure;
}

void UiScreenChanged(const Rect& from, const Rect& to) {
  // The top is found with the old screen, while the tool bars still have its width; against a
  // wider new one they would no longer count as whole bars.
  const Rect room = {TopOfRoom(from), to.left, to.bottom, to.right};
  // A copy of the list, since handlers of the bounds events may open, close or reorder windows
  // during the loop; those closed meanwhile are skipped by the check.
  for (WindowObject* window : std::vector(UiWindows())) {
    if (!UiIsWindow(window)) continue;
    Rect content = window->content;
    if (IsWholeBar(*window, from)) {
      content.right = static_cast<int16_t>(content.left + to.right);
    } else {
      FitToScreen(*window, from, room, content);
    }
    UiChangeBounds(*window, content, 0, true);
  }
  InvalMenuBar();
}

// The one way by which the functions here change bounds. It asks the handlers, resizes the port,
// places the layer, takes sheets and companions along, and reports last. `cause` holds the bits
// that say why; size and origin bits are added here.
void UiChangeBounds(WindowObject& window, Rect content, uint32_t cause, bool update) {
  const Rect before = window.content;
  // Worked out twice, for the bounds asked for and for those the handlers left.
  const auto attributesOf = [&](const Rect& r) {
    const bool sized = r.right - r.left != before.right - before.left ||
                       r.bottom - r.top != before.bottom - before.top;
    const bool moved = r.left != before.left || r.top != before.top;
    return cause | (sized ? uint32_t{kBoundsSizeChanged} : 0) |
           (moved ? uint32_t{kBoundsOriginChanged} : 0);
  };
  if (content == before) return;
  // A negative width or height becomes an empty one, with the top left corner kept.
  content.right = std::max(content.right, content.left);
  content.bottom = std::max(content.bottom, content.top);

  EventRef event =
      MakeBoundsEvent(window, kWindowBoundsChanging, attributesOf(content), content, before);
  SendEventToEventTarget(event, &window.target);
  GetEventValue(event, kParamCurrentBounds, "qdrt"_4, content);
  ReleaseEvent(event);
  // The handler may have closed the window, or refused the change by putting the old bounds back;
  // in both cases no further event is sent.
  if (!UiIsWindow(&window) || content == before) return;

  const uint32_t attributes = attributesOf(content);
  if (attributes & kBoundsSizeChanged) {
    window.layer.SetPieces({});  // while they tell where it has been
    // When the port can't be resized the window keeps its old bounds: the layer gets its pieces
    // back, and no event says that anything changed.
    if (!DrawResizeWindowPort(window.port, content.right - content.left,
                              content.bottom - content.top))
      return UiPlaceLayer(window);
    // Set before the frame is drawn, since the frame takes its width from the content.
    window.content = content;
    DrawWindowFrame(window);
    UiFollowVisibility(window);
  }
  window.content = content;
  // The update region is in global coordinates, so what still has to be drawn travels with the
  // window.
  OffsetRgn(window.update.get(), content.left - before.left, content.top - before.top);
  UiPlaceLayer(window);
  if (attributes & kBoundsSizeChanged) ShowGrowth(window, before, update);
  for (WindowObject* other : std::vector(UiWindows())) {
    if (!UiIsWindow(other) || other == &window) continue;
    if (other->sheetParent == &window) UiPlaceSheet(*other);
    // Companions follow only a drag by the user. They are moved with a cause of 0, so they don't
    // in turn move their own companions, which would push this window on again.
    if ((cause & kBoundsUserDrag) && AreTogether(*other, window, kGroupMoveTogether))
      MoveWindow(other, static_cast<int16_t>(other->content.left + content.left - before.left),
                 static_cast<int16_t>(other->content.top + content.top - before.top), false);
  }

  event = MakeBoundsEvent(window, kWindowBoundsChanged, attributes, content, before);
  SendEventToEventTarget(event, &window.target);
  ReleaseEvent(event);
}

// Its parent may stand half outside the screen, and nobody can move the sheet.
void UiPlaceSheet(WindowObject& sheet) {
  // Centred under the parent's title: a parent from 100 to 500 and a sheet 200 wide give 200 to
  // 400. The sheet must have a parent.
  const Rect& parent = sheet.sheetParent->content;
  Rect content = sheet.content, free;
  const int width = content.right - content.left;
  OffsetRect(&content, (parent.left + parent.right - width) / 2 - content.left,
             parent.top - content.top);
  GetAvailableWindowPositioningBounds(nullptr, &free);
  MoveInto(free, content);
  UiChangeBounds(sheet, content, 0, true);
}

// `h` and `v` are the global place of the content's top left corner; the title bar lies above it.
void MoveWindow(WindowRef window, int16_t h, int16_t v, Boolean front) {
  if (!UiIsWindow(window)) return;
  Rect content = window->content;
  OffsetRect(&content, h - content.left, v - content.top);
  UiChangeBounds(*window, content, 0, true);
  if (front) SelectWindow(window);
}

// Here the point is the corner of the title bar: 100 with a title of 22 puts the content at 122.
OSStatus MoveWindowStructure(WindowRef window, int16_t h, int16_t v) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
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
  // The frame adds nothing but the title bar at the top, so the other three edges are the same for
  // both regions.
  if (region == kWindowStructureRgn)
    content.top = static_cast<int16_t>(content.top + TitleHeightOf(*window));
  UiChangeBounds(*window, content, 0, true);
  return 0;
}

OSStatus GetWindowBounds(WindowRef window, uint16_t region, Rect* global) {
  const OwnedRegion area = MakeRegion();
  const OSStatus result = GetWindowRegion(window, region, area.get());
  if (!result) GetRegionBounds(area.get(), global);
  // For a collapsed window the region is empty, yet callers get the rectangle it will have when it
  // is expanded.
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

// A button that the window lacks gives an empty region and no error. The caller provides the
// region, which is overwritten.
OSStatus GetWindowRegion(WindowRef window, uint16_t code, RgnHandle global) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  Rect area{};
  switch (code) {
    case kWindowTitleBarRgn: area = TitleBarOf(*window); break;
    case kWindowCloseBoxRgn: area = FrameButtonOf(*window, kInGoAway); break;
    case kWindowStructureRgn: area = UiStructureOf(*window); break;
    case kWindowContentRgn: area = window->collapsed ? Rect{} : window->content; break;
    case kWindowUpdateRgn: CopyRgn(window->update.get(), global); return 0;
    default: return kUiParamErr;
  }
  RectRgn(global, &area);
  return 0;
}

void ZoomWindow(WindowRef window, int16_t part, Boolean front) {
  if (!UiIsWindow(window)) return;
  const bool toStandard = part == kInZoomOut;
  // Saved only when the window comes from elsewhere. Zooming out twice would otherwise make the
  // standard state the user state too, and there would be no way back.
  if (toStandard && !IsWindowInStandardState(window, nullptr, nullptr))
    window->userState = window->content;
  // Without a saved user state zooming in leaves the window where it is.
  const Rect content = toStandard                      ? StandardStateOf(*window)
                       : EmptyRect(&window->userState) ? window->content
                                                       : window->userState;
  UiChangeBounds(*window, content, 0, true);
  if (front) SelectWindow(window);
}

OSStatus ZoomWindowIdeal(WindowRef window, int16_t part, Point* idealSize) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // Called for what it stores: the ideal size becomes the standard state that the zoom then goes
  // to. Afterwards `idealSize` receives the size the window really got, so it can't be null.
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
    // The size is limited to the free area and starts at the present top left corner, so the
    // window moves no more than it must. An ideal width of 1000 with 800 free gives 800.
    standard = ResizedTo(window->content, std::min<int>(idealSize->h, free.right - free.left),
                         std::min<int>(idealSize->v, free.bottom - free.top));
    MoveInto(free, standard);
  }
  if (idealStandard) *idealStandard = standard;
  return window->content == standard;
}

void GetWindowStandardState(WindowRef window, Rect* content) {
  if (UiIsWindow(window)) *content = StandardStateOf(*window);
}

// An empty rectangle brings back the default, the whole available area.
void SetWindowStandardState(WindowRef window, const Rect* content) {
  if (UiIsWindow(window)) window->standardState = *content;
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
  // Enough of the region is in sight to get hold of it: its top isn't above the free area, and 40
  // points of its width are inside.
  const bool reachable = SectRect(&area, &free, &shared) && area.top >= free.top &&
                         shared.right - shared.left >= kReachableTitle;
  const bool mayStay = !(options & kConstrainMoveAnyway) && (options & kConstrainAllowPartial);
  // A reachable window stays if partial sight is allowed and no move is forced, or if it is too
  // large and partial sight isn't allowed. A window wholly inside may come here too; both shifts
  // are then 0 and nothing happens.
  if (!(reachable && (mayStay || (!fits && (options & kConstrainAllowPartial) == 0)))) {
    int dh = std::min(0, free.right - area.right), dv = std::min(0, free.bottom - area.bottom);
    // The left and top edges take precedence when the region is larger than the area.
    dh = std::max(dh, free.left - area.left);
    dv = std::max(dv, free.top - area.top);
    Rect content = window->content;
    OffsetRect(&content, dh, dv);
    UiChangeBounds(*window, content, 0, true);
  }
  if (outStructure) *outStructure = UiStructureOf(*window);
  return 0;
}

OSStatus RepositionWindow(WindowRef window, WindowRef, uint32_t method) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  const Rect structure = UiStructureOf(*window);
  Rect free;
  GetAvailableWindowPositioningBounds(nullptr, &free);
  // An alert has a third of the spare height above it, others half. With 580 points free and a
  // structure of 280, 300 are left, and an alert starts 100 below the top.
  const int above = method == kAlertPositionOnMainScreen ? 3 : 2;  // share of the free height
  const int left = free.left + (free.right - free.left - (structure.right - structure.left)) / 2;
  const int top =
      free.top + std::max(0, free.bottom - free.top - (structure.bottom - structure.top)) / above;
  return MoveWindowStructure(window, static_cast<int16_t>(left), static_cast<int16_t>(top));
}

OSStatus CollapseWindow(WindowRef window, Boolean collapse) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // Without a title bar nothing would remain on the screen to expand the window by.
  if (!TitleHeightOf(*window)) return kUiParamErr;
  if (window->collapsed == static_cast<bool>(collapse)) return 0;
  // Set first, because the calls below read it to tell collapsing from expanding.
  window->collapsed = collapse;
  UiFollowVisibility(*window);
  UiPlaceLayer(*window);
  for (WindowObject* other : std::vector(UiWindows())) FollowCollapse(*other, *window);
  UiFollowActivation();
  return 0;
}

Boolean IsWindowCollapsed(WindowRef window) { return UiIsWindow(window) && window->collapsed; }

OSStatus GetAvailableWindowPositioningBounds(GDHandle screen, Rect* global) {
  const GDHandle main = GetMainDevice();
  if (!screen) screen = main;
  *global = (*screen)->rect;
  // Only the main screen carries the menu bar. Tool bars aren't taken off here.
  if (screen == main) global->top = static_cast<int16_t>(global->top + GetMBarHeight());
  return 0;
}

OSStatus GetWindowGreatestAreaDevice(WindowRef window, uint16_t region, GDHandle* screen,
                                     Rect* global) {
  Rect area;
  if (const OSStatus result = GetWindowBounds(window, region, &area)) return result;
  int64_t greatest = 0;
  *screen = nullptr;
  for (GDHandle device = GetDeviceList(); device; device = GetNextDevice(device)) {
    Rect shared;
    if (!SectRect(&area, &(*device)->rect, &shared)) continue;
    // In 64 bits, as the product of two 16-bit extents can exceed an int.
    const int64_t size = int64_t{shared.right - shared.left} * (shared.bottom - shared.top);
    // Of equal shares the first device in the list wins. When no screen is touched, `screen` stays
    // null, `global` is left alone, and the result is still 0.
    if (size <= greatest) continue;
    greatest = size;
    *screen = device;
    if (global) *global = (*device)->rect;
  }
  return 0;
}

}  // namespace zv
