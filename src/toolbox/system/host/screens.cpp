/*
 * Measures the screens and finds the one that belongs to a point, a rectangle or a window. The
 * searches by point and by rectangle walk the system's device list and skip devices that aren't
 * active screens. Nothing is kept between calls, so a changed arrangement counts at once.
 */
#include "toolbox/system/host/screens.h"

#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/fonts.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"

namespace zv::VSystem {
namespace {

template <class Visit>
void ForEachScreen(Visit visit) {
  for (GDHandle device = GetDeviceList(); device; device = GetNextDevice(device)) {
    if (TestDeviceAttribute(device, kDeviceIsScreen) &&
        TestDeviceAttribute(device, kDeviceIsActive))
      visit(device, (*device)->rect);
  }
}

Rect ScreenAt(const Point* point) {
  Rect found{};
  if (!point) {
    // The box around the whole desktop, including gaps beside smaller screens.
    GetRegionBounds(GetGrayRgn(), &found);
    return found;
  }
  ForEachScreen([&](GDHandle, const Rect& bounds) {
    // An empty `found` means none so far; where screens overlap, the first in the list wins.
    if (EmptyRect(&found) && PtInRect(*point, &bounds)) found = bounds;
  });
  return found;
}

}  // namespace

int32_t GetMenuBarHeight(bool useDefault) {
  constexpr int32_t kDefault = 18;
  return useDefault ? kDefault : GetMBarHeight();
}

int16_t GetSystemFontSize() {
  int16_t size = 0;
  GetThemeFont(kThemeSystemFont, 0, nullptr, &size, nullptr);
  return size;
}

Rect GetMainScreenRect() { return (*GetMainDevice())->rect; }

GDHandle GetDeviceForRect(const Rect& rect) {
  GDHandle best = GetMainDevice();
  int32_t bestArea = 0;
  ForEachScreen([&](GDHandle device, const Rect& bounds) {
    Rect common;
    if (!SectRect(&rect, &bounds, &common)) return;
    const int32_t area = (common.right - common.left) * (common.bottom - common.top);
    // With 100 by 100 pixels on one screen and 200 by 100 on the next, 20000 beats 10000 and the
    // second is taken.
    if (area <= bestArea) return;
    best = device;
    bestArea = area;
  });
  return best;
}

Rect GetWindowMaxContentRect(WindowRef window, const Rect& frame) {
  Rect area{};
  GDHandle screen = nullptr;
  GetWindowGreatestAreaDevice(window, kWindowStructureRgn, &screen, &area);
  // This replaces the area of the call before, which was needed only for its screen, with the part
  // that the menu bar and the Dock leave free.
  GetAvailableWindowPositioningBounds(screen, &area);
  // `frame` holds four widths, not a place: a top of 22 moves an area top of 44 down to 66, while
  // bottom and right are subtracted.
  return {static_cast<int16_t>(area.top + frame.top), static_cast<int16_t>(area.left + frame.left),
          static_cast<int16_t>(area.bottom - frame.bottom),
          static_cast<int16_t>(area.right - frame.right)};
}

int32_t GetScreenWidthAt(const Point* point) {
  const Rect screen = ScreenAt(point);
  return screen.right - screen.left;
}

int32_t GetScreenHeightAt(const Point* point) {
  const Rect screen = ScreenAt(point);
  return screen.bottom - screen.top;
}

}  // namespace zv::VSystem
