// What commands make of the selected objects, without a window.
#include <gtest/gtest.h>

#include <set>
#include <string>

#include "design/formeditor/edit/copies.h"
#include "design/formeditor/edit/entry_order_edit.h"
#include "design/formeditor/edit/kind_templates.h"
#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/edit/paste.h"
#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/properties/more_properties.h"
#include "design/formeditor/properties/property_rows.h"
#include "forms/grid/install_grids.h"
#include "forms/model/runtime/form_events.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class ObjectEditsTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
    RegisterMoreProperties();
    InstallGrids();
  }

  // Inserts a variable on page 1 as one undo step and leaves it selected. The bounds are top,
  // left, bottom, right.
  ObjectKey AddVariable(PView name, Rect bounds) {
    auto variable = std::make_unique<VarObject>();
    variable->displayType = kEntryDisplay;
    variable->name = variable->variable = name;
    variable->bounds = bounds;
    // Read before the insertion, because the pointer is empty once the object has been moved into
    // the form.
    const ObjectKey key = variable->key;
    FormEdit edit(editor, UndoKind::kCreate);
    edit.Insert(std::move(variable), {.page = 1});
    edit.Select({key});
    return key;
  }
  // "vA1 at 0,10", one after the other.
  std::string Variables() {
    std::string all;
    // Follows the order of objects on the page, which needn't be that of their numbers or places;
    // objects other than variables are left out.
    for (const ObjectRef& object : editor.GetPageObjects())
      if (const auto* variable = dynamic_cast<const VarObject*>(object.get()))
        all += std::string(variable->variable.View()) + " at " +
               std::to_string(variable->bounds.left) + "," + std::to_string(variable->bounds.top) +
               "\n";
    return all;
  }
  void SelectPage() {
    std::vector<ObjectKey> keys;
    for (const ObjectRef& object : editor.GetPageObjects()) keys.push_back(object->key);
    editor.Select(std::move(keys));
  }

  LayoutEditor editor{TableDefinition(), 1, {}};
};

TEST_F(ObjectEditsTest, CopiesStandInRowsAndColumnsWithNumbers) {
  AddVariable("vA7", {0, 0, 16, 40});
  CopyGrid grid{.columns = 2, .rows = 2, .across = 50, .down = 20};
  ASSERT_TRUE(DuplicateMany(editor, grid));
  // The selected object becomes the first cell and is numbered anew, from vA7 to vA1. The
  // distances run from one left or top side to the next, so 50 across leaves a gap of 10 beside a
  // width of 40.
  EXPECT_EQ(Variables(), "vA1 at 0,0\nvA2 at 50,0\nvA3 at 0,20\nvA4 at 50,20\n");
  editor.Undo();
  EXPECT_EQ(Variables(), "vA7 at 0,0\n") << "one step";
  grid.numbering = CopyGrid::kByColumns;
  ASSERT_TRUE(DuplicateMany(editor, grid));
  // The copies are still made row by row; only the numbers run down the columns, so the second
  // object on the page is vA3.
  EXPECT_EQ(Variables(), "vA1 at 0,0\nvA3 at 50,0\nvA2 at 0,20\nvA4 at 50,20\n");
  EXPECT_FALSE(DuplicateMany(editor, {.columns = 1, .rows = 1}));
  // A grid that makes no copies or has no rows is refused.
  EXPECT_FALSE(DuplicateMany(editor, {.columns = 2, .rows = 0}));
}

