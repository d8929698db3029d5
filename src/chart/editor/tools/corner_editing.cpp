/*
 * Lets the corners of a polygon be dragged one at a time. CornerEditing keeps a copy of the
 * polygon, shown through the area while the document's selection is emptied; a press near a corner
 * runs a CornerDrag on a further copy. A finished drag that stays on the page is written to the
 * document and the kept copy renewed from it, while other drags leave both as they were.
 */
#include "chart/editor/tools/corner_editing.h"

#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/editor/chart_area.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {
namespace {

class CornerDrag final : public VDragger {
 public:
  CornerDrag(ChartArea& area, const VClic& click, const ChartObject& polygon, size_t corner)
      : VDragger(area.GetCanvas(), click), fArea(area), fPolygon(polygon), fCorner(corner) {}

  const ChartObject& GetPolygon() const { return fPolygon; }

 private:
  void TrackMove(int32_t, int32_t) override {
    fPolygon.As<ChartObject::Polygon>()->points[fCorner] = fArea.ToolPoint(CurrentPoint());
    UpdateBounds(fPolygon);
    fArea.ShowDrawn(std::make_shared<const ChartObject>(fPolygon));
  }

  ChartArea& fArea;
  ChartObject fPolygon;
  const size_t fCorner;
};

}  // namespace

bool CornerEditing::IsFor(const ChartObject& object) {
  // Whole turns count as none: 0, 360 and -360 all pass.
  return object.Kind() == ChartObjectKind::kPolygon && object.rotation % 360 == 0;
}

CornerEditing::CornerEditing(ChartArea& area, const ChartObject& polygon)
    : fArea(area), fPolygon(std::make_shared<const ChartObject>(polygon)) {
  fArea.GetDocument().Select({});
  fArea.ShowDrawn(fPolygon);
}

CornerEditing::~CornerEditing() { fArea.ShowDrawn(nullptr); }

const std::vector<DocPoint>& CornerEditing::Corners() const {
  return fPolygon->As<ChartObject::Polygon>()->points;
}

bool CornerEditing::IsOnPage() const {
  const ChartObjectRef object = fArea.GetDocument().Find(fPolygon->id, false);
  return object && IsSameObject(*object, *fPolygon);
}

bool CornerEditing::Press(VClic& click, DocPoint point) {
  // Five pixels on the screen whatever the zoom: at twofold zoom that is 2.5 pixels' worth of page
  // units.
  const double near = 5 * kUnitsPerPixel / fArea.GetCanvas().GetZoom();
  const auto corner = std::ranges::find_if(Corners(), [&](DocPoint one) {
    return std::abs(double(one.h) - point.h) <= near && std::abs(double(one.v) - point.v) <= near;
  });
  if (corner == Corners().end()) return false;
  // The area may go away while the mouse is tracked or the refusal is shown; after that fArea must
  // not be touched, and the press counts as used.
  const FrameRef area(&fArea);
  CornerDrag drag(fArea, click, *fPolygon, static_cast<size_t>(corner - Corners().begin()));
  const bool isDone = drag.Run();
  if (!area) return true;
  if (isDone &&
      !fArea.GetDocument().StayOnPage({std::make_shared<const ChartObject>(drag.GetPolygon())})) {
    fArea.RefuseOffPage();
    if (!area) return true;
  } else if (isDone) {
    ChartChange change(fArea.GetDocument(), ChartUndoKind::kMoveEnd);
    if (ChartObject* object = change.Edit(ObjectId(fPolygon->id))) {
      *object = drag.GetPolygon();
      fPolygon = std::make_shared<const ChartObject>(*object);
    }
  }
  // After a refused or broken-off drag this is still the old polygon, so the corner jumps back.
  fArea.ShowDrawn(fPolygon);
  return true;
}

void CornerEditing::Draw(const PagePlace& place) const {
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  PenNormal();
  for (const DocPoint corner : Corners()) {
    constexpr int16_t kHalf = 3;
    // The half width is added after the conversion to the port, so the size of a handle does not
    // depend on the zoom.
    const Point at = place.ToPort(corner);
    const Rect handle{int16_t(at.v - kHalf), int16_t(at.h - kHalf), int16_t(at.v + kHalf),
                      int16_t(at.h + kHalf)};
    EraseRect(&handle);
    FrameRect(&handle);
  }
}

}  // namespace zv
