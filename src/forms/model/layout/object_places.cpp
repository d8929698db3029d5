/*
 * Answers where designed objects lie, moves and resizes them, and tests points against them. Moves
 * go through PlaceObject, which for a group also replaces the members by placed copies, level by
 * level through groups within groups. FitGroup works the other way and takes the bounds of a group
 * from its members. ConstrainSize only computes a size; applying it is left to the caller.
 */
#include "forms/model/layout/object_places.h"

#include <algorithm>
#include <cstdlib>

#include "forms/model/layout/text_styles.h"
#include "forms/model/records/text_metrics.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

bool HitsLine(const DrawingObject& line, Point point) {
  const int dx = line.bounds.right - line.bounds.left, dy = line.bounds.bottom - line.bounds.top;
  const int h = point.h - line.bounds.left, v = point.v - line.bounds.top;
  Rect around = NormalisedBounds(line);
  // Negative insets enlarge the box by the pen and 2 more on each side, so that level and upright
  // lines have an area to hit.
  InsetRect(&around, static_cast<int16_t>(-line.drawing.penWidth - 2),
            static_cast<int16_t>(-line.drawing.penHeight - 2));
  if (!PtInRect(point, &around)) return false;
  // The box alone decides for upright and level lines; this also keeps the divisions below from
  // dividing by zero.
  if (dx == 0 || dy == 0) return true;
  // The gap is measured across the line's longer direction, dividing by the longer side. For dx
  // 100 and dy 50, the point at h 40 and v 22 gives 40 * 50 / 100 - 22, a distance of 2, which
  // hits with a pen width of 1, where up to 4 is allowed.
  const int distance =
      std::abs(dx) < std::abs(dy) ? std::abs(v * dx / dy - h) : std::abs(h * dy / dx - v);
  return distance <= line.drawing.penWidth + 3;
}

// The same part of the new length.
int16_t Scaled(int coordinate, int from, int length, int newFrom, int newLength) {
  // Without an old length there is no proportion to keep, so the distance from the start is kept
  // instead.
  if (length == 0) return ClampToPort(newFrom + coordinate - from);
  // Coordinate 30 in a length of 40 from 10, moved to a length of 80 from 100, gives 100 + 20 * 80
  // / 40 = 140. The product is computed in 64 bits so that it can't overflow.
  return ClampToPort(newFrom + int64_t{coordinate - from} * newLength / length);
}

bool HasWholeLines(DisplayType type) {
  return type == kEntryDisplay || type == kShownTextDisplay || type == kArrayDisplay ||
         type == kHierarchicalListDisplay;
}

// 0: any height.
int LineHeightOf(const LayoutObject& object) {
  switch (object.GetRecordKind()) {
    case kTextObject:
    case kFieldObject: return LineHeight(*ShownTextLook(object));
    case kActiveObject: {
      const bool hasLines = HasWholeLines(static_cast<const VarObject&>(object).displayType);
      return hasLines ? LineHeight(*ShownTextLook(object)) : 0;
    }
    default: return 0;
  }
}

}  // namespace

Rect NormalisedBounds(const LayoutObject& object) {
  const Rect& bounds = object.bounds;
  return {std::min(bounds.top, bounds.bottom), std::min(bounds.left, bounds.right),
          std::max(bounds.top, bounds.bottom), std::max(bounds.left, bounds.right)};
}

bool HitsObject(const LayoutObject& object, Point point) {
  if (object.GetRecordKind() == kLineObject)
    return HitsLine(static_cast<const DrawingObject&>(object), point);
  Rect around = NormalisedBounds(object);
  // PtInRect leaves out the right and bottom edges. Enlarging by 1 brings them in, and lets an
  // object without width or height be hit.
  InsetRect(&around, -1, -1);
  return PtInRect(point, &around);
}

void PlaceObject(LayoutObject& object, const Rect& bounds) {
  if (object.GetRecordKind() == kGroupObject) {
    const Rect& old = object.bounds;
    const int width = old.right - old.left, height = old.bottom - old.top;
    const int newWidth = bounds.right - bounds.left, newHeight = bounds.bottom - bounds.top;
    for (ObjectRef& member : static_cast<GroupObject&>(object).members) {
      const Rect& own = member->bounds;
      // A member is exchanged for a copy, not changed itself. The copy is placed by PlaceObject
      // again, which takes care of groups inside this one.
      member = PlacedCopy(*member, {Scaled(own.top, old.top, height, bounds.top, newHeight),
                                    Scaled(own.left, old.left, width, bounds.left, newWidth),
                                    Scaled(own.bottom, old.top, height, bounds.top, newHeight),
                                    Scaled(own.right, old.left, width, bounds.left, newWidth)});
    }
  }
  // This must come last: the members are scaled from the old bounds, which the reference above
  // still reads.
  object.bounds = bounds;
}

void OffsetObject(LayoutObject& object, int dh, int dv) {
  const Rect& own = object.bounds;
  // Going through PlaceObject makes the members of a group move along.
  PlaceObject(object, {ClampToPort(own.top + dv), ClampToPort(own.left + dh),
                       ClampToPort(own.bottom + dv), ClampToPort(own.right + dh)});
}

std::unique_ptr<LayoutObject> PlacedCopy(const LayoutObject& object, const Rect& bounds) {
  std::unique_ptr<LayoutObject> copy = object.Clone();
  PlaceObject(*copy, bounds);
  return copy;
}

void FitGroup(GroupObject& group) {
  if (group.members.empty()) return;
  // The bounds start inside out, so that the first member replaces all four sides. A group without
  // members returned above and keeps its bounds.
  Rect all{INT16_MAX, INT16_MAX, INT16_MIN, INT16_MIN};
  for (const ObjectRef& member : group.members) {
    const Rect own = NormalisedBounds(*member);
    all = {std::min(all.top, own.top), std::min(all.left, own.left),
           std::max(all.bottom, own.bottom), std::max(all.right, own.right)};
  }
  // Set directly, since PlaceObject would move the members that have just been measured.
  group.bounds = all;
}

ObjectSize ConstrainSize(const LayoutObject& object, ObjectSize wanted) {
  constexpr ObjectSize kSmallestSubform{25, 20};
  const FormObjectKind kind = object.GetRecordKind();
  if (kind == kLineObject)
    return wanted.width == 0 && wanted.height == 0 ? ObjectSize{0, 1} : wanted;
  if (kind == kSubformObject)
    return {std::max(wanted.width, kSmallestSubform.width),
            std::max(wanted.height, kSmallestSubform.height)};
  ObjectSize size{std::max(wanted.width, 1), std::max(wanted.height, 1)};
  if (const int line = LineHeightOf(object); line > 0)
    size.height = std::max(size.height / line, 1) * line;
  return size;
}

}  // namespace zv
