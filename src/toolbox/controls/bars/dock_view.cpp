/*
 * Keeps one content view stretched over the whole area, laid out anew whenever the content or the
 * size changes.
 */
#include "toolbox/controls/bars/dock_view.h"

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

void VDockView::SetContentView(VFrame* content) {
  // Without this, setting the same content again would destroy it.
  if (fContent == content) return;
  DestroyFrame(fContent.get());
  fContent = content;
  Layout();
}

void VDockView::Layout() {
  if (!fContent) return;
  fContent->SetPosition(0, 0, Redraw::kLater);
  fContent->SetSize(fWidth, fHeight, Redraw::kLater);
}

void VDockView::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == fWidth && height == fHeight) return;
  // Nothing is redrawn until the content has its new size as well.
  VView::SetSize(width, height, Redraw::kNone);
  Layout();
  Refresh(redraw);
}

void VDockView::Draw(VPainter& painter) {
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
}

}  // namespace zv
