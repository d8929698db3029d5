/*
 * Pins down how numbers turn into text and back. FormatReal writes a value, ParseReal reads what
 * people type, and FormatWithPattern lays the written digits into a pattern, so many tests chain
 * two or three of them. The separators in gSettings steer both directions, and a test that needs
 * others sets them before it formats or reads. Tables hold the special cases, while seeded random
 * amounts check that no cent is lost on the way.
 */
#include "toolbox/core/number_format.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

std::string Text(double value) {
  PStr<80> text;
  FormatReal(value, text);
  return std::string(text.View());
}

std::string Formatted(PView number, PView pattern) {
  // The pattern is applied in place, so the number is copied into a buffer large enough for the
  // result.
  PStr<80> text(number);
  FormatWithPattern(text, pattern);
  return std::string(text.View());
}

TEST(NumberFormatTest, RealsShowTheirDigitsWithoutNoise) {
  // Noise in the last digits goes: 99.99999999999999 becomes 100 and 0.1 + 0.2 becomes 0.3. Whole
  // numbers of 16 digits such as 4111111111111101 keep each digit, though. Very large and very
  // small values take an exponent with six digits in front of it, and what is not a number becomes
  // an empty text.
  const struct {
    double value;
    const char* text;
  } cases[] = {{0, "0"},
               {-0.0, "0"},
               {-0.5, "-0.5"},
               {0.3, "0.3"},
               {0.1 + 0.2, "0.3"},
               {0.015, "0.015"},
               {1234567, "1234567"},
               {100, "100"},
               {1e15, "1000000000000000"},
               {4111111111111101, "4111111111111101"},
               {5000000000000099, "5000000000000099"},
               {99.99999999999999, "100"},
               {1.0 / 3, "0.3333333333333333"},
               {9.99999999999998, "10"},
               {872037698317.39, "872037698317.39"},
               {999999999999.99, "999999999999.99"},
               {12345678901.234, "12345678901.234"},
               {12345678901230.04, "12345678901230.04"},
               {123456789012.1 + 0.2, "123456789012.3"},
               {1e-15, "0.000000000000001"},
               {1.5e20, "1.50000e+20"},
               {-1.5e-20, "-1.50000e-20"},
               {-std::numeric_limits<double>::infinity(), "-INF"},
               {std::nan(""), ""}};
  for (const auto& c : cases) EXPECT_EQ(Text(c.value), c.text);

  gSettings.decimalSeparator = ',';
  EXPECT_EQ(Text(0.3), "0,3");
  EXPECT_EQ(Text(123456789012345), "123456789012345");
  PStr<80> text;
  // The flag asks for the form meant for programs, which keeps the point whatever separator the
  // user has.
  FormatReal(0.3, text, true);
  EXPECT_EQ(text, "0.3");
}

TEST(NumberFormatTest, WhatPeopleSeeAsTheSameIsMeantSo) {
  // MeantNumber removes the noise of a calculation, so 1 - 0.9 counts as 0.1, but it must not
  // merge values that differ in digits somebody could have typed. The long number with ten
  // decimals therefore stays as it is.
  const struct {
    double value, meant;
  } cases[] = {
      {1 - 0.9, 0.1}, {-(0.1 + 0.2), -0.3},
      {3 * 1.1, 3.3}, {4111111111111101, 4111111111111101},
      {4e-7, 4e-7},   {1234567890.1230412, 1234567890.1230412}};  // searches tell it from ….123
  for (const auto& c : cases) EXPECT_EQ(MeantNumber(c.value), c.meant) << c.value;
  EXPECT_NE(MeantNumber(12.345678), MeantNumber(12.345679));
  // Three ways to compute a third of a hundred may differ in their last bits, yet must count as
  // equal.
  const double margins[] = {10.0 / 30 * 100, (3.3 - 2.2) / 3.3 * 100, 100.0 / 3};
  for (const double margin : margins) EXPECT_EQ(MeantNumber(margin), MeantNumber(margins[0]));
}

TEST(NumberFormatTest, ProgramsGetAllDigits) {
  // These values need more digits than people are shown, or an exponent; the last is the largest
  // finite double. With the flag set, the text must give back the identical value, also after it
  // was turned into the user's form.
  for (const double value : {123456789012345678., 6.02214076e23, -1.602176634e-19, 1.234e17, 1e16,
                             9007199254740993e4, 1.0000000000000002e16, 1.7976931348623157e308}) {
    PStr<80> text;
    FormatReal(value, text, true);
    EXPECT_EQ(ParseReal(text, true), value) << text;
    EXPECT_EQ(ParseReal(StoredNumberForUser(text)), value) << text;
  }
}

