// Where windows may stand.
#include <gtest/gtest.h>

#include "platform/draw/draw_screen.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// Rects are top, left, bottom, right. A window whose title can be reached keeps its place, though
// the first case sticks out at the right, 900 against 800.
TEST(WindowPlaceTest, WindowsComeBackWhenTheirTitleIsOffTheScreen) {
  UiTestStart(800, 600);
  gWindowHost.ToolBarHeight = []() -> int16_t { return 30; };
  const Rect screen = GetMainScreenBounds();
  const auto top = static_cast<int16_t>(GetMBarHeight() + 30);
  EXPECT_EQ(screen, (Rect{top, 0, 600, 800}));

  // A lost window is centred in what the menu bar and the tool bar leave free; across, (800 - 200)
  // / 2 gives 300.
  const auto middle = static_cast<int16_t>(top + (600 - top - 100) / 2);
  // A height of 700 can't be centred below the bars, so that window goes 10 from the top and the
  // left and keeps its size.
  const auto below = static_cast<int16_t>(top + 10);
  const struct {
    const char* what;
    Rect before, after;
  } cases[] = {
      {"on the screen", {100, 700, 200, 900}, {100, 700, 200, 900}},
      {"title above it", {0, 0, 100, 200}, {middle, 300, static_cast<int16_t>(middle + 100), 500}},
      {"far away", {900, 900, 1000, 1100}, {middle, 300, static_cast<int16_t>(middle + 100), 500}},
      {"too large", {900, 900, 1600, 1100}, {below, 10, static_cast<int16_t>(below + 700), 210}},
  };
  for (const auto& [what, before, after] : cases) {
    Rect place = before;
    MoveWindowRectOnScreen(place);
    EXPECT_EQ(place, after) << what;
  }

  WindowRef window;
  const Rect content{100, 150, 300, 400};
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &window), 0);
  EXPECT_EQ(GetWindowGlobalBounds(window), content);
  // The host is global; left as it is, the tool bar would reach into later tests.
  gWindowHost = WindowHost();
}

}  // namespace
}  // namespace zv
