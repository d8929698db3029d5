/*
 * Paints the flat elements of the theme with Cairo and looks up brush colours and metrics in two
 * small tables. The drawing calls choose their colours by state and hand PaintTheme an area and a
 * lambda that fills or strokes it. Where a caller's callback draws a menu label, the background is
 * painted first and the callback runs while a NormalDrawing object lives. The brush setters change
 * the current port's colours. The drawing-state calls pass round a heap record that the getter
 * allocates and the caller must have disposed of once.
 */
#include "platform/ui/ui_appearance.h"

#include <cairo.h>

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_labels.h"

namespace zv {

// The port is kept beside its state because another port may be current when the state is put
// back.
struct ThemeDrawingStateRecord {
  CGrafPtr port;
  DrawState state;
};

namespace {

constexpr int16_t kSeparatorHeight = 12;
constexpr uint32_t kFrameColor = 0xB4B4B4, kMenuColor = 0xFCFCFC;

struct Brush {
  int16_t number;
  uint32_t color;
};
// Those not listed are white.
constexpr Brush kBrushes[] = {
    {-5, kAccentColor}, {-4, 0xD0D0D0}, {1, 0xEDEDED},  {2, 0xEDEDED},  {3, 0xEDEDED},
    {4, 0xEDEDED},      {7, 0xEDEDED},  {8, 0xEDEDED},  {32, 0x8C8C8C}, {34, 0xC4C4C4},
    {36, 0xB4B4B4},     {45, 0x9A9A9A}, {47, 0xBDBDBD}, {48, 0xFFFFCC}, {49, 0xEDEDED},
    {51, 0xEDEDED},     {52, 0xE3E3E3}, {53, 0xF4F4F4},
};

// The first match wins. An unlisted number is no error: brush 5 simply gives kPixelMask.
uint32_t ColorOfBrush(int16_t number) {
  for (const Brush& brush : kBrushes)
    if (brush.number == number) return brush.color;
  return kPixelMask;
}

struct Metric {
  uint32_t metric;
  int32_t value;
};
constexpr Metric kMetrics[] = {
    {kMetricScrollBarWidth, 15},       {kMetricSmallScrollBarWidth, 11},
    {kMetricListHeaderHeight, 17},     {kMetricDisclosureHeight, 13},
    {kMetricDisclosureWidth, 13},      {kMetricPopupButtonHeight, 20},
    {kMetricLargeRoundButtonSize, 24}, {kMetricMenuMarkColumnWidth, 14},
    {kMetricMenuMarkIndent, 4},        {kMetricMenuTextLeading, 6},
    {kMetricMenuTextTrailing, 14},
};

// Tests for the two lively states, so a number outside the known states gets the pale greys too.
bool IsDimmed(uint32_t state) { return state != kThemeStateActive && state != kThemeStatePressed; }

}  // namespace

OSStatus DrawThemeEditTextFrame(const Rect* rect, uint32_t state) {
  // The enlarged box is both the area to paint and the box to frame: a field from 10 to 50 is
  // framed from 9 to 51.
  const Rect frame = Outset(*rect, 1);
  return PaintTheme(
      frame, [&](cairo_t* cr) { FrameBox(cr, frame, IsDimmed(state) ? 0xD0D0D0 : 0xB4B4B4); });
}

OSStatus DrawThemeListBoxFrame(const Rect* rect, uint32_t state) {
  const Rect frame = Outset(*rect, 1);
  return PaintTheme(
      frame, [&](cairo_t* cr) { FrameBox(cr, frame, IsDimmed(state) ? 0xD0D0D0 : 0xB8B8B8); });
}

OSStatus DrawThemeFocusRect(const Rect* rect, Boolean hasFocus) {
  if (!hasFocus) return 0;
  // The ring lies outside the rectangle, so the area to paint must be larger than the rectangle
  // itself.
  return PaintTheme(Outset(*rect, 3), [&](cairo_t* cr) { PaintFocusRing(cr, *rect, -1); });
}

OSStatus DrawThemePrimaryGroup(const Rect* rect, uint32_t state) {
  return PaintTheme(*rect, [&](cairo_t* cr) {
    RoundedPath(cr, *rect, 4);
    SetCairoColor(cr, IsDimmed(state) ? 0xCCCCCC : 0xB8B8B8);
    cairo_set_line_width(cr, 1);
    cairo_stroke(cr);
  });
}

OSStatus DrawThemeSeparator(const Rect* rect, uint32_t state) {
  // A square counts as horizontal. For a wide rectangle with its top at 40, the dark line takes
  // row 40 and the light one row 41.
  const bool horizontal = WidthOf(*rect) >= HeightOf(*rect);
  const Rect line = horizontal ? RectOf(rect->left, rect->top, rect->right, rect->top + 1)
                               : RectOf(rect->left, rect->top, rect->left + 1, rect->bottom);
  const Rect light = horizontal ? RectOf(line.left, line.bottom, line.right, line.bottom + 1)
                                : RectOf(line.right, line.top, line.right + 1, line.bottom);
  return PaintTheme(*rect, [&](cairo_t* cr) {
    FillBox(cr, line, IsDimmed(state) ? 0xD0D0D0 : kFrameColor);
    FillBox(cr, light, 0xFAFAFA);
  });
}

OSStatus DrawThemePopupArrow(const Rect* bounds, uint16_t orientation, uint16_t size, uint32_t,
                             ThemeEraseUPP erase, intptr_t userData) {
  RGBColor color;
  // Read before the erase callback runs, since that may set a fore colour of its own.
  GetForeColor(&color);
  if (erase) {
    // The braces end this object's life before the arrow is painted.
    const NormalDrawing normal;
    erase(bounds, userData, ThemeDepth(), true);
  }
  return PaintTheme(*bounds, [&](cairo_t* cr) {
    // Sizes 0 to 3 give 3, 5, 7 and 9; greater ones stay at 9.
    FillArrow(cr, *bounds, orientation, 3 + 2 * std::min<int>(size, 3), PixelOf(color));
  });
}

OSStatus DrawThemeMenuBarBackground(const Rect* rect, uint16_t, uint32_t) {
  return PaintTheme(*rect, [&](cairo_t* cr) {
    FillBox(cr, *rect, 0xF6F6F6);
    // Painted over the fill, so it must come second. A bar from 0 to 22 gets its edge on row 21.
    FillBox(cr, RectOf(rect->left, rect->bottom - 1, rect->right, rect->bottom), kFrameColor);
  });
}

OSStatus DrawThemeMenuTitle(const Rect*, const Rect* title, uint16_t state, uint32_t,
                            MenuTitleDrawingUPP drawer, intptr_t userData) {
  // Other states paint nothing here, and the title stands on what the bar already shows.
  if (state == kMenuSelected)
    PaintTheme(*title, [&](cairo_t* cr) { FillBox(cr, *title, kAccentColor); });
  if (!drawer) return 0;
  const NormalDrawing normal;
  drawer(title, ThemeDepth(), true, userData);
  return 0;
}

OSStatus DrawThemeMenuBackground(const Rect* menu, uint16_t) {
  return PaintTheme(*menu, [&](cairo_t* cr) { FillBox(cr, *menu, kMenuColor); });
}

OSStatus DrawThemeMenuItem(const Rect*, const Rect* item, int16_t, int16_t, uint16_t state,
                           uint16_t type, MenuItemDrawingUPP drawer, intptr_t userData) {
  constexpr int kArrowRoom = 18;
  const uint32_t arrowColor = state == kMenuSelected   ? kPixelMask
                              : state == kMenuDisabled ? 0x999999
                                                       : 0x333333;
  PaintTheme(*item, [&](cairo_t* cr) {
    FillBox(cr, *item, state == kMenuSelected ? kAccentColor : kMenuColor);
    // The type is a set of bits: a first item with a submenu has 256 + 1 = 257 and still gets its
    // arrow.
    if (type & kThemeItemHierarchical)
      FillArrow(cr, RectOf(item->right - kArrowRoom, item->top, item->right, item->bottom),
                kArrowRight, 9, arrowColor);
  });
  if (!drawer) return 0;
  const NormalDrawing normal;
  // Drawn last, on top of the fill. The drawer receives the whole item, including the strip at the
  // right where the arrow may be.
  drawer(item, ThemeDepth(), true, userData);
  return 0;
}

OSStatus DrawThemeMenuSeparator(const Rect* item) {
  // An item from 100 to 112 has its line on row 106.
  const int middle = (item->top + item->bottom) / 2;
  return PaintTheme(*item, [&](cairo_t* cr) {
    FillBox(cr, *item, kMenuColor);
    FillBox(cr, RectOf(item->left, middle, item->right, middle + 1), 0xD8D8D8);
  });
}

OSStatus GetThemeMenuSeparatorHeight(int16_t* height) {
  *height = kSeparatorHeight;
  return 0;
}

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

OSStatus GetThemeDrawingState(ThemeDrawingState* out) {
  const CGrafPtr port = DrawCurrentPort();
  *out = new ThemeDrawingStateRecord{port, DrawSaveState(port)};
  return 0;
}

// Saves nothing, so a caller who needs the old state takes it first with GetThemeDrawingState.
OSStatus NormalizeThemeDrawingState() {
  constexpr RGBColor kBlack{0, 0, 0}, kWhite{0xFFFF, 0xFFFF, 0xFFFF};
  Pattern white;
  PenNormal();
  BackPat(GetQDGlobalsWhite(&white));
  RGBForeColor(&kBlack);
  RGBBackColor(&kWhite);
  TextMode(kSrcOr);
  return 0;
}

OSStatus SetThemeDrawingState(ThemeDrawingState state, Boolean disposeNow) {
  if (!state) return kUiParamErr;
  // The port may have gone since the state was taken. Then nothing is restored, but the record is
  // still deleted if asked for and the call succeeds.
  if (state->port == DrawCurrentPort() || IsValidPort(state->port))
    DrawRestoreState(state->port, state->state);
  // With disposeNow the handle is dead afterwards. Without it the same state can be restored
  // again, and disposal stays with the caller.
  return disposeNow ? DisposeThemeDrawingState(state) : 0;
}

OSStatus DisposeThemeDrawingState(ThemeDrawingState state) {
  delete state;
  return 0;
}

OSStatus GetThemeMetric(uint32_t metric, int32_t* out) {
  for (const Metric& known : kMetrics)
    if (known.metric == metric) {
      *out = known.value;
      return 0;
    }
  // The caller's variable keeps its old value here.
  return kUiParamErr;
}

OSStatus GetThemeScrollBarThumbStyle(uint16_t* style) {
  *style = 1;  // as long as what it stands for
  return 0;
}

OSStatus GetThemeAccentColors(CTabHandle* out) {
  *out = nullptr;
  return kUiParamErr;
}

}  // namespace zv
