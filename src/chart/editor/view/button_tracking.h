// A button inside a frame, pressed: it looks pushed while the mouse is over it.
#pragma once

#include <utility>

#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {

class ButtonTracking final : public VDragger {
 public:
  ButtonTracking(VFrame& frame, const VClic& click, const VRect& button, bool& isPushed)
      : VDragger(frame, click), fFrame(frame), fButton(button), fIsPushed(isPushed) {
    Show(true);
  }

 private:
  void TrackMove(int32_t, int32_t) override { Show(fButton.Contains(CurrentPoint())); }
  void Show(bool isPushed) {
    if (std::exchange(fIsPushed, isPushed) != isPushed) fFrame.Refresh(Redraw::kNow);
  }

  VFrame& fFrame;
  const VRect fButton;
  bool& fIsPushed;
};

}  // namespace zv
