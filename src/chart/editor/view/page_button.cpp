/*
 * Shows the area's name on a button that fills the view, and opens the area's large window when it
 * is clicked. ButtonTracking writes fIsPushed during the press, and Draw reads it.
 */
#include "chart/editor/view/page_button.h"

#include "chart/editor/chart_area.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/view/button_tracking.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

PageButton::PageButton(ChartArea& area) : VView(&area), fArea(area) {}

void PageButton::Draw(VPainter& painter) {
  painter.DrawLabelBox(kButtonElement, fIsPushed ? kElementPushed : kElementNormal, 0, 0, fWidth,
                       fHeight, nullptr, nullptr);
  VStr<255> name;
  name.FromPString(fArea.GetAreaName());
  const VRect box(0, 0, fWidth, fHeight);
  painter.SetFontByIndex(kSmallMenuFont);
  DrawTextInRect(painter, name, kAlignCenter, kAlignCenter, &box);
}

bool PageButton::HandleClick(VClic& click) {
  const FrameRef self(this);
  const VRect box(0, 0, fWidth, fHeight);
  const bool isOver = ButtonTracking(*this, click, box, fIsPushed).Run();
  // The button may be gone after tracking, so this comes before fIsPushed is read again.
  if (!self) return true;
  // Reset whether or not the window opens.
  const bool opens = std::exchange(fIsPushed, false) && isOver;
  Refresh(Redraw::kLater);
  if (opens) OpenLargeWindow(fArea);
  return true;
}

}  // namespace zv
