/*
 * Draws lines, ovals, arcs and polygons with soft edges through cairo or FillSoftly, and keeps the
 * state they need in the port: the smooth flag, the line scale and the fractions of the next
 * polygon's corners. The same state travels as picture comments, which DrawObeyComment puts back
 * into a port. An exact polygon goes straight to the device if nobody else listens; otherwise it
 * becomes a whole-pixel polygon with its fractions sent just ahead, and DrawPolygon joins the two
 * again. The two DrawSmooth functions answer false when the ordinary drawing has to do the work.
 */
#include "platform/draw/draw_smooth.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <set>
#include <utility>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_vectors.h"
#include "platform/draw/soft_shapes.h"

namespace zv {
namespace {

constexpr uint32_t kOurComments = "Zv06"_4;
// Fractions travel as signed bytes in steps of 1/128 pixel. Half a pixel either way is 64, so they
// fit.
constexpr double kFractionsOfPixel = 128;
// Keeps the 16-bit size field of a polygon in range: 8000 points of 4 bytes are 32000, which
// leaves 767 bytes for the header.
constexpr size_t kMostPoints = 8000;  // of one polygon

// When there is no memory for the handle the comment is dropped without a word, and the drawing
// goes on without it.
void SendComment(CGrafPtr port, int kind, const ByteWriter& bytes) {
  const OwnedHandle data(NewHandleOf(bytes.Data(), bytes.Size()));
  if (data) DrawCallComment(port, kind, static_cast<int>(bytes.Size()), data.get());
}

// A note is the 4-byte signature, a 2-byte kind and then the data. ReadDrawNote takes it apart in
// the same order, so the two must change together.
void SendNote(CGrafPtr port, DrawNote note, std::string_view data = {}) {
  ByteWriter bytes;
  bytes.U32(kOurComments);
  bytes.U16(static_cast<uint16_t>(note));
  bytes.Bytes(data);
  SendComment(port, kApplicationComment, bytes);
}

// Nobody else records the drawing, or has procedures of his own for it.
bool HasDeviceAlone(CGrafPtr port) { return !port->procs && !port->recorder; }

// Pages skip the pixel test because they are drawn as vectors; other ports need pixels in memory
// and 32 bits each. `ink` has a meaning only after true: it may stay unset, or hold an ink of
// another mode, after false.
bool IsSmooth(CGrafPtr port, int mode, Ink& ink) {
  if (!port->smooth) return false;
  if (port->kind != PortKind::page) {
    const PixMap& map = **port->map;
    if (!map.baseAddr || DepthOf(map) != 32) return false;
  }
  ink = DrawPortInk(port, mode);
  return ink.mode == kSrcCopy;
}

// The pen has whole pixels and the scale makes up the rest: a width of 2.5 is a pen of 2 with a
// scale of 1.25.
double PenWidth(CGrafPtr port) { return port->penSize.h * port->lineScale; }

// Halves go away from zero, and what exceeds 16 bits stops at the end of the range instead of
// wrapping: 40000 becomes 32767.
int16_t Short(double value) {
  return static_cast<int16_t>(std::clamp<double>(std::lround(value), INT16_MIN, INT16_MAX));
}

// Corners where lines meet at less than 60 degrees are cut.
void SetStroke(cairo_t* cairo, double width, size_t points) {
  constexpr size_t kMany = 64;
  cairo_set_line_width(cairo, width);
  // Square caps lengthen an open line by half its width at both ends, as a square pen does.
  cairo_set_line_cap(cairo, CAIRO_LINE_CAP_SQUARE);
  cairo_set_line_join(cairo, points > kMany ? CAIRO_LINE_JOIN_BEVEL : CAIRO_LINE_JOIN_MITER);
  cairo_set_miter_limit(cairo, 2);
  if (points > kMany) cairo_set_antialias(cairo, CAIRO_ANTIALIAS_FAST);
}

// The fractions count only if there are exactly two for each point, h before v; a set of another
// length is ignored as a whole. `half` leads from the pen's upper left to its middle: pixel 10
// with half 0.5 and fraction 32 gives 10.75.
std::vector<ExactPoint> CornersOf(const std::vector<Point>& points,
                                  const std::vector<int8_t>& fractions, double half) {
  const bool isExact = fractions.size() == 2 * points.size();
  std::vector<ExactPoint> corners;
  corners.reserve(points.size());
  for (size_t i = 0; i < points.size(); ++i) {
    const double h = isExact ? fractions[2 * i] / kFractionsOfPixel : 0;
    const double v = isExact ? fractions[2 * i + 1] / kFractionsOfPixel : 0;
    corners.push_back({points[i].h + half + h, points[i].v + half + v});
  }
  return corners;
}

void AddPath(cairo_t* cairo, const std::vector<ExactPoint>& corners) {
  // Without a current point cairo takes the first line_to as a move_to, so the loop needs no
  // special case for it.
  cairo_new_sub_path(cairo);
  for (const ExactPoint corner : corners) cairo_line_to(cairo, corner.h, corner.v);
}

// What the corners enclose, or the line through them; none: it can't be told as an area.
std::vector<SoftOutline> AreaOf(const std::vector<ExactPoint>& corners, bool frames, bool isClosed,
                                double width) {
  if (frames && corners.size() == 2) return {AreaOfLine(corners[0], corners[1], width)};
  if (frames && !isClosed) return {};
  return AreaAround(corners, width, !frames);
}

// `box` holds the corners.
void DrawCorners(CGrafPtr port, bool frames, const std::vector<ExactPoint>& corners, bool isClosed,
                 Rect box, const Pattern& pattern, const Ink& ink) {
  // A fill gets an edge one pixel wide, half of which lies outside: that is the half pixel by
  // which it reaches beyond its corners.
  const double width = frames ? PenWidth(port) : 1;
  // A corner with miter limit 2 may stick out by a whole line width, and the corners lie half a
  // pen from the points in `box`. Width 2.5 gives a margin of 7.
  const int margin = static_cast<int>(width) * 2 + 3;
  InsetRect(&box, -margin, -margin);
  const bool isPage = port->kind == PortKind::page;
  std::vector<SoftOutline> area;
  // Frames on a page skip this and stay strokes. An empty area sends the drawing to the stroke
  // further down.
  if (!isPage || !frames) area = AreaOf(corners, frames, isClosed, width);
  constexpr int kManyRows = 64;  // from there on cairo is as quick
  const bool isPlain = pattern == kSolid || pattern == Pattern{};
  const bool isSmall = !area.empty() && box.bottom - box.top < kManyRows;
  // The quick way takes one colour, so the pattern must be all foreground or all background. If
  // FillSoftly declines, cairo draws the same area below.
  if (isSmall && !isPage && isPlain &&
      FillSoftly(port, box, area, pattern == kSolid ? ink.fore : ink.back))
    return;
  DrawWithCairo(port, box, [&](cairo_t* cairo) {
    SetCairoSource(cairo, pattern, ink);
    for (const SoftOutline& outline : area) AddPath(cairo, outline);
    if (!area.empty()) return cairo_fill(cairo);
    AddPath(cairo, corners);
    if (!frames || isClosed) cairo_close_path(cairo);
    SetStroke(cairo, width, corners.size());
    // The path has to survive the fill, because the stroke that widens it follows.
    if (!frames) cairo_fill_preserve(cairo);
    cairo_stroke(cairo);
  });
}

// The pen hangs to the right of and below its point, so a pen of 3 has its middle at 1.5. For a
// fill it is the middle of the pixel.
double MiddleOfPen(CGrafPtr port, bool frames) { return frames ? port->penSize.h / 2.0 : 0.5; }

void DrawPolygon(CGrafPtr port, bool frames, PolyHandle polygon, const Pattern& pattern,
                 const Ink& ink) {
  // Taken out before the first return, so that fractions serve one polygon and never reach the
  // next, even if this one has too few points.
  const std::vector<int8_t> fractions = std::exchange(port->fractions, {});
  const std::vector<Point> points = PolygonPoints(polygon);
  if (points.size() < 2) return;
  DrawCorners(port, frames, CornersOf(points, fractions, MiddleOfPen(port, frames)),
              points.front() == points.back(), (*polygon)->box, pattern, ink);
}

// The frame lies inside the shape, as wide as the pen.
void AddOutline(cairo_t* cairo, const DrawShape& shape, double inset) {
  // The stroke runs along the middle of the pen: a box from 10 to 20 with a pen of 2 gives a path
  // from 11 to 19.
  const VectorBox box{shape.box.left + inset, shape.box.top + inset, shape.box.right - inset,
                      shape.box.bottom - inset};
  if (box.IsEmpty()) return;
  if (shape.kind == DrawShape::rect) {
    cairo_rectangle(cairo, box.left, box.top, box.Width(), box.Height());
  } else if (shape.kind == DrawShape::roundRect) {
    // The oval loses the inset on both sides, which keeps the inner corner concentric with the
    // outer one.
    AddRoundRect(cairo, box, std::max(shape.ovalWidth - 2 * inset, 0.0),
                 std::max(shape.ovalHeight - 2 * inset, 0.0));
  } else {
    // An extent of 360 degrees or more, in either direction, is the whole oval; as a wedge it
    // would show a cut to the centre.
    const bool isArc = shape.kind == DrawShape::arc && std::abs(shape.extent) < 360;
    const double start = isArc ? shape.start : 0, extent = isArc ? shape.extent : 360;
    cairo_new_sub_path(cairo);
    // Inset 0 means a fill here: the path starts in the centre and is closed to a wedge. A framed
    // arc stays an open curve without the two radii.
    if (isArc && inset == 0)
      cairo_move_to(cairo, (box.left + box.right) / 2, (box.top + box.bottom) / 2);
    AddOvalPart(cairo, box, start, start + extent);
    if (!isArc || inset == 0) cairo_close_path(cairo);
  }
}

}  // namespace

// --- On devices ---

bool DrawSmoothLine(CGrafPtr port, Point from, Point to) {
  Ink ink;
  const bool isStraight = from.h == to.h || from.v == to.v;
  // A level or upright line of whole pixel width has no soft edges, so it is left to the ordinary
  // drawing.
  if ((isStraight && port->lineScale == 1) || !IsSmooth(port, port->penMode, ink)) return false;
  const double pen = port->penSize.h, width = PenWidth(port), half = pen / 2;
  Rect box{std::min(from.v, to.v), std::min(from.h, to.h), std::max(from.v, to.v),
           std::max(from.h, to.h)};
  const int margin = static_cast<int>(pen + width) + 2;
  InsetRect(&box, -margin, -margin);
  DrawWithCairo(port, box, [&](cairo_t* cairo) {
    SetCairoSource(cairo, port->penPat, ink);
    if (isStraight) {
      // Both ends reach as far as the pen does.
      const double length = std::abs(to.h - from.h) + std::abs(to.v - from.v) + pen;
      const double h = std::min(from.h, to.h), v = std::min(from.v, to.v);
      // Centres the exact width within the pen. With a pen of 2 and a width of 2.5 this is -0.25,
      // so the line begins a quarter pixel before the pen does.
      const double across = half - width / 2;
      if (from.v == to.v)
        cairo_rectangle(cairo, h, v + across, length, width);
      else
        cairo_rectangle(cairo, h + across, v, width, length);
      return cairo_fill(cairo);
    }
    SetStroke(cairo, width, 2);
    cairo_move_to(cairo, from.h + half, from.v + half);
    cairo_line_to(cairo, to.h + half, to.v + half);
    cairo_stroke(cairo);
  });
  return true;
}

// Erasing, inverting and regions are always answered with false. The order of the tests matters
// for polygons: their fractions are taken only once it is certain that they are drawn here.
bool DrawSmoothShape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) {
  const bool frames = verb == kVerbFrame;
  if (!port->smooth || (!frames && verb != kVerbPaint && verb != kVerbFill)) return false;
  if (shape.kind == DrawShape::region) return false;
  // Filled rectangles have their edges between whole pixels, and so do frames of whole width; soft
  // drawing would change nothing but the time it takes.
  if (shape.kind == DrawShape::rect && (!frames || port->lineScale == 1)) return false;
  Ink ink;
  const bool usesPen = verb != kVerbFill;
  // A fill ignores the pen, so its mode must not decide whether the fill is smooth.
  if (!IsSmooth(port, usesPen ? port->penMode : int{kPatCopy}, ink)) return false;
  const Pattern& pattern = usesPen ? port->penPat : port->fillPat;
  if (shape.kind == DrawShape::polygon) {
    DrawPolygon(port, frames, shape.poly, pattern, ink);
    return true;
  }
  Rect box = shape.box;
  // With a pen from SetExactPen the stroke is less than 0.75 wider than the pen, under 0.375 on
  // each side; two pixels hold that and the soft edge.
  InsetRect(&box, -2, -2);
  DrawWithCairo(port, box, [&](cairo_t* cairo) {
    SetCairoSource(cairo, pattern, ink);
    AddOutline(cairo, shape, frames ? port->penSize.h / 2.0 : 0);
    if (!frames) return cairo_fill(cairo);
    cairo_set_line_width(cairo, PenWidth(port));
    cairo_stroke(cairo);
  });
  return true;
}

