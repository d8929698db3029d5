// What has to be drawn in windows.
#include <utility>

#include "platform/base/clock.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_window_frame.h"

namespace zv {
namespace {

constexpr uint32_t kUpdateOfferedAgain = 30;  // ticks

// From the port's coordinates to global ones.
Point OriginOf(const WindowObject& window) {
  // The port's bounds need not start at 0. With the content's top at 100 and the map's top at 20
  // the origin is 80, and 20 in the port is 100 on the screen.
  const Rect& map = (*window.port->map)->bounds;
  return {static_cast<int16_t>(window.content.top - map.top),
          static_cast<int16_t>(window.content.left - map.left)};
}

OwnedRegion ToGlobal(const WindowObject& window, RgnHandle local) {
  OwnedRegion global = MakeRegion();
  CopyRgn(local, global.get());
  const Point origin = OriginOf(window);
  OffsetRgn(global.get(), origin.h, origin.v);
  return global;
}

}  // namespace

void UiAddToUpdate(WindowObject& window, RgnHandle global) {
  const OwnedRegion content = MakeRegion(window.content);
  SectRgn(content.get(), global, content.get());
  if (EmptyRgn(content.get())) return;
  UnionRgn(window.update.get(), content.get(), window.update.get());
  // Something new to draw makes the window due at once, even if it was offered a moment ago.
  window.updateOffered = 0;
}

WindowObject* UiNextUpdate() {
  for (WindowObject* window : UiWindows()) {
    if (!window->visible || window->collapsed || EmptyRgn(window->update.get())) continue;
    // A window that was offered but not yet drawn waits kUpdateOfferedAgain ticks, which lets the
    // windows behind it have their turn. The unsigned difference stays right when the tick count
    // wraps.
    if (!window->updateOffered || TickCount() - window->updateOffered >= kUpdateOfferedAgain)
      return window;
  }
  return nullptr;
}

void BeginUpdate(WindowRef window) {
  if (!UiIsWindow(window)) return;
  OwnedRegion visible = MakeRegion();
  GetPortVisibleRegion(window->port, visible.get());
  const Point origin = OriginOf(*window);
  // Taken out before the drawing starts, so whatever is invalidated meanwhile collects in a fresh
  // region for the next update.
  const OwnedRegion toDraw = std::exchange(window->update, MakeRegion());
  window->updateOffered = 0;
  // The update region is global and the visible one is in the port's coordinates; they must agree
  // before they are intersected.
  OffsetRgn(toDraw.get(), -origin.h, -origin.v);
  SectRgn(toDraw.get(), visible.get(), toDraw.get());
  SetPortVisibleRegion(window->port, toDraw.get());
  // Kept on a stack, so updates may be nested. The pen is made visible for the drawing, however
  // often it was hidden.
  window->updating.push_back({std::move(visible), std::exchange(window->port->penHidden, 0)});
  HostHoldFrames(true);
}

// Undoes the latest BeginUpdate that is still open; without one it does nothing, which keeps the
// calls of HostHoldFrames in pairs.
void EndUpdate(WindowRef window) {
  if (!UiIsWindow(window) || window->updating.empty()) return;
  const WindowObject::Update& update = window->updating.back();
  SetPortVisibleRegion(window->port, update.visible.get());
  window->port->penHidden = update.penHidden;
  // Comes last, as `update` refers to the element removed here.
  window->updating.pop_back();
  HostHoldFrames(false);
}

OSStatus InvalWindowRgn(WindowRef window, RgnHandle local) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  // For an invisible window nothing is noted, and the call still succeeds.
  if (window->visible) UiAddToUpdate(*window, ToGlobal(*window, local).get());
  return 0;
}

OSStatus InvalWindowRect(WindowRef window, const Rect* local) {
  return InvalWindowRgn(window, MakeRegion(*local).get());
}

OSStatus ValidWindowRgn(WindowRef window, RgnHandle local) {
  if (!UiIsWindow(window)) return kInvalidWindowErr;
  DiffRgn(window->update.get(), ToGlobal(*window, local).get(), window->update.get());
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
  // ScrollRect is given no port and works on the current one, so the caller's is put back
  // afterwards.
  SetPort(window->port);
  const OwnedRegion uncovered = MakeRegion();
  ScrollRect(local, dh, dv, uncovered.get());
  SetPort(port);
  // The uncovered part is only handed to the caller; this function doesn't add it to the update
  // region itself.
  if (exposed) CopyRgn(uncovered.get(), exposed);
  return 0;
}

void DrawGrowIcon(WindowRef window) {
  if (!UiIsWindow(window)) return;
  const Point origin = OriginOf(*window);
  Rect box = GrowBoxOf(*window);
  // GrowBoxOf answers in global coordinates, while the port needs its own.
  OffsetRect(&box, -origin.h, -origin.v);
  DrawMarkDirty(window->port, box);
}

}  // namespace zv
