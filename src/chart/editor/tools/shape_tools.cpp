/*
 * Turns mouse and key input into new shapes on the page. DragNewShape runs a ShapeDrag from press
 * to release, while PolygonDrawing collects corners over several presses until Finish. Both show
 * the unfinished shape through the area's ShowDrawn, take that away at the end, and hand the
 * result to InsertDrawn. Distances are worked out in 64 bits, as two 32-bit places can lie further
 * apart than 32 bits hold.
 */
#include "chart/editor/tools/shape_tools.h"

#include <algorithm>
#include <cstdlib>

#include "chart/document/objects/common_looks.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/editor/chart_area.h"
#include "platform/ui/ui_events.h"
#include "toolbox/core/keys.h"
#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

int32_t Signed(int64_t size, int64_t like) { return static_cast<int32_t>(like < 0 ? -size : size); }

// No object is longer than that.
DocPoint Limited(DocPoint anchor, DocPoint point) {
  const auto limit = [](int32_t from, int32_t to) {
    // Each direction is limited by itself, so a slanted line that is too long may change its
    // angle.
    return AddUnits(from, std::clamp<int64_t>(int64_t{to} - from, -kLongestSide, kLongestSide));
  };
  return {limit(anchor.v, point.v), limit(anchor.h, point.h)};
}

// A key that switches something on, and off again when it is pressed once more.
class KeyedSwitch {
 public:
  explicit KeyedSwitch(int key) : fKey(key) {}

  void Follow() {
    KeyMap keys;
    GetKeys(keys);
    // Key 9 is bit 1 of byte 1, as 9 / 8 and 9 % 8 are both 1.
    const bool isDown = keys[fKey / 8] >> fKey % 8 & 1;
    // Toggles on the change from up to down, so a key that is held down over many calls switches
    // once.
    fIsOn ^= isDown && !fIsDown;
    fIsDown = isDown;
  }
  bool IsOn() const { return fIsOn; }

 private:
  const int fKey;
  bool fIsDown = false, fIsOn = false;
};

// The far corner follows the mouse; shift makes squares and circles. After H the width stays as it
// is, after V the height, until the key is pressed again.
class ShapeDrag final : public VDragger {
 public:
  ShapeDrag(ChartArea& area, const VClic& click, DocPoint from)
      : VDragger(area.GetCanvas(), click), fArea(area), fFrom(from), fTo(from) {
    SetListener(area.GetScroller(), true, true);
  }

  bool HasSize() const {
    const bool isLine = fArea.GetTool() == kLineTool;
    // A level line is still a line, but a rectangle or oval without width or height is nothing to
    // insert.
    return isLine ? !(fTo == fFrom) : fTo.h != fFrom.h && fTo.v != fFrom.v;
  }
  ChartObject Drawn() const {
    return NewShape(fArea.GetTool(), fFrom, fTo, fArea.GetDocument().settings);
  }

 private:
  void TrackMove(int32_t, int32_t) override {
    DocPoint to = fArea.ToolPoint(CurrentPoint());
    // A held side keeps its last place in fTo. Shift comes afterwards and wins: with the width
    // held at 30 and the height at 80, the shape becomes 80 by 80.
    if (fKeepsWidth.IsOn()) to.h = fTo.h;
    if (fKeepsHeight.IsOn()) to.v = fTo.v;
    if (GetCurrentKeyModifiers() & kShiftModifier) to = Constrained(to);
    fTo = Limited(fFrom, to);
    fArea.ShowDrawn(std::make_shared<const ChartObject>(Drawn()));
  }
  void EndTracking() override { fArea.ShowDrawn(nullptr); }
  // Asked also while the mouse rests.
  bool IsHandedOver() const override {
    fKeepsWidth.Follow();
    fKeepsHeight.Follow();
    return false;
  }

  DocPoint Constrained(DocPoint to) const {
    if (fArea.GetTool() == kLineTool) return Constrain45(fFrom, to);
    const int64_t dh = int64_t{to.h} - fFrom.h, dv = int64_t{to.v} - fFrom.v;
    // The longer side counts: 30 to the right and 80 down becomes 80 each way, in the same
    // quarter.
    const int64_t side = std::max(std::abs(dh), std::abs(dv));
    return {AddUnits(fFrom.v, Signed(side, dv)), AddUnits(fFrom.h, Signed(side, dh))};
  }

  ChartArea& fArea;
  const DocPoint fFrom;
  DocPoint fTo;
  mutable KeyedSwitch fKeepsWidth{4}, fKeepsHeight{9};  // H and V
};

}  // namespace

ChartObject NewShape(ChartTool tool, DocPoint from, DocPoint to, const PageSettings& settings) {
  const DocRect bounds = RectBetween(from, to);
  ChartObject object = tool == kLineTool      ? MakeLine(from, to)
                       : tool == kOvalTool    ? MakeArc(bounds)
                       : tool == kRoundedTool ? MakeRectangle(bounds, settings.cornerRadius)
                                              : MakeRectangle(bounds);
  UseSettings(object, settings);
  return object;
}

