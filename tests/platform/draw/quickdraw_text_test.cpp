/*
 * Checks the measuring and drawing of text in a port: widths, font heights, pen movement, transfer
 * modes and smoothing. Most tests use the white 200 x 100 port of the fixture, measure a string
 * and compare that with the pixels found by DrawTestPixel, DrawTestText or InkColumns.
 */
#include "platform/draw/quickdraw_text.h"

#include <numeric>
#include <vector>

#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "tests/platform/draw/text_fixture.h"

namespace zv {
namespace {

using QuickDrawText = TextPortTest;

// The columns of the port that hold anything but white.
std::pair<int, int> InkColumns(CGrafPtr port) {
  // An empty port gives {200, -1}, so a negative second value means that no ink was found.
  int first = 200, last = -1;
  for (int h = 0; h < 200; ++h)
    for (int v = 0; v < 100; ++v)
      if (DrawTestPixel(port, h, v) != 0xFFFFFF)
        first = std::min(first, h), last = std::max(last, h);
  return {first, last};
}

TEST_F(QuickDrawText, WidthsOfPrefixesAddUpForAllCharacters) {
  std::vector<uint8_t> text(512);
  // The bytes wrap from 255 to 0, so each code occurs twice.
  std::iota(text.begin(), text.end(), uint8_t{0});
  for (int font : {0, 3, 20, 21, 22})
    for (int face : {kFacePlain, kFaceBold, kFaceItalic, kFaceCondense, kFaceExtend}) {
      TextFont(font);
      TextFace(face);
      // One more edge than characters: edge i lies before character i, and the last one after the
      // whole text.
      std::vector<int16_t> edges(text.size() + 1);
      MeasureText(static_cast<int16_t>(text.size()), text.data(), edges.data());
      EXPECT_EQ(edges[0], 0);
      for (size_t i = 0; i < text.size(); ++i) {
        // A character has to be as wide within the text as alone, so its neighbours can't change
        // its width.
        ASSERT_EQ(edges[i + 1] - edges[i], CharWidth(text[i]))
            << "font " << font << " code " << i % 256;
        ASSERT_EQ(edges[i + 1], TextWidth(text.data(), 0, static_cast<int>(i) + 1));
      }
    }
}

TEST_F(QuickDrawText, OnlyTwoCodesBelow32ShowAndATabIsABlank) {
  for (int code = 0; code < 32; ++code) {
    const bool shows = code == 17 || code == 18;
    // A tab is as wide as a blank and the other hidden codes have no width. 17 and 18 have to be
    // wider than 4.
    EXPECT_EQ(CharWidth(code), shows ? CharWidth(code) : code == 9 ? CharWidth(' ') : 0) << code;
    if (shows) {
      EXPECT_GT(CharWidth(code), 4);
    }
  }
}

TEST_F(QuickDrawText, HeightsAreThoseOfTheOldFonts) {
  struct {
    int font, size, ascent, descent;
  } constexpr kCases[] = {
      {0, 13, 13, 3}, {0, 11, 11, 2}, {3, 9, 9, 2}, {3, 12, 12, 3}, {4, 10, 10, 3}};
  for (const auto& c : kCases) {
    TextFont(c.font);
    TextSize(c.size);
    FontInfo info;
    GetFontInfo(&info);
    EXPECT_EQ(info.ascent, c.ascent) << c.font << " " << c.size;
    EXPECT_EQ(info.descent, c.descent) << c.font << " " << c.size;
    EXPECT_EQ(info.leading, 0);
    EXPECT_GE(info.widMax, CharWidth('W'));
  }
}

TEST_F(QuickDrawText, DrawingFillsTheMeasuredWidthAndMovesThePen) {
  MoveTo(20, 30);
  DrawString("HTML"_p);
  Point pen;
  GetPen(&pen);
  EXPECT_EQ(pen.h, 20 + StringWidth("HTML"_p));
  EXPECT_EQ(pen.v, 30);
  const auto [first, last] = InkColumns(fPort);
  // The H may start up to 2 columns after the pen, and the L may end up to 3 before the new pen
  // position, but no ink may lie outside the measured width.
  EXPECT_GE(first, 20);
  EXPECT_LE(first, 22);
  EXPECT_LT(last, pen.h);
  EXPECT_GE(last, pen.h - 3);
}

TEST_F(QuickDrawText, ExtraSpaceWidensBlanks) {
  const int plain = StringWidth("a b c"_p);
  // The amount is a 16.16 fixed-point number, so this adds 3 to each blank; two blanks make 6.
  SpaceExtra(3 << 16);
  EXPECT_EQ(StringWidth("a b c"_p), plain + 6);
  EXPECT_EQ(StringWidth("abc"_p), CharWidth('a') + CharWidth('b') + CharWidth('c'));
}

TEST_F(QuickDrawText, CopyModePaintsTheBackgroundBehindTheText) {
  const RGBColor yellow{0xFFFF, 0xFFFF, 0};
  RGBBackColor(&yellow);
  MoveTo(10, 30);
  DrawString("i i"_p);
  // This column lies in the blank between the letters. The usual mode leaves it white; copy mode
  // must fill it with yellow, but not the first column after the text.
  EXPECT_EQ(DrawTestPixel(fPort, 10 + CharWidth('i') + 1, 25), 0xFFFFFFu);
  TextMode(kSrcCopy);
  MoveTo(10, 30);
  DrawString("i i"_p);
  EXPECT_EQ(DrawTestPixel(fPort, 10 + CharWidth('i') + 1, 25), 0xFFFF00u);
  EXPECT_EQ(DrawTestPixel(fPort, 10 + StringWidth("i i"_p), 25), 0xFFFFFFu);
}

TEST_F(QuickDrawText, WithoutSmoothingOnlyTheForegroundIsUsed) {
  // The call returns the flags it replaces. They are put back below, where the second swap must
  // return this 0, and the same text must then contain intermediate shades.
  const uint32_t before = SwapQDTextFlags(0);
  MoveTo(10, 30);
  DrawString("Sample &@%"_p);
  for (char c : DrawTestText(fPort)) ASSERT_TRUE(c == '.' || c == '#' || c == '\n');
  EXPECT_EQ(SwapQDTextFlags(before), 0u);
  MoveTo(10, 60);
  DrawString("Sample &@%"_p);
  EXPECT_NE(DrawTestText(fPort).find('a'), std::string::npos);
}

TEST_F(QuickDrawText, ExclusiveOrTwiceLeavesTheImage) {
  TextMode(kSrcXor);
  for (int i = 0; i < 2; ++i) {
    MoveTo(10, 30);
    DrawString("Twice"_p);
    // The first round leaves ink and the second removes it.
    EXPECT_EQ(InkColumns(fPort).second < 0, i == 1);
  }
}

TEST(QuickDrawTextOnPages, ExclusiveOrInvertsThePaper) {
  const DrawTestPage page({0, 0, 40, 40});
  SetPort(page.Port());
  TextMode(kSrcXor);
  MoveTo(10, 30);
  DrawString("H"_p);
  EXPECT_NE(DrawTestText(page.Port()).find_first_not_of(".\n"), std::string::npos);
}

}  // namespace
}  // namespace zv
