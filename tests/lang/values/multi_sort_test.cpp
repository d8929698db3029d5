/*
 * Sorts single arrays and groups of arrays and compares the result with lists written out by hand
 * or with rules that hold for seeded random input. A single array goes to SortArrayValue. A group
 * goes to SortArrays with a list of keys, each naming an array by its position and giving a
 * direction. Elements count from 1, and element 0 has no part in the order. Some tests leave a
 * hook, an ordering table or a failing allocation in global state, so what these point to has to
 * outlive the test body.
 */
#include "lang/values/multi_sort.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <type_traits>

#include "test_values.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

using Numbers = std::vector<int32_t>;
using Texts = std::vector<std::string>;

// Element 0 is set to 99, which would move if it were sorted along. The other five become -2.5, 1,
// 2, 3 and NaN, so a number that compares with nothing goes last when ascending.
TEST(MultiSortTest, SortsOneArrayWithoutElement0) {
  OwnedValue reals = RealArray({3, 1, NAN, -2.5, 2});
  ElementAt<double>(reals, 0) = 99;
  SortArrayValue(reals, true);
  EXPECT_EQ(ElementAt<double>(reals, 0), 99);
  EXPECT_EQ(ElementAt<double>(reals, 1), -2.5);
  EXPECT_EQ(ElementAt<double>(reals, 4), 3);
  EXPECT_TRUE(std::isnan(ElementAt<double>(reals, 5)));

  OwnedValue longs = LongArray({3, -1, 2});
  SortArrayValue(longs, false);
  EXPECT_EQ(NumbersOf(longs), Numbers({3, 2, -1}));

  OwnedValue dates;
  InitDateArrayValue(dates);
  // The fields are day, month, year, but the order goes by year first, then month, then day. So
  // 5-12-1999 leads, and 31-1-2001 comes before 1-2-2001 although its day is larger.
  for (const DateRecord& date : {DateRecord{1, 2, 2001}, {31, 1, 2001}, {5, 12, 1999}}) {
    AppendDateArrayElement(dates, date);
  }
  SortArrayValue(dates, true);
  EXPECT_EQ(ElementAt<DateRecord>(dates, 1).year, 1999);
  EXPECT_EQ(ElementAt<DateRecord>(dates, 2).day, 31);

  // A value that is no array is no error: the call returns 0 and leaves the number as it was.
  OwnedValue number = LongValue(5);
  EXPECT_EQ(SortArrayValue(number, true), 0);
  EXPECT_EQ(number.longint, 5);
}

// Alone they are sorted in their place, beside another array by rows.
template <class T>
void ExpectSameOrderAloneAndInRows(uint8_t type, int32_t count, bool ascending) {
  // The fixed seed gives the same numbers on every run, so a failure can be repeated.
  std::mt19937_64 random(7);
  OwnedValue array, copy, other = LongArray({});
  ASSERT_TRUE(MakeEmptyArray(array, type));
  ASSERT_TRUE(ResizeArrayValue(array, count) && ResizeArrayValue(other, count));
  // The loop starts at 0, so element 0 is filled too and the last loop also proves that both ways
  // of sorting leave it in place.
  for (int32_t i = 0; i <= count; ++i) {
    const auto number = static_cast<int64_t>(random());
    ElementAt<T>(array, i) = static_cast<T>(number);
    // The exponent runs from -99 to -1 and starts again: i = 0 gives -99, i = 98 gives -1, i = 99
    // gives -99. Without this the reals would nearly all be of similar size.
    if constexpr (std::is_same_v<T, double>)
      ElementAt<T>(array, i) = std::ldexp(static_cast<T>(number), i % 99 - 99);
  }
  // The copy has to be taken before the first sort, or the second would start from sorted input.
  DuplicateValue(array, copy);
  EXPECT_EQ(SortArrayValue(array, ascending), 0);
  EXPECT_EQ(SortArrays({{&copy, &other}, {{0, ascending}}}), 0);
  for (int32_t i = 0; i <= count; ++i) ASSERT_EQ(ElementAt<T>(array, i), ElementAt<T>(copy, i));
}

