/*
 * Draws a canvas's rulers and lets objects be picked up by their signs. Ticks are worked out in
 * page units by ListRulerTicks, and DrawTicks turns them into pixels with the canvas's zoom and
 * the view position of the page's corner. The ruler keeps no state of its own but its direction:
 * each drawing asks the canvas for zoom, unit and dragged place, and the model for its objects. A
 * press near a sign is converted to the canvas's coordinates and handed to the model.
 */
#include "toolbox/views/canvas/canvas_ruler.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/canvas/canvas.h"
#include "toolbox/views/frames/click.h"

namespace zv {
namespace {

constexpr int32_t kTickFrom = 2, kTickTo = 4;
constexpr int32_t kTickColour = 0x606060, kDraggedColour = 0xE8C8A0, kSignColour = 0x0060FC;
constexpr double kTextSize = 9;

struct Scale {
  double unit;   // on the page
  double step;   // from tick to tick, in units
  int labelled;  // every so many have the number of units
};

// Step times labelled has to be a whole number of units, since the labels are rounded to integers.
// In centimetres below 100 % that is 0.5 * 4, a number every 2 cm; from there up it is 0.2 * 5 or
// 0.1 * 10, one every centimetre.
Scale ScaleOf(CanvasUnit unit, double zoom) {
  constexpr double kInch = 72, kCentimetre = kInch / 2.54;
  switch (unit) {
    case CanvasUnit::kPoints: return {1, zoom < 1 ? 20.0 : 10.0, 5};
    case CanvasUnit::kCentimetres:
      if (zoom < 1) return {kCentimetre, 0.5, 4};
      return zoom <= 2 ? Scale{kCentimetre, 0.2, 5} : Scale{kCentimetre, 0.1, 10};
    case CanvasUnit::kInches: break;
  }
  const int parts = zoom < 1 ? 2 : zoom <= 1 ? 4 : 8;
  return {kInch, 1.0 / parts, parts};
}

// Signs of upright lines stand in the ruler below the page, all others beside it.
bool HasSign(const CanvasObject& object, bool isInVerticalRuler) {
  const bool isUpright = object.bounds.GetWidth() == 0 && object.bounds.GetHeight() != 0;
  return !object.sign.empty() && isUpright != isInVerticalRuler;
}

}  // namespace

// Each place is n * way rather than a running sum, so rounding errors don't add up along the
// ruler. Nothing is listed before the page's corner: in points at 100 %, from -50 to 120 starts at
// n = 0 and gives ticks at 0, 10 ... 120, with numbers at 0, 50 and 100.
std::vector<RulerTick> ListRulerTicks(CanvasUnit unit, double zoom, int32_t from, int32_t to) {
  const Scale scale = ScaleOf(unit, zoom);
  const double way = scale.step * scale.unit;
  std::vector<RulerTick> ticks;
  for (auto n = static_cast<int64_t>(std::max(std::ceil(from / way), 0.0)); n * way <= to; ++n) {
    RulerTick tick{n * way};
    if (n % scale.labelled == 0) tick.label = std::to_string(std::lround(n * scale.step));
    ticks.push_back(std::move(tick));
  }
  return ticks;
}

VCanvasRuler::VCanvasRuler(VView* parent, VCanvas& canvas, CanvasModel& model, bool isVertical)
    : VView(parent), fCanvas(canvas), fModel(model), fIsVertical(isVertical) {}

void VCanvasRuler::Draw(VPainter& painter) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFaceRole);
  painter.PaintRectCoords(0, 0, fWidth, fHeight);
  // After the background and before the ticks, so that the ticks and numbers stay readable on the
  // coloured band. The signs come last because they blank out numbers under them.
  DrawDragged(painter);
  painter.PushTextState();
  painter.SetFontByIndex(kSmallMenuFont);
  painter.SetTextSize(kTextSize);
  painter.SetTextColorRGB(kTickColour);
  DrawTicks(painter);
  DrawSigns(painter);
  painter.PopTextState();
}

