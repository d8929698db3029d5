/*
 * Checks which screen VSystem picks for a rectangle or a point, and how much of a screen a
 * window's content may fill. Screens are set up by the tests, so the numbers don't depend on the
 * machine.
 */
#include "toolbox/system/host/screens.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_screen.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

TEST(ScreensTest, AreFoundByPlace) {
  // Rectangles are top, left, bottom, right: the second screen stands to the right and begins 100
  // lower.
  constexpr Rect kScreens[] = {{0, 0, 600, 800}, {100, 800, 500, 1200}};
  DrawSetScreens(kScreens);
  EXPECT_EQ(VSystem::GetMainScreenRect(), kScreens[0]);

  const GDHandle first = GetMainDevice(), second = GetNextDevice(first);
  // The larger share decides: 700 to 850 lies 100 wide on the first screen and 50 on the second. A
  // tie, or no overlap, gives the first.
  const struct {
    Rect rect;
    GDHandle screen;
  } kCases[] = {
      {{200, 700, 300, 850}, first},
      {{200, 700, 300, 1000}, second},
      {{200, 750, 300, 850}, first},   // half and half
      {{700, 900, 800, 1000}, first},  // on none
  };
  for (const auto& expected : kCases)
    EXPECT_EQ(VSystem::GetDeviceForRect(expected.rect), expected.screen) << expected.rect.right;

  constexpr Point kOnSecond{200, 900}, kOnNone{50, 900};
  EXPECT_EQ(VSystem::GetScreenWidthAt(&kOnSecond), 400);
  EXPECT_EQ(VSystem::GetScreenHeightAt(&kOnSecond), 400);
  EXPECT_EQ(VSystem::GetScreenWidthAt(&kOnNone), 0);
  // Without a point the size spans both screens: 1200 wide and 600 high.
  EXPECT_EQ(VSystem::GetScreenWidthAt(nullptr), 1200);
  EXPECT_EQ(VSystem::GetScreenHeightAt(nullptr), 600);
}

TEST(ScreensTest, LeaveRoomForTheFramesOfWindows) {
  UiTestStart(800, 600);
  constexpr Rect kBounds{100, 100, 200, 300};
  WindowRef window;
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &kBounds, &window), 0);
  // The frame is taken off each side: 800 - 2 = 798 on the right and 600 - 3 = 597 at the bottom.
  // The top also leaves out the menu bar.
  const Rect content = VSystem::GetWindowMaxContentRect(window, {22, 1, 3, 2});
  EXPECT_EQ(content.left, 1);
  EXPECT_EQ(content.right, 798);
  EXPECT_EQ(content.bottom, 597);
  EXPECT_EQ(content.top, GetMBarHeight() + 22);
  EXPECT_EQ(VSystem::GetMenuBarHeight(true), 18);
  EXPECT_EQ(VSystem::GetMenuBarHeight(false), GetMBarHeight());
  DisposeWindow(window);
}

}  // namespace
}  // namespace zv
