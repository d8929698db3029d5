// A line at the bottom of a tool that tells how things stand. Nothing in it can be clicked.
#pragma once

#include <vector>

#include "toolbox/views/frames/view.h"

namespace zv {

class VResourceFile;

class VStatusBar final : public VView {
 public:
  VStatusBar(VView* parent, VResourceFile& file, int16_t id);  // 'XBAR'

  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void Draw(VPainter& painter) override;
  bool DispatchClick(VClic&) override { return true; }

 private:
  void Arrange();

  std::vector<FrameRef> fLeft, fRight;  // from the right edge
  int32_t fItemHeight = 0;
};

}  // namespace zv
