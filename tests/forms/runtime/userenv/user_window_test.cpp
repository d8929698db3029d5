/*
 * Stores window places and checks that they come back inside the screen, moved where the size fits
 * and cut where it does not.
 */
#include "forms/runtime/userenv/user_window.h"

#include "tests/forms/runtime/entry/entry_fixture.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

class UserWindowTest : public RecordEntryTest {};

TEST_F(UserWindowTest, ComesBackInsideASmallerScreen) {
  ServeFirms("field Name at 10,10 200x20\n");
  const Rect screen = GetMainScreenBounds();
  // Sides run top, left, bottom, right: 700 to 1200 ends 400 past a right edge of 800, so it
  // becomes 300 to 800.
  const struct {
    const char* what;
    Rect kept, shown;
  } cases[] = {
      {"fits", {100, 50, 400, 600}, {100, 50, 400, 600}},
      {"too wide", {100, 3, 400, 1590}, {100, 0, 400, screen.right}},
      {"too far right", {100, 700, 400, 1200}, {100, 300, 400, 800}},
      {"too far down", {400, 50, 800, 600}, {200, 50, 600, 600}},
  };
  for (const auto& [what, kept, shown] : cases) {
    WriteUserWindowPlace(UserWindow::kMain, kept);
    EXPECT_EQ(GetUserWindowRect(), shown) << what;
  }
}

}  // namespace
}  // namespace zv