TEST(NumberFormatTest, ReadingIsLenient) {
  // Text around the number is skipped, and no digits at all give 0. The bytes 0xD0 and 0xD1, the
  // dashes of Mac Roman, count as a minus in front of the amount, but not after a word as in
  // "Room", nor behind the digits. A later number can win: 12-14 gives -14, and 1.2.3 drops the
  // leading 1 and gives 2.3.
  const struct {
    const char* text;
    double value;
  } cases[] = {{"", 0},
               {"abc", 0},
               {"12 pieces", 12},
               {"1.5", 1.5},
               {"-2.5e3", -2500},
               {"1.5e+20", 1.5e20},
               {".", 0},
               {"$1 000.50", 1000.5},
               {"12e", 12},
               {"1.2.3", 2.3},
               {"\xD0 5", -5},
               {"\xD1$1.5", -1.5},
               {"Room \xD0 5", 5},
               {"1\xD0", 1},
               {"- 5", -5},
               {"$.50", 0.5},
               {"EUR-1.5", -1.5},
               {"EUR -.5", -0.5},
               {"1,234.50", 1234.5},
               {"12.", 12},
               {"12. 50", 12.5},
               {"12-14", -14}};
  for (const auto& c : cases) EXPECT_EQ(ParseReal(c.text), c.value) << c.text;
  gSettings.decimalSeparator = ',';
  EXPECT_EQ(ParseReal("1,5"), 1.5);
  // With the flag, the point is the decimal separator although the user's is a comma.
  EXPECT_EQ(ParseReal("1.5", true), 1.5);
  // Even a third, written with 16 digits and the user's comma, must come back as the same double.
  for (const double value : {0.1, 1.0 / 3, 12345.678, -1e-7}) {
    PStr<80> text;
    FormatReal(value, text);
    EXPECT_EQ(ParseReal(text), value);
  }
}

TEST(NumberFormatTest, SignsOfTheWordsAroundANumberAreNoneOfIts) {
  // A minus directly behind the digits negates when the text ends or a blank follows, as in
  // "12.50- EUR". It does not when a letter follows, as in "12-pack", nor when it stands for
  // missing cents, as in "49.-". Points and commas that belong to words, as in "Fr.12" or "Meier,
  // 12", do not move the decimals.
  const struct {
    char separator;
    const char* text;
    double value;
  } cases[] = {{'.', "2.5 lb.", 2.5},
               {'.', "12.50 Fr.", 12.5},
               {'.', "No. 12", 12},
               {'.', "Fr.12", 12},
               {'.', "Fr. 12.50", 12.5},
               {'.', "Rs. 1500", 1500},
               {'.', "49.-", 49},
               {'.', "12 - Hamburg", 12},
               {'.', "T-shirt 12", 12},
               {'.', "3 T-shirts", 3},
               {'.', "7 coffee-pots", 7},
               {'.', "12.50-", -12.5},
               {'.', "12.50- EUR", -12.5},
               {'.', "12-pack", 12},
               {'.', "100- ", -100},
               {',', "49,-", 49},
               {',', "1.250,50 EUR, net", 1250.5},
               {',', "Meier, 12", 12},
               {',', "12,50-", -12.5}};
  for (const auto& c : cases) {
    gSettings.decimalSeparator = c.separator;
    EXPECT_EQ(ParseReal(c.text), c.value) << c.text;
  }
}

