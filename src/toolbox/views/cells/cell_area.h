// What a cell view is made of: the area that shows the cells, and the strip of headers above it.
#pragma once

#include "toolbox/views/cells/cell_view.h"

namespace zv {

class VCellView::Area final : public VScrolledView {
 public:
  explicit Area(VCellView& owner) : VScrolledView(&owner), fOwner(owner) {}

  int32_t GetLineStepV() const override { return fOwner.fRowHeight; }
  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override { return HandleClick(click); }

 protected:
  int64_t SnapScrollV(int64_t position, bool backwards) const override;
  void ContentScrolled(int64_t dh, Redraw redraw) override;

 private:
  VCellView& fOwner;
};

class VCellView::Headers final : public VView {
 public:
  explicit Headers(VCellView& owner) : VView(&owner), fOwner(owner) {}

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override { return HandleClick(click); }
  int32_t GetCursorID(const VPoint& point) const override {
    return fOwner.GetColumnHeaderCursor(point);
  }

 private:
  VCellView& fOwner;
};

}  // namespace zv