// Too short a comment or a foreign signature gives kNone and leaves `data` alone. A kind that
// nobody knows comes back as it is, and DrawObeyComment passes over it.
DrawNote ReadDrawNote(std::string_view comment, std::string_view& data) {
  ByteReader bytes(comment);
  const bool isOurs = bytes.U32() == kOurComments;
  const auto note = static_cast<DrawNote>(bytes.U16());
  if (!isOurs || !bytes.Ok()) return DrawNote::kNone;
  data = bytes.Rest();
  return note;
}

void DrawObeyComment(CGrafPtr port, int kind, int size, Handle data) {
  if (!data || size <= 0) return;
  const std::string_view bytes(*data, static_cast<size_t>(size));
  if (kind == kLineWidthComment && size >= 4) {
    ByteReader words(bytes);
    const int16_t numerator = words.S16(), denominator = words.S16();
    // The pair 1250 and 1000 gives a scale of 1.25. Zero or negative numbers keep the scale as it
    // was, which also avoids a division by zero.
    if (numerator > 0 && denominator > 0) port->lineScale = double(numerator) / denominator;
  } else if (kind == kApplicationComment) {
    std::string_view rest;
    const DrawNote note = ReadDrawNote(bytes, rest);
    // Both kinds are named so that a note of another kind leaves the flag unchanged.
    if (note == DrawNote::kPlain || note == DrawNote::kSmooth)
      port->smooth = note == DrawNote::kSmooth;
    if (note == DrawNote::kFractions) port->fractions.assign(rest.begin(), rest.end());
  }
}

