/*
 * Checks how values become XML Schema text and how such text becomes values again. FormatXsdValue
 * is compared with fixed texts, ParseXsdValue fills a value whose type is set beforehand, and
 * NewXsdValue makes one or refuses the text. Time zone and decimal separator belong to the whole
 * process, so tests that depend on them set them first.
 */
#include "xml/soap/xsd_values.h"

#include <gtest/gtest.h>

#include "lang/values/array_value.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// The C library takes over a changed TZ for certain once tzset is called. The zone stays set after
// the test.
void SetZone(const char* zone) {
  setenv("TZ", zone, 1);
  tzset();
}

// All but the type is zero, so Value(kZvDate) is the empty date, written as 0000-00-00.
TypedValue Value(uint8_t type) {
  TypedValue value{};
  value.type = type;
  return value;
}

TEST(XsdValuesTest, WritesWhatXmlSchemaReads) {
  TypedValue real = Value(kZvReal), longint = Value(kZvLongint), date = Value(kZvDate),
             boolean = Value(kZvBoolean), picture = Value(kZvPicture);
  real.real = -1234.5;
  longint.longint = -70000;
  // Day, month, year: the text turns them round.
  date.date = {5, 3, 2004};
  boolean.boolean = true;
  EXPECT_EQ(FormatXsdValue(real), "-1234.5");
  EXPECT_EQ(FormatXsdValue(longint), "-70000");
  EXPECT_EQ(FormatXsdValue(date), "2004-03-05");
  EXPECT_EQ(FormatXsdValue(Value(kZvDate)), "0000-00-00");
  EXPECT_EQ(FormatXsdValue(boolean), "1");
  EXPECT_EQ(FormatXsdValue(picture), "");
  longint.longint = 7;
  EXPECT_EQ(FormatXsdValue(longint, "000"), "007");
}

TEST(XsdValuesTest, TimesHaveTheZoneOfTheMoment) {
  TypedValue time = Value(kZvTime);
  // 3661 seconds are one hour, one minute and one second.
  time.time = 3661;
  // TZ counts westwards: UTC+2 lies two hours behind UTC and is written as -02:00.
  SetZone("UTC+2");
  EXPECT_EQ(FormatXsdValue(time), "01:01:01-02:00");
  SetZone("UTC-5:30");
  EXPECT_EQ(FormatXsdValue(time), "01:01:01+05:30");
  EXPECT_EQ(FormatXsdValue(time), "01:01:01+05:30");
  // The digit 6 and the byte 6 choose the same format, which puts an empty date before the time.
  EXPECT_EQ(FormatXsdValue(time, "6"), "0000-00-00T01:01:01+05:30");
  EXPECT_EQ(FormatXsdValue(time, "\6"), "0000-00-00T01:01:01+05:30");
}

TEST(XsdValuesTest, ReadsWhatItWrote) {
  gSettings.decimalSeparator = ',';  // of the desktop, which is no matter of other programs
  for (const double number : {0.0, -0.5, 1e300, 123456789.125, -1e-9, 1.0 / 3}) {
    TypedValue real = Value(kZvReal);
    real.real = number;
    TypedValue read = Value(kZvReal);
    EXPECT_TRUE(ParseXsdValue(FormatXsdValue(real), read));
    // The tolerance grows with the number, so 0.0 has to come back exactly.
    EXPECT_NEAR(read.real, number, std::abs(number) * 1e-14) << FormatXsdValue(real);
  }
  TypedValue time = Value(kZvTime), read = Value(kZvTime);
  time.time = 86399;
  EXPECT_TRUE(ParseXsdValue(FormatXsdValue(time), read));
  EXPECT_EQ(read.time, 86399);
  EXPECT_TRUE(ParseXsdValue("2026-12-31T23:59:58Z", read));
  // 23 * 3600 + 59 * 60 + 58; the date in the text is not part of the value.
  EXPECT_EQ(read.time, 86398);
}

