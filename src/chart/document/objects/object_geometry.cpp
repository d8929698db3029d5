/*
 * Measures, moves, scales, resizes and turns objects. The bounds of an object are kept as if it
 * were not turned, and its rotation beside them; ExtentOf gives the room it takes when turned.
 * Polygons, arcs, lines and groups have points or members that decide the bounds, so a change goes
 * to those first and UpdateBounds follows. ResizeObject works out a new rectangle, SetObjectBounds
 * gives it to the object, and ScaleObject does the work for what has points.
 */
#include "chart/document/objects/object_geometry.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "chart/document/objects/object_outline.h"
#include "chart/document/text/page_text.h"

namespace zv {
namespace {

constexpr int32_t kLeastExtent = 576;  // where a shape without width gets one

// The members are copies from then on.
template <class Edit>
void EditMembers(ChartObject& group, const Edit& edit) {
  for (ChartObjectRef& member : group.As<ChartObject::Group>()->members) {
    // Members may be shared with other holders of the group, which keep the old ones unchanged.
    // The copy is not deep: members of an inner group are copied when the edit reaches that group
    // in turn.
    auto copy = std::make_shared<ChartObject>(*member);
    edit(*copy);
    member = std::move(copy);
  }
}

// Computed as double, so that large distances do not overflow before they are limited. From origin
// 100, place 300 goes to 500 with factor 2, and to -100 with factor -1, which mirrors it.
int32_t Scaled(int32_t place, int32_t origin, double factor) {
  return ClampToUnits(origin + (double(place) - origin) * factor);
}

DocPoint Scaled(DocPoint point, DocPoint origin, double factorH, double factorV) {
  return {Scaled(point.v, origin.v, factorV), Scaled(point.h, origin.h, factorH)};
}

DocRect Scaled(const DocRect& rect, DocPoint origin, double factorH, double factorV) {
  // A negative factor swaps the corners; RectBetween puts them in order again.
  return RectBetween(Scaled(DocPoint{rect.top, rect.left}, origin, factorH, factorV),
                     Scaled(DocPoint{rect.bottom, rect.right}, origin, factorH, factorV));
}

void ScaleArc(ChartObject::Arc& arc, DocPoint origin, double factorH, double factorV) {
  arc.centre = Scaled(arc.centre, origin, factorH, factorV);
  arc.radiusH = ClampToUnits(arc.radiusH * factorH);
  arc.radiusV = ClampToUnits(arc.radiusV * factorV);
  // A negative radius means the arc was mirrored, so its angles are too and the radius becomes
  // positive again. Left to right, an arc from 0 over 90 degrees now starts at 90; the extent
  // stays as it is.
  if (arc.radiusH < 0) {
    arc.start = static_cast<int16_t>((540 - arc.start - arc.extent) % 360);
    arc.radiusH = -arc.radiusH;
  }
  // Mirrored top to bottom, the old end becomes the new start: an arc from 0 over 90 degrees
  // starts at 270. After both mirrorings it starts at 180, which is half a turn.
  if (arc.radiusV < 0) {
    const int last = (arc.start + arc.extent) % 360;
    arc.start = static_cast<int16_t>(last > 0 ? 360 - last : -last);
    arc.radiusV = -arc.radiusV;
  }
}

// It draws as large as it needs, which may be more than was asked for.
void SetChartFrame(ChartObject& object, const DocRect& bounds) {
  ChartRecord* chart = object.EditChart();
  const int16_t width = std::max<int16_t>(PixelsOfUnits(bounds.Width()), 1),
                height = std::max<int16_t>(PixelsOfUnits(bounds.Height()), 1);
  // Has to come before UpdateBounds, which keeps the top left corner and takes only the size from
  // the chart.
  object.bounds = bounds;
  chart->source.attachment = 1;
  chart->SetFrame({0, 0, height, width});
  UpdateBounds(object);
}

// For what has points: a factor for each direction that has an extent.
void FitIntoRect(ChartObject& object, DocRect bounds) {
  const DocRect before = object.bounds;
  // Moves the top left corner into place first, so that the scaling below can hold it fixed. Old
  // sizes come from the copy, as the object changes here.
  OffsetObject(object, ClampToUnits(double(bounds.left) - before.left),
               ClampToUnits(double(bounds.top) - before.top));
  // Scaled to nothing, all points would fall together and no later factor could part them again,
  // so a least extent is kept.
  if (before.Width() != 0 && bounds.Width() == 0)
    bounds.right = AddUnits(bounds.left, kLeastExtent);
  if (before.Height() != 0 && bounds.Height() == 0)
    bounds.bottom = AddUnits(bounds.top, -kLeastExtent);
  const auto factor = [](int64_t now, int64_t was) {
    // A direction without extent cannot be scaled, and the points stay as they are there.
    return was == 0 ? 1 : double(now) / double(was);
  };
  ScaleObject(object, {bounds.top, bounds.left}, factor(bounds.Width(), before.Width()),
              factor(bounds.Height(), before.Height()));
}

// Half of the line lies outside.
int32_t InkMargin(const ChartObject& object) {
  const LineStyle* line = LineOf(object);
  if (!line) return 0;
  if (const auto* shape = object.As<ChartObject::Line>(); shape && shape->ends != 0)
    return 2 * line->width + UnitsOfPixels(8);
  return object.Kind() == ChartObjectKind::kText ? line->width : line->width / 2;
}

}  // namespace

DocRect ExtentOf(const ChartObject& object) {
  if (const ChartObjectList* members = MembersOf(object)) return ExtentOf(*members);
  // Charts are drawn upright whatever their rotation, so their bounds hold as they are.
  if (object.rotation % 360 == 0 || object.Kind() == ChartObjectKind::kChart) return object.bounds;
  const ObjectOutline outline = OutlineOf(object, true);
  // What has no outline points is measured by its turned corners.
  return BoundsOf(outline.points.empty() ? CornersOf(object) : std::span(outline.points));
}

DocRect ExtentOf(const ChartObjectList& objects) {
  // Starts with nothing rather than with an empty rectangle, which would draw the origin in: one
  // object from 100 to 200 would seem to reach from 0 to 200. Hidden objects count too, and an
  // empty list gives an empty rectangle.
  std::optional<DocRect> all;
  for (const ChartObjectRef& object : objects) {
    const DocRect one = ExtentOf(*object);
    if (all) all->Include(one);
    all = all.value_or(one);
  }
  return all.value_or(DocRect{});
}

DocRect InkBounds(const ChartObject& object) {
  if (const ChartObjectList* members = MembersOf(object)) {
    DocRect all = ExtentOf(object);
    // Each member brings its own margin, so a thick line at the edge of a group is covered as
    // well.
    for (const ChartObjectRef& member : *members) all.Include(InkBounds(*member));
    return all;
  }
  constexpr int32_t kSoftEdge = 2 * kUnitsPerPixel;
  DocRect bounds = ExtentOf(object);
  bounds.Grow(InkMargin(object) + kSoftEdge);
  return bounds;
}

// To be called after points, members or contents have changed. Kinds not named here have nothing
// but their bounds to go by, and keep them.
void UpdateBounds(ChartObject& object) {
  switch (object.Kind()) {
    case ChartObjectKind::kText: FitTextHeight(object); break;
    case ChartObjectKind::kChart: {
      const Rect drawn = object.GetChart()->Bounds();
      // The top left corner stays, and the size follows what the chart really draws.
      object.bounds.right = AddUnits(object.bounds.left, UnitsOfPixels(drawn.right - drawn.left));
      object.bounds.bottom =
          AddUnits(object.bounds.top, -int64_t{UnitsOfPixels(drawn.bottom - drawn.top)});
      break;
    }
    case ChartObjectKind::kPolygon:
      object.bounds = BoundsOf(object.As<ChartObject::Polygon>()->points);
      break;
    case ChartObjectKind::kArc: {
      // The outline comes turned, but the bounds must be those before the turn, so they are
      // measured on a copy with rotation 0.
      ChartObject upright = object;
      upright.rotation = 0;
      object.bounds = BoundsOf(OutlineOf(upright, true).points);
      break;
    }
    case ChartObjectKind::kLine: {
      const auto& line = *object.As<ChartObject::Line>();
      object.bounds = RectBetween(line.from, line.to);
      break;
    }
    case ChartObjectKind::kGroup:
      // Takes the extents of the members, turned as they are; the group's own rotation plays no
      // part.
      object.bounds = ExtentOf(object.As<ChartObject::Group>()->members);
      break;
    default: break;
  }
}

void OffsetObject(ChartObject& object, int32_t dh, int32_t dv) {
  // Also spares a group the copying of its members.
  if (dh == 0 && dv == 0) return;
  const auto move = [=](DocPoint& point) {
    point = {AddUnits(point.v, dv), AddUnits(point.h, dh)};
  };
  // Bounds and points move by the same amount, so there is no need to measure again. A positive dv
  // moves up.
  object.bounds.Offset(dh, dv);
  if (auto* polygon = object.As<ChartObject::Polygon>()) {
    std::ranges::for_each(polygon->points, move);
  } else if (auto* arc = object.As<ChartObject::Arc>()) {
    move(arc->centre);
  } else if (auto* line = object.As<ChartObject::Line>()) {
    move(line->from);
    move(line->to);
  } else if (object.As<ChartObject::Group>()) {
    EditMembers(object, [=](ChartObject& member) { OffsetObject(member, dh, dv); });
  }
}

// This and SetObjectBounds call each other, but not without end: only kinds without points or
// members are passed on from here, and those are the ones SetObjectBounds does not send back
// through FitIntoRect.
void ScaleObject(ChartObject& object, DocPoint origin, double factorH, double factorV) {
  if (auto* polygon = object.As<ChartObject::Polygon>()) {
    for (DocPoint& point : polygon->points) point = Scaled(point, origin, factorH, factorV);
    UpdateBounds(object);
  } else if (auto* arc = object.As<ChartObject::Arc>()) {
    ScaleArc(*arc, origin, factorH, factorV);
    UpdateBounds(object);
  } else if (auto* line = object.As<ChartObject::Line>()) {
    line->from = Scaled(line->from, origin, factorH, factorV);
    line->to = Scaled(line->to, origin, factorH, factorV);
    UpdateBounds(object);
  } else if (object.As<ChartObject::Group>()) {
    EditMembers(object,
                [=](ChartObject& member) { ScaleObject(member, origin, factorH, factorV); });
    UpdateBounds(object);
  } else {
    SetObjectBounds(object, Scaled(object.bounds, origin, factorH, factorV));
  }
}

void SetObjectBounds(ChartObject& object, DocRect bounds) {
  switch (object.Kind()) {
    case ChartObjectKind::kText:
      // The width is kept as asked, while UpdateBounds fits the height to the text, so the result
      // may differ from the given rectangle.
      object.bounds = bounds;
      UpdateBounds(object);
      break;
    case ChartObjectKind::kChart: SetChartFrame(object, bounds); break;
    case ChartObjectKind::kPolygon:
    case ChartObjectKind::kArc:
    case ChartObjectKind::kLine:
    case ChartObjectKind::kGroup: FitIntoRect(object, bounds); break;
    default: object.bounds = bounds; break;
  }
}

void RotateObject(ChartObject& object, int32_t degrees, std::optional<DocPoint> pivot) {
  const DocPoint centre = object.bounds.Centre();
  const DocPoint around = pivot.value_or(centre);
  if (object.As<ChartObject::Group>()) {
    // The members turn around one common point, fixed before the first of them changes. Without a
    // pivot that is the centre of the group.
    EditMembers(object, [=](ChartObject& member) { RotateObject(member, degrees, around); });
    object.rotation = static_cast<int16_t>(((object.rotation + degrees) % 360 + 360) % 360);
    UpdateBounds(object);
    return;
  }
  // An object is drawn turned around its own centre, so it is enough to move that centre around
  // the pivot and add the degrees. Without a pivot the centre stays.
  const DocPoint turned = DocTurn(around, degrees)(centre);
  OffsetObject(object, ClampToUnits(double(turned.h) - centre.h),
               ClampToUnits(double(turned.v) - centre.v));
  // Brings the sum into 0 to 359, also from below: 350 + 30 gives 20, and 10 - 30 gives 340.
  object.rotation = static_cast<int16_t>(((object.rotation + degrees) % 360 + 360) % 360);
}

std::optional<int32_t> CommonRotation(const ChartObject& object) {
  std::optional<int32_t> common;
  const bool isOne = ForEachObject(object, [&](const ChartObject& part) {
    // Groups are passed over, only their parts count. The first part sets the rotation and each
    // later one must match it; 370 and 10 are the same. A group without parts gives nothing.
    if (MembersOf(part)) return true;
    const int32_t rotation = (part.rotation % 360 + 360) % 360;
    return common.value_or(rotation) == rotation && (common = rotation, true);
  });
  return isOne ? common : std::nullopt;
}

bool IsTurned(const ChartObject& object) {
  if (!MembersOf(object)) return object.rotation % 360 != 0;
  return !ForEachObject(object, [](const ChartObject& part) { return part.rotation % 360 == 0; });
}

DocPoint AnchorOf(const DocRect& bounds, ResizeAnchor anchor) {
  const DocPoint centre = bounds.Centre();
  // Mode 1 is left or top, 2 the centre, 3 right or bottom. Mode 0 leaves a direction alone, so
  // its entry is only a filler, also used for modes out of range.
  const int32_t across[] = {0, bounds.left, centre.h, bounds.right};
  const int32_t down[] = {0, bounds.top, centre.v, bounds.bottom};
  const auto index = [](int32_t mode) { return mode >= 0 && mode <= 3 ? mode : 0; };
  return {down[index(anchor.vertical)], across[index(anchor.horizontal)]};
}

void ResizeObject(ChartObject& object, ResizeAnchor anchor, int32_t width, int32_t height,
                  bool isRelative) {
  const int64_t oldWidth = object.bounds.Width(), oldHeight = object.bounds.Height();
  // A negative absolute size means that this direction is not to change. A relative one may be
  // negative, and then makes the object smaller.
  if (!isRelative && width < 0) anchor.horizontal = 0;
  if (!isRelative && height < 0) anchor.vertical = 0;
  const auto wanted = [=](int32_t mode, int64_t old, int64_t size) {
    if (mode == 0 || old <= 0) return old;
    return isRelative ? std::max<int64_t>(old + size, 0) : size;
  };
  const auto clamped = [](double size) {
    return static_cast<int64_t>(std::clamp<double>(size, kUnitsPerPixel, kLongestSide));
  };
  int64_t newWidth = wanted(anchor.horizontal, oldWidth, width);
  int64_t newHeight = wanted(anchor.vertical, oldHeight, height);
  // Comes before the limits, so that an object smaller than a pixel is not enlarged when nothing
  // was asked for.
  if (newWidth == oldWidth && newHeight == oldHeight) return;
  // Parts turned differently from their group would be distorted by unequal factors. The height
  // then follows the width, whatever height was asked for: 400 by 200 made 600 wide becomes 300
  // high.
  const bool keepsShape = MembersOf(object) && CommonRotation(object) != object.rotation;
  if (keepsShape && anchor.horizontal != 0 && oldWidth > 0)
    newHeight = clamped(double(oldHeight) * double(newWidth) / double(oldWidth));
  if (newWidth != oldWidth) newWidth = clamped(double(newWidth));
  if (newHeight != oldHeight) newHeight = clamped(double(newHeight));

  const DocPoint fixed = AnchorOf(object.bounds, anchor);
  DocRect bounds = object.bounds;
  if (anchor.horizontal != 0)
    bounds.left = AddUnits(fixed.h, -newWidth * (anchor.horizontal - 1) / 2);
  if (anchor.vertical != 0) bounds.top = AddUnits(fixed.v, newHeight * (anchor.vertical - 1) / 2);
  bounds.right = AddUnits(bounds.left, newWidth);
  bounds.bottom = AddUnits(bounds.top, -newHeight);
  SetObjectBounds(object, bounds);
}

}  // namespace zv
