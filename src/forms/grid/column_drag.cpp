/*
 * Follows the mouse while a column is resized, a column is carried by its header, or a row is
 * dragged. The sizer changes the column's width at each move and puts it back if the drag is given
 * up. The other two move nothing themselves: they leave a mark in the view for drawing and keep
 * the destination in their own fields. EndTracking wipes the mark but not those fields, so that
 * they can be read after the drag.
 */
#include "forms/grid/column_drag.h"

#include <algorithm>
#include <cstdlib>

namespace zv {
namespace {

constexpr int32_t kHandTremor = 4;  // pixels that are no drag yet

}  // namespace

// --- Width ---

VGridColumnSizer::VGridColumnSizer(VFormGridView& view, int32_t column, const VClic& click)
    : VDragger(view.GetHeaderStrip(), click),
      fView(view),
      fColumn(column),
      fWidth(view.GetColumnWidth(column)),
      fOwnWidth(view.fGrid.Column(column)->width) {}

void VGridColumnSizer::SetWidth(int32_t width) {
  fView.fGrid.Column(fColumn)->width = static_cast<int16_t>(width);
  // The view has to read the settings again before it redraws, or it would go on with the old
  // width.
  fView.LoadSettings();
  fView.Refresh(Redraw::kNow);
}

void VGridColumnSizer::TrackMove(int32_t, int32_t) {
  const GridColumn* column = fView.fGrid.Column(fColumn);
  if (!column) return;
  const int32_t least = std::max<int32_t>(column->minimumWidth, 0);
  const int32_t greatest =
      column->maximumWidth < 0 ? int32_t{kWidestGridColumn} : column->maximumWidth;
  // The way is measured from the start of the drag, so limits passed in between leave no error
  // behind. With a width of 80, a maximum of 100 and the mouse 50 to the right, 130 becomes 100.
  const int32_t width = fWidth + CurrentPoint().GetX() - StartPoint().GetX();
  // std::clamp requires that the upper limit is not below the lower one; where the settings
  // contradict each other, the minimum wins.
  SetWidth(std::clamp(width, least, std::max(least, greatest)));
}

void VGridColumnSizer::EndTracking() {
  // Restores the stored width, not the one seen at the start: for the last column that could be
  // larger and would stay in the settings.
  if (IsGivenUp() && fView.fGrid.Column(fColumn)) SetWidth(fOwnWidth);
}

// --- Place ---

VGridColumnDragger::VGridColumnDragger(VFormGridView& view, int32_t column, const VClic& click)
    : VDragger(view.GetHeaderStrip(), click), fView(view), fColumn(column) {
  SetListener(view.GetActivePane(), true, false);
}

void VGridColumnDragger::BeginTracking() {
  fView.fGrid.Header(fColumn)->isPressed = true;
  fView.GetHeaderStrip().Refresh(Redraw::kNow);
}

int32_t VGridColumnDragger::FindDropColumn() const {
  const int32_t h = CurrentPoint().GetX();
  if (h <= 0 || h >= fView.GetHeaderStrip().GetWidth()) return 0;
  const int32_t under = fView.GetColumnAt(h);
  // Right of the last column the place is the one after it, so the result can be one more than
  // there are columns.
  if (under == 0) return fView.GetColumnCount() + 1;
  const VRect cell = fView.GetCellRect(under, 1);
  // The halves of a column decide. In one that starts at 100 and is 60 wide, 130 still means
  // before it, and 131 before the next.
  return h > cell.GetX() + cell.GetWidth() / 2 ? under + 1 : under;
}

void VGridColumnDragger::TrackMove(int32_t, int32_t) {
  const int32_t way = CurrentPoint().GetX() - StartPoint().GetX();
  // Once set it stays set, so coming back to the start doesn't turn the drag into a click again.
  fHasMoved |= std::abs(way) > kHandTremor;
  const int32_t locked = fView.fGrid.Settings().lockedColumns;
  if (fHasMoved && fColumn > locked) {
    const int32_t drop = FindDropColumn();
    // Before itself and before its right neighbour are both where the column already is. Locked
    // columns neither move nor let others in among them.
    const bool isPlace = drop > locked && drop != fColumn && drop != fColumn + 1;
    // The destination is counted with the column already taken out: column 2 dropped before 5
    // becomes number 4, but column 5 dropped before 2 becomes number 2.
    fDestination = !isPlace ? 0 : fColumn < drop ? drop - 1 : drop;
    fView.fDraggedHeader = {fColumn, way, isPlace ? drop : 0};
  }
  if (VGridHeader* header = fView.fGrid.Header(fColumn))
    header->isPressed = fHasMoved || IsInsideHeader();
  fView.GetHeaderStrip().Refresh(Redraw::kNow);
}

void VGridColumnDragger::EndTracking() {
  fView.fDraggedHeader.reset();
  if (VGridHeader* header = fView.fGrid.Header(fColumn)) header->isPressed = false;
  fView.GetHeaderStrip().Refresh(Redraw::kLater);
}

bool VGridColumnDragger::IsInsideHeader() const {
  // Only the horizontal extent of row 1 is used; the height comes from the header strip.
  const VRect cell = fView.GetCellRect(fColumn, 1);
  const VPoint& mouse = CurrentPoint();
  return mouse.GetX() >= cell.GetX() && mouse.GetX() < cell.GetRight() && mouse.GetY() >= 0 &&
         mouse.GetY() < fView.GetHeaderHeight();
}

// --- Rows ---

GridRowDragger::GridRowDragger(VFormGridView& view, const VClic& click, bool mayLeave)
    : VDragger(view.GetCellArea(), click), fView(view), fMayLeave(mayLeave) {
  if (!mayLeave) SetListener(view.GetActivePane(), false, true);
}

bool GridRowDragger::IsHandedOver() const {
  const VFrame& cells = fView.GetCellArea();
  const VPoint& mouse = CurrentPoint();
  return fMayLeave && (mouse.GetX() < 0 || mouse.GetY() < 0 || mouse.GetX() >= cells.GetWidth() ||
                       mouse.GetY() >= cells.GetHeight());
}

void GridRowDragger::TrackMove(int32_t, int32_t) {
  fHasMoved |= std::abs(CurrentPoint().GetY() - StartPoint().GetY()) > kHandTremor;
  if (!fHasMoved) return;
  if (fMayLeave) fView.ScrollForDrag(CurrentPoint());  // else the dragger does, beyond the edges
  const int32_t half = fView.GetRowHeight() / 2, v = CurrentPoint().GetY();
  // Half a row is added so that the nearest boundary wins. With rows of 20 and the first at the
  // top, 25 means before row 2, and 35 before row 3.
  const int32_t under = fView.GetRowAt(v + half);
  const bool isInside = v >= 0 && v < fView.GetCellArea().GetHeight();
  fDropRow = !isInside ? 0 : under > 0 ? under : fView.GetRowCount() + 1;
  fView.fDropRow = fDropRow;
  fView.GetCellArea().Refresh(Redraw::kNow);
}

void GridRowDragger::EndTracking() {
  fView.fDropRow = 0;
  fView.GetCellArea().Refresh(Redraw::kNow);
}

}  // namespace zv
