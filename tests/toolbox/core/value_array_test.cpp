/*
 * Checks arrays of typed values: their storage and current element, sorting, links between arrays,
 * searching, conversion between kinds and the stored form. Elements count from 1, a current
 * element of 0 means there is none, and a getter or setter without an index works on the current
 * one. The helpers fill arrays through the append calls and read them back as plain vectors, so
 * contents can be compared as lists. Linked arrays act as columns of one table: an append to one
 * opens a place in the others, and sorting one moves their elements along.
 */
#include "toolbox/core/array_kinds.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "toolbox/core/stream.h"

namespace zv {
namespace {

using Longs = std::vector<int32_t>;
using Texts = std::vector<std::string>;

// Numbers go in through AppendLong(), so the array converts them to its own kind: 1 and 0 become
// true and false in a VArrayBoolean.
template <class Array = VArrayLong>
Array ArrayWith(const Longs& numbers) {
  Array array;
  for (const int32_t number : numbers) array.AppendLong(number);
  return array;
}

Longs NumbersOf(const VArrayValue& array) {
  Longs numbers;
  for (int32_t i = 1; i <= array.GetCount(); ++i) numbers.push_back(array.GetLong(i));
  return numbers;
}

VArrayString TextArray(const Texts& texts) {
  VArrayString array;
  for (const std::string& text : texts) array.AppendString(VText(text));
  return array;
}

// The target starts as "old", so a GetString() that writes nothing can't pass for one that gives
// an empty text.
std::string TextAt(const VArrayValue& array, int32_t index, const VValue* format = nullptr) {
  VMacText text("old");
  array.GetString(text, format, index);
  return std::string(text.GetView());
}

Texts TextsOf(const VArrayValue& array) {
  Texts texts;
  for (int32_t i = 1; i <= array.GetCount(); ++i) texts.push_back(TextAt(array, i));
  return texts;
}

TEST(ValueArrayTest, StartsWithZerosAndNoCurrentElement) {
  VArrayLong array(3);
  EXPECT_EQ(NumbersOf(array), Longs({0, 0, 0}));
  EXPECT_EQ(array.GetCurrent(), 0);
  array.FromLong(7);  // there is no current element
  EXPECT_EQ(NumbersOf(array), Longs({0, 0, 0}));
  // A place beyond the end becomes the last one, 3. An index given to a setter isn't treated so:
  // below, 4 is ignored, and the array doesn't grow.
  array.SetCurrent(9).FromLong(7);
  EXPECT_EQ(NumbersOf(array), Longs({0, 0, 7}));
  array.FromLong(8, 4);
  EXPECT_EQ(array.GetLong(4), 0);
}

TEST(ValueArrayTest, NumbersComeBackUnlessTheyAreGivenUp) {
  VArrayLong array = ArrayWith({1, 2, 3});
  array.SetCurrent(3);
  // Shrinking keeps the numbers behind the new end, so growing back to 3 shows 2 and 3 again. With
  // true they are given up, and growing brings zeros. The current element moves from 3 to the new
  // end.
  array.SetCount(1);
  EXPECT_EQ(array.GetCurrent(), 1);
  array.SetCount(3);
  EXPECT_EQ(NumbersOf(array), Longs({1, 2, 3}));
  array.SetCount(1, true);
  array.SetCount(3);
  EXPECT_EQ(NumbersOf(array), Longs({1, 0, 0}));
  array.SetCount(-5);
  EXPECT_EQ(array.GetCount(), 0);
}

TEST(ValueArrayTest, StaysAsItIsWithoutMemory) {
  VArrayLong array = ArrayWith({1, 2});
  array.SetCount(INT32_MAX);  // more bytes than a block can have
  EXPECT_EQ(NumbersOf(array), Longs({1, 2}));
  // From here on memory can't be had. The results are looked at after the second call, so that the
  // checks themselves don't run under the limit.
  TestMemoryLimit(0);
  array.SetCount(100000);
  const int32_t appended = ArrayWith({}).AppendLong(5);
  TestMemoryLimit(-1);
  EXPECT_EQ(NumbersOf(array), Longs({1, 2}));
  EXPECT_EQ(appended, 1);
}

TEST(ValueArrayTest, InsertsAndDeletes) {
  VArrayLong array = ArrayWith({10, 20, 30});
  array.SetCurrent(3);
  array.InsertElements(2, 1);
  EXPECT_EQ(NumbersOf(array), Longs({10, 0, 20, 30}));
  // One past the last of four elements is a valid place and means appending; with two elements
  // left, 4 is no longer valid and nothing happens.
  array.InsertElements(5, 2);
  EXPECT_EQ(NumbersOf(array), Longs({10, 0, 20, 30, 0, 0}));
  array.DeleteElements(2, 1);
  // A count that reaches past the end deletes up to the end. The current element was 3 and becomes
  // 2, the last one left.
  array.DeleteElements(3, 99);
  EXPECT_EQ(NumbersOf(array), Longs({10, 20}));
  EXPECT_EQ(array.GetCurrent(), 2);
  array.InsertElements(4, 1);  // there is no such place
  array.DeleteElements(0, 1);
  EXPECT_EQ(NumbersOf(array), Longs({10, 20}));
  array.InsertElements(3, 1);  // the deleted one doesn't come back
  EXPECT_EQ(NumbersOf(array), Longs({10, 20, 0}));
  array.Clear();
  EXPECT_EQ(array.GetCount(), 0);

  // Deleting the second of 1, 0, 1, 0 moves the later ones down, and the place gained by growing
  // again holds false.
  VArrayBoolean bits = ArrayWith<VArrayBoolean>({1, 0, 1, 0});
  bits.DeleteElements(2, 1);
  EXPECT_EQ(NumbersOf(bits), Longs({1, 1, 0}));
  bits.SetCount(4);
  EXPECT_EQ(NumbersOf(bits), Longs({1, 1, 0, 0}));

  VArrayString texts = TextArray({"a", "b", "c"});
  // New places in a string array hold no object at all: GetAt() gives null there, while
  // GetString() gives an empty text.
  texts.InsertElements(2, 2);
  EXPECT_EQ(TextsOf(texts), Texts({"a", "", "", "b", "c"}));
  EXPECT_FALSE(texts.GetAt(2));
  texts.DeleteElements(1, 3);
  EXPECT_EQ(TextsOf(texts), Texts({"b", "c"}));
}

TEST(ValueArrayTest, ReordersAndReverses) {
  VArrayLong numbers = ArrayWith({10, 20, 30});
  // The order is zero-based, unlike element indexes, and names the source for each place: 2 puts
  // 30 first, then 0 and 1 bring 10 and 20.
  const int32_t order[] = {2, 0, 1};
  numbers.Reorder(order);
  EXPECT_EQ(NumbersOf(numbers), Longs({30, 10, 20}));
  numbers.Reverse();
  EXPECT_EQ(NumbersOf(numbers), Longs({20, 10, 30}));
  VArrayString texts = TextArray({"a", "b", "c"});
  texts.Reorder(order);
  texts.Reverse();
  EXPECT_EQ(TextsOf(texts), Texts({"b", "a", "c"}));
}

TEST(ValueArrayTest, CopiesOwnTheirElements) {
  VArrayString source = TextArray({"a", "b"});
  source.SetCurrent(1);
  // The clone's current element is its last, 2, while CopyFrom() takes over the source's 1.
  const std::unique_ptr<VValue> clone = source.Clone();
  VArrayString copy = TextArray({"old", "old", "old"});
  copy.CopyFrom(source);
  // Copying an array to itself must not free the elements before they are read.
  source.CopyFrom(source);
  source.FromString(VText("x"), 1);
  EXPECT_EQ(TextsOf(source), Texts({"x", "b"}));
  EXPECT_EQ(TextsOf(copy), Texts({"a", "b"}));
  EXPECT_EQ(copy.GetCurrent(), 1);
  EXPECT_EQ(TextsOf(static_cast<VArrayString&>(*clone)), Texts({"a", "b"}));
  EXPECT_EQ(static_cast<VArrayString&>(*clone).GetCurrent(), 2);
  // An array of another kind is refused, and the target keeps what it had.
  copy.CopyFrom(ArrayWith({1}));  // of another kind
  EXPECT_EQ(copy.GetCount(), 2);
}

TEST(ValueArrayTest, SortedArraysStaySorted) {
  VArrayLong array = ArrayWith({9, 1, 3});
  array.SetCurrent(1);
  // Sorting gives 1, 3, 9, and the current element follows its value 9 from place 1 to 3.
  array.SetSorted(true);
  EXPECT_EQ(array.GetCurrent(), 3);
  EXPECT_EQ(array.AppendLong(5), 3);
  EXPECT_EQ(NumbersOf(array), Longs({1, 3, 5, 9}));
  EXPECT_EQ(array.GetLong(), 5);  // the current place stays, as before any append
  // In a sorted array the asked place gives way to the order, so the new 0 goes to the front. With
  // true as the last argument it stays at place 3, though that breaks the order.
  array.InsertElements(3, 1);
  EXPECT_EQ(NumbersOf(array), Longs({0, 1, 3, 5, 9}));
  array.InsertElements(3, 1, true);
  EXPECT_EQ(NumbersOf(array), Longs({0, 1, 0, 3, 5, 9}));
  const int32_t block[] = {7, 6};
  array.SetFromBlock(block, 2);
  EXPECT_EQ(NumbersOf(array), Longs({6, 7}));
}

TEST(ValueArrayTest, SortingTakesTheCurrentElementAlong) {
  VArrayLong array = ArrayWith({3, 1, 2});
  array.SetCurrent(1);
  array.Sort(true);
  EXPECT_EQ(NumbersOf(array), Longs({3, 2, 1}));
  EXPECT_EQ(array.GetCurrent(), 1);
  array.SetSorted(true);
  EXPECT_EQ(NumbersOf(array), Longs({1, 2, 3}));
  EXPECT_EQ(array.GetCurrent(), 3);
  // The 1 becomes 9 and moves to the end. The current element stays with the 3, which is now at 2.
  // The next setter changes that 3 to 1, and the current element goes with it to the front.
  array.FromLong(9, 1);
  EXPECT_EQ(NumbersOf(array), Longs({2, 3, 9}));
  EXPECT_EQ(array.GetCurrent(), 2);
  array.FromLong(1);
  EXPECT_EQ(NumbersOf(array), Longs({1, 2, 9}));
  EXPECT_EQ(array.GetCurrent(), 1);

  VArrayReal reals = VArrayReal(3);
  reals.FromReal(2, 1);
  // NaN is neither less nor greater than any number, so sorting needs a rule of its own for it. It
  // goes first, and 2 is then found behind it at 3.
  reals.FromReal(NAN, 2);
  reals.FromReal(1, 3);
  reals.SetSorted(true);
  EXPECT_TRUE(std::isnan(reals.GetReal(1)));
  EXPECT_EQ(reals.Find(2), 3);
}

TEST(ValueArrayTest, LinkedArraysGrowAndSortTogether) {
  VArrayLong keys = ArrayWith({30, 10, 20});
  VArrayString names = TextArray({"c", "a", "b"});
  auto longer = std::make_unique<VArrayLong>(ArrayWith({1, 2, 3, 4, 5}));
  // Linking joins all three: longer is linked to names alone, yet an append to keys reaches it
  // too.
  names.SetLinkedArrays(&keys);
  longer->SetLinkedArrays(&names);

  // The new place is opened at the same index, 4, in each linked array. In the longer one that
  // lies before its 4 and 5, which move up. With false, as below, only keys grows.
  EXPECT_EQ(keys.AppendLong(5), 4);
  EXPECT_EQ(TextsOf(names), Texts({"c", "a", "b", ""}));
  EXPECT_EQ(NumbersOf(*longer), Longs({1, 2, 3, 0, 4, 5}));
  EXPECT_EQ(keys.AppendLong(40, false), 5);
  EXPECT_EQ(names.GetCount(), 4);

  // Sorting is refused while the counts differ, since rows could not be matched. Cutting keys to 4
  // and removing longer, which has 6, leaves two arrays of equal length that can be sorted.
  keys.Sort();  // their counts differ
  EXPECT_EQ(NumbersOf(keys), Longs({30, 10, 20, 5, 40}));
  keys.SetCount(4);
  longer.reset();  // leaves the others linked
  keys.Sort();
  EXPECT_EQ(NumbersOf(keys), Longs({5, 10, 20, 30}));
  EXPECT_EQ(TextsOf(names), Texts({"", "a", "b", "c"}));

  // Taken out of the link, keys no longer grows with names.
  keys.SetLinkedArrays(nullptr);
  names.AppendString(VText("d"));
  EXPECT_EQ(keys.GetCount(), 4);
}

TEST(ValueArrayTest, NewRowsFindTheirPlace) {
  // The fixed seed gives the same keys in every run.
  std::mt19937 random(3);
  VArrayLong keys, rows;
  rows.SetLinkedArrays(&keys);
  keys.SetSorted(true);
  std::vector<std::pair<int32_t, int32_t>> expected;
  for (int32_t row = 1; row <= 200; ++row) {
    const auto key = static_cast<int32_t>(random() % 50);
    // AppendLong() returns the place where the key was sorted in and opens the same place in rows,
    // so the row number written there belongs to its key.
    rows.FromLong(row, keys.AppendLong(key));
    expected.emplace_back(key, row);
    if (row % 20 == 0) {
      // A changed key moves to a new place and must take its row along. At row 20, row 10 gets key
      // 7; expected is still in row order, so its entry is at index 9.
      keys.FromLong(7, rows.Find(row / 2));
      expected[row / 2 - 1].first = 7;
    }
  }
  std::ranges::sort(expected);
  std::vector<std::pair<int32_t, int32_t>> found;
  for (int32_t i = 1; i <= 200; ++i) found.emplace_back(keys.GetLong(i), rows.GetLong(i));
  // Only the keys' order is checked before the full sort, because rows with equal keys may stand
  // in any order among themselves.
  EXPECT_TRUE(std::ranges::is_sorted(found, {}, &std::pair<int32_t, int32_t>::first));
  std::ranges::sort(found);
  EXPECT_EQ(found, expected);
}

TEST(ValueArrayTest, FindsByOrder) {
  const VArrayLong array = ArrayWith({10, 20, 30, 20});
  EXPECT_EQ(array.Find(20), 2);
  EXPECT_EQ(array.Find(20, 3), 4);
  EXPECT_EQ(array.Find(20, 3, false), 2);
  // The relation is that of the element to the value: the first element greater than 25 is 30, at
  // 3, and the first one less is 10, at 1.
  EXPECT_EQ(array.Find(25, 1, true, kFindGreater), 3);
  EXPECT_EQ(array.Find(25, 1, true, kFindLess), 1);
  EXPECT_EQ(array.Find(20, 1, true, kFindGreaterOrEqual), 2);
  EXPECT_EQ(array.Find(10, 2, true, kFindLessOrEqual), kNotFound);
  EXPECT_EQ(array.Find(5, 1, true, kFindLess), kNotFound);
  EXPECT_EQ(array.Find(20, 5), kNotFound);
  EXPECT_EQ(array.FindValue(VStr<31>("30")), 3);
  // The same call gave 2 for a VArrayLong. With false, a VArrayWord still answers with the match
  // at 4, so kinds can't be exchanged here without checking the direction.
  EXPECT_EQ(ArrayWith<VArrayWord>({10, 20, 30, 20}).Find(20, 3, false), 4);
  EXPECT_EQ(ArrayWith<VArrayBoolean>({1, 0, 1, 1}).Find(false, 4, false), 2);

  VArrayDate dates;
  for (const DateRecord date : {DateRecord{1, 3, 2004}, {31, 1, 2004}}) dates.AppendDate(date);
  // Records are day, month, year, but they compare by year and month first: January 31 comes
  // before February 1.
  EXPECT_EQ(dates.Find({1, 2, 2004}, 1, true, kFindLess), 2);
}

// Setters that don't sort leave elements where a search by halves would miss them.
TEST(ValueArrayTest, FindsInSortedArraysWhateverTheirOrder) {
  VArrayLong numbers = ArrayWith({1, 2, 2, 2, 3});
  numbers.SetSorted(true);
  EXPECT_EQ(numbers.Find(2), 3);  // the middle one
  // A start of 2 gives the first match from there, not the middle one.
  EXPECT_EQ(numbers.Find(2, 2), 2);
  numbers.Reverse();
  EXPECT_EQ(numbers.Find(3), 1);
  numbers.Sort();
  numbers.DeleteElements(1, 1);
  EXPECT_EQ(numbers.Find(3), 4);

  VArrayDate dates(3);
  dates.SetSorted(true);
  // FromDate() leaves the element where it is. Had the array been sorted again, the date of 2004
  // would be last, at 3, behind the empty one and 2002.
  dates.FromDate({1, 1, 2004}, 1);
  dates.FromDate({1, 1, 2002}, 2);
  EXPECT_EQ(dates.Find({1, 1, 2004}), 1);

  VArrayString texts = TextArray({"x", "m", "a"});
  texts.SetSorted(true);
  EXPECT_EQ(texts.Find(VText("M")), 2);
  // This puts "z" before "m" and "x" in an array that still counts as sorted, so a search that
  // trusts the order would go right and miss it.
  texts.SetAt(std::make_unique<VText>("z"), 1);
  EXPECT_EQ(texts.Find(VText("z")), 1);
  EXPECT_EQ(texts.Find(VText("x@")), 3);
}

TEST(ValueArrayTest, FindsTexts) {
  // Longer than the 255 characters a Pascal string can hold, so a search that goes through one
  // would cut it.
  const std::string longText(300, 'q');
  VArrayString texts = TextArray({"a", "c", "b", longText});
  EXPECT_EQ(texts.Find(VText("b"), 1, true, kFindTextAtOrAfter), 2);
  EXPECT_EQ(texts.Find(VText("b"), 1, true, kFindTextBefore), 1);
  EXPECT_EQ(texts.Find(VText("B"), 4, false), 3);
  EXPECT_EQ(texts.Find(VText(longText)), 4);
  EXPECT_EQ(texts.FindValue(VText(longText)), 4);
  EXPECT_EQ(texts.CompareTo(VText(longText), false, 4), 0);
  // The new place without an object counts as before "b", but it doesn't match a search for an
  // empty text.
  texts.InsertElements(1, 1);
  EXPECT_EQ(texts.Find(VText("b"), 1, true, kFindTextBefore), 1);
  EXPECT_EQ(texts.Find(VText(""), 1, true), kNotFound);
}

TEST(ArrayKindsTest, NumbersConvertAsTheirValuesDo) {
  VArrayWord words(1);
  // Only the low 16 bits are kept: 70000 - 65536 = 4464. Reals lose their fraction toward zero, so
  // -2.7 becomes -2.
  words.FromLong(70000, 1);
  EXPECT_EQ(words.GetLong(1), 4464);
  words.FromReal(-2.7, 1);
  EXPECT_EQ(words.GetReal(1), -2.0);

  VArrayReal reals(2);
  reals.FromReal(0.5, 1);
  reals.FromReal(1e10, 2);
  // Truth is taken from the real itself, not from its whole part, which is 0. A real too large for
  // an int32_t gives the largest one instead of wrapping.
  EXPECT_TRUE(reals.GetBoolean(1));
  EXPECT_EQ(reals.GetLong(1), 0);
  EXPECT_EQ(reals.GetLong(2), INT32_MAX);

  VArrayHour times(1);
  times.FromBoolean(true, 1);
  EXPECT_TRUE(times.GetBoolean(1));
  times.FromValue(VStr<31>("1:02:05"), 1);
  // 1:02:05 is 3600 + 120 + 5 seconds.
  EXPECT_EQ(times.GetLong(1), 3725);
  VHour time(0);
  times.CopyTo(time, 1);
  EXPECT_EQ(time.GetLong(), 3725);
  EXPECT_EQ(times.CompareTo(VHour(60), false, 1), 1);

  VArrayBoolean booleans(1);
  booleans.ImportFrom(VLong(2), 1);
  EXPECT_TRUE(booleans.GetBoolean(1));
  EXPECT_EQ(TextAt(booleans, 1), "");

  const VStr<31> pattern("#0.0");
  EXPECT_EQ(TextAt(reals, 1, &pattern), "0.5");
  EXPECT_EQ(TextAt(reals, 3, &pattern), "");
}

TEST(ArrayKindsTest, DatesAreKeptAsTheyAre) {
  VArrayDate dates(2);
  // January 32 goes in and comes out unchanged: the array doesn't check dates. FromLong() has no
  // meaning for a date and leaves the element alone.
  dates.FromDate({32, 1, 2004}, 1);
  dates.FromValue(VDate(DateRecord{5, 7, 2004}), 2);
  dates.FromLong(5, 2);
  EXPECT_EQ(dates.GetDate(1), (DateRecord{32, 1, 2004}));
  dates.SetCurrent(1);
  VDate exported;
  dates.ExportTo(exported, 2);  // not the current one
  EXPECT_EQ(exported.GetDate(), (DateRecord{5, 7, 2004}));
  EXPECT_EQ(dates.GetLong(2), 0);
}

TEST(ArrayKindsTest, StringsAreMadeWhenNeeded) {
  VArrayString texts(3);
  // The place was empty, so a string with room for 31 characters is made. The 300 characters below
  // don't fit into it, and a larger one takes its place.
  texts.FromLong(12, 1);
  EXPECT_EQ(texts.GetAt(1)->GetMaxLength(), 31);
  EXPECT_EQ(texts.GetReal(1), 12.0);
  texts.FromString(VText(std::string(300, 'x')), 1);
  EXPECT_EQ(texts.GetAt(1)->GetLength(), 300);
  texts.FromReal(3.5, 2);
  EXPECT_EQ(texts.GetReal(2), 3.5);
  VStr<31> text("old");
  texts.CopyTo(text, 3);
  EXPECT_TRUE(text.IsEmpty());
  EXPECT_EQ(texts.AppendObject(std::make_unique<VMacStr<8>>("end")), 4);
  EXPECT_EQ(TextAt(texts, 4), "end");
  texts.SetAt(std::make_unique<VText>("nowhere"), 9);
  EXPECT_EQ(texts.GetCount(), 4);
}

TEST(ArrayKindsTest, ImagesTakePicturesAlone) {
  class Picture final : public VValueSingle {
   public:
    std::unique_ptr<VValue> Clone() const override { return std::make_unique<Picture>(); }
    int32_t GetKind() const override { return kPictureValue; }
    bool IsComparable() const override { return false; }
    int32_t CompareTo(const VValue&, bool, int32_t) const override { return kNotComparable; }
  };
  VArrayImage images(2);
  images.FromValue(Picture(), 1);
  EXPECT_TRUE(images.GetAt(1));
  // A value of another kind empties the place instead of leaving the old picture there.
  images.FromValue(VLong(1), 1);
  EXPECT_FALSE(images.GetAt(1));
  images.SetSorted(true);
  EXPECT_EQ(images.CompareTo(Picture()), kNotComparable);
  EXPECT_EQ(images.FindValue(Picture()), kNotFound);
  OwnedHandle handle;
  EXPECT_EQ(images.SaveToHandle(handle), kNotStreamable);
}

TEST(ArrayKindsTest, AreStoredAndReadBack) {
  VArrayDate dates;
  dates.AppendDate({5, 7, 2004});
  VArrayReal reals(1);
  reals.FromReal(1, 1);
  VArrayString texts;
  texts.AppendObject(std::make_unique<VText>("ab"));
  texts.SetCount(2);
  texts.AppendObject(std::make_unique<VMacStr<8>>());
  const struct {
    // These references bind to arrays made inside the braces, which then live as long as cases
    // does. Filling a vector one case at a time would leave them dangling.
    const VArrayValue& array;
    std::string stored;
  } cases[] = {
      {ArrayWith<VArrayBoolean>({1, 0, 0, 0, 0, 0, 0, 1, 1, 0}),
       std::string("\0\0\0\x64\0\0\0\xA\x81\1", 10)},
      {ArrayWith<VArrayWord>({1, -2}), std::string("\0\0\0\x65\0\0\0\2\0\1\xFF\xFE", 12)},
      {ArrayWith<VArrayLong>({5}), std::string("\0\0\0\x66\0\0\0\1\0\0\0\5", 12)},
      {reals, std::string("\0\0\0\x68\0\0\0\1\x3F\xF0\0\0\0\0\0\0", 16)},
      {ArrayWith<VArrayHour>({61}), std::string("\0\0\0\x69\0\0\0\1\0\0\0\x3D", 12)},
      {dates, std::string("\0\0\0\x6A\0\0\0\1\0\5\0\7\x7\xD4", 14)},
      {texts, std::string("\0\0\0\x6B\0\0\0\3"
                          "\0\0\0\2\0\0\0\2\0\0\0\2\0a\0b\0\0"
                          "NULL\0\0\0\3\0\0\0\0",
                          38)},
  };
  for (const auto& [array, stored] : cases) {
    SCOPED_TRACE(array.GetKind());
    OwnedHandle handle;
    ASSERT_EQ(array.SaveToHandle(handle, kWithValueKind), 0);
    EXPECT_EQ(std::string(*handle, GetHandleSize(handle.get())), stored);

    const std::unique_ptr<VValue> read = VValue::NewValueOfKind(array.GetKind());
    auto& readArray = static_cast<VArrayValue&>(*read);
    // The kind has done its work in NewValueOfKind(), and LoadFromPtr() expects the count first.
    const std::string_view elements = std::string_view(stored).substr(4);
    ASSERT_EQ(read->LoadFromPtr(elements.data(), static_cast<int32_t>(elements.size())), 0);
    EXPECT_EQ(NumbersOf(readArray), NumbersOf(array));
    EXPECT_EQ(TextsOf(readArray), TextsOf(array));

    EXPECT_NE(read->LoadFromPtr(elements.data(), static_cast<int32_t>(elements.size()) - 1), 0);
    // Counts of 2147483647 and -1, and a huge count followed by four bytes. Loading must measure
    // the count against the bytes at hand and report an error.
    const std::string hostile[] = {"\x7F\xFF\xFF\xFF", "\xFF\xFF\xFF\xFF", "\x7F\xFF\xFF\xFF????"};
    for (const std::string& bytes : hostile) {
      EXPECT_NE(read->LoadFromPtr(bytes.data(), static_cast<int32_t>(bytes.size())), 0);
    }
  }
  EXPECT_TRUE(texts.GetAt(3));
  // Storing and reading as text must not have made an object in the empty place.
  EXPECT_FALSE(texts.GetAt(2));
}

TEST(ArrayKindsTest, TravelInEveryFormat) {
  VArrayReal reals(2);
  reals.FromReal(1, 1);
  reals.FromReal(-0.1, 2);
  VArrayDate dates;
  dates.AppendDate({5, 7, 2004});
  const VArrayLong longs = ArrayWith({5, -70000});
  const VArrayString texts = TextArray({"a", "\x8E"});
  for (const int16_t format : {kBigEndianExtendedReals, kBigEndian, kLittleEndian}) {
    VHandleStream stream;
    stream.DoOpenWriting();
    // Data goes from the first format to the second, so reading below swaps the two.
    stream.SetFormat(kBigEndian, format);
    const VArrayValue* const arrays[] = {&reals, &dates, &longs, &texts};
    for (const VArrayValue* array : arrays) stream.WriteObject(*array, true);
    ASSERT_EQ(stream.DoCloseWriting(true), 0);

    stream.DoOpenReading();
    stream.SetFormat(format, kBigEndian);
    for (const VArrayValue* array : arrays) {
      // WriteObject() was told to put the kind first, so it has to be taken from the stream before
      // the elements. Objects are read in the order they were written.
      const std::unique_ptr<VValue> read = VValue::NewValueOfKind(stream.GetLong());
      EXPECT_EQ(stream.ReadObject(*read), 0);
      ASSERT_EQ(read->GetKind(), array->GetKind());
      EXPECT_EQ(TextsOf(static_cast<VArrayValue&>(*read)), TextsOf(*array));
      EXPECT_EQ(read->GetReal(2), array->GetReal(2));
    }
    // Any kind that reads more or fewer bytes than it wrote would leave the position off the end.
    EXPECT_EQ(stream.GetPos(), stream.GetSize());
  }
}

TEST(ArrayKindsTest, LongArraysComeBackWhole) {
  std::mt19937 random(1);
  // One more than a multiple of 8, so the last boolean needs a byte of its own.
  VArrayBoolean bits(10001);
  VArrayLong longs(10001);
  for (int32_t i = 1; i <= 10001; ++i) {
    bits.FromBoolean(random() & 1, i);
    longs.FromLong(static_cast<int32_t>(random()), i);
  }
  for (VArrayValue* array : std::initializer_list<VArrayValue*>{&bits, &longs}) {
    const Longs before = NumbersOf(*array);
    OwnedHandle handle;
    ASSERT_EQ(array->SaveToHandle(handle), 0);
    array->Clear();
    ASSERT_EQ(array->LoadFromHandle(handle.get()), 0);
    EXPECT_EQ(NumbersOf(*array), before);
  }
}

}  // namespace
}  // namespace zv
