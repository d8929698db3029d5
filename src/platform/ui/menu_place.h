// Where menus open that belong to a control.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

enum class MenuSide : bool { kBelow, kBeside };

// The corner of the menu: below the control or at its right, or on the other side when only that
// has room, since a menu that doesn't fit is moved over the control. Both are global.
Point PlaceMenuAt(MenuRef menu, const Rect& control, MenuSide side);

}  // namespace zv
