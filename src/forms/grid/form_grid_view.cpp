/*
 * Keeps the cell view in step with the list box's settings and arrays, finds places in it and
 * draws it. Settings are copied in when they are loaded, while rows are read from the arrays as
 * they are drawn. When the arrays change, FollowRows first finds the row of the open cell again,
 * or closes the cell, and then ShowRows adjusts the row count. The open cell is shared state:
 * drawing, scrolling and following all look at it. Places come from GetCellRect, and the origin of
 * the header strip or cell area is added where window coordinates are needed.
 */
#include "forms/grid/form_grid_view.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "data/assets/help_tips.h"
#include "forms/grid/cell_drawing.h"
#include "forms/grid/grid_elements.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/sound.h"
#include "shell/design_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/look_handler.h"

namespace zv {
namespace {

// An empty header above the scroll bar.
class VGridRightGadget final : public VFrame {
 public:
  explicit VGridRightGadget(VView& around) : VFrame(&around) {}
  void Draw(VPainter& painter) override {
    if (fWidth > 0 && fHeight > 0) DrawHeaderButton(painter, {0, 0, fWidth, fHeight}, {});
  }
};

}  // namespace

VFormGridView::VFormGridView(VFormGrid& grid) : VCellView(nullptr), fGrid(grid) {
  SetLookID(kThemeLook);
  SetCornerView(new VGridRightGadget(*this));
}

// --- Settings ---

void VFormGridView::LoadSettings() {
  const ListBoxSettings& settings = fGrid.Settings();
  NoteOpenRow();
  SuspendRedraw();
  // Columns are added at the end and none are taken away here. With 3 in the view and 5 in the
  // settings, 2 are inserted from position 4; zero or a negative number inserts nothing.
  const int32_t missing = fGrid.CountColumns() - GetColumnCount();
  if (missing > 0) InsertColumns(GetColumnCount() + 1, missing);
  for (int32_t column = 1; column <= fGrid.CountColumns(); ++column) {
    SetColumnWidth(column, fGrid.Column(column)->width);
    SetColumnVisible(column, fGrid.Column(column)->isVisible);
  }
  SetRowHeight(settings.rowHeight);
  ShowHeaders(settings.showsHeaders, GetGridHeaderHeight(*this));
  ShowScrollBars(settings.verticalScrollBar, settings.horizontalScrollBar);
  ResumeRedraw();
}

// Gives 0 when no column is visible. Layout then gets no column for it and leaves the widths
// alone.
int32_t VFormGridView::LastVisibleColumn() const {
  int32_t column = GetColumnCount();
  while (column > 0 && !IsColumnVisible(column)) --column;
  return column;
}

// The last column takes the room that the others leave.
void VFormGridView::Layout(Redraw redraw) {
  VCellView::Layout(redraw);
  const int32_t last = LastVisibleColumn();
  const GridColumn* column = fGrid.Column(last);
  if (!column) return;
  // What remains to the right of the column's left edge. In an area 400 wide, a last column at 200
  // gets 200 even if its setting is 80; in an area 250 wide the room is 50, and the setting of 80
  // wins.
  const int64_t room = GetCellArea().GetWidth() - GetColumnPosition(last);
  const auto width = static_cast<int32_t>(std::max<int64_t>(column->width, room));
  // The comparison ends the recursion, as the second pass finds the width already set. The stored
  // width isn't touched, so the column can shrink again when the area does.
  if (width != GetColumnWidth(last)) SetColumnWidth(last, width);  // comes here again
}

CellKind VFormGridView::KindOf(int32_t column) const {
  const GridColumn* settings = fGrid.Column(column);
  return settings ? KindOfCells(*settings, Rows().Column(column)) : CellKind::kNothing;
}

void VFormGridView::FollowRows() {
  const ObjectGuard guard(&fGrid);
  if (fEditCell.column > 0) {
    // Find answers 0 when the row is no longer there, and the cell is then closed without storing
    // anything.
    if (const int32_t row = fOpenRow.Find(RowMark::Filling::kMayGoOn)) {
      MoveOpenCell(row);
      Rows().SetCurrentRow(row);  // new arrays have none
    } else {
      // The beep is for typed text that gets lost. An editor without changes closes silently.
      if (GetEditor() && GetEditor()->IsModified()) SysBeep(kLostBeep);
      EndEdit(false);
      // Closing may have taken the list box away, and this view's members mustn't be touched then.
      if (!guard) return;
    }
  }
  // Asked again because the cell may have been closed above. The editor holds its own text, so a
  // changed array has to be shown in it anew.
  if (fEditCell.column > 0 && Rows().HasChanged(fEditCell.column) && GetEditor())
    ShowValue(fEditCell.column, fEditCell.row, false);
  ShowRows();
}

// The user closes an open cell by scrolling. Here the rows have moved, and it stays in view.
void VFormGridView::ShowRows() {
  // While the open cell is set aside, scrolling caused by the next calls finds none to close. It
  // must be put back on every way out, so don't return early between here and the end.
  const VFormGrid::Cell open = std::exchange(fEditCell, {});
  if (GetRowCount() != Rows().Count()) SetRowCount(Rows().Count());
  if (open.column > 0) ScrollRowIntoView(open.row);
  fEditCell = open;
}

// --- Places ---

void VFormGridView::ScrollRowIntoView(int32_t row, bool onTop) {
  if (row < 1 || row > GetRowCount()) return;
  if (onTop) {
    // ScrollPanes takes a distance: a row at 300 with 120 already scrolled needs 180, and a row
    // further up gives a negative one.
    ScrollPanes(0, GetRowPosition(row) - GetScrolledView()->GetScrollV());
  } else {
    ScrollCellIntoView(0, row);
  }
}

bool VFormGridView::FindCell(int32_t column, PView row, Rect& inWindow) {
  int32_t h, v;
  if (row.empty()) {
    // Across, the place comes from the column's cell in row 1; down, from the header strip.
    GetHeaderStrip().GetOrigin(h, v);
    const VRect cell = GetCellRect(column, 1);
    VRect(cell.GetX() + h, v, cell.GetWidth(), GetHeaderHeight()).ToQDRect(inWindow);
    return true;
  }
  int32_t number = 0;
  const char* end = row.data() + row.size();
  // A row is a number only if all of its text is read as one: "12" is row 12, "12a" is searched
  // for as text. A number too large for 32 bits is read to its end but leaves 0, which is refused
  // below.
  if (std::from_chars(row.data(), end, number).ptr != end) {
    const TypedValue* array = Rows().Column(column);
    const PStr<255> indented("  " + std::string(row));  // as lists with themes have it
    VText text;
    // Searches upwards, so of several equal texts the last row is found. Without an array or a
    // match, number ends at 0.
    for (number = array ? Rows().Count() : 0; number > 0; --number) {
      WriteCellText(*fGrid.Column(column), CellValue(*fGrid.Column(column), *array, number),
                    *fGrid.RetainTextConverter(), text);
      if (text.EqualsPString(row) || text.EqualsPString(indented)) break;
    }
  }
  if (number < 1 || number > GetRowCount()) return false;
  GetCellArea().GetOrigin(h, v);
  VRect cell = GetCellRect(column, number);
  // Still in coordinates of the cell area. A row that is scrolled partly out of it counts as not
  // found.
  if (cell.GetY() < 0 || cell.GetBottom() > GetCellArea().GetHeight()) return false;
  cell.SetPosition(cell.GetX() + h, cell.GetY() + v);
  cell.ToQDRect(inWindow);
  return true;
}

int32_t VFormGridView::GetScrollInfo(int32_t selector) const {
  // Selectors are the positions in this list, from 0 to 7, so its order must stay.
  enum {
    kHeadersShown,
    kHeightOfHeaders,
    kHorizontalBarShown,
    kHeightOfHorizontalBar,
    kVerticalBarShown,
    kWidthOfVerticalBar,
    kScrolledH,
    kScrolledV,
  };
  const ListBoxSettings& settings = fGrid.Settings();
  switch (selector) {
    case kHeadersShown: return AreHeadersVisible();
    case kHeightOfHeaders: return GetHeaderHeight();
    case kHorizontalBarShown: return settings.horizontalScrollBar;
    // What headers and cells leave of the height: 200 in all, less 20 and 165, gives 15.
    case kHeightOfHorizontalBar: return GetHeight() - GetHeaderHeight() - GetCellArea().GetHeight();
    case kVerticalBarShown: return settings.verticalScrollBar;
    case kWidthOfVerticalBar: return GetWidth() - GetCellArea().GetWidth();
    case kScrolledH: return static_cast<int32_t>(GetScrolledView()->GetScrollH());
    case kScrolledV: return static_cast<int32_t>(GetScrolledView()->GetScrollV());
    default: return 0;
  }
}

void VFormGridView::ShowHeaderTip(Point inWindow) {
  int32_t h, v;
  GetHeaderStrip().GetOrigin(h, v);
  const GridColumn* column = fGrid.Column(GetColumnAt(inWindow.h - h));
  // The column settles the horizontal place, so just the height of the headers remains to be
  // checked.
  if (!column || inWindow.v < v || inWindow.v >= v + GetHeaderHeight()) return;
  const HelpTipRef& tip = column->header.helpTip;
  const PStr<255> text = tip.stringList != 0 ? GetIndexedString(tip.stringList, tip.stringItem)
                                             : GetHelpTipText(tip.tip);
  if (text.IsEmpty()) return;
  Rect beside;
  const VRect cell = GetCellRect(GetColumnAt(inWindow.h - h), 1);
  VRect(cell.GetX() + h, v, cell.GetWidth(), GetHeaderHeight()).ToQDRect(beside);
  gDesignHost.ShowTipWindow(text, beside);
}

// --- Drawing ---

void VFormGridView::DrawCells(VPainter& painter, int32_t column, int32_t firstRow,
                              int32_t lastRow) {
  const GridColumn* settings = fGrid.Column(column);
  if (!settings) return;
  CellDrawing cells(fGrid, painter, column, column == LastVisibleColumn());
  const bool isOnPaper = IsDrawingOnPaper();
  for (int32_t row = firstRow; row <= lastRow; ++row) {
    const VRect cell = GetCellRect(column, row);
    // The first row is drawn even if it is too high for the paper. With rows of 30 in an area of
    // 100, the fourth would end at 120, so drawing stops after three.
    if (isOnPaper && row > 1 && cell.GetBottom() > GetCellArea().GetHeight()) return;  // cut off
    const bool isOpen = fEditCell.column == column && fEditCell.row == row;
    // While any cell is open, no row is shown as selected.
    cells.Draw(row, cell,
               {.isSelected = fEditCell.column == 0 && Rows().IsSelected(row), .isOpen = isOpen});
  }
}

void VFormGridView::DrawRow(VPainter& painter, int32_t row) {
  // Moves the row to the top: one that lies at 80 is drawn with the origin shifted by -80.
  painter.PushOrigin(0, -GetCellRect(1, row).GetY());
  for (int32_t column = 1; column <= GetColumnCount(); ++column) {
    const VRect cell = GetCellRect(column, row);
    if (cell.GetWidth() == 0) continue;
    // Saved for each column, as clipping to one cell would otherwise cut off the next.
    painter.SaveClip();
    painter.ClipToRect(cell, true);
    CellDrawing(fGrid, painter, column, column == LastVisibleColumn()).Draw(row, cell, {});
    painter.RestoreClip();
  }
  painter.PopOrigin();
}

void VFormGridView::DrawOnTop(VPainter& painter) {
  constexpr int32_t kDropLine = 2, kBlue = 0x800000;
  if (fDropRow == 0) return;
  const VRect row = GetCellRect(1, fDropRow);
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(kBlue);
  // The line straddles the row's upper edge: at 40 it covers 39 and 40. Above the first row it
  // starts at 0, to be seen in full.
  painter.PaintRectCoords(0, std::max(row.GetY() - 1, 0), GetCellArea().GetWidth(), kDropLine);
}

void VFormGridView::DrawColumnHeader(VPainter& painter, int32_t column, const VRect& header) {
  const VGridHeader* running = fGrid.Header(column);
  HeaderDrawing drawing{.header = running ? &fGrid.Column(column)->header : nullptr};
  if (running) {
    // Other headers may have a sort value too, but the arrow belongs to the sort column alone.
    const bool shows = running->isSortColumn;
    drawing.button = {.isPressed = running->isPressed,
                      .sortsUp = shows && running->GetSortValue() == kSortedUp,
                      .sortsDown = shows && running->GetSortValue() == kSortedDown};
  }
  DrawGridHeader(painter, header, drawing);
}

// The header on its way, and where it would go.
void VFormGridView::DrawOnHeaders(VPainter& painter) {
  constexpr int32_t kDropLine = 2, kBlue = 0x800000;
  // The column may have gone during the drag, so it is looked up before anything is drawn.
  if (!fDraggedHeader || !fGrid.Column(fDraggedHeader->column)) return;
  const VRect place = GetCellRect(fDraggedHeader->column, 1);
  DrawColumnHeader(painter, fDraggedHeader->column,
                   {place.GetX() + fDraggedHeader->offset, 0, place.GetWidth(), GetHeaderHeight()});
  if (fDraggedHeader->dropColumn == 0) return;
  const int32_t drop = GetCellRect(fDraggedHeader->dropColumn, 1).GetX();
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(kBlue);
  // Kept inside the strip: in one 300 wide, a drop place at 300 puts the line at 298, where both
  // of its pixels fit.
  painter.PaintRectCoords(std::clamp(drop - 1, 0, GetHeaderStrip().GetWidth() - kDropLine), 0,
                          kDropLine, GetHeaderHeight());
}

}  // namespace zv
