// A view that shows a part of something larger. Positions count in pixels of the content, and have
// 64 bits, so that tables may have any number of rows; only what shows has coordinates of the view.
#pragma once

#include <cstdint>

#include "toolbox/views/frames/view.h"

namespace zv {

class VScrolledView : public VView {
 public:
  explicit VScrolledView(VView* parent) : VView(parent) {}

  int64_t GetScrollH() const { return fScrollH; }
  int64_t GetScrollV() const { return fScrollV; }
  int64_t GetMaximumH() const;  // of the scroll position; 0: all of the content shows
  int64_t GetMaximumV() const;
  void SetContentSize(int64_t width, int64_t height) {  // then lay out the scroller around it
    fContentWidth = width;
    fContentHeight = height;
  }

  virtual int32_t GetLineStepH() const { return 20; }
  virtual int32_t GetLineStepV() const { return 20; }
  int32_t GetPageStepH() const;  // something of the last page stays in view
  int32_t GetPageStepV() const;

  // How much of the way there is content for.
  int64_t ClampScrollH(int64_t way) const;
  int64_t ClampScrollV(int64_t way) const;
  // At once, the pixels that stay in view are only moved.
  void ScrollBy(int64_t dh, int64_t dv, Redraw redraw);

  // Asks the scroller for what the key means. False: it is no key that scrolls.
  bool HandleScrollKey(const VKeySwitch& key);

 protected:
  // The place to stop at, near the one that is asked for: at a whole line.
  virtual int64_t SnapScrollV(int64_t position, bool /*backwards*/) const { return position; }
  virtual void ContentScrolled(int64_t /*dh*/, int64_t /*dv*/, Redraw) {}  // before it is drawn

 private:
  bool MovePixels(int64_t dh, int64_t dv);

  int64_t fScrollH = 0, fScrollV = 0, fContentWidth = 0, fContentHeight = 0;
};

}  // namespace zv
