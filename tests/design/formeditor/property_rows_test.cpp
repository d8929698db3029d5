#include "design/formeditor/properties/property_rows.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "design/formeditor/properties/more_properties.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class PropertyRowsTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
    RegisterMoreProperties();
  }

  static DesignedForm Form() {
    DesignedForm form;
    for (const int16_t left : {0, 50}) {
      auto button = std::make_shared<VarObject>();
      button->displayType = kButtonDisplay;
      button->name = button->variable = left ? "bRight" : "bLeft";
      button->bounds = {0, left, 20, static_cast<int16_t>(left + 40)};
      form.layout.pages[1].push_back(button);
    }
    form.entry.usage = 2;
    form.entry.footerEnd = 90;
    return form;
  }
  PropertyRow Row(PView name) {
    std::vector<PropertyRow> rows = ListProperties(editor);
    const auto row = std::ranges::find(rows, name, &PropertyRow::name);
    return row == rows.end() ? PropertyRow() : *row;
  }
  void SelectAll() {
    std::vector<ObjectKey> keys;
    for (const ObjectRef& object : editor.GetPageObjects()) keys.push_back(object->key);
    editor.Select(std::move(keys));
  }

  LayoutEditor editor{TableDefinition(), 1, Form()};
};

TEST_F(PropertyRowsTest, SetAllSelectedObjectsInOneStep) {
  SelectAll();
  EXPECT_EQ(Row("Width").text, "40");
  EXPECT_EQ(Row("Left").text, "\xD0");
  EXPECT_EQ(Row("Width").set("60"), "");
  EXPECT_EQ(Row("Kind").set("Check Box"), "");
  for (const ObjectRef& object : editor.GetPageObjects()) {
    EXPECT_EQ(object->bounds.right - object->bounds.left, 60);
    EXPECT_EQ(static_cast<const VarObject&>(*object).displayType, kCheckBoxDisplay);
  }
  editor.Undo();
  editor.Undo();
  EXPECT_FALSE(editor.IsChanged());
}

TEST_F(PropertyRowsTest, SayWhyAValueIsRefused) {
  SelectAll();
  for (const char* wrong : {"abc", "-5", "40000", "3x", ""})
    EXPECT_NE(Row("Width").set(wrong), "") << wrong;
  EXPECT_NE(Row("Kind").set("Elephant"), "");
  EXPECT_NE(Row("Background").set("#12345"), "");
  EXPECT_FALSE(editor.IsChanged() || editor.GetSteps().CanUndo());
}

TEST_F(PropertyRowsTest, ShowTheFormWithoutASelection) {
  EXPECT_EQ(Row("Title").set("People of \xC7"
                             "Town\xC8"),
            "");
  EXPECT_EQ(Row("Footer").text, "90");
  EXPECT_EQ(Row("Footer").set("120"), "");
  EXPECT_EQ(editor.GetEntry().footerEnd, 120);
  EXPECT_EQ(Row("Click").set("No"), "");
  EXPECT_EQ(editor.GetForm().properties.events >> 4 & 1, 0u);
  EXPECT_EQ(Row("Used For").set("List on Paper"), "");
  EXPECT_EQ(editor.GetEntry().usage, 4);
}

}  // namespace
}  // namespace zv
