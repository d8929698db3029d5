// A view with bars at its sides and one content in the space that they leave.
#pragma once

#include "toolbox/views/frames/view.h"

namespace zv {

class VDockView : public VView {
 public:
  explicit VDockView(VView* parent, const VRect* bounds = nullptr) : VView(parent, bounds) {}

  // A child of this view. The old one is destroyed; null: no new one.
  void SetContentView(VFrame* content);
  VFrame* GetContentView() const { return fContent.get(); }

  virtual void Layout();
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void Draw(VPainter& painter) override;

 private:
  FrameRef fContent;
};

}  // namespace zv
