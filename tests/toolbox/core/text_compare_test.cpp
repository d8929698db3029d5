/*
 * Covers how Mac texts are compared, ordered, searched and cleaned, and how texts with two-byte
 * characters are collated. The outcome depends on shared state: gSettings chooses the sort mode,
 * the ordering tables and the reach of the wildcard "@", and UseTextLanguage sets the language. A
 * test therefore sets these before it compares. Pattern comparison, plain ordering, group keys and
 * sort keys are separate ways with rules of their own, and several tests set one against another.
 */
#include "toolbox/core/text_compare.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/files/text_utils.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/text_keys.h"
#include "toolbox/core/two_byte_text.h"

namespace zv {
namespace {

// "@" stands for any run of characters, even an empty one. In "@@@" the outer two are wildcards
// and the middle one is a real "@", so "info@site" matches and "info at site" doesn't. For
// "ababac" and "@abac" the search must return and try a later start, as the first "aba" is
// followed by "b".
TEST(TextCompareTest, PatternsMatchWithWildcards) {
  const struct {
    const char *text, *pattern;
    TextOrder expected;
  } cases[] = {
      {"hello", "HELLO", kTextsEqual},
      {"h\x8Ello", "hello", kTextsEqual},  // e acute
      {"hello", "he@", kTextsEqual},
      {"hello", "@llo", kTextsEqual},
      {"hello", "h@o", kTextsEqual},
      {"hello", "@l@", kTextsEqual},
      {"hello", "@", kTextsEqual},
      {"hello", "hello@", kTextsEqual},
      {"", "", kTextsEqual},
      {"", "@", kTextsEqual},
      {"", "@@", kTextsEqual},
      {"hello", "@@", kTextsEqual},
      {"abcabd", "ab@abd", kTextsEqual},
      {"aXbXc", "a@b@c", kTextsEqual},
      {"ababac", "@abac", kTextsEqual},  // the first road fails
      {"info at site", "@@@", kFirstTextAfter},
      {"info@site", "@@@", kTextsEqual},
      {"hello", "hello there", kFirstTextBefore},
      {"hello there", "hello", kFirstTextAfter},
      {"abc", "abd", kFirstTextBefore},
      {"abd", "abc", kFirstTextAfter},
      {"hello", "h@x", kFirstTextAfter},
      {"annb", "ann@web.de", kFirstTextAfter},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(CompareTexts(c.text, c.pattern), c.expected) << c.text << " | " << c.pattern;
  }
  // From here on an "@" inside the pattern is an ordinary character, while those at its ends still
  // match anything.
  gSettings.wildcardOnlyAtEnds = true;
  EXPECT_NE(CompareTexts("hello", "h@o"), kTextsEqual);
  EXPECT_EQ(CompareTexts("h@o", "h@o"), kTextsEqual);
  EXPECT_EQ(CompareTexts("hello", "@ell@"), kTextsEqual);
}

TEST(TextCompareTest, KeysAreNoPatterns) {
  EXPECT_TRUE(MatchesKey("john@web.de", "jo@web.de", Wildcards::kAsSet));
  for (const Wildcards wildcards : {Wildcards::kNone, Wildcards::kAtEnds}) {
    EXPECT_FALSE(MatchesKey("john@web.de", "jo@web.de", wildcards));
    EXPECT_TRUE(MatchesKey("john@web.de", "John@Web.de", wildcards));
  }
  EXPECT_FALSE(MatchesKey("Alpha", "A@", Wildcards::kNone));
  EXPECT_TRUE(MatchesKey("Alpha", "A@", Wildcards::kAtEnds));
  // OrderTexts knows no wildcard at all; with one, these two addresses would be equal.
  EXPECT_EQ(OrderTexts("anna@web.de", "ann@web.de"), kFirstTextAfter);
  EXPECT_EQ(OrderTexts("ANN@web.de", "ann@web.de"), kTextsEqual);
  EXPECT_EQ(OrderTexts("ann", "ann@"), kFirstTextBefore);
}

// Case doesn't tell groups apart, accents do; what has the same letters stands together.
TEST(TextCompareTest, GroupsHaveKeys) {
  const std::string muller = TextGroupKey("Muller"), umlaut = TextGroupKey("M\x9Fller");
  EXPECT_EQ(TextGroupKey("M\x86LLER"), umlaut);
  // Accents count only once all letters are the same: the umlaut comes behind the plain "u", but
  // still before the longer "Mullers".
  EXPECT_LT(muller, umlaut);
  EXPECT_LT(umlaut, TextGroupKey("Mullers"));
  gSettings.sortMode = kSortGerman;
  // In German sorting the sharp s, A7, has the same key as "ss".
  EXPECT_EQ(TextGroupKey("Stra\xA7"
                         "e"),
            TextGroupKey("STRASSE"));
}

// A Swedish "ö" is a letter of its own behind "z", a German one is an "o".
TEST(TextCompareTest, FollowsTheLanguageOfTheDatabase) {
  UseTextLanguage(0x5356);
  EXPECT_EQ(CompareTexts("\x9Al", "zebra"), kFirstTextAfter);
  EXPECT_FALSE(AreTextsEqual("\x9Al", "ol"));
  const std::string swedish = TextKeysName();
  UseTextLanguage(0x4445);
  EXPECT_EQ(CompareTexts("\x9Al", "zebra"), kFirstTextBefore);
  EXPECT_TRUE(AreTextsEqual("\x9Al", "ol"));
  // The name of the keys changes with the language, so keys made under one can be told from those
  // of another.
  EXPECT_NE(TextKeysName(), swedish);
  for (const int16_t noLanguage : {int16_t{0}, kUsualTextLanguage, int16_t{0x5300}}) {
    UseTextLanguage(noLanguage);
    EXPECT_EQ(TextLanguage(), "") << noLanguage;
  }
}

// Clients and their server run on machines of different languages.
TEST(TextCompareTest, WithoutALanguageNoMachineHasAnOrderOfItsOwn) {
  setenv("LANG", "sv_SE.UTF-8", true);
  setenv("LC_ALL", "sv_SE.UTF-8", true);
  // Called after the environment is set, so that a lookup of the machine's language would show up
  // as the Swedish order.
  UseTextLanguage(kUsualTextLanguage);
  EXPECT_EQ(CompareTexts("\x9Al", "zebra"), kFirstTextBefore);
  EXPECT_TRUE(AreTextsEqual("\x9Al", "ol"));
}

// Texts that differ only in case are unequal here, but case is consulted last: "abC" comes before
// "abd" although its "C" is a capital.
TEST(TextCompareTest, SortingTellsAllBytesApart) {
  EXPECT_EQ(CompareTextsWithFlag("abc", "ABC", false), kFirstTextBefore);
  gSettings.alternateOrdering = &SystemOrderingTables();
  EXPECT_EQ(CompareTextsWithFlag("abc", "abc", false), kTextsEqual);
  EXPECT_NE(CompareTextsWithFlag("abc", "abC", false), kTextsEqual);
  EXPECT_EQ(CompareTextsWithFlag("abC", "abd", false), kFirstTextBefore);
  EXPECT_EQ(CompareTextsWithFlag("ab", "abc", false), kFirstTextBefore);
  EXPECT_EQ(CompareTextsWithFlag("a@", "abc", false), kFirstTextBefore);  // no wildcard

  gSettings.sortMode = kSortGerman;
  EXPECT_EQ(CompareTextsWithFlag("stra\xA7"
                                 "e",
                                 "strasse", false),
            kTextsEqual);
  // The pattern ends between the two "s" that the sharp s stands for, and must match all the same.
  EXPECT_EQ(CompareTexts("stra\xA7"
                         "e",
                         "STRAS@"),
            kTextsEqual);
}

// In this mode an "@" in the middle is no wildcard. Case matters when only the start is open:
// "@LLO" fails where "@llo", "HEL@" and "@ELL@" match.
TEST(TextCompareTest, ScriptServicesKnowWildcardsAtTheEnds) {
  gSettings.sortMode = kSortByScript;
  const struct {
    const char *text, *pattern;
    TextOrder expected;
  } cases[] = {{"hello", "HEL@", kTextsEqual},     {"hello", "@LLO", kFirstTextAfter},
               {"hello", "@llo", kTextsEqual},     {"hello", "@ELL@", kTextsEqual},
               {"hello", "@x@", kFirstTextAfter},  {"h", "hello@", kFirstTextBefore},
               {"hello", "h@o", kFirstTextAfter},  {"hello", "HELLO", kTextsEqual},
               {"hello", "help", kFirstTextBefore}};
  for (const auto& c : cases) {
    EXPECT_EQ(CompareTexts(c.text, c.pattern), c.expected) << c.text << " | " << c.pattern;
  }
}

TEST(TextCompareTest, TextsInHandlesStayWithinThem) {
  const OwnedHandle abc(NewHandleOf("abc", 3));
  // One length claims 300 bytes of a handle that holds three; the comparison has to stop at the
  // handle's size. A text without a handle counts as empty, whatever its length says.
  const ZvText text{3, abc.get()}, tooLong{300, abc.get()}, none{5, nullptr};
  EXPECT_EQ(CompareTextsInHandle(text, tooLong), kTextsEqual);
  EXPECT_EQ(CompareTextsInHandle(none, text), kFirstTextBefore);
}

// An encoded name is a tag byte and a four-byte number, high byte first, to which the base of the
// tag is added. The three are 7, 256 and 1000 + 0, so the one with the smallest number of its own
// comes last.
TEST(TextCompareTest, EncodedNamesCompareAsNumbers) {
  gCompiledVariables.BaseOfTag = [](uint8_t tag) { return tag == 1 ? 1000 : 0; };
  const std::string small("\0\0\0\0\x07", 5), large("\0\0\0\1\0", 5), based("\1\0\0\0\0", 5);
  EXPECT_EQ(CompareKeyStringsNumeric(small, large), kFirstTextBefore);
  EXPECT_EQ(CompareKeyStringsNumeric(based, large), kFirstTextAfter);
  EXPECT_EQ(CompareKeyStringsNumeric(large, large), kTextsEqual);
  EXPECT_EQ(CompareKeyStringsNumeric(large, "x"), CompareTexts(large, "x"));  // one is a text
  // Five bytes alone don't make an encoded name: these two are compared as texts.
  EXPECT_EQ(CompareKeyStringsNumeric("Hello", "hello"), kTextsEqual);
}

// The first search respects case and the second ignores it. Both count from 1 and find nothing for
// an empty pattern.
TEST(TextCompareTest, Searches) {
  EXPECT_EQ(FindPStringScriptAware("", "abc"), 0);
  EXPECT_EQ(FindPStringScriptAware("abc", "abc"), 1);
  EXPECT_EQ(FindPStringScriptAware("bc", "abc"), 2);
  EXPECT_EQ(FindPStringScriptAware("BC", "abc"), 0);
  EXPECT_EQ(MatchTextByOrdering("BC", "abc"), 2);
  EXPECT_EQ(MatchTextByOrdering("ABC", "abc"), 1);
  EXPECT_EQ(MatchTextByOrdering("abcd", "abc"), 0);
  EXPECT_EQ(MatchTextByOrdering("", "abc"), 0);

  PStr<255> text;
  ReplaceInPascalString(text, "Delete ^?", "Main");
  EXPECT_EQ(text, "Delete Main?");
  // The result would have 300 characters and is cut at the capacity of the string.
  ReplaceInPascalString(text, std::string(200, 'a') + "^", std::string(100, 'b'));
  EXPECT_EQ(text.Length(), 255);
}

// Spaces at both ends go, those inside stay, and a tab becomes an underscore while a return is
// kept.
TEST(TextCompareTest, NamesAreCleaned) {
  const struct {
    std::string name, cleaned;
  } cases[] = {{"  a\tb  ", "a_b"}, {"a\r", "a\r"}, {"   ", ""}, {"", ""}, {"x y", "x y"}};
  for (const auto& c : cases) {
    PStr<31> name(c.name);
    CleanUpPString(name);
    EXPECT_EQ(name, c.cleaned);
  }
  PStr<31> name("abcdef");
  TruncatePString(name, 3);
  EXPECT_EQ(name, "abc");
  // A limit above the length changes nothing; it doesn't lengthen the name.
  TruncatePString(name, 5);
  EXPECT_EQ(name, "abc");
  EXPECT_EQ(FourCharCodeToPString(0), "");
  // Zero bytes of the code are left out, so the result can have fewer than four characters.
  EXPECT_EQ(FourCharCodeToPString(0x4142), "AB");
  EXPECT_EQ(FourCharCodeToPString("TEXT"_4), "TEXT");
  EXPECT_EQ(FirstCharacterCode(""), 0);
  EXPECT_EQ(FirstCharacterCode("Ab"), 'A');
}

TEST(TextCompareTest, SymbolsByTheirFirstCharacter) {
  OpenTestResources();
  AddStringList(104, {"b", "", "ax", "d"});
  // The item numbers of the list in the order of their first characters: "", "ax", "b", "d". The
  // search relies on this order and returns the item number, not the place in this array, hence 3
  // for 'a'.
  const int16_t sorted[] = {2, 3, 1, 4};
  gSettings.symbolsByFirstCharacter = sorted;
  EXPECT_EQ(BinarySearchSortedTable('a'), 3);
  EXPECT_EQ(BinarySearchSortedTable('d'), 4);
  EXPECT_EQ(BinarySearchSortedTable('c'), 0);
  EXPECT_EQ(BinarySearchSortedTable('z'), 0);
}

// Keys are compared byte by byte, as a database index might do, and must agree with the direct
// comparison for each pair in both directions. Equal keys must mean equal texts. The last text has
// a zero inside and needs its explicit length.
TEST(TextCompareTest, SortKeysCompareAsTextsDo) {
  const std::string_view texts[] = {
      "",    "a",   "A",  "ab", "\x8E",    "e",    "E",  "f",
      "a b", "a-b", "10", "9",  "\x88tre", "\xA7", "ss", std::string_view("a\0b", 3)};
  for (const std::string_view a : texts) {
    for (const std::string_view b : texts) {
      std::string aKey, bKey;
      ASSERT_TRUE(GetTextSortKey(a, aKey) && GetTextSortKey(b, bKey));
      const TextOrder order = aKey == bKey  ? kTextsEqual
                              : aKey < bKey ? kFirstTextBefore
                                            : kFirstTextAfter;
      EXPECT_EQ(order, CompareTextBytes(a, b, false)) << a << '|' << b;
    }
  }
  const OrderingTables tables = SystemOrderingTables();
  // With tables of its own the order can't be put into keys, and the function says so by returning
  // false.
  gSettings.alternateOrdering = &tables;
  std::string key;
  EXPECT_FALSE(GetTextSortKey("a", key));
}

TEST(TextCompareTest, Case) {
  EXPECT_EQ(UpperChar(0x8E), 'E');
  EXPECT_EQ(UpperCharKeepDiacritics(0x8E), 0x83);
  EXPECT_EQ(UpperCaseStripDiacriticsHandle("Caf\x8E"), "CAFE");
  char text[] = "caf\x8E!";
  // The text comes as plain bytes with a count, without a length byte in front, so the very first
  // letter is changed too.
  UpperPString(text, 4);
  EXPECT_STREQ(text, "CAF\x83!");
}

// Letters decide first, then case. In "aBc" and "abC" two places differ in case, and the later
// one, where the first text has the small letter, settles the result.
TEST(TwoByteTextTest, CodesSortByLettersThenCase) {
  const TwoByteCollation simple;
  gSettings.twoByteCollation = &simple;
  const struct {
    std::string first, second;
    int32_t expected;
  } cases[] = {{"abc", "ABD", -1},   {"Abd", "abc", 1},    {"abc", "abc", 0},
               {"aBc", "abC", 1},  // the last difference in case
               {"ab", "abc", -1},    {"\x82\xA0", "z", 1}, {"\x82\xA0", "\x82\xA2", -1},
               {"a\x82", "a\x82", 0}};  // a lead byte at the end
  for (const auto& c : cases) {
    EXPECT_EQ(CompareTwoByteTexts(c.first, c.second), c.expected) << c.first << '|' << c.second;
  }
  // The second byte of the first character and the first of the next make no match.
  EXPECT_EQ(FindTwoByteText("\x82\xA0\x82\xA2", "\xA0\x82", {}), 0);
  // The position counts bytes: "x" is 1, the first two-byte character takes 2 and 3, so the match
  // begins at 4.
  EXPECT_EQ(FindTwoByteText("x\x82\xA0\x82\xA2", "\x82\xA2", {true, true}), 4);
  EXPECT_EQ(FindTwoByteText("abcab", "AB", {false, false}), 4);  // to the end
  EXPECT_EQ(CompareTwoBytePrefix("hello", "he@", {}), 0);
  // Without the wildcard the "@" is compared with the "l" of "hello", which sorts behind it.
  EXPECT_EQ(CompareTwoBytePrefix("hello", "he@", {.wildcard = false}), 1);
}

TEST(TwoByteTextTest, TablesJoinVoicedCharacters) {
  // Katakana "ka" is B6; with a voicing mark behind it, it sorts as "ga", 834B.
  std::vector<uint16_t> primary(0x400), secondary(0x400), voiced(0x100);
  // Two-byte codes are looked up without their highest bit, 834B at 34B. "ka" and "ga" share the
  // primary weight 10 and differ only in the secondary one.
  primary[0xB6] = primary[0x34B] = 10;
  secondary[0xB6] = 1;
  secondary[0x34B] = 2;
  voiced[0xB6] = 0x834B;
  const TwoByteCollation tables{primary, secondary, voiced};
  gSettings.twoByteCollation = &tables;
  // The pair B6 DE is joined through the voiced table into 834B before its weights are read, so
  // both sides are the same character.
  EXPECT_EQ(CompareTwoByteTexts("\xB6\xDE", "\x83\x4B"), 0);
  EXPECT_EQ(CompareTwoByteTexts("\xB6\xDE", "\xB6x"), 1);
  EXPECT_EQ(CompareTwoByteTexts("\x83\xFF", "\xFF\xFF"), -1);  // codes beyond the tables
}

}  // namespace
}  // namespace zv
