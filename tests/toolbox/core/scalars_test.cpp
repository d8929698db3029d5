/*
 * Checks the value classes for booleans, numbers, times, dates and the empty value: how they
 * convert into one another, turn into text, compare, and are stored and read back. Two threads run
 * through the cases: the null flag is kept apart from the datum, and input that doesn't fit is
 * cut, clamped or carried over in a defined way. Date arithmetic is tested separately, without the
 * test resources.
 */
#include "toolbox/core/scalars.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/base/clock.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

// Gives the text of a value as Mac bytes. The text starts as old, so a GetString that left its
// target alone would show up, as for VEmpty, which must give an empty text.
std::string TextOf(const VValue& value, const VValue* format = nullptr) {
  VText text("old");
  value.GetString(text, format);
  char bytes[256];
  return {bytes, static_cast<size_t>(text.ToBlock(bytes, kMacCharSet))};
}

class ScalarsTest : public testing::Test {
 protected:
  void SetUp() override { OpenTestResources(); }
};

TEST_F(ScalarsTest, NumbersAreReadAsEveryKind) {
  // Columns are the expected results of GetBoolean, GetWord, GetLong, GetLong64 and GetReal. Reals
  // are cut toward zero and clamped to the range of the integer asked for. The word is the low
  // half of the long: 1e12 gives INT32_MAX and so -1, -1e30 gives INT32_MIN and so 0. 0.5 is true
  // although its long is 0, and times and dates are false whatever they hold.
  const struct {
    std::unique_ptr<VValue> value;
    bool boolean;
    int16_t word;
    int32_t number;
    int64_t number64;
    double real;
  } cases[] = {
      {std::make_unique<VBoolean>(true), true, 1, 1, 1, 1.0},
      {std::make_unique<VWord>(int16_t{-5}), true, -5, -5, -5, -5.0},
      {std::make_unique<VLong>(70000), true, 4464, 70000, 70000, 70000.0},
      {std::make_unique<VReal>(-3.9), true, -3, -3, -3, -3.9},
      {std::make_unique<VReal>(0.5), true, 0, 0, 0, 0.5},
      {std::make_unique<VReal>(1e12), true, -1, INT32_MAX, 1000000000000, 1e12},
      {std::make_unique<VReal>(-1e30), true, 0, INT32_MIN, INT64_MIN, -1e30},
      {std::make_unique<VHour>(3725), false, 3725, 3725, 3725, 3725.0},
      {std::make_unique<VDate>(DateRecord{5, 7, 2004}), false, 0, 0, 0, 0.0},
      {std::make_unique<VEmpty>(), false, 0, 0, 0, 0.0},
  };
  for (const auto& [value, boolean, word, number, number64, real] : cases) {
    SCOPED_TRACE(testing::Message() << "kind " << value->GetKind() << " of " << real);
    EXPECT_EQ(value->GetBoolean(), boolean);
    EXPECT_EQ(value->GetWord(), word);
    EXPECT_EQ(value->GetLong(), number);
    EXPECT_EQ(value->GetTime(), number);
    EXPECT_EQ(value->GetLong64(), number64);
    EXPECT_EQ(value->GetReal(), real);
  }
  // NaN differs from zero and so counts as true; as a long it becomes the lowest number.
  EXPECT_TRUE(VReal(NAN).GetBoolean());
  EXPECT_EQ(VReal(NAN).GetLong(), INT32_MIN);
}

TEST_F(ScalarsTest, SettersConvertAndEndNull) {
  VWord word;
  word.SetNull(true);
  // Keeps the low 16 bits, 70000 - 65536 = 4464, and ends null as well.
  word.FromLong(70000);
  EXPECT_EQ(word.GetLong(), 4464);
  EXPECT_FALSE(word.IsNull());

  VBoolean boolean;
  boolean.FromReal(NAN);
  EXPECT_TRUE(boolean.GetBoolean());

  VHour time(5);
  // A time takes nothing from a boolean and keeps its 5 seconds.
  time.FromBoolean(true);
  EXPECT_EQ(time.GetLong(), 5);

  VDate date(DateRecord{5, 7, 2004});
  date.SetNull(true);
  // A number is no date, so the call changes neither the datum nor the null flag.
  date.FromLong(7);
  EXPECT_TRUE(date.IsNull());
  EXPECT_EQ(date.GetDate(), (DateRecord{5, 7, 2004}));
}

