/*
 * Edits the columns of the one list box selected in the form editor and works out where they lie.
 * The editing functions share ChangeBox, which opens one step and hands the next version of the
 * box to a lambda; InsertColumn, RemoveColumns and MoveColumn then set the column selection.
 * SetColumnCount and KeepArray write straight into the object they are given, so the step is up to
 * their callers. The two searches by position build on PlacesOfColumns, which turns widths into
 * places in the form.
 */
#include "design/formeditor/listbox/columns.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

#include "data/assets/default_events.h"
#include "design/formeditor/edit/new_objects.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/layout/object_places.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

GridColumn NewColumn(const VLayoutGrid& box, ObjectNames& names) {
  constexpr int16_t kWidth = 90;
  const auto name = [&](TextId text) { return names.MakeUniqueObjectName(TextOf(text) + "1"); };
  GridColumn column;
  column.name = name(kColumnNameText).View();
  column.variable = {.name = column.name.View(), .scope = kProcessScope};
  column.width = kWidth;
  column.font = box.settings.font;
  column.colours = box.settings.colours;
  column.eventMask = GetDefaultObjectOptionBits(true);
  column.header.name = name(kHeaderNameText).View();
  column.header.variable = {.name = column.header.name.View(), .scope = kProcessScope};
  column.header.title = column.name.View();
  // A new header looks like that of the last column; the box's own font counts only while there
  // are no columns.
  column.header.font =
      box.settings.columns.empty() ? box.settings.font : box.settings.columns.back().header.font;
  return column;
}

// `change` gets the next version of the selected list box.
template <class Change>
void ChangeBox(LayoutEditor& editor, UndoKind kind, const Change& change) {
  const auto box = SelectedListBox(editor);
  // Leaves before FormEdit is made, so that no step is opened when there is nothing to change.
  if (!box || !editor.IsEditable()) return;
  FormEdit edit(editor, kind);
  edit.Change(box->key, [&](LayoutObject& object) { change(static_cast<VLayoutGrid&>(object)); });
}

}  // namespace

std::shared_ptr<const VLayoutGrid> SelectedListBox(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  return selected.size() == 1 ? std::dynamic_pointer_cast<const VLayoutGrid>(selected[0]) : nullptr;
}

// The pointer leads into the box's vector, so it holds only until columns are added or removed.
const GridColumn* FindColumn(const VLayoutGrid& box, int32_t column) {
  const bool isThere = column >= 1 && column <= std::ssize(box.settings.columns);
  return isThere ? &box.settings.columns[static_cast<size_t>(column - 1)] : nullptr;
}

std::vector<int32_t> SelectedColumns(const LayoutEditor& editor) {
  std::vector<int32_t> columns = editor.GetColumns();
  const auto box = columns.empty() ? nullptr : SelectedListBox(editor);
  // The editor's numbers can outlast their columns, so those without one are dropped here.
  std::erase_if(columns, [&](int32_t column) { return !box || !FindColumn(*box, column); });
  return columns;
}

int32_t SelectedColumn(const LayoutEditor& editor) {
  const std::vector<int32_t> columns = SelectedColumns(editor);
  return columns.empty() ? 0 : columns.front();
}

void InsertColumn(LayoutEditor& editor, int32_t column) {
  ObjectNames names(editor.GetForm());
  ChangeBox(editor, UndoKind::kNewColumn, [&](VLayoutGrid& box) {
    auto& columns = box.settings.columns;
    // Captured by reference, so the corrected number is also the one selected below: with 3
    // columns, 9 becomes 4 and 0 becomes 1.
    column = std::clamp<int32_t>(column, 1, static_cast<int32_t>(columns.size()) + 1);
    columns.insert(columns.begin() + column - 1, NewColumn(box, names));
  });
  editor.SelectColumn(column);
}

// The neighbour is selected then, since the next Delete would take the whole list box.
void RemoveColumns(LayoutEditor& editor, const std::vector<int32_t>& columns) {
  // Once column 2 is gone, number 2 is the column that followed it, so the first removed number is
  // where the search for a neighbour starts.
  const int32_t next = columns.empty() ? 0 : columns.front();
  ChangeBox(editor, UndoKind::kDeleteColumn, [&](VLayoutGrid& box) {
    int32_t number = 0;
    // The numbers are those before the removal: {2, 3} of four columns leaves the first and the
    // fourth. The count is captured by reference, so copies of the predicate share it.
    std::erase_if(box.settings.columns, [&](const GridColumn&) {
      return std::ranges::find(columns, ++number) != columns.end();
    });
  });
  const auto box = SelectedListBox(editor);
  // Hidden columns are left out, so the selection lands on one that shows, or on the last of them
  // if none follows.
  const std::vector<ColumnPlace> seen =
      box ? PlacesOfColumns(*box, false) : std::vector<ColumnPlace>();
  const auto place =
      std::ranges::find_if(seen, [=](const ColumnPlace& each) { return each.column >= next; });
  editor.SelectColumn(seen.empty() ? 0 : place == seen.end() ? seen.back().column : place->column);
}

