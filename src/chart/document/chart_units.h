// Places on a page: 1024 units to a pixel, which is a point on paper. What is higher up has the
// larger number, so the top of a rectangle is above its bottom.
#pragma once

#include <cstdint>
#include <span>

#include "platform/draw/draw_types.h"

namespace zv {

constexpr int32_t kUnitsPerPixel = 1024;
constexpr int32_t kLongestSide = 7776 * kUnitsPerPixel;  // of an object

struct DocPoint {
  int32_t v = 0, h = 0;
  bool operator==(const DocPoint&) const = default;
};

struct DocRect {
  int32_t top = 0, left = 0, bottom = 0, right = 0;

  int64_t Width() const { return int64_t{right} - left; }
  int64_t Height() const { return int64_t{top} - bottom; }
  DocPoint Centre() const;              // halves are rounded down
  bool Contains(DocPoint point) const;  // edges included, as in the next one
  bool Meets(const DocRect& other) const;
  void Include(const DocRect& other);  // grows as far as is needed
  void Grow(int32_t distance);         // on all sides
  void Offset(int32_t dh, int32_t dv);
  bool operator==(const DocRect&) const = default;
};

// With its corners put in order.
DocRect RectBetween(DocPoint a, DocPoint b);
// Without points: empty.
DocRect BoundsOf(std::span<const DocPoint> points);

int32_t ClampToUnits(double value);
int32_t AddUnits(int32_t a, int64_t b);  // as far as numbers reach

constexpr int32_t UnitsOfPixels(int32_t pixels) { return pixels * kUnitsPerPixel; }
// Rounds up from three quarters of a pixel on. Ends at +-32767.
int16_t PixelsOfUnits(int64_t units);

// The nearest multiple of the step; half a step counts as less.
int32_t SnapToStep(int32_t value, int32_t step);

// Where a page is drawn in a port at 100 %: that corner of it comes to this point.
struct PagePlace {
  DocPoint corner;
  Point at{};

  Point ToPort(DocPoint point) const;
  Rect ToPort(const DocRect& rect) const;  // from corner to corner
  DocPoint ToPage(Point point) const;
};

// Turns around a point, counter-clockwise as the user sees it.
class DocTurn {
 public:
  DocTurn() = default;
  DocTurn(DocPoint centre, int32_t degrees);

  bool IsNone() const { return fSin == 0 && fCos == 1; }
  DocPoint operator()(DocPoint point) const;

 private:
  DocPoint fCentre;
  double fSin = 0, fCos = 1;
};

}  // namespace zv