// Each kind arrives as what it is, wherever the transfer begins.
TEST_F(ScalarsTest, ValuesMoveBetweenKindsWithTheirNullFlag) {
  VHour time(3725);
  VReal real;
  time.CopyTo(real);
  EXPECT_EQ(real.GetReal(), 3725.0);
  time.SetNull(true);
  // From a null source only the flag arrives; the 3725 copied before stays underneath.
  real.FromValue(time);
  EXPECT_TRUE(real.IsNull());
  EXPECT_EQ(real.GetReal(), 3725.0);

  VLong number(7);
  number.ImportFrom(time);  // a null value has nothing to read
  EXPECT_TRUE(number.IsNull());
  EXPECT_EQ(number.GetLong(), 7);

  VStr<31> text("12:30 PM");
  time.FromString(text);
  EXPECT_EQ(time.GetLong(), 45000);
  EXPECT_FALSE(time.IsNull());

  VDate date;
  // The month comes first in this text: 5 July.
  text.FromCString("7/5/2004");
  date.FromValue(text);
  EXPECT_EQ(date.GetDate(), (DateRecord{5, 7, 2004}));
  // number is still null and holds 7; unlike real above, the date doesn't keep its old datum but
  // becomes the zero date.
  date.FromValue(number);
  EXPECT_EQ(date.GetDate(), DateRecord{});
}

TEST_F(ScalarsTest, AssignmentCopiesTheDatumAlone) {
  VHour from(0), to(60);
  // from is null and holds 0. Assignment brings over the 0 but not the flag, which CopyTo and
  // FromValue do transfer.
  from.SetNull(true);
  to = from;
  EXPECT_EQ(to.GetLong(), 0);
  EXPECT_FALSE(to.IsNull());

  int32_t elsewhere = 5;
  // This time keeps its datum in elsewhere: assigning and clearing write through to that variable,
  // which has to outlive it. The clone has storage of its own and keeps 90 after the Clear.
  VHourInMem lent(elsewhere, false);
  lent = VHour(90);
  EXPECT_EQ(elsewhere, 90);
  const std::unique_ptr<VValue> clone = lent.Clone();
  lent.Clear();
  EXPECT_EQ(elsewhere, 0);
  EXPECT_EQ(clone->GetLong(), 90);
}

TEST_F(ScalarsTest, TextsFollowTheirFormat) {
  // The format is itself a value: a pattern text for numbers, a number choosing the layout for
  // times and dates.
  const VStr<31> pattern("### ##0.00");
  const VLong hoursAndMinutes(2), iso(8);
  EXPECT_EQ(TextOf(VLong(-12)), "-12");
  EXPECT_EQ(TextOf(VReal(2.5)), "2.5");
  EXPECT_EQ(TextOf(VReal(1234.5), &pattern), "1 234.50");
  EXPECT_EQ(TextOf(VHour(3725)), "01:02:05");
  EXPECT_EQ(TextOf(VHour(3725), &hoursAndMinutes), "01:02");
  EXPECT_EQ(TextOf(VDate(DateRecord{5, 7, 2004}), &iso), "2004-07-05T00:00:00");
  EXPECT_EQ(TextOf(VEmpty()), "");
}

TEST_F(ScalarsTest, AreOrderedByTheirOwnKind) {
  // 65541 is 65536 + 5 and would equal 5 if cut to a word; the result -1 shows that the long is
  // compared in full.
  EXPECT_EQ(VWord(int16_t{5}).CompareTo(VLong(65541)), -1);
  EXPECT_EQ(VReal(1.5).CompareTo(VLong(1)), 1);
  // NaN sorts after ordinary numbers, which gives it a fixed place in an order.
  EXPECT_EQ(VReal(1.0).CompareTo(VReal(NAN)), -1);
  // The month decides before the day: 31 January is earlier than 1 February.
  EXPECT_EQ(VDate(DateRecord{31, 1, 2004}).CompareTo(VDate(DateRecord{1, 2, 2004})), -1);
  EXPECT_EQ(VHour(60).CompareTo(VLong(60)), 0);
  EXPECT_EQ(VEmpty().CompareTo(VEmpty()), kNotComparable);
}

