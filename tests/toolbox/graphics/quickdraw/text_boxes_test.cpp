/*
 * Measures, wraps, draws and highlights text and pictures in a world 200 wide and 100 high, then
 * checks the outcome by its numbers or by the pixels left behind. The fixture sets the application
 * font at 12 points and works out the height of a line from it, so expected sizes follow the font
 * instead of being fixed. Further tests cover caret moves in an edit field and the scopes that
 * restore the clip and the font of a port.
 */
#include "toolbox/graphics/quickdraw/text_boxes.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/graphics/quickdraw/caret_moves.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

class TextBoxesTest : public testing::Test {
 protected:
  void SetUp() override {
    const Rect bounds{0, 0, 100, 200};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
    SetGWorld(port, nullptr);
    SetTextFont(kApplicationFont);
    TextSize(12);
    GetFontInfo(&font);
    lineHeight = font.ascent + font.descent + font.leading;
  }
  void TearDown() override { DisposeGWorld(port); }

  static int32_t WidthOf(std::string_view text) {
    return TextWidth(text.data(), 0, static_cast<int>(text.size()));
  }
  // Bounds of what isn't white.
  Rect Drawn() {
    // The text has 100 rows of 200 letters, each ended by a line feed, hence the step of 201: the
    // pixel at v 2, h 5 is letter 407.
    const std::string text = DrawTestText(port);
    // Starts inside out so that the first pixel found sets all four sides. If nothing was drawn,
    // left and top stay at INT16_MAX.
    Rect found{INT16_MAX, INT16_MAX, 0, 0};
    for (int16_t v = 0; v < 100; ++v) {
      for (int16_t h = 0; h < 200; ++h) {
        if (text[v * 201 + h] == '.') continue;
        found.left = std::min(found.left, h);
        found.right = std::max<int16_t>(found.right, h + 1);
        found.top = std::min(found.top, v);
        found.bottom = std::max<int16_t>(found.bottom, v + 1);
      }
    }
    // Wipes the world so that the next call measures its own drawing alone.
    const Rect all{0, 0, 100, 200};
    EraseRect(&all);
    return found;
  }

  GWorldPtr port = nullptr;
  FontInfo font{};
  int32_t lineHeight = 0;
};

TEST_F(TextBoxesTest, BreaksAtBlanksElseInsideWords) {
  EXPECT_EQ(FindLineBreak("", 50), 0);
  EXPECT_EQ(FindLineBreak("one two", WidthOf("one two") + 1), 7);
  // There is room for "one tw", but the break goes back to the blank at 3. Without a blank, as in
  // the next case, as many letters as fit are taken.
  EXPECT_EQ(FindLineBreak("one two", WidthOf("one tw")), 3);
  EXPECT_EQ(FindLineBreak("unbroken", WidthOf("unbr") + 1), 4);
  // At least one letter is taken even when none fits. A caller that loops over the lines would
  // otherwise never get on.
  EXPECT_EQ(FindLineBreak("W", 1), 1);
  EXPECT_EQ(FindLineBreak("WWW", 0), 1);
  // Longer than a 16-bit count can hold, so the search has to work with wider numbers.
  const std::string endless(100000, 'x');
  EXPECT_GT(FindLineBreak(endless, 50), 1);
}

TEST_F(TextBoxesTest, MeasuresWrappedLines) {
  const int32_t width = WidthOf("three") + 2;
  const TextLinesSize size = MeasureTextLines("one\r\rthree three", width);
  // The five lines are "one", an empty one, "three", the blank alone and "three". The blank and
  // the second word together are wider than the two spare pixels allow.
  EXPECT_EQ(size.height, 5 * lineHeight) << "the blank after a break takes a line";
  EXPECT_EQ(size.lineHeight, lineHeight);
  EXPECT_EQ(MeasureTextLines("one", 0).height, 0);
}

TEST_F(TextBoxesTest, AlignsEachLine) {
  const Rect box{10, 10, 90, 110};
  DrawTextInBox("one", box, kJustifyLeft);
  const Rect left = Drawn();
  EXPECT_NEAR(left.left, 11, 2);
  DrawTextInBox("one", box, kJustifyCenter);
  const Rect middle = Drawn();
  // The box runs from 10 to 110, so its middle is 60.
  EXPECT_NEAR((middle.left + middle.right) / 2, 60, 2);
  DrawTextInBox("one", box, kJustifyRight);
  EXPECT_NEAR(Drawn().right, 110, 2);

  DrawTextInBox("one\r\rone", box, kJustifyLeft);
  // An empty line stands between the two words, so the last one ends two line heights below the
  // single line.
  EXPECT_NEAR(Drawn().bottom - left.bottom, 2 * lineHeight, 1);
}