TEST(XsdValuesTest, RefusesWhatDoesNotFit) {
  // A case without a number expects a refusal. "3.0" fits a whole number because nothing is lost,
  // "2.5" does not; 40000 is too much for 16 bits and 3000000000 for 32. An empty text counts as
  // 0.
  const struct {
    const char* text;
    uint8_t type;
    std::optional<double> number;
  } cases[] = {
      {"3.0", kZvLongint, 3},
      {" -7 ", kZvInteger, -7},
      {"+12.50", kZvReal, 12.5},
      {"", kZvLongint, 0},
      {"9007199254740993", kZvInteger64, 9007199254740993.0},
      {"2.5", kZvLongint, {}},
      {"3000000000", kZvLongint, {}},
      {"40000", kZvInteger, {}},
      {"1,5", kZvReal, {}},
      {"1,000", kZvLongint, {}},
      {"NaN", kZvReal, {}},
      {"two", kZvLongint, {}},
      {"2027-02-29", kZvDate, {}},
      {"5", kZvDate, {}},
      {"0000-00-00", kZvDate, 0},
      {"10:75:00", kZvTime, {}},
  };
  for (const auto& [text, type, number] : cases) {
    const std::optional<OwnedValue> value = NewXsdValue(text, type);
    ASSERT_EQ(value.has_value(), number.has_value()) << text;
    EXPECT_EQ(value ? ValueToReal(*value) : 0, number.value_or(0)) << text;
  }
}

TEST(XsdValuesTest, ReadsBooleansAndDates) {
  // Just "0" and the three spellings of false give false here. The blank after "False " is enough
  // to make it true, and so is an empty text.
  for (const auto& [text, expected] :
       std::initializer_list<std::pair<const char*, bool>>{{"0", false},
                                                           {"FALSE", false},
                                                           {"False", false},
                                                           {"false", false},
                                                           {"False ", true},
                                                           {"true", true},
                                                           {"yes", true},
                                                           {"", true}}) {
    TypedValue value = Value(kZvBoolean);
    EXPECT_TRUE(ParseXsdValue(text, value));
    EXPECT_EQ(value.boolean != 0, expected) << text;
  }
  for (const char* text :
       {"2004-03-15", "2004-03-15T10:00:00", "2004-03-15+01:00", "2004-03-15Z"}) {
    DateRecord date{};
    ParseXsdDate(text, date);
    EXPECT_EQ(date, (DateRecord{15, 3, 2004})) << text;
  }
  // What the text does not supply keeps its old value: "2004" changes nothing, "2004-03" changes
  // the year alone.
  DateRecord date{1, 2, 3};
  ParseXsdDate("2004", date);
  EXPECT_EQ(date, (DateRecord{1, 2, 3}));
  ParseXsdDate("2004-03", date);
  EXPECT_EQ(date, (DateRecord{1, 2, 2004}));
}

TEST(XsdValuesTest, TextsAndBytes) {
  const OwnedValue text = *NewXsdValue(std::string(40000, 'x'), kZvText);
  EXPECT_EQ(text.type, kZvText);
  // Of 40000 characters 32767 are written.
  EXPECT_EQ(FormatXsdValue(text), std::string(32767, 'x'));

  const OwnedValue blob = *NewXsdValue(std::string("a\0b", 3), kZvBlob);
  EXPECT_EQ(FormatXsdValue(blob), std::string("a\0b", 3));

  OwnedValue string;
  string.type = kZvString;
  // The capacity has to be set before parsing, for it bounds what is stored. Cutting "abcdef" to
  // "abc" still counts as success.
  string.string.capacity = 3;
  string.string.text[0] = 0;
  EXPECT_TRUE(ParseXsdValue("abcdef", string));
  EXPECT_EQ(FormatXsdValue(string), "abc");
}

TEST(XsdValuesTest, ElementsOfArrays) {
  OwnedValue names;
  InitTextArrayValue(names);
  AppendTextArrayElement(names, "Anna");
  AppendTextArrayElement(names, "Bert");
  // Elements count from 1. A place behind the last one, or a value that is no array, gives an
  // empty text.
  EXPECT_EQ(FormatXsdArrayElement(names, 2), "Bert");
  EXPECT_EQ(FormatXsdArrayElement(names, 3), "");
  EXPECT_EQ(FormatXsdArrayElement(Value(kZvLongint), 1), "");
}

}  // namespace
}  // namespace zv
