/*
 * Does the arithmetic of places on a page: boxes are measured, joined and moved, points are
 * snapped and turned, and PagePlace carries both to pixels and back. Sums of coordinates go
 * through AddUnits and results in floating point through ClampToUnits, so what is too large stops
 * at the ends of 32 bits instead of wrapping. A DocTurn works out its sine and cosine once and can
 * then turn many points.
 */
#include "chart/document/chart_units.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace zv {

DocPoint DocRect::Centre() const {
  // Added in 64 bits, as two large edges overflow 32. The shift rounds down below zero too: edges
  // -3 and 0 give -2, where a division would give -1.
  return {static_cast<int32_t>((int64_t{top} + bottom) >> 1),
          static_cast<int32_t>((int64_t{left} + right) >> 1)};
}

bool DocRect::Contains(DocPoint point) const {
  return point.h >= left && point.h <= right && point.v >= bottom && point.v <= top;
}

bool DocRect::Meets(const DocRect& other) const {
  return right >= other.left && other.right >= left && top >= other.bottom && other.top >= bottom;
}

void DocRect::Include(const DocRect& other) {
  top = std::max(top, other.top);
  left = std::min(left, other.left);
  bottom = std::min(bottom, other.bottom);
  right = std::max(right, other.right);
}

void DocRect::Grow(int32_t distance) {
  top = AddUnits(top, distance);
  right = AddUnits(right, distance);
  left = AddUnits(left, -int64_t{distance});
  bottom = AddUnits(bottom, -int64_t{distance});
}

void DocRect::Offset(int32_t dh, int32_t dv) {
  left = AddUnits(left, dh);
  right = AddUnits(right, dh);
  top = AddUnits(top, dv);
  bottom = AddUnits(bottom, dv);
}

DocRect RectBetween(DocPoint a, DocPoint b) {
  return {std::max(a.v, b.v), std::min(a.h, b.h), std::min(a.v, b.v), std::max(a.h, b.h)};
}

DocRect BoundsOf(std::span<const DocPoint> points) {
  if (points.empty()) return {};
  // Begins with the first point, since an empty box would pull in the place 0, 0.
  DocRect bounds = RectBetween(points.front(), points.front());
  for (const DocPoint point : points) bounds.Include(RectBetween(point, point));
  return bounds;
}

int32_t ClampToUnits(double value) {
  constexpr double kLeast = std::numeric_limits<int32_t>::min(),
                   kMost = std::numeric_limits<int32_t>::max();
  // Limited before the cast, which is undefined for numbers out of range. NaN is caught apart
  // because clamping lets it through.
  return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(std::round(value), kLeast, kMost));
}

int32_t AddUnits(int32_t a, int64_t b) {
  return static_cast<int32_t>(std::clamp<int64_t>(a + b, std::numeric_limits<int32_t>::min(),
                                                  std::numeric_limits<int32_t>::max()));
}

int16_t PixelsOfUnits(int64_t units) {
  constexpr int64_t kQuarter = kUnitsPerPixel / 4, kFarthest = 32767;
  // Works on the size without its sign, so both directions round alike: 767 units give 0 pixels,
  // 768 give 1 and -768 give -1.
  const int64_t pixels = std::min((std::abs(units) + kQuarter) / kUnitsPerPixel, kFarthest);
  return static_cast<int16_t>(units < 0 ? -pixels : pixels);
}

int32_t SnapToStep(int32_t value, int32_t step) {
  if (step <= 0) return value;
  const int64_t size = std::abs(int64_t{value});
  // With a step of 10, a size of 15 gives (15 - 5 + 9) / 10 = 1 step, and 16 gives 2.
  const int64_t steps = std::max<int64_t>((size - step / 2 + step - 1) / step, 0);
  return AddUnits(0, value < 0 ? -steps * step : steps * step);
}

// --- In a port ---

Point PagePlace::ToPort(DocPoint point) const {
  const auto place = [](int64_t pixels) {
    return static_cast<int16_t>(std::clamp<int64_t>(pixels, -32767, 32767));
  };
  return {place(at.v + PixelsOfUnits(int64_t{corner.v} - point.v)),
          place(at.h + PixelsOfUnits(int64_t{point.h} - corner.h))};
}

Rect PagePlace::ToPort(const DocRect& rect) const {
  const Point first = ToPort(DocPoint{rect.top, rect.left}),
              last = ToPort(DocPoint{rect.bottom, rect.right});
  return {first.v, first.h, last.v, last.h};
}

DocPoint PagePlace::ToPage(Point point) const {
  return {AddUnits(corner.v, -int64_t{UnitsOfPixels(point.v - at.v)}),
          AddUnits(corner.h, UnitsOfPixels(point.h - at.h))};
}

// --- Turning ---

DocTurn::DocTurn(DocPoint centre, int32_t degrees) : fCentre(centre) {
  const int32_t turn = ((degrees % 360) + 360) % 360;
  constexpr int32_t kQuarters[] = {0, 1, 0, -1};
  if (turn % 90 == 0) {  // exactly
    fSin = kQuarters[turn / 90];
    // The cosine is the sine a quarter further on: 90 degrees give 1 and 0. Whole numbers let
    // IsNone compare exactly.
    fCos = kQuarters[(turn / 90 + 1) % 4];
    return;
  }
  fSin = std::sin(turn * M_PI / 180);
  fCos = std::cos(turn * M_PI / 180);
}

DocPoint DocTurn::operator()(DocPoint point) const {
  if (IsNone()) return point;
  // At 90 degrees a point 100 to the right of the centre comes to lie 100 above it.
  const double h = double(point.h) - fCentre.h, v = double(point.v) - fCentre.v;
  return {ClampToUnits(fCentre.v + v * fCos + h * fSin),
          ClampToUnits(fCentre.h + h * fCos - v * fSin)};
}

}  // namespace zv
