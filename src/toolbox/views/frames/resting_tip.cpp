/*
 * Once the mouse has rested, asks the frame under it and then its parents, and shows the first tip
 * that isn't empty.
 */
#include "toolbox/views/frames/resting_tip.h"

#include "platform/base/clock.h"
#include "toolbox/screen/help_tip.h"
#include "toolbox/views/frames/view.h"

namespace zv {

bool ShowRestingTip(VFrame* underMouse, const VFrame* around, uint32_t mouseCame) {
  constexpr uint32_t kDelay = 30;  // ticks
  // The unsigned difference stays right when the tick count wraps.
  if (GetTipFlag() && TickCount() - mouseCame < kDelay) return false;
  VStr<255> text;
  for (VFrame* frame = underMouse; frame && frame != around; frame = frame->GetParent()) {
    if (!frame->GetTip(text) || text.IsEmpty()) continue;
    const FramePlace place = frame->GetPlace();
    Rect area;
    VRect(place.originH, place.originV, place.width, place.height).ToQDRect(area);
    ShowHelpTip(text, area);
    SetTipFlag(false);
    break;
  }
  // Also true when no frame had a tip.
  return true;
}

}  // namespace zv
