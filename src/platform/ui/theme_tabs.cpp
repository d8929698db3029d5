/*
 * Draws tabs and the pane they belong to. A tab is a rounded shape whose face depends on its style
 * and whose rounded corners depend on its direction; a front tab then loses the edge towards the
 * pane, so the two look joined. The title is left to the caller's callback, which runs after the
 * shape is painted and gets a box inside it.
 */
#include <cairo.h>

#include "platform/ui/theme_paint.h"

namespace zv {
namespace {

constexpr int kRadius = 4;
constexpr uint32_t kEdge = 0xB8B8B8, kDimmedEdge = 0xCECECE;

// By direction: the corners away from the pane.
constexpr uint8_t kOuterCorners[] = {kTopLeft | kTopRight, kBottomLeft | kBottomRight,
                                     kTopRight | kBottomRight, kTopLeft | kBottomLeft};

bool IsFront(uint16_t style) {
  return style == kTabFront || style == kTabFrontInactive || style == kTabFrontUnavailable;
}

// Front tabs share one fill and differ in their edge; the default takes the other styles that
// aren't live.
FaceColors FaceOfTab(uint16_t style) {
  switch (style) {
    case kTabFront: return {0xEDEDED, kEdge};
    case kTabFrontInactive:
    case kTabFrontUnavailable: return {0xEDEDED, kDimmedEdge};
    case kTabOther: return {0xDADADA, kEdge};
    case kTabOtherPressed: return {0xC2C2C2, kEdge};
    default: return {0xE2E2E2, kDimmedEdge};
  }
}

// The row of pixels that the tab shares with its pane, between the tab's sides.
Rect Threshold(const Rect& tab, uint16_t direction) {
  // A tab from (0, 0) to (60, 20) in the default direction gives the row 19 to 20 from 1 to 59.
  // Columns 0 and 59 are left out because the tab's side edges run through them.
  switch (direction) {
    case kTabBelow: return RectOf(tab.left + 1, tab.top, tab.right - 1, tab.top + 1);
    case kTabRight: return RectOf(tab.left, tab.top + 1, tab.left + 1, tab.bottom - 1);
    case kTabLeft: return RectOf(tab.right - 1, tab.top + 1, tab.right, tab.bottom - 1);
    default: return RectOf(tab.left + 1, tab.bottom - 1, tab.right - 1, tab.bottom);
  }
}

Rect TitleBoxOf(const Rect& tab, uint16_t direction) {
  constexpr int kBigTab = 22;
  const bool standing = direction == kTabRight || direction == kTabLeft;
  // The margin lies along the tab but is chosen by its thickness: 22 or more gives 12, less gives
  // 10.
  const int margin = (standing ? WidthOf(tab) : HeightOf(tab)) >= kBigTab ? 12 : 10;
  return standing ? RectOf(tab.left + 1, tab.top + margin, tab.right - 1, tab.bottom - margin)
                  : RectOf(tab.left + margin, tab.top + 1, tab.right - margin, tab.bottom - 1);
}

}  // namespace

OSStatus DrawThemeTab(const Rect* rect, uint16_t style, uint16_t direction,
                      ThemeTabTitleDrawUPP title, intptr_t userData) {
  // The direction indexes kOuterCorners below, so one past the last is refused before anything is
  // drawn.
  if (direction > kTabLeft) return kUiParamErr;
  // Lives until the function returns, so it covers the title callback as well as the painting.
  const NormalDrawing normal;
  PaintTheme(*rect, [&](cairo_t* cr) {
    const FaceColors face = FaceOfTab(style);
    RoundedPath(cr, *rect, kRadius, kOuterCorners[direction]);
    PaintPath(cr, face);
    // Has to follow PaintPath, whose stroke has just drawn the edge that this covers with the
    // face's fill.
    if (IsFront(style)) FillBox(cr, Threshold(*rect, direction), face.fill);
  });
  if (!title) return 0;
  const Rect box = TitleBoxOf(*rect, direction);
  title(&box, style, direction, ThemeDepth(), true, userData);
  return 0;
}

OSStatus DrawThemeTabPane(const Rect* rect, uint32_t state) {
  const bool live = state == kThemeStateActive || state == kThemeStatePressed;
  return PaintTheme(*rect, [&](cairo_t* cr) { FrameBox(cr, *rect, live ? kEdge : kDimmedEdge); });
}

}  // namespace zv
