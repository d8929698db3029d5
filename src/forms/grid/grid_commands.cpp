// The commands that are for list boxes alone.
#include <algorithm>

#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"
#include "forms/grid/grid_measure.h"

namespace zv {

// Before its column or row changes. The user may have to read a message first. False: the list box
// is gone.
bool VFormGrid::CloseCell(bool commit) {
  const ObjectGuard guard(this);
  // Storing the typed text can run methods, so callers have to stop at once when this function
  // answers false.
  GridView().EndEdit(commit);
  return static_cast<bool>(guard);
}

// --- Columns ---

void VFormGrid::InsertColumn(int32_t position, const NewColumn& added, const VFormObjectRef& part) {
  constexpr int16_t kUsualWidth = 120, kLeastWidth = 10;
  if (!IsItself(part)) return;
  // A cell open at or behind the new column would get another column number, so it is closed
  // first. Cells in front of it stay open.
  if (GridView().GetEditCell().column >= position && !CloseCell(true)) return;
  // Positions count from 1, and one past the last appends: with 3 columns, 9 becomes 4 and 0
  // becomes 1.
  position = std::clamp(position, 1, CountColumns() + 1);
  GridColumn column;
  column.name = added.name;
  column.variable = added.variable;
  column.width = kUsualWidth;
  column.minimumWidth = kLeastWidth;
  column.maximumWidth = kWidestGridColumn;
  column.font = Settings().font;
  column.colours = Settings().colours;
  column.header.name = added.headerName;
  column.header.variable = added.headerVariable;
  column.header.font = Settings().font;

  // The view, fHeaders and the settings each keep a list by column number. All three must change
  // together, or a header would belong to the wrong column.
  GridView().InsertColumns(position, 1);
  fHeaders.insert(fHeaders.begin() + position - 1,
                  std::make_unique<VGridHeader>(GetContext(), column.header));
  // Comes after the header is made, because the column is moved from here.
  Settings().columns.insert(Settings().columns.begin() + position - 1, std::move(column));
  BindColumns();
  GridView().LoadSettings();
}

// What was typed into a cell of them, or behind them, is kept.
void VFormGrid::DeleteColumns(int32_t position, int32_t count, const VFormObjectRef& part) {
  if (!IsItself(part) || count < 1) return;
  if (GridView().GetEditCell().column >= position && !CloseCell(true)) return;
  if (!Column(position)) return;
  // Cut to the columns that exist: of 5 columns, position 4 with a count of 9 deletes 2.
  count = std::min(count, CountColumns() - position + 1);
  // The scripts are matched through the method numbers of the columns, so this has to happen while
  // the columns are still there.
  for (int32_t column = position; column < position + count; ++column) {
    for (const auto& script : fScripts)
      if (script->GetId() == Column(column)->objectMethod) RemoveSubObjectRef(*script);
  }
  GridView().DeleteColumns(position, count);
  // Takes the same range out of both vectors, whose indexes start at 0: position 4 with a count of
  // 2 erases the elements 3 and 4.
  const auto erase = [&](auto& all) {
    all.erase(all.begin() + position - 1, all.begin() + position - 1 + count);
  };
  erase(Settings().columns);
  erase(fHeaders);
  fRows.Bind();
  GridView().LoadSettings();
}

int32_t VFormGrid::CountColumns(const VFormObjectRef& part) {
  return IsItself(part) ? CountColumns() : 0;
}

VFormGrid::Arrays VFormGrid::GetArrays(const VFormObjectRef& part) {
  Arrays arrays;
  if (!IsItself(part)) return arrays;
  // The lists run side by side: the same index in each belongs to the same column, hidden ones
  // included.
  for (const GridColumn& column : Settings().columns) {
    arrays.names.emplace_back(column.name.View());
    arrays.headerNames.emplace_back(column.header.name.View());
    arrays.variables.push_back(column.variable);
    arrays.headerVariables.push_back(column.header.variable);
    arrays.areVisible.push_back(column.isVisible);
  }
  arrays.rowArrays.assign(Settings().rowArrays.begin(), Settings().rowArrays.end());
  return arrays;
}

void VFormGrid::SetColumnWidth(int32_t width, const VFormObjectRef& part) {
  constexpr int32_t kAll = GridItem::kGrid | GridItem::kColumn | GridItem::kHeader;
  // Limited before it is narrowed, as a large number would otherwise wrap around in 16 bits.
  const auto fitting = static_cast<int16_t>(std::clamp<int32_t>(width, 0, kWidestGridColumn));
  for (const GridItem& item : FindGridItems(*this, &part, kAll)) {
    // An item with column 0 stands for the whole list box and sets the width of all columns.
    for (int32_t column = 1; column <= CountColumns(); ++column)
      if (item.column == 0 || item.column == column) Column(column)->width = fitting;
  }
  GridView().LoadSettings();
}

int32_t VFormGrid::GetColumnWidth(const VFormObjectRef& part) {
  // If the name fits several columns, the first one found answers; without a match the width is 0.
  const auto items = FindGridItems(*this, &part, GridItem::kColumn | GridItem::kHeader);
  return items.empty() ? 0 : GridView().GetColumnWidth(items.front().column);
}

// --- Rows ---

void VFormGrid::SetRowHeight(int32_t height, const VFormObjectRef& part) {
  if (!IsItself(part)) return;
  // Goes through the same GridRowHeight as a height read from a document, so both obey one rule.
  Settings().rowHeight = GridRowHeight(height);
  GridView().LoadSettings();
}

int32_t VFormGrid::GetRowHeight(const VFormObjectRef& part) {
  return IsItself(part) ? Settings().rowHeight : 0;
}

void VFormGrid::SelectRow(int32_t row, int32_t action, const VFormObjectRef& part) {
  constexpr int32_t kFurthest = 1000000;  // of rows that may still come
  // Rows that do not exist yet may be selected, up to a million or the present count if that is
  // larger. Negative rows and higher ones change nothing.
  if (row < 0 || row > std::max(fRows.Count(), kFurthest) || !IsItself(part)) return;
  if (row > 0) fRows.GrowSelection(row);
  // An action outside the range of SelectMode selects nothing, but the row still becomes the
  // current one. The check also keeps the cast within the enum.
  if (action >= 0 && action <= static_cast<int32_t>(SelectMode::kRemove))
    fRows.Select(row, 1, static_cast<SelectMode>(action));
  fRows.SetCurrentRow(row);
  currentCell = {0, row};
  const bool selects = action == 0 || action == 1;
  // After an action that selects, a press with the shift key extends the selection from this row,
  // provided that it lies within the rows.
  if (selects && row >= 1 && row <= fRows.GetSelectionSize()) GridView().SetCursorRow(row);
}

// What was typed into a cell is stored before its row gets another number.
void VFormGrid::InsertRow(int32_t position, const VFormObjectRef& part) {
  if (!IsItself(part) || !CloseCell(true)) return;
  // Taken before the rows change, so that FollowCurrentRow has the old number to compare with.
  const int32_t before = fRows.GetCurrentRow();
  fRows.Insert(position);
  FollowCurrentRow(before);
}

void VFormGrid::DeleteRow(int32_t position, const VFormObjectRef& part) {
  // What was typed is thrown away only if its own row is deleted: with row 4 open, deleting row 4
  // drops the text, while deleting row 2 stores it first.
  if (!IsItself(part) || !CloseCell(GridView().GetEditCell().row != position)) return;
  const int32_t before = fRows.GetCurrentRow();
  fRows.Delete(position);
  FollowCurrentRow(before);
}

int32_t VFormGrid::CountRows(const VFormObjectRef& part) {
  return IsItself(part) ? fRows.GetSelectionSize() : 0;
}

void VFormGrid::SortRows(const std::vector<GridSortKey>& keys, const VFormObjectRef& part) {
  if (!IsItself(part)) return;
  std::vector<GridSortKey> existing = keys;
  // Keys for columns that do not exist are dropped and the rest keep their order. If none remain,
  // nothing is sorted and an open cell stays open.
  std::erase_if(existing, [&](const GridSortKey& key) { return !Column(key.column); });
  if (!existing.empty() && CloseCell(true)) Sort(existing);
}

// --- Looks ---

int32_t VFormGrid::GetScrollInfo(int32_t selector, const VFormObjectRef& part) {
  return IsItself(part) ? GridView().GetScrollInfo(selector) : 0;
}

void VFormGrid::SetGridLines(bool horizontal, bool vertical, const VFormObjectRef& part) {
  if (!IsItself(part)) return;
  Settings().horizontalLines = horizontal;
  Settings().verticalLines = vertical;
}

void VFormGrid::SetGridLineColour(int32_t colour, bool horizontal, bool vertical,
                                  const VFormObjectRef& part) {
  if (!IsItself(part)) return;
  if (horizontal) Settings().horizontalLineColour = PackedColour(colour);
  if (vertical) Settings().verticalLineColour = PackedColour(colour);
}

// --- What the user did ---

VFormGrid::Move VFormGrid::GetMovedItems(bool rows, const VFormObjectRef& part) {
  // Holds the last move that the view stored before its report, and keeps it until the next one.
  if (!IsItself(part)) return {};
  return rows ? movedRow : movedColumn;
}

VFormGrid::Cell VFormGrid::GetCellPosition(const VFormObjectRef& part) {
  return IsItself(part) ? currentCell : Cell();
}

void VFormGrid::GetBestSize(int32_t& width, int32_t& height, const VFormObjectRef& part) {
  constexpr int32_t kAll = GridItem::kGrid | GridItem::kColumn | GridItem::kHeader;
  // Both stay 0 if nothing matches. With several matches each overwrites the one before, so the
  // last one counts.
  width = height = 0;
  for (const GridItem& item : FindGridItems(*this, &part, kAll)) {
    const GridSize size = item.kind == GridItem::kColumn   ? MeasureColumn(*this, item.column)
                          : item.kind == GridItem::kHeader ? MeasureHeader(*this, item.column)
                                                           : MeasureGrid(*this);
    width = size.width;
    height = size.height;
  }
}

}  // namespace zv