TEST_F(ObjectEditsTest, AMatrixIsFilledWithWhatLiesInItsFirstCell) {
  auto matrix = std::make_unique<MatrixObject>();
  matrix->bounds = {0, 0, 40, 300};
  matrix->rows = 2;
  matrix->columns = 3;
  const ObjectKey around = matrix->key;
  {
    FormEdit edit(editor, UndoKind::kCreate);
    edit.Insert(std::move(matrix), {.page = 1});
  }
  const ObjectKey inside = AddVariable("v", {2, 2, 18, 90});
  // AddVariable has selected the variable alone, but filling needs the matrix and what lies in it.
  EXPECT_FALSE(CanFillMatrix(editor));
  editor.Select({around, inside});
  ASSERT_TRUE(CanFillMatrix(editor));
  FillMatrix(editor, CopyGrid::kByRows);
  // A matrix of 300 by 40 with 3 columns and 2 rows has cells of 100 by 20. The variable keeps its
  // distance of 2 from the corner of each cell: 2, 102, 202 across and 2, 22 down.
  EXPECT_EQ(Variables(),
            "v1 at 2,2\nv2 at 102,2\nv3 at 202,2\nv4 at 2,22\nv5 at 102,22\nv6 at 202,22\n");
}

TEST_F(ObjectEditsTest, DuplicatesGoOnInTheSameSteps) {
  AddVariable("v", {0, 0, 16, 40});
  DuplicateSelection(editor);
  {
    FormEdit edit(editor, UndoKind::kMove);  // the user moves the first copy
    edit.Change(editor.GetSelection()[0], [](LayoutObject& copy) {
      copy.bounds = {0, 60, 16, 100};
    });
  }
  // The first copy now stands 60 to the right of the object it came from, and the second copy
  // repeats that step: 60 + 60 = 120.
  DuplicateSelection(editor);
  EXPECT_EQ(Variables(), "v at 0,0\nv at 60,0\nv at 120,0\n");
}

TEST_F(ObjectEditsTest, WholeFormsTakeAnotherSize) {
  const ObjectKey key = AddVariable("v", {-11, 21, 51, 101});
  {
    FormEdit edit(editor, UndoKind::kProperty);
    edit.Entry().usage = 2;
    edit.Entry().footerEnd = 101;
    edit.Change(key, [](LayoutObject& object) { static_cast<VarObject&>(object).text.size = 12; });
  }
  ScaleForm(editor, 75, false);
  const auto scaled = std::dynamic_pointer_cast<const VarObject>(editor.FindObject(key));
  // Fractions are dropped toward zero: -11 * 0.75 = -8.25 gives -8, and 101 * 0.75 = 75.75 gives
  // 75. The text size goes from 12 to 9, and the footer scales like the objects.
  EXPECT_EQ(std::tuple(scaled->bounds.top, scaled->bounds.left, scaled->bounds.bottom,
                       scaled->bounds.right, scaled->text.size),
            std::tuple(-8, 15, 38, 75, 9));
  EXPECT_EQ(editor.GetEntry().footerEnd, 75);
}

TEST_F(ObjectEditsTest, UsersEnterObjectsInTheOrderThatWasSetByHand) {
  // Inserted in an order other than that of their places, so that the first check can't succeed by
  // the order on the page.
  const ObjectKey third = AddVariable("third", {60, 0, 76, 40}),
                  first = AddVariable("first", {0, 0, 16, 40}),
                  second = AddVariable("second", {30, 0, 46, 40});
  const auto order = [&] {
    std::vector<ObjectKey> keys;
    for (const ObjectRef& object : ListEntryOrder(editor)) keys.push_back(object->key);
    return keys;
  };
  EXPECT_EQ(order(), (std::vector{first, second, third})) << "by their places";
  // Puts third right behind first. From now on the form keeps an order of its own instead of
  // deriving it from the places.
  EnterNext(editor, first, third);
  EXPECT_EQ(order(), (std::vector{first, third, second}));
  EXPECT_TRUE(editor.GetForm().properties.keepsEntryOrder);
  // Sorts just these two by place, among the positions they hold.
  OrderByPlace(editor, {third, second});
  EXPECT_EQ(order(), (std::vector{first, second, third}));
  // Two steps lead back before EnterNext, and the mark that the order was set by hand goes with
  // them.
  editor.Undo();
  editor.Undo();
  EXPECT_FALSE(editor.GetForm().properties.keepsEntryOrder);
}