void DrawSetSmooth(CGrafPtr port, bool smooth) {
  SendNote(port, smooth ? DrawNote::kSmooth : DrawNote::kPlain);
  port->smooth = smooth;  // also while a picture takes the comment
}

void DrawSendFractions(CGrafPtr port, const std::vector<int8_t>& fractions) {
  SendNote(port, DrawNote::kFractions,
           {reinterpret_cast<const char*>(fractions.data()), fractions.size()});
}

// --- For callers ---

StSmoothShapes::StSmoothShapes() : fPort(DrawCurrentPort()), fBefore(fPort->smooth) {
  // Nested objects change nothing: the one that found the port plain switches it on, and its
  // destructor switches it off.
  if (!fBefore) DrawSetSmooth(fPort, true);
}

StSmoothShapes::~StSmoothShapes() {
  // The port may have been disposed of while this object lived.
  if (fBefore || !IsValidPort(fPort)) return;
  // SetExactPen works on the current port, which may be a different one by now.
  const StPort current(fPort);
  SetExactPen(1);
  DrawSetSmooth(fPort, false);
}

int SetExactPen(double width) {
  constexpr int kParts = 1000;
  // A NaN would pass through clamp unchanged, so it is replaced first.
  width = std::clamp(std::isfinite(width) ? width : 1, 1.0 / kParts, 1000.0);
  // The next whole pixel begins at three quarters: 2.7 gives a pen of 2, 2.75 one of 3, and less
  // than 1 still a pen of 1.
  const int pixels = std::max(static_cast<int>(width + 0.25), 1);
  PenSize(pixels, pixels);
  // Stays between 1 and 1750, so it fits the signed 16 bits in which DrawObeyComment reads it; 0
  // would be ignored there.
  const auto parts = static_cast<uint16_t>(std::max(std::lround(width / pixels * kParts), 1L));
  CGrafPtr port = DrawCurrentPort();
  // With no one to record the comment, the scale is set directly, to the value that
  // DrawObeyComment would work out.
  if (HasDeviceAlone(port)) {
    port->lineScale = double(parts) / kParts;
    return pixels;
  }
  ByteWriter words;
  words.U16(parts);
  words.U16(kParts);
  SendComment(port, kLineWidthComment, words);
  return pixels;
}