TEST_F(ScalarsTest, AreStoredAndReadBack) {
  // The stored form is a four-byte kind, highest byte first, and then the datum in the same order.
  // The date is year, month and day as words: 0x07D4 is 2004.
  const struct {
    std::unique_ptr<VValue> value;
    std::string stored;
  } cases[] = {
      {std::make_unique<VEmpty>(), std::string("\0\0\0\0", 4)},
      {std::make_unique<VBoolean>(true), std::string("\0\0\0\1\0\1", 6)},
      {std::make_unique<VWord>(int16_t{-2}), std::string("\0\0\0\2\xFF\xFE", 6)},
      {std::make_unique<VLong>(5), std::string("\0\0\0\3\0\0\0\5", 8)},
      {std::make_unique<VReal>(1.0), std::string("\0\0\0\5\x3F\xF0\0\0\0\0\0\0", 12)},
      {std::make_unique<VHour>(61), std::string("\0\0\0\6\0\0\0\x3D", 8)},
      {std::make_unique<VDate>(DateRecord{5, 7, 2004}), std::string("\0\0\0\7\x7\xD4\0\7\0\5", 10)},
  };
  for (const auto& [value, stored] : cases) {
    SCOPED_TRACE(value->GetKind());
    OwnedHandle handle;
    ASSERT_EQ(value->SaveToHandle(handle, kWithValueKind), 0);
    EXPECT_EQ(std::string(*handle, GetHandleSize(handle.get())), stored);

    // The kinds here are below 256, so the fourth byte alone tells which one to create.
    const std::unique_ptr<VValue> read = VValue::NewValueOfKind(stored[3]);
    ASSERT_EQ(read->GetKind(), value->GetKind());
    const int32_t size = static_cast<int32_t>(stored.size()) - 4;
    ASSERT_EQ(read->LoadFromPtr(stored.data() + 4, size), 0);
    EXPECT_EQ(TextOf(*read), TextOf(*value));
    if (size > 0) {  // what ends too early changes nothing
      // The source has seven bytes because the longest datum, the real, has eight and is offered
      // one less. Bytes that differ from the datum would reveal a partial load.
      EXPECT_NE(read->LoadFromPtr("\x7F\x7F\x7F\x7F\x7F\x7F\x7F", size - 1), 0);
      EXPECT_EQ(TextOf(*read), TextOf(*value));
    }

    // The raw form carries no kind; both calls return the address behind what they handled. The
    // Clear makes sure that the text compared afterwards comes from the bytes read.
    char raw[16];
    ASSERT_EQ(value->WriteToPtr(raw), raw + value->GetDataSize());
    read->Clear();
    EXPECT_EQ(read->ReadFromPtr(raw), raw + read->GetDataSize());
    EXPECT_EQ(TextOf(*read), TextOf(*value));
  }
}

TEST_F(ScalarsTest, NewValuesAreNotNull) {
  // A new time starts at -1, which is no time of day, and a kind that can't be made here, such as
  // a blob, comes back as an empty value.
  EXPECT_EQ(VValue::NewValueOfKind(kTimeValue)->GetLong(), -1);
  EXPECT_EQ(VValue::NewValueOfKind(kBlobValue)->GetKind(), kEmptyValue);
  for (const int32_t kind : {1, 2, 3, 4, 5, 6, 7, 8, 100, 101, 102, 104, 105, 106, 107}) {
    const std::unique_ptr<VValue> value = VValue::NewValueOfKind(kind);
    EXPECT_EQ(value->GetKind(), kind);
    EXPECT_FALSE(value->IsNull());
  }
}

TEST(DateArithmeticTest, DatesOutOfRangeCarryOver) {
  // Months are brought into range first, then days. Day 0 of March is the last of February, month
  // -1 of 2004 is November 2003, and day 400 of 2004 is 400 - 366 = day 34 of 2005, 3 February.
  // The zero date stays as it is.
  const struct {
    DateRecord given, expected;
  } cases[] = {
      {{0, 3, 2004}, {29, 2, 2004}},   {{32, 1, 2004}, {1, 2, 2004}},
      {{15, 13, 2004}, {15, 1, 2005}}, {{15, -1, 2004}, {15, 11, 2003}},
      {{29, 2, 2003}, {1, 3, 2003}},   {{0, 1, 2004}, {31, 12, 2003}},
      {{29, 2, 1900}, {1, 3, 1900}},   {{31, 12, 9999}, {31, 12, 9999}},
      {{400, 1, 2004}, {3, 2, 2005}},  {{0, 0, 0}, {0, 0, 0}},
      {{1, 1, 32767}, {1, 1, 32767}},
  };
  for (const auto& [given, expected] : cases) {
    VDate date;
    date.FromDate(given);
    EXPECT_EQ(date.GetDate(), expected) << given.day << "." << given.month << "." << given.year;
  }
}

TEST(DateArithmeticTest, DatesCountInSeconds) {
  constexpr int64_t kDay = 86400;
  const auto seconds = [](DateRecord date) { return VDate(date).ToSeconds(); };
  EXPECT_EQ(seconds({1, 1, 0}), 0);
  // Year 0 counts as a leap year: 31 + 29 = 60 days before 1 March.
  EXPECT_EQ(seconds({1, 3, 0}), 60 * kDay);
  EXPECT_EQ(seconds({1, 3, 2004}) - seconds({1, 3, 2003}), 366 * kDay);
  for (const DateRecord date : {DateRecord{1, 1, 0}, {29, 2, 2000}, {31, 12, 22000}}) {
    VDate read;
    // The last second of a day must still belong to it. The dates reach to the year 22000, whose
    // seconds need 64 bits.
    read.FromSeconds(seconds(date) + kDay - 1);
    EXPECT_EQ(read.GetDate(), date);
  }
}