TEST(MultiSortTest, NumbersComeInTheSameOrderAloneAndInRows) {
  for (const int32_t count : {100, 10000}) {
    for (const bool ascending : {true, false}) {
      ExpectSameOrderAloneAndInRows<int16_t>(kZvIntegerArray, count, ascending);
      ExpectSameOrderAloneAndInRows<int32_t>(kZvLongintArray, count, ascending);
      ExpectSameOrderAloneAndInRows<int64_t>(kZvInteger64Array, count, ascending);
      ExpectSameOrderAloneAndInRows<double>(kZvRealArray, count, ascending);
    }
  }
}

TEST(MultiSortTest, SortsTextsByTheLanguage) {
  // An accented letter sorts as its base letter, so the e with an accent falls between "E" and
  // "f". The literals are split because the "a" would otherwise be read as a further digit of the
  // hex escape.
  OwnedValue texts = TextArray({"b",
                                "\x8e"
                                "a",
                                "", "E", "a", "f"});  // an e with an accent
  SortArrayValue(texts, true);
  EXPECT_EQ(TextsOf(texts), Texts({"", "a", "b", "E",
                                   "\x8e"
                                   "a",
                                   "f"}));

  OwnedValue strings;
  InitStringArrayValue(strings, 8);
  for (const char* text : {"b", "", "a"}) AppendTextArrayElement(strings, text);
  SortArrayValue(strings, false);
  EXPECT_EQ(TextsOf(strings), Texts({"b", "a", ""}));
}

TEST(MultiSortTest, SortsTextsByTheTablesOfADatabase) {
  // It is static because gSettings keeps a pointer to it that is still there when the test body
  // has ended.
  static OrderingTables backwards;
  // Every byte is a class of its own and the order is turned round: 'a' (97) gets 158 and 'c' (99)
  // gets 156, so "c" comes first. The empty text still leads.
  for (int i = 0; i < 256; ++i) {
    backwards.classes[i] = static_cast<uint8_t>(i);
    backwards.order[i] = static_cast<uint8_t>(255 - i);
  }
  gSettings.alternateOrdering = &backwards;
  OwnedValue texts = TextArray({"b", "a", "", "c"});
  SortArrayValue(texts, true);
  EXPECT_EQ(TextsOf(texts), Texts({"", "c", "b", "a"}));
}

// The rows are (b, 1), (a, 2), (b, 3). The first key puts "a" in front and the second, descending,
// puts 3 before 1 among the two "b". The array that is too short for three rows stays as it is,
// and the fourth element of the longer one keeps its place.
TEST(MultiSortTest, KeepsRowsTogether) {
  OwnedValue texts = TextArray({"b", "a", "b"}), numbers = LongArray({1, 2, 3});
  OwnedValue shorter = LongArray({7, 8}), longer = LongArray({1, 2, 3, 4}), flags;
  InitBooleanArrayValue(flags);
  for (const bool flag : {true, false, false}) AppendBooleanArrayElement(flags, flag);

  EXPECT_EQ(SortArrays({{&texts, &numbers, &shorter, &longer, &flags}, {{0, true}, {1, false}}}),
            0);
  EXPECT_EQ(TextsOf(texts), Texts({"a", "b", "b"}));
  EXPECT_EQ(NumbersOf(numbers), Numbers({2, 3, 1}));
  EXPECT_EQ(NumbersOf(shorter), Numbers({7, 8}));
  EXPECT_EQ(NumbersOf(longer), Numbers({2, 3, 1, 4}));
  EXPECT_EQ(NumbersOf(flags), Numbers({0, 0, 1}));
}