TEST_F(TextBoxesTest, CutsTheLineOfALowBox) {
  // Exactly one line high: text that would wrap has no second line to go to and must end at the
  // right edge.
  const Rect box{10, 10, static_cast<int16_t>(10 + lineHeight), 60};
  DrawTextInBox("much longer than the box", box, kJustifyLeft);
  const Rect drawn = Drawn();
  EXPECT_LE(drawn.right, 62);
  EXPECT_LE(drawn.bottom, 10 + lineHeight);
}

TEST_F(TextBoxesTest, MovesTheCaretByWordsAndLines) {
  const Rect box{0, 0, 100, 200};
  const TEHandle field = TENew(&box, &box);
  const std::string_view text = "one, two  \rthree";
  TESetText(text.data(), static_cast<int32_t>(text.size()), field);
  const TERec& record = **field;
  // The offsets are: "one" 0 to 2, comma 3, blank 4, "two" 5 to 7, blanks 8 and 9, return 10,
  // "three" 11 to 15. From 10 the move left skips both blanks and stops at the start of "two".
  EXPECT_EQ(TEWordLeft(10, record), 5);
  EXPECT_EQ(TEWordLeft(5, record), 3) << "the comma";
  EXPECT_EQ(TEWordLeft(3, record), 0);
  EXPECT_EQ(TEWordRight(0, record), 3);
  EXPECT_EQ(TEWordRight(4, record), 8);
  EXPECT_EQ(TEWordRight(16, record), 16);
  EXPECT_EQ(TECharLeft(0, record), 0);
  EXPECT_EQ(TECharRight(16, record), 16);
  EXPECT_EQ(TELineBoundary(record, false, 7), 0);
  // The end of the first line is counted behind its return, which is also where the second line
  // starts.
  EXPECT_EQ(TELineBoundary(record, true, 7), 11);
  EXPECT_EQ(TELineBoundary(record, false, 13), 11);
  EXPECT_EQ(TELineBoundary(record, true, 13), 11);
  TEDispose(field);
}

TEST_F(TextBoxesTest, PortScopesPutBackWhatTheyFound) {
  const Rect clip{0, 0, 50, 50}, both{10, 10, 50, 50};
  ClipRect(&clip);
  const OwnedRegion region = MakeRegion();
  Rect bounds;
  {
    ClipSaver saver;
    saver.ClipTo(Rect{40, 40, 80, 80});
    // Each call cuts the clip found at the start, not the one left by the call before. Within 0 to
    // 50 this gives 10 to 50; if the cuts added up, 40 to 50 would be left.
    saver.ClipTo(Rect{10, 10, 80, 80});
    GetClip(region.get());
    GetRegionBounds(region.get(), &bounds);
    EXPECT_TRUE(EqualRect(&bounds, &both));
    const FontSaver fontSaver;
    TextSize(30);
  }
  GetClip(region.get());
  GetRegionBounds(region.get(), &bounds);
  EXPECT_TRUE(EqualRect(&bounds, &clip));
  EXPECT_EQ(GetPortTextSize(port), 12);
}

TEST_F(TextBoxesTest, HighlightsOnlyWhereTheBackgroundShows) {
  const Rect box{10, 10, 30, 30};
  EXPECT_TRUE(RectShowsBackOrHiliteColor(box));
  InvertRectHilite(box);
  // The highlighted box still counts as background, which is what allows the second inversion to
  // take the highlight off again.
  EXPECT_TRUE(RectShowsBackOrHiliteColor(box));
  EXPECT_NE(DrawTestPixel(port, 15, 15), 0xFFFFFFu);
  InvertRectHilite(box);
  EXPECT_EQ(DrawTestPixel(port, 15, 15), 0xFFFFFFu);
  PaintRect(&box);
  EXPECT_FALSE(RectShowsBackOrHiliteColor(box));
}

TEST_F(TextBoxesTest, TilesPictures) {
  const Rect frame{0, 0, 4, 4}, dot{0, 0, 2, 2};
  const PicHandle picture = OpenPicture(&frame);
  PaintRect(&dot);
  ClosePicture();
  const Rect whole{0, 0, 100, 200};
  PaintRect(&whole);
  DrawPictureTransparent(picture, Rect{10, 10, 20, 17}, false);
  // Tiles start at the corner of the target, at 10, and repeat every 4 pixels. The second one is
  // cut at column 17 and shows three columns. The part of the picture that was never painted
  // arrives as white and covers the black.
  EXPECT_EQ(DrawTestText(port, Rect{9, 9, 16, 19}),
            "##########\n###..##.##\n###..##.##\n#.......##\n"
            "#.......##\n###..##.##\n###..##.##\n");
  KillPicture(picture);
}

}  // namespace
}  // namespace zv