TEST_F(ObjectEditsTest, NewObjectsLookLikeTheirTemplate) {
  VarObject model;
  model.displayType = kButtonDisplay;
  model.bounds = {5, 5, 35, 205};
  model.variable = "bModel";
  model.objectMethod = 77;
  model.text.size = 18;
  StoreAsKindTemplate(model);
  // The rectangle is empty, as after a click without dragging, so the size comes from the
  // template: left 9 and width 200 give a right side of 209.
  const ObjectKey key = InsertNewObject(editor, NewObjectOfTool(kButtonTool, editor), {9, 9, 9, 9});
  const auto button = std::dynamic_pointer_cast<const VarObject>(editor.FindObject(key));
  EXPECT_EQ(std::tuple(button->bounds.left, button->bounds.right, button->text.size),
            std::tuple(9, 209, 18));
  // The look is taken over, but not what belongs to one object alone: its method and its variable.
  EXPECT_EQ(button->objectMethod, 0);
  EXPECT_NE(button->variable.View(), "bModel");
  // A check box is another kind, so the template of buttons doesn't reach it although both are
  // VarObjects.
  InsertNewObject(editor, NewObjectOfTool(kCheckBoxTool, editor), {9, 9, 9, 9});
  EXPECT_NE(static_cast<const VarObject&>(*editor.GetSelectedObjects()[0]).text.size, 18);
}

// The question can't be shown here, which is a "no".
TEST_F(ObjectEditsTest, WhatLiesOnALayerThatIsOffIsPastedButNotSelected) {
  AddVariable("vA", {0, 0, 16, 40});
  const auto parcel = PackSelection(editor);
  ASSERT_TRUE(parcel);
  editor.ShowLayer(0, true, false);
  DropObjects(editor, *parcel, {20, 20});
  // The object is on the page, but it can't be selected while its layer is off. Dropped again with
  // the layer shown, it is.
  EXPECT_EQ(editor.GetPageObjects().size(), 2u);
  EXPECT_TRUE(editor.GetSelection().empty());
  editor.ShowLayer(0, true, true);
  DropObjects(editor, *parcel, {20, 20});
  EXPECT_EQ(editor.GetSelection().size(), 1u);
}

// Names of columns, from the left.
std::string ColumnsOf(const LayoutEditor& editor) {
  std::string names;
  for (const GridColumn& column : SelectedListBox(editor)->settings.columns)
    names += std::string(column.header.title.View()) + " ";
  return names;
}

TEST_F(ObjectEditsTest, ColumnsAreAddedMovedAndTakenBackWithTheirMethods) {
  auto box = std::make_unique<VLayoutGrid>();
  box->bounds = {0, 0, 100, 300};
  for (const char* title : {"A", "B", "C"}) {
    GridColumn column;
    column.header.title = title;
    column.width = 50;
    // The letter of the title serves as the number of the method, so the test can see whether
    // methods move with their columns.
    column.objectMethod = static_cast<int16_t>(*title);
    box->settings.columns.push_back(column);
  }
  const ObjectKey key = box->key;
  {
    FormEdit edit(editor, UndoKind::kCreate);
    edit.Insert(std::move(box), {.page = 1});
    edit.Select({key});
  }
  MoveColumn(editor, 3, 1);
  EXPECT_EQ(ColumnsOf(editor), "C A B ");
  // The 0 in front is the method of the list box itself; those of the columns follow from left to
  // right.
  EXPECT_EQ(editor.FindObject(key)->GetMethods(), (std::vector<int16_t>{0, 'C', 'A', 'B'}));
  // Columns count from 1, and the selection goes with the moved one.
  EXPECT_EQ(SelectedColumn(editor), 1);
  RemoveColumns(editor, {2});
  EXPECT_EQ(ColumnsOf(editor), "C B ");
  InsertColumn(editor, 2);
  EXPECT_EQ(ColumnsOf(editor), "C Column1 B ");
  // Takes back the inserted and then the removed column; A returns with its method. The third Undo
  // takes back the move.
  editor.Undo();
  editor.Undo();
  EXPECT_EQ(editor.FindObject(key)->GetMethods(), (std::vector<int16_t>{0, 'C', 'A', 'B'}));
  editor.Undo();
  EXPECT_EQ(ColumnsOf(editor), "A B C ");
}

