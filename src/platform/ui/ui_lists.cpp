/*
 * Keeps a grid of byte strings with a selected flag for each, and draws, scrolls and selects its
 * cells. Changes to the rows, the view or the cell size end in Adjust, which brings the scroll
 * bars in line and redraws; clicks and keys go through SelectOnly or Select and then Reveal. The
 * bars call back into FollowBar, which finds the list by the control's reference. All share the
 * ListObject, whose `top` and `left` tie cell numbers to places in the view. SetCellSize must run
 * before anything that counts the cells shown.
 */
#include "platform/ui/ui_lists.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "platform/base/clock.h"
#include "platform/base/memory.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_control_list.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_labels.h"

namespace zv {

struct ListEntry {
  std::string data;
  bool selected = false;
};

// LowMake fills the first five members by position, so their order must match the arguments in
// LNew and UiNewListForBox.
struct ListObject {
  WindowRef window;
  Rect view;
  Point cellSize;
  int16_t columns;
  ListDrawerUPP drawer;
  std::vector<std::vector<ListEntry>> rows;
  ControlRef verticalBar = nullptr, horizontalBar = nullptr;
  int top = 0, left = 0;  // the first row and column in the view
  // Off, changes are stored without being drawn, until LSetDrawingMode turns it on or LUpdate
  // draws them.
  bool draws = true;
  bool active = true;
  // Separate from `draws`: tells whether a list box is shown at all, and stays true for lists made
  // by LNew.
  bool shown = true;
  uint8_t selection = 0;
  ListCell lastClick{-1, -1};
  uint32_t lastClickTime = 0;
  bool wasDoubleClick = false;

  int RowCount() const { return static_cast<int>(rows.size()); }
  // Counts whole rows only, but at least one: a view 100 high with cells of 16 shows 6. The
  // divisor is never 0 once SetCellSize has run.
  int ShownRows() const { return std::max(1, HeightOf(view) / cellSize.v); }
  int ShownColumns() const { return std::max(1, WidthOf(view) / cellSize.h); }
  // Null for a cell outside the grid, which callers use as their range check. The pointer holds
  // only until rows are added or deleted.
  ListEntry* At(ListCell cell) {
    return cell.v >= 0 && cell.v < RowCount() && cell.h >= 0 && cell.h < columns
               ? &rows[static_cast<size_t>(cell.v)][static_cast<size_t>(cell.h)]
               : nullptr;
  }
};

namespace {

constexpr ListCell kNoCell{-1, -1};
constexpr int32_t kScrollPause = 50;  // milliseconds between rows while the mouse is outside

ListCell CellOf(int row, int column) {
  return {static_cast<int16_t>(row), static_cast<int16_t>(column)};
}

Rect BoundsOf(const ListObject& list, ListCell cell) {
  const int top = list.view.top + (cell.v - list.top) * list.cellSize.v;
  const int left = list.view.left + (cell.h - list.left) * list.cellSize.h;
  // Rect coordinates have 16 bits, so a very wide cell ends at 32767 instead of wrapping round to
  // a negative edge.
  return RectOf(left, top, std::min(left + list.cellSize.h, 32767), top + list.cellSize.v);
}

void DrawText(const ListObject& list, const ListEntry& entry, const Rect& box) {
  constexpr int kMargin = 4;
  const CGrafPtr port = DrawCurrentPort();
  RGBColor background{0xFFFF, 0xFFFF, 0xFFFF};
  if (entry.selected) GetThemeBrushAsColor(list.active ? -5 : -4, 32, true, &background);
  RGBBackColor(&background);
  EraseRect(&box);
  std::u16string text;
  TextToUnicode(entry.data, CFStringGetSystemEncoding(), text);
  TextStyle style{.font = port->text.font, .size = port->text.size, .face = port->text.face};
  // White text goes with the active selection only; in an inactive list just the background
  // differs.
  if (entry.selected && list.active) style.color = {0xFFFF, 0xFFFF, 0xFFFF};
  DrawLabel(port, text, style,
            RectOf(box.left + kMargin, box.top, box.right - kMargin, box.bottom));
}

// In the current port, whose clip already ends at the view.
void DrawCell(ListObject& list, ListCell cell, ListMessage message) {
  // The cell must exist: the result of At isn't checked here, so callers pass cells within the
  // grid.
  const ListEntry& entry = *list.At(cell);
  const Rect box = BoundsOf(list, cell);
  const NormalDrawing normal;
  if (!list.drawer) return DrawText(list, entry, box);
  const std::string data = entry.data;  // the drawer may change the list
  list.drawer(message, entry.selected, &box, cell, data.data(), static_cast<int16_t>(data.size()),
              &list);
}

// Narrows the current port's clip to the view for as long as it lives. It intersects with the clip
// found, so drawing never reaches beyond what the caller allowed, and then restores that clip. The
// port must be the same at both ends.
class ClipToView {
 public:
  explicit ClipToView(const Rect& view) : fBefore(MakeRegion()) {
    GetClip(fBefore.get());
    const OwnedRegion clip = MakeRegion(view);
    SectRgn(fBefore.get(), clip.get(), clip.get());
    SetClip(clip.get());
  }
  ~ClipToView() { SetClip(fBefore.get()); }
  ClipToView(const ClipToView&) = delete;
  ClipToView& operator=(const ClipToView&) = delete;