void MoveColumn(LayoutEditor& editor, int32_t from, int32_t to) {
  ChangeBox(editor, UndoKind::kMoveColumn, [&](VLayoutGrid& box) {
    auto& columns = box.settings.columns;
    to = std::clamp<int32_t>(to, 1, static_cast<int32_t>(columns.size()));
    if (!FindColumn(box, from)) return;
    const auto first = columns.begin();
    // Of A B C D, moving 1 to 3 gives B C A D, and moving 3 to 1 gives C A B D. The columns
    // between shift by one place and the others stay.
    if (from < to)
      std::rotate(first + from - 1, first + from, first + to);
    else
      std::rotate(first + to - 1, first + from - 1, first + from);
  });
  editor.SelectColumn(to);
}

void SetColumnWidth(LayoutEditor& editor, int32_t column, int32_t width) {
  ChangeBox(editor, UndoKind::kColumnWidth, [=](VLayoutGrid& box) {
    // Clamped before the cast, since 70000 cut down to int16_t would be 4464.
    if (FindColumn(box, column))
      box.settings.columns[static_cast<size_t>(column - 1)].width =
          static_cast<int16_t>(std::clamp<int32_t>(width, 1, kWidestGridColumn));
  });
}

void SetColumnCount(VLayoutGrid& box, int32_t count, const FormLayout& form) {
  auto& columns = box.settings.columns;
  const auto wanted = static_cast<size_t>(std::clamp<int32_t>(count, 0, kMostColumns));
  // Only shrinks, from the end. Growing goes through NewColumn, as resize would add columns
  // without names, variables or fonts.
  if (wanted < columns.size()) columns.resize(wanted);
  ObjectNames names(form);
  while (columns.size() < wanted) columns.push_back(NewColumn(box, names));
}

// `before` is the old object and `object` the one that replaces it. Other pairs of types are left
// as they are.
void KeepArray(const LayoutObject& before, LayoutObject& object, const FormLayout& form) {
  const auto* list = dynamic_cast<const VarObject*>(&before);
  if (auto* box = dynamic_cast<VLayoutGrid*>(&object); box && list) {
    constexpr int kAroundRows = 16;  // the scroll bar
    // The old variable goes to the first column, so the box needs one of its own, named after the
    // old object.
    box->variable = {.name = ObjectNames(form).MakeUniqueObjectName(before.name).View(),
                     .scope = kProcessScope};
    box->eventMask = list->eventMask;
    SetColumnCount(*box, 1, form);
    GridColumn& column = box->settings.columns.front();
    column.variable = {.name = list->variable.View(),
                       .scope = list->isInterprocess ? kInterprocessScope : kProcessScope};
    const Rect bounds = NormalisedBounds(before);
    // An area 200 wide gives 184; one 80 wide would give 64, so a new column keeps its 90.
    column.width = std::max<int16_t>(
        column.width, static_cast<int16_t>(bounds.right - bounds.left - kAroundRows));
  } else if (const auto* columns = dynamic_cast<const VLayoutGrid*>(&before)) {
    auto* area = dynamic_cast<VarObject*>(&object);
    if (!area) return;
    area->text = UsualText();  // a list box has other settings for its texts
    area->eventMask = columns->eventMask;
    area->objectMethod = columns->objectMethod;
    if (const GridColumn* first = FindColumn(*columns, 1)) {
      area->variable = first->variable.name.View();
      area->isInterprocess = first->variable.scope == kInterprocessScope;
    }
  }
}

// --- Places ---

std::vector<ColumnPlace> PlacesOfColumns(const VLayoutGrid& box, bool withHidden) {
  std::vector<ColumnPlace> places;
  const Rect bounds = NormalisedBounds(box);
  int32_t left = bounds.left, column = 0;
  for (const GridColumn& settings : box.settings.columns) {
    // Counted before hidden columns are skipped, so that a place carries the column's number in
    // the box, not its position among those that show.
    ++column;
    if (!settings.isVisible && !withHidden) continue;
    const int32_t right = left + settings.width;
    // With 200 of room and three columns of 90, the last is cut to 180–200; one that starts at the
    // right edge or beyond has no place.
    if (left < bounds.right)
      places.push_back({column, left, std::min<int32_t>(right, bounds.right)});
    left = right;
  }
  if (!places.empty()) places.back().right = bounds.right;  // it takes the room that is left
  return places;
}

// The right edge is excluded, so a point on the border of two columns belongs to the right one.
int32_t ColumnAt(const VLayoutGrid& box, bool withHidden, int32_t h) {
  for (const ColumnPlace& place : PlacesOfColumns(box, withHidden))
    if (h >= place.left && h < place.right) return place.column;
  return 0;
}

int32_t ColumnEndingAt(const VLayoutGrid& box, bool withHidden, int32_t h) {
  constexpr int32_t kNear = 3;
  std::vector<ColumnPlace> places = PlacesOfColumns(box, withHidden);
  if (!places.empty()) places.pop_back();  // it ends with the list box
  // A border at 90 is caught from 87 to 93. Where narrow columns put two borders in reach, the
  // left one wins.
  for (const ColumnPlace& place : places)
    if (std::abs(h - place.right) <= kNear) return place.column;
  return 0;
}

bool IsInHeaders(const VLayoutGrid& box, Point point) {
  constexpr int kHeaderHeight = 17;
  const Rect bounds = NormalisedBounds(box);
  return box.settings.showsHeaders && point.v >= bounds.top &&
         point.v < bounds.top + kHeaderHeight && point.h >= bounds.left && point.h < bounds.right;
}

}  // namespace zv
