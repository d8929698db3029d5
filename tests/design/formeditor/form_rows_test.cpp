// What the list of properties shows of the form's entry in its table.

#include <gtest/gtest.h>

#include <algorithm>

#include "data/structure/label_width.h"
#include "design/formeditor/edit/canvas_model.h"
#include "design/formeditor/properties/property_rows.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class FormRowsTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
  }

  // A list shown on screen whose menu bar has a negative number.
  static DesignedForm List() {
    constexpr int16_t kScreenList = 2;
    DesignedForm form;
    form.entry.usage = kScreenList;
    form.entry.menuBar = int16_t{-3};
    return form;
  }
  // Lists the rows anew at each call, so the text shows what earlier changes have left in the
  // editor. A name that isn't listed gives an empty row.
  PropertyRow Row(PView name) {
    std::vector<PropertyRow> rows = ListProperties(editor);
    const auto row = std::ranges::find(rows, name, &PropertyRow::name);
    return row == rows.end() ? PropertyRow() : *row;
  }

  LayoutEditor editor{TableDefinition(), 1, List()};
};

TEST_F(FormRowsTest, MenusOfAFormTakeThePlaceOfOthersOrStandBesideThem) {
  // The sign of the number holds the choice: -3 is menu bar 3 beside others, 3 the same bar in
  // their place. Setting a row returns an empty text when the value is accepted.
  EXPECT_EQ(Row("Menus Beside Others").text, "Yes");
  EXPECT_EQ(Row("Menus Beside Others").set("No"), "");
  EXPECT_EQ(editor.GetEntry().menuBar, 3);
  editor.Undo();
  EXPECT_EQ(editor.GetEntry().menuBar, -3);
}

TEST_F(FormRowsTest, ListsInvertHighlightedRowsOrDrawThemAnew) {
  EXPECT_EQ(Row("Redraws Highlighted").text, "No");
  EXPECT_EQ(Row("Redraws Highlighted").set("Yes"), "");
  EXPECT_EQ(editor.GetEntry().redrawsHighlight, 1);
}

TEST_F(FormRowsTest, ListsThatPrintLabelsHaveCellsOfAWidth) {
  EXPECT_EQ(Row("Label Width").set("210"), "");
  EXPECT_EQ(GetLabelWidth(editor.GetEntry()), 210);
  EXPECT_EQ(Row("Label Width").text, "210");

  // By its sign in the ruler below the page.
  FormCanvasModel canvas(editor);
  // The signs in the ruler are among the canvas objects when bands are displayed.
  canvas.display.bands = true;
  const std::vector<CanvasObject> objects = canvas.GetObjects();
  const auto sign = std::ranges::find(objects, kLabelWidthKey, &CanvasObject::key);
  ASSERT_NE(sign, objects.end());
  EXPECT_EQ(sign->bounds.GetX(), 210);
  // Dragging the sign past the left edge, here to -5, doesn't store a negative width but 0.
  canvas.Apply({.places = {{kLabelWidthKey, VRect(-5, 0, 1, 100)}}});
  EXPECT_EQ(GetLabelWidth(editor.GetEntry()), 0);
}

}  // namespace
}  // namespace zv
