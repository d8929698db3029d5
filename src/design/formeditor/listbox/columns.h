// The columns of a designed list box: each is a part of it with a name, a variable and a method of
// its own. They count from 1.
#pragma once

#include "design/formeditor/layout_editor.h"
#include "forms/grid/list_box_object.h"

namespace zv {

constexpr int32_t kMostColumns = 1000;

// Null: something else is selected.
std::shared_ptr<const VLayoutGrid> SelectedListBox(const LayoutEditor& editor);
const GridColumn* FindColumn(const VLayoutGrid& box, int32_t column);  // null: there is none
// Those that are selected and still there; the first of them, or 0.
std::vector<int32_t> SelectedColumns(const LayoutEditor& editor);
int32_t SelectedColumn(const LayoutEditor& editor);

// Each is one step. The new column stands at the place, and is selected.
void InsertColumn(LayoutEditor& editor, int32_t column);
void RemoveColumns(LayoutEditor& editor, const std::vector<int32_t>& columns);
void MoveColumn(LayoutEditor& editor, int32_t from, int32_t to);
void SetColumnWidth(LayoutEditor& editor, int32_t column, int32_t width);
// At the end of the list.
void SetColumnCount(VLayoutGrid& box, int32_t count, const FormLayout& form);
// A list of one array and a list box become each other: the array fills the first column.
void KeepArray(const LayoutObject& before, LayoutObject& object, const FormLayout& form);

// --- Places, in the form ---

struct ColumnPlace {
  int32_t column = 0;
  int32_t left = 0, right = 0;
};
// Of those that show; `withHidden`: also of those that users don't see.
std::vector<ColumnPlace> PlacesOfColumns(const VLayoutGrid& box, bool withHidden);
// Under the mouse, and the one that is widened there. 0: there is none.
int32_t ColumnAt(const VLayoutGrid& box, bool withHidden, int32_t h);
int32_t ColumnEndingAt(const VLayoutGrid& box, bool withHidden, int32_t h);
bool IsInHeaders(const VLayoutGrid& box, Point point);

}  // namespace zv
