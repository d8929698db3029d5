// A press into a window that isn't in front only brings it there. Where things lie ready to be
// dragged into the window in front, it counts as well.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

struct ClickHost {
  bool (*TakesFirstPress)(WindowRef) = [](WindowRef) { return false; };
};
inline constinit ClickHost gClickHost;

}  // namespace zv
