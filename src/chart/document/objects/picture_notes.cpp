/*
 * Records objects into a picture with QuickDraw comments around them, so that a reader can take
 * them as text, polygon, arrow, group or turned shape. DrawWithNotes picks a way by the kind, and
 * groups come back to it for each member that isn't hidden. Turned rectangles, arcs and images are
 * recorded twice: level inside a StTurnNote, for those who turn it themselves, and as they look
 * between kForScreensBegins and kForScreensEnds. A comment that begins something needs the one
 * that ends it, in nested order.
 */
#include "chart/document/objects/picture_notes.h"

#include <algorithm>

#include "chart/document/objects/image_drawing.h"
#include "chart/document/objects/object_outline.h"
#include "chart/document/text/page_text.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_smooth.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

enum Note : int16_t {
  kGroupBegins = 140,
  kGroupEnds = 141,
  kTextBegins = 150,
  kTextEnds = 151,
  kTextCentre = 154,
  kPolygonBegins = 160,
  kPolygonEnds = 161,
  kPolygonIsClosed = 165,
  kArrowAtEnd = 170,
  kArrowAtStart = 171,
  kArrowsAtBoth = 172,
  kArrowEnds = 173,
  kForScreensBegins = 190,  // printers know better already
  kForScreensEnds = 191,
  kTurnBegins = 200,
  kTurnEnds = 201,
  kTurnCentre = 202,
};

void Tell(Note note, const ByteWriter& data = ByteWriter()) {
  // PicComment copies the bytes into the picture, so the handle can go at the end of the function.
  // Comments without data pass a null handle and a size of 0.
  const OwnedHandle bytes(data.Size() ? NewHandleOf(data.Data(), data.Size()) : nullptr);
  PicComment(note, static_cast<int16_t>(data.Size()), bytes.get());
}

int16_t ClockwiseAngle(int32_t degrees) {
  // Objects count counter-clockwise, the comments clockwise from 0 to 359. So 30 becomes 330 and
  // -30 becomes 30; adding 360 lifts a negative remainder.
  return static_cast<int16_t>((-degrees % 360 + 360) % 360);
}

// Nothing is seen of it, but readers of the picture know the place.
void PutPen(Point at) {
  PenSize(0, 0);
  MoveTo(at.h, at.v);
  Line(0, 0);
  PenSize(1, 1);
}

void TellDistances(Note note, double down, double right) {
  ByteWriter data;
  data.U32(static_cast<uint32_t>(X2Fix(down)));
  data.U32(static_cast<uint32_t>(X2Fix(right)));
  Tell(note, data);
}

double WidthInPixels(const LineStyle& line) {
  return double(std::max<int16_t>(line.width, kPixelWidth / 2)) / kPixelWidth;
}

void UseInk(const FillRecord& ink, int16_t mode) {
  const RGBColor colour = ColourOfPacked(ink.colour);
  const Pattern pattern = ink.Ink();
  RGBForeColor(&colour);
  PenPat(&pattern);
  PenMode(mode);
}

// --- Shapes of their own kind, where all others draw polygons with many corners ---

struct LevelShape {
  Rect box;
  int16_t corner = 0;  // diameter
  const ChartObject::Arc* arc = nullptr;

  void Draw(GrafVerb verb, int16_t outward) const {
    Rect place = box;
    // QuickDraw frames inside the rectangle. Growing it by half the pen puts the middle of the
    // line on the edge: a pen of 5 pixels moves it out by 2.
    InsetRect(&place, static_cast<int16_t>(-outward), static_cast<int16_t>(-outward));
    const bool frames = verb == kVerbFrame;
    if (!arc && corner == 0) return (frames ? FrameRect : PaintRect)(&place);
    if (!arc) return (frames ? FrameRoundRect : PaintRoundRect)(&place, corner, corner);
    // A whole arc needs no angles. For others QuickDraw counts clockwise from twelve o'clock,
    // while arcs here count counter-clockwise from three: a start of 0 becomes 450, the same as
    // 90, and an extent of 90 becomes -90.
    if (arc->IsWhole()) return (frames ? FrameOval : PaintOval)(&place);
    (frames ? FrameArc : PaintArc)(&place, static_cast<int16_t>(450 - arc->start),
                                   static_cast<int16_t>(-arc->extent));
  }
};

