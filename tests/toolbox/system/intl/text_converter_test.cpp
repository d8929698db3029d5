/*
 * Turns texts into the bytes of the Mac and Windows character sets and back, for languages given
 * by dialect number, and checks the work around it: line ends, substitutes, trimming, case, line
 * breaks, comparison and stepping through bytes. The fixture's To and From convert whole texts,
 * while tests with small buffers call the converter itself and look at how much it used and wrote.
 * The dialect decides which bytes form pairs, so the same bytes may give different results.
 */
#include "toolbox/system/intl/text_converter.h"

#include "tests/toolbox/system/intl/intl_fixture.h"
#include "toolbox/core/string.h"
#include "toolbox/system/intl/text_stepper.h"

namespace zv {
namespace {

using TextConverterTest = IntlTest;

TEST_F(TextConverterTest, KnowsTheCodePagesOfEachLanguage) {
  const struct {
    int32_t dialect;
    std::u16string text;
    std::string mac, windows;
  } cases[] = {
      {1036, u"\u00E9t\u00E9 \u20AC", "\x8Et\x8E \xDB", "\xE9t\xE9 \x80"},
      {1049, u"\u041C\u0438\u0440", "\x8C\xE8\xF0", "\xCC\xE8\xF0"},
      {1032, u"\u03B1\u03B2", "\xE1\xE2", "\xE1\xE2"},
      {1041, u"a\u65E5\u672C\uFF71", "a\x93\xFA\x96\x7B\xB1", "a\x93\xFA\x96\x7B\xB1"},
      {2052, u"\u4E2D\u6587", "\xD6\xD0\xCE\xC4", "\xD6\xD0\xCE\xC4"},
      {1000, u"\u00E9", "\x8E", "\xE9"},  // unknown: as Western Europe
  };
  // Each row goes both ways through both character sets, so its text must survive the round trip.
  // The euro of 1036, for example, is 0xDB on the Mac and 0x80 on Windows.
  for (const auto& c : cases) {
    EXPECT_EQ(To(kMacCharSet, c.text, c.dialect), c.mac) << c.dialect;
    EXPECT_EQ(To(kAnsiCharSet, c.text, c.dialect), c.windows) << c.dialect;
    EXPECT_EQ(From(kMacCharSet, c.mac, c.dialect), c.text) << c.dialect;
    EXPECT_EQ(From(kAnsiCharSet, c.windows, c.dialect), c.text) << c.dialect;
  }
  EXPECT_EQ(GetIntlMgr(1036)->CharToUnicode(0x8E), u'\u00E9');
  EXPECT_TRUE(IsTwoByteScript(1041));
  EXPECT_FALSE(IsTwoByteScript(0));
  EXPECT_TRUE(IsComplexScript(1025) && GetIntlConverterFlag(1025));
  EXPECT_TRUE(IsComplexScript(1081) && !GetIntlConverterFlag(1081));  // Hindi
}

TEST_F(TextConverterTest, TextsThatNameNoLanguageAreTheSameOnEveryDesktop) {
  for (const char* locale : {"pl_PL.UTF-8", "ru_RU.UTF-8", "ja_JP.UTF-8", "ar_EG.UTF-8"}) {
    // The locale has to be set before Start, which begins anew with no language named. Dialect 0
    // then still reads 0x91 as Mac Roman does, though the manager itself has taken another
    // dialect.
    setenv("LANG", locale, 1);
    Start(0);
    EXPECT_NE(GetIntlMgr()->GetDialect(), kAmericanEnglish) << locale;
    EXPECT_EQ(From(kMacCharSet, "Zo\x91"), u"Zo\u00EB") << locale;
    EXPECT_EQ(To(kMacCharSet, u"Zo\u00EB"), "Zo\x91") << locale;
    EXPECT_FALSE(IsTwoByteScript(0) || GetIntlConverterFlag(0)) << locale;
  }
}

TEST_F(TextConverterTest, LinesEndAsEachSystemEndsThem) {
  for (const int32_t dialect : {1033, 1041}) {
    EXPECT_EQ(To(kMacCharSet, u"a\u2028b\u2029", dialect), "a\rb\r");
    EXPECT_EQ(To(kAnsiCharSet, u"a\u2028b\u2029", dialect), "a\r\nb\r\n");
  }
  char two[2];
  // The letter takes one byte and leaves one, but the line end needs two here. It is left out
  // whole instead of being cut between \r and \n, so only one character counts as used.
  const Conversion cut = GetIntlMgr()->FromUnicode(kAnsiCharSet, u"a\u2028", two);
  EXPECT_FALSE(cut.done);
  EXPECT_EQ(cut.used, 1u);
}

TEST_F(TextConverterTest, WhatACodePageLacksIsNeverDropped) {
  EXPECT_EQ(To(kMacCharSet, u"a\u4E2Db"), "a?b");
  // Letters without a code lose their accent, those with one keep it. The literal is split because
  // the d would otherwise be read as a further digit of \x97.
  EXPECT_EQ(To(kMacCharSet, u"\u0141\u00F3d\u017A"),
            "L\x97"
            "dz");
  // The first character is a surrogate pair and gives one question mark, not two. The combining
  // accent and the direction mark vanish without a substitute.
  EXPECT_EQ(To(kMacCharSet, u"\U0001F600 e\u0302\u200F"), "? e") << "one each; marks alone go";
  // The blank before the fraction keeps 7½ from becoming 71/2.
  EXPECT_EQ(To(kMacCharSet, u"7½: −5×3⁶"), "7 1/2: -5x3^6");
  // A single character can grow to 18 bytes, so a buffer can't be sized by the number of
  // characters alone.
  const ByteView longest(u"\uFDFA", kMacCharSet, *GetIntlMgr());
  EXPECT_EQ(std::string_view(longest).size(), 18u);
  EXPECT_EQ(From(kMacCharSet, "\x93", 1041), u"");  // half a character
  // A blank can't be the second half of a pair: the lone first byte is dropped and the blank
  // stays.
  EXPECT_EQ(From(kMacCharSet, "\x93\x20z", 1041), u" z");
}

TEST_F(TextConverterTest, EastAsianCharactersAreNotSplit) {
  const auto japanese = GetIntlMgr(1041);
  char three[3];
  // The first character fills two of the three bytes. The second needs two more, so the last byte
  // stays unused.
  const Conversion cut = japanese->FromUnicode(kMacCharSet, u"\u65E5\u672C", three);
  EXPECT_FALSE(cut.done);
  EXPECT_EQ(cut.written, 2u);

  const struct {
    int32_t dialect;
    PStr<31> text;
    int32_t maxLength;
    std::string_view trimmed;
  } cases[] = {
      {1041, "\x93\xFA\x96\x7B", 5, "\x93\xFA\x96\x7B"},
      {1041, "\x93\xFA\x96\x7B", 3, "\x93\xFA"},
      {1041, "ab\x93", 3, "ab"},
      {1033, "ab\x93", 3, "ab\x93"},
      {1033, "ab\x93", 0, ""},
  };
  // A copy of each case, because trimming changes the string in place. A limit of 3 falls inside
  // the second pair for 1041 and cuts back to 2 bytes, while 0x93 is a whole character for 1033
  // and stays.
  for (auto c : cases) {
    GetIntlMgr(c.dialect)->TrimToCharBoundary(c.text, c.maxLength);
    EXPECT_EQ(c.text.View(), c.trimmed);
  }
}

TEST_F(TextConverterTest, BytesCrossBetweenTheSystems) {
  const auto cross = [](int32_t dialect, bool toMac, std::string_view text) {
    // The output is just as long as the input, so done also shows that no text grows on its way
    // between the systems.
    std::string out(text.size(), 0);
    const auto converter = GetIntlMgr(dialect);
    const Conversion result =
        toMac ? converter->AnsiToMac(text, out) : converter->MacToAnsi(text, out);
    EXPECT_TRUE(result.done);
    return out.substr(0, result.written);
  };
  EXPECT_EQ(cross(1033, true, "\xE9\x80\xA4"), "\x8E\xDB\xDB");
  EXPECT_EQ(cross(1041, false, "\x93\xFA"), "\x93\xFA");
  EXPECT_EQ(cross(1049, false, "\x8C\xE8"), "\xCC\xE8");

  // All bytes of Western Europe but one survive the way there and back.
  std::string all;
  for (int byte = 1; byte < 256; ++byte) all += static_cast<char>(byte);
  std::string expected = all;
  // The bytes begin with 1, hence the index one lower. 0xA4 and 0x80 both become 0xDB on the Mac,
  // and the way back can only give one of them, 0x80.
  expected[0xA4 - 1] = '\x80';
  EXPECT_EQ(cross(1036, false, cross(1036, true, all)), expected);
}

TEST_F(TextConverterTest, ChangesCaseInAllScripts) {
  std::u16string text = u"\u00E9a\u0436\u03B1 1\u4E2D";
  GetIntlMgr()->ToUpperChars(text);
  EXPECT_EQ(text, u"\u00C9A\u0416\u0391 1\u4E2D");
  GetIntlMgr()->ToLowerChars(text);
  EXPECT_EQ(text, u"\u00E9a\u0436\u03B1 1\u4E2D");
}

TEST_F(TextConverterTest, LinesBreakBehindBlanksAndHyphens) {
  const auto converter = GetIntlMgr();
  for (const UniChar character : {u' ', u'-', u'\u3042'})
    EXPECT_TRUE(converter->IsBreakChar(character));
  for (const UniChar character : {u'a', u'\u00A0', u'\uFFFF'})
    EXPECT_FALSE(converter->IsBreakChar(character));
}

TEST_F(TextConverterTest, OrdersStrings) {
  // By letters, case and accents don't count; by all, they decide where the letters are alike. An
  // @ at the end of the pattern matches any rest: "ABx" equals "Ab@" by letters, but by all B
  // comes before b and gives -1. "A" is too short to match and comes first both times.
  const struct {
    std::u16string text, pattern;
    int32_t byLetters, byAll;
  } cases[] = {
      {u"abc", u"ABC", 0, 1},
      {u"\u00C0", u"A", 0, 1},
      {u"\u00E9t\u00E9", u"ETE", 0, 1},
      {u"\u03B1\u03B2", u"\u4E2D\u6587", -1, -1},  // not alike for having no Mac code
      {u"\u0416", u"\u0436", 0, 1},
      {u"\u0001", u"\u0002", -1, -1},
      {u"ABx", u"Ab@", 0, -1},
      {u"A", u"Ab@", -1, -1},
      {u"@home", u"@", 0, 0},
      {u"", u"", 0, 0},
      {u"\uFFFE", u"\uFFFF", -1, -1},
  };
  for (const auto& c : cases) {
    const VText text(c.text), pattern(c.pattern);
    EXPECT_EQ(text.Compare(pattern), c.byLetters) << &c - cases;
    EXPECT_EQ(text.Compare(pattern, true), c.byAll) << &c - cases;
  }
  // Here @ is an ordinary character, and x comes after it.
  EXPECT_EQ(VText(u"Abx").CompareNoWildcard(VText(u"Ab@")), 1);
}

TEST_F(TextConverterTest, StepsByCharacters) {
  VTextBufferIterator text(
      "a\x93\xFA"
      "b\x96\x7B",
      kMacCharSet, GetIntlMgr(1041));
  // The pairs begin at offsets 1 and 4, so 2 and 5 lie inside a character and have no index.
  // Offset 6 is the end of the text and still counts, as index 4; beyond it there is nothing.
  const std::optional<int32_t> expected[] = {0, 1, std::nullopt, 2, 3, std::nullopt, 4};
  for (int32_t offset = 0; offset < 7; ++offset)
    EXPECT_EQ(text.ByteOffsetToCharIndex(offset), expected[offset]) << offset;
  EXPECT_EQ(text.ByteOffsetToCharIndex(7), std::nullopt);
  EXPECT_EQ(text.ByteOffsetToCharIndex(-1), std::nullopt);

  // Asking for an offset also moves the iterator there. From the b it steps to the last pair, then
  // to the end, where Next fails and the index is -1.
  EXPECT_EQ(text.ByteOffsetToCharIndex(3), 2);
  EXPECT_TRUE(text.Next());
  EXPECT_TRUE(text.IsAtPair());
  EXPECT_FALSE(text.Next());
  EXPECT_EQ(text.CharIndex(), -1);
  EXPECT_EQ(VTextBufferIterator("\x93\xFA").ByteOffsetToCharIndex(1), 1);
}

}  // namespace
}  // namespace zv
