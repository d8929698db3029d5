// A press that is followed until the button is released.
#pragma once

#include "toolbox/views/frames/frame.h"

namespace zv {

// Other processes run between two steps, and may take the frame away.
class HeldMouse {
 public:
  explicit HeldMouse(VFrame& frame) : fFrame(&frame) {}

  // The next step: after each move of the mouse, and every 0.03 seconds. False: the button is up,
  // the frame is gone, or the process has been asked to end.
  bool Next();
  const VPoint& Place() const { return fPlace; }  // in the frame
  // With Escape, also when the button has come up meanwhile.
  bool IsGivenUp() const { return fIsGivenUp; }

 private:
  const FrameRef fFrame;
  VPoint fPlace;
  bool fIsGivenUp = false;
};

// Whether a press becomes a drag. False: the button came up, or the frame is gone.
bool HasMovedAway(VFrame& frame, const VPoint& from);

}  // namespace zv
