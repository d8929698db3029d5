// The Edit menu in the open cell of a list box.
#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"

namespace zv {

VFrameTextEdit* VFormGrid::GetEditFrame() { return GridView().GetEditor(); }

// Without one all rows can be selected.
EditStatus VFormGrid::GetEditStatus() {
  EditStatus status = GetStatusOfEditor();
  status.selectAll = true;
  return status;
}

void VFormGrid::TextWasEdited(VFrameTextEdit&) {
  Report(kEventTextChange, GridView().GetEditCell().column);
}

void VFormGrid::SelectAll() {
  if (GetEditFrame()) return VFormFrame::SelectAll();
  const ObjectGuard guard(this);
  GridView().SelectAllRows();
  if (guard) RefreshValue(false);
}

}  // namespace zv