// The numbers stand in the middle below their tick, or beside it.
void VCanvasRuler::DrawTicks(VPainter& painter) {
  constexpr int32_t kFar = 50;  // a number may begin outside
  const VPoint first = fCanvas.ToPage(VPoint(-kFar, -kFar)),
               last = fCanvas.ToPage(VPoint(fWidth + kFar, fHeight + kFar));
  const CanvasSettings& settings = fCanvas.GetSettings();
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColor(kTickColour);
  const int32_t ascent = painter.GetAscent();
  for (const RulerTick& tick :
       ListRulerTicks(settings.unit, fCanvas.GetZoom(), fIsVertical ? first.GetY() : first.GetX(),
                      fIsVertical ? last.GetY() : last.GetX())) {
    const VPoint corner = fCanvas.ToView(VPoint(0, 0));
    // The distance from the corner is rounded by itself and the corner added afterwards, so
    // scrolling shifts all ticks by the same whole pixels. A tick at 50 with a zoom of 1.5 lies 75
    // pixels from the corner.
    const auto place = static_cast<int32_t>(std::lround(tick.place * fCanvas.GetZoom())) +
                       (fIsVertical ? corner.GetY() : corner.GetX());
    if (fIsVertical) {
      painter.DrawLine(kTickFrom, place, kTickTo, place);
      painter.SetTextPosition(kTickTo + 1, place + ascent / 2);
    } else {
      painter.DrawLine(place, kTickFrom, place, kTickTo);
      painter.SetTextPosition(place - painter.GetTextWidth(tick.label) / 2, kTickFrom + 1 + ascent);
    }
    if (!tick.label.empty()) painter.DrawText(tick.label);
  }
}

void VCanvasRuler::DrawDragged(VPainter& painter) {
  const auto dragged = fCanvas.GetDragged();
  if (!dragged) return;
  const VRect shown = fCanvas.ToView(*dragged);
  painter.SetFillColor(kDraggedColour);
  if (fIsVertical) {
    // A level line has a height of 0 and would leave no mark, hence at least one pixel; the same
    // goes for the width below.
    painter.PaintRectCoords(0, shown.GetY(), fWidth, std::max(shown.GetHeight(), 1));
  } else {
    painter.PaintRectCoords(shown.GetX(), 0, std::max(shown.GetWidth(), 1), fHeight);
  }
}

void VCanvasRuler::DrawSigns(VPainter& painter) {
  constexpr int32_t kLeft = 7, kHalf = 5;
  painter.SetTextColorRGB(0);
  // DrawDragged may have set its own colour, which would otherwise fill the patches behind the
  // signs.
  painter.SetFillColorIndex(kFaceRole);
  for (const CanvasObject& object : fModel.GetObjects()) {
    if (!HasSign(object, fIsVertical)) continue;
    if (!fIsVertical) {
      const int32_t place = fCanvas.ToView(VPoint(object.bounds.GetX(), 0)).GetX();
      painter.SetLineColor(kSignColour);
      // Each row is wider than the one above, which makes a triangle with its tip at the top. The
      // text of the sign is not drawn in this ruler.
      for (int32_t v = 0; v <= kHalf; ++v)
        painter.DrawLine(place - v, kTickTo + v, place + v, kTickTo + v);
      continue;
    }
    const int32_t place = fCanvas.ToView(VPoint(0, object.bounds.GetY())).GetY();
    painter.PaintRectCoords(kTickTo + 1, place - kHalf, fWidth, 2 * kHalf + 1);  // no number here
    painter.SetLineColor(kSignColour);
    for (int32_t h = 0; h <= kHalf; ++h)  // a triangle that points to the page
      painter.DrawLine(kLeft + h, place - h, kLeft + h, place + h);
    painter.SetTextPosition(kLeft + kHalf + 3, place + painter.GetAscent() / 2);
    painter.DrawText(object.sign);
  }
}

bool VCanvasRuler::HandleClick(VClic& click) {
  constexpr int32_t kReach = 5;
  const std::vector<CanvasObject> objects = fModel.GetObjects();
  // From the front to the back, so that of signs that overlap the frontmost object's gets the
  // press.
  for (auto object = objects.rbegin(); object != objects.rend(); ++object) {
    const VPoint place = fCanvas.ToView(VPoint(object->bounds.GetX(), object->bounds.GetY()));
    const int32_t distance =
        fIsVertical ? place.GetY() - click.GetY() : place.GetX() - click.GetX();
    // The distance is in pixels of the view, so the reach of 5 is the same at every zoom.
    if (!HasSign(*object, fIsVertical) || std::abs(distance) > kReach) continue;
    // This changes the click itself. The distance has to be taken before, and the loop has to end
    // after, as the click no longer counts from the ruler.
    ConvertPoint(*this, &fCanvas, click);
    fCanvas.RequestFocus();
    fModel.PressSign(object->key, click);
    break;
  }
  return true;
}

}  // namespace zv
