// Painters by where their drawing lands.
#pragma once

#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/pictures/image_data.h"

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

// Draws in memory, white at first. Without memory it draws nothing.
class VOffscreenPainter final : public VPainter {
 public:
  VOffscreenPainter(int32_t width, int32_t height, int16_t depth = 0);  // 0: that of the screen
  ~VOffscreenPainter() override { ReleasePort(true); }

  int32_t GetOffscreenWidth() const override { return fWidth; }
  int32_t GetOffscreenHeight() const override { return fHeight; }

  std::unique_ptr<VPictData> MakePicture();  // of what was drawn; null when memory is short

 private:
  int32_t fWidth, fHeight;
  OwnedWorld fWorld;
};

// Measures texts. What it draws never shows.
class VComputingPainter final : public VPainter {
 public:
  VComputingPainter();
  ~VComputingPainter() override { ReleasePort(true); }

 private:
  OwnedWorld fWorld;
};

}  // namespace zv
