/*
 * Compares theme text calls with plain QuickDraw measurements and with the pixels drawn, in the
 * port that the base fixture provides.
 */
#include "platform/ui/theme_text.h"

#include "platform/base/core_foundation.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "tests/platform/draw/text_fixture.h"

namespace zv {
namespace {

class ThemeText : public TextPortTest {
 protected:
  static CFOwned<CFString> Text(std::u16string_view text) {
    return CFStringCreateWithCharacters(text.data(), static_cast<int32_t>(text.size()));
  }
  static Point SizeOf(const CFString* text, int16_t width = 0) {
    // Carries the wrapping width in and the measured size out; a width of 0 turns wrapping off.
    Point size{0, width};
    GetThemeTextDimensions(text, kThemeSystemFont, kThemeStateActive, width > 0, &size, nullptr);
    return size;
  }
};

TEST_F(ThemeText, DimensionsAreThoseOfTheWrappedLines) {
  const auto text = Text(u"one two three");
  Point size;
  int16_t baseline;
  GetThemeTextDimensions(text.get(), kThemeSystemFont, kThemeStateActive, false, &size, &baseline);
  // Gives the port the size that the system font is expected to have, so that TextWidth and
  // GetFontInfo can serve as the measure.
  TextSize(13);
  FontInfo font;
  GetFontInfo(&font);
  EXPECT_EQ(size.h, TextWidth("one two three", 0, 13));
  EXPECT_EQ(size.v, font.ascent + font.descent + font.leading);
  EXPECT_EQ(baseline, -(font.descent + font.leading));

  // One point too narrow for the whole, so "three" wraps; the space at the break doesn't count.
  const Point wrapped = SizeOf(text.get(), static_cast<int16_t>(size.h - 1));
  EXPECT_EQ(wrapped.v, 2 * size.v);
  EXPECT_EQ(wrapped.h, TextWidth("one two", 0, 7));
}

TEST_F(ThemeText, TruncatesToWhatFitsWithAnEllipsis) {
  const auto text = Text(u"A title that is too long");
  const int16_t whole = SizeOf(text.get()).h;
  // Set to the wrong answer, so the call has to write it.
  Boolean truncated = true;
  TruncateThemeText(text.get(), kThemeSystemFont, kThemeStateActive, whole, &truncated);
  EXPECT_FALSE(truncated);
  EXPECT_EQ(text->text, u"A title that is too long");

  // Shortens the string itself, so the checks below read the same text.
  TruncateThemeText(text.get(), kThemeSystemFont, kThemeStateActive,
                    static_cast<int16_t>(whole / 2), &truncated);
  EXPECT_TRUE(truncated);
  EXPECT_TRUE(text->text.starts_with(u"A title") && text->text.ends_with(u"…"));
  EXPECT_LE(SizeOf(text.get()).h, whole / 2);
  EXPECT_GT(SizeOf(text.get()).h, whole / 2 - 15) << "as much as fits";
}

TEST_F(ThemeText, DrawsInTheForegroundColourAlignedInTheBox) {
  const RGBColor red{0xFFFF, 0, 0};
  RGBForeColor(&red);
  const auto text = Text(u"H");
  const int width = SizeOf(text.get()).h;
  const Rect box{10, 20, 60, 120};
  DrawThemeTextBox(text.get(), kThemeSystemFont, kThemeStateActive, true, &box, kJustifyRight,
                   nullptr);
  const std::string nothing = DrawTestText(fPort, {10, 20, 60, static_cast<int16_t>(120 - width)});
  EXPECT_EQ(nothing.find_first_not_of(".\n"), std::string::npos);
  // White has full red too, so only the low blue value shows that the H was drawn in red.
  EXPECT_EQ(DrawTestPixel(fPort, 120 - width + 1, 18) >> 16, 0xFFu);
  EXPECT_LT(DrawTestPixel(fPort, 120 - width + 1, 18) & 0xFF, 0x80u);
}

}  // namespace
}  // namespace zv
