#include "shell/control_helpers.h"

#include <utility>

#include "platform/draw/draw_icon.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/pstring.h"

namespace zv {

void DrawControlIfVisible(ControlRef control) {
  if (!control || !IsControlVisible(control)) return;
  const StPort port(GetWindowPort(GetControlOwner(control)));
  Draw1Control(control);
}

void HiliteControlKeepVisible(ControlRef control, bool dim) {
  if (!control) return;
  const bool wouldFlash =
      dim && IsControlVisible(control) && !IsWindowActive(GetControlOwner(control));
  if (wouldFlash) SetControlVisibility(control, false, false);
  HiliteControl(control, dim ? int16_t{kInactivePart} : int16_t{0});
  if (!wouldFlash) return;
  SetControlVisibility(control, true, false);
  DrawControlIfVisible(control);
}

bool HasMarkerTitle(ControlRef control) {
  Str255 title;
  GetControlTitle(control, title);
  return PView(title) == "\xC5\xB9\xBE";
}

bool TrackInvertedRect(Point start, const Rect& area) {
  bool isInside = false;
  const auto follow = [&](bool inside) {
    if (std::exchange(isInside, inside) != inside) InvertRect(&area);
  };
  Point where = start;
  uint16_t step = 0;
  do {
    follow(PtInRect(where, &area));
  } while (step != kMouseTrackingUp && TrackMouseLocation(nullptr, &where, &step) == 0);
  const bool endedInside = isInside;
  follow(false);
  return endedInside;
}

void DrawIconInFrame(const Rect& frame, bool isSelected) {
  constexpr int16_t kSelectedIcon = 400, kPlainIcon = 401, kIconSize = 32;
  EraseRect(&frame);
  Rect box{0, 0, kIconSize, kIconSize};
  OffsetRect(&box, static_cast<int16_t>((frame.left + frame.right - kIconSize) / 2),
             static_cast<int16_t>((frame.top + frame.bottom - kIconSize) / 2));
  if (const Handle icon = GetIcon(isSelected ? kSelectedIcon : kPlainIcon)) PlotIcon(&box, icon);
  Pattern grey;
  PenPat(GetQDGlobalsGray(&grey));
  FrameRect(&frame);
  PenNormal();
}

}  // namespace zv
