/*
 * Converts text between byte encodings and UTF-16, and finds encodings from script, language and
 * locale codes. Decoded and Encoded wrap the two directions and demand success, so tests of
 * failure call TextToUnicode and TextFromUnicode themselves. Both functions replace the output
 * and, where a character fails, leave in it what was converted before.
 */
#include "platform/base/text_encodings.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

std::u16string Decoded(std::string_view text, TextEncoding encoding) {
  std::u16string unicode;
  EXPECT_TRUE(TextToUnicode(text, encoding, unicode)) << encoding;
  return unicode;
}

std::string Encoded(std::u16string_view text, TextEncoding encoding) {
  std::string bytes;
  EXPECT_TRUE(TextFromUnicode(text, encoding, bytes)) << encoding;
  return bytes;
}

TEST(TextEncodings, MacRomanHasAllBytesBothWays) {
  std::string bytes(256, 0);
  for (int i = 0; i < 256; ++i) bytes[static_cast<size_t>(i)] = static_cast<char>(i);
  const std::u16string text = Decoded(bytes, kTextEncodingMacRoman);
  EXPECT_EQ(Encoded(text, kTextEncodingMacRoman), bytes);
  // Each byte gives one UTF-16 unit, so the index into the text is the byte's own value.
  EXPECT_EQ(text[0x0D], 0x0D);
  EXPECT_EQ(text[0x8E], u'é');
  EXPECT_EQ(text[0xCA], 0x00A0);
  EXPECT_EQ(text[0xDB], u'€');
  EXPECT_EQ(text[0xF0], 0xF8FF);
}

TEST(TextEncodings, EveryFamilyOfCodePagesConvertsBothWays) {
  // A row must hold in both directions, so its text has to lead back to the same bytes. ASCII
  // letters stand before the escapes, because a hex escape swallows the hex digits after it:
  // "\xE9a" would be one number. The MacJapanese row mixes one-byte and two-byte codes: five bytes
  // make four characters.
  const struct {
    TextEncoding encoding;
    std::string bytes;
    std::u16string text;
  } cases[] = {
      {kTextEncodingWindowsLatin1, "\x80\xE9\xFF", u"€éÿ"},
      {kTextEncodingMacJapanese, "a\x82\xA0\xB1\xFD", u"aあｱ©"},
      {0x420, "\x93\xFA\x96\x7B\\", u"日本\\"},
      {kTextEncodingMacChineseTrad, "\xA4\xA4\xFD", u"中©"},
      {0x423, "\xA4\xA4", u"中"},
      {kTextEncodingMacChineseSimp, "\xD6\xD0\xFF", u"中…"},
      {0x421, "\xD6\xD0", u"中"},
      {kTextEncodingMacKorean, "\xB0\xA1\x80", u"가\u00A0"},
      {0x422, "\xB0\xA1", u"가"},
      {kTextEncodingMacArabic, "1\xB1\xC7", u"1\u0661\u0627"},
      {0x506, "\xC7", u"\u0627"},
      {kTextEncodingMacHebrew, "(\xE0\xA6", u"(\u05D0₪"},
      {0x505, "\xE0", u"\u05D0"},
      {kTextEncodingMacGreek, "\xE1", u"α"},
      {0x503, "\xE1", u"α"},
      {kTextEncodingMacCyrillic, "\x80\xFF", u"А€"},
      {0x502, "\xC0", u"А"},
      {kTextEncodingMacCentralEurRoman, "\x88", u"ą"},
      {0x501, "\xB9", u"ą"},
      {kTextEncodingMacCroatian, "\xA9\xC8\xFE", u"ŠČæ"},
      {kTextEncodingMacIcelandic, "\xDD\xE0", u"ðý"},
      {kTextEncodingMacFarsi, "\xB1", u"\u06F1"},
      {kTextEncodingMacRomanian, "\xBF\xDF", u"șț"},
      {kTextEncodingMacThai, "\xA1\xDF", u"\u0E01\u0E3F"},
      {0x41D, "\xA1", u"\u0E01"},
      {kTextEncodingMacVietnamese, "\xD0", u"Đ"},
      {kTextEncodingMacTurkish, "\xDD\xDE", u"ıŞ"},
      {0x504, "\xFD", u"ı"},
      {kTextEncodingMacSymbol, "a\xA5\xFE", u"α∞⎭"},
      {kTextEncodingMacDingbats, "4\xAC\xFE", u"✔①➾"},
      {0x410, "\x82\x1A", u"é\u001A"},
      {0x210, "\xAA", u"Ș"},
      {kTextEncodingUTF8, "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80", u"aé€\U0001F600"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Decoded(c.bytes, c.encoding), c.text) << std::hex << c.encoding;
    EXPECT_EQ(Encoded(c.text, c.encoding), c.bytes) << std::hex << c.encoding;
  }
}