// Only for arcs and rectangles: what isn't an arc is taken for a rectangle.
LevelShape LevelShapeOf(const ChartObject& object, const PagePlace& place) {
  LevelShape shape{.box = place.ToPort(object.bounds)};
  if (const auto* arc = object.As<ChartObject::Arc>()) {
    shape.arc = arc;
    // FrameArc and PaintArc want the rectangle of the whole oval, so it comes from the middle and
    // the radii, whatever part is drawn.
    shape.box = place.ToPort(
        DocRect{AddUnits(arc->centre.v, arc->radiusV), AddUnits(arc->centre.h, -arc->radiusH),
                AddUnits(arc->centre.v, -arc->radiusV), AddUnits(arc->centre.h, arc->radiusH)});
  } else if (const int32_t radius = object.As<ChartObject::Rectangle>()->cornerRadius; radius > 0) {
    shape.corner = PixelsOfUnits(2 * int64_t{radius});
  }
  // QuickDraw rectangles leave out the pixels at their right and bottom coordinates. From 10 to 20
  // would fill 10 columns; one more takes in column 20.
  ++shape.box.right;
  ++shape.box.bottom;
  return shape;
}

void DrawLevelShape(const ChartObject& object, const PagePlace& place, int16_t mode) {
  const LevelShape shape = LevelShapeOf(object, place);
  // The fill comes first, as the line lies half over it.
  if (const FillRecord& fill = *FillOf(object); fill.IsDrawn()) {
    UseInk(fill, mode);
    shape.Draw(kVerbPaint, 0);
  }
  if (const LineStyle& line = *LineOf(object); line.IsDrawn()) {
    const int pen = SetExactPen(WidthInPixels(line));
    UseInk(line, mode);
    shape.Draw(kVerbFrame, static_cast<int16_t>(pen / 2));
    SetExactPen(1);
  }
  PenNormal();
}

void DrawShape(const ChartObject& object, const ObjectDrawing& drawing) {
  if (object.rotation % 360 == 0) return DrawLevelShape(object, drawing.place, kPatCopy);
  {
    // The block ends the turn before the version for screens follows; otherwise that one, turned
    // already, would be turned again.
    const StTurnNote turn(drawing.place.ToPort(object.bounds), object.rotation);
    DrawLevelShape(object, drawing.place, kModeNothing);
  }
  Tell(kForScreensBegins);
  DrawObject(object, drawing);
  Tell(kForScreensEnds);
}

// --- Lines ---

// The corners as a way of lines: a polygon that others can go on editing.
void DrawPolygon(const ChartObject& object, const ObjectDrawing& drawing) {
  const auto& polygon = *object.As<ChartObject::Polygon>();
  // OutlineOf has turned the corners already, so a polygon needs no StTurnNote.
  const std::vector<DocPoint> points = OutlineOf(object).points;
  Tell(kPolygonBegins);
  if (polygon.isClosed) Tell(kPolygonIsClosed);
  if (polygon.line.IsDrawn())
    SetExactPen(WidthInPixels(polygon.line));
  else
    PenSize(0, 0);
  UseInk(polygon.line, kModeNothing);
  const auto place = [&](DocPoint point) { return drawing.place.ToPort(point); };
  if (!points.empty()) MoveTo(place(points.front()).h, place(points.front()).v);
  for (const DocPoint point : points) LineTo(place(point).h, place(point).v);
  if (polygon.isClosed && !points.empty()) LineTo(place(points.front()).h, place(points.front()).v);
  SetExactPen(1);
  PenNormal();
  DrawObject(object, drawing);
  Tell(kPolygonEnds);
}

void DrawLine(const ChartObject& object, const ObjectDrawing& drawing) {
  // Indexed by the ends: 1 is the start, 2 the end, 3 both. The entry at 0 only fills the place,
  // as the test below lets through 1 to 3.
  constexpr Note kArrows[] = {kArrowEnds, kArrowAtStart, kArrowAtEnd, kArrowsAtBoth};
  const auto& line = *object.As<ChartObject::Line>();
  if (line.line.IsDrawn() && line.arrowhead == 1 && line.ends >= 1 && line.ends <= 3) {
    const std::vector<DocPoint> ends = OutlineOf(object).points;
    const Point from = drawing.place.ToPort(ends[0]), to = drawing.place.ToPort(ends[1]);
    Tell(kArrows[line.ends]);
    PenSize(0, 0);
    MoveTo(from.h, from.v);
    LineTo(to.h, to.v);
    PenSize(1, 1);
    Tell(kArrowEnds);
  }
  DrawObject(object, drawing);
}

// --- Texts and images ---

// Recorded, but nobody sees it who doesn't know the comments around it.
void DrawUnseen(const ChartObject& object, const ObjectDrawing& drawing) {
  ClipSaver clip;
  clip.ClipTo(Rect{});
  DrawImage(object, drawing);
}

