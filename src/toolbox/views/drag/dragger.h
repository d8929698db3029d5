// A press that is followed inside one window: a column made wider, a row on its way to another
// place. What is carried to other windows is a DataDrag (data_drag.h).
#pragma once

#include <cstdint>

#include "toolbox/views/frames/click.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

class VViewScroller;

class VDragger {
 public:
  // The click is in the coordinates of the source.
  VDragger(VFrame& source, const VClic& click) : fSource(&source), fStart(click), fPlace(click) {}
  virtual ~VDragger() = default;

  // Scrolls while the mouse is beyond its edges.
  void SetListener(VViewScroller& scroller, bool horizontally, bool vertically);

  // Until the release, or IsHandedOver. Other processes run meanwhile. False: the user has given it
  // up; or the source is gone or the process asked to end, and EndTracking was not called.
  bool Run();
  bool IsGivenUp() const { return fIsGivenUp; }  // with Escape

 protected:
  virtual void BeginTracking() {}
  // After each move of the mouse, and after each scrolling.
  virtual void TrackMove(int32_t dh, int32_t dv) = 0;
  virtual void EndTracking() {}
  // Where the mouse is now, something else follows it: Run ends before the release.
  virtual bool IsHandedOver() const { return false; }

  const VPoint& StartPoint() const { return fStart; }
  const VPoint& CurrentPoint() const { return fPlace; }  // in the source

 private:
  bool AutoScroll();

  const FrameRef fSource;
  const VPoint fStart;
  VPoint fPlace;
  FrameRef fListener;
  bool fHorizontally = false, fVertically = false;
  bool fIsGivenUp = false;
};

}  // namespace zv
