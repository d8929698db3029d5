/*
 * Checks at which distance palettes snap to the screen and to each other, and that document
 * windows don't. SnapWindow changes the content rectangle it is given, so the helpers build one at
 * a chosen distance and measure what has become of it. Distances count from the window's frame,
 * not its content.
 */
#include "shell/window_snapping.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_events.h"
#include "tests/platform/ui/ui_fixture.h"

namespace zv {
namespace {

class WindowSnapping : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    window = ShowNew({200, 200, 300, 400}, kFloatingWindow);
    SetWindowKind(window, kApplicationKind);
    GetWindowStructureWidths(window, &frame);
  }

  // How far the left edge ends from that of the screen, when the user brings it this near.
  int DragTo(int distance) {
    Rect content{200, 0, 300, 200};
    // Adding the frame's width puts the outer edge, not the content, at the distance.
    OffsetRect(&content, static_cast<int16_t>(distance + frame.left), 0);
    SnapWindow(window, kBoundsUserDrag, content);
    EXPECT_EQ(content.right - content.left, 200);
    return content.left - frame.left;
  }

  WindowRef window = nullptr;
  Rect frame{};
};

TEST_F(WindowSnapping, DraggedPalettesStopAtTheScreen) {
  // 16 is the last distance that snaps, on either side of the edge; 17 stays.
  EXPECT_EQ(DragTo(16), 0);
  EXPECT_EQ(DragTo(-16), 0);
  EXPECT_EQ(DragTo(17), 17);
  Rect content{200, 16, 300, 200};
  EXPECT_FALSE(SnapWindow(window, 0, content));  // the program itself moves it
}

TEST_F(WindowSnapping, DocumentsStandWhereTheUserPutsThem) {
  window = ShowNew({200, 200, 300, 400});
  SetWindowKind(window, kApplicationKind);
  // Measured again, as this kind of window may have another frame.
  GetWindowStructureWidths(window, &frame);
  EXPECT_EQ(DragTo(16), 16);
}

TEST_F(WindowSnapping, ResizedPalettesMeetOthers) {
  const WindowRef palette = ShowNew({100, 500, 400, 600}, kFloatingWindow);
  Rect outer;
  GetWindowBounds(palette, kWindowStructureRgn, &outer);
  const auto resize = [&](int gap) {
    Rect content{200, 200, 300, 0};
    // Leaves the gap between the two frames: 8 is closed, 9 stays.
    content.right = static_cast<int16_t>(outer.left - frame.right - gap);
    SnapWindow(window, kBoundsUserResize, content);
    EXPECT_EQ(content.left, 200);
    return outer.left - frame.right - content.right;
  };
  EXPECT_EQ(resize(8), 0);
  EXPECT_EQ(resize(9), 9);
}

}  // namespace
}  // namespace zv
