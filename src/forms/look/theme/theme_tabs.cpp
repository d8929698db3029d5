// Tab controls: tabs on any side of their pane.

#include <algorithm>
#include <cstring>

#include "forms/look/edges.h"
#include "forms/look/tab_info.h"
#include "forms/look/theme/theme_look.h"
#include "forms/look/theme/theme_text_line.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

// Rows of tabs come in two sizes.
struct TabSizes {
  // Also the key by which SizesOf finds the row again, so the two sizes must differ here.
  int16_t height;
  // The end margin stands before the first and after the last tab, the side margin on both sides
  // inside every tab.
  int endMargin, sideMargin;
  int iconGap;    // before the title
  int arrow;      // of the buttons that scroll
  int arrowRoom;  // that they take at the end of the row
  int cut;        // in front of them
};
// The arrow room has to be two arrows and the cut: 2 * 14 + 4 = 32 and 2 * 16 + 5 = 37. PlaceTabs
// uses the sum and CutOf the parts, and both must come to the same place.
constexpr TabSizes kSmallTabs{16, 5, 10, 3, 14, 32, 4}, kLargeTabs{21, 6, 12, 4, 16, 37, 5};
constexpr int16_t kLargestTabText = 13;
constexpr int kOverlap = 1;  // of neighbours

// Works only after LayoutTabRow has set the row height. Any height but the small one counts as
// large.
const TabSizes& SizesOf(const VI_TabInfoBlock& tabs) {
  return tabs.rowHeight == kSmallTabs.height ? kSmallTabs : kLargeTabs;
}

bool IsRow(const VI_TabInfoBlock& tabs) { return tabs.side == kTabAbove || tabs.side == kTabBelow; }

// Along the row of tabs, which is a column beside a pane.
int StartOf(const Rect& rect, bool isRow) { return isRow ? rect.left : rect.top; }
// With isRow negated, these helpers answer for the direction across the row.
int EndOf(const Rect& rect, bool isRow) { return isRow ? rect.right : rect.bottom; }
// Works on a copy and moves only the two edges along the given direction, so the others stay those
// of the rectangle passed in.
Rect Between(Rect rect, bool isRow, int start, int end) {
  (isRow ? rect.left : rect.top) = static_cast<int16_t>(start);
  (isRow ? rect.right : rect.bottom) = static_cast<int16_t>(end);
  return rect;
}

// The object's justification says on which side of the pane the tabs are. Any value that is not
// tested here puts them at the right.
uint16_t SideOf(int16_t just) {
  if (just == kJustOfSystem) return kTabAbove;
  if (just == kJustRight) return kTabBelow;
  return just == kJustCentre ? kTabLeft : kTabRight;
}

void PlaceRowAndPane(VI_TabInfoBlock& tabs, const Rect& bounds) {
  // The row is a pixel more than the pane gives up, so the two overlap. With large tabs above
  // bounds that start at 0, the row goes from 0 to 24 and the pane starts at 23.
  const auto row = static_cast<int16_t>(tabs.rowHeight + 3);
  const auto pane = static_cast<int16_t>(tabs.rowHeight + 2);
  tabs.rowRect = tabs.bodyRect = bounds;
  switch (tabs.side) {
    case kTabAbove:
      tabs.rowRect.bottom = static_cast<int16_t>(bounds.top + row);
      tabs.bodyRect.top += pane;
      break;
    case kTabBelow:
      tabs.rowRect.top = static_cast<int16_t>(bounds.bottom - row);
      tabs.bodyRect.bottom -= pane;
      break;
    case kTabLeft:
      tabs.rowRect.right = static_cast<int16_t>(bounds.left + row);
      tabs.bodyRect.left += pane;
      break;
    default:
      tabs.rowRect.left = static_cast<int16_t>(bounds.right - row);
      tabs.bodyRect.right -= pane;
  }
}

