/*
 * Draws the rulers beside the canvas and the corner from which their zero point is dragged. Follow
 * takes a snapshot of zero point, zoom and mouse, and Draw works from it, so a change of these
 * shows only after Follow. RulerOrigin tracks a drag with OriginDrag, stores the new zero point in
 * the page settings as a distance right and down from the page's top left corner, and then has the
 * rulers follow.
 */
#include "chart/editor/view/page_ruler.h"

#include <cmath>
#include <string>

#include "chart/editor/chart_area.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {
namespace {

constexpr int32_t kWhite = 0xFFFFFF, kInk = 0x606060, kMouse = 0x4040E0, kEdge = 0xB0B0B0;

// White, with a line towards the page.
void DrawGround(VPainter& painter, const VRect& area, bool hasRightEdge, bool hasLowerEdge) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineWidth(1);
  painter.SetFillColor(kWhite);
  painter.FillRect(area);
  painter.SetLineColor(kEdge);
  const int32_t right = area.GetRight() - 1, bottom = area.GetBottom() - 1;
  if (hasRightEdge) painter.DrawLine(right, 0, right, bottom + 1);
  if (hasLowerEdge) painter.DrawLine(0, bottom, right + 1, bottom);
}

// Lines across the page follow the mouse.
class OriginDrag final : public VDragger {
 public:
  OriginDrag(RulerOrigin& source, const VClic& click, ChartArea& area)
      : VDragger(source, click), fSource(source), fArea(area) {}

  // Nothing: it came back to where it was taken.
  std::optional<VPoint> GetPlace() const {
    // Over the corner again, the drag has no place; HandleClick then puts the zero point back.
    const bool isHome = fSource.ContainsLocalPoint(CurrentPoint());
    return isHome ? std::nullopt : std::optional(InCanvas());
  }

 private:
  VPoint InCanvas() const {
    VPoint point = CurrentPoint();
    VFrame::ConvertPoint(fSource, &fArea.GetCanvas(), point);
    return point;
  }
  void TrackMove(int32_t, int32_t) override {
    VCanvas& canvas = fArea.GetCanvas();
    const DocPoint point = fArea.ToolPoint(InCanvas());
    // An empty rectangle turns the point from ToolPoint into pixels, so the lines stand where the
    // zero point would go.
    const VRect place = fArea.ToPage(RectBetween(point, point)), page = fArea.GetPage();
    canvas.ShowDrag({}, {{true, place.GetX(), page.GetY(), page.GetBottom()},
                         {false, place.GetY(), page.GetX(), page.GetRight()}});
    fArea.FollowInRulers();
  }
  void EndTracking() override { fArea.GetCanvas().ShowDrag({}); }

  RulerOrigin& fSource;
  ChartArea& fArea;
};

}  // namespace

PageRuler::PageRuler(ChartArea& area, bool isUpright)
    : VView(&area), fArea(area), fIsUpright(isUpright) {}

PageRuler::Shown PageRuler::GetShown() const {
  const VCanvas& canvas = fArea.GetCanvas();
  const DocPoint& origin = fArea.GetDocument().settings.rulerOrigin;
  const VPoint zero = canvas.ToView(VPoint(PixelsOfUnits(origin.h), PixelsOfUnits(origin.v)));
  int32_t h, v;
  canvas.GetMouseLocal(h, v);
  // Outside the canvas the mouse counts as -1, for which Draw leaves out the mark.
  const bool isInside = h >= 0 && v >= 0 && h < canvas.GetWidth() && v < canvas.GetHeight();
  return {.start = fIsUpright ? zero.GetY() : zero.GetX(),
          .zoom = canvas.GetZoom(),
          .mouse = !isInside    ? -1
                   : fIsUpright ? v
                                : h};
}

void PageRuler::Follow() {
  if (GetShown() == fShown) return;
  fShown = GetShown();
  Refresh(Redraw::kLater);
}

void PageRuler::DrawTick(VPainter& painter, int32_t at, int32_t length) const {
  // Ticks grow from the edge that faces the page.
  if (fIsUpright)
    painter.DrawLine(fWidth - length, at, fWidth - 1, at);
  else
    painter.DrawLine(at, fHeight - length, at, fHeight - 1);
}

