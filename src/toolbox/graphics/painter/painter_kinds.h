// Painters by where their drawing lands.
#pragma once

#include "toolbox/graphics/painter/painter.h"

namespace zv {

// Draws in a window. A view can be drawn in memory first, see VPainter::BeginFrame; frames don't
// nest: a view inside an open frame draws into it. When memory is short all goes straight to the
// window.
class VScreenPainter : public VPainter {
 public:
  explicit VScreenPainter(CGrafPtr windowPort) : VPainter(windowPort, true) {}
  ~VScreenPainter() override;

  void BeginFrame(const FrameGeometry& view) override;
  void BeginDrawing(bool keep) override;
  void BeginDrawingRect(const VRect& rect, bool keep) override;
  void BeginDrawingRegion(const VRegion& region, bool keep) override;
  void EndFrame() override;
  void EndDrawing() override;

 private:
  void FlushOffscreen(const VShape* part, const VRegion* mask, bool keep);
  void CloseFrame();
  void DrawPendingGrowIcon();
};

}  // namespace zv