int IconLength(const TabItem& tab, bool isRow) {
  return isRow ? tab.iconSize.width : tab.iconSize.height;
}

// The gap counts only if there are both an icon and a title. In a row of large tabs an icon 16
// wide with a title of 40 takes 16 + 4 + 40 + 24 = 84, and with icons only 40.
int LengthOf(const VI_TabInfoBlock& tabs, const TabItem& tab) {
  const TabSizes& sizes = SizesOf(tabs);
  const int icon = IconLength(tab, IsRow(tabs)), title = tabs.iconsOnly ? 0 : tab.titleWidth;
  return icon + (icon && title ? sizes.iconGap : 0) + title + 2 * sizes.sideMargin;
}

int LengthOfRow(const VI_TabInfoBlock& tabs) {
  // Neighbours share a pixel, so each tab after the first takes one off. Three large tabs of 60
  // make 12 - 2 + 180 = 190.
  int length = 2 * SizesOf(tabs).endMargin - kOverlap * (tabs.Count() - 1);
  for (const TabItem& tab : tabs.items) length += LengthOf(tabs, tab);
  return length;
}

// At the far end of the row, away from the pane.
void PlaceArrows(VI_TabInfoBlock& tabs) {
  const int size = SizesOf(tabs).arrow;
  const bool isRow = IsRow(tabs);
  const Rect& row = tabs.rowRect;
  // Only one of these two is used: the left edge for a column, the top for a row. Each is the
  // position across the row.
  const int left = tabs.side == kTabLeft ? row.left : row.right - size;
  const int top = tabs.side == kTabAbove || !isRow ? row.top : row.bottom - size;
  const int end = EndOf(row, isRow);
  const auto place = [&](Rect& arrow, int from) {
    SetRect(&arrow, isRow ? from : left, isRow ? top : from, (isRow ? from : left) + size,
            (isRow ? top : from) + size);
  };
  // The forward arrow ends with the row, and the back arrow stands right before it. CutOf measures
  // from the latter.
  place(tabs.backArrowRect, end - 2 * size);
  place(tabs.forwardArrowRect, end - size);
}

void PlaceTabs(VI_TabInfoBlock& tabs) {
  const bool isRow = IsRow(tabs);
  const int start = StartOf(tabs.rowRect, isRow), end = EndOf(tabs.rowRect, isRow);
  // Has to be cleared before measuring, because LengthOf leaves out the titles while it is set.
  tabs.iconsOnly = false;
  // Titles go only if the row is too long and every tab has an icon to be known by. The length is
  // then measured again below, since without titles the row may fit.
  if (LengthOfRow(tabs) > end - start) tabs.iconsOnly = tabs.AllHaveIcons();
  const int spare = end - start - LengthOfRow(tabs);
  // The scroll position is kept from one layout to the next, so it is brought back into range in
  // case there are fewer tabs now. A row that fits starts at its first tab again.
  tabs.firstVisible = std::min(tabs.firstVisible, std::max(tabs.Count() - 1, 0));
  if (spare >= 0) tabs.firstVisible = 0;
  tabs.lastVisible = tabs.Count() - 1;
  tabs.scrolled = spare < 0;

  // A row that fits stands in the middle, with half the spare room in front. One that scrolls
  // starts right after its end margin.
  int place = start + SizesOf(tabs).endMargin + std::max(spare, 0) / 2;
  const int visibleEnd = tabs.scrolled ? end - SizesOf(tabs).arrowRoom : end;
  // Tabs before the first visible one get no new rectangle, so only those between firstVisible and
  // lastVisible may be drawn.
  for (int32_t i = tabs.firstVisible; i < tabs.Count(); ++i) {
    TabItem& tab = tabs.items[i];
    const int tabEnd = place + LengthOf(tabs, tab);
    tab.rect = Between(tabs.rowRect, isRow, place, tabEnd);
    place = tabEnd - kOverlap;
    // The first tab that passes the end is still visible, but cut. In a large row from 0 to 300
    // the end is at 263; three tabs of 100 go from 6 to 106, 105 to 205 and 204 to 304, so the
    // third is the last one.
    if (tabEnd <= visibleEnd) continue;
    tabs.lastVisible = i;
    break;
  }
  if (tabs.scrolled) PlaceArrows(tabs);
}

