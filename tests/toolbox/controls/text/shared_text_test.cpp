/*
 * Measures, shortens and draws text with a painter on an offscreen port, and checks the results as
 * widths, heights and rows of ink. The fixture makes the port and the painter anew for a test.
 * InkRows clears the port, draws one text and scans it row by row, so that placement can be
 * compared without knowing the font's exact shapes.
 */
#include "toolbox/controls/text/shared_text.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/fonts.h"

namespace zv {
namespace {

class SharedTextTest : public testing::Test {
 protected:
  void SetUp() override {
    // A Rect lists top, left, bottom, right, so this is 200 high and 240 wide. VRect below takes
    // left, top, width, height.
    const Rect bounds{0, 0, 200, 240};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
    painter = std::make_unique<VPainter>(port, true);
    painter->SetTextSize(12);
  }
  void TearDown() override {
    // The painter draws into the port and has to go before it.
    painter.reset();
    DisposeGWorld(port);
  }

  static VStr<255> Text(const char* characters) {
    VStr<255> text;
    text.FromCString(characters);
    return text;
  }
  int32_t WidthOf(const char* text, const VRect& rect, const TextInRect& how = {}) {
    int32_t width, height;
    MeasureStyledTextInRect(painter.get(), Text(text), rect, how, width, height);
    return width;
  }
  // The rows that have ink, from the first to behind the last.
  std::pair<int, int> InkRows(const VRect& rect, const TextInRect& how, const char* text = "xxx") {
    // The port must be the current one, because EraseRect works on whichever port that is.
    StPort current(port);
    const Rect all{0, 0, 200, 240};
    EraseRect(&all);
    DrawTextValueInRect(painter.get(), Text(text), rect, how);
    int first = -1, last = -1;
    for (int row = 0; row < 200; ++row) {
      const Rect line{static_cast<int16_t>(row), 0, static_cast<int16_t>(row + 1), 240};
      // A row of nothing but dots has no ink. If that holds for the whole port, the result is {-1,
      // -1}.
      if (DrawTestText(port, line).find_first_not_of(".\n") == std::string::npos) continue;
      if (first < 0) first = row;
      last = row + 1;
    }
    return {first, last};
  }

  GWorldPtr port = nullptr;
  std::unique_ptr<VPainter> painter;
};

TEST_F(SharedTextTest, WrapsWhereThereIsRoom) {
  const char* text = "several words that need more than one line";
  int32_t width, height;
  MeasureStyledTextInRect(painter.get(), Text(text), VRect(0, 0, 100, 18), {}, width, height);
  // A box 18 high has no room for a second line, so the text stays on one and runs past the 100.
  EXPECT_GT(width, 100);
  const int32_t oneLine = height;
  MeasureStyledTextInRect(painter.get(), Text(text), VRect(0, 0, 100, 60), {}, width, height);
  EXPECT_LE(width, 100);
  EXPECT_GE(height, 2 * oneLine);
  EXPECT_GT(WidthOf(text, VRect(0, 0, 100, 60), {.singleLine = true}), 100);
}

TEST_F(SharedTextTest, ShortensToTheWidth) {
  const VRect rect(0, 0, 80, 16);
  EXPECT_LE(WidthOf("a text that is much too long", rect, {.truncates = true}), 80);
  VStr<255> text = Text("a text that is much too long");
  TruncateTextToWidth(painter.get(), text, 80);
  EXPECT_TRUE(text.EndsWith(Text("...")));
  // Measured in a box of 500, so that the box itself can't be what limits the width.
  EXPECT_LE(WidthOf(ByteView(text).operator std::string_view().data(), VRect(0, 0, 500, 16)), 80);
  TruncateTextToWidth(painter.get(), text = Text("wide"), 1);
  // One character stays in front of the dots even where the result is wider than asked.
  EXPECT_TRUE(text.EqualsCString("w..."));
}

TEST_F(SharedTextTest, PlacesTheTextVertically) {
  const auto [top, topEnd] = InkRows(VRect(0, 0, 100, 100), {});
  const auto [middle, middleEnd] = InkRows(VRect(0, 0, 100, 100), {.vertical = kAlignCenter});
  const auto [bottom, bottomEnd] = InkRows(VRect(0, 0, 100, 100), {.vertical = kAlignEnd});
  int32_t width, height;
  MeasureStyledTextInRect(painter.get(), Text("xxx"), VRect(0, 0, 100, 100), {}, width, height);
  // The same letters are drawn in both cases, so the difference of their first rows is the
  // distance the line was moved.
  EXPECT_EQ(bottom - top, 100 - height);
  EXPECT_EQ(middle - top, (100 - height) / 2 + 1);
  const auto [single, singleEnd] = InkRows(VRect(0, 50, 100, 20), {.singleLine = true});
  EXPECT_EQ(single - top, 50 + 10 - height / 2 - 1);
}

// In the middle of the whole text stood halves of others, or one that wasn't the first.
TEST_F(SharedTextTest, ShowsTheFirstLineWhereOthersHaveNoRoom) {
  constexpr TextInRect kOneLine{.singleLine = true};
  const VRect low(0, 50, 100, 20), high(0, 50, 100, 30);
  for (const char* text : {"xxx\rXXX", "xxx\rXXX\rXXX", "xxx\r", "\r \rxxx\rXXX"})
    EXPECT_EQ(InkRows(low, kOneLine, text), InkRows(low, kOneLine));
  // Ten more rows are enough for both lines, and their ink together is taller than one line of
  // size 12.
  const auto [first, last] = InkRows(high, kOneLine, "xxx\rXXX");
  EXPECT_GT(last - first, 12) << "two lines have room";
}

}  // namespace
}  // namespace zv