TEST(NumberFormatTest, AmountsComeBackAsTheyWereTyped) {
  // The fixed seed repeats the same amounts in each run. They have at most 15 digits, which a
  // double carries without loss, so exact equality can be asked for with 0, 2, 3 or 6 decimals.
  std::mt19937_64 random(1);
  for (int round = 0; round < 20000; ++round) {
    const int64_t digits = static_cast<int64_t>(random() % 1'000'000'000'000'000);
    const double divisors[] = {1, 100, 1000, 1e6};
    const double value = static_cast<double>(digits) / divisors[round % 4];
    ASSERT_EQ(ParseReal(PView(Text(value))), value);
  }
}

// What is cut off behind the last place must be more than the noise of a calculation.
TEST(NumberFormatTest, NoiseCostsNoCent) {
  // Goes through the text of the value first, so both the noise removal and the cutting of the
  // pattern are tested.
  const auto shown = [](double value) { return Formatted(PView(Text(value)), "###,###,##0.00"); };
  EXPECT_EQ(shown(100000 - 99900.05), "99.95");
  EXPECT_EQ(shown(551.46 - 553.05), "-1.59");
  EXPECT_EQ(shown(1000000.1 - 0.1), "1,000,000.00");
  EXPECT_EQ(shown(82.705), "82.70") << "it is cut, not rounded";
  EXPECT_EQ(shown(0.129999), "0.12") << "somebody typed that";
  // 0.0099999999999 is 1e-13 short of 0.01 and counts as noise; 2.99999951 is 4.9e-7 short of 3,
  // counts as typed, and is cut behind the sixth place.
  EXPECT_EQ(Formatted("0.0099999999999", "0.00;-0.00;none"), "0.01");
  EXPECT_EQ(Formatted("2.99999951", "0.000000"), "2.999999");
  std::mt19937_64 random(3);
  for (int round = 0; round < 20000; ++round) {
    const auto amount = [&] { return static_cast<int64_t>(random() % 1'000'000'000); };
    // Subtracting whole cents is exact, so it gives the amount that the difference of the two
    // doubles must show.
    const int64_t had = amount(), paid = amount(), left = had - paid;
    const double difference = static_cast<double>(had) / 100 - static_cast<double>(paid) / 100;
    ASSERT_EQ(shown(difference), shown(static_cast<double>(left) / 100)) << had << " " << paid;
  }
}

// A pattern has up to three parts, divided by semicolons: for positive, negative and zero values.
// Which part applies depends on what is left after cutting, so -0.001 in two decimals counts as
// zero and loses its sign.
TEST(NumberFormatTest, PatternsTakeTheDigits) {
  OpenTestResources();  // texts of times
  // A place marked # shows nothing when no digit reaches it, 0 shows a zero, ^ a blank and * a
  // star. Too many digits turn the places into <, and a minus needs a place as well: -12 fits ##0
  // but not ##. Grouping characters appear only between digits, so 5 in ##-0 stays 5.
  const struct {
    const char *number, *pattern, *text;
  } cases[] = {{"5", "##0.00", "5.00"},
               {"0.5", "#.##", ".5"},
               {"0", "##0.00", "0.00"},
               {"1234", "### ##0", "1 234"},
               {"123456", "### ##0", "123 456"},
               {"1234567", "### ##0", "<<<<<<<"},
               {"1234", "##0", "<<<"},
               {"100", "##0", "100"},
               {"1000", "###,##0", "1,000"},
               {"-5", "###", "-5"},
               {"-12", "##0", "-12"},
               {"-12", "##", "<<"},
               {"-1234", "### ##0", "-1 234"},
               {"-123", "### ##0", "-123"},
               {"-123", "# ###", "-123"},
               {"5", "##-0", "5"},
               {"5551234", "###-####", "555-1234"},
               {"-5", "##0;(##0)", "(5)"},
               {"5", "##0;(##0)", "5"},
               {"0", "##0;(##0);none", "none"},
               {"-0.5", "##0.00", "-0.50"},
               {"-0.001", "##0.00", "0.00"},
               {"-0.001", "##0.00;(##0.00);none", "none"},
               {"-5.55112e-17", "###,##0.00", "0.00"},
               {"12.7", "##0", "12"},
               {"0", "###", ""},
               {"0.5", "###", ""},
               {"0.05", "0.0#", "0.05"},
               {"5", "##0.^^", "5   "},
               {"5", "^^0", "  5"},
               {"-5", "^^^0", "  -5"},
               {"5", "**0", "**5"},
               {"7", "$##0 each", "$7 each"},
               {"12", "no places", "no places"},
               {"1.50000e+20", "##0", "1.50000e+20"},
               {"INF", "###,##0.00", "INF"},
               {"-INF", "##0;(##0);none", "-INF"},
               {"", "##0", ""},
               {"5", "", "5"},
               {"5", "\1", "5"},
               {"255", "&$", "$FF"},
               {"255", "&$0000", "$00FF"},
               {"255", "&x", "0x00FF"},
               {"12.7", "&x", "0x000D"},
               {"3661", "&/2", "01:01"},
               {"1234.5", "&3", "1.23e+3"}};
  // Patterns that begin with & choose other forms. &x rounds 12.7 to 13, shown as 0x000D, while
  // ##0 cuts it to 12. &/2 reads 3661 as seconds and shows hours and minutes, 01:01, and &3 keeps
  // three digits in front of an exponent. Texts such as INF or 1.50000e+20 pass through number
  // patterns unchanged.
  for (const auto& c : cases) {
    EXPECT_EQ(Formatted(c.number, c.pattern), c.text) << c.number << " | " << c.pattern;
  }
  PStr<80> text("0.3");
  // The value given along takes the place of the rounded text: 0.3 alone could not yield the
  // digits 3.333.
  FormatWithPattern(text, "&4", 1.0 / 3);
  EXPECT_EQ(text, "3.333e-1");
}

TEST(NumberFormatTest, PatternsOfAllCountriesShowTheUsersSeparators) {
  OpenTestResources();
  // A pattern may be written with either separator, and its layout decides the meaning: in ###,##0
  // the comma groups, so 1234 becomes 1.234, but in ##0,000 it marks decimals, so 12,5 becomes
  // 12,500. The point in "Fr." belongs to the word and stays, and so do the repeated points of
  // ##.##.##.
  const struct {
    const char *number, *pattern, *text;
  } cases[] = {{"1234,5", "###,##0.00", "1.234,50"},
               {"1234,5", "###.##0,00", "1.234,50"},
               {"21", "##0.00", "21,00"},
               {"21", "##0,00", "21,00"},
               {"12,5", "##0,000 kg", "12,500 kg"},
               {"1234", "###,##0", "1.234"},
               {"1234", "###.##0", "1.234"},
               {"1234567", "#,###,##0", "1.234.567"},
               {"0,125", "0.000", "0,125"},
               {"-5,5", "##0.0;(##0.0)", "(5,5)"},
               {"0", "##0.0;(##0.0);0.0", "0,0"},
               {"5,5", "Fr.##0.00", "Fr.5,50"},
               {"123456", "##.##.##", "12.34.56"}};
  gSettings.decimalSeparator = ',';
  gSettings.thousandsSeparator = '.';
  for (const auto& c : cases) EXPECT_EQ(Formatted(c.number, c.pattern), c.text) << c.pattern;
  // Stored numbers may come from users with other settings. With both separators present, the
  // later one marks the decimals.
  for (const char* stored : {"1,234.5", "1.234,5", "1234.5", "1234,5"})
    EXPECT_EQ(StoredNumberForUser(stored), "1234,5") << stored;
  // Three digits behind a single separator make 1,000 a thousand, whereas behind a lone 0 they are
  // decimals, as in 0,125.
  EXPECT_EQ(StoredNumberForUser("1,000"), "1000");
  for (const char* stored : {"0.125", "0,125"})
    EXPECT_EQ(StoredNumberForUser(stored), "0,125") << stored;
  gSettings.decimalSeparator = '.';
  gSettings.thousandsSeparator = ',';
  // The same pattern as above, now with the user's separators exchanged.
  EXPECT_EQ(Formatted("1234.5", "###.##0,00"), "1,234.50");
}

TEST(NumberFormatTest, TextsFillPatternsFromTheirEnd) {
  // Characters are placed from the right: 123456 in ##-## loses its first two and gives 34-56.
  // Places left over show nothing for # and a zero for 0, while the fixed characters stay, which
  // is why 12 becomes -12. A pattern of a single # leaves the text whole.
  const struct {
    const char *text, *pattern, *result;
  } cases[] = {{"123456", "##-##", "34-56"},
               {"12", "##-##", "-12"},
               {"12", "#", "12"},
               {"5551234", "(000) 000-0000", "(000) 555-1234"},
               {"", "##", ""}};
  for (const auto& c : cases) {
    PStr<80> text(c.text);
    ApplyTextFormat(text, c.pattern);
    EXPECT_EQ(text, c.result) << c.text << " | " << c.pattern;
  }
}

TEST(NumberFormatTest, StoredPatternsHaveNames) {
  // Static because the hook below captures nothing and still has to reach it.
  static Handle stored;
  ByteWriter formats;
  // The resource is a 16-bit count followed by entries of 114 bytes, 32 for the name and 82 for
  // the format. As the count promises a third entry, the search for an unknown name has to stop at
  // the end of the handle.
  formats.U16(3);  // one more than there are
  for (const auto& [name, format] :
       {std::pair("Money", "$##0.00"), std::pair("Listed", ":100,2")}) {
    formats.PStringSlot(name, 32);
    formats.PStringSlot(format, 82);
  }
  const OwnedHandle owner(NewHandleOf(formats.Data(), formats.Size()));
  stored = owner.get();
  gStructure.GetResource = [](ResType type, int16_t) {
    return type == "STZv"_4 ? stored : nullptr;
  };
  // Plays the lookup of a string list by dropping the colon, so ":100,2" resolves to "100,2".
  gStructure.ResolveStringListReference = [](PView reference) {
    return PStr<255>(reference.substr(1));
  };
  // Names match without regard to case; an unknown one leaves the number as it was.
  EXPECT_EQ(Formatted("5", "|money"), "$5.00");
  EXPECT_EQ(ResolveNamedFormat("|Listed"), "100,2");
  EXPECT_EQ(Formatted("5", "|other"), "5");
}

}  // namespace
}  // namespace zv
