/*
 * Draws the parts of menus and supplies theme colours, with plain fills in place of a system
 * theme. Drawing goes through Draw, which takes the current port and hands a cairo context to a
 * small function; Fill and FillArrow do the painting there. Brush numbers are turned into colours
 * by one table, which also serves the calls that set the port's pen and background. Where a caller
 * passes a drawer for its text, it runs after the fill so that the text lies on top.
 */
#include "platform/ui_appearance.h"

#include <cairo.h>

#include <algorithm>
#include <functional>

#include "platform/draw_core.h"
#include "platform/draw_port.h"
#include "platform/ui_labels.h"

namespace zv {
namespace {

constexpr int16_t kSeparatorHeight = 12;
constexpr uint32_t kSelectionColor = 0x3875D7;

struct Brush {
  int16_t number;
  uint32_t color;
};
// Those not listed are white.
constexpr Brush kBrushes[] = {
    {-5, kSelectionColor}, {-4, 0xD0D0D0}, {1, 0xEDEDED},  {2, 0xEDEDED},  {3, 0xEDEDED},
    {4, 0xEDEDED},         {7, 0xEDEDED},  {8, 0xEDEDED},  {32, 0x8C8C8C}, {34, 0xC4C4C4},
    {36, 0xB4B4B4},        {45, 0x9A9A9A}, {47, 0xBDBDBD}, {48, 0xFFFFCC}, {49, 0xEDEDED},
    {51, 0xEDEDED},        {52, 0xE3E3E3}, {53, 0xF4F4F4},
};

uint32_t ColorOfBrush(int16_t number) {
  for (const Brush& brush : kBrushes)
    if (brush.number == number) return brush.color;
  return kPixelMask;
}

// Without a current port nothing is drawn and the result is still 0, so callers cannot tell the
// difference.
OSStatus Draw(const Rect& box, const std::function<void(cairo_t*)>& draw) {
  CGrafPtr port;
  GetPort(&port);
  if (port) DrawWithCairo(port, box, draw);
  return 0;
}

void Fill(cairo_t* cr, const Rect& r, uint32_t color, double alpha = 1) {
  SetCairoColor(cr, color, alpha);
  cairo_rectangle(cr, r.left, r.top, r.right - r.left, r.bottom - r.top);
  cairo_fill(cr);
}

// A triangle that fills `size` x `size` / 2 around the centre of the box.
void FillArrow(cairo_t* cr, const Rect& box, uint16_t orientation, double size) {
  constexpr double kQuarter = 1.5707963267948966;
  const double half = size / 2;
  cairo_save(cr);
  cairo_translate(cr, (box.left + box.right) / 2.0, (box.top + box.bottom) / 2.0);
  // The triangle is laid out pointing down. Since y grows downwards, a positive turn runs
  // clockwise on the screen: one quarter gives left, two give up, three give right.
  const double turns = orientation == kArrowDown ? 0 : orientation == kArrowLeft ? 1
                                                   : orientation == kArrowUp     ? 2
                                                                                 : 3;
  cairo_rotate(cr, turns * kQuarter);
  // For size 8 the corners are (-4, -2), (4, -2) and (0, 2): 8 wide and 4 high, centred on the
  // translated origin.
  cairo_move_to(cr, -half, -half / 2);
  cairo_line_to(cr, half, -half / 2);
  cairo_line_to(cr, 0, half / 2);
  cairo_close_path(cr);
  cairo_fill(cr);
  cairo_restore(cr);
}

}  // namespace

// The arrow takes the port's foreground colour. `size` is an index into kSizes, and larger values
// use the last entry: 1 gives 5 pixels, 12 gives 9.
OSStatus DrawThemePopupArrow(const Rect* bounds, uint16_t orientation, uint16_t size, uint32_t,
                             ThemeEraseUPP, intptr_t) {
  constexpr double kSizes[] = {3, 5, 7, 9};
  RGBColor color;
  GetForeColor(&color);
  return Draw(*bounds, [&](cairo_t* cr) {
    SetCairoColor(cr, PixelOf(color));
    FillArrow(cr, *bounds, orientation, kSizes[std::min<size_t>(size, 3)]);
  });
}

OSStatus DrawThemeMenuBarBackground(const Rect* rect, uint16_t, uint32_t) {
  return Draw(*rect, [rect](cairo_t* cr) {
    Fill(cr, *rect, 0xF6F6F6);
    // The bottom row of pixels is painted over as a dividing line: with a bottom of 22 it covers
    // 21 to 22.
    Fill(cr, {static_cast<int16_t>(rect->bottom - 1), rect->left, rect->bottom, rect->right},
         0xB5B5B5);
  });
}

OSStatus DrawThemeMenuTitle(const Rect*, const Rect* title, uint16_t state, uint32_t,
                            MenuTitleDrawingUPP drawer, intptr_t userData) {
  // An unselected title gets no fill, so the bar's background has to be there already.
  if (state == kMenuSelected)
    Draw(*title, [title](cairo_t* cr) { Fill(cr, *title, kSelectionColor); });
  if (drawer) drawer(title, 32, true, userData);
  return 0;
}

OSStatus DrawThemeMenuBackground(const Rect* menu, uint16_t) {
  return Draw(*menu, [menu](cairo_t* cr) { Fill(cr, *menu, 0xFCFCFC); });
}

OSStatus DrawThemeMenuItem(const Rect*, const Rect* item, int16_t, int16_t, uint16_t state,
                           uint16_t type, MenuItemDrawingUPP drawer, intptr_t userData) {
  // The arrow is centred in a strip of this width at the right edge. For an item that ends at 200
  // the strip is 182 to 200 and the arrow's centre 191.
  constexpr int16_t kArrowRoom = 18;
  Draw(*item, [=](cairo_t* cr) {
    Fill(cr, *item, state == kMenuSelected ? kSelectionColor : 0xFCFCFC);
    if (!(type & kThemeItemHierarchical)) return;
    SetCairoColor(cr, state == kMenuSelected   ? kPixelMask
                      : state == kMenuDisabled ? 0x999999
                                               : 0x333333);
    FillArrow(cr, {item->top, static_cast<int16_t>(item->right - kArrowRoom), item->bottom, item->right},
              kArrowRight, 8);
  });
  if (drawer) drawer(item, 32, true, userData);
  return 0;
}

OSStatus DrawThemeMenuSeparator(const Rect* item) {
  // With top 40 and bottom 52 the line is the single row at 46. The rest gets the same colour as
  // the menu's background.
  const auto middle = static_cast<int16_t>((item->top + item->bottom) / 2);
  return Draw(*item, [=](cairo_t* cr) {
    Fill(cr, *item, 0xFCFCFC);
    Fill(cr, {middle, item->left, static_cast<int16_t>(middle + 1), item->right}, 0xD8D8D8);
  });
}

OSStatus GetThemeMenuSeparatorHeight(int16_t* height) {
  *height = kSeparatorHeight;
  return 0;
}

// Changes the background colour of the current port, which stays until somebody sets another.
OSStatus SetThemeBackground(int16_t brush, int16_t, Boolean) {
  const RGBColor color = ColorOf(ColorOfBrush(brush));
  RGBBackColor(&color);
  return 0;
}

OSStatus SetThemePen(int16_t brush, int16_t, Boolean) {
  const RGBColor color = ColorOf(ColorOfBrush(brush));
  RGBForeColor(&color);
  return 0;
}

OSStatus GetThemeBrushAsColor(int16_t brush, int16_t, Boolean, RGBColor* out) {
  *out = ColorOf(ColorOfBrush(brush));
  return 0;
}

}  // namespace zv
