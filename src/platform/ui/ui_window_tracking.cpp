// What the user does with the frame of a window, and outlines that follow the mouse.
#include <algorithm>
#include <cstdlib>

#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_outline.h"
#include "platform/ui/ui_window_frame.h"

namespace zv {
namespace {

constexpr int32_t kStep = 1000;  // milliseconds
constexpr int kLeastSize = 20, kGreatestSize = 32000;
constexpr int kLeftOnScreen = 10;  // points of a title bar that can't be dragged off the screen

// Calls `follow` with each place of the mouse until the button is up.
template <class Follow>
Point FollowMouse(Follow follow) {
  for (;;) {
    const HostInput input = HostTrackStep(kStep, true);
    // The wait ended without input and the button is still down: there is nothing to report.
    if (input.kind == HostInputKind::kNothing && HostNow().buttons) continue;
    // The state of the button is asked as well, so the loop also ends when no event tells of the
    // release.
    const bool released = input.kind == HostInputKind::kButtonUp || !HostNow().buttons;
    const Point at = input.kind == HostInputKind::kNothing ? HostNow().mouse : input.where;
    // Called for the release too, so the last place that `follow` sees is the one returned.
    follow(at);
    if (released) return at;
  }
}

// These limits aren't a place: top and left hold the least height and width, bottom and right the
// greatest. Values of zero or less, or no limits at all, give kLeastSize and kGreatestSize.
Rect GrowLimits(const Rect* limits) {
  Rect r = limits ? *limits : Rect{};
  const auto orElse = [](int16_t value, int other) { return value > 0 ? value : other; };
  return {static_cast<int16_t>(orElse(r.top, kLeastSize)),
          static_cast<int16_t>(orElse(r.left, kLeastSize)),
          static_cast<int16_t>(orElse(r.bottom, kGreatestSize)),
          static_cast<int16_t>(orElse(r.right, kGreatestSize))};
}

// The top left corner stays. A width of 300 with the mouse 50 to the right of its start becomes
// 350, within the limits. std::clamp needs its bounds in order, hence std::max: if the greatest
// size is below the least, the least wins.
Rect GrownTo(const Rect& content, Point start, Point now, const Rect& limits) {
  const int width = std::clamp<int>(content.right - content.left + now.h - start.h, limits.left,
                                    std::max(limits.left, limits.right));
  const int height = std::clamp<int>(content.bottom - content.top + now.v - start.v, limits.top,
                                     std::max(limits.top, limits.bottom));
  return {content.top, content.left, static_cast<int16_t>(content.top + height),
          static_cast<int16_t>(content.left + width)};
}

// A window 300 wide may go left to 290 points beyond the edge of the free area, which leaves 10 to
// take hold of. Upwards it stops where its title bar still fits, downwards where the content
// begins at the lower edge.
void KeepReachable(Rect& content, int titleHeight, const Rect& free) {
  const int left =
      std::clamp<int>(content.left, free.left + kLeftOnScreen - (content.right - content.left),
                      free.right - kLeftOnScreen);
  const int top = std::clamp<int>(content.top, free.top + titleHeight, free.bottom);
  OffsetRect(&content, left - content.left, top - content.top);
}

// The low half is masked, or the sign of a negative number would spill into the high one: 2 and -1
// give 0x0002FFFF.
int32_t Packed(int high, int low) {
  return static_cast<int32_t>(static_cast<uint32_t>(high) << 16 |
                              (static_cast<uint32_t>(low) & 0xFFFF));
}

}  // namespace

void DragWindow(WindowRef window, Point start, const Rect* limits) {
  if (!UiIsWindow(window)) return;
  // Each step starts from this rectangle and not from the last one, so what KeepReachable held
  // back doesn't add up while the mouse moves on.
  const Rect from = window->content;
  Rect free;
  GetAvailableWindowPositioningBounds(nullptr, &free);
  if (limits && !EmptyRect(limits)) SectRect(limits, &free, &free);
  FollowMouse([&](Point at) {
    // Asked at every step, because handlers run during the drag and the window may be gone.
    if (!UiIsWindow(window) || at == start) return;
    Rect content = from;
    OffsetRect(&content, at.h - start.h, at.v - start.v);
    KeepReachable(content, TitleHeightOf(*window), free);
    UiChangeBounds(*window, content, kBoundsUserDrag, true);
  });
}

// Shows an outline only and leaves the window as it is; the caller gets the new size, height in
// the high half and width in the low one. Height 200 and width 300 give 13107500, an unchanged
// size gives 0.
int32_t GrowWindow(WindowRef window, Point start, const Rect* limits) {
  if (!UiIsWindow(window)) return 0;
  const Rect content = window->content, bounds = GrowLimits(limits);
  Rect grown = content;
  Outline outline;
  outline.Show(grown);
  FollowMouse([&](Point at) {
    grown = GrownTo(content, start, at, bounds);
    outline.Show(grown);
  });
  if (grown == content) return 0;
  return Packed(grown.bottom - grown.top, grown.right - grown.left);
}

Boolean ResizeWindow(WindowRef window, Point start, const Rect* limits, Rect* newContent) {
  if (!UiIsWindow(window)) return false;
  const Rect from = window->content, bounds = GrowLimits(limits);
  FollowMouse([&](Point at) {
    if (!UiIsWindow(window) || at == start) return;
    UiChangeBounds(*window, GrownTo(from, start, at, bounds), kBoundsUserResize, true);
    // The content is drawn at each step of the drag instead of waiting for an update event. The
    // change of bounds may have ended the window, hence the second check.
    if (UiIsWindow(window))
      SendObjectEvent(&window->target, kWindowEvents, kWindowDrawContent, "wind"_4, window);
  });
  if (!UiIsWindow(window)) return false;
  if (newContent) *newContent = window->content;
  // Compares what the window really got, as handlers may have altered or refused the size.
  return window->content != from;
}

Boolean TrackBox(WindowRef window, Point, int16_t part) {
  if (!UiIsWindow(window)) return false;
  const Rect box = FrameButtonOf(*window, part);
  bool inside = true;
  DrawWindowFrame(*window, part);
  FollowMouse([&](Point at) {
    // Draws only when the mouse crosses the edge of the box. As FollowMouse reports the release as
    // well, `inside` ends up telling where the button came up.
    if (inside == static_cast<bool>(PtInRect(at, &box))) return;
    inside = !inside;
    DrawWindowFrame(*window, inside ? part : int16_t{kInDesktop});
  });
  DrawWindowFrame(*window);
  return inside;
}

Boolean TrackGoAway(WindowRef window, Point start) { return TrackBox(window, start, kInGoAway); }

int32_t DragGrayRgn(RgnHandle region, Point start, const Rect* limits, const Rect* slop,
                    int16_t axis, void (*action)()) {
  constexpr int kAbandoned = -32768;
  constexpr int32_t kActionStep = 16;
  Outline outline;
  const OwnedRegion shown = MakeRegion();
  // The outline moves a copy; the caller's region stays where it is.
  CopyRgn(region, shown.get());
  int dh = 0, dv = 0;
  bool abandoned = false;
  outline.Show(shown.get());
  for (bool released = false; !released;) {
    // `action` runs once per step, so with one the steps have to be short.
    const HostInput input = HostTrackStep(action ? kActionStep : kStep, true);
    if (action) action();
    released = input.kind == HostInputKind::kButtonUp || !HostNow().buttons;
    Point at = input.kind == HostInputKind::kNothing ? HostNow().mouse : input.where;
    // Tested before the limits pull the point in, so it is the real mouse that counts. It is
    // decided anew at each step: outside, the outline returns to its start, and coming back
    // resumes the drag.
    abandoned = slop && !PtInRect(at, slop);
    if (limits && !EmptyRect(limits)) {
      at.h = std::clamp<int16_t>(at.h, limits->left, std::max(limits->left, limits->right));
      at.v = std::clamp<int16_t>(at.v, limits->top, std::max(limits->top, limits->bottom));
    }
    // Axis 1 allows only horizontal movement, axis 2 only vertical.
    const int newH = abandoned || axis == 2 ? 0 : at.h - start.h;
    const int newV = abandoned || axis == 1 ? 0 : at.v - start.v;
    if (newH == dh && newV == dv) continue;
    // The region already lies at dh, dv, so only the difference is added: from 5 to 8 it moves by
    // 3.
    OffsetRgn(shown.get(), newH - dh, newV - dv);
    outline.Show(shown.get());
    dh = newH;
    dv = newV;
  }
  // An abandoned drag gives -32768 in both halves, otherwise the vertical distance is in the high
  // half.
  return abandoned ? Packed(kAbandoned, kAbandoned) : Packed(dv, dh);
}

}  // namespace zv