TEST(TextEncodings, StopsBeforeWhatHasNoCode) {
  std::string bytes;
  // 日 has no MacRoman code, so the c after it is not reached.
  EXPECT_FALSE(TextFromUnicode(u"ab日c", kTextEncodingMacRoman, bytes));
  EXPECT_EQ(bytes, "ab");
  // A high surrogate without its low half; the escape ends at z, which is no hex digit.
  EXPECT_FALSE(TextFromUnicode(u"a\xD83Dz", kTextEncodingUTF8, bytes));
  EXPECT_EQ(bytes, "a");
  EXPECT_FALSE(TextFromUnicode(u"a", 0xABCD, bytes));

  std::u16string text;
  // After the a come an overlong zero, a lone continuation byte, a sequence cut short, an encoded
  // surrogate and a code above U+10FFFF.
  for (const char* bad :
       {"a\xC0\x80", "a\x80", "a\xE2\x82", "a\xED\xA0\x80", "a\xF5\x80\x80\x80"}) {
    EXPECT_FALSE(TextToUnicode(bad, kTextEncodingUTF8, text)) << bad;
    EXPECT_EQ(text, u"a");
  }
}

TEST(TextEncodings, Composes) {
  EXPECT_EQ(ComposeUnicode(u"e\u0301A\u030Ax"), u"éÅx");
  // Unicode excludes U+0958 from composition, so one unit becomes two, and the result may not fit
  // where the input did.
  EXPECT_EQ(ComposeUnicode(u"\u0958"), u"\u0915\u093C");  // grows
}

TEST(TextEncodings, ScriptsAndLanguagesNameAnEncoding) {
  // Some languages pick a variant of their script's encoding: script 0 gives 0, but 35 with
  // language 17. Script 29 with language 38 stays 29.
  const struct {
    int16_t script, language;
    TextEncoding encoding;
  } upgrades[] = {{0, 0, 0},    {0, 17, 35}, {0, 40, 36},  {4, 12, 4},
                  {4, 31, 140}, {7, 32, 7},  {7, 45, 152}, {29, 38, 29}};
  for (const auto& c : upgrades) {
    // Starts from a value no row expects, so that an answer of 0 proves a write.
    TextEncoding encoding = 999;
    EXPECT_EQ(UpgradeScriptInfoToTextEncoding(c.script, c.language, encoding), 0);
    EXPECT_EQ(encoding, c.encoding);
  }
  TextEncoding encoding;
  EXPECT_NE(UpgradeScriptInfoToTextEncoding(99, 0, encoding), 0);

  int16_t script, language;
  EXPECT_EQ(RevertTextEncodingToScriptInfo(kTextEncodingMacRoman, script, language), 0);
  EXPECT_EQ(language, kLanguageUnknown);
  EXPECT_EQ(RevertTextEncodingToScriptInfo(kTextEncodingMacTurkish, script, language), 0);
  EXPECT_EQ(script, 0);
  EXPECT_EQ(language, 17);
  EXPECT_NE(RevertTextEncodingToScriptInfo(kTextEncodingUTF8, script, language), 0);

  // Case doesn't matter, and what follows a dot or @ is ignored; for Chinese the region or script
  // decides between 19 and 33.
  const struct {
    const char* locale;
    int16_t language;
  } locales[] = {{"FR", 1},     {"fr_CA.UTF-8", 1}, {"zh-Hant", 19},
                 {"zh_TW", 19}, {"zh_CN", 33},      {"en@euro", 0}};
  for (const auto& c : locales) {
    EXPECT_EQ(LocaleStringToLangAndRegionCodes(c.locale, language), 0) << c.locale;
    EXPECT_EQ(language, c.language) << c.locale;
  }
  EXPECT_NE(LocaleStringToLangAndRegionCodes("C", language), 0);
  EXPECT_NE(LocaleStringToLangAndRegionCodes("", language), 0);
}

}  // namespace
}  // namespace zv