// Nobody else could show them again.
TEST_F(ObjectEditsTest, DesignersReachTheColumnsThatUsersDontSee) {
  editor.Select({InsertNewObject(editor, NewObjectOfTool(kListBoxTool, editor), {0, 0, 100, 300})});
  // The flag says whether hidden columns count too; 0 as a result means that no column is there.
  const int32_t first = ColumnAt(*SelectedListBox(editor), true, 5);
  editor.SelectColumn(first);
  // The loop runs over a list of its own, so setting a row while going through it changes the
  // editor but not the list.
  for (const PropertyRow& row : ListProperties(editor)) {
    if (row.name != "Visible") continue;
    EXPECT_EQ(row.set("No"), "");
  }
  EXPECT_FALSE(FindColumn(*SelectedListBox(editor), first)->isVisible);
  EXPECT_EQ(ColumnAt(*SelectedListBox(editor), true, 5), first);
  EXPECT_EQ(ColumnAt(*SelectedListBox(editor), false, 5), 0) << "hidden here, too";
}

TEST_F(ObjectEditsTest, CopiesOfListBoxesAndColumnsHaveNamesOfTheirOwn) {
  editor.Select({InsertNewObject(editor, NewObjectOfTool(kListBoxTool, editor), {0, 0, 100, 300})});
  // Kept as a copy, to be compared with the columns after the list box has changed.
  const GridColumn first = *FindColumn(*SelectedListBox(editor), 1);
  const size_t count = SelectedListBox(editor)->settings.columns.size();
  // With a column selected, duplicating works on that column and not on the list box around it.
  editor.SelectColumn(1);
  DuplicateSelection(editor);
  ASSERT_EQ(editor.GetPageObjects().size(), 1u) << "the column alone";
  ASSERT_EQ(SelectedListBox(editor)->settings.columns.size(), count + 1);
  const GridColumn& copy = *FindColumn(*SelectedListBox(editor), 1);
  // The copy takes place 1 and shows the same variable, while the column it came from moves on to
  // place 2 under its old name.
  EXPECT_EQ(copy.variable.name.View(), first.variable.name.View());
  EXPECT_EQ(FindColumn(*SelectedListBox(editor), 2)->name.View(), first.name.View());

  // 0 means no single column, so now the whole list box is duplicated.
  editor.SelectColumn(0);
  DuplicateSelection(editor);
  std::set<std::string> names;
  size_t parts = 0;
  for (const ObjectRef& box : editor.GetPageObjects())
    for (const PView name : box->GetPartNames()) names.emplace(name), ++parts;
  // Each of the two boxes has its own name and two names for each column. With a count of 2, for
  // example, that is 2 * (1 + 2 * 3) = 14.
  EXPECT_EQ(parts, 2 * (1 + 2 * (count + 1)));
  // The set drops equal names, so the sizes agree only if no name occurs twice.
  EXPECT_EQ(names.size(), parts);
}

