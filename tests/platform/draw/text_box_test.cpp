/*
 * Checks the bounds that TXNDrawUnicodeTextBox reports and the place and colour of what it draws.
 * Measure asks for bounds only, and the expected widths come from WidthOf, which uses the font of
 * the port. The comparisons therefore need the port and fStyle to agree on font and size.
 */
#include "platform/draw/text_box.h"

#include <string>

#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "tests/platform/draw/text_fixture.h"

namespace zv {
namespace {

class TextBox : public TextPortTest {
 protected:
  int WidthOf(const char* text) const { return TextWidth(text, 0, static_cast<int>(strlen(text))); }
  // The box is passed by value: the call replaces it with the bounds of the text, and the caller's
  // own box stays as it was.
  Rect Measure(std::u16string_view text, Rect box, double flushness, bool noWrap = true) const {
    TXNDrawUnicodeTextBox(text, &box, &fStyle,
                          {.flushness = flushness, .noWrap = noWrap, .measureOnly = true});
    return box;
  }

  TextStyle fStyle{.font = kSystemFont, .size = 12};
};

TEST_F(TextBox, BoundsFlushLikeTheText) {
  const int width = WidthOf("Total");
  FontInfo font;
  GetFontInfo(&font);
  const int height = font.ascent + font.descent + font.leading;

  const Rect left = Measure(u"Total", {0, 0, 32767, 32767}, 0);
  EXPECT_EQ(left, (Rect{0, 0, int16_t(height), int16_t(width)}));
  // In an empty box the text hangs from the point 0. Flushness 1 puts its right edge there, so its
  // left edge is at -width.
  const Rect right = Measure(u"Total", {}, 1);
  EXPECT_EQ(right, (Rect{0, int16_t(-width), int16_t(height), 0}));
  const Rect center = Measure(u"Total", {}, 0.5);
  EXPECT_EQ(center.right - center.left, width);
  // An odd width can't be halved evenly: 31 might give -15 and 16, whose sum is 1.
  EXPECT_NEAR(center.left + center.right, 0, 1);

  // The box is 40 wide, from 20 to 60, and has to give one line for each word.
  const Rect wrapped = Measure(u"one two three", {10, 20, 90, 60}, 1, false);
  EXPECT_EQ(wrapped.right, 60);
  EXPECT_EQ(wrapped.top, 10);
  EXPECT_EQ(wrapped.bottom, 10 + 3 * height);
}

TEST_F(TextBox, UnderlineCountsAllBlanksButTheLast) {
  EXPECT_EQ(Measure(u"12  ", {}, 0).right, WidthOf("12"));
  fStyle.face = kFaceUnderline;
  EXPECT_EQ(Measure(u"12  ", {}, 0).right, WidthOf("12 "));
  const Rect right = Measure(u"12  ", {}, 1);
  EXPECT_EQ(right.right, 0);
  EXPECT_EQ(right.left, -WidthOf("12 "));
}

TEST_F(TextBox, DrawsInItsPlaceAndColourEachTime) {
  const int width = WidthOf("HHH");
  for (const RGBColor color : {RGBColor{0xFFFF, 0, 0}, RGBColor{0, 0, 0xFFFF}}) {
    fStyle.color = color;
    Rect box{40, 0, 60, 200};
    TXNDrawUnicodeTextBox(u"HHH", &box, &fStyle, {.flushness = 1, .noWrap = true, .keepBox = true});
    EXPECT_EQ(box, (Rect{40, 0, 60, 200}));
    const std::string drawn = DrawTestText(fPort);
    EXPECT_EQ(drawn.find('#'), std::string::npos);
    // Flush right, the text starts at 200 - width, so this column should hit the stem of the first
    // H and the one tested last lies just before it. The blue text goes over the red, so the
    // second round also shows that the new colour wins.
    const uint32_t stem = DrawTestPixel(fPort, 200 - width + 1, 48);
    EXPECT_GT(color.red ? stem >> 16 : stem & 0xFF, color.red ? stem & 0xFF : stem >> 16);
    EXPECT_EQ(DrawTestPixel(fPort, 200 - width - 1, 48), 0xFFFFFFu);
  }
}

}  // namespace
}  // namespace zv
