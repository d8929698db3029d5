/*
 * Holds the rectangle arithmetic that the other shapes build on. Position and size are stored, and
 * the right and bottom edges are computed from them at each call, so moving a shape moves those
 * too. VRect's assigning and combining methods go through the virtual setters, whereas Inset and
 * SetEmpty write the fields themselves.
 */
#include "toolbox/graphics/geometry/shapes.h"

#include <algorithm>
#include <cstdlib>

namespace zv {

void VPoint::Set(int32_t x, int32_t y) {
  fX = x;
  fY = y;
}

void VPoint::Offset(int32_t dx, int32_t dy) {
  fX += dx;
  fY += dy;
}

// The corner stays where it is when a size is negative: x 10 with width -4 covers 10 to 14, not 6
// to 10.
VShape::VShape(int32_t x, int32_t y, int32_t width, int32_t height)
    : fX(x), fY(y), fWidth(std::abs(width)), fHeight(std::abs(height)) {}

void VShape::SetPosition(int32_t x, int32_t y) {
  fX = x;
  fY = y;
}

void VShape::SetSize(int32_t width, int32_t height) {
  fWidth = width;
  fHeight = height;
}

bool VShape::Contains(const VPoint& point) const {
  return point.GetX() >= fX && point.GetX() < GetRight() && point.GetY() >= fY &&
         point.GetY() < GetBottom();
}

bool VShape::ContainsLocal(const VPoint& point) const {
  return point.GetX() >= 0 && point.GetX() < fWidth && point.GetY() >= 0 && point.GetY() < fHeight;
}

void VShape::Inset(int32_t dx, int32_t dy) {
  fX += dx;
  // Twice, as both sides move in: a width of 10 with dx 6 becomes -2, which IsEmpty counts as
  // empty.
  fWidth -= 2 * dx;
  fY += dy;
  fHeight -= 2 * dy;
}

bool VShape::Overlaps(const VShape& shape) const {
  return fX <= shape.GetRight() && fY <= shape.GetBottom() && GetRight() >= shape.fX &&
         GetBottom() >= shape.fY;
}

void VShape::SetEmpty() { fX = fY = fWidth = fHeight = 0; }

bool VShape::IsEmpty() const { return fWidth <= 0 || fHeight <= 0; }

VRect::VRect(Point topLeft, Point bottomRight)
    : VRect(topLeft.h, topLeft.v, bottomRight.h - topLeft.h, bottomRight.v - topLeft.v) {}

void VRect::Assign(const VShape& shape) {
  SetPosition(shape.GetX(), shape.GetY());
  SetSize(shape.GetWidth(), shape.GetHeight());
}

void VRect::Assign(const FrameGeometry& frame) {
  const FramePlace place = frame.GetPlace();
  SetPosition(place.x, place.y);
  SetSize(place.width, place.height);
}

VRect& VRect::Intersect(const VRect& other) {
  // The edges are taken before the setters run, since GetRight and GetBottom follow fX and fY.
  // Spans 0 to 10 and 10 to 20 give left and right 10, which counts as empty.
  const int32_t left = std::max(fX, other.fX), right = std::min(GetRight(), other.GetRight());
  const int32_t top = std::max(fY, other.fY), bottom = std::min(GetBottom(), other.GetBottom());
  const bool isEmpty = right <= left || bottom <= top;
  SetPosition(isEmpty ? 0 : left, isEmpty ? 0 : top);
  SetSize(isEmpty ? 0 : right - left, isEmpty ? 0 : bottom - top);
  return *this;
}

void VRect::Union(const VRect& other) {
  // A default rectangle united with one at (50, 50) of 10 by 10 gives (0, 0) with 60 by 60.
  const int32_t left = std::min(fX, other.fX), right = std::max(GetRight(), other.GetRight());
  const int32_t top = std::min(fY, other.fY), bottom = std::max(GetBottom(), other.GetBottom());
  SetPosition(left, top);
  SetSize(right - left, bottom - top);
}

bool VRect::operator==(const VRect& other) const {
  return fX == other.fX && fY == other.fY && fWidth == other.fWidth && fHeight == other.fHeight;
}

void VRect::ToQDRect(Rect& out) const {
  // An edge at 40000 comes out as -25536; ClampToPort would give 32767.
  out = {static_cast<int16_t>(fY), static_cast<int16_t>(fX), static_cast<int16_t>(GetBottom()),
         static_cast<int16_t>(GetRight())};
}

}  // namespace zv
