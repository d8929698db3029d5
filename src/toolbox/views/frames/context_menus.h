// Menus that open under the mouse.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"

namespace zv {

class ResourceSource;
class VFrame;

// Filled by the menus. Default: nothing is chosen.
struct ContextMenus {
  // 'XMNU' of the file, at a global place. Answers the command that was chosen and sent to the
  // frame; 0: none.
  int32_t (*PopUp)(VFrame& owner, ResourceSource& file, int16_t menu, Point place) =
      [](VFrame&, ResourceSource&, int16_t, Point) -> int32_t { return 0; };
};
inline constinit ContextMenus gContextMenus;

}  // namespace zv
