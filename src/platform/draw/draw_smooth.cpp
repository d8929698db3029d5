#include "platform/draw/draw_smooth.h"

#include <cairo.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_vectors.h"

namespace zv {
namespace {

constexpr uint32_t kOurComments = "Zv06"_4;
constexpr double kFractionsOfPixel = 128;
constexpr size_t kMostPoints = 8000;  // of one polygon

void SendComment(CGrafPtr port, int kind, const ByteWriter& bytes) {
  const OwnedHandle data(NewHandleOf(bytes.Data(), bytes.Size()));
  if (data) DrawCallComment(port, kind, static_cast<int>(bytes.Size()), data.get());
}

void SendNote(CGrafPtr port, DrawNote note, std::string_view data = {}) {
  ByteWriter bytes;
  bytes.U32(kOurComments);
  bytes.U16(static_cast<uint16_t>(note));
  bytes.Bytes(data);
  SendComment(port, kApplicationComment, bytes);
}

bool IsSmooth(CGrafPtr port, int mode, Ink& ink) {
  if (!port->smooth) return false;
  if (port->kind != PortKind::page) {
    const PixMap& map = **port->map;
    if (!map.baseAddr || DepthOf(map) != 32) return false;
  }
  ink = DrawPortInk(port, mode);
  return ink.mode == kSrcCopy;
}

double PenWidth(CGrafPtr port) { return port->penSize.h * port->lineScale; }

int16_t Short(double value) {
  return static_cast<int16_t>(std::clamp<double>(std::lround(value), INT16_MIN, INT16_MAX));
}

// Corners where lines meet at less than 60 degrees are cut.
void SetStroke(cairo_t* cairo, double width, size_t points) {
  constexpr size_t kMany = 64;
  cairo_set_line_width(cairo, width);
  cairo_set_line_cap(cairo, CAIRO_LINE_CAP_SQUARE);
  cairo_set_line_join(cairo, points > kMany ? CAIRO_LINE_JOIN_BEVEL : CAIRO_LINE_JOIN_MITER);
  cairo_set_miter_limit(cairo, 2);
  if (points > kMany) cairo_set_antialias(cairo, CAIRO_ANTIALIAS_FAST);
}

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

// Three or four corners, moved out by half a pixel: fills what filling and framing would, in a
// fraction of the time. Empty: the shape is hollow, crossed, has more corners or no area.
std::vector<ExactPoint> Widened(std::vector<ExactPoint> corners) {
  constexpr double kBy = 0.5, kLeast = 0.01, kSharp = 0.5;  // below 60 degrees a corner is cut
  const auto isSame = [](ExactPoint a, ExactPoint b) {
    return std::abs(a.h - b.h) < kLeast && std::abs(a.v - b.v) < kLeast;
  };
  corners.erase(std::unique(corners.begin(), corners.end(), isSame), corners.end());
  if (corners.size() > 1 && isSame(corners.front(), corners.back())) corners.pop_back();
  const size_t count = corners.size();
  if (count < 3 || count > 4) return {};
  std::array<ExactPoint, 4> ways;  // along the sides, one long
  for (size_t i = 0; i < count; ++i) {
    const ExactPoint from = corners[i], to = corners[(i + 1) % count];
    const double length = std::hypot(to.h - from.h, to.v - from.v);
    ways[i] = {(to.h - from.h) / length, (to.v - from.v) / length};
  }
  const auto turn = [&](size_t i) {
    const ExactPoint before = ways[(i + count - 1) % count], after = ways[i];
    return before.h * after.v - before.v * after.h;
  };
  const double side = turn(0) > 0 ? 1 : -1;
  std::vector<ExactPoint> wide;
  wide.reserve(2 * count);
  for (size_t i = 0; i < count; ++i) {
    if (turn(i) * side < kLeast) return {};
    const ExactPoint before = ways[(i + count - 1) % count], after = ways[i], at = corners[i];
    const ExactPoint out{side * before.v * kBy, -side * before.h * kBy},
        next{side * after.v * kBy, -side * after.h * kBy};
    const double spread = 1 + before.h * after.h + before.v * after.v;
    if (spread < kSharp) {
      wide.push_back({at.h + out.h, at.v + out.v});
      wide.push_back({at.h + next.h, at.v + next.v});
    } else {
      wide.push_back({at.h + (out.h + next.h) / spread, at.v + (out.v + next.v) / spread});
    }
  }
  return wide;
}

void AddPath(cairo_t* cairo, const std::vector<ExactPoint>& corners) {
  for (const ExactPoint corner : corners) cairo_line_to(cairo, corner.h, corner.v);
}

void DrawPolygon(CGrafPtr port, bool frames, PolyHandle polygon, const Pattern& pattern,
                 const Ink& ink) {
  const std::vector<int8_t> fractions = std::exchange(port->fractions, {});
  const std::vector<Point> points = PolygonPoints(polygon);
  if (points.size() < 2) return;
  const double width = frames ? PenWidth(port) : 1;
  Rect box = (*polygon)->box;
  const int margin = static_cast<int>(width) * 2 + 3;
  InsetRect(&box, -margin, -margin);
  DrawWithCairo(port, box, [&](cairo_t* cairo) {
    SetCairoSource(cairo, pattern, ink);
    const std::vector<ExactPoint> corners =
        CornersOf(points, fractions, frames ? port->penSize.h / 2.0 : 0.5);
    if (!frames && points.size() <= 5) {
      const std::vector<ExactPoint> wide = Widened(corners);
      AddPath(cairo, wide);
      if (!wide.empty()) return cairo_fill(cairo);
    }
    AddPath(cairo, corners);
    if (!frames || points.front() == points.back()) cairo_close_path(cairo);
    SetStroke(cairo, width, points.size());
    if (!frames) cairo_fill_preserve(cairo);
    cairo_stroke(cairo);
  });
}

// The frame lies inside the shape, as wide as the pen.
void AddOutline(cairo_t* cairo, const DrawShape& shape, double inset) {
  const VectorBox box{shape.box.left + inset, shape.box.top + inset, shape.box.right - inset,
                      shape.box.bottom - inset};
  if (box.IsEmpty()) return;
  if (shape.kind == DrawShape::rect) {
    cairo_rectangle(cairo, box.left, box.top, box.Width(), box.Height());
  } else if (shape.kind == DrawShape::roundRect) {
    AddRoundRect(cairo, box, std::max(shape.ovalWidth / 2.0 - inset, 0.0),
                 std::max(shape.ovalHeight / 2.0 - inset, 0.0));
  } else {
    const bool isArc = shape.kind == DrawShape::arc && std::abs(shape.extent) < 360;
    const double start = isArc ? shape.start : 0, extent = isArc ? shape.extent : 360;
    cairo_new_sub_path(cairo);
    if (isArc && inset == 0)
      cairo_move_to(cairo, (box.left + box.right) / 2, (box.top + box.bottom) / 2);
    AddOvalPart(cairo, box, start, start + extent);
    if (!isArc || inset == 0) cairo_close_path(cairo);
  }
}

}  // namespace

// --- On devices --------------------------------------------------------------------------------

bool DrawSmoothLine(CGrafPtr port, Point from, Point to) {
  Ink ink;
  const bool isStraight = from.h == to.h || from.v == to.v;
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

bool DrawSmoothShape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) {
  const bool frames = verb == kVerbFrame;
  if (!port->smooth || (!frames && verb != kVerbPaint && verb != kVerbFill)) return false;
  if (shape.kind == DrawShape::region) return false;
  if (shape.kind == DrawShape::rect && (!frames || port->lineScale == 1)) return false;
  Ink ink;
  const bool usesPen = verb != kVerbFill;
  if (!IsSmooth(port, usesPen ? port->penMode : int{kPatCopy}, ink)) return false;
  const Pattern& pattern = usesPen ? port->penPat : port->fillPat;
  if (shape.kind == DrawShape::polygon) {
    DrawPolygon(port, frames, shape.poly, pattern, ink);
    return true;
  }
  Rect box = shape.box;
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
    if (numerator > 0 && denominator > 0) port->lineScale = double(numerator) / denominator;
  } else if (kind == kApplicationComment) {
    std::string_view rest;
    const DrawNote note = ReadDrawNote(bytes, rest);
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

// --- For callers -------------------------------------------------------------------------------

StSmoothShapes::StSmoothShapes() : fPort(DrawCurrentPort()), fBefore(fPort->smooth) {
  if (!fBefore) DrawSetSmooth(fPort, true);
}

StSmoothShapes::~StSmoothShapes() {
  if (fBefore || !IsValidPort(fPort)) return;
  const StPort current(fPort);
  SetExactPen(1);
  DrawSetSmooth(fPort, false);
}

int SetExactPen(double width) {
  constexpr int kParts = 1000;
  width = std::clamp(std::isfinite(width) ? width : 1, 1.0 / kParts, 1000.0);
  const int pixels = std::max(static_cast<int>(width + 0.25), 1);
  PenSize(pixels, pixels);
  ByteWriter words;
  words.U16(static_cast<uint16_t>(std::max(std::lround(width / pixels * kParts), 1L)));
  words.U16(kParts);
  CGrafPtr port = DrawCurrentPort();
  SendComment(port, kLineWidthComment, words);
  return pixels;
}

namespace {

// The corners at whole pixels, and the rest as a note ahead of it.
OwnedHandle MakeExactPolygon(std::span<const ExactPoint> points, int offset) {
  constexpr int kHeader = offsetof(Polygon, points);
  OwnedHandle handle(NewHandleClear(static_cast<Size>(kHeader + points.size() * sizeof(Point))));
  if (!handle) return handle;
  auto& polygon = *HPtr<Polygon>(handle.get());
  polygon.size = static_cast<int16_t>(GetHandleSize(handle.get()));
  std::vector<int8_t> fractions;
  fractions.reserve(2 * points.size());
  const auto part = [](double exact, int16_t whole) {
    return static_cast<int8_t>(
        std::clamp<double>(std::lround((exact - whole) * kFractionsOfPixel), -64, 64));
  };
  Rect box{INT16_MAX, INT16_MAX, INT16_MIN, INT16_MIN};
  for (size_t i = 0; i < points.size(); ++i) {
    const Point whole{Short(points[i].v), Short(points[i].h)};
    fractions.push_back(part(points[i].h, whole.h));
    fractions.push_back(part(points[i].v, whole.v));
    const Point corner{Short(whole.v + offset), Short(whole.h + offset)};
    polygon.points[i] = corner;
    box = {std::min(box.top, corner.v), std::min(box.left, corner.h),
           std::max(box.bottom, corner.v), std::max(box.right, corner.h)};
  }
  polygon.box = box;
  DrawSendFractions(DrawCurrentPort(), fractions);
  return handle;
}

}  // namespace

void FrameExactPoly(std::span<const ExactPoint> points) {
  const int offset = (1 - DrawCurrentPort()->penSize.h) >> 1;
  while (points.size() >= 2) {
    const size_t count = std::min(points.size(), kMostPoints);
    const OwnedHandle polygon = MakeExactPolygon(points.first(count), offset);
    if (!polygon) return;
    FramePoly(reinterpret_cast<PolyHandle>(polygon.get()));
    if (count == points.size()) return;
    points = points.subspan(count - 1);
  }
}

void FillExactPoly(std::span<const ExactPoint> points, const Pattern& pattern) {
  if (points.size() < 3) return;
  const OwnedHandle polygon =
      MakeExactPolygon(points.first(std::min(points.size(), kMostPoints)), 0);
  if (polygon) FillPoly(reinterpret_cast<PolyHandle>(polygon.get()), &pattern);
}

}  // namespace zv