// Pictures can't be compared, so a key on them moves no row. By their bytes the numbers would have
// come out as 1, 2, 3.
TEST(MultiSortTest, LeavesRowsWithoutAnOrderAlone) {
  OwnedValue pictures, numbers = LongArray({3, 1, 2});
  InitPictureArrayValue(pictures);
  for (const char* picture : {"c", "a", "b"}) {
    AppendValueToArray(pictures, BytesValue(picture, kZvPicture));
  }
  EXPECT_EQ(SortArrays({{&pictures, &numbers}, {{0, true}}}), 0);
  EXPECT_EQ(NumbersOf(numbers), Numbers({3, 1, 2}));
}

TEST(MultiSortTest, IsStableInLongArraysAndLetsOthersRun) {
  // The hook is a lambda without captures, so it can reach a counter only if that is static.
  static int yields;
  yields = 0;
  gProcesses.YieldIfSliceElapsed = [] { ++yields; };
  std::mt19937 random(1);
  for (const bool ascending : {true, false}) {
    OwnedValue keys = LongArray({}), order = LongArray({});
    for (int32_t i = 0; i < 20000; ++i) {
      // 20000 rows share 5000 keys from -2500 to 2499, so about four rows have the same key. The
      // cast comes before the subtraction because the generator's numbers are unsigned and would
      // wrap below zero.
      AppendArrayElement(keys, static_cast<int32_t>(random() % 5000) - 2500);
      AppendArrayElement(order, i);
    }
    EXPECT_EQ(SortArrays({{&keys, &order}, {{0, ascending}}, ascending}), 0);
    for (int32_t i = 2; i <= 20000; ++i) {
      const int32_t before = GetArrayElementAsLong(keys, i - 1),
                    key = GetArrayElementAsLong(keys, i);
      ASSERT_TRUE(ascending ? before <= key : before >= key);
      // The second array holds the original positions. Among equal keys they must still rise, in
      // the descending sort as well, which shows that it isn't an ascending sort read backwards.
      if (before == key) {
        ASSERT_LT(GetArrayElementAsLong(order, i - 1), GetArrayElementAsLong(order, i));
      }
    }
  }
  EXPECT_GT(yields, 0);
  EXPECT_LT(yields, 100);  // only the first sort yields
}

TEST(MultiSortTest, SortsManyTexts) {
  OwnedValue texts = TextArray({}), order = LongArray({});
  std::mt19937 random(1);
  for (int32_t i = 0; i < 10000; ++i) {
    // All texts are numbers from 1000 to 2999 and so have four digits, which lets a plain
    // comparison of bytes check the order.
    AppendTextArrayElement(texts, std::to_string(1000 + random() % 2000));
    AppendArrayElement(order, i);
  }
  EXPECT_EQ(SortArrays({{&texts, &order}, {{0, false}}}), 0);
  for (int32_t i = 2; i <= 10000; ++i) {
    const std::string_view before = ArrayElementText(texts, i - 1),
                           text = ArrayElementText(texts, i);
    ASSERT_GE(before, text);
    if (before == text) {
      ASSERT_LT(GetArrayElementAsLong(order, i - 1), GetArrayElementAsLong(order, i));
    }
  }
}

TEST(MultiSortTest, ChangesNoArrayWithoutMemory) {
  for (int failing = 1; failing <= 4; ++failing) {
    OwnedValue keys = LongArray({3, 1, 2}), texts = TextArray({"c", "a", "b"});
    // The arrays are built before the failure is set up, so it hits the sort's own allocations.
    // Each of the first four must end in kMemoryFull with both arrays untouched, so nothing may be
    // moved until all memory is there.
    TestFailAlloc(failing);
    EXPECT_EQ(SortArrays({{&keys, &texts}, {{0, true}}}), kMemoryFull);
    EXPECT_EQ(NumbersOf(keys), Numbers({3, 1, 2}));
    EXPECT_EQ(TextsOf(texts), Texts({"c", "a", "b"}));
  }
}

}  // namespace
}  // namespace zv