namespace {

// A place as a whole pixel, and what is left of it.
struct SplitPlace {
  // 10.75 becomes pixel 11 and part -32. The clamp matters where `whole` stopped at the end of 16
  // bits and the rest would not fit a byte.
  explicit SplitPlace(double exact)
      : whole(Short(exact)),
        part(static_cast<int8_t>(
            std::clamp<double>(std::lround((exact - whole) * kFractionsOfPixel), -64, 64))) {}
  double Exact() const { return whole + part / kFractionsOfPixel; }

  // Must be declared before `part`, whose initializer uses it.
  int16_t whole;
  int8_t part;
};

void Include(Rect& box, Point corner) {
  box = {std::min(box.top, corner.v), std::min(box.left, corner.h), std::max(box.bottom, corner.v),
         std::max(box.right, corner.h)};
}
// Inside out, so that the first corner given to Include sets all four sides.
constexpr Rect kNowhere{INT16_MAX, INT16_MAX, INT16_MIN, INT16_MIN};

// The corners at whole pixels, and the rest as a note ahead of it.
OwnedHandle MakeExactPolygon(std::span<const ExactPoint> points, int offset) {
  constexpr int kHeader = offsetof(Polygon, points);
  OwnedHandle handle(NewHandleClear(static_cast<Size>(kHeader + points.size() * sizeof(Point))));
  if (!handle) return handle;
  auto& polygon = *HPtr<Polygon>(handle.get());
  polygon.size = static_cast<int16_t>(GetHandleSize(handle.get()));
  std::vector<int8_t> fractions;
  fractions.reserve(2 * points.size());
  Rect box = kNowhere;
  for (size_t i = 0; i < points.size(); ++i) {
    const SplitPlace h(points[i].h), v(points[i].v);
    // First h, then v: CornersOf reads them in this order, though a Point holds v first.
    fractions.push_back(h.part);
    fractions.push_back(v.part);
    polygon.points[i] = {Short(v.whole + offset), Short(h.whole + offset)};
    Include(box, polygon.points[i]);
  }
  polygon.box = box;
  // Sent when the polygon is certain to exist, and directly before the caller draws it, so the
  // note meets the right one.
  DrawSendFractions(DrawCurrentPort(), fractions);
  return handle;
}

// The same without a polygon, for the device alone. False: it needs one.
bool DrawAtOnce(std::span<const ExactPoint> points, bool frames, int offset,
                const Pattern& pattern) {
  CGrafPtr port = DrawCurrentPort();
  Ink ink;
  if (!HasDeviceAlone(port) || !port->DrawsOnDevice() ||
      !IsSmooth(port, frames ? port->penMode : int{kPatCopy}, ink))
    return false;
  const double middle = offset + MiddleOfPen(port, frames);
  std::vector<ExactPoint> corners;
  corners.reserve(points.size());
  Rect box = kNowhere;
  for (const ExactPoint point : points) {
    const SplitPlace h(point.h), v(point.v);
    // Goes through SplitPlace although the exact place is at hand, so that it looks the same as
    // when drawn from a polygon: 0.3 becomes 38/128 here too.
    corners.push_back({h.Exact() + middle, v.Exact() + middle});
    Include(box, {Short(v.whole + offset), Short(h.whole + offset)});
  }
  // Compares whole pixels, the same rule for a closed line that DrawPolygon uses.
  const auto isSame = [](double a, double b) { return Short(a) == Short(b); };
  const bool isClosed =
      isSame(points.front().h, points.back().h) && isSame(points.front().v, points.back().v);
  DrawCorners(port, frames, corners, isClosed, box, pattern, ink);
  return true;
}

// Of neighbours in one column of pixels the ends and the outermost tell how far the area reaches.
// Where it runs from top to bottom, those in one row do.
std::vector<ExactPoint> WithFewerCorners(std::span<const ExactPoint> points) {
  std::vector<ExactPoint> corners(points.begin(), points.end());
  const auto thin = [&corners](double ExactPoint::*along, double ExactPoint::*across) {
    std::vector<ExactPoint> fewer;
    // Each round takes one run of neighbours in the same pixel column or row and keeps four of
    // them at most.
    for (auto first = corners.begin(); first != corners.end();) {
      const double pixel = std::floor((*first).*along);
      const auto end = std::find_if(first, corners.end(), [=](const ExactPoint& corner) {
        return std::floor(corner.*along) != pixel;
      });
      const auto [least, most] = std::ranges::minmax_element(first, end, {}, across);
      // The set drops iterators that coincide and sorts the others by position, so the corners
      // stay in their order along the outline.
      for (const auto& kept : std::set{first, least, most, end - 1}) fewer.push_back(*kept);
      first = end;
    }
    corners = std::move(fewer);
  };
  thin(&ExactPoint::h, &ExactPoint::v);
  if (corners.size() > kMostPoints) thin(&ExactPoint::v, &ExactPoint::h);
  // If both passes leave too many, the tail is cut off so that the polygon's size stays in range.
  corners.resize(std::min(corners.size(), kMostPoints));
  return corners;
}

}  // namespace

