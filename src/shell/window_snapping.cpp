/*
 * Corrects the bounds a window is about to get. SnapWindow wraps the horizontal and vertical edges
 * in two Axis objects that refer into the caller's rectangle, so each move changes it at once. The
 * tool bar is handled first, then the screen, then the palettes. An axis that has moved is marked
 * and left alone by the later steps, so a nearer palette can't undo a stop at the screen's edge.
 */
#include "shell/window_snapping.h"

#include <cstdlib>

#include "lang/interp/scheduler/process_host.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/draw_types.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/window_host.h"

namespace zv {
namespace {

// The screen's reach includes its limit, so a gap of 16 still snaps; that of palettes doesn't, so
// 8 is the widest gap that closes.
constexpr int kEdgeReach = 16, kPaletteReach = 9;

uint32_t ClassOf(WindowRef window) {
  uint32_t windowClass = 0;
  GetWindowClass(window, &windowClass);
  return windowClass;
}

Rect StructureOf(WindowRef window) {
  Rect bounds{};
  GetWindowBounds(window, kWindowStructureRgn, &bounds);
  return bounds;
}

// One direction of the window: both edges move when it is dragged, the second one alone when it is
// resized.
struct Axis {
  int16_t& first;
  int16_t& last;
  int frameBefore, frameBehind;
  bool isDragged;
  bool hasMoved = false;

  int Start() const { return first - frameBefore; }  // with the frame
  int End() const { return last + frameBehind; }
  void Move(int distance) {
    last = static_cast<int16_t>(last + distance);
    if (isDragged) first = static_cast<int16_t>(first + distance);
    hasMoved = true;
  }
};

void SnapToScreen(Axis& axis, int start, int end) {
  if (axis.hasMoved) return;
  // The left or top edge is tried first, the other only if that is out of reach. With the screen
  // starting at 0, a window dragged to 10 gets a distance of -10 and lands on 0; at 17 the
  // opposite edge is tried. A distance of 0 moves nothing and leaves the axis free for palettes.
  int distance = start - axis.Start();
  if (std::abs(distance) > kEdgeReach) distance = end - axis.End();
  if (distance != 0 && std::abs(distance) <= kEdgeReach) axis.Move(distance);
}

// The way to the nearest side of a palette, when it is shorter than `nearest`.
void FindGap(const Axis& axis, int start, int end, int& nearest) {
  const int before = start - axis.End(), behind = end - axis.Start();
  if (std::abs(before) < std::abs(nearest)) {
    nearest = before;
  } else if (axis.isDragged && std::abs(behind) < std::abs(nearest)) {
    nearest = behind;
  }
}

void SnapToPalettes(WindowRef window, Axis& horizontal, Axis& vertical) {
  // The reach also stands for "nothing found": a value that is still 9 fails the tests after the
  // loop.
  int h = kPaletteReach, v = kPaletteReach;
  for (WindowRef other = GetWindowList(); other; other = GetNextWindow(other)) {
    if (other == window || !IsWindowVisible(other) || ClassOf(other) != kFloatingWindow) continue;
    const Rect bounds = StructureOf(other);
    FindGap(horizontal, bounds.left, bounds.right, h);
    FindGap(vertical, bounds.top, bounds.bottom, v);
  }
  if (!horizontal.hasMoved && std::abs(h) < kPaletteReach) horizontal.Move(h);
  if (!vertical.hasMoved && std::abs(v) < kPaletteReach) vertical.Move(v);
}

// Both edges shift, even during a resize, so the height is kept; Axis::Move would then shift only
// the lower one. With the bar ending at 60 and the frame starting at 50, both go down by 10. A
// hidden bar or one that doesn't overlap the window changes nothing.
bool PushBelowToolBar(Axis& vertical, const Rect& outer) {
  const WindowRef bar = gProcessHost.ToolBarWindow();
  if (!bar || !IsWindowVisible(bar)) return false;
  const Rect barBounds = StructureOf(bar);
  Rect common;
  if (!SectRect(&barBounds, &outer, &common)) return false;
  const int distance = barBounds.bottom - outer.top;
  vertical.first = static_cast<int16_t>(vertical.first + distance);
  vertical.last = static_cast<int16_t>(vertical.last + distance);
  return vertical.hasMoved = true;
}

Rect FreeScreenOf(WindowRef window) {
  GDHandle screen = nullptr;
  Rect free;
  GetWindowGreatestAreaDevice(window, kWindowStructureRgn, &screen, nullptr);
  GetAvailableWindowPositioningBounds(screen, &free);
  // The tool bar's height is taken off only on the main screen, or when no screen was found;
  // windows on other screens may use their full free height.
  if (!screen || screen == GetMainDevice())
    free.top = static_cast<int16_t>(free.top + gWindowHost.ToolBarHeight());
  return free;
}

}  // namespace

bool SnapWindow(WindowRef window, uint32_t change, Rect& content) {
  // Only floating windows that the user drags or resizes snap to screen and palettes. Others are
  // merely kept clear of the tool bar, whatever caused the change.
  const bool snaps =
      (change & (kBoundsUserDrag | kBoundsUserResize)) && ClassOf(window) == kFloatingWindow;
  // Holding Control turns off the whole correction, the tool bar's included. The bar itself must
  // be left out, or it would overlap its own bounds and be pushed down.
  if ((GetCurrentKeyModifiers() & kControlModifier) || ClassOf(window) == kHelpWindow ||
      window == gProcessHost.ToolBarWindow())
    return false;
  Rect frame;
  GetWindowStructureWidths(window, &frame);
  const bool isDragged = change & kBoundsUserDrag;
  Axis horizontal{content.left, content.right, frame.left, frame.right, isDragged};
  Axis vertical{content.top, content.bottom, frame.top, frame.bottom, isDragged};
  PushBelowToolBar(
      vertical, {static_cast<int16_t>(vertical.Start()), static_cast<int16_t>(horizontal.Start()),
                 static_cast<int16_t>(vertical.End()), static_cast<int16_t>(horizontal.End())});
  if (snaps) {
    const Rect free = FreeScreenOf(window);
    SnapToScreen(horizontal, free.left, free.right);
    SnapToScreen(vertical, free.top, free.bottom);
    SnapToPalettes(window, horizontal, vertical);
  }
  return horizontal.hasMoved || vertical.hasMoved;
}

}  // namespace zv