ChartObject NewShapeAround(ChartTool tool, DocPoint middle, const PageSettings& settings) {
  constexpr int32_t kHalf = 50 * kUnitsPerPixel;
  // Vertical units grow upwards, so this runs from the top left to the bottom right, 100 pixels
  // each way.
  const DocPoint from{AddUnits(middle.v, kHalf), AddUnits(middle.h, -kHalf)},
      to{AddUnits(middle.v, -kHalf), AddUnits(middle.h, kHalf)};
  if (tool != kPolygonTool) return NewShape(tool, from, to, settings);
  ChartObject triangle = MakePolygon({{to.v, from.h}, {from.v, middle.h}, to}, true);
  UseSettings(triangle, settings);
  return triangle;
}

DocPoint Constrain45(DocPoint anchor, DocPoint point) {
  constexpr double kNearDiagonal = 0.6;
  const int64_t dh = int64_t{point.h} - anchor.h, dv = int64_t{point.v} - anchor.v;
  const int64_t across = std::abs(dh), up = std::abs(dv), differ = std::abs(across - up);
  // Diagonal while the shorter way is more than 0.4 of the longer: 100 across and 50 up differ by
  // 50, less than 60, and become 100 each; 100 across and 30 up differ by 70 and become level.
  if (double(differ) < kNearDiagonal * double(std::max(across, up))) {
    const int64_t side = std::max(across, up);
    return {AddUnits(anchor.v, Signed(side, dv)), AddUnits(anchor.h, Signed(side, dh))};
  }
  return across < up ? DocPoint{point.v, anchor.h} : DocPoint{anchor.v, point.h};
}

void DragNewShape(ChartArea& area, VClic& click, DocPoint from) {
  const FrameRef self(&area);
  ShapeDrag drag(area, click, from);
  const bool isDone = drag.Run();
  // The area may have gone during the drag; HasSize and Drawn both use it, so self is asked first.
  if (self && isDone && drag.HasSize()) area.InsertDrawn(drag.Drawn());
}

// --- Polygons ---

DocPoint PolygonDrawing::Next(DocPoint point) const {
  const DocPoint last = fCorners.back();
  if (GetCurrentKeyModifiers() & kShiftModifier) point = Constrain45(last, point);
  return Limited(last, point);
}

void PolygonDrawing::Show(DocPoint next) {
  std::vector<DocPoint> corners = fCorners;
  corners.push_back(next);
  ChartObject shown = MakePolygon(std::move(corners), false);
  UseSettings(shown, fArea.GetDocument().settings);
  // The fill is taken away just while the polygon is being drawn; Finish leaves what the settings
  // give.
  FillOf(shown)->kind = kNoStyle;
  fArea.ShowDrawn(std::make_shared<const ChartObject>(std::move(shown)));
}

void PolygonDrawing::FollowMouse(DocPoint point) { Show(Next(point)); }

bool PolygonDrawing::Press(DocPoint point) {
  const double near = 3 * kUnitsPerPixel / fArea.GetCanvas().GetZoom();
  const DocPoint next = Next(point), first = fCorners.front();
  // A second press on the last corner ends the polygon without adding the corner again. While
  // there is a single corner, such a press changes nothing and the drawing goes on.
  if (next == fCorners.back() && fCorners.size() > 1) return Finish(false), false;
  const bool closes = fCorners.size() > 2 && std::abs(double(next.h) - first.h) <= near &&
                      std::abs(double(next.v) - first.v) <= near;
  if (closes) return Finish(true), false;
  if (!(next == fCorners.back())) fCorners.push_back(next);
  Show(next);
  return true;
}

PolygonDrawing::Key PolygonDrawing::HandleKey(const VKeySwitch& key) {
  switch (key.GetKey()) {
    // Without corners, Finish ends the tool and inserts nothing.
    case kEscapeKey: fCorners.clear(); [[fallthrough]];
    case kReturnKey:
    case kEnterKey: Finish(key.HasOptionKey()); return Key::kDone;
    case kDeleteKey:
    case kForwardDeleteKey:
      fCorners.pop_back();
      if (fCorners.empty()) return Finish(false), Key::kDone;
      Show(fCorners.back());
      return Key::kUsed;
    default: return Key::kNotUsed;
  }
}

void PolygonDrawing::Finish(bool isClosed) {
  constexpr size_t kFewest = 3;
  fArea.ShowDrawn(nullptr);
  if (fCorners.size() < kFewest) return fArea.EndTool();
  ChartObject polygon = MakePolygon(std::move(fCorners), isClosed);
  UseSettings(polygon, fArea.GetDocument().settings);
  fArea.InsertDrawn(std::move(polygon));
}

}  // namespace zv