// Images go the way of DrawShape, but here an empty clip hides the level one instead of a pen
// mode.
void DrawTurnedImage(const ChartObject& object, const ObjectDrawing& drawing) {
  {
    const StTurnNote turn(drawing.place.ToPort(object.bounds), object.rotation);
    DrawUnseen(object, drawing);
  }
  Tell(kForScreensBegins);
  DrawObject(object, drawing);
  Tell(kForScreensEnds);
}

void TellTextBegins(const ChartObject& object) {
  constexpr uint8_t kLeft = 1, kCentred = 2, kRight = 3;
  const int8_t justification = object.As<ChartObject::Text>()->justification;
  const int16_t angle = ClockwiseAngle(object.rotation);
  ByteWriter data;
  data.U8(justification == 0 ? kLeft : justification == 1 ? kCentred : kRight);
  data.U8(0);
  // The angle goes in twice, as whole degrees and as Fixed: 330 is 0x014A here and 0x014A0000
  // below.
  data.U16(static_cast<uint16_t>(angle));
  data.U8(1);
  data.U8(0);
  data.U32(static_cast<uint32_t>(angle) << 16);
  data.Zeros(2);
  Tell(kTextBegins, data);
}

// From the start of the first line to the middle that the text is turned around.
void TellTextCentre(const ChartObject& object, const Rect& box) {
  const OwnedTextRecord record = MakeTextRecord(object, box);
  if (!record) return;
  TextStyle style;
  int16_t height = 0, ascent = 0;
  TEGetStyle(0, &style, &height, &ascent, record.get());
  // Where the first character starts depends on the justification, so the laid out text is asked.
  // With a box 100 high and 200 wide, an ascent of 12 and a first character 4 from the left, the
  // middle is 38 below the pen and 96 to its right.
  const int16_t left = TEGetPoint(0, record.get()).h;
  PutPen({static_cast<int16_t>(box.top + ascent), left});
  TellDistances(kTextCentre, (box.bottom - box.top) / 2.0 - ascent,
                (box.right - box.left) / 2.0 - (left - box.left));
}

void DrawText(const ChartObject& object, const ObjectDrawing& drawing) {
  // Whoever plays pictures takes the comments of texts with a quarter turn for a single line.
  const bool isTurned = object.rotation % 360 != 0;
  if (isTurned && object.rotation % 90 == 0) return DrawTurnedImage(object, drawing);
  TellTextBegins(object);
  DrawObject(object, drawing);
  if (isTurned) {
    TellTextCentre(object, drawing.place.ToPort(object.bounds));
    DrawUnseen(object, drawing);
  }
  Tell(kTextEnds);
}

void DrawGroup(const ChartObjectList& members, const ObjectDrawing& drawing) {
  Tell(kGroupBegins);
  for (const ChartObjectRef& member : members)
    if (!member->isHidden) DrawWithNotes(*member, drawing);
  Tell(kGroupEnds);
}

}  // namespace

void DrawWithNotes(const ChartObject& object, const ObjectDrawing& drawing) {
  // The copy with hasNotes off goes to DrawObject and to the members of a group.
  ObjectDrawing plain = drawing;
  plain.hasNotes = false;
  switch (object.Kind()) {
    case ChartObjectKind::kText: return DrawText(object, plain);
    case ChartObjectKind::kPicture:
    case ChartObjectKind::kBitmap:
      if (object.rotation % 360 != 0) return DrawTurnedImage(object, plain);
      break;
    case ChartObjectKind::kRectangle:
    case ChartObjectKind::kArc: return DrawShape(object, plain);
    case ChartObjectKind::kPolygon: return DrawPolygon(object, plain);
    case ChartObjectKind::kLine: return DrawLine(object, plain);
    case ChartObjectKind::kGroup: return DrawGroup(*MembersOf(object), plain);
    default: break;
  }
  DrawObject(object, plain);
}

StTurnNote::StTurnNote(const Rect& box, int32_t degrees) {
  // The distances count from the pen, so it has to stand at the top left before they are told, and
  // the centre goes out before the turn begins.
  PutPen({box.top, box.left});
  TellDistances(kTurnCentre, (box.bottom - box.top) / 2.0, (box.right - box.left) / 2.0);
  const int16_t angle = ClockwiseAngle(degrees);
  ByteWriter data;
  data.U16(0);
  data.U16(static_cast<uint16_t>(angle));
  data.U32(static_cast<uint32_t>(angle) << 16);
  Tell(kTurnBegins, data);
}

StTurnNote::~StTurnNote() { Tell(kTurnEnds); }

}  // namespace zv
