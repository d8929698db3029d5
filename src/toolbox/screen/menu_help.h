// Changing menus and showing them at a place.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

void EnableMenuItemFlag(MenuRef menu, int16_t item, bool enable);  // 0: the menu and all its items

// Opens with the item at a global place, submenus in the same font. Answers the id of the menu
// chosen from << 16 | the item, 0 for none.
int32_t PopUpMenuSelectAt(MenuRef menu, int16_t top, int16_t left, int16_t item, int16_t fontSize,
                          int16_t font);

// The pop-up menu of an object that fills `frame` in the window. `menu` is inserted; the answer is
// the item, 0 for none.
struct PopUpObject {
  WindowRef window;
  Rect frame;
  int16_t font, fontSize, face;
  bool isThemeButton;  // the platform opens the menu as it does from its own buttons
};
int16_t PopUpMenuControl(const PopUpObject& object, int16_t menu, int16_t item);

}  // namespace zv
