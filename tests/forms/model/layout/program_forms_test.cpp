// The program's own forms, as its readers see them.

#include <gtest/gtest.h>

#include "forms/look/look_manager.h"
#include "forms/model/layout/form_reader.h"
#include "forms/model/records/form_lookup.h"
#include "platform/draw_port.h"
#include "tests/platform/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class ProgramFormsTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
    CreateLookManager();
    SetPortWindowPort(MakeWindow({100, 100, 200, 200}));
  }
  void TearDown() override { DeleteLookManager(); }
};

TEST_F(ProgramFormsTest, AllCanBeRead) {
  const int16_t count = CountResources("FOZv"_4);
  ASSERT_GT(count, 0);
  for (int16_t index = 1; index <= count; ++index) {
    const Handle data = GetIndResource("FOZv"_4, index);
    int16_t id = 0;
    ResType type = 0;
    Str255 name;
    GetResInfo(data, &id, &type, name);
    const auto form = ReadFormFromIFF(data, true);
    ASSERT_TRUE(form) << TextOf(name);
    EXPECT_GE(form->PageCount(), 1) << TextOf(name);
  }
}

TEST_F(ProgramFormsTest, SayWhatTheirSourcesSay) {
  const auto form = ReadFormFromIFF(GetNamedResource("FOZv"_4, PStr<31>("passbootnolist")), true);
  ASSERT_TRUE(form);
  EXPECT_EQ(form->PageCount(), 1);
  EXPECT_FALSE(form->size.isResizable);
  EXPECT_EQ(form->size.horizontal, -20);

  const ActiveObjectRecord& name = *FormFindActiveObjectByVariable(*form, "username");
  EXPECT_EQ(name.bounds, (Rect{20, 138, 42, 360}));
  EXPECT_EQ(name.displayType, kEntryDisplay);
  EXPECT_EQ(name.lookVariant, 6);
  EXPECT_TRUE(name.takesFocus && name.isTabStop && name.multiLine);
  EXPECT_EQ(name.text.size, 13);
  EXPECT_EQ(FormFindActiveObjectByVariable(*form, "password")->text.font, 102);

  const ActiveObjectRecord& cancel = *FormFindActiveObjectByVariable(*form, "bCancel");
  EXPECT_EQ(cancel.format, "Cancel");
  EXPECT_EQ(cancel.standardAction, 1);
  EXPECT_EQ(cancel.shortcut.character, 0x1B);
  EXPECT_EQ(cancel.shortcut.modifiers, 0);

  const TextRecord* label = AsTextRecord(FormFindObjectByName(*form, "Text1"));
  ASSERT_TRUE(label);
  EXPECT_EQ(label->characters, "User name:");
  EXPECT_EQ(label->text.justification, kJustRight);
}

}  // namespace
}  // namespace zv