uint16_t StyleOfTab(const VI_TabInfoBlock& tabs, int32_t index, uint32_t state) {
  const bool isFront = index == tabs.current;
  // An inactive control comes before the tab's own enabled flag, which then makes no difference.
  if (state == kThemeStateInactive) return isFront ? kTabFrontInactive : kTabOtherInactive;
  if (!tabs.items[index].enabled) return isFront ? kTabFrontUnavailable : kTabOtherUnavailable;
  return isFront ? kTabFront : kTabOther;
}

int16_t TextColourOfTab(uint16_t style) {
  // Indexed by the style of the tab, so the order must be that of the style numbers, from 0 to 6.
  constexpr int16_t kByStyle[] = {40, 41, 43, 39, 42, 43, 42};
  return kByStyle[style];
}

// Where the row is torn off in front of the arrows.
int CutOf(const VI_TabInfoBlock& tabs) {
  return StartOf(tabs.backArrowRect, IsRow(tabs)) - SizesOf(tabs).cut;
}

// Strokes of 3 pixels that step to and fro.
class RaggedEdge {
 public:
  static constexpr int kStroke = 3;
  int Next() { return kSteps[fIndex++ % 4]; }

 private:
  // Each new edge starts at the first step. That is how the region of GetTabRowRegion and the
  // strokes of StrokeTabCut follow the same zigzag, and both must go on in steps of kStroke.
  static constexpr int kSteps[] = {0, 1, 0, -1};
  int fIndex = 0;
};

// The user data is the orientation itself here, not an address as with the button titles.
void DrawArrowIcon(const Rect* content, uint16_t, const ThemeButtonDrawInfo* info,
                   intptr_t orientation, int16_t depth, Boolean isColour) {
  const StNormalizeDrawingState normal;
  const bool canAct = info->state == kThemeStateActive;
  SetThemeTextColor(canAct ? kTextColorPushButtonActive : kTextColorPushButtonInactive, depth,
                    isColour);
  DrawThemePopupArrow(content, static_cast<uint16_t>(orientation), 1, info->state, nullptr, 0);
}

void DrawArrow(const Rect& box, uint16_t orientation, uint32_t state) {
  const ThemeButtonDrawInfo info{.state = state};

  DrawThemeButton(&box, kThemeSmallBevelButton, &info, nullptr, nullptr, DrawArrowIcon,
                  orientation);
}

void DrawArrows(const VI_TabInfoBlock& tabs, uint32_t state, bool isActive) {
  const bool isRow = IsRow(tabs);
  // The last tab of all may be visible and still be torn off. The forward arrow must work then
  // too, so that the user can reach the rest of it.
  const bool isCut = EndOf(tabs.items[tabs.lastVisible].rect, isRow) > CutOf(tabs);
  const bool hasMore = tabs.lastVisible < tabs.Count() - 1 || isCut;
  const auto stateOf = [&](bool canScroll) {
    // In an active control an arrow with nowhere to go becomes unavailable. In an inactive one
    // both keep the state of the control.
    return canScroll || !isActive ? state : uint32_t{kThemeStateUnavailable};
  };
  DrawArrow(tabs.backArrowRect, isRow ? kArrowLeft : kArrowUp, stateOf(tabs.firstVisible > 0));
  DrawArrow(tabs.forwardArrowRect, isRow ? kArrowRight : kArrowDown, stateOf(hasMore));
}

