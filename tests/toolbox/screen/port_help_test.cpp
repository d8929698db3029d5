/*
 * Checks the helpers that fit text into a width, choose fonts, cut the clip and draw the version
 * line, in a world 200 wide and 40 high. The world is made the current port with the application
 * font at 12 points, which the helpers take from there. How much text was drawn is judged by the
 * way the pen moved, and the other drawing by its pixels.
 */
#include "toolbox/screen/port_help.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

class PortHelpTest : public testing::Test {
 protected:
  void SetUp() override {
    const Rect bounds{0, 0, 40, 200};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
    SetGWorld(port, nullptr);
    SetTextFont(kApplicationFont);
    TextSize(12);
  }
  void TearDown() override { DisposeGWorld(port); }

  // How far the pen went.
  int Drawn(std::string_view text, int32_t width) {
    // Starting at 10, the pen ends behind the last letter drawn, so the difference is the width of
    // what was really drawn.
    MoveTo(10, 20);
    DrawTextFitting(text, width);
    Point pen;
    GetPen(&pen);
    return pen.h - 10;
  }
  static int WidthOf(std::string_view text) {
    return TextWidth(text.data(), 0, static_cast<int>(text.size()));
  }

  GWorldPtr port;
};

TEST_F(PortHelpTest, LongTextsEndInDots) {
  const std::string_view text = "Customers";
  const int whole = WidthOf(text);
  EXPECT_EQ(Drawn(text, whole + 1), whole);
  EXPECT_LT(Drawn(text, whole), whole) << "it has to be narrower than the room";
  // As many letters are kept as leave room for the dots. One pixel more than the shortened text is
  // needed, as it too must be narrower than the room.
  EXPECT_EQ(Drawn(text, WidthOf("Cu...") + 1), WidthOf("Cu..."));
  // When not even the dots fit, nothing is drawn and the pen stays. Zero and negative widths end
  // the same way.
  for (const int32_t tooNarrow : {WidthOf("..."), 1, 0, -5}) EXPECT_EQ(Drawn(text, tooNarrow), 0);
  EXPECT_EQ(Drawn("", 50), 0);
}

TEST_F(PortHelpTest, StandInFontsBecomeRealOnes) {
  EXPECT_EQ(GetPortTextFont(port), GetAppFont());
  SetTextFont(kSystemFont);
  EXPECT_EQ(GetPortTextFont(port), GetSysFont());
  SetTextFont(22);
  EXPECT_EQ(GetPortTextFont(port), 22);
}

TEST_F(PortHelpTest, ClipsToBothRegionAndRectangle) {
  const RgnHandle region = NewRgn();
  // The region's sides come as left, top, right, bottom, but the rectangle's as top, left, bottom,
  // right. They share row 1, columns 2 and 3.
  SetRectRgn(region, 0, 0, 4, 2);
  ClipToRect(region, {1, 2, 9, 9});
  const Rect all{0, 0, 40, 200};
  PaintRect(&all);
  EXPECT_EQ(DrawTestText(port, {0, 0, 3, 5}), ".....\n..##.\n.....\n");
  DisposeRgn(region);
}

TEST_F(PortHelpTest, OnlyTrialVersionsSaySo) {
  const Rect all{0, 0, 40, 200};
  const uint64_t white = DrawTestHash(port, all);
  gSettings.applicationVersion = 0x06050000;
  DrawVersionLine();
  EXPECT_EQ(DrawTestHash(port, all), white);
  // Differs from the version before in its top four bits alone, so those make the line appear. The
  // cast is there because the number is too large for a signed 32-bit literal.
  gSettings.applicationVersion = static_cast<int32_t>(0xB6050000);
  DrawVersionLine();
  EXPECT_NE(DrawTestHash(port, all), white);
  // The line must leave the port's text face as it was, or later text would change its style.
  EXPECT_EQ(GetPortTextFace(port), kFacePlain);
}

}  // namespace
}  // namespace zv
