// The Edit menu in the open cell of a list box.
#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"

namespace zv {

VFrameTextEdit* VFormGrid::GetEditFrame() { return GridView().GetEditor(); }

void VFormGrid::TextWasEdited(VFrameTextEdit&) {
  Report(kEventTextChange, GridView().GetEditCell().column);
}

void VFormGrid::SelectAll() {
  GetEditFrame() ? VFormFrame::SelectAll() : GridView().SelectAllRows();
}

}  // namespace zv