 private:
  OwnedRegion fBefore;
};

// Draws in the current port, which the caller has to set.
void DrawCells(ListObject& list) {
  const ClipToView clip(list.view);
  {
    const NormalDrawing normal;
    // The whole view is erased first, since the rows may end above its bottom.
    EraseRect(&list.view);
  }
  // One more than the whole rows, for a row cut off at the bottom: with 6 shown and `top` at 3,
  // rows 3 to 9 are drawn, as far as they exist.
  const int lastRow = std::min(list.RowCount(), list.top + list.ShownRows() + 1);
  const int lastColumn = std::min<int>(list.columns, list.left + list.ShownColumns() + 1);
  for (int row = list.top; row < lastRow; ++row)
    for (int column = list.left; column < lastColumn; ++column)
      DrawCell(list, CellOf(row, column), kListDraw);
}

bool IsOnScreen(const ListObject& list) {
  return list.draws && list.shown && UiIsWindow(list.window) && list.window->visible;
}

void Redraw(ListObject& list) {
  if (!IsOnScreen(list)) return;
  const InPortOf port(*list.window);
  DrawCells(list);
}

void Select(ListObject& list, ListCell cell, bool select) {
  ListEntry* entry = list.At(cell);
  // Cells that keep their state aren't redrawn, so SelectOnly can run over the whole grid without
  // flicker.
  if (!entry || entry->selected == select) return;
  // The flag is set before the checks below, so a cell that is hidden or scrolled away is still
  // selected.
  entry->selected = select;
  if (!IsOnScreen(list)) return;
  const Rect box = BoundsOf(list, cell);
  Rect shown;
  if (!SectRect(&box, &list.view, &shown)) return;
  const InPortOf port(*list.window);
  const ClipToView clip(list.view);
  DrawCell(list, cell, kListHighlight);
}

// Selects the block between two corners, given in either order, and deselects the rest: from row 5
// to row 2 gives rows 2 to 5.
void SelectOnly(ListObject& list, ListCell from, ListCell to) {
  for (int row = 0; row < list.RowCount(); ++row)
    for (int column = 0; column < list.columns; ++column)
      Select(list, CellOf(row, column),
             row >= std::min(from.v, to.v) && row <= std::max(from.v, to.v) &&
                 column >= std::min(from.h, to.h) && column <= std::max(from.h, to.h));
}

void ScrollTo(ListObject& list, int top, int left) {
  // The last row stops at the bottom of the view: with 20 rows and 6 shown, `top` is at most 14.
  // With fewer rows than fit it is 0.
  top = std::clamp(top, 0, std::max(0, list.RowCount() - list.ShownRows()));
  left = std::clamp(left, 0, std::max(0, list.columns - list.ShownColumns()));
  const bool moved = top != list.top || left != list.left;
  list.top = top;
  list.left = left;
  // Set even when nothing moved, so that a bar asked to go past the end returns to the real
  // position.
  SetControl32BitValue(list.verticalBar, top);
  SetControl32BitValue(list.horizontalBar, left);
  if (moved) Redraw(list);
}

void SetBar(ControlRef bar, int count, int shown, int first) {
  SetControlViewSize(bar, shown);
  // The value is the first row shown, not a row count, so 20 rows with 6 shown give a maximum of
  // 14.
  SetControl32BitMaximum(bar, std::max(0, count - shown));
  SetControl32BitValue(bar, first);
}

// After rows came or went, or the view changed.
void Adjust(ListObject& list) {
  SetBar(list.verticalBar, list.RowCount(), list.ShownRows(), list.top);
  SetBar(list.horizontalBar, list.columns, list.ShownColumns(), list.left);
  // Fewer rows or a larger view can leave `top` or `left` too far on; this clamps them to the new
  // limits.
  ScrollTo(list, list.top, list.left);
  // ScrollTo draws only when the position changed, but the contents may have changed without that.
  Redraw(list);
}

void FollowBar(ControlRef bar, int16_t part) {
  auto& list = *reinterpret_cast<ListObject*>(GetControlReference(bar));
  const bool vertical = bar == list.verticalBar;
  // A page is one less than what is shown, so one row stays in sight: 5 of 6. At least 1, or a
  // view of a single row would not move.
  const int page = std::max(1, (vertical ? list.ShownRows() : list.ShownColumns()) - 1);
  int to = GetControl32BitValue(bar);
  switch (part) {
    case kUpButtonPart: to -= 1; break;
    case kDownButtonPart: to += 1; break;
    case kPageUpPart: to -= page; break;
    case kPageDownPart: to += page; break;
    // For other parts, the bar's own value is the new position.
    default: break;
  }
  ScrollTo(list, vertical ? to : list.top, vertical ? list.left : to);
}

ControlRef MakeBar(ListObject& list, const Rect& bounds, bool shown) {
  // The reference is a plain pointer to the list, so the bar must be disposed of before the list.
  // The range starts at 0 and is set by Adjust.
  const ControlRef bar = NewControl(list.window, &bounds, nullptr, shown, 0, 0, 0,
                                    kThemeLiveScrollBarProc, reinterpret_cast<intptr_t>(&list));
  SetControlAction(bar, FollowBar);
  return bar;
}

// The bars share a line with the frame that lies around the view.
Rect VerticalBarOf(const Rect& view, int width) {
  return RectOf(view.right, view.top - 1, view.right + width, view.bottom + 1);
}
Rect HorizontalBarOf(const Rect& view, int width) {
  return RectOf(view.left - 1, view.bottom, view.right + 1, view.bottom + width);
}

int BarWidth(ThemeMetric metric) {
  int32_t width = 0;
  GetThemeMetric(metric, &width);
  return width;
}

// Takes off the frame and the bar, so that VerticalBarOf of this view ends exactly at the right,
// top and bottom edges of `bounds`.
Rect ViewOfBox(const Rect& bounds) {
  return RectOf(bounds.left + 1, bounds.top + 1,
                bounds.right - BarWidth(kMetricSmallScrollBarWidth), bounds.bottom - 1);
}

void SetCellSize(ListObject& list, Point size) {
  // A height of 0 or less comes from the font of the window's port at this moment; a later change
  // of font has no effect until the size is set again.
  const TextState& text = list.window->port->text;
  if (size.v <= 0)
    size.v = static_cast<int16_t>(
        LabelHeight({.font = text.font, .size = text.size, .face = text.face}));
  if (size.h <= 0)
    size.h = static_cast<int16_t>(WidthOf(list.view) / std::max<int>(1, list.columns));
  // Both sizes are divisors in ShownRows, ShownColumns and CellNear, so neither may be 0.
  list.cellSize = {std::max<int16_t>(1, size.v), std::max<int16_t>(1, size.h)};
}

// The cell nearest to the point, one step outside the view when the point lies there.
ListCell CellNear(const ListObject& list, Point at) {
  const auto index = [](int first, int distance, int size, int length, int count) {
    // Capping the distance limits the step however far away the mouse is. With `top` at 3 and a
    // view 96 high with cells of 16, a point 200 below its top gives 96 / 16 = 6, so row 9, just
    // past the last shown row 8.
    const int step = distance < 0 ? -1 : std::min(distance, length) / size;
    // In an empty list this gives 0, a cell that doesn't exist, so the answer has to be checked
    // with At.
    return std::clamp(first + step, 0, std::max(0, count - 1));
  };
  return CellOf(
      index(list.top, at.v - list.view.top, list.cellSize.v, HeightOf(list.view), list.RowCount()),
      index(list.left, at.h - list.view.left, list.cellSize.h, WidthOf(list.view) - 1,
            list.columns));
}

void Reveal(ListObject& list, ListCell cell) {
  // Scrolls no further than needed. With 6 rows shown and `top` at 3, row 9 raises it to 4, row 2
  // lowers it to 2, and row 5 leaves it alone. The lower limit can't exceed the upper one, as at
  // least one row counts as shown.
  const int top = std::clamp(list.top, cell.v - list.ShownRows() + 1, std::max<int>(0, cell.v));
  const int left =
      std::clamp(list.left, cell.h - list.ShownColumns() + 1, std::max<int>(0, cell.h));
  ScrollTo(list, top, left);
}

ListCell FirstSelected(const ListObject& list) {
  ListCell cell{0, 0};
  // The cast only fits the parameter type; with `next` true, LGetSelect changes the cell but not
  // the list.
  return LGetSelect(true, &cell, const_cast<ListRef>(&list)) ? cell : kNoCell;
}

// Selects what the mouse passes until the button is up; answers the last cell.
ListCell FollowMouse(ListObject& list, ListCell anchor) {
  ListCell cell = anchor;
  for (;;) {
    // While a button is down the wait ends after the pause even without input. A mouse held still
    // outside the view thus goes on scrolling, since after each Reveal CellNear finds the next
    // row.
    const HostInput input = HostTrackStep(HostNow().buttons ? kScrollPause : 0);
    const bool idle = input.kind == HostInputKind::kNothing;
    // Also ends when no button is down and no input is left, so a release that never arrives here
    // can't keep the loop going.
    if (input.kind == HostInputKind::kButtonUp || (idle && !HostNow().buttons)) return cell;
    Point at = idle ? HostNow().mouse : input.where;
    {
      const InPortOf port(*list.window);
      GlobalToLocal(&at);
    }
    const ListCell under = CellNear(list, at);
    if (under == cell) continue;
    cell = under;
    // When only one cell may be selected, the selection moves with the mouse; otherwise it
    // stretches from the anchor.
    SelectOnly(list, list.selection & kListOnlyOne ? cell : anchor, cell);
    Reveal(list, cell);
  }
}

}  // namespace

ListRef LNew(const Rect* view, const Rect* cells, Point cellSize, ListDrawerUPP drawer,
             WindowRef window, Boolean draw, Boolean grow, Boolean horizontalBar,
             Boolean verticalBar) {
  if (!UiIsWindow(window)) return nullptr;
  auto* list =
      LowMake<ListObject>(window, *view, cellSize, static_cast<int16_t>(WidthOf(*cells)), drawer);
  if (!list) return nullptr;
  SetCellSize(*list, cellSize);
  const int width = BarWidth(kMetricScrollBarWidth);
  Rect vertical = VerticalBarOf(*view, width), horizontal = HorizontalBarOf(*view, width);
  // Leaves the corner free for the grow box when there is no bar on the other side to end above or
  // beside it.
  if (grow && !horizontalBar) vertical.bottom = static_cast<int16_t>(vertical.bottom - width);
  if (grow && !verticalBar) horizontal.right = static_cast<int16_t>(horizontal.right - width);
  if (verticalBar) list->verticalBar = MakeBar(*list, vertical, true);
  if (horizontalBar) list->horizontalBar = MakeBar(*list, horizontal, true);
  // Keeps LAddRow from drawing; LSetDrawingMode then sets the wanted mode and draws once if it is
  // on.
  list->draws = false;
  LAddRow(static_cast<int16_t>(HeightOf(*cells)), 0, list);
  LSetDrawingMode(draw, list);
  return list;
}

void LDispose(ListRef list) {
  if (!list) return;
  // The bars go first, because they point to the list.
  DisposeControl(list->verticalBar);
  DisposeControl(list->horizontalBar);
  LowDelete(list);
}

int16_t LAddRow(int16_t count, int16_t before, ListRef list) {
  const int at = std::clamp<int>(before, 0, list->RowCount());
  const std::vector<ListEntry> row(static_cast<size_t>(std::max<int16_t>(0, list->columns)));
  // A negative count adds nothing. The selected flags are part of the rows, so they move along
  // with them.
  list->rows.insert(list->rows.begin() + at, static_cast<size_t>(std::max<int16_t>(0, count)), row);
  Adjust(*list);
  return static_cast<int16_t>(at);
}

void LDelRow(int16_t count, int16_t first, ListRef list) {
  const int from = count ? std::clamp<int>(first, 0, list->RowCount()) : 0;
  // With 10 rows, 5 from row 8 on deletes only rows 8 and 9; a negative count deletes none.
  const int to = count ? std::clamp<int>(from + count, from, list->RowCount()) : list->RowCount();
  list->rows.erase(list->rows.begin() + from, list->rows.begin() + to);
  Adjust(*list);
}

void LSetCell(const void* data, int16_t size, ListCell cell, ListRef list) {
  ListEntry* entry = list->At(cell);
  if (!entry || size < 0) return;
  entry->data.assign(static_cast<const char*>(data), static_cast<size_t>(size));
  Redraw(*list);
}

void LGetCell(void* data, int16_t* size, ListCell cell, ListRef list) {
  const ListEntry* entry = list->At(cell);
  const int room = std::max<int16_t>(0, *size);
  *size =
      static_cast<int16_t>(entry ? std::min<int>(room, static_cast<int>(entry->data.size())) : 0);
  // A missing cell gives size 0 and leaves `data` untouched; longer contents are cut to the room
  // given.
  if (*size) std::memcpy(data, entry->data.data(), static_cast<size_t>(*size));
}

Boolean LGetSelect(Boolean next, ListCell* cell, ListRef list) {
  if (!next) {
    const ListEntry* entry = list->At(*cell);
    return entry && entry->selected;
  }
  // Goes on to the end of the starting row, then through whole rows: from row 2, column 1 of 3, it
  // looks at 2,1, then 2,2, then 3,0. The starting cell is included, so a caller looking for more
  // must step past the one found. Without a match, `*cell` stays as it was.
  for (ListCell at = *cell; at.v < list->RowCount(); at = CellOf(at.v + 1, 0))
    for (; at.h < list->columns; ++at.h)
      if (const ListEntry* entry = list->At(at); entry && entry->selected) {
        *cell = at;
        return true;
      }
  return false;
}

void LSetSelect(Boolean select, ListCell cell, ListRef list) {
  if (select && list->selection & kListOnlyOne)
    SelectOnly(*list, cell, cell);
  else
    Select(*list, cell, select);
}

void LSetSelectionFlags(uint8_t flags, ListRef list) { list->selection = flags; }

Boolean LClick(Point local, int16_t modifiers, ListRef list) {
  list->wasDoubleClick = false;
  for (const ControlRef bar : {list->verticalBar, list->horizontalBar})
    if (TestControl(bar, local)) {
      TrackControl(bar, local, kOwnControlAction);
      return false;
    }
  const ListCell cell = CellNear(*list, local);
  const Rect box = BoundsOf(*list, cell);
  // CellNear always answers some cell, so the point is checked against its box. With 3 rows of 16,
  // a click 80 below the top gives row 2, whose box ends at 48, and the selection stays.
  if (!PtInRect(local, &list->view) || !list->At(cell) || !PtInRect(local, &box)) return false;

  const bool onlyOne = list->selection & kListOnlyOne;
  // Worked out before the time and cell of this click replace those of the last.
  const bool again = list->lastClick == cell && TickCount() - list->lastClickTime <= GetDblTime();
  // Shift extends from the last clicked cell; At rejects it when there was none or its row is
  // gone.
  const ListCell anchor =
      !onlyOne && modifiers & kShiftModifier && list->At(list->lastClick) ? list->lastClick : cell;
  if (!onlyOne && modifiers & kCommandModifier)
    Select(*list, cell, !list->At(cell)->selected);
  else
    SelectOnly(*list, anchor, cell);
  // Taken before the mouse is followed, so the double-click time runs from press to press, however
  // long the button is held.
  list->lastClickTime = TickCount();
  list->lastClick = FollowMouse(*list, cell);
  // Dragging to another cell before the release makes it no double click.
  list->wasDoubleClick = again && list->lastClick == cell;
  return list->wasDoubleClick;
}

ListCell LLastClick(ListRef list) { return list->lastClick; }
Boolean LWasDoubleClick(ListRef list) { return list->wasDoubleClick; }

Boolean LKey(uint8_t character, ListRef list) {
  const ListCell selected = FirstSelected(*list);
  const int last = list->RowCount() - 1;
  // Without a selection this is -1, so the down arrow leads to row 0 and page down, with 6 rows
  // shown, to row 5. Up would go to -2, hence its own case.
  int row = selected.v;
  switch (character) {
    case kUpArrowCharacter: row = selected == kNoCell ? last : row - 1; break;
    case kDownArrowCharacter: row += 1; break;
    case kPageUpCharacter: row -= list->ShownRows(); break;
    case kPageDownCharacter: row += list->ShownRows(); break;
    case kHomeCharacter: row = 0; break;
    case kEndCharacter: row = last; break;
    default: return false;
  }
  // The key still counts as handled in an empty list, but there is no row to select.
  if (last < 0) return true;
  const ListCell cell = CellOf(std::clamp(row, 0, last), std::max<int16_t>(0, selected.h));
  SelectOnly(*list, cell, cell);
  Reveal(*list, cell);
  return true;
}

void LAutoScroll(ListRef list) {
  const ListCell cell = FirstSelected(*list);
  if (cell != kNoCell) Reveal(*list, cell);
}

void LUpdate(RgnHandle local, ListRef list) {
  // Nothing to do when the region to be updated doesn't touch the view.
  if (local && !RectInRgn(&list->view, local)) return;
  // Doesn't ask for `draws`, unlike Redraw, so that changes made while drawing was off can appear.
  if (UiIsWindow(list->window) && list->shown) {
    const InPortOf port(*list->window);
    DrawCells(*list);
  }
}

void LActivate(Boolean active, ListRef list) {
  list->active = active;
  for (const ControlRef bar : {list->verticalBar, list->horizontalBar})
    HiliteControl(bar, active ? int16_t{kNoPart} : int16_t{kInactivePart});
  // The selection has other colours in an inactive list.
  Redraw(*list);
}

void LSetDrawingMode(Boolean draw, ListRef list) {
  list->draws = draw;
  Redraw(*list);
}

void LCellSize(Point size, ListRef list) {
  SetCellSize(*list, size);
  Adjust(*list);
}

void LRect(Rect* bounds, ListCell cell, ListRef list) {
  // A missing cell starts from an empty box; a cell partly scrolled out is cut to the view.
  const Rect box = list->At(cell) ? BoundsOf(*list, cell) : Rect{};
  SectRect(&box, &list->view, bounds);
}

ListRef UiNewListForBox(WindowRef window, const Rect& bounds, Point cellSize,
                        ListDrawerUPP drawer) {
  auto* list = LowMake<ListObject>(window, ViewOfBox(bounds), cellSize, int16_t{1}, drawer);
  if (!list) return nullptr;
  // Hidden, with a hidden bar and no rows, until UiShowListBox; rows added before then aren't
  // drawn.
  list->shown = false;
  list->selection = kListOnlyOne;
  SetCellSize(*list, cellSize);
  list->verticalBar =
      MakeBar(*list, VerticalBarOf(list->view, BarWidth(kMetricSmallScrollBarWidth)), false);
  return list;
}

void UiPlaceListBox(ListRef list, const Rect& bounds) {
  list->view = ViewOfBox(bounds);
  const Rect bar = VerticalBarOf(list->view, BarWidth(kMetricSmallScrollBarWidth));
  SetControlBounds(list->verticalBar, &bar);
  // The cell size stays as it was; LCellSize with a width of 0 fits the cells to the new view.
  Adjust(*list);
}

void UiShowListBox(ListRef list, bool shown) {
  list->shown = shown;
  // Only the bar is updated here; the frame and cells are left to UiDrawListBox.
  SetControlVisibility(list->verticalBar, shown, true);
}

void UiDrawListBox(ListRef list, const Rect& bounds, bool focused) {
  const Rect inside = Outset(bounds, -1);
  DrawThemeListBoxFrame(&inside, list->active ? kThemeStateActive : kThemeStateInactive);
  if (focused) DrawThemeFocusRect(&bounds, true);
  // Draws in the current port. With drawing off, the frame and the bar still appear, but the cells
  // are left out.
  if (list->draws) DrawCells(*list);
  Draw1Control(list->verticalBar);
}

}  // namespace zv