TEST(DateArithmeticTest, DatesMoveByYearsMonthsAndDays) {
  // Years and months are added before the result is normalized together with the days. 31 January
  // plus a month is 31 February 2003, so 3 March; 15 June 2004 less a year and six months is 15
  // December 2002, and 20 days more make 4 January 2003.
  const struct {
    DateRecord from;
    int16_t years, months, days;
    DateRecord to;
  } cases[] = {
      {{31, 1, 2003}, 0, 1, 0, {3, 3, 2003}},
      {{29, 2, 2004}, 1, 0, 0, {1, 3, 2005}},
      {{1, 1, 2004}, 0, 0, -1, {31, 12, 2003}},
      {{15, 6, 2004}, -1, -6, 20, {4, 1, 2003}},
  };
  for (const auto& [from, years, months, days, to] : cases) {
    VDate date(from);
    date.AddToDate(years, months, days);
    EXPECT_EQ(date.GetDate(), to);
  }
}

TEST(DateArithmeticTest, KnowsTheCalendar) {
  // Days of the week count from Sunday as 0 to Saturday as 6.
  EXPECT_EQ(VDate(DateRecord{1, 1, 2000}).GetDayOfWeek(), 6);
  EXPECT_EQ(VDate(DateRecord{4, 7, 2004}).GetDayOfWeek(), 0);
  EXPECT_TRUE(VDate(DateRecord{29, 2, 2000}).IsValid());
  // 1 January of year 0 is refused as a date although ToSeconds counts from it.
  for (const DateRecord wrong : {DateRecord{29, 2, 1900}, {0, 0, 0}, {1, 13, 2000}, {1, 1, 0}}) {
    EXPECT_FALSE(VDate(wrong).IsValid());
  }
}

TEST(DateArithmeticTest, TakesTodayAndNowFromTheClock) {
  TestClock("2004-07-05 01:02:05");
  VDate date;
  VHour time(0);
  // Both start as null so that the last check proves that taking the clock's value ends null.
  date.SetNull(true);
  time.SetNull(true);
  date.SetToToday();
  time.SetToNow();
  EXPECT_EQ(date.GetDate(), (DateRecord{5, 7, 2004}));
  EXPECT_EQ(time.GetLong(), 3725);
  EXPECT_FALSE(date.IsNull() || time.IsNull());
}

TEST_F(ScalarsTest, TimesAreSetInParts) {
  VHour time(3725);
  // 3725 is 01:02:05; only the minutes are replaced: 3600 + 1800 + 5 = 5405.
  time.SetMinutes(30);
  EXPECT_EQ(time.GetLong(), 5405);
  EXPECT_EQ(time.GetHours(), 1);
  EXPECT_EQ(time.GetMinutes(), 30);
  time.SetHours(23);
  time.SetSeconds(59);
  EXPECT_EQ(TextOf(time), "23:30:59");
  // An hour after 23:30:59 passes midnight and starts again from zero.
  time.AddSeconds(3600);
  EXPECT_EQ(TextOf(time), "00:30:59");
}

TEST_F(ScalarsTest, IsoTextsComeBack) {
  VStr<31> text;
  VDate date(DateRecord{5, 7, 2004});
  date.ToISOText(text);
  EXPECT_TRUE(text.EqualsCString("2004-07-05T00:00:00"));
  date.Clear();
  date.FromISOText(text);
  EXPECT_EQ(date.GetDate(), (DateRecord{5, 7, 2004}));
  // Impossible, incomplete and empty texts give the zero date, which isn't null; a null text, as
  // at the end of this test, gives null.
  for (const char* wrong : {"2004-02-30", "2004", ""}) {
    date.FromISOText(VStr<31>(wrong));
    EXPECT_EQ(date.GetDate(), DateRecord{});
    EXPECT_FALSE(date.IsNull());
  }

  VHour time(3725);
  time.ToISOText(text);
  // The full ISO form is used for a time too, with zeros for the date; reading takes the time part
  // only.
  EXPECT_TRUE(text.EqualsCString("0000-00-00T01:02:05"));
  time.Clear();
  time.FromISOText(text);
  EXPECT_EQ(time.GetLong(), 3725);
  text.SetNull(true);
  time.FromISOText(text);
  EXPECT_TRUE(time.IsNull());
}

}  // namespace
}  // namespace zv
