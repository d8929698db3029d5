// List boxes that are used without a plan, and what their cells look like.
#include <random>

#include "platform/draw/draw_test.h"
#include "tests/forms/grid/grid_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Both extra arrays start with 1 to 5. As typing cannot reach them, they come to differ only when
// a step such as an insertion, a deletion or a sort treats one array and not the other.
class UsedGridTest : public GridTest {
 protected:
  // Two columns that nobody can change tell whether rows stay whole.
  UsedGridTest() {
    for (PView name : {"numbers", "twins"}) {
      AddColumn(name, 40, GridArrayKind::kText).isEnterable = false;
      OwnedValue array;
      InitLongintArrayValue(array);
      for (int32_t row = 1; row <= 5; ++row) AppendArrayElement(array, row);
      FormTest::Set(name, std::move(array));
    }
    Settings().hasMovableRows = true;
  }

  int Pick(int count) { return std::uniform_int_distribution(0, count - 1)(fRandom); }
  int32_t PickColumn() { return Pick(Grid().CountColumns()) + 1; }
  Counted<VFormObjectRef> PickedPart() { return Part(Grid().Column(PickColumn())->name); }

  void DoAnything() {
    static constexpr const char* kKeys[] = {"tab",  "shift+tab", "return", "escape", "up",
                                            "down", "space",     "a",      "7",      "home"};
    // Holds a reference for as long as list is in use.
    const Counted<VFormObjectRef> itself = Part("list");
    const VFormObjectRef& list = *itself;
    switch (Pick(14)) {
      case 0:
      // Rows 0 to 7 include the header and, with five rows, two places below the last.
      case 1: return PressCell(PickColumn(), Pick(8), 10 + Pick(25));
      case 2:
      case 3:
      case 4: return Key("list", kKeys[Pick(std::size(kKeys))]);
      case 5: return Grid().GoToElement(Pick(7), PickedPart().get());
      case 6: return Grid().InsertRow(Pick(9), list);
      // Deletes only from five rows up, so that at least four remain; void() gives both branches
      // the same type.
      case 7: return Grid().CountRows(list) > 4 ? Grid().DeleteRow(Pick(9), list) : void();
      case 8: return Grid().MoveColumn(PickColumn(), PickColumn());
      case 9: return Grid().SetHidden(Pick(2), false, PickedPart().get());
      case 10: {
        const PView name = std::array{"names", "prices", "stock"}[Pick(3)];
        // A name that is there already gives two columns with one array.
        return Grid().InsertColumn(Pick(7), {.name = name, .variable = Named(name)}, list);
      }
      case 11: {  // without the columns, rows that move would leave their arrays behind
        const int32_t column = PickColumn();
        const PView name = Grid().Column(column)->name;
        if (name == "numbers" || name == "twins") return;
        return Grid().DeleteColumns(column, 1, list);
      }
      case 12: return Grid().SortRows({{PickColumn(), Pick(2) == 0}}, list);
      // Time must pass first, so that what waits for a delay, such as the opening of a clicked
      // cell, can happen in Idle.
      default: TestAdvance(60); return Object("list").Idle();
    }
  }

  std::mt19937 fRandom{11};
};

TEST_F(UsedGridTest, KeepsRowsWholeAndItsEditorInItsCell) {
  Show();
  Focus("list");
  for (int step = 0; step < 3000; ++step) {
    DoAnything();
    // A step may have taken the focus away; it is given back so that later keys find the list box.
    if (!context->host.current) Focus("list");
    context->RefreshObjects();
    if (step % 16 == 0) Draw();

    const VFormGrid::Cell cell = View().GetEditCell();
    const size_t editors = static_cast<VView&>(View().GetCellArea()).GetChildren().size();
    // The cell area has one child while there is an editor and none otherwise; an editor left
    // behind would show here.
    ASSERT_EQ(editors, View().GetEditor() ? 1u : 0u) << step;
    // Column 0 means that no cell is open.
    if (cell.column > 0) {
      ASSERT_TRUE(View().IsEditable(cell.column)) << step;
      ASSERT_LE(cell.row, Grid().Rows().Count()) << step;
    }
    const TypedValue &numbers = Variable("numbers"), &twins = Variable("twins");
    ASSERT_EQ(GetArraySize(numbers), GetArraySize(twins)) << step;
    for (int32_t row = 1; row <= GetArraySize(numbers); ++row)
      ASSERT_EQ(ElementAt<int32_t>(numbers, row), ElementAt<int32_t>(twins, row)) << step;
  }
  EXPECT_TRUE(Grid().LoseFocus(true));
  EXPECT_TRUE(static_cast<VView&>(View().GetCellArea()).GetChildren().empty());
}

