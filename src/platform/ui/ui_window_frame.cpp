/*
 * Works out where the parts of a window's frame are, and paints the title bar into a port of its
 * own. Everything follows from the content rectangle, the class and the attributes, so there is no
 * stored layout to keep in step. Places are global, and are shifted to the bar's corner for
 * drawing. Painting and finding the part under a point ask the same function for a button's
 * rectangle, so the two agree. After a change of width, title or highlighting the frame has to be
 * drawn again.
 */
#include "platform/ui/ui_window_frame.h"

#include <cairo.h>

#include <algorithm>

#include "platform/draw/cg_image.h"
#include "platform/draw/fine_pixels.h"
#include "platform/draw/icon_family.h"
#include "platform/ui/ui_labels.h"

namespace zv {
namespace {

constexpr int kTitleHeight = 22, kPaletteTitleHeight = 16;
constexpr int kGrowBoxSize = 15;
constexpr int kProxyIconSize = 16;

// A button exists only if the window has its attribute. The colour is that of an active window;
// inactive ones show gray.
struct ButtonLook {
  int16_t part;
  uint32_t attribute;
  uint32_t color;
};
// From the left.
constexpr ButtonLook kButtons[] = {
    {kInGoAway, kWindowCloseBox, 0xE8605A},
    {kInCollapseBox, kWindowCollapseBox, 0xEDBB45},
    {kInZoomOut, kWindowFullZoom, 0x62BE54},
};

// All other classes get a title height of 0, which empties the bar and its buttons and keeps a
// frame from being made.
bool HasTitleBar(uint32_t windowClass) {
  switch (windowClass) {
    case kMovableAlertWindow:
    case kMovableModalWindow:
    case kFloatingWindow:
    case kDocumentWindow: return true;
    default: return false;
  }
}

// One button serves both directions of zooming, and the table lists it as zooming out.
int16_t ButtonKind(int16_t part) { return part == kInZoomIn ? int16_t{kInZoomOut} : part; }

void DrawButton(cairo_t* cr, const Rect& box, const ButtonLook& look, bool active, bool pressed) {
  // Half a point less than the box, so that the outline, 1 wide and centred on the circle, just
  // touches the edge: 5.5 in a box of 12.
  const double radius = (box.right - box.left) / 2.0 - 0.5;
  cairo_arc(cr, (box.left + box.right) / 2.0, (box.top + box.bottom) / 2.0, radius, 0, 6.2832);
  SetCairoColor(cr, active ? look.color : 0xDDDDDD);
  // The path is kept for the shade and the outline; the final stroke clears it for the next
  // button.
  cairo_fill_preserve(cr);
  if (pressed) {
    SetCairoColor(cr, 0, 0.3);
    cairo_fill_preserve(cr);
  }
  SetCairoColor(cr, 0, 0.25);
  cairo_set_line_width(cr, 1);
  cairo_stroke(cr);
}

void DrawBackground(cairo_t* cr, int width, int height, bool active) {
  SetCairoColor(cr, active ? 0xDCDCDC : 0xF0F0F0);
  cairo_paint(cr);
  SetCairoColor(cr, active ? 0xB8B8B8 : 0xCECECE);
  cairo_rectangle(cr, 0, height - 1, width, 1);
  cairo_fill(cr);
}

Rect ToFrame(const WindowObject& window, Rect global) {
  const Rect bar = TitleBarOf(window);
  OffsetRect(&global, -bar.left, -bar.top);
  return global;
}

void DrawProxyIcon(const WindowObject& window, const Rect& bar, int left) {
  CGContextRef context;
  // A result other than 0 means there is no context, and the title goes without its icon.
  if (CreateCGContextForPort(window.frame, &context)) return;
  PlotIconRefInContext(context,
                       {static_cast<double>(left), (bar.bottom - kProxyIconSize) / 2.0,
                        kProxyIconSize, kProxyIconSize},
                       window.proxyIcon);
  CGContextRelease(context);
}

void DrawTitle(const WindowObject& window, const Rect& bar) {
  const bool palette = window.windowClass == kFloatingWindow;
  const uint16_t gray = window.hilited ? 0x2000 : 0x8800;
  const TextStyle style{.size = static_cast<int16_t>(palette ? 10 : 12),
                        .color = {gray, gray, gray}};
  constexpr int kEndMargin = 8;
  int left = kEndMargin;
  // The text begins 6 points after the last button. With all three in a bar 22 high that button
  // ends at 58, so the text may start at 64.
  for (const ButtonLook& look : kButtons)
    if (window.attributes & look.attribute)
      left = std::max<int>(left, ToFrame(window, FrameButtonOf(window, look.part)).right + 6);
  const int iconWidth = window.proxyIcon ? kProxyIconSize + 4 : 0;
  const int room = bar.right - left - kEndMargin - iconWidth;
  // A title that is too long gets the room there is; if none is left, neither text nor icon is
  // drawn.
  const int textWidth = std::min(LabelWidth(window.title, style), room);
  if (textWidth <= 0) return;
  // In the middle, as far as the buttons leave room.
  const int start = std::max((bar.right - textWidth + iconWidth) / 2, left + iconWidth);
  DrawLabel(window.frame, window.title, style,
            {0, static_cast<int16_t>(start), static_cast<int16_t>(bar.bottom - 1),
             static_cast<int16_t>(start + textWidth)});
  // Icon and text are centred as one piece, the icon in the 20 points before the text, 4 of them a
  // gap.
  if (window.proxyIcon) DrawProxyIcon(window, bar, start - iconWidth);
}

}  // namespace

int TitleHeightOf(const WindowObject& window) {
  if (!HasTitleBar(window.windowClass)) return 0;
  return window.windowClass == kFloatingWindow ? kPaletteTitleHeight : kTitleHeight;
}

Rect TitleBarOf(const WindowObject& window) {
  const Rect& c = window.content;
  return {static_cast<int16_t>(c.top - TitleHeightOf(window)), c.left, c.top, c.right};
}

// The box lies inside the content, so the program's own drawing shares these pixels. It is empty
// for a fixed or collapsed window.
Rect GrowBoxOf(const WindowObject& window) {
  const Rect& c = window.content;
  if (!(window.attributes & kWindowResizable) || window.collapsed) return {};
  return {static_cast<int16_t>(c.bottom - kGrowBoxSize),
          static_cast<int16_t>(c.right - kGrowBoxSize), c.bottom, c.right};
}

Rect FrameButtonOf(const WindowObject& window, int16_t part) {
  const int height = TitleHeightOf(window);
  if (!height) return {};
  // A bar of 22 gives buttons of 12 every 19 points, a palette's bar of 16 buttons of 9 every 16.
  const int size = height / 2 + 1, step = size + 7;
  const Rect bar = TitleBarOf(window);
  int left = bar.left + 8;
  for (const ButtonLook& look : kButtons) {
    // A missing button takes no space; those after it move to the left.
    if (!(window.attributes & look.attribute)) continue;
    if (look.part == ButtonKind(part)) {
      const int top = bar.top + (height - size) / 2;
      return {static_cast<int16_t>(top), static_cast<int16_t>(left),
              static_cast<int16_t>(top + size), static_cast<int16_t>(left + size)};
    }
    left += step;
  }
  return {};
}

int16_t FramePartAt(const WindowObject& window, Point global) {
  const Rect bar = TitleBarOf(window);
  if (PtInRect(global, &bar)) {
    for (const ButtonLook& look : kButtons) {
      // Empty for a button the window lacks, and no point lies in an empty rectangle.
      const Rect button = FrameButtonOf(window, look.part);
      if (!PtInRect(global, &button)) continue;
      // The same button zooms back in once the window has its standard bounds. With both pointers
      // null the call writes nothing, so taking away const is harmless.
      const bool zoomed =
          look.part == kInZoomOut &&
          IsWindowInStandardState(const_cast<WindowObject*>(&window), nullptr, nullptr);
      return zoomed ? int16_t{kInZoomIn} : look.part;
    }
    return kInDrag;
  }
  if (window.collapsed || !PtInRect(global, &window.content)) return kInDesktop;
  const Rect grow = GrowBoxOf(window);
  return PtInRect(global, &grow) ? int16_t{kInGrow} : int16_t{kInContent};
}

// Made at the first call and shared from then on; callers must not destroy it.
cairo_surface_t* GrowBoxMark() {
  static cairo_surface_t* mark = [] {
    const int fineness = DrawFineness(), side = kGrowBoxSize * fineness;
    cairo_surface_t* made = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, side, side);
    // Lets the lines be given in points while the surface has `fineness` pixels for each.
    cairo_surface_set_device_scale(made, fineness, fineness);
    cairo_t* cr = cairo_create(made);
    SetCairoColor(cr, 0, 0.35);
    cairo_set_line_width(cr, 1);
    // Three slanted lines towards the corner, the shortest from 10, 14 to 14, 10.
    for (int length = 4; length <= 12; length += 4) {
      cairo_move_to(cr, kGrowBoxSize - 1 - length, kGrowBoxSize - 1);
      cairo_line_to(cr, kGrowBoxSize - 1, kGrowBoxSize - 1 - length);
    }
    cairo_stroke(cr);
    cairo_destroy(cr);
    return made;
  }();
  return mark;
}

void DrawWindowFrame(WindowObject& window, int16_t pressed) {
  const int height = TitleHeightOf(window), width = window.content.right - window.content.left;
  if (!height) return;
  // The port is made at the first drawing and resized later; if it can't be made, the window goes
  // without a drawn frame.
  if (!window.frame)
    window.frame = DrawMakeWindowPort(width, height);
  else
    DrawResizeWindowPort(window.frame, width, height);
  if (!window.frame) return;
  DrawSetPortVisible(window.frame, nullptr);
  const Rect bar{0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)};
  DrawWithCairo(window.frame, bar, [&](cairo_t* cr) {
    DrawBackground(cr, width, height, window.hilited);
    for (const ButtonLook& look : kButtons) {
      const Rect button = ToFrame(window, FrameButtonOf(window, look.part));
      if (window.attributes & look.attribute)
        DrawButton(cr, button, look, window.hilited, ButtonKind(pressed) == look.part);
    }
  });
  // Comes last, as the background covers the whole bar.
  DrawTitle(window, bar);
}

}  // namespace zv
