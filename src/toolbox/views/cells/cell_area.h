// What a cell view is made of: panes, each an area that shows cells, with the strips beside it.
#pragma once

#include "toolbox/views/cells/cell_view.h"

namespace zv {

// Shows the cells of one pane and scrolls them. Pane and view are both held as references, so an
// area must not outlive either.
class VCellView::Area final : public VScrolledView {
 public:
  explicit Area(Pane& pane);
  Pane& GetPane() const { return fPane; }

  // Row height already includes the zoom and is at least 1, so a line step never becomes 0.
  int32_t GetLineStepV() const override { return fOwner.GetRowHeight(); }
  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override { return HandleClick(click); }

 protected:
  int64_t SnapScrollV(int64_t position, bool backwards) const override;
  void ContentScrolled(int64_t dh, int64_t dv, Redraw redraw) override;

 private:
  Pane& fPane;
  VCellView& fOwner;
};

// It goes along with the area, sideways or up and down.
class VCellView::Strip final : public VView {
 public:
  enum class Kind { kColumnHeaders, kFooters, kRowHeaders };
  Strip(Pane& pane, Kind kind);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override { return HandleClick(click); }
  int32_t GetCursorID(const VPoint& point) const override;

 private:
  void DrawColumns(VPainter& painter);
  void DrawRows(VPainter& painter);

  Pane& fPane;
  VCellView& fOwner;
  // Set once when the strip is made; a pane holds one strip for each kind.
  const Kind fKind;
};

class VCellView::Pane final : public VSplittedPane {
 public:
  explicit Pane(VCellView& owner);

  VCellView& GetOwner() const { return fOwner; }
  Area& GetArea() const { return *fArea; }
  Strip& GetHeaders() const { return *fHeaders; }

  void Layout(Redraw redraw) override;
  // Takes the same values as the area's method of that name, but overrides nothing.
  void ContentScrolled(int64_t dh, int64_t dv, Redraw redraw);

 protected:
  Edges GetEdges() const override;

 private:
  VCellView& fOwner;
  Area* fArea;
  Strip *fHeaders, *fFooters, *fRowHeaders;
};

// Inside, places are those of this pane.
class VCellView::InPane {
 public:
  // Makes a pane the active one for a scope, because the view's place methods read the scroll
  // position of the active pane.
  explicit InPane(Pane& pane) : fOwner(pane.GetOwner()), fBefore(&fOwner.GetActivePane()) {
    fOwner.SetActivePane(pane);
  }
  ~InPane() {
    // The pane that was active may have been destroyed in the meantime; then the present one stays
    // active.
    if (fBefore) fOwner.SetActivePane(static_cast<VSplittedPane&>(*fBefore.get()));
  }
  InPane(const InPane&) = delete;
  InPane& operator=(const InPane&) = delete;

 private:
  // Has to be declared before fBefore, whose initializer reads the active pane through it.
  VCellView& fOwner;
  const FrameRef fBefore;
};

}  // namespace zv
