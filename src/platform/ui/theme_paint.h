// What the elements of the light theme are painted with. Only the platform's own files use it.
#pragma once

#include <functional>

#include "platform/draw/draw_core.h"
#include "platform/ui/ui_appearance.h"

namespace zv {

constexpr uint32_t kAccentColor = 0x3875D7;
constexpr uint32_t kLineColor = 0xC4C4C4;  // around buttons, fields and lists

constexpr Rect RectOf(int left, int top, int right, int bottom) {
  return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(bottom),
          static_cast<int16_t>(right)};
}
constexpr int WidthOf(const Rect& r) { return r.right - r.left; }
constexpr int HeightOf(const Rect& r) { return r.bottom - r.top; }
constexpr Rect Outset(const Rect& r, int by) {
  return RectOf(r.left - by, r.top - by, r.right + by, r.bottom + by);
}
// A square in the middle of the box.
constexpr Rect CenteredSquare(const Rect& box, int size) {
  const int left = box.left + (WidthOf(box) - size) / 2;
  const int top = box.top + (HeightOf(box) - size) / 2;
  return RectOf(left, top, left + size, top + size);
}

// The theme's callbacks find black on white, a normal pen and the default text mode; what they
// change ends with them.
class NormalDrawing {
 public:
  NormalDrawing();
  ~NormalDrawing();
  NormalDrawing(const NormalDrawing&) = delete;
  NormalDrawing& operator=(const NormalDrawing&) = delete;

 private:
  ThemeDrawingState fState = nullptr;
};

// Of the current port, as callbacks are told.
int16_t ThemeDepth();

// In the current port.
OSStatus PaintTheme(const Rect& box, const std::function<void(_cairo*)>& paint);

// Along each side, on the surface; more than one on fine screens.
int PixelsOfPoint(_cairo* cr);

struct FaceColors {
  uint32_t fill, edge;
};
// Of whatever can be pressed.
FaceColors FaceOf(uint32_t state);
uint32_t GlyphColorOf(uint32_t state);

enum Corner : uint8_t {
  kTopLeft = 1,
  kTopRight = 2,
  kBottomRight = 4,
  kBottomLeft = 8,
  kAllCorners = 15,
};

void FillBox(_cairo* cr, const Rect& box, uint32_t color);
void FrameBox(_cairo* cr, const Rect& box, uint32_t color);
// The middle of the outermost pixels, so that a stroke covers them.
void RoundedPath(_cairo* cr, const Rect& box, double radius, uint8_t corners = kAllCorners);
void PaintPath(_cairo* cr, const FaceColors& colors);  // fills and outlines it
void PaintBox(_cairo* cr, const Rect& box, double radius, const FaceColors& colors);

// A triangle of whole pixels in the middle of the box; its base is `size` points long, an odd
// number.
void FillArrow(_cairo* cr, const Rect& box, uint16_t orientation, int size, uint32_t color);

// Fills the 3 pixels around the box, whose corners have this radius; -1: none of its pixels is
// touched.
void PaintFocusRing(_cairo* cr, const Rect& box, double radius);

}  // namespace zv
