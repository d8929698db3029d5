/*
 * Opens windows in a test process and reads back, through window and control calls, how the shell
 * set them up. The fixture adopts an internal process before each test, and one helper opens the
 * windows with the same content rectangle. Stacking matters to several tests: a new window lies in
 * front, and selecting another one changes which is active and which palettes show.
 */
#include "shell/app_window.h"

#include "lang/interp/process/task_user.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_events.h"
#include "shell/control_helpers.h"
#include "shell/design_windows.h"
#include "tests/shell/shell_fixture.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

class WindowsTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    AdoptProcess("Test", kInternalProcess);
  }

  static WindowRef Open(int16_t type, bool closeBox = false) {
    return CreateAppWindow(
        {.content = {100, 100, 200, 300}, .type = type, .closeBox = closeBox, .show = true});
  }
};

TEST_F(WindowsTest, TypesOfTheLanguageChooseClassAndBoxes) {
  constexpr uint32_t kBoxes = kWindowCloseBox | kWindowResizable | kWindowFullZoom;
  const struct {
    int16_t type;
    uint32_t windowClass, boxes;
    int32_t kind;
  } cases[] = {
      {0, kDocumentWindow, kWindowCloseBox | kWindowResizable, kDocumentKind},
      {8, kDocumentWindow, kBoxes, kDocumentKind},
      {1, kModalWindow, 0, kModalKind},
      {5, kMovableModalWindow, 0, kModalKind},
      {1986, kFloatingWindow, kWindowCloseBox | kWindowResizable, kFloatingKind},
      {728, kFloatingWindow, kWindowCloseBox | kWindowFullZoom, kFloatingKind},
  };
  for (const auto& example : cases) {
    // A close box is asked for in each case, so the 0 of the modal types shows that the type
    // overrules the request.
    const WindowRef window = Open(example.type, true);
    uint32_t windowClass = 0, attributes = 0;
    GetWindowClass(window, &windowClass);
    GetWindowAttributes(window, &attributes);
    EXPECT_EQ(windowClass, example.windowClass) << example.type;
    EXPECT_EQ(attributes & kBoxes, example.boxes) << example.type;
    EXPECT_EQ(GetWindowEntryKind(window), example.kind) << example.type;
    CloseProcessWindow(window);
  }
}

TEST_F(WindowsTest, OneWindowUsesUpTheIcon) {
  constexpr int16_t kPlainBox = 2;  // which has no title bar
  // The icon counts as used even by a box that can't show it, so it doesn't turn up on a later
  // window.
  SetNextWindowProxyIcon(205);
  Open(kPlainBox);
  EXPECT_EQ(GetNextWindowProxyIcon(), 0);
}

TEST_F(WindowsTest, ZoomingStopsAtTheMaxima) {
  const WindowRef window = Open(8);
  // The content starts 200 wide and 100 high. 400 limits the width, but a height of 0 sets no
  // limit: it grows past 500 while the bottom stays within 600, so the top must move above 100.
  ResizeAppWindow(window, kInZoomOut, 400, 0);
  const Rect content = GetWindowGlobalBounds(window);
  EXPECT_EQ(content.right - content.left, 400);
  EXPECT_GT(content.bottom - content.top, 500);
  EXPECT_LE(content.bottom, 600);
}

TEST_F(WindowsTest, WindowsOfMethodsCoverTheForm) {
  const WindowRef form = Open(0), stacked = Open(0);
  // Being listed with the current task is what makes a window a stacked dialog; the form is not
  // listed, so it isn't one even when it is in front.
  CurrentTaskUser()->windows.push_back({stacked});
  EXPECT_TRUE(IsFrontStackedDialogWindow(stacked));
  EXPECT_TRUE(IsFormWindowBehindProcessDialog(form));
  SelectWindowEntry(form);
  EXPECT_FALSE(IsFormWindowBehindProcessDialog(form));
  EXPECT_FALSE(IsFrontStackedDialogWindow(form));
}

TEST_F(WindowsTest, PalettesShowWithTheirKindOfWindow) {
  const WindowRef palette = Open(1984), method = Open(0), form = Open(0);
  RegisterDesignWindow(palette, "ObjL"_4, static_cast<int32_t>("FORM"_4));
  RegisterDialogWindow(method, "PROC"_4);
  RegisterDialogWindow(form, "FORM"_4);
  const auto bringToFront = [](WindowRef window) {
    SelectWindowEntry(window);
    UpdateDesignWindowVisibility();
  };
  const auto wait = [] {
    // Hiding is delayed: the update right after the selection leaves the palette visible, and the
    // one after the clock has moved on hides it.
    TestAdvance(15);
    UpdateDesignWindowVisibility();
  };
  bringToFront(method);
  EXPECT_TRUE(IsWindowVisible(palette));  // for a moment yet
  wait();
  EXPECT_FALSE(IsWindowVisible(palette));
  bringToFront(form);
  wait();
  EXPECT_TRUE(IsWindowVisible(palette));

  SetWindowEntryKey(static_cast<int32_t>("FORM"_4), static_cast<int32_t>("PROC"_4));
  bringToFront(form);
  wait();
  EXPECT_FALSE(IsWindowVisible(palette));
}

TEST_F(WindowsTest, ScrollBarsLieAlongTheList) {
  const WindowRef window = Open(0);
  const Rect nowhere{};
  // The bar starts with empty bounds, so its later place can come from the fitting alone.
  const ControlRef bar = NewControl(window, &nowhere, PStr<1>(), true, 0, 0, 10, kScrollBarProc, 0);
  // The list gives up the width of the bar at its right edge. With a bar 15 wide, the list would
  // end at 185 and the bar reach from 185 to 200.
  const Rect list = FitListControlToWindow({0, 0, 100, 200}, bar, nullptr);
  Rect bounds;
  GetControlBounds(bar, &bounds);
  EXPECT_EQ(list.right, 200 - GetScrollBarWidth());
  EXPECT_EQ(bounds, (Rect{0, list.right, list.bottom, 200}));

  Open(0);  // it is no longer the active one
  HiliteControlKeepVisible(bar, true);
  EXPECT_EQ(GetControlHilite(bar), kInactivePart);
  EXPECT_TRUE(IsControlVisible(bar));
}

TEST_F(WindowsTest, AnAreaCountsWhereTheButtonIsReleased) {
  // The content begins at 100, 100 on the screen, so the press at 110, 110 is 10, 10 in the port.
  // A release at 115 is 15 and inside the area, one at 150 is 50 and outside.
  const StPort port(GetWindowPort(Open(0)));
  const auto track = [](Point to) {
    UiDrag({110, 110}, to);
    EventRecord press;
    while (!WaitNextEvent(EventMaskOf(kMouseDown), &press, 1, nullptr)) continue;
    return TrackInvertedRect({10, 10}, {0, 0, 20, 20});
  };
  EXPECT_TRUE(track({115, 115}));
  EXPECT_FALSE(track({150, 150}));
}

}  // namespace
}  // namespace zv
