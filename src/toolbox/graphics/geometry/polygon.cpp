/*
 * Keeps a polygon as a record in a handle that grows point by point, with 16-bit points around a
 * 32-bit origin. AddPoint takes the origin from the first point, widens the record's box and has
 * UpdateBounds derive the shape's rectangle from both. Moving changes just the origin, while
 * resizing maps the points themselves. Streams carry absolute coordinates, and reading goes back
 * through AddPoint.
 */
#include "toolbox/graphics/geometry/polygon.h"

#include <algorithm>
#include <cstddef>

#include "platform/draw/draw_shapes.h"
#include "toolbox/core/stream.h"

namespace zv {
namespace {

constexpr int32_t kTag = "POLY"_4;
constexpr Size kHeader = offsetof(Polygon, points);
// This sets the limit in points: a header of 10 bytes and 4 bytes a point make 10 + 8189 * 4 =
// 32766, so one more would not fit.
constexpr Size kLargest = INT16_MAX;  // what the record's own size can tell

void Include(int16_t value, int16_t& low, int16_t& high) {
  low = std::min(low, value);
  high = std::max(high, value);
}

}  // namespace

VPolygon::VPolygon() : fPolygon(reinterpret_cast<PolyHandle>(NewHandleClear(kHeader))) {
  if (fPolygon) (*fPolygon)->size = kHeader;
}

VPolygon::~VPolygon() {
  if (fPolygon) KillPoly(fPolygon);
}

void VPolygon::AddPoint(int32_t h, int32_t v) {
  if (!fPolygon) return;
  const Size size = (*fPolygon)->size + static_cast<Size>(sizeof(Point));
  if (size > kLargest) return;
  SetHandleSize(reinterpret_cast<Handle>(fPolygon), size);
  if (MemError() != 0) return;

  // Dereferenced after SetHandleSize, which may move the block.
  Polygon& polygon = **fPolygon;
  polygon.size = static_cast<int16_t>(size);
  if (fCount == 0) {
    fOriginH = h;
    fOriginV = v;
    polygon.box = {};
  }
  // A first point at (100, 50) is stored as (0, 0). One at (130, 40) then becomes h 30, v -10, and
  // the shape stands at (100, 40), 30 wide and 10 high.
  const Point point{static_cast<int16_t>(v - fOriginV), static_cast<int16_t>(h - fOriginH)};
  polygon.points[fCount++] = point;
  Include(point.h, polygon.box.left, polygon.box.right);
  Include(point.v, polygon.box.top, polygon.box.bottom);
  UpdateBounds();
}

void VPolygon::Close() {
  if (fCount < 3) return;
  // Copied out before AddPoint resizes the block. It need not be (0, 0): SetSize scales from the
  // box's top left corner, which can shift the first point too.
  const Point first = (*fPolygon)->points[0];
  AddPoint(fOriginH + first.h, fOriginV + first.v);
}

void VPolygon::SetPosition(int32_t x, int32_t y) {
  fOriginH += x - fX;
  fOriginV += y - fY;
  VShape::SetPosition(x, y);
}

void VPolygon::SetSize(int32_t width, int32_t height) {
  if (!fPolygon || (width == fWidth && height == fHeight)) return;
  const Rect from = (*fPolygon)->box;
  const Rect to{from.top, from.left, static_cast<int16_t>(from.top + height),
                static_cast<int16_t>(from.left + width)};
  MapPoly(fPolygon, &from, &to);
  VShape::SetSize(width, height);
}

void VPolygon::SetEmpty() {
  VShape::SetEmpty();
  fOriginH = fOriginV = fCount = 0;
  if (!fPolygon) return;
  SetHandleSize(reinterpret_cast<Handle>(fPolygon), kHeader);
  (*fPolygon)->size = kHeader;
  (*fPolygon)->box = {};
}

int32_t VPolygon::ReadFromStream(VStream& stream, int32_t) {
  if (stream.GetLong() != kTag || stream.GetError() != 0) return stream.GetError();
  SetEmpty();
  // Pairs beyond the limit are still read, though AddPoint drops them.
  const auto count = static_cast<uint16_t>(stream.GetShort());
  for (int32_t i = 0; i < count; ++i) {
    const int32_t h = stream.GetLong(), v = stream.GetLong();
    if (stream.GetError() != 0) break;
    AddPoint(h, v);
  }
  return stream.GetError();
}

int32_t VPolygon::WriteToStream(VStream& stream, int32_t) const {
  stream.PutLong(kTag);
  stream.PutShort(static_cast<int16_t>(fCount));
  for (int32_t i = 0; i < fCount; ++i) {
    const Point point = (*fPolygon)->points[i];
    stream.PutLong(fOriginH + point.h);
    stream.PutLong(fOriginV + point.v);
  }
  return stream.GetError();
}

void VPolygon::UpdateBounds() {
  const Rect& box = (*fPolygon)->box;
  fX = fOriginH + box.left;
  fY = fOriginV + box.top;
  fWidth = box.right - box.left;
  fHeight = box.bottom - box.top;
}

}  // namespace zv
