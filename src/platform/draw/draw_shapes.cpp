/*
 * Turns drawing calls into a verb and a shape, and passes them to CallProcedure with the matching
 * CQDProcs member and standard routine. Pen position and fill pattern live in the current port, so
 * both depend on which port is current at the call. A polygon is gathered as an outline on the
 * port between opening and closing, and closing copies its points into the handle that opening
 * returned. Later changes to a polygon edit that record in place.
 */
#include "platform/draw/draw_shapes.h"

#include <algorithm>

#include "platform/base/memory.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_procs.h"

namespace zv {
namespace {

constexpr int kPolygonHeader = offsetof(Polygon, points);
// The most points whose record still fits the signed 16-bit size field.
constexpr size_t kMostPoints = (0x7FFF - kPolygonHeader) / sizeof(Point);

void Draw(GrafVerb verb, const Rect* box) { CallProcedure(&CQDProcs::rect, StdRect, verb, box); }

void DrawRound(GrafVerb verb, const Rect* box, int ovalWidth, int ovalHeight) {
  CallProcedure(&CQDProcs::roundRect, StdRRect, verb, box, static_cast<int16_t>(ovalWidth),
                static_cast<int16_t>(ovalHeight));
}

void DrawOval(GrafVerb verb, const Rect* box) {
  CallProcedure(&CQDProcs::oval, StdOval, verb, box);
}

void DrawArc(GrafVerb verb, const Rect* box, int start, int extent) {
  CallProcedure(&CQDProcs::arc, StdArc, verb, box, static_cast<int16_t>(start),
                static_cast<int16_t>(extent));
}

void Draw(GrafVerb verb, PolyHandle polygon) {
  CallProcedure(&CQDProcs::poly, StdPoly, verb, polygon);
}

void Draw(GrafVerb verb, RgnHandle region) {
  CallProcedure(&CQDProcs::region, StdRgn, verb, region);
}

// The pattern is not an argument of the draw call, so it must be in the port before the fill verb
// is sent. It stays there afterwards.
void SetFillPattern(const Pattern* pattern) { DrawCurrentPort()->fillPat = *pattern; }

// The box runs through the outermost points themselves, with no allowance for pen size. Without
// points it keeps its old value.
void SetBox(Polygon& polygon, size_t count) {
  if (count == 0) return;
  const auto [top, bottom] = std::minmax_element(polygon.points, polygon.points + count,
                                                 [](Point a, Point b) { return a.v < b.v; });
  const auto [left, right] = std::minmax_element(polygon.points, polygon.points + count,
                                                 [](Point a, Point b) { return a.h < b.h; });
  polygon.box = {top->v, left->h, bottom->v, right->h};
}

// The reference points into the handle's block, so the change must not do anything that resizes or
// frees that handle.
template <class Change>
void ChangePoints(PolyHandle polygon, Change change) {
  Polygon& record = **polygon;
  const size_t count = PolygonPoints(polygon).size();
  std::for_each_n(record.points, count, change);
}

}  // namespace

void MoveTo(int h, int v) {
  // Point holds v before h, the reverse of the arguments.
  DrawCurrentPort()->pen = {static_cast<int16_t>(v), static_cast<int16_t>(h)};
}

void Move(int dh, int dv) {
  const Point pen = DrawCurrentPort()->pen;
  MoveTo(pen.h + dh, pen.v + dv);
}

// Leaves the pen alone here. A chain of Line calls joins up only if the line procedure moves the
// pen to the end point, since each starts from the port's pen.
void LineTo(int h, int v) {
  CallProcedure(&CQDProcs::line, StdLine, Point{static_cast<int16_t>(v), static_cast<int16_t>(h)});
}

void Line(int dh, int dv) {
  const Point pen = DrawCurrentPort()->pen;
  LineTo(pen.h + dh, pen.v + dv);
}

void FrameRect(const Rect* box) { Draw(kVerbFrame, box); }
void PaintRect(const Rect* box) { Draw(kVerbPaint, box); }
void EraseRect(const Rect* box) { Draw(kVerbErase, box); }
void InvertRect(const Rect* box) { Draw(kVerbInvert, box); }
void FillRect(const Rect* box, const Pattern* pattern) {
  SetFillPattern(pattern);
  Draw(kVerbFill, box);
}

void FrameRoundRect(const Rect* box, int ovalWidth, int ovalHeight) {
  DrawRound(kVerbFrame, box, ovalWidth, ovalHeight);
}
void PaintRoundRect(const Rect* box, int ovalWidth, int ovalHeight) {
  DrawRound(kVerbPaint, box, ovalWidth, ovalHeight);
}
void EraseRoundRect(const Rect* box, int ovalWidth, int ovalHeight) {
  DrawRound(kVerbErase, box, ovalWidth, ovalHeight);
}
void FillRoundRect(const Rect* box, int ovalWidth, int ovalHeight, const Pattern* pattern) {
  SetFillPattern(pattern);
  DrawRound(kVerbFill, box, ovalWidth, ovalHeight);
}

void FrameOval(const Rect* box) { DrawOval(kVerbFrame, box); }
void PaintOval(const Rect* box) { DrawOval(kVerbPaint, box); }
void FillOval(const Rect* box, const Pattern* pattern) {
  SetFillPattern(pattern);
  DrawOval(kVerbFill, box);
}

void FrameArc(const Rect* box, int start, int extent) { DrawArc(kVerbFrame, box, start, extent); }
void PaintArc(const Rect* box, int start, int extent) { DrawArc(kVerbPaint, box, start, extent); }
void EraseArc(const Rect* box, int start, int extent) { DrawArc(kVerbErase, box, start, extent); }

void FramePoly(PolyHandle polygon) { Draw(kVerbFrame, polygon); }
void PaintPoly(PolyHandle polygon) { Draw(kVerbPaint, polygon); }
void FillPoly(PolyHandle polygon, const Pattern* pattern) {
  SetFillPattern(pattern);
  Draw(kVerbFill, polygon);
}

void FrameRgn(RgnHandle region) { Draw(kVerbFrame, region); }
void PaintRgn(RgnHandle region) { Draw(kVerbPaint, region); }
void EraseRgn(RgnHandle region) { Draw(kVerbErase, region); }
void InvertRgn(RgnHandle region) { Draw(kVerbInvert, region); }

// The handle returned is only a header with a zeroed box until ClosePoly fills it. It must stay
// alive until then, because the port's outline refers to it. Any outline already open on the port
// is replaced.
PolyHandle OpenPoly() {
  auto polygon = reinterpret_cast<PolyHandle>(NewHandleClear(kPolygonHeader));
  if (!polygon) return nullptr;
  (*polygon)->size = kPolygonHeader;
  auto outline = std::make_unique<DrawOutline>(DrawOutline::kPolygon);
  outline->polygon = polygon;
  DrawCurrentPort()->outline = std::move(outline);
  return polygon;
}

void ClosePoly() {
  CGrafPtr port = DrawCurrentPort();
  if (!port->outline || port->outline->kind != DrawOutline::kPolygon) return;
  // Taken off the port before anything can fail, so the port stops recording on every path below.
  const std::unique_ptr<DrawOutline> outline = std::move(port->outline);
  // With nothing drawn, the polygon stays a bare header.
  if (outline->paths.empty()) return;
  // Only the first path is kept; points of any later path are left out.
  const std::vector<Point>& points = outline->paths[0];
  // Points past the limit are dropped, so the size below cannot overflow.
  const size_t count = std::min(points.size(), kMostPoints);
  const auto size = static_cast<int16_t>(kPolygonHeader + count * sizeof(Point));
  SetHandleSize(reinterpret_cast<Handle>(outline->polygon), size);
  // On failure the record still carries the header-only size that OpenPoly gave it, and so
  // describes a polygon without points.
  if (MemError() != 0) return;
  // Looked up only after the resize, which may move the block.
  Polygon& record = **outline->polygon;
  record.size = size;
  std::copy_n(points.begin(), count, record.points);
  SetBox(record, count);
}

void KillPoly(PolyHandle polygon) { DisposeHandle(reinterpret_cast<Handle>(polygon)); }

// Box and points move by the same amounts, so the box still bounds the points without being
// computed again.
void OffsetPoly(PolyHandle polygon, int dh, int dv) {
  OffsetRect(&(*polygon)->box, dh, dv);
  ChangePoints(polygon, [=](Point& p) {
    p = {static_cast<int16_t>(p.v + dv), static_cast<int16_t>(p.h + dh)};
  });
}

// The box is scaled by the same two rectangles as the points, not rebuilt from the mapped points.
void MapPoly(PolyHandle polygon, const Rect* from, const Rect* to) {
  MapRect(&(*polygon)->box, from, to);
  ChangePoints(polygon, [=](Point& p) { MapPt(&p, from, to); });
}

}  // namespace zv
