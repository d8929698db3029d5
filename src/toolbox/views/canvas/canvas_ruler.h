// The rulers of a canvas, below and beside it. They count from the corner of the page, and show
// what is being dragged, and signs by which some objects can be dragged.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "toolbox/views/frames/view.h"

namespace zv {

class CanvasModel;
class VCanvas;

enum class CanvasUnit : uint8_t { kPoints, kCentimetres, kInches };

struct RulerTick {
  double place = 0;  // on the page
  std::string label = {};
};
// Those between two places of the page, as close as the zoom has room for.
std::vector<RulerTick> ListRulerTicks(CanvasUnit unit, double zoom, int32_t from, int32_t to);

class VCanvasRuler final : public VView {
 public:
  static constexpr int32_t kHeight = 16, kWidth = 40;

  VCanvasRuler(VView* parent, VCanvas& canvas, CanvasModel& model, bool isVertical);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

 private:
  void DrawTicks(VPainter& painter);
  void DrawDragged(VPainter& painter);
  void DrawSigns(VPainter& painter);

  VCanvas& fCanvas;
  CanvasModel& fModel;
  const bool fIsVertical;
};

}  // namespace zv
