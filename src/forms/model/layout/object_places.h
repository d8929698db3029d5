// Where designed objects lie, which places they accept, and which points are theirs.
#pragma once

#include "forms/model/layout/layout_object.h"

namespace zv {

// With its corners in order; a line may be stored from any end.
Rect NormalisedBounds(const LayoutObject& object);

// As the mouse means it: near a line, and at any place inside everything else.
bool HitsObject(const LayoutObject& object, Point point);

// Members of a group keep their places in it, and grow with it.
void PlaceObject(LayoutObject& object, const Rect& bounds);
void OffsetObject(LayoutObject& object, int dh, int dv);
std::unique_ptr<LayoutObject> PlacedCopy(const LayoutObject& object, const Rect& bounds);

// Around all of its members.
void FitGroup(GroupObject& group);

// The nearest size that the object takes: texts have whole lines.
struct ObjectSize {
  int width = 0, height = 0;
};
ObjectSize ConstrainSize(const LayoutObject& object, ObjectSize wanted);

}  // namespace zv
