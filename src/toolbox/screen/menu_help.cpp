/*
 * Enables menu items and runs pop-up menus until the user has chosen. PopUpMenuControl makes the
 * object's window the current port and then takes one of two ways: a temporary, undrawn control
 * that the platform tracks, or PopUpMenuSelectAt with the menu itself. Both announce a long pause
 * to the dialog host first, as tracking doesn't return before the user is done.
 */
#include "toolbox/screen/menu_help.h"

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

// Goes down into submenus by calling itself. The font stays set on the menus afterwards.
void SetFontOfAll(MenuRef menu, int16_t font, int16_t size) {
  SetMenuFont(menu, font, size);
  for (int16_t item = CountMenuItems(menu); item > 0; --item) {
    MenuRef submenu = nullptr;
    if (GetMenuItemHierarchicalMenu(menu, item, &submenu) == 0 && submenu)
      SetFontOfAll(submenu, font, size);
  }
}

// The form draws the object itself.
OSStatus DrawNothing(EventHandlerCallRef, EventRef, void*) { return 0; }

int16_t TrackThemeButton(const PopUpObject& object, int16_t menu, int16_t item) {
  constexpr EventTypeSpec kDrawControl[] = {{"cntl"_4, 4}};
  constexpr int32_t kHalfADay = 43200;
  const ControlRef button =
      NewControl(object.window, &object.frame, ""_p, false, 0, menu, 0, kPopupButtonFixedProc, 0);
  if (!button) return 0;
  const ControlFontStyleRec style{
      .flags = 7, .font = object.font, .size = object.fontSize, .style = object.face};
  SetControlFontStyle(button, &style);
  // The button is made invisible and gets this handler before it is shown, so its own picture
  // never covers what the form has drawn.
  InstallEventHandler(GetControlEventTarget(button), DrawNothing, kDrawControl, nullptr);
  SetControlValue(button, item);
  gDialogHost.ExpectPause(kHalfADay);
  SetControlVisibility(button, true, false);
  // Tracking starts from a point inside the button, in the window's coordinates, wherever the
  // mouse really is.
  const Point centre{static_cast<int16_t>((object.frame.top + object.frame.bottom) / 2),
                     static_cast<int16_t>((object.frame.left + object.frame.right) / 2)};
  const bool isChosen = TrackControl(button, centre, kOwnControlAction) != 0;
  SetControlVisibility(button, false, false);
  const int16_t chosen = isChosen ? GetControlValue(button) : int16_t{0};
  DisposeControl(button);
  return chosen;
}

}  // namespace

void EnableMenuItemFlag(MenuRef menu, int16_t item, bool enable) {
  const auto change = enable ? EnableMenuItem : DisableMenuItem;
  change(menu, item);
  // For a single item the count starts at 0 and the loop does nothing.
  for (int16_t i = item == 0 ? CountMenuItems(menu) : int16_t{0}; i > 0; --i) change(menu, i);
}

int32_t PopUpMenuSelectAt(MenuRef menu, int16_t top, int16_t left, int16_t item, int16_t fontSize,
                          int16_t font) {
  constexpr int32_t kTwoHours = 7200;
  gDialogHost.ExpectPause(kTwoHours);
  SetFontOfAll(menu, font, fontSize);
  return PopUpMenuSelect(menu, top, left, item);
}

int16_t PopUpMenuControl(const PopUpObject& object, int16_t menu, int16_t item) {
  const StPort port(GetWindowPort(object.window));
  if (object.isThemeButton) return TrackThemeButton(object, menu, item);
  const MenuRef shown = GetMenuHandle(menu);
  if (!shown) return 0;
  Point corner{object.frame.top, object.frame.left};
  // Converts by the current port, which is why the window's port is set first.
  LocalToGlobal(&corner);
  // The cast keeps the low 16 bits, the item: menu 5 and item 3 come as 5 << 16 | 3 and leave 3.
  return static_cast<int16_t>(
      PopUpMenuSelectAt(shown, corner.v, corner.h, item, object.fontSize, object.font));
}

}  // namespace zv
