/*
 * Does the arithmetic of points and rectangles in 16-bit coordinates. Rectangles are half open:
 * the right and bottom sides lie just outside, so one whose sides meet or cross is empty. Results
 * are worked out in full before they are stored, so a target may also be a source.
 */
#include "platform/draw/draw_types.h"

#include <algorithm>

namespace zv {
namespace {

int16_t MapSide(int value, int fromStart, int fromEnd, int toStart, int toEnd) {
  const int64_t from = fromEnd - fromStart, to = toEnd - toStart;
  int64_t distance = value - fromStart;
  if (from != 0 && from != to) {
    // Doubling both terms keeps the half whole: from length 4 to 2, a distance of 1 gives (4 + 4)
    // / 8 = 1, and -3 gives (-12 + 4) / 8 = -1.
    const int64_t scaled = 2 * distance * to + from;  // half up: floor(x + 1/2)
    const int64_t divisor = 2 * from;
    // Division cuts toward zero, so an inexact negative quotient needs one less: from 3 to 2, a
    // distance of -1 gives -1 / 6, which is 0 and becomes -1.
    distance = scaled / divisor - (scaled % divisor != 0 && (scaled < 0) != (divisor < 0));
  }
  return static_cast<int16_t>(std::clamp<int64_t>(toStart + distance, INT16_MIN, INT16_MAX));
}

}  // namespace

void SetRect(Rect* r, int left, int top, int right, int bottom) {
  *r = {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(bottom),
        static_cast<int16_t>(right)};
}

void OffsetRect(Rect* r, int dh, int dv) {
  SetRect(r, r->left + dh, r->top + dv, r->right + dh, r->bottom + dv);
}

void InsetRect(Rect* r, int dh, int dv) {
  SetRect(r, r->left + dh, r->top + dv, r->right - dh, r->bottom - dv);
}

Boolean SectRect(const Rect* a, const Rect* b, Rect* out) {
  const Rect shared{std::max(a->top, b->top), std::max(a->left, b->left),
                    std::min(a->bottom, b->bottom), std::min(a->right, b->right)};
  *out = EmptyRect(&shared) ? Rect{} : shared;
  return !EmptyRect(out);
}

void UnionRect(const Rect* a, const Rect* b, Rect* out) {
  *out = {std::min(a->top, b->top), std::min(a->left, b->left), std::max(a->bottom, b->bottom),
          std::max(a->right, b->right)};
}

Boolean EqualRect(const Rect* a, const Rect* b) { return *a == *b; }

Boolean EmptyRect(const Rect* r) { return r->right <= r->left || r->bottom <= r->top; }

Boolean PtInRect(Point p, const Rect* r) {
  return p.h >= r->left && p.h < r->right && p.v >= r->top && p.v < r->bottom;
}

void MapPt(Point* p, const Rect* from, const Rect* to) {
  *p = {MapSide(p->v, from->top, from->bottom, to->top, to->bottom),
        MapSide(p->h, from->left, from->right, to->left, to->right)};
}

// Corners are mapped one by one, so rectangles that share a side still share it, but equal widths
// may differ afterwards: from 4 to 2, 0..1 stays 0..1 while 1..2 becomes 1..1.
void MapRect(Rect* r, const Rect* from, const Rect* to) {
  Point topLeft{r->top, r->left}, bottomRight{r->bottom, r->right};
  MapPt(&topLeft, from, to);
  MapPt(&bottomRight, from, to);
  *r = {topLeft.v, topLeft.h, bottomRight.v, bottomRight.h};
}

}  // namespace zv
