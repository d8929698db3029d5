/*
 * Finds which object lies under a point. ObjectAt walks a list from its end, where the front
 * objects are, passes over those far from the point and asks HitsObject about the others. Shapes
 * are tested by their filled area and by the distance to their sides, a group by its members, and
 * other known kinds by their whole box.
 */
#include "chart/document/objects/hit_test.h"

#include <algorithm>
#include <cmath>

#include "chart/document/objects/object_geometry.h"
#include "chart/document/objects/object_outline.h"

namespace zv {
namespace {

constexpr double kReach = 2.5 * kUnitsPerPixel;  // beside a line

double DistanceToSide(DocPoint point, DocPoint from, DocPoint to) {
  const double dh = double(to.h) - from.h, dv = double(to.v) - from.v;
  const double h = double(point.h) - from.h, v = double(point.v) - from.v;
  const double length = dh * dh + dv * dv;
  // Clamping keeps the nearest place between the ends; a side without length counts as one point.
  // For a side from h 0 to 10 at v 0, a point at h 13, v 4 gives 1.3, held at 1, so the distance
  // is 5.
  const double along = length == 0 ? 0 : std::clamp((h * dh + v * dv) / length, 0.0, 1.0);
  return std::hypot(h - along * dh, v - along * dv);
}

bool TouchesLine(const ObjectOutline& outline, DocPoint point, double reach) {
  const std::vector<DocPoint>& points = outline.points;
  for (size_t i = 0; i + 1 < points.size(); ++i)
    if (DistanceToSide(point, points[i], points[i + 1]) <= reach) return true;
  return outline.isClosed && !points.empty() &&
         DistanceToSide(point, points.back(), points.front()) <= reach;
}

// Between an odd number of sides, as polygons are filled.
template <class Points>
bool IsInside(const Points& points, DocPoint point) {
  bool inside = false;
  for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
    const DocPoint a = points[i], b = points[before];
    // An end exactly at the point's height counts as below it, so a corner where the outline
    // passes on is crossed once. Level sides drop out, which also keeps the divisor below from
    // being zero.
    if ((a.v > point.v) == (b.v > point.v)) continue;
    const double at = a.h + (double(b.h) - a.h) * (double(point.v) - a.v) / (double(b.v) - a.v);
    if (point.h < at) inside = !inside;
  }
  return inside;
}

bool HitsShape(const ChartObject& object, DocPoint point) {
  const FillRecord* fill = FillOf(object);
  if (fill && fill->IsDrawn()) {
    const ObjectOutline area = OutlineOf(object, true);
    if (!area.points.empty() && IsInside(area.points, point)) return true;
  }
  const LineStyle& line = *LineOf(object);
  return TouchesLine(OutlineOf(object), point, std::max(kReach, line.width / 2.0));
}

DocRect Reach(DocPoint point) {
  DocRect near = RectBetween(point, point);
  near.Grow(static_cast<int32_t>(kReach));
  return near;
}

bool HitsObject(const ChartObject& object, DocPoint point, const DocRect& near) {
  if (object.isHidden || !ShowsIn(object, near)) return false;
  // Any member that is hit makes the whole group hit; ObjectAt for the outer list then returns the
  // group, not the member.
  if (const ChartObjectList* members = MembersOf(object))
    return ObjectAt(*members, point) != nullptr;
  // Relies on the order of the kinds: those from kRectangle on must have a line, which HitsShape
  // needs.
  if (object.Kind() >= ChartObjectKind::kRectangle) return HitsShape(object, point);
  if (object.Kind() == ChartObjectKind::kUnknown) return false;
  return object.rotation % 360 == 0 ? object.bounds.Contains(point)
                                    : IsInside(CornersOf(object), point);
}

}  // namespace

bool HitsObject(const ChartObject& object, DocPoint point) {
  return HitsObject(object, point, Reach(point));
}

ChartObjectRef ObjectAt(const ChartObjectList& objects, DocPoint point) {
  const DocRect near = Reach(point);
  const auto found = std::find_if(objects.rbegin(), objects.rend(), [&](const auto& object) {
    return !IsFarFrom(*object, near) && HitsObject(*object, point, near);
  });
  return found == objects.rend() ? nullptr : *found;
}

}  // namespace zv
