/*
 * Draws objects into the current port, from the back to the front. DrawObjects sets the colours
 * and the smoothing and leaves out what is hidden or outside the area; DrawObject then chooses by
 * kind, and calls itself for the members of a group. Shapes and lines go through ToPort, which
 * keeps fractions of pixels, and then through Fill and Frame. Pictures, bitmaps and turned texts
 * are left to the image drawing.
 */
#include "chart/document/objects/object_drawing.h"

#include "chart/document/objects/image_drawing.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/objects/object_outline.h"
#include "chart/document/objects/picture_notes.h"
#include "chart/document/text/page_text.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_smooth.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

using ExactPoints = std::vector<ExactPoint>;

// Vertical places grow upwards in the document and downwards in the port, hence the opposite
// subtraction for v. A point one and a half pixels to the right of the corner lands at at.h + 1.5,
// not on a whole pixel.
ExactPoints ToPort(std::span<const DocPoint> points, const PagePlace& place) {
  ExactPoints exact;
  exact.reserve(points.size() + 1);
  for (const DocPoint point : points)
    exact.push_back({place.at.h + (double(point.h) - place.corner.h) / kUnitsPerPixel,
                     place.at.v + (double(place.corner.v) - point.v) / kUnitsPerPixel});
  return exact;
}

void UseInk(const FillRecord& fill) {
  const RGBColor colour = ColourOfPacked(fill.colour);
  RGBForeColor(&colour);
}

void Fill(const FillRecord& fill, const ExactPoints& points) {
  if (!fill.IsDrawn() || points.size() < 3) return;
  UseInk(fill);
  FillExactPoly(points, fill.Ink());
}

void Frame(const LineStyle& line, ExactPoints points, bool isClosed) {
  if (!line.IsDrawn() || points.empty()) return;
  UseInk(line);
  const Pattern ink = line.Ink();
  PenPat(&ink);
  // Narrower lines are widened to half a pixel on the screen, but only to a sixteenth on paper,
  // where finer lines can be shown.
  const int16_t thinnest = IsDrawingOnPaper() ? kPixelWidth / 16 : kPixelWidth / 2;
  SetExactPen(double(std::max(line.width, thinnest)) / kUnitsPerPixel);
  if (isClosed) points.push_back(points.front());
  FrameExactPoly(points);
  // The pattern and the width would otherwise stay in the port for whatever is drawn next.
  PenNormal();
}

// Upright rectangles have sharp edges.
bool FillUpright(const ChartObject& object, const FillRecord& fill, const PagePlace& place) {
  // False leaves the filling to the caller, as a polygon; rounded or turned rectangles go that
  // way. The caller has to check first that the fill is drawn.
  const auto* rectangle = object.As<ChartObject::Rectangle>();
  if (!rectangle || rectangle->cornerRadius > 0 || object.rotation % 360 != 0) return false;
  Rect box = place.ToPort(object.bounds);
  // A Rect leaves out its right column and bottom row, so it grows by one to fill the pixels on
  // those edges too.
  ++box.right;
  ++box.bottom;
  UseInk(fill);
  const Pattern ink = fill.Ink();
  FillRect(&box, &ink);
  return true;
}

void DrawShape(const ChartObject& object, const PagePlace& place) {
  const FillRecord& fill = *FillOf(object);
  const ObjectOutline outline = OutlineOf(object);
  const ExactPoints corners = ToPort(outline.points, place);
  // The fill comes first, so that the line lies over its edge. A partial arc is filled by another
  // outline than the one its line follows.
  if (fill.IsDrawn() && !FillUpright(object, fill, place)) {
    const auto* arc = object.As<ChartObject::Arc>();
    const bool isWedge = arc && !arc->IsWhole();
    Fill(fill, isWedge ? ToPort(OutlineOf(object, true).points, place) : corners);
  }
  Frame(*LineOf(object), corners, outline.isClosed);
}

void DrawLine(const ChartObject& object, const PagePlace& place) {
  const auto& line = *object.As<ChartObject::Line>();
  if (!line.line.IsDrawn()) return;
  std::vector<DocPoint> ends{line.from, line.to};
  const DocTurn turn(object.bounds.Centre(), object.rotation);
  for (const bool atEnd : {false, true}) {
    // Bit 1 of ends stands for an arrowhead at from, bit 2 for one at to; 3 gives both.
    const bool hasArrow = line.arrowhead == 1 && line.ends & (atEnd ? 2 : 1);
    const auto arrow = hasArrow ? ArrowheadOf(line, atEnd) : std::nullopt;
    if (!arrow) continue;
    // The line stops at the base of the arrowhead, or a thick line would show beside the tip. The
    // base is not turned yet: both ends are turned together after the loop, once each.
    ends[atEnd] = arrow->base;
    const DocPoint corners[] = {turn(arrow->tip), turn(arrow->firstBarb), turn(arrow->secondBarb)};
    Fill(line.line, ToPort(corners, place));
  }
  for (DocPoint& end : ends) end = turn(end);
  Frame(line.line, ToPort(ends, place), false);
}

void FrameText(const ChartObject& object, const PagePlace& place) {
  const LineStyle& frame = object.As<ChartObject::Text>()->frame;
  Frame(frame, ToPort(CornersOf(object), place), true);
}

}  // namespace

Point ChartCorner(const ChartObject& object, const PagePlace& place) {
  return place.ToPort(DocPoint{object.bounds.top, object.bounds.left});
}

void DrawObject(const ChartObject& object, const ObjectDrawing& drawing) {
  if (object.isHidden) return;
  if (drawing.hasNotes) return DrawWithNotes(object, drawing);
  const PagePlace& place = drawing.place;
  switch (object.Kind()) {
    case ChartObjectKind::kUnknown: break;
    case ChartObjectKind::kText:
      if (object.rotation % 360 != 0)
        DrawTurnedObject(object, drawing);
      else
        DrawTextOf(object, place.ToPort(object.bounds));
      FrameText(object, place);
      break;
    case ChartObjectKind::kPicture:
    case ChartObjectKind::kBitmap:
      if (object.rotation % 360 != 0)
        DrawTurnedObject(object, drawing);
      else
        DrawImage(object, drawing);
      break;
    // The rotation is not used: a chart is drawn upright, and ExtentOf counts on that.
    case ChartObjectKind::kChart: object.GetChart()->Draw(ChartCorner(object, place)); break;
    case ChartObjectKind::kRectangle:
    case ChartObjectKind::kPolygon:
    case ChartObjectKind::kArc: DrawShape(object, place); break;
    case ChartObjectKind::kLine: DrawLine(object, place); break;
    case ChartObjectKind::kGroup:
      // Members are not tested against the area again, but hidden ones are still left out, by the
      // first line of this function.
      for (const ChartObjectRef& member : *MembersOf(object)) DrawObject(*member, drawing);
      break;
  }
}

void DrawObjects(const ChartObjectList& objects, const ObjectDrawing& drawing,
                 const DocRect& area) {
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  const StSmoothShapes smooth;
  for (const ChartObjectRef& object : objects)
    if (!object->isHidden && ShowsIn(*object, area)) DrawObject(*object, drawing);
  PenNormal();
}

}  // namespace zv