// A quarter turn of whole 32-bit pixels, from one square world into another.
void RotatePixels(GWorldPtr from, GWorldPtr to, int side, bool clockwise) {
  const BitMap &source = *GetPortBitMapForCopyBits(from), &target = *GetPortBitMapForCopyBits(to);
  // The upper bits of rowBytes are flags and not part of the length, so they are masked off before
  // it is used to find a row.
  const int sourceRow = source.rowBytes & kRowBytesMask,
            targetRow = target.rowBytes & kRowBytesMask;
  for (int row = 0; row < side; ++row) {
    for (int column = 0; column < side; ++column) {
      // For a side of 4 the top left pixel goes to the top right when turned clockwise, and to the
      // bottom left the other way.
      const int newRow = clockwise ? column : side - 1 - column;
      const int newColumn = clockwise ? side - 1 - row : row;
      std::memcpy(target.baseAddr + newRow * targetRow + newColumn * 4,
                  source.baseAddr + row * sourceRow + column * 4, 4);
    }
  }
}

// Text that reads downwards (clockwise) or upwards. Only its dark pixels reach the port.
void DrawRotatedTitle(const ThemeTextLine& title, const Rect& place, bool clockwise) {
  const int width = place.right - place.left, height = place.bottom - place.top;
  // A square has room for the title both before and after the turn.
  const int side = std::max(width, height);
  constexpr int16_t kDepth = 32;
  Rect square;
  SetRect(&square, 0, 0, side, side);
  const OwnedWorld level = MakeWorld(square, kDepth), turned = MakeWorld(square, kDepth);
  // Without memory for both worlds the title is left out and the tab stays without it.
  if (!level || !turned) return;
  CGrafPtr port;
  GetPort(&port);
  RGBColor colour;
  // Read before the port changes, because the new world has a colour, font, size and face of its
  // own. All four are carried over below.
  GetForeColor(&colour);
  {
    const StPort inLevel(level.get());
    SetTextFont(GetPortTextFont(port));
    TextSize(GetPortTextSize(port));
    TextFace(GetPortTextFace(port));
    RGBForeColor(&colour);
    title.Draw(square, kJustifyCenter);
  }
  RotatePixels(level.get(), turned.get(), side, clockwise);
  // CopyBits tints what it copies with the port's colours, so they must be back to normal for the
  // copy. The title's colour is already in the pixels.
  const StNormalizeDrawingState normal;
  Rect from;
  // The middle of the square, in the size of the place. For a place 20 wide and 80 high the side
  // is 80, and the part from 30 to 50 across is copied at full height.
  SetRect(&from, (side - width) / 2, (side - height) / 2, (side + width) / 2, (side + height) / 2);
  // kAddMin keeps the smaller value of each colour component, so white pixels leave the tab below
  // as it is.
  CopyBits(GetPortBitMapForCopyBits(turned.get()), GetPortBitMapForCopyBits(port), &from, &place,
           kAddMin, nullptr);
}

// Holds only references. It must outlive the DrawThemeTab call that it is passed to, as it does in
// the loop of DrawTabControl.
struct TabTitle {
  const VIObj& object;
  const VI_TabInfoBlock& tabs;
  const TabItem& tab;
};

void DrawTabTitle(const Rect* place, uint16_t style, uint16_t direction, int16_t depth,
                  Boolean isColour, intptr_t data) {
  const auto& [object, tabs, tab] = *reinterpret_cast<const TabTitle*>(data);
  const StNormalizeDrawingState normal;
  // The icon is drawn first, since it decides what is left for the title. With icons only, the
  // work ends after it.
  const Rect titlePlace = DrawTabIcon(tabs, tab, *place);
  if (tabs.iconsOnly || tab.title.IsEmpty()) return;
  // A chosen colour is for tabs that can act. The other styles take the theme's colour, so that
  // they look different.
  const bool canAct = style == kTabFront || style == kTabOther || style == kTabOtherPressed;
  if (!canAct || !UseChosenTextColour(object))
    SetThemeTextColor(TextColourOfTab(style), depth, isColour);
  const ThemeTextLine title(object.CopyCFString(tab.title.View()));
  if (IsRow(tabs)) {
    title.Draw(titlePlace, kJustifyCenter);
  } else {
    // Titles at the right read downwards, those at the left upwards.
    DrawRotatedTitle(title, titlePlace, direction == kTabRight);
  }
}

