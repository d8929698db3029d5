// The rulers along a page, in points from where its own rulers begin. A mark follows the mouse.
#pragma once

#include "chart/document/chart_units.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class ChartArea;

class PageRuler final : public VView {
 public:
  static constexpr int32_t kWidth = 30, kHeight = 16;  // of the upright one, and of the other

  PageRuler(ChartArea& area, bool isUpright);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic&) override { return true; }
  void Follow();  // page, zoom and mouse

 private:
  struct Shown {
    int32_t start = 0;  // where the ruler's 0 is
    double zoom = 1;
    int32_t mouse = -1;
    bool operator==(const Shown&) const = default;
  };
  Shown GetShown() const;
  void DrawTick(VPainter& painter, int32_t at, int32_t length) const;
  void DrawParts(VPainter& painter, double from, double to, int32_t count, int32_t level) const;

  ChartArea& fArea;
  const bool fIsUpright;
  Shown fShown;
};

// Where the rulers meet. Dragged onto the page it is their 0; let go here, they begin with the
// page.
class RulerOrigin final : public VView {
 public:
  explicit RulerOrigin(ChartArea& area);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

 private:
  ChartArea& fArea;
};

}  // namespace zv
