// What running forms ask of the design environment. Default: nothing is dragged, and there are no
// help tips.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VClic;
class VFormObject;

struct DesignHost {
  // Whether the press becomes a drag: the object allows it, and the mouse moves while it is down.
  bool (*CanDragFormObject)(VFormObject&, const VClic&) = [](VFormObject&, const VClic&) {
    return false;
  };
  // Of the object, or of the text that is selected in it. False: no drag took place.
  bool (*StartFormObjectDrag)(VFormObject&, const VClic&,
                              bool ofText) = [](VFormObject&, const VClic&, bool) { return false; };

  // That of the object, or of the field that it shows. Empty: none.
  PStr<255> (*GetHelpTipText)(VFormObject&) = [](VFormObject&) { return PStr<255>(); };
  void (*ShowTipWindow)(PView text, const Rect& beside) = [](PView, const Rect&) {};  // local
};
inline constinit DesignHost gDesignHost;

}  // namespace zv
