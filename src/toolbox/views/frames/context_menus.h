// Menus that open under the mouse.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"

namespace zv {

class ResourceSource;

// Filled by the menus. Default: nothing is chosen.
struct ContextMenus {
  // At a global place; 0: nothing was chosen.
  int32_t (*PopUp)(ResourceSource& file, int16_t menu, Point place, int16_t look) =
      [](ResourceSource&, int16_t, Point, int16_t) -> int32_t { return 0; };
};
inline constinit ContextMenus gContextMenus;

}  // namespace zv
