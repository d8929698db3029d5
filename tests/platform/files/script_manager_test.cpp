/*
 * Covers text classification, keyboard and script settings, number and date formats, and
 * transliteration. The formats come from GetIntlResource, which prefers a usable resource in an
 * open file and otherwise makes a record from the locale variables of the environment. Such a
 * record is kept, so tests that change the environment dispose of it first. Script settings and
 * environment variables last beyond the call that sets them, and later steps build on earlier
 * ones.
 */
#include "platform/files/script_manager.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>

#include "platform/base/memory.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

TEST(ScriptManager, BytesOfTwoByteCharacters) {
  // In the Japanese encoding 0x83 starts a two-byte character. The 0x61 after it is also the code
  // of 'a', so a byte can only be judged from what precedes it. A first byte at the end is still
  // reported as one.
  const char* text = "a\x83\x61z\x83";  // the last character is cut
  const int16_t expected[] = {kSingleByte, kFirstByte, kLastByte, kSingleByte, kFirstByte};
  for (int32_t i = 0; i < 5; ++i) {
    EXPECT_EQ(CharacterByteType(text, i, kScriptJapanese), expected[i]) << i;
    EXPECT_EQ(CharacterByteType(text, i, kScriptOfSystem), kSingleByte) << i;
  }
}

TEST(ScriptManager, CharactersHaveClasses) {
  // Scripts are given as numbers: 0 for Roman and 1 for Japanese, where two bytes form one
  // character.
  const struct {
    const char* text;
    int16_t script;
    uint16_t type;
  } cases[] = {
      {"a", 0, kClassASCIILetter},
      {"\x8E", 0, kClassOtherLetter},
      {"7", 0, kPunctuationDigit},
      {"$", 0, kPunctuationSymbol},
      {".", 0, kPunctuationNormal},
      {" ", 0, kPunctuationBlank},
      {"\r", 0, kPunctuationBlank},
      {"\xCA", 0, kPunctuationBlank},  // no-break space
      {"\x93\xFA", 1, kClassTwoBytes | kClassIdeograph},
      {"\x81\x40", 1, kClassTwoBytes | kPunctuationBlank},
  };
  for (const auto& c : cases) EXPECT_EQ(CharacterType(c.text, 0, c.script), c.type) << c.text;
  // Offset 1 is the second byte, and it gives the type of the whole character.
  EXPECT_EQ(CharacterType("\x93\xFA", 1, kScriptJapanese), kClassTwoBytes | kClassIdeograph);
}

TEST(ScriptManager, KeyboardScriptAndLayoutsAreKept) {
  EXPECT_EQ(GetScriptManagerVariable(kKeyboardScript), kScriptRoman);
  // The script is kept without the 0x80 that is added here.
  KeyScript(0x80 | kScriptGreek);
  EXPECT_EQ(GetScriptManagerVariable(kKeyboardScript), kScriptGreek);
  // This is a command and not a script, so the Greek keyboard stays.
  KeyScript(kEnableKeyboards);
  EXPECT_EQ(GetScriptManagerVariable(kKeyboardScript), kScriptGreek);
  // 254 is 0x80 | 126, so it carries the same added bit.
  KeyScript(254);
  EXPECT_EQ(GetScriptManagerVariable(kKeyboardScript), kScriptUnicode);

  // kScriptOfFont stands for Roman here: the layout set through it is read back under Roman, and
  // Greek keeps its 0.
  SetScriptVariable(kScriptOfFont, kScriptKeyboardLayout, 3);
  EXPECT_EQ(GetScriptVariable(kScriptRoman, kScriptKeyboardLayout), 3);
  EXPECT_EQ(GetScriptVariable(kScriptGreek, kScriptKeyboardLayout), 0);
  EXPECT_EQ(GetScriptVariable(kScriptRoman, kScriptFlags), kOnlySingleBytes);
  EXPECT_EQ(GetScriptVariable(kScriptKorean, kScriptFlags), 0);
}

TEST(ScriptManager, NumbersOfFontFamiliesTellTheScript) {
  EXPECT_EQ(FontToScript(3), kScriptRoman);
  EXPECT_EQ(FontToScript(16383), kScriptRoman);
  // Families below 16384 are Roman. From there each script has a block of 512 numbers, so 16384 +
  // 512 = 16896 is the first of the second block.
  EXPECT_EQ(FontToScript(16384), kScriptJapanese);
  EXPECT_EQ(FontToScript(16384 + 512), kScriptChineseTrad);
}

TEST(ScriptManager, NumbersAndTimesFollowTheCountry) {
  // The cases include a locale with a modifier in place of an encoding and an empty one, which
  // gets the American formats. The French thousands separator 0xCA is the no-break space of Mac
  // Roman.
  const struct {
    const char* locale;
    char decimal, thousands, timeSeparator;
    HourCycle cycle;
    const char* evening;
  } cases[] = {{"en_US.UTF-8", '.', ',', ':', k1To12, " PM"},
               {"fr_FR.UTF-8", ',', '\xCA', ':', k24Hours, " PM"},
               {"de_DE@euro", ',', '.', ':', k24Hours, " PM"},
               {"", '.', ',', ':', k1To12, " PM"}};
  for (const auto& c : cases) {
    setenv("LANG", c.locale, 1);
    // Without this the record made for the previous locale would be returned again.
    DisposeHandle(GetIntlResource(0));  // made again
    const auto* intl = HPtr<Intl0Record>(GetIntlResource(0));
    EXPECT_EQ(static_cast<char>(intl->decimalPoint), c.decimal) << c.locale;
    EXPECT_EQ(static_cast<char>(intl->thousandsSeparator), c.thousands) << c.locale;
    EXPECT_EQ(static_cast<char>(intl->timeSeparator), c.timeSeparator) << c.locale;
    EXPECT_EQ(intl->hourCycle, c.cycle) << c.locale;
    // The field has four bytes and need not end in a zero, so the length is bounded.
    EXPECT_EQ(std::string(intl->evening, strnlen(intl->evening, 4)), c.evening) << c.locale;
  }
  EXPECT_EQ(GetIntlResource(4), nullptr);
}

