// What the looks ask of a form object. The forms implement it; whatever else is drawn in a look has
// a context that is filled by hand.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

class VIObj;

class LookSource {
 public:
  // Fills everything that the object knows. The context is a cleared one.
  virtual void DescribeLook(VIObj& context) = 0;

  virtual WindowRef GetLookWindow() = 0;  // null: none
  virtual bool IsLookWindowActive() = 0;

  // Draws what lies under the object in the current port, which shows this part of the window.
  virtual void DrawUnderObject(const Rect& area) = 0;
  virtual void InvalidateVisible() = 0;  // what shows of the object is drawn again

  // Objects with an editor draw their text themselves, here in the area that the look leaves them.
  // False: the look draws the title.
  virtual bool DrawOwnText(const Rect& /*area*/) { return false; }

  // Whether methods wait for presses that last, and for those on the arrow of a button.
  virtual bool WantsLongClicks() { return false; }
  virtual bool WantsArrowClicks() { return false; }

 protected:
  ~LookSource() = default;
};

}  // namespace zv
