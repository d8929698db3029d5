// Tab controls of the older looks: always with the tabs above their pane.
#include "forms/look/classic/classic_look.h"
#include "forms/look/look_manager.h"
#include "forms/look/theme/theme_look.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

// Strokes of 7, 5, 3 and 1 pixels.
void DrawArrowGlyph(const Rect& box, int16_t direction) {
  constexpr int kStrokes = 4;
  // The right and bottom sides of a Rect lie outside it, hence the - 1: a box from 0 to 16 has its
  // centre at 7.
  const int h = (box.left + box.right - 1) / 2, v = (box.top + box.bottom - 1) / 2;
  const bool isUpright = direction == kArrowUp || direction == kArrowDown;
  const int step = direction == kArrowDown || direction == kArrowRight ? 1 : -1;
  for (int n = 0; n < kStrokes; ++n) {
    // The 7 pixel base lies one pixel behind the centre and the tip two ahead of it: for
    // kArrowDown rows v - 1 to v + 2, for kArrowUp v + 1 to v - 2.
    const int half = kStrokes - 1 - n, along = step * (n - 1);
    if (isUpright) StrokeLines({{h - half, v + along}, {h + half, v + along}});
    if (!isUpright) StrokeLines({{h + along, v - half}, {h + along, v + half}});
  }
}

}  // namespace

void VI_Handler_MacOS::DrawArrowButton(const Rect& box, int16_t direction, bool enabled) const {
  const int left = box.left, top = box.top, right = box.right, bottom = box.bottom;
  EraseIn(kFaceRole, box);
  Stroke(kLightEdge, {{left + 1, bottom - 2}, {left + 1, top + 1}, {right - 2, top + 1}});
  Stroke(kOuterEdge, {{left, bottom - 1}, {right - 1, bottom - 1}, {right - 1, top}});
  // Dark comes after light because both strokes contain the corners at the lower left and the
  // upper right, and the later one wins them.
  Stroke(kDarkEdge, {{left + 1, bottom - 2}, {right - 2, bottom - 2}, {right - 2, top + 1}});
  // A disabled arrow is engraved: first a light copy one pixel right and down, then the dark one
  // over it.
  if (!enabled) {
    Rect shifted = box;
    OffsetRect(&shifted, 1, 1);
    SetForeColorFromLook(kLightEdge, this);
    DrawArrowGlyph(shifted, direction);
  }
  SetForeColorFromLook(enabled ? kInkRole : kDarkEdge, this);
  DrawArrowGlyph(box, direction);
}

// Overwrites the object's justification before LayoutTabRow places the tabs, then moves the whole
// row. DrawTabControl calls this on each drawing, so the rectangles are fresh when they are used.
void VI_Handler_MacOS::LayoutTabs(VIObj& object) {
  object.justification = kJustOfSystem;
  LayoutTabRow(object);
  constexpr int kMargin = 2;
  VI_TabInfoBlock* tabs = object.Tabs();
  // A scrolled row keeps the places that LayoutTabRow gave it, and front() needs at least one tab.
  if (!tabs || tabs->scrolled || tabs->Count() == 0) return;
  // They begin at the left, where the theme has them in the middle.
  const int shift = tabs->rowRect.left + kMargin - tabs->items.front().rect.left;
  // The shift is worked out before the loop, which moves the first tab too. With the row at 10 and
  // the first tab at 60 it is 10 + 2 - 60 = -48.
  for (TabItem& tab : tabs->items) OffsetRect(&tab.rect, static_cast<int16_t>(shift), 0);
}

void VI_Handler_MacOS::DrawPaneEdges(const Rect& pane) const {
  const int left = pane.left, top = pane.top, right = pane.right, bottom = pane.bottom;
  Stroke(kLightEdge, {{left, bottom - 1}, {left, top}, {right - 2, top}});
  Stroke(kDarkEdge, {{right - 2, top + 1}, {right - 2, bottom - 2}, {left + 1, bottom - 2}});
  // The outer edge goes last, as it shares the lower left pixel with the light one.
  Stroke(kOuterEdge, {{right - 1, top}, {right - 1, bottom - 1}, {left, bottom - 1}});
}

// Has no bottom line, so that the tab is open towards its pane; the sides run down to row bottom
// itself, one below the rectangle.
void VI_Handler_MacOS::DrawTabEdges(const Rect& tab) const {
  const int left = tab.left, top = tab.top, right = tab.right, bottom = tab.bottom;
  Stroke(kLightEdge, {{left, bottom}, {left, top + 2}, {left + 2, top}, {right - 3, top}});
  Stroke(kDarkEdge, {{right - 2, bottom}, {right - 2, top + 2}});
  Stroke(kOuterEdge, {{right - 1, bottom}, {right - 1, top + 2}, {right - 2, top + 1}});
}

void VI_Handler_MacOS::DrawTabControl(VIObj& object) {
  VI_TabInfoBlock* tabs = object.Tabs();
  if (!tabs) return;
  LayoutTabs(object);
  const StPen pen;
  ClipSaver clip;
  // The current tab may be scrolled out of sight, and then the pane's top edge stays whole.
  const bool showsCurrent =
      tabs->current >= tabs->firstVisible && tabs->current <= tabs->lastVisible;
  Rect current{};
  if (showsCurrent) {  // stands out, and belongs to the pane
    current = tabs->items[tabs->current].rect;
    --current.left;
    ++current.right;
    // Leaves out exactly the tab's rectangle from before the widening: the pane's edge breaks off
    // there, while the added column on either side can still be drawn.
    clip.Exclude({current.top, static_cast<int16_t>(current.left + 1), current.bottom,
                  static_cast<int16_t>(current.right - 1)});
  }
  DrawPaneEdges(tabs->bodyRect);
  if (tabs->Count() == 0) return;

  clip.ClipTo(GetTabRowRegion(*tabs).get());
  const FontSaver font;
  TextSize(tabs->textSize);
  for (int32_t i = tabs->firstVisible; i <= tabs->lastVisible; ++i) {
    const TabItem& tab = tabs->items[i];
    Rect edges = tab.rect;
    // Tabs other than the current one are two pixels lower and end just above the pane. Icon and
    // title are still placed by tab.rect, so all titles keep one height.
    edges.top += 2;
    edges.bottom = static_cast<int16_t>(tabs->bodyRect.top - 1);
    if (i != tabs->current) DrawTabEdges(edges);
    const Rect title = DrawTabIcon(*tabs, tab, tab.rect);
    if (tabs->iconsOnly) continue;
    // A disabled tab gets the dim colour without asking for a chosen one.
    if (!tab.enabled || !UseChosenTextColour(object))
      SetForeColorFromLook(tab.enabled ? kTitleRole : kDimTitleRole, this);
    DrawTextInRect(object, tab.title.View(), title, tab.icon ? kJustLeft : kJustCentre, false);
  }
  // After the loop, so that its wider edges lie over those of its neighbours.
  if (showsCurrent) DrawTabEdges(current);
  if (!tabs->scrolled) return;
  SetForeColorFromLook(kOuterEdge, this);
  StrokeTabCut(*tabs, 0);
  clip.ReapplyClip();
  DrawArrowButton(tabs->backArrowRect, kArrowLeft, true);
  DrawArrowButton(tabs->forwardArrowRect, kArrowRight, true);
}

}  // namespace zv