void FrameExactPoly(std::span<const ExactPoint> points) {
  // Brings the middle of the pen to the point. The shift rounds down: pens of 2 and 3 both move by
  // -1, a pen of 4 by -2.
  const int offset = (1 - DrawCurrentPort()->penSize.h) >> 1;
  while (points.size() >= 2) {
    const size_t count = std::min(points.size(), kMostPoints);
    const std::span<const ExactPoint> piece = points.first(count);
    if (!DrawAtOnce(piece, true, offset, DrawCurrentPort()->penPat)) {
      const OwnedHandle polygon = MakeExactPolygon(piece, offset);
      if (!polygon) return;
      FramePoly(reinterpret_cast<PolyHandle>(polygon.get()));
    }
    if (count == points.size()) return;
    // The next piece begins with the last point of this one, so the line has no gap: 20000 points
    // go as 0 to 7999, 7999 to 15998 and 15998 to 19999.
    points = points.subspan(count - 1);
  }
}

void FillExactPoly(std::span<const ExactPoint> points, const Pattern& pattern) {
  if (points.size() < 3) return;
  // Lives to the end of the function because `points` may refer to it from here on.
  std::vector<ExactPoint> fewer;
  if (points.size() > kMostPoints) points = fewer = WithFewerCorners(points);
  if (DrawAtOnce(points, false, 0, pattern)) return;
  const OwnedHandle polygon = MakeExactPolygon(points, 0);
  if (polygon) FillPoly(reinterpret_cast<PolyHandle>(polygon.get()), &pattern);
}

}  // namespace zv