void DrawCutEdge(const VI_TabInfoBlock& tabs, bool isActive) {
  constexpr int16_t kDepth = 32;
  const StNormalizeDrawingState normal;
  ClipSaver clip;
  // Keeps the ragged lines within the torn tab.
  clip.ClipTo(tabs.items[tabs.lastVisible].rect);
  for (const int line : {0, 1}) {
    // Each of the two lines has its own pen, and the second is the number after the first: 32 and
    // 33 when active, 36 and 37 when not.
    SetThemePen(static_cast<int16_t>((isActive ? 32 : 36) + line), kDepth, true);
    StrokeTabCut(tabs, line);
  }
}

void DrawTabPane(const VI_TabInfoBlock& tabs, uint32_t state) {
  constexpr int16_t kTopEdge = 9;
  ClipSaver clip;
  Rect inside = tabs.bodyRect;
  inside.top += kTopEdge;
  // Shuts out all of the pane but its first 9 pixels, so that what stands on it is not painted
  // over.
  if (tabs.topEdgeOnly) clip.Exclude(inside);
  DrawThemeTabPane(&tabs.bodyRect, state);
}

}  // namespace

OwnedRegion GetTabRowRegion(const VI_TabInfoBlock& tabs) {
  OwnedRegion region = MakeRegion(tabs.rowRect);
  if (!tabs.scrolled) return region;
  const bool isRow = IsRow(tabs);
  const OwnedRegion strip = MakeRegion();
  const int across = StartOf(tabs.rowRect, !isRow), acrossEnd = EndOf(tabs.rowRect, !isRow);
  // The region was made from the whole row, which is right if nothing scrolls. Here it is emptied
  // and put together again from strips.
  SetEmptyRgn(region.get());
  RaggedEdge edge;
  for (int at = across; at < acrossEnd; at += RaggedEdge::kStroke) {
    // Strips of 3 pixels across the row, the last one cut short at its edge. Each reaches from the
    // start of the row to the cut, a pixel more or less with the zigzag.
    Rect part = Between(tabs.rowRect, !isRow, at, std::min(at + RaggedEdge::kStroke, acrossEnd));
    part = Between(part, isRow, StartOf(tabs.rowRect, isRow), CutOf(tabs) + edge.Next());
    RectRgn(strip.get(), &part);
    UnionRgn(region.get(), strip.get(), region.get());
  }
  return region;
}

void StrokeTabCut(const VI_TabInfoBlock& tabs, int line) {
  const bool isRow = IsRow(tabs);
  const Rect& last = tabs.items[tabs.lastVisible].rect;
  // The last tab may end before the cut, and then nothing is torn.
  if (EndOf(last, isRow) <= CutOf(tabs)) return;
  const int end = EndOf(last, !isRow) - 4;
  RaggedEdge edge;
  for (int at = StartOf(last, !isRow) + line; at < end; at += RaggedEdge::kStroke) {
    // The first line lies a pixel before the cut and the second one before that. With the cut at
    // 263 the first goes 262, 263, 262, 261 and starts over.
    const int along = CutOf(tabs) - 1 - line + edge.Next(), to = at + RaggedEdge::kStroke - 1;
    if (isRow) StrokeLines({{along, at}, {along, to}});
    if (!isRow) StrokeLines({{at, along}, {to, along}});
  }
}

