/*
 * Adds a frame's origin, in its window or on the screen, and only then turns the result into a
 * QuickDraw Rect.
 */
#include "toolbox/views/frames/frame_places.h"

namespace zv {

Rect RectInWindow(const VFrame& frame, VRect inside) {
  int32_t h, v;
  frame.GetOrigin(h, v);
  inside.SetPosition(inside.GetX() + h, inside.GetY() + v);
  Rect place;
  inside.ToQDRect(place);
  return place;
}

Rect RectOnScreen(const VFrame& frame) {
  int32_t h, v;
  frame.GetScreenOrigin(h, v);
  Rect place;
  VRect(h, v, frame.GetWidth(), frame.GetHeight()).ToQDRect(place);
  return place;
}

}  // namespace zv
