/*
 * Checks the two converters between UTF-8 and UTF-16, which report how much input was used, how
 * much output was written and whether they got through. Bytes that form no valid sequence become
 * one character each, with the byte's own value. An unfinished sequence at the end stays unused,
 * so a caller can put it before the next piece of input.
 */
#include "toolbox/core/utf8.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

TEST(Utf8Test, KeepsWhatIsSoundAndBytesThatAreNot) {
  const struct {
    std::string utf8;
    std::u16string text;
    size_t left;  // bytes that stay unused
  } cases[] = {
      {"plain text of ASCII", u"plain text of ASCII", 0},
      {"\xC3\xA9t\xC3\xA9 \xE2\x82\xAC \xF0\x9F\x98\x80.", u"\u00E9t\u00E9 \u20AC \U0001F600.", 0},
      {"\xC0\xAF", u"\u00C0\u00AF", 0},  // no "/" in disguise
      {"\xE0\x80\xAF", u"\u00E0\u0080\u00AF", 0},
      {"a=\"\xE9\"", u"a=\"\u00E9\"", 0},  // the quote behind it stays
      {"\x80\xFE", u"\u0080\u00FE", 0},
      {"a\xF0\x9F\x98", u"a", 3},  // its last byte may follow
      {"\xED\xA0\xBDx", u"\xD83Dx", 0},
  };
  for (const auto& c : cases) {
    // With room for 40 units no case runs out of space, so unused bytes can only come from an
    // unfinished sequence.
    std::u16string text(40, 0);
    const Conversion result = ConvertUTF8ToUnicode(c.utf8, text);
    EXPECT_EQ(text.substr(0, result.written), c.text) << c.utf8;
    EXPECT_EQ(c.utf8.size() - result.used, c.left) << c.utf8;
    EXPECT_TRUE(result.done);
  }
  std::u16string text(40, 0);
  // These four bytes would encode 110000, one past the last code point 10FFFF.
  EXPECT_FALSE(ConvertUTF8ToUnicode("a\xF4\x90\x80\x80", text).done);
}

TEST(Utf8Test, WritesHalfPairsAsTheyAre) {
  const struct {
    std::u16string text;
    std::string utf8;
    size_t left;
  } cases[] = {
      {u"\u00E9\u20AC\U0001F600", "\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80", 0},
      {u"\xDE00!", "\xED\xB8\x80!", 0},
      {u"\xD83Dx", "\xED\xA0\xBDx", 0},  // what follows stays itself
      {u"x\xD83D", "x", 1},
  };
  for (const auto& c : cases) {
    std::string utf8(40, 0);
    const Conversion result = ConvertUnicodeToUTF8(c.text, utf8);
    EXPECT_EQ(utf8.substr(0, result.written), c.utf8);
    EXPECT_EQ(c.text.size() - result.used, c.left);
    EXPECT_TRUE(result.done);
  }
}

TEST(Utf8Test, StopsBeforeACharacterThatDoesNotFit) {
  std::u16string text(1, 0);
  Conversion result = ConvertUTF8ToUnicode("\xF0\x9F\x98\x80", text);
  EXPECT_EQ(result.used + result.written, 0u);
  EXPECT_FALSE(result.done);

  std::string utf8(12, 0);
  // Ten bytes are written and two are free, but the euro sign needs three, so none of it is
  // written.
  result = ConvertUnicodeToUTF8(u"ten chars!\u20AC", utf8);
  EXPECT_EQ(result.written, 10u);
  EXPECT_FALSE(result.done);
}

}  // namespace
}  // namespace zv