// The variables stay set from step to step. LC_NUMERIC and LC_TIME each override LANG for their
// own part, and LC_ALL overrides all three.
TEST(ScriptManager, NumbersAndDatesCanHaveLocalesOfTheirOwn) {
  const auto expect = [](char decimal, char dateSeparator) {
    DisposeHandle(GetIntlResource(0));  // made again
    const auto* intl = HPtr<Intl0Record>(GetIntlResource(0));
    EXPECT_EQ(static_cast<char>(intl->decimalPoint), decimal);
    EXPECT_EQ(static_cast<char>(intl->dateSeparator), dateSeparator);
  };
  setenv("LANG", "en_US.UTF-8", 1);
  setenv("LC_NUMERIC", "de_DE.UTF-8", 1);
  // Only the decimal sign turns German; the date still follows LANG.
  expect(',', '/');
  setenv("LC_TIME", "de_DE.UTF-8", 1);
  expect(',', '.');
  setenv("LC_ALL", "en_GB.UTF-8", 1);
  expect('.', '/');
}

TEST(ScriptManager, ResourcesComeBeforeTheCountrysFormats) {
  std::string bytes;
  const std::string path = TestHomeFolder() + "/formats";
  // The 32 bytes are enough for an Intl0Record, and each of its characters reads as '#'. The
  // single byte is too short for an Intl1Record, so that one is still made from the locale.
  const ResFile stored{0, {{"itl0"_4, 0, 0, "", std::string(32, '#')}, {"itl1"_4, 0, 0, "", "#"}}};
  ASSERT_EQ(WriteResFile(stored, bytes), 0);
  std::ofstream(path, std::ios::binary) << bytes;

  FSRef item;
  HFSUniStr255 fork;
  int16_t file;
  FSGetDataForkName(&fork);
  ASSERT_EQ(FSPathMakeRef(path, &item), 0);
  ASSERT_EQ(FSOpenResourceFile(item, fork, kPermRead, &file), 0);
  EXPECT_EQ(HPtr<Intl0Record>(GetIntlResource(0))->decimalPoint, '#');
  // days[0] starts with its length, so index 1 is the first letter of Sunday.
  EXPECT_EQ(HPtr<Intl1Record>(GetIntlResource(1))->days[0][1], 'S');  // the resource is cut short
  CloseResFile(file);
  // With the file closed, the made record is used again.
  EXPECT_EQ(HPtr<Intl0Record>(GetIntlResource(0))->decimalPoint, '.');
}

TEST(ScriptManager, TransliteratesWhatTheMaskNames) {
  // The target says what to turn characters into, and the mask says which kinds of source
  // character are touched: "Ab" stays as it is under kFromNative. Some literals are split because
  // a following 'b' or 'A' would be read as part of the hex escape.
  const struct {
    const char *text, *expected;
    int target;
    int32_t mask;
    int16_t script;
  } cases[] = {
      {"Ab\x8E", "AB\x83", kToUpperCase, kFromASCII, 0},
      {"AB\x83\xA7", "ab\x8E\xA7", kToLowerCase, kFromAll, 0},
      {"Ab", "Ab", kToUpperCase, kFromNative, 0},
      {"\x82\x60"
       "b",
       "AB", kToOneByteASCII | kToUpperCase, 0x0D, 1},
      {"A\x82\xA0", "\x82\x60\x82\xA0", kToTwoByteASCII, kFromASCII, 1},
      {"\x82\xAA\xB1", "\xB6\xDE\xB1", kToOneByteKatakana, 0xF0, 1},  // ga
      {"\xB6\xDE"
       "A",
       "\x83\x4B"
       "A",
       kToTwoByteKatakana, 0xF0, 1},
      {"\xB6\xDE", "\x82\xAA", kToTwoByteHiragana, 0xF0, 1},
      {"", "", kToUpperCase, kFromAll, 0},
  };
  for (const auto& c : cases) {
    const auto length = static_cast<Size>(std::strlen(c.text));
    // The result starts empty and has to be resized by the call, as the output can be longer or
    // shorter than the input: the two bytes of "ga" in half-width katakana become one two-byte
    // character, and the other way round.
    const OwnedHandle source(NewHandle(length)), result(NewHandle(0));
    // Handles carry their own size, so the closing zero isn't copied.
    std::memcpy(*source, c.text, static_cast<size_t>(length));
    EXPECT_EQ(TransliterateText(source.get(), result.get(), static_cast<int16_t>(c.target), c.mask,
                                c.script),
              0);
    EXPECT_EQ(std::string(*result, static_cast<size_t>(GetHandleSize(result.get()))), c.expected)
        << c.text;
  }
}

}  // namespace
}  // namespace zv
