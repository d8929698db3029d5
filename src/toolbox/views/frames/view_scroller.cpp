#include "toolbox/views/frames/view_scroller.h"

#include <algorithm>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

void VViewScroller::SetScrolledView(VScrolledView* view) {
  if (view == fView) return;
  DestroyFrame(fView);
  fView = view;
  Layout(Redraw::kLater);
}

void VViewScroller::ShowBar(VScrollBar*& bar, bool show, bool horizontal) {
  if (show == (bar != nullptr)) return;
  if (show) {
    bar = new VScrollBar(*this, horizontal);
  } else {
    DestroyFrame(std::exchange(bar, nullptr));
  }
}

void VViewScroller::ShowScrollBars(bool vertical, bool horizontal) {
  ShowBar(fVerticalBar, vertical, false);
  ShowBar(fHorizontalBar, horizontal, true);
  Layout(Redraw::kLater);
}

bool VViewScroller::ScrollBy(int64_t dh, int64_t dv, Redraw redraw) {
  if (!fView) return false;
  dh = fView->ClampScrollH(dh);
  dv = fView->ClampScrollV(dv);
  if (dh == 0 && dv == 0) return false;
  const FrameRef self(this);
  fView->ScrollBy(dh, dv, redraw);
  if (self) SetBarValues(redraw);
  return true;
}

void VViewScroller::SetBarValues(Redraw redraw) {
  if (fVerticalBar)
    fVerticalBar->SetRange(fView->GetScrollV(), fView->GetMaximumV(), fView->GetHeight(), redraw);
  if (fHorizontalBar)
    fHorizontalBar->SetRange(fView->GetScrollH(), fView->GetMaximumH(), fView->GetWidth(), redraw);
}

void VViewScroller::Layout(Redraw redraw) {
  if (!fView) return;
  const int32_t right = fVerticalBar ? fVerticalBar->GetThickness() : 0;
  const int32_t bottom = fHorizontalBar ? fHorizontalBar->GetThickness() : 0;
  const int32_t top = std::min(GetTopHeight(), fHeight);
  const int32_t width = std::max(fWidth - right, 0), height = std::max(fHeight - top - bottom, 0);
  fView->SetPosition(0, top, Redraw::kNone);
  fView->SetSize(width, height, Redraw::kNone);
  if (fVerticalBar) {
    fVerticalBar->SetPosition(width, top, Redraw::kNone);
    fVerticalBar->SetSize(right, height, Redraw::kNone);
  }
  if (fHorizontalBar) {
    fHorizontalBar->SetPosition(0, top + height, Redraw::kNone);
    fHorizontalBar->SetSize(width, bottom, Redraw::kNone);
  }
  // The content may have become too short for where it is scrolled to.
  fView->ScrollBy(fView->ClampScrollH(0), fView->ClampScrollV(0), Redraw::kNone);
  SetBarValues(Redraw::kNone);
  Refresh(redraw);
}

void VViewScroller::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VView::SetSize(width, height, Redraw::kNone);
  Layout(redraw);
}

void VViewScroller::Draw(VPainter& painter) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFaceRole);
  painter.PaintRectCoords(0, 0, fWidth, fHeight);
}

intptr_t VViewScroller::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kScrollH: ScrollBy(parameter, 0, Redraw::kNow); return 1;
    case kScrollV: ScrollBy(0, parameter, Redraw::kNow); return 1;
    case kScrollsBegin:
    case kScrollsEnd: return 1;
    default: return VView::HandleMessage(sender, message, parameter);
  }
}

}  // namespace zv
