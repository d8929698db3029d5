// The strip above a page: the chart button, the tools that draw, and at the right the size of the
// page and, in forms, the button for its large window.
#pragma once

#include "chart/document/page_settings.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class ChartArea;

class ToolStrip final : public VView {
 public:
  static constexpr int32_t kHeight = 30;

  explicit ToolStrip(ChartArea& area);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  void MouseMoved(VClic& click, bool entered) override;
  void MouseLeave() override;
  bool GetTip(VString& text) override;

  bool ChooseTool(int32_t tool);  // false: it isn't there, or can't be used now

  VRect RectOf(int32_t button) const;
  VRect ZoomRect() const;

 private:
  // Buttons.
  static constexpr int32_t kNone = -1, kChartButton = 0, kFirstTool = 1,
                           kWindowButton = kFirstTool + kChartTools;

  int32_t ButtonAt(const VPoint& point) const;
  void DrawButton(VPainter& painter, int32_t button);
  void DrawZoom(VPainter& painter);
  void ChooseZoom();
  bool IsShown(int32_t button) const;
  bool IsEnabled(int32_t button) const;

  ChartArea& fArea;
  int32_t fHover = kNone, fPushed = kNone;
};

}  // namespace zv