TEST_F(ObjectEditsTest, AColumnHasPropertiesOfItsOwn) {
  editor.Select({InsertNewObject(editor, NewObjectOfTool(kListBoxTool, editor), {0, 0, 100, 300})});
  const auto row = [&](PView name) {
    // Rows without a setter are passed over, so each row found can be set. They are listed anew at
    // each call, because the rows depend on the selection and on values set before.
    for (const PropertyRow& candidate : ListProperties(editor))
      if (candidate.name == name && candidate.set) return candidate;
    return PropertyRow();
  };
  EXPECT_EQ(row("Columns").set("2"), "");
  // A refused value gives back a text that isn't empty; the width of 0 below is refused likewise.
  EXPECT_NE(row("Columns").set("-1"), "");
  editor.SelectColumn(2);
  EXPECT_EQ(row("Title").set("Price"), "");
  // Comes before the format, because what the array holds decides which formats the row accepts
  // and where they are stored: a number format here, a date format or one for pictures further
  // down.
  EXPECT_EQ(row("Array Of").set("Numbers"), "");
  EXPECT_EQ(row("Format").set("##0.00"), "");
  EXPECT_EQ(row("As Check Boxes").set("Yes"), "");
  EXPECT_EQ(row("Box Title").set("Paid"), "");
  EXPECT_NE(row("Width").set("0"), "");
  const GridColumn& column = *FindColumn(*SelectedListBox(editor), 2);
  EXPECT_EQ(column.format.number.View(), "##0.00");
  EXPECT_EQ(column.format.checkBoxTitle.View(), "Paid");
  EXPECT_EQ(row("Title").text, "Price") << "it stays selected";
  // With several columns selected, a row shows a shared value or a sign that they differ, and
  // setting it changes all of them.
  editor.SelectColumns({1, 2});
  EXPECT_EQ(row("Title").text, "\xD0") << "they differ";
  EXPECT_EQ(row("Width").set("77"), "");
  for (const int32_t number : {1, 2})
    EXPECT_EQ(FindColumn(*SelectedListBox(editor), number)->width, 77);
  editor.SelectColumn(0);
  EXPECT_EQ(row("Columns").text, "2");

  // What is set of the whole holds for each column and header.
  EXPECT_EQ(row("Size").set("14"), "");
  EXPECT_EQ(row("Odd Rows").set("#FF0000"), "");
  editor.SelectColumn(2);
  EXPECT_EQ(row("Size").text, "14");
  EXPECT_EQ(row("Header Size").text, "14");
  EXPECT_EQ(row("Odd Rows").text, "#FF0000");
  EXPECT_EQ(row("Header Bold").set("Yes"), "");
  // Column and header have separate styles, so a bold header leaves the column's own text as it
  // was.
  EXPECT_EQ(row("Bold").text, "No");
  EXPECT_EQ(row("Array Of").set("Dates"), "");
  EXPECT_EQ(row("Format").set("Long"), "");
  EXPECT_EQ(FindColumn(*SelectedListBox(editor), 2)->format.date, 3);
  EXPECT_EQ(row("Array Of").set("Pictures"), "");
  EXPECT_EQ(row("Format").set("Scaled, Centered"), "");
  EXPECT_EQ(row("Format").text, "Scaled, Centered");
}

TEST_F(ObjectEditsTest, AListBoxTellsItsMethodWhatHappens) {
  editor.Select({InsertNewObject(editor, NewObjectOfTool(kListBoxTool, editor), {0, 0, 100, 300})});
  const auto row = [&](PView name) {
    for (const PropertyRow& candidate : ListProperties(editor))
      if (candidate.name == name && candidate.set) return candidate;
    return PropertyRow();
  };
  EXPECT_EQ(row("Click").text, "Yes") << "as of other new objects";
  EXPECT_EQ(row("Click").set("No"), "");
  EXPECT_EQ(row("Drop").set("Yes"), "");
  EXPECT_EQ(row("Takes Drops").set("Yes"), "");
  const auto box = SelectedListBox(editor);
  // Of the two events only the drop is left in the mask, so switching one on or off doesn't touch
  // the other. Whether the box accepts drops at all is a separate property.
  EXPECT_EQ(box->eventMask & (1 << kEventClick | 1 << kEventDrop), 1u << kEventDrop);
  EXPECT_TRUE(box->drag.droppable);
  editor.SelectColumn(1);
  EXPECT_EQ(row("Header Name").set("hPrice"), "") << "commands know it by that";
  EXPECT_EQ(FindColumn(*SelectedListBox(editor), 1)->header.name.View(), "hPrice");
}

}  // namespace
}  // namespace zv
