/*
 * Draws check boxes, radio buttons and colour icons into a world 300 wide and 60 high and compares
 * the pixels. Marks are checked against a fresh drawing of the icon resource they should show, so
 * no picture has to be written out in the tests. Other tests compare direct drawing with a
 * replayed picture and check that an icon whose colours were changed for one drawing returns to
 * normal.
 */
#include "toolbox/screen/icons.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_icon.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class IconsTest : public testing::Test {
 protected:
  void SetUp() override {
    OpenTestResources();
    const Rect bounds{0, 0, 60, 300};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
    SetGWorld(port, nullptr);
    TextFont(kApplicationFont);
    TextSize(12);
  }
  void TearDown() override { DisposeGWorld(port); }
  static int16_t WidthOf(PView text) { return StringWidth(PStr<255>(text)); }
  std::string MarkAt(int left, int top) {
    Rect box;
    SetRect(&box, left, top, left + 12, top + 12);
    return DrawTestText(port, box);
  }
  std::string PictureOf(int16_t id) {
    // A corner to the right of all labels drawn by these tests, so that the reference doesn't
    // touch what is being compared. It is erased first because an icon can have clear parts that
    // would show the one before.
    const Rect place{48, 280, 60, 292};
    EraseRect(&place);
    const CIconHandle icon = GetCIcon(id);
    DrawColorIcon(place, icon);
    DisposeCIcon(icon);
    return MarkAt(280, 48);
  }
  bool IsWhite(const Rect& box) {
    return DrawTestText(port, box).find_first_not_of(".\n") == std::string::npos;
  }
  GWorldPtr port;
};

TEST_F(IconsTest, MarksStandLeftOfTheirLabels) {
  // The mark takes columns 4 to 16 and a gap of 4 follows, so the label starts at 20.
  const auto end = static_cast<int16_t>(20 + WidthOf("Paid"));
  DrawFramedTextWithIcon({0, 4, 20, 100}, "Paid", {.value = 1}, false);
  EXPECT_EQ(MarkAt(4, 4), PictureOf(131));
  EXPECT_TRUE(IsWhite({0, 16, 20, 20}));
  EXPECT_FALSE(IsWhite({0, 20, 20, end}));
  EXPECT_TRUE(IsWhite({0, end, 20, 100}));

  DrawFramedTextWithIcon({0, 104, 20, 200}, "Sent", {.value = 9, .hasThreeStates = true}, true);
  // With three states, a value that is neither 0 nor 1 gives the mixed mark, here 9.
  EXPECT_EQ(MarkAt(104, 4), PictureOf(132)) << "neither on nor off";
  // The label of this box starts at 104 + 16 = 120. Ink in the two columns before it can only come
  // from the frame.
  EXPECT_FALSE(IsWhite({0, 118, 20, 120})) << "the frame of the focus";

  DrawFramedText({40, 4, 60, 200}, "Yes", "No", false, true, false);
  EXPECT_EQ(MarkAt(4, 44), PictureOf(136));
  // The second mark follows the first label, which starts at 20, after a gap of 24.
  EXPECT_EQ(MarkAt(44 + WidthOf("Yes"), 44), PictureOf(137));
}

TEST_F(IconsTest, RadioButtonLooksTheSameWhereverItIsDrawn) {
  constexpr int16_t kRadioButtonOn = 135;
  const CIconHandle icon = GetCIcon(kRadioButtonOn);
  const Rect place{0, 0, 12, 12};
  DrawColorIcon(place, icon);
  const std::string drawn = DrawTestText(port, place);
  EXPECT_EQ(drawn.substr(0, 4), "....") << "its corners are clear";
  EXPECT_EQ(DrawTestPixel(port, 5, 5), 0u);

  const Rect frame{0, 0, 60, 300};
  const PicHandle picture = OpenPicture(&frame);
  DrawColorIcon({0, 50, 12, 62}, icon);
  ClosePicture();
  const Rect right{0, 50, 12, 62};
  // Replayed into the same frame it was recorded in, so nothing is scaled and the pixels must
  // match one for one.
  DrawPicture(picture, &frame);
  EXPECT_EQ(DrawTestText(port, right), drawn);
  KillPicture(picture);
  DisposeCIcon(icon);
}

TEST_F(IconsTest, ColoursOfAnIconChangeForOneDrawing) {
  const CIconHandle icon = GetCIcon(131);  // a field of white, the check mark black
  const Rect place{0, 0, 12, 12};
  constexpr int kField = 8, kMark = 3;
  // The flag chooses what turns mid grey: with true the black mark, with false the white field.
  EXPECT_EQ(DrawColorIconShaded(place, icon, true), 0);
  EXPECT_EQ(DrawTestPixel(port, kMark, 6), 0x7F7F7Fu);
  EXPECT_EQ(DrawColorIconShaded(place, icon, false), 0);
  EXPECT_EQ(DrawTestPixel(port, kField, 8), 0x7F7F7Fu);
  EXPECT_EQ(DrawColorIconEtched(place, icon), 0);
  EXPECT_EQ(DrawTestPixel(port, kMark, 6), 0x888888u);
  EXPECT_EQ(DrawTestPixel(port, kField, 8), 0xDDDDDDu);
  DrawColorIcon(place, icon);
  // The same icon handle is drawn plainly after three changed drawings. Its own colours must have
  // been put back each time, or grey would show here.
  EXPECT_EQ(DrawTestPixel(port, kField, 8), 0xFFFFFFu);
  EXPECT_EQ(DrawTestPixel(port, kMark, 6), 0u);
  DisposeCIcon(icon);
}

}  // namespace
}  // namespace zv
