/*
 * Turns rectangles, polygons, arcs and lines into corner points. OutlineOf builds the points
 * level, with AddRectangle and AddArc doing the curved parts, and only then turns them around the
 * middle of the bounds. Points are given vertical first, and vertical values grow upwards.
 * ArrowheadOf works apart from this, on the ends of the line as they are stored, without a turn.
 */
#include "chart/document/objects/object_outline.h"

#include <algorithm>
#include <cmath>

namespace zv {
namespace {

// So many that nobody sees corners.
int SegmentsOf(double radius, double degrees) {
  constexpr double kFewest = 1, kMost = 720, kPerPixel = 7;
  // The count grows with the root of the radius and in step with the angle. A radius of 100 pixels
  // gives 8 + 70 = 78 for the whole oval and 19.5, rounded up to 20, for a quarter.
  const double whole = 8 + kPerPixel * std::sqrt(std::max(radius, 0.0) / kUnitsPerPixel);
  return static_cast<int>(std::clamp(std::ceil(whole * std::abs(degrees) / 360), kFewest, kMost));
}

struct Oval {
  double centreH, centreV, radiusH, radiusV;
};

// Degrees from three o'clock, counter-clockwise.
void AddArc(std::vector<DocPoint>& points, const Oval& oval, double start, double extent) {
  const int segments = SegmentsOf(std::max(oval.radiusH, oval.radiusV), extent);
  // Both ends get a point, so there is one more than segments.
  for (int i = 0; i <= segments; ++i) {
    const double angle = (start + extent * i / segments) * M_PI / 180;
    points.push_back({ClampToUnits(oval.centreV + oval.radiusV * std::sin(angle)),
                      ClampToUnits(oval.centreH + oval.radiusH * std::cos(angle))});
  }
}

void AddRectangle(std::vector<DocPoint>& points, const DocRect& box, int32_t radius) {
  // Each half side limits its own direction, so in a low box the corners become flat ovals instead
  // of overlapping.
  const double h = std::min<double>(std::max(radius, 0), static_cast<double>(box.Width()) / 2);
  const double v = std::min<double>(std::max(radius, 0), static_cast<double>(box.Height()) / 2);
  if (h < 1 || v < 1) {
    points = {
        {box.top, box.left}, {box.top, box.right}, {box.bottom, box.right}, {box.bottom, box.left}};
    return;
  }
  // Counter-clockwise from the right side. The straight sides come about by joining the end of one
  // arc to the start of the next.
  AddArc(points, {box.right - h, box.top - v, h, v}, 0, 90);
  AddArc(points, {box.left + h, box.top - v, h, v}, 90, 90);
  AddArc(points, {box.left + h, box.bottom + v, h, v}, 180, 90);
  AddArc(points, {box.right - h, box.bottom + v, h, v}, 270, 90);
}

Oval OvalOf(const ChartObject::Arc& arc) {
  return {double(arc.centre.h), double(arc.centre.v), double(arc.radiusH), double(arc.radiusV)};
}

DocTurn TurnOf(const ChartObject& object) { return {object.bounds.Centre(), object.rotation}; }

}  // namespace

ObjectOutline OutlineOf(const ChartObject& object, bool wedge) {
  ObjectOutline outline;
  if (const auto* rectangle = object.As<ChartObject::Rectangle>()) {
    AddRectangle(outline.points, object.bounds, rectangle->cornerRadius);
    outline.isClosed = true;
  } else if (const auto* polygon = object.As<ChartObject::Polygon>()) {
    outline = {polygon->points, polygon->isClosed};
  } else if (const auto* arc = object.As<ChartObject::Arc>()) {
    AddArc(outline.points, OvalOf(*arc), arc->start, arc->extent);
    outline.isClosed = arc->IsWhole();
    // The last point of a whole arc repeats the first, and closing needs it once.
    if (outline.isClosed) outline.points.pop_back();
    if (wedge && !outline.isClosed) outline.points.push_back(arc->centre);
  } else if (const auto* line = object.As<ChartObject::Line>()) {
    outline.points = {line->from, line->to};
  }
  if (object.rotation != 0) {
    const DocTurn turn = TurnOf(object);
    for (DocPoint& point : outline.points) point = turn(point);
  }
  return outline;
}

std::array<DocPoint, 4> CornersOf(const ChartObject& object) {
  const DocTurn turn = TurnOf(object);
  const DocRect& box = object.bounds;
  return {turn({box.top, box.left}), turn({box.top, box.right}), turn({box.bottom, box.right}),
          turn({box.bottom, box.left})};
}

std::optional<Arrowhead> ArrowheadOf(const ChartObject::Line& line, bool atEnd) {
  constexpr double kLeastLength = 10 * kUnitsPerPixel, kHalfAngle = 22.5 * M_PI / 180;
  const DocPoint tip = atEnd ? line.to : line.from, other = atEnd ? line.from : line.to;
  const double dh = double(other.h) - tip.h, dv = double(other.v) - tip.v;
  // Without a length there is no direction to lay the barbs along.
  if (dh == 0 && dv == 0) return {};
  const double length = kLeastLength + 2.0 * line.line.width, along = std::atan2(dv, dh);
  const auto at = [&](double angle, double distance) {
    return DocPoint{ClampToUnits(tip.v + distance * std::sin(angle)),
                    ClampToUnits(tip.h + distance * std::cos(angle))};
  };
  // The base lies halfway between the barbs, at the cosine of 22.5 degrees: about 0.92 of their
  // distance from the tip.
  return Arrowhead{tip, at(along + kHalfAngle, length), at(along - kHalfAngle, length),
                   at(along, length * std::cos(kHalfAngle))};
}

}  // namespace zv