Rect DrawTabIcon(const VI_TabInfoBlock& tabs, const TabItem& tab, const Rect& place) {
  if (!tab.icon) return place;
  const bool isRow = IsRow(tabs);
  // Measured from the tab's own rectangle and not from the place, so the icon keeps the side
  // margin that LengthOf has counted.
  const int start = StartOf(tab.rect, isRow) + SizesOf(tabs).sideMargin;
  const int thickness = IconLength(tab, !isRow);
  const int across = (StartOf(place, !isRow) + EndOf(place, !isRow) - thickness) / 2;
  // An empty rectangle that serves as a point, so that the same code works for rows and columns.
  const Rect icon = Between(Between({}, isRow, start, start), !isRow, across, across);
  DrawIconRef(tab.icon, {icon.top, icon.left}, tab.enabled);
  const int titleStart = start + IconLength(tab, isRow) + SizesOf(tabs).iconGap;
  // Exactly as long as the title was measured in LayoutTabRow, so widths that are out of date
  // would misplace it.
  return Between(place, isRow, titleStart, titleStart + tab.titleWidth);
}

void LayoutTabRow(VIObj& object) {
  VI_TabInfoBlock* tabs = object.Tabs();
  if (!tabs) return;
  // The text size is changed below for measuring, and this puts the port's font back at the end.
  const FontSaver font;
  FontInfo metrics;
  GetFontInfo(&metrics);
  CGrafPtr port;
  GetPort(&port);
  const int lineHeight = metrics.ascent + metrics.descent + metrics.leading;
  tabs->textSize = GetPortTextSize(port);
  tabs->side = SideOf(object.justification);
  const IconSize icon = tabs->LargestIcon();
  // An icon needs a pixel on either side. With a line height of 13 and no icons the row is small;
  // an icon 16 high gives 18 and makes it large.
  const int content = std::max(lineHeight, (IsRow(*tabs) ? icon.height : icon.width) + 2);
  tabs->rowHeight = content < kSmallTabs.height ? kSmallTabs.height : kLargeTabs.height;
  // A line as high as the largest row or higher would not fit, so the text is made smaller.
  if (lineHeight >= kLargeTabs.height) tabs->textSize = kLargestTabText;
  // Set before the titles are measured, as their widths must be those of the size that
  // DrawTabControl draws with.
  TextSize(tabs->textSize);
  for (TabItem& tab : tabs->items) {
    tab.titleWidth =
        tab.title.IsEmpty() ? 0 : ThemeTextLine(object.CopyCFString(tab.title.View())).Width();
  }
  // The row has to be placed first, because PlaceTabs divides its rectangle by the widths found
  // above.
  PlaceRowAndPane(*tabs, object.bounds);
  PlaceTabs(*tabs);
}

void VI_Handler_MacTheme::DrawTabControl(VIObj& object) {
  VI_TabInfoBlock* tabs = object.Tabs();
  if (!tabs) return;
  // Laid out anew at each drawing, so that changes of bounds, font or tabs are taken in.
  LayoutTabs(object);
  const uint32_t state = GetThemeDrawState(object);
  // The pane comes before the tabs, which overlap its edge by a pixel and have to lie on top.
  DrawTabPane(*tabs, state);
  if (tabs->Count() == 0) return;

  const FontSaver font;
  TextSize(tabs->textSize);
  {
    ClipSaver clip;
    // Tears the last tab off along the ragged edge. The block ends this clip before the arrows are
    // drawn, since they stand beyond the cut.
    clip.ClipTo(GetTabRowRegion(*tabs).get());
    for (int32_t i = tabs->firstVisible; i <= tabs->lastVisible; ++i) {
      const TabTitle title{object, *tabs, tabs->items[i]};
      DrawThemeTab(&tabs->items[i].rect, StyleOfTab(*tabs, i, state), tabs->side, DrawTabTitle,
                   reinterpret_cast<intptr_t>(&title));
    }
    if (tabs->scrolled) DrawCutEdge(*tabs, IsDrawnActive(object));
  }
  if (tabs->scrolled) DrawArrows(*tabs, state, IsDrawnActive(object));
}

}  // namespace zv
