/*
 * Holds the state of the table and keeps columns, selection and frames in cells in step. A change
 * is made first, then frames are renumbered where needed, and Changed lays everything out or notes
 * it while redrawing is suspended. Layout places the panes, then the corner, then the frames,
 * which depend on the sizes of the areas. Places as they show are those of the active pane, so
 * code that works for another pane must activate that one first, as PlaceFrames does.
 */
#include "toolbox/views/cells/cell_view.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/cells/cell_area.h"

namespace zv {
namespace {

// Far outside any window, and far from the limits of 32 bits.
constexpr int64_t kFarAway = 1 << 29;

// Content positions may exceed 32 bits, as with 100 million rows of 100 pixels. The bound leaves
// room to add a cell's size without overflow.
int32_t AsItShows(int64_t position) {
  return static_cast<int32_t>(std::clamp(position, -kFarAway, kFarAway));
}

void DrawBox(VPainter& painter, int32_t element, const VRect& place, const std::string& title) {
  VStr<31> text;
  text.FromCString(title.c_str());
  painter.DrawLabelBox(element, kElementNormal, place.GetX(), place.GetY(), place.GetWidth(),
                       place.GetHeight(), &text, nullptr);
}

}  // namespace

VCellView::VCellView(VView* parent, const VRect* bounds) : VPaneSplitter(parent, bounds) {
  // Stands in this body because a virtual call made while the base constructor runs wouldn't reach
  // the NewPane of this class.
  AddFirstPane();
}

// --- Panes ---

VSplittedPane* VCellView::NewPane() {
  auto* pane = new Pane(*this);
  // The corner has to stay in front of panes that are added after it.
  if (fCorner) BringToFront(*fCorner.get());
  return pane;
}

VCellView::Pane& VCellView::ActivePane() const { return static_cast<Pane&>(GetActivePane()); }

int32_t VCellView::GetLeastSize(Split split, int32_t number) const {
  const int32_t headers = split == Split::kRows ? GetHeaderHeight() : Zoomed(fRowHeaderWidth);
  // The first pane in each direction also needs room for the headers.
  return VPaneSplitter::GetLeastSize(split, number) + (number == 1 ? headers : 0);
}

// --- Columns ---

template <class Renumber>
void VCellView::RenumberFrames(const Renumber& columnOf) {
  for (CellFrame& cell : fFrames) cell.column = columnOf(cell.column);
  // Frames leave the list before they are destroyed, so the list isn't being changed while a frame
  // goes.
  std::vector<CellFrame> gone;
  std::erase_if(fFrames, [&](const CellFrame& cell) {
    if (cell.column == 0) gone.push_back(cell);
    return cell.column == 0;
  });
  for (const CellFrame& cell : gone) DestroyFrame(cell.frame.get());
}

void VCellView::InsertColumns(int32_t at, int32_t count) {
  const int32_t before = fColumns.Count();
  fColumns.Insert(at, count);
  // The columns may cut the count or refuse the place, so selection and frames follow the number
  // really added.
  const int32_t added = fColumns.Count() - before;
  fSelection.InsertColumns(at, added);
  RenumberFrames([&](int32_t column) { return column >= at ? column + added : column; });
  Changed();
}

void VCellView::DeleteColumns(int32_t at, int32_t count) {
  const int32_t before = fColumns.Count();
  fColumns.Delete(at, count);
  const int32_t removed = before - fColumns.Count();
  fSelection.DeleteColumns(at, removed);
  RenumberFrames([&](int32_t column) {
    // Deleting 2 at 3 leaves column 2, gives 0 to 3 and 4, whose frames are then destroyed, and
    // turns 5 into 3.
    return column < at ? column : column < at + removed ? 0 : column - removed;
  });
  Changed();
}

void VCellView::MoveColumn(int32_t from, int32_t to) {
  if (std::min(from, to) < 1 || std::max(from, to) > fColumns.Count()) return;
  fColumns.Move(from, to);
  // Has to match CellColumns::Move: for 2 to 4, column 2 becomes 4, 3 becomes 2 and 4 becomes 3.
  RenumberFrames([&](int32_t column) {
    if (column == from) return to;
    if (column > from && column <= to) return column - 1;
    return column < from && column >= to ? column + 1 : column;
  });
  Changed();
}

void VCellView::SetColumnWidth(int32_t column, int32_t width) {
  fColumns.SetWidth(column, width);
  Changed();
}

void VCellView::SetColumnVisible(int32_t column, bool visible) {
  fColumns.SetVisible(column, visible);
  Changed();
}

// --- Rows ---

void VCellView::SetRowCount(int32_t count) {
  count = std::max(count, 0);
  // Going from 10 rows to 6 deletes 4 at row 7. Ranges up to kToTheEnd stay open and take in rows
  // added later.
  if (count < fRowCount) fSelection.DeleteRows(count + 1, fRowCount - count);
  fRowCount = count;
  for (CellFrame& cell : fFrames) {
    // Column 0 marks the frame, and the renumbering below destroys it although its function
    // changes nothing.
    if (cell.row > fRowCount) cell.column = 0;
  }
  RenumberFrames([](int32_t column) { return column; });
  Changed();
}

void VCellView::SetRowHeight(int32_t height) {
  constexpr int32_t kGreatestHeight = 32000;
  fRowHeight = std::clamp(height, 1, kGreatestHeight);
  Changed();
}

void VCellView::SetZoom(double zoom) {
  constexpr double kLeastZoom = 0.1, kGreatestZoom = 10;
  fZoom = std::clamp(zoom, kLeastZoom, kGreatestZoom);
  // The columns keep a zoom of their own, which must equal this one or widths and heights would
  // scale differently.
  fColumns.SetZoom(fZoom);
  Changed();
}

// --- Places ---

int32_t VCellView::GetRowAtPosition(int64_t v) const {
  // With rows of 20, 19 is in row 1 and 20 in row 2. Negative positions are handled apart, since
  // division rounds towards zero and -5 would give row 1.
  const int64_t row = v < 0 ? 0 : v / GetRowHeight() + 1;
  return row > fRowCount ? 0 : static_cast<int32_t>(row);
}

VFrame& VCellView::GetCellArea() const { return ActivePane().GetArea(); }
VFrame& VCellView::GetHeaderStrip() const { return ActivePane().GetHeaders(); }

VRect VCellView::GetCellRect(int32_t column, int32_t row) const {
  const VScrolledView& cells = *GetScrolledView();
  return {AsItShows(GetColumnPosition(column) - cells.GetScrollH()),
          AsItShows(GetRowPosition(row) - cells.GetScrollV()), GetColumnWidth(column),
          GetRowHeight()};
}

int32_t VCellView::GetColumnAt(int32_t h) const {
  return GetColumnAtPosition(h + GetScrolledView()->GetScrollH());
}

int32_t VCellView::GetRowAt(int32_t v) const {
  return GetRowAtPosition(v + GetScrolledView()->GetScrollV());
}

// Looks one pixel short of a row below the top: with rows of 20 scrolled by 5, the content at 24
// is in row 2, the first whole one.
int32_t VCellView::GetFirstVisibleRow() const { return GetRowAt(GetRowHeight() - 1); }

int32_t VCellView::GetVisibleRowCount() const { return GetCellArea().GetHeight() / GetRowHeight(); }

int32_t VCellView::GetColumnEdgeAt(int32_t h) const {
  constexpr int32_t kNear = 3;
  // Goes from right to left, so of several edges within reach the rightmost column is found.
  // Hidden ones are skipped, as their edge coincides with that of the column before.
  for (int32_t column = fColumns.Count(); column > 0; --column) {
    if (!IsColumnVisible(column)) continue;
    if (std::abs(GetCellRect(column, 1).GetRight() - h) <= kNear) return column;
  }
  return 0;
}

int32_t VCellView::GetColumnHeaderCursor(const VPoint& point) const {
  return GetColumnEdgeAt(point.GetX()) > 0 ? kColumnWidthCursor : 0;
}

// --- Frames in cells ---

void VCellView::SetCell(int32_t column, int32_t row, VFrame* frame) {
  // Drops two kinds of entries: the frame's former place and whatever else stood in the cell.
  // Clearing the reference of the former keeps the frame itself from being destroyed. With a null
  // frame, entries whose frame is already gone are dropped too.
  for (CellFrame& cell : fFrames) {
    const bool isOther = cell.frame.get() != frame;
    if (!isOther || (cell.column == column && cell.row == row)) cell.column = 0;
    if (!isOther) cell.frame = {};  // it only moves
  }
  RenumberFrames([](int32_t number) { return number; });
  if (!frame) return;
  fFrames.push_back({frame, column, row});
  // The parent decides in which pane the frame shows; PlaceFrames finds the pane through it, so it
  // must be set before.
  frame->SetParent(&ActivePane().GetArea());
  PlaceFrames();
}

// Texts that are edited draw themselves at any time, so a frame shows wholly or not at all. One
// whose cell is wider than the area gets the part of it that is in view.
void VCellView::PlaceFrames() {
  std::erase_if(fFrames, [](const CellFrame& cell) { return !cell.frame; });
  // Works on a copy and tests the reference before each step, since hiding, moving or sizing a
  // frame may lead to its end or to a changed list.
  for (const CellFrame& cell : std::vector(fFrames)) {
    if (!cell.frame) continue;
    const Area& area = static_cast<Area&>(*cell.frame->GetParent());
    // GetCellRect reads the scroll position of the active pane, so the frame's own pane is made
    // active for this turn.
    const InPane pane(area.GetPane());
    VRect place = GetCellRect(cell.column, cell.row);
    // In an area 300 wide, a cell from -50 to 350 gives a frame from 0 to 300. A cell wholly out
    // of view gives width 0 and is hidden below.
    if (place.GetWidth() > area.GetWidth()) {
      const int32_t left = std::max(place.GetX(), 0);
      const int32_t right = std::min(place.GetRight(), area.GetWidth());
      place = {left, place.GetY(), std::max(right - left, 0), place.GetHeight()};
    }
    const bool fits = place.GetX() >= 0 && place.GetY() >= 0 &&
                      place.GetRight() <= area.GetWidth() &&
                      place.GetBottom() <= area.GetHeight() && place.GetWidth() > 0;
    // Hiding comes before the move and showing after it, so a frame that no longer fits isn't seen
    // at its new place.
    if (!fits) cell.frame->SetVisible(false);
    if (cell.frame) cell.frame->SetPosition(place.GetX(), place.GetY(), Redraw::kNone);
    if (cell.frame) cell.frame->SetSize(place.GetWidth(), place.GetHeight(), Redraw::kNone);
    if (cell.frame && fits) cell.frame->SetVisible(true);
  }
}

// --- Scrolling ---

void VCellView::ScrollPanes(int64_t dh, int64_t dv) {
  GetActivePane().ScrollBy(dh, dv, fSuspended > 0 ? Redraw::kLater : Redraw::kNow);
}

void VCellView::ScrollCellIntoView(int32_t column, int32_t row) {
  // Scrolls no further than needed: a row from 100 to 120 in a room of 110, not scrolled, gives
  // 10. A cell that begins before the view, or is larger than it, is brought to its start.
  const auto wayTo = [](int64_t start, int64_t size, int64_t scrolled, int64_t room) -> int64_t {
    if (start < scrolled || size > room) return start - scrolled;
    return std::max<int64_t>(start + size - scrolled - room, 0);
  };
  const VScrolledView& cells = *GetScrolledView();
  const int64_t dh = column == 0 ? 0
                                 : wayTo(GetColumnPosition(column), GetColumnWidth(column),
                                         cells.GetScrollH(), cells.GetWidth());
  const int64_t dv =
      wayTo(GetRowPosition(row), GetRowHeight(), cells.GetScrollV(), cells.GetHeight());
  if (dh != 0 || dv != 0) ScrollPanes(dh, dv);
}

// --- What stands around the cells ---

void VCellView::ShowHeaders(bool show, int32_t height) {
  fHeaderHeight = show ? std::max(height, 0) : 0;
  Changed();
}

void VCellView::ShowRowHeaders(int32_t width) {
  fRowHeaderWidth = std::max(width, 0);
  Changed();
}

void VCellView::ShowFooters(int32_t height) {
  fFooterHeight = std::max(height, 0);
  Changed();
}

void VCellView::SetCornerView(VFrame* corner) {
  // Setting the same corner again must stop here, or the frame would be destroyed and then kept.
  if (fCorner == corner) return;
  DestroyFrame(fCorner.get());
  fCorner = corner;
  if (corner) corner->SetParent(this);
  Changed();
}

void VCellView::ResumeRedraw() {
  // Only the outermost resume lays out, and only if something changed; one without a matching
  // suspend does nothing.
  if (fSuspended > 0 && --fSuspended == 0 && fIsChanged) Changed();
}

void VCellView::Changed() {
  fIsChanged = fSuspended > 0;
  if (!fIsChanged) Layout(Redraw::kLater);
}

void VCellView::Layout(Redraw redraw) {
  VPaneSplitter::Layout(redraw);
  if (fCorner) {
    // The corner stands over the vertical bar of the topmost pane in the last column. Without that
    // bar its width is 0.
    const VSplittedPane& pane = *GetPane(CountPanes(Split::kColumns), 1);
    const int32_t bar = pane.GetVerticalBar() ? pane.GetVerticalBar()->GetWidth() : 0;
    fCorner->SetPosition(fWidth - bar, 0, Redraw::kNone);
    fCorner->SetSize(bar, GetHeaderHeight(), Redraw::kNone);
  }
  PlaceFrames();
}

KeyResult VCellView::HandleKey(VKeySwitch& key) {
  return GetScrolledView()->HandleScrollKey(key) ? kKeyUsed : kKeyNotUsed;
}

// --- Drawing ---

void VCellView::BeginDrawCells(VPainter& painter, const VRect& area) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kLookWhiteRole);
  painter.FillRect(area);
}

// Letters, as those of numbers in a system with the digits A to Z: Z is followed by AA.
void VCellView::DrawColumnHeader(VPainter& painter, int32_t column, const VRect& header) {
  std::string letters;
  // There is no digit for zero, hence the minus 1 in each step: 28 gives B, then 1 gives A, so AB.
  // Column 0, the free space, gets no letters.
  for (int32_t rest = column; rest > 0; rest = (rest - 1) / 26)
    letters.insert(letters.begin(), static_cast<char>('A' + (rest - 1) % 26));
  DrawBox(painter, kBevelButtonElement, header, letters);
}

void VCellView::DrawRowHeader(VPainter& painter, int32_t row, const VRect& header) {
  DrawBox(painter, kBevelButtonElement, header, std::to_string(row));
}

void VCellView::DrawFooter(VPainter& painter, int32_t, const VRect& footer) {
  DrawBox(painter, kTextFieldElement, footer, "");
}

}  // namespace zv