// Each kind of cell: plain, selected, with another colour of its text, of its ground, and bold.
TEST_F(GridTest, CellsLookAsTheirKindAndRowAsk) {
  Settings().columns[0].choiceList = 1;
  Settings().columns[1].format.number = "###,##0.00";
  Settings().columns[2].format.checkBoxTitle = "Box";
  Settings().columns[2].width = 50;
  // The same array as in the third column, there as check boxes and here as texts.
  GridColumn& texts = AddColumn("stock", 50, GridArrayKind::kBoolean);
  texts.format.booleans = GridBooleans::kTexts;
  texts.format.trueText = "yes";
  texts.format.falseText = "no";
  GridColumn& states = AddColumn("states", 30, GridArrayKind::kReal);
  states.showsNumbersAsCheckBoxes = true;
  states.isEnterable = false;
  AddColumn("pictures", 30, GridArrayKind::kPicture);
  // The six columns take 100 + 60 + 50 + 50 + 30 + 30 = 320 in width, so the box is made wider.
  record->bounds.right = 390;
  Settings().verticalScrollBar = Settings().horizontalScrollBar = false;
  Settings().columns[1].colours = {.even = 0xE0FFE0, .odd = 0xFFFFFF};
  FormTest::Set("states", RealArray({0, 1, 2, 1, 0}));
  OwnedValue pictures;
  MakeEmptyArray(pictures, kZvPictureArray);
  ResizeArrayValue(pictures, 5);
  OwnedValue picture = Picture(20, 14);
  // The array takes over the handle; picture is left with null, so it does not free it as well.
  ElementAt<ZvHandle>(pictures, 1) = std::exchange(picture.bytes.data, nullptr);
  FormTest::Set("pictures", std::move(pictures));
  for (const char* name : {"styles", "inks", "grounds"}) {
    OwnedValue array;
    InitLongintArrayValue(array);
    // Rows start without attributes, and each of the three arrays then changes one: ink in row 3,
    // ground in row 4, style in row 5. Row 1 stays plain, and row 2 is selected.
    for (int32_t row = 1; row <= 5; ++row) AppendArrayElement(array, kNoRowAttribute);
    FormTest::Set(name, std::move(array));
  }
  // 16711680 is 0xFF0000, and 16776960 below is 0xFFFF00.
  Run("inks{3}:=16711680");
  Run("grounds{4}:=16776960");
  Run("styles{5}:=5");
  Settings().rowArrays = {Named("styles"), Named("inks"), Named("grounds")};

  Show();
  Grid().SelectRow(2, 0, *Part("list"));
  Draw();
  // Edges of letters differ between versions of the font library.
  constexpr int kTolerance = 32;
  EXPECT_TRUE(DrawTestSame(GetWindowPort(window),
                           TestSourceFolder() + "/tests/forms/grid/cells.png", kTolerance));
}

TEST_F(GridTest, TitlesStandBesideTheirBoxesInHighRows) {
  constexpr int16_t kHigh = 60;
  Settings().rowHeight = kHigh;
  Settings().columns[2].format.checkBoxTitle = "Box";
  Show();
  Draw();
  Rect cell;
  ASSERT_TRUE(View().FindCell(3, "1", cell));
  // Takes strips 16 high beside the box, at 2, 22 and 42 of the 60: the title must be in the
  // middle one, and the outer two must look the same.
  const auto look = [&](int top) {
    const Rect part{static_cast<int16_t>(cell.top + top), static_cast<int16_t>(cell.left + 20),
                    static_cast<int16_t>(cell.top + top + 16),
                    static_cast<int16_t>(cell.left + 38)};
    return DrawTestHash(GetWindowPort(window), part);
  };
  EXPECT_NE(look(22), look(2)) << "in the middle";
  EXPECT_EQ(look(42), look(2)) << "nothing above or below";
}

}  // namespace
}  // namespace zv
