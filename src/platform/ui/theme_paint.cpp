/*
 * Turns theme states, rectangles and colours into cairo drawing that the other theme painters
 * share. PaintTheme obtains the current port and hands a cairo context to a callback; the
 * remaining painters draw on that context in whole-pixel boxes. Shapes are built by RoundedPath,
 * which leaves a path for PaintPath to fill and outline. NormalDrawing brackets such work, saving
 * the drawing state when made and putting it back when it goes out of scope.
 */
#include "platform/ui/theme_paint.h"

#include <cairo.h>

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_labels.h"

namespace zv {
namespace {

constexpr double kPi = 3.14159265358979323846;

// From the inside out.
constexpr uint32_t kRingColors[] = {0x3A7BE0, 0x85B0EF, 0xC3D9F7};

}  // namespace

NormalDrawing::NormalDrawing() {
  // The state is taken before it is normalised; the other way round, the destructor would put back
  // the normal state instead of the caller's.
  GetThemeDrawingState(&fState);
  NormalizeThemeDrawingState();
}
NormalDrawing::~NormalDrawing() { SetThemeDrawingState(fState, true); }

int16_t ThemeDepth() { return GetPixDepth(GetPortPixMap(DrawCurrentPort())); }

OSStatus PaintTheme(const Rect& box, const std::function<void(cairo_t*)>& paint) {
  CGrafPtr port;
  GetPort(&port);
  // Without a current port nothing is painted, and the result is still 0.
  if (port) DrawWithCairo(port, box, paint);
  return 0;
}

int PixelsOfPoint(cairo_t* cr) {
  double across, down;
  cairo_surface_get_device_scale(cairo_get_target(cr), &across, &down);
  return static_cast<int>(across);
}

FaceColors FaceOf(uint32_t state) {
  switch (state) {
    case kThemeStateActive: return {0xFDFDFD, 0xB8B8B8};
    case kThemeStatePressed: return {0xD2D2D2, 0xA0A0A0};
    case kThemeStateUnavailable:
    case kThemeStateUnavailableInactive: return {0xF2F2F2, 0xD6D6D6};
    default: return {0xF8F8F8, kLineColor};
  }
}

uint32_t GlyphColorOf(uint32_t state) {
  switch (state) {
    case kThemeStateActive: return 0x404040;
    case kThemeStatePressed: return 0x202020;
    case kThemeStateInactive: return 0x9A9A9A;
    default: return 0xB8B8B8;
  }
}

void FillBox(cairo_t* cr, const Rect& box, uint32_t color) {
  SetCairoColor(cr, color);
  cairo_rectangle(cr, box.left, box.top, WidthOf(box), HeightOf(box));
  cairo_fill(cr);
}

void FrameBox(cairo_t* cr, const Rect& box, uint32_t color) {
  SetCairoColor(cr, color);
  cairo_set_line_width(cr, 1);
  // A line is centred on its path, so half a pixel inwards puts it on whole pixels: for a box from
  // 0 to 10 the path runs from 0.5 to 9.5 and covers pixels 0 and 9 exactly.
  cairo_rectangle(cr, box.left + 0.5, box.top + 0.5, WidthOf(box) - 1, HeightOf(box) - 1);
  cairo_stroke(cr);
}

void RoundedPath(cairo_t* cr, const Rect& box, double radius, uint8_t corners) {
  const double left = box.left + 0.5, top = box.top + 0.5;
  const double right = box.right - 0.5, bottom = box.bottom - 0.5;
  // The radius is at most half the shorter side: a 20 by 10 box has sides of 19 and 9 here, so
  // 4.5. The inner max keeps the upper limit from falling below 0, which std::clamp doesn't allow.
  radius = std::clamp(radius, 0.0, std::max(0.0, std::min(right - left, bottom - top) / 2));
  // An arc without a radius is its corner.
  const auto corner = [&](Corner which, double h, double v, double inH, double inV, double start) {
    const double r = corners & which ? radius : 0;
    // The centre lies r inwards from the corner, and a quarter turn runs clockwise from `start`.
    // cairo_arc joins it to the previous corner with a straight line, which makes the sides.
    cairo_arc(cr, h + inH * r, v + inV * r, r, start, start + kPi / 2);
  };
  cairo_new_path(cr);
  corner(kTopLeft, left, top, 1, 1, kPi);
  corner(kTopRight, right, top, -1, 1, kPi * 1.5);
  corner(kBottomRight, right, bottom, -1, -1, 0);
  corner(kBottomLeft, left, bottom, 1, -1, kPi / 2);
  cairo_close_path(cr);
}

void PaintPath(cairo_t* cr, const FaceColors& colors) {
  SetCairoColor(cr, colors.fill);
  // The path is kept for the stroke, which comes second so that the edge covers the rim of the
  // fill.
  cairo_fill_preserve(cr);
  SetCairoColor(cr, colors.edge);
  cairo_set_line_width(cr, 1);
  cairo_stroke(cr);
}

void PaintBox(cairo_t* cr, const Rect& box, double radius, const FaceColors& colors) {
  RoundedPath(cr, box, radius);
  PaintPath(cr, colors);
}

void FillArrow(cairo_t* cr, const Rect& box, uint16_t orientation, int size, uint32_t color) {
  const bool upright = orientation == kArrowDown || orientation == kArrowUp;
  const bool baseFirst = orientation == kArrowDown || orientation == kArrowRight;
  const int rows = (size + 1) / 2;
  const int left = box.left + (WidthOf(box) - (upright ? size : rows)) / 2;
  const int top = box.top + (HeightOf(box) - (upright ? rows : size)) / 2;
  SetCairoColor(cr, color);
  const double step = 1.0 / PixelsOfPoint(cr);
  // Strips one device pixel thick, shortening by a step at both ends. Size 7 at scale 1 gives
  // lengths 7, 5, 3, 1; at scale 2 the step is 0.5 and there are 7 strips, for a smoother slope.
  for (double inset = 0; 2 * inset < size; inset += step) {
    // With the base last the strips are laid from the far side: size 7 has 4 rows, so at step 1
    // the base is on row 3 and the tip on row 0.
    const double row = baseFirst ? inset : rows - step - inset;
    const double length = size - 2 * inset;
    if (upright)
      cairo_rectangle(cr, left + inset, top + row, length, step);
    else
      cairo_rectangle(cr, left + row, top + inset, step, length);
  }
  cairo_fill(cr);
}

void PaintFocusRing(cairo_t* cr, const Rect& box, double radius) {
  cairo_set_line_width(cr, 1);
  int distance = 0;
  for (const uint32_t color : kRingColors) {
    ++distance;
    // The radius grows with the distance to keep the rings parallel. A radius of -1 gives 0, 1 and
    // 2.
    RoundedPath(cr, Outset(box, distance), radius + distance);
    SetCairoColor(cr, color);
    cairo_stroke(cr);
  }
}

}  // namespace zv
