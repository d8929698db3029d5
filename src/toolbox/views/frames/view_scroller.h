// A scrolled view with its scroll bars.
#pragma once

#include <cstdint>

#include "toolbox/views/frames/scroll_bar.h"
#include "toolbox/views/frames/scrolled_view.h"

namespace zv {

class VViewScroller : public VView {
 public:
  explicit VViewScroller(VView* parent, const VRect* bounds = nullptr) : VView(parent, bounds) {}

  VScrolledView* GetScrolledView() const { return fView; }
  void SetScrolledView(VScrolledView* view);  // a child of this one
  void ShowScrollBars(bool vertical, bool horizontal);

  // As far as there is content. False: there was nothing to scroll.
  bool ScrollBy(int64_t dh, int64_t dv, Redraw redraw);

  // Places all that is inside.
  virtual void Layout(Redraw redraw);

  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void Draw(VPainter& painter) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 protected:
  virtual int32_t GetTopHeight() const { return 0; }  // left free above the view
  VScrollBar* GetVerticalBar() const { return fVerticalBar; }

 private:
  void ShowBar(VScrollBar*& bar, bool show, bool horizontal);
  void SetBarValues(Redraw redraw);

  VScrolledView* fView = nullptr;
  VScrollBar* fVerticalBar = nullptr;
  VScrollBar* fHorizontalBar = nullptr;
};

}  // namespace zv
