/*
 * Checks the way from a record's fields to dialog variables and back through a table of rows.
 * ShowRows fills the variables from a sheet, and TakeRows writes back what differs from what was
 * shown, so it needs ShowRows on the same dialog first.
 */
#include "shell/dialog_rows.h"

#include "tests/shell/shell_fixture.h"

namespace zv {
namespace {

class DialogRowsTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    AdoptProcess("Test", kInternalProcess);
    dialog = NewDialogContext(DialogVariables::kOwn);
  }
  OwnedDialog dialog;
};

struct Sheet {
  double angle = 30.7;  // shown in whole degrees
  // Zero copies lie below the 1 to 99 of the row, so the untouched test also shows that limits
  // spare unchanged fields.
  int16_t paper = 9, copies = 0;
  uint8_t faces = 0x82;
  bool fillsDown = true;
  PStr<15> name = "Labels";

  bool operator==(const Sheet&) const = default;
};

const DialogRow<Sheet> kRows[] = {NumberRow("angle", &Sheet::angle, {0, 90}),
                                  NumberRow("copies", &Sheet::copies, {1, 99}),
                                  ChoiceRow("paper", &Sheet::paper, {4, 5, 3}),
                                  BitRow("bold", &Sheet::faces, 1),
                                  BitRow("italic", &Sheet::faces, 2),
                                  RadioRow("across", &Sheet::fillsDown, false),
                                  RadioRow("down", &Sheet::fillsDown, true),
                                  TextRow(
                                      "name", [](Sheet& sheet) -> auto& { return sheet.name; })};

TEST_F(DialogRowsTest, WhatNobodyTouchesStays) {
  Sheet sheet;
  ShowRows(*dialog, kRows, sheet);
  EXPECT_EQ(GetDialogNumVariable(*dialog, "angle"), 30);
  EXPECT_EQ(GetDialogNumVariable(*dialog, "paper"), 0) << "the list doesn't have it";
  EXPECT_EQ(GetDialogNumVariable(*dialog, "across"), 0);
  // Angle is shown as 30 but stays 30.7, since writing back the shown number would lose the
  // fraction.
  EXPECT_FALSE(TakeRows(*dialog, kRows, sheet));
  EXPECT_EQ(sheet, Sheet());
}

TEST_F(DialogRowsTest, ChangesAreTakenWithinTheirLimits) {
  Sheet sheet;
  ShowRows(*dialog, kRows, sheet);
  for (const auto& [variable, value] :
       {std::pair("angle", 400), std::pair("copies", -3), std::pair("paper", 2),
        std::pair("bold", 1), std::pair("italic", 0), std::pair("across", 1), std::pair("down", 0)})
    SetDialogNumVariable(*dialog, variable, value);
  SetDialogTextVariable(*dialog, "name", "Cards");
  EXPECT_TRUE(TakeRows(*dialog, kRows, sheet));
  // 400 is cut to 90 and -3 raised to 1; paper 2 picks the second choice, 5. Bold sets mask 1 and
  // italic clears mask 2, so 0x82 becomes 0x81 and the high bit stays.
  EXPECT_EQ(sheet, (Sheet{90, 5, 1, 0x81, false, "Cards"}));
}

}  // namespace
}  // namespace zv
