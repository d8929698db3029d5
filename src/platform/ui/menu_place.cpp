/*
 * Picks the global corner at which a control's menu opens, measuring the menu first because its
 * width and height decide whether the preferred side has room.
 */
#include "platform/ui/menu_place.h"

#include "platform/ui/ui_host.h"
#include "platform/ui/ui_menu_list.h"

namespace zv {

Point PlaceMenuAt(MenuRef menu, const Rect& control, MenuSide side) {
  constexpr int kMargin = 4;  // to the edges of the screen
  const bool isBeside = side == MenuSide::kBeside;
  Point place = isBeside ? Point{control.top, control.right} : Point{control.bottom, control.left};
  if (!IsValidMenu(menu)) return place;
  CalcMenuSize(menu);
  const Rect screen = HostScreenBounds();
  const int left = control.left - menu->width, top = control.top - menu->height;
  // With the screen's right edge at 800, a control ending at 700 and a menu 100 wide, 800 exceeds
  // 796, so the menu flips left if it keeps 4 there.
  if (isBeside && control.right + menu->width > screen.right - kMargin && left >= kMargin)
    place.h = static_cast<int16_t>(left);
  if (!isBeside && control.bottom + menu->height > screen.bottom - kMargin &&
      top >= GetMBarHeight() + kMargin)
    place.v = static_cast<int16_t>(top);
  return place;
}

}  // namespace zv
