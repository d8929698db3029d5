// What running forms ask of the design environment. Default: there are no help tips.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VFormObject;

struct DesignHost {
  // That of the object, or of the field that it shows. Empty: none.
  PStr<255> (*GetHelpTipText)(VFormObject&) = [](VFormObject&) { return PStr<255>(); };
  void (*ShowTipWindow)(PView text, const Rect& beside) = [](PView, const Rect&) {};  // local
};
inline constinit DesignHost gDesignHost;

}  // namespace zv