// Halves first, each with a shorter tick.
void PageRuler::DrawParts(VPainter& painter, double from, double to, int32_t count,
                          int32_t level) const {
  constexpr int32_t kLengths[] = {8, 5, 2};
  constexpr double kLeastGap = 3;
  // The gap (to - from) / count is the same at each level, so the parts of a step are drawn all or
  // not at all: 16 parts in 32 pixels give 2, and none is drawn.
  if (count < 2 || (to - from) / count < kLeastGap) return;
  // 8 parts are halved three times, with ticks of 8, 5 and 2; 10 are halved once and then split
  // into 5 with the shortest ticks.
  const int32_t parts = count % 2 == 0 ? 2 : count;
  const int32_t length = parts == 2 ? kLengths[std::min(level, 2)] : kLengths[2];
  for (int32_t i = 0; i < parts; ++i) {
    const double start = from + (to - from) * i / parts, end = from + (to - from) * (i + 1) / parts;
    // The tick at the start belongs to the level above, or to Draw.
    if (i > 0) DrawTick(painter, static_cast<int32_t>(std::lround(start)), length);
    DrawParts(painter, start, end, count / parts, level + 1);
  }
}

// As it was when it was last followed: perhaps only a piece is drawn, and the rest stays.
void PageRuler::Draw(VPainter& painter) {
  constexpr double kLeastLabel = 32, kTextSize = 9;
  const PageSettings& settings = fArea.GetDocument().settings;
  DrawGround(painter, VRect(0, 0, fWidth, fHeight), fIsUpright, !fIsUpright);

  double step = std::max(settings.rulerStep, kUnitsPerPixel) * fShown.zoom / kUnitsPerPixel;
  int32_t label = std::max<int32_t>(settings.rulerLabel, 1);
  // Step and label double together: 10 pixels labelled by 1 become 40 labelled by 4.
  for (; step < kLeastLabel; step *= 2) label *= 2;
  painter.SetLineColor(kInk);
  painter.SetFontByIndex(kSmallMenuFont);
  painter.SetTextSize(kTextSize);
  const int32_t length = fIsUpright ? fHeight : fWidth;
  // The last label at or before the visible edge: with start -100 and step 40 it is 2, at -20,
  // whose parts and text may reach into view.
  const auto first = static_cast<int32_t>(std::floor(-fShown.start / step));
  for (int32_t i = first; fShown.start + i * step < length; ++i) {
    // Worked out afresh from i, so rounding doesn't add up along the ruler.
    const double at = fShown.start + i * step;
    const auto place = static_cast<int32_t>(std::lround(at));
    DrawTick(painter, place, fIsUpright ? fWidth : fHeight);
    DrawParts(painter, at, at + step, settings.rulerParts, 0);
    VStr<15> text;
    text.FromPString(PStr<15>(std::to_string(std::abs(i * label))));
    const VRect box =
        fIsUpright ? VRect(1, place + 1, fWidth - 2, 11) : VRect(place + 3, 0, 40, 10);
    DrawTextInRect(painter, text, kAlignStart, kAlignCenter, &box);
  }
  if (fShown.mouse < 0) return;
  painter.SetLineColor(kMouse);
  DrawTick(painter, fShown.mouse, fIsUpright ? fWidth : fHeight);
}

// --- Where they begin ---

RulerOrigin::RulerOrigin(ChartArea& area) : VView(&area), fArea(area) {}

void RulerOrigin::Draw(VPainter& painter) {
  constexpr int32_t kArm = 4;
  const int32_t h = fWidth / 2, v = fHeight / 2 - 1;
  DrawGround(painter, VRect(0, 0, fWidth, fHeight), true, true);
  if (fArea.GetDocument().settings.rulerOriginIsLocked) return;
  painter.SetLineColor(kInk);
  painter.DrawLine(h - kArm, v, h + kArm, v);
  painter.DrawLine(h, v - kArm, h, v + kArm);
}

bool RulerOrigin::HandleClick(VClic& click) {
  if (!fArea.IsEditable() || fArea.GetDocument().settings.rulerOriginIsLocked) return true;
  // The area may be gone when the drag ends, so this is asked before fArea is used again.
  const FrameRef area(&fArea);
  OriginDrag drag(*this, click, fArea);
  if (!drag.Run() || !area) return true;
  ChartDocument& document = fArea.GetDocument();
  DocPoint& origin = document.settings.rulerOrigin;
  const DocPoint before = origin;
  if (const auto place = drag.GetPlace()) {
    const VCanvas& canvas = fArea.GetCanvas();
    const DocPoint point = fArea.ToolPoint(*place);
    const DocRect& page = document.GetSize().extent;
    // Each direction is set on its own: a drop above the canvas but within its width moves the
    // zero point only sideways.
    if (place->GetX() > 0 && place->GetX() < canvas.GetWidth())
      origin.h = AddUnits(point.h, -int64_t{page.left});
    if (place->GetY() > 0 && place->GetY() < canvas.GetHeight())
      origin.v = AddUnits(page.top, -int64_t{point.v});
  } else {
    // Back to the page's top left corner.
    origin = {};
  }
  // A drag that ends at the old value leaves the document unmarked.
  if (!(origin == before)) document.MarkChanged();
  fArea.FollowInRulers();
  return true;
}

}  // namespace zv
