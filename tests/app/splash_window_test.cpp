/*
 * Opens the splash window in a test setup and checks what it draws, that clicks go past it, and
 * that it closes. SetUp starts the user interface and opens the test resources before a test runs,
 * as the window depends on both. ShowsMark then judges the drawing by two pixels. The second test
 * adds a resource first, and no window may come up.
 */
#include "app/splash_window.h"

#include <gtest/gtest.h>

#include "lang/interp/scheduler/window_table.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

class Splash : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    OpenTestResources();
  }

  static bool ShowsMark() {
    const StPort port(GetWindowPort(GetSplashWindow()));
    RGBColor mark, ground;
    GetCPixel(200, 55, &mark);
    GetCPixel(10, 10, &ground);
    // Colours have 16 bits here. The mark must have over 0x4000, a quarter of the range, more blue
    // than red, and the ground must be nearly full in red, so slight differences in drawing don't
    // matter.
    return mark.blue > mark.red + 0x4000 && ground.red > 0xF000;
  }
};

TEST_F(Splash, ShowsTheMarkAndLetsClicksThrough) {
  OpenSplashWindow();
  const WindowRef window = GetSplashWindow();
  ASSERT_TRUE(window);
  EXPECT_TRUE(ShowsMark());
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/splash.png");
  // Drawing once more by the window's own update function must give the same picture.
  FindWindowEntry(window)->update.function(window, nullptr);
  EXPECT_TRUE(ShowsMark());

  const Rect bounds = GetWindowGlobalBounds(window);
  WindowRef hit = nullptr;
  // The point is the one where ShowsMark looks for the mark, now in global coordinates, so the
  // click would surely hit the window if it took clicks.
  FindWindow({static_cast<int16_t>(bounds.top + 55), static_cast<int16_t>(bounds.left + 200)},
             &hit);
  EXPECT_NE(hit, window);

  // Closing twice must do no harm: the second call finds no window.
  CloseSplashWindow();
  CloseSplashWindow();
  EXPECT_FALSE(IsValidWindowPtr(window));
}

TEST_F(Splash, AResourceTurnsItOff) {
  // It is there with no content at all, so its presence alone decides.
  AddResource(NewHandle(0), "SCSS"_4, 1, nullptr);
  OpenSplashWindow();
  EXPECT_FALSE(GetSplashWindow());
}

}  // namespace
}  // namespace zv
