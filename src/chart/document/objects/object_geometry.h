// Places and sizes of objects. Each operation leaves bounds and contents in agreement.
#pragma once

#include <cstdint>
#include <optional>

#include "chart/document/chart_object.h"

namespace zv {

// Where objects lie, turned; empty: there are none.
DocRect ExtentOf(const ChartObject& object);
DocRect ExtentOf(const ChartObjectList& objects);
// All that is drawn for the object, with lines and arrowheads.
DocRect InkBounds(const ChartObject& object);

// Most objects of a page are, which costs next to nothing to find out.
inline bool IsFarFrom(const ChartObject& object, const DocRect& area) {
  constexpr int64_t kWidestInk = 2 * INT16_MAX + 10 * kUnitsPerPixel;  // of lines and arrowheads
  const DocRect& bounds = object.bounds;
  const bool isOutside =
      area.left > bounds.right + kWidestInk || area.right < bounds.left - kWidestInk ||
      area.bottom > bounds.top + kWidestInk || area.top < bounds.bottom - kWidestInk;
  return isOutside && object.rotation == 0 && object.Kind() != ChartObjectKind::kGroup;
}
// Whether any of its ink lies in the area.
inline bool ShowsIn(const ChartObject& object, const DocRect& area) {
  return !IsFarFrom(object, area) && area.Meets(InkBounds(object));
}

// From the points, the lines of a text, what a chart draws, or the members.
void UpdateBounds(ChartObject& object);

void OffsetObject(ChartObject& object, int32_t dh, int32_t dv);
// The contents are scaled into it. What has no width or height keeps at least a half pixel.
void SetObjectBounds(ChartObject& object, DocRect bounds);
// Factors below 0 mirror.
void ScaleObject(ChartObject& object, DocPoint origin, double factorH, double factorV);
// Around the pivot, or around its own middle.
void RotateObject(ChartObject& object, int32_t degrees, std::optional<DocPoint> pivot = {});

// Sides that stay: 0 no change, 1 left or top, 2 the middle, 3 right or bottom.
struct ResizeAnchor {
  int32_t horizontal = 1, vertical = 1;
};
// To that size, or by so much with `isRelative`. A group whose members are turned differently keeps
// its proportions.
void ResizeObject(ChartObject& object, ResizeAnchor anchor, int32_t width, int32_t height,
                  bool isRelative);

// That each of its members has, however deep; none: they differ.
std::optional<int32_t> CommonRotation(const ChartObject& object);
bool IsTurned(const ChartObject& object);  // or something inside

// By the modes of ResizeAnchor; 0 where the mode is 0.
DocPoint AnchorOf(const DocRect& bounds, ResizeAnchor anchor);

}  // namespace zv
