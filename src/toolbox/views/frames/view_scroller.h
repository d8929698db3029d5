// A scrolled view with its scroll bars. Bars, the wheel and keys send it messages (kScrollH,
// kScrollV), by which it scrolls.
#pragma once

#include <cstdint>

#include "toolbox/views/frames/scroll_bar.h"
#include "toolbox/views/frames/scrolled_view.h"

namespace zv {

class VViewScroller : public VView {
 public:
  explicit VViewScroller(VView* parent) : VView(parent) {}

  VScrolledView* GetScrolledView() const { return fView; }
  VScrollBar* GetVerticalBar() const { return fVerticalBar; }  // null: there is none

  // As far as there is content. False: there was nothing to scroll.
  virtual bool ScrollBy(int64_t dh, int64_t dv, Redraw redraw);

  // Places all that is inside.
  virtual void Layout(Redraw redraw);

  void Draw(VPainter& painter) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 protected:
  void SetScrolledView(VScrolledView* view) { fView = view; }  // a child of this one
  void ShowScrollBars(bool vertical, bool horizontal);         // then lay out

  // Left free around the view.
  struct Edges {
    int32_t left = 0, top = 0, bottom = 0, right = 0;
  };
  virtual Edges GetEdges() const { return {}; }
  VScrollBar* GetHorizontalBar() const { return fHorizontalBar; }

 private:
  void ShowBar(VScrollBar*& bar, bool show, bool horizontal);
  void SetBarValues(Redraw redraw);

  VScrolledView* fView = nullptr;
  VScrollBar* fVerticalBar = nullptr;
  VScrollBar* fHorizontalBar = nullptr;
};

}  // namespace zv
