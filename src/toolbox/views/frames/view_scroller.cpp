/*
 * Joins a scrolled view and its scroll bars. Scroll messages come in through HandleMessage and go
 * to ScrollBy, which cuts the way to what content there is, moves the view and then gives the bars
 * their new values. The view must be set before scrolling or layout, and Layout must follow when
 * bars come or go.
 */
#include "toolbox/views/frames/view_scroller.h"

#include <algorithm>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/frame_messages.h"

namespace zv {

void VViewScroller::ShowBar(VScrollBar*& bar, bool show, bool horizontal) {
  if (show == (bar != nullptr)) return;
  if (show) {
    bar = new VScrollBar(*this, horizontal);
  } else {
    // The field is null before the bar goes, so nothing called meanwhile finds a dying bar there.
    DestroyFrame(std::exchange(bar, nullptr));
  }
}

void VViewScroller::ShowScrollBars(bool vertical, bool horizontal) {
  ShowBar(fVerticalBar, vertical, false);
  ShowBar(fHorizontalBar, horizontal, true);
}

bool VViewScroller::ScrollBy(int64_t dh, int64_t dv, Redraw redraw) {
  dh = fView->ClampScrollH(dh);
  dv = fView->ClampScrollV(dv);
  if (dh == 0 && dv == 0) return false;
  const FrameRef self(this);
  fView->ScrollBy(dh, dv, redraw);
  // The view's hook and its drawing have run in between and may have ended this frame.
  if (self) SetBarValues(redraw);
  return true;
}

void VViewScroller::SetBarValues(Redraw redraw) {
  if (fVerticalBar)
    fVerticalBar->SetRange(fView->GetScrollV(), fView->GetMaximumV(), fView->GetHeight(), redraw);
  if (fHorizontalBar)
    fHorizontalBar->SetRange(fView->GetScrollH(), fView->GetMaximumH(), fView->GetWidth(), redraw);
}

// Nothing is redrawn until the Refresh at the end. In 200 by 100 with two bars 15 thick and no
// edges, the view gets 185 by 85, the vertical bar stands at 185, 0 and the horizontal one at 0,
// 85; the corner is left to Draw. Too little room gives sizes of 0, not negative ones.
void VViewScroller::Layout(Redraw redraw) {
  const Edges edges = GetEdges();
  const int32_t barWidth = fVerticalBar ? fVerticalBar->GetThickness() : 0;
  const int32_t barHeight = fHorizontalBar ? fHorizontalBar->GetThickness() : 0;
  const int32_t left = std::min(edges.left, fWidth), top = std::min(edges.top, fHeight);
  const int32_t right = std::max(fWidth - barWidth, left);
  const int32_t bottom = std::max(fHeight - barHeight, top);
  fView->SetPosition(left, top, Redraw::kNone);
  fView->SetSize(std::max(right - edges.right - left, 0), std::max(bottom - edges.bottom - top, 0),
                 Redraw::kNone);
  if (fVerticalBar) {
    fVerticalBar->SetPosition(right, top, Redraw::kNone);
    fVerticalBar->SetSize(barWidth, bottom - top, Redraw::kNone);
  }
  if (fHorizontalBar) {
    fHorizontalBar->SetPosition(left, bottom, Redraw::kNone);
    fHorizontalBar->SetSize(right - left, barHeight, Redraw::kNone);
  }
  // The content may have become too short for where it is scrolled to.
  fView->ScrollBy(fView->ClampScrollH(0), fView->ClampScrollV(0), Redraw::kNone);
  // The ranges depend on the view's new size and corrected position, so they are set after both.
  SetBarValues(Redraw::kNone);
  Refresh(redraw);
}

intptr_t VViewScroller::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kScrollH: return ScrollBy(parameter, 0, Redraw::kNow);
    case kScrollV: return ScrollBy(0, parameter, Redraw::kNow);
    case kLayOutScrollBars: Layout(static_cast<Redraw>(parameter)); return 1;
    default: return VView::HandleMessage(sender, message, parameter);
  }
}

void VViewScroller::Draw(VPainter& painter) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFaceRole);
  painter.PaintRectCoords(0, 0, fWidth, fHeight);
}

}  // namespace zv
