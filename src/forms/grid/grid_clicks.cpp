// Presses of the mouse: on cells, and on the headers above them.
#include <algorithm>

#include "forms/grid/column_drag.h"
#include "forms/grid/form_grid_view.h"
#include "forms/model/runtime/form_window.h"
#include "toolbox/system/host/input_state.h"
#include "toolbox/system/host/system_services.h"

namespace zv {

// --- Cells ---

void VFormGridView::CellsClicked(int32_t column, int32_t row, VClic& click) {
  // Reports run methods that may do away with the list box. The guard then turns false, and no
  // member may be touched any more.
  const ObjectGuard guard(&fGrid);
  // Taken before LeaveCell, which may close the edited cell. Row 0 means that none was open.
  const int32_t editedRow = fEditCell.row;
  // A new press calls off the opening that Wait had pending, so the second press of a double click
  // leaves nothing to open.
  fSlowClick.reset();
  const bool staysInRow = editedRow == 0 || editedRow == row;
  VFormGrid::Cell pressed{column, row};
  if (!LeaveCell(ClosedRow::kAsItIs, &pressed)) return;
  // Read back because leaving the edited cell may change the number of the pressed row.
  row = pressed.row;
  const bool isRow = row >= 1 && row <= Rows().Count();
  if (!isRow) row = 0;
  // Set before anything is reported, so that a method asking GetCellPosition gets the pressed
  // cell. Places outside the columns or rows become 0.
  fGrid.currentCell = {fGrid.Column(column) ? column : 0, row};
  if (!fGrid.Column(column)) return;
  Rows().SetCurrentRow(row);
  if (isRow && ClickControl(column, row, click)) return;

  // Has to be asked before SelectByClick: only a press on a row that was selected already may open
  // a cell.
  const bool wasSelected = Rows().IsSelected(row);
  const bool isSingle = isRow && !click.IsSecondary() && !click.IsDoubleClick();
  const bool hasKey = click.HasCommandKey() || click.HasShiftKey() || click.HasOptionKey();
  const bool isPlain = isSingle && !hasKey;
  RowDrag drag = RowDrag::kNone;
  if (isSingle && hasKey) {  // the method still sees what was selected
    fGrid.Report(kEventClick, column);
    if (!guard) return;
  }
  const bool hasChanged = SelectByClick(row, click);
  if (isPlain) {
    if (hasChanged) fGrid.RefreshValue(true);
    drag = DragRow(row, click);
    if (!guard) return;
    const bool opensCell =
        wasSelected && staysInRow && HasEditor(KindOf(column)) && IsEditable(column);
    // The cell is not opened at once, since a second press may still make this a double click.
    // Wait opens it later. The row is kept as a mark, not a number, so it can be found again if
    // rows move meanwhile.
    if (opensCell && drag == RowDrag::kNone)
      fSlowClick = {column, MarkCell({column, row}), VSystem::GetTicks()};
  }
  // A press with a key was reported above, and a moved row has had its own event from MoveRow.
  if (drag != RowDrag::kMoved && !(isSingle && hasKey))
    fGrid.Report(click.IsDoubleClick() ? kEventDoubleClick : kEventClick, column);
  if (guard && hasChanged) fGrid.Report(kEventSelectionChange);
}

// Boxes and arrows do what they show.
bool VFormGridView::ClickControl(int32_t column, int32_t row, const VClic& click) {
  constexpr int32_t kBoxWidth = 18;
  if (click.IsSecondary() || !fGrid.Column(column)->isEnterable) return false;
  const VRect cell = GetCellRect(column, row);
  const CellKind kind = KindOf(column);
  // Only the left 18 units belong to the box: in a cell that starts at 100, a press at 117 toggles
  // it and one at 118 is handled as a press on the row.
  if (kind == CellKind::kCheckBox && click.GetX() < cell.GetX() + kBoxWidth) {
    ToggleBox(column, row);
    return true;
  }
  if (!HasList(kind) || !HitsCellArrow(cell, click)) return false;
  OpenList(column, row);
  return true;
}

// Row 0: below the last one. True: the selection has changed.
bool VFormGridView::SelectByClick(int32_t row, const VClic& click) {
  const bool isSelected = Rows().IsSelected(row);
  // On a selected row this keeps the whole selection, so a menu can act on all of it; another row
  // becomes the only one selected.
  if (click.IsSecondary())
    return row > 0 && !isSelected && Rows().Select(row, 1, SelectMode::kOnly);
  if (row == 0) {
    // Without a cursor row the next press with the shift key has no start for a range and selects
    // like a plain one.
    fCursorRow = 0;
    return Rows().Select(0, 0, SelectMode::kRemove);
  }
  if (click.IsDoubleClick()) {
    Rows().Select(row, 1, SelectMode::kAdd);
    return false;  // the first click has told of it
  }
  const bool takesOneAway = click.HasCommandKey() && isSelected;
  if (takesOneAway) return Rows().Select(row, 1, SelectMode::kRemove);
  if (fGrid.Settings().selectsSeveralRows && click.HasShiftKey() && fCursorRow > 0) {
    // Works in both directions: from cursor row 7 to row 4, four rows are selected starting at 4.
    // The cursor row stays, so a further shift press starts from 7 again.
    const int32_t first = std::min(fCursorRow, row);
    return Rows().Select(first, std::max(fCursorRow, row) - first + 1, SelectMode::kOnly);
  }
  fCursorRow = row;
  // Where only one row may be selected, the command key does not add; the row replaces the old
  // one.
  const bool adds = fGrid.Settings().selectsSeveralRows && click.HasCommandKey();
  return Rows().Select(row, 1, adds ? SelectMode::kAdd : SelectMode::kOnly);
}

// To another place in the list box, or out of it.
VFormGridView::RowDrag VFormGridView::DragRow(int32_t row, const VClic& click) {
  const ObjectGuard guard(&fGrid);
  if (fGrid.Settings().hasMovableRows) {
    const int64_t h = GetScrolledView()->GetScrollH(), v = GetScrolledView()->GetScrollV();
    // A mark follows the row, whose number may no longer hold when the drag ends.
    const RowMark dragged = MarkCell({0, row});
    GridRowDragger dragger(*this, click, fGrid.IsDraggable());
    if (!dragger.Run() || !guard) return dragger.IsGivenUp() ? RowDrag::kDragged : RowDrag::kNone;
    if (!dragger.IsHandedOver()) {
      Rows().Update();
      if (MoveRow(dragged.Find(), dragger.GetDropRow())) return RowDrag::kMoved;
      // The difference counts in CellsClicked: after kNone a press may still open the cell, after
      // kDragged it may not.
      return dragger.HasMoved() ? RowDrag::kDragged : RowDrag::kNone;
    }
    // On its way out the mouse may have scrolled, but the row is the one that was pressed.
    ScrollPanes(h - GetScrolledView()->GetScrollH(), v - GetScrolledView()->GetScrollV());
  }
  return fGrid.DragOut(click) ? RowDrag::kDragged : RowDrag::kNone;
}

// False: it is there already, or it has gone.
bool VFormGridView::MoveRow(int32_t row, int32_t before) {
  int32_t to = before;
  // Dropping a row before itself or before the next one changes nothing. A 0 stands for a row that
  // has gone or for no place to drop.
  if (row == 0 || to == 0 || to == row || to == row + 1) return false;
  // Taking the row out moves those behind it up by one: row 2 dropped before row 5 becomes row 4,
  // but row 5 dropped before row 2 becomes row 2.
  if (row < to) --to;
  Rows().Move(row, to);
  Rows().Select(to, 1, SelectMode::kOnly);
  Rows().SetCurrentRow(to);
  fCursorRow = to;
  fGrid.currentCell = {0, to};
  // Stored before the report, as the method learns through GetMovedItems what went where.
  fGrid.movedRow = {row, to};
  // The rows are now in the user's order, so no header may go on showing a sort.
  fGrid.SetSortColumn(0);
  fGrid.Report(kEventRowMoved);
  return true;
}

// --- Headers ---

void VFormGridView::ColumnHeaderClicked(int32_t column, VClic& click) {
  const ObjectGuard guard(&fGrid);
  fSlowClick.reset();
  if (!LeaveCell(ClosedRow::kSelected)) return;
  if (click.IsSecondary()) {
    if (fGrid.Column(column)) fGrid.Report(kEventHeaderClick, column);
    return;
  }
  // The edge of a column goes first. ResizeColumn answers true even if the width stayed the same,
  // so such a press never sorts or moves a column.
  if (ResizeColumn(click) || !guard) return;
  const bool isPlain = !click.HasCommandKey() && !click.HasShiftKey() && !click.HasOptionKey();
  if (!fGrid.Column(column) || !isPlain) return;

  VGridColumnDragger dragger(*this, column, click);
  if (!dragger.Run() || !guard) return;
  // A destination of 0 means that the column stays. It then counts as a click only if the mouse
  // neither dragged nor left the header.
  if (const int32_t to = dragger.GetDestination()) {
    fGrid.MoveColumn(column, to);
    fGrid.movedColumn = {column, to};
    fGrid.Report(kEventColumnMoved, to);
  } else if (!dragger.HasMoved() && dragger.IsInsideHeader()) {
    ClickHeader(column);
  }
}

// Near the right edge of a column, or of the one before hidden ones.
bool VFormGridView::ResizeColumn(const VClic& click) {
  const int32_t column = GetColumnEdgeAt(click.GetX());
  if (column == 0 || !fGrid.Column(column)->isResizable) return false;
  const ObjectGuard guard(&fGrid);
  VGridColumnSizer sizer(*this, column, click);
  if (sizer.Run() && guard) fGrid.Report(kEventColumnResized, column);
  return true;
}

int32_t VFormGridView::GetColumnHeaderCursor(const VPoint& point) const {
  // The same test as in ResizeColumn, so the cursor promises a change of width only where a press
  // would start one.
  const GridColumn* column = fGrid.Column(GetColumnEdgeAt(point.GetX()));
  return column && column->isResizable ? kColumnWidthCursor : 0;
}

// A method that answers anything else than 0 keeps the rows as they are.
void VFormGridView::ClickHeader(int32_t column) {
  const ObjectGuard guard(&fGrid);
  // Read before the report, since the method may delete the column.
  const int16_t method = fGrid.Column(column)->objectMethod;
  const int32_t answer = fGrid.Report(kEventHeaderClick, column);
  // The answer can come from the report itself or from a result left under the method's number;
  // either one stops the sort.
  if (!guard || answer != 0 || fGrid.FindSubObjectResult(method).value_or(0) != 0) return;
  const VGridHeader* header = fGrid.Header(column);
  if (!header || !fGrid.Settings().isSortable) return;
  // The second value is false only if the header already shows an upward sort, so another press on
  // it turns the order round.
  const GridSortKey key{column, header->GetSortValue() != kSortedUp};
  fGrid.Sort({&key, 1});
  if (guard) fGrid.Report(kEventSorted, column);
}

// --- Idle time ---

void VFormGridView::Wait() {
  if (fTextDrop) return TakeDroppedText();
  if (VFilteredTextEdit* editor = GetEditor()) {
    const ObjectClip clip(fGrid);
    editor->FocusIdle();
  }
  if (!fSlowClick) return;
  if (VSystem::IsMouseStillDown(false)) {
    // Time counts from the release of the button: each call while it is down starts the wait
    // again.
    fSlowClick->ticks = VSystem::GetTicks();
    return;
  }
  if (VSystem::GetTicks() - fSlowClick->ticks > VSystem::GetDoubleClickTime()) OpenClickedCell();
}

void VFormGridView::OpenClickedCell() {
  fGrid.RefreshValue(false);
  // The row is looked up after the refresh, which may have changed the rows, and the cell is
  // copied before fSlowClick is cleared. A row of 0 has gone.
  const VFormGrid::Cell cell{fSlowClick->column, fSlowClick->row.Find()};
  fSlowClick.reset();
  if (!HasEditor(KindOf(cell.column)) || cell.row == 0) return;
  const ObjectGuard guard(&fGrid);
  fGrid.Report(kEventCellOpens, cell.column);
  if (!guard) return;
  ScrollCellIntoView(cell.column, cell.row);
  BeginEditWithEvent(cell.column, cell.row);
}

// What scrolls away is closed.
intptr_t VFormGridView::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  if (fEditCell.column > 0 && (message == kScrollH || message == kScrollV)) {
    const ObjectGuard guard(&fGrid);
    EndEditWithEvent(true, ClosedRow::kSelected);
    // The base class must not go on with a view whose list box went away while the cell was
    // closed.
    if (!guard) return 1;
  }
  return VCellView::HandleMessage(sender, message, parameter);
}

}  // namespace zv
