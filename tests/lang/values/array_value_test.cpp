/*
 * Checks arrays held in an OwnedValue: how they start, grow, shrink, convert, are searched and
 * give their memory back. Elements count from 1, and element 0 exists besides them without
 * counting towards the size. TestLiveHandles shows whether the texts an array owns are freed, and
 * TestMemoryLimit makes growing fail. The last array test turns compiled variables on, after which
 * a value keeps its declared type.
 */
#include "lang/values/array_value.h"

#include <gtest/gtest.h>

#include "test_values.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

using Numbers = std::vector<int32_t>;
using Texts = std::vector<std::string>;

OwnedValue BooleanArray(std::initializer_list<int> booleans) {
  OwnedValue array;
  InitBooleanArrayValue(array);
  for (const int boolean : booleans) AppendBooleanArrayElement(array, boolean != 0);
  return array;
}

OwnedValue StringArray(int16_t slotSize, std::initializer_list<std::string_view> texts) {
  OwnedValue array;
  InitStringArrayValue(array, slotSize);
  for (const std::string_view text : texts) AppendTextArrayElement(array, text);
  return array;
}

TEST(ArrayValueTest, StartsWithElement0Alone) {
  // The loop relies on the array types having consecutive numbers. The slot size 4 matters only
  // for strings.
  for (uint8_t type = kZvRealArray; type <= kZvBooleanArray; ++type) {
    SCOPED_TRACE(type);
    OwnedValue array;
    NewArrayOfType(array, type, 4);
    EXPECT_EQ(array.type, type);
    EXPECT_EQ(GetArraySize(array), 0);
    EXPECT_EQ(array.array.current, 0);
    // Even an empty array needs room for element 0, and for booleans that is a single byte.
    EXPECT_GE(GetHandleSize(array.array.elements), 1);
    EXPECT_EQ(GetArrayElementAsReal(array, 0), 0);
    EXPECT_EQ(ArrayElementText(array, 0), "");
  }
  OwnedValue none;
  NewArrayOfType(none, kZvBlobArray);
  EXPECT_EQ(none.type, kZvUndefined);
  // A size of -1 marks a value that is no array, unlike an empty array with 0.
  EXPECT_EQ(GetArraySize(none), -1);
}

TEST(ArrayValueTest, AppendsNumbersToAnyNumericArray) {
  OwnedValue reals = RealArray({2.5}), longs = LongArray({}), integers;
  InitIntegerArrayValue(integers);
  EXPECT_TRUE(AppendIntegerArrayElement(reals, 7));
  EXPECT_TRUE(AppendRealArrayElement(longs, 2.5));
  EXPECT_TRUE(AppendValueToArray(longs, RealValue(3.5)));
  EXPECT_TRUE(AppendValueToArray(longs, LongValue(61, kZvTime)));
  EXPECT_TRUE(AppendValueToArray(longs, BooleanValue(true)));
  EXPECT_TRUE(AppendArrayElement(integers, 65537));
  EXPECT_EQ(GetArrayElementAsReal(reals, 1), 2.5);
  EXPECT_EQ(GetArrayElementAsReal(reals, 2), 7);
  // Halves go to the even neighbour: 2.5 becomes 2 and 3.5 becomes 4. The time counts as its 61
  // seconds, and true as 1.
  EXPECT_EQ(NumbersOf(longs), Numbers({2, 4, 61, 1}));
  // An integer keeps the low 16 bits, so 65537 becomes 1.
  EXPECT_EQ(NumbersOf(integers), Numbers({1}));
  EXPECT_FALSE(AppendTextArrayElement(longs, "text"));
  EXPECT_FALSE(AppendDateArrayElement(longs, {1, 1, 2000}));
  OwnedValue texts = TextArray({});
  EXPECT_FALSE(AppendArrayElement(texts, 1));
}

TEST(ArrayValueTest, KeepsWhatItHoldsWhenItCantGrow) {
  OwnedValue array = LongArray({1, 2, 3});
  // Uses up any spare room first. Element 0 and the next one make count + 2 longints of 4 bytes,
  // so when the loop ends, one more element can't fit and the next append has to grow the handle.
  while (GetHandleSize(array.array.elements) >= 4 * (array.array.count + 2)) {
    AppendArrayElement(array, 0);
  }
  const int32_t count = array.array.count;
  TestMemoryLimit(0);
  EXPECT_FALSE(AppendArrayElement(array, 4));
  TestMemoryLimit(-1);
  EXPECT_EQ(GetArraySize(array), count);
  EXPECT_EQ(GetArrayElementAsLong(array, 3), 3);
}

TEST(ArrayValueTest, ReadsNothingOutsideTheArray) {
  const OwnedValue longs = LongArray({5, 6}), texts = TextArray({"one"});
  EXPECT_EQ(GetArrayElementAsLong(longs, 3), 0);
  EXPECT_EQ(GetArrayElementAsLong(longs, -1), 0);
  // Reading a real as a longint cuts it towards zero, while appending one rounds it.
  EXPECT_EQ(GetArrayElementAsLong(RealArray({-2.7}), 1), -2);
  EXPECT_FALSE(GetBooleanArrayElement(longs, 1));
  PStr<10> text = "old";
  GetTextArrayElement(texts, 2, text);
  EXPECT_TRUE(text.IsEmpty());
  DateRecord date{1, 2, 3};
  // On a wrong type the date is left as it was, whereas a text read from outside the array is
  // emptied.
  GetDateArrayElement(longs, 1, date);
  EXPECT_EQ(date, (DateRecord{1, 2, 3}));
}

TEST(ArrayValueTest, CutsStringsToTheirSlots) {
  // A slot of 4 bytes holds three characters, so "abcdef" becomes "abc".
  OwnedValue array = StringArray(4, {"abcdef", "x"});
  EXPECT_EQ(TextsOf(array), Texts({"abc", "x"}));
  const OwnedHandle ten(NewHandleOf("0123456789", 10));
  SetTextArrayElementHandle(array, 2, ten.get());
  EXPECT_EQ(TextsOf(array), Texts({"abc", "012"}));
  SetTextArrayElementHandle(array, 1, nullptr);
  EXPECT_EQ(TextsOf(array), Texts({"", "012"}));
}

TEST(ArrayValueTest, ReplacesTexts) {
  const int32_t before = TestLiveHandles();
  {
    OwnedValue array = TextArray({"one", "two"});
    const OwnedHandle longText(NewHandle(40000));
    SetTextArrayElementHandle(array, 1, longText.get());
    // Texts are cut to 32767 characters, the most a signed 16-bit length can hold.
    EXPECT_EQ(ArrayElementText(array, 1).size(), 32767u);
    SetTextArrayElement(array, 1, "1");
    // Setting an element past the end does nothing; it doesn't extend the array.
    SetTextArrayElement(array, 3, "3");
    EXPECT_EQ(TextsOf(array), Texts({"1", "two"}));
    const OwnedHandle text(NewHandle(100));
    GetTextArrayElementHandle(array, 2, text.get());
    // The handle passed in is resized to the text, from 100 bytes to 3.
    EXPECT_EQ(std::string_view(*text, GetHandleSize(text.get())), "two");
  }
  // Replaced texts must be freed at once or with the array, or the count would be higher.
  EXPECT_EQ(TestLiveHandles(), before);
}

TEST(ArrayValueTest, ResizesWithEmptyElements) {
  OwnedValue bits = BooleanArray({1, 1, 1, 1, 1, 1, 1, 1, 1, 1});
  EXPECT_TRUE(ResizeArrayValue(bits, 3));
  EXPECT_TRUE(ResizeArrayValue(bits, 6));
  EXPECT_FALSE(ResizeArrayValue(bits, INT32_MAX));
  // Booleans are packed as bits, so elements 4 to 6 were true in the same byte before shrinking.
  // Growing has to clear them, and a failed resize changes nothing.
  EXPECT_EQ(NumbersOf(bits), Numbers({1, 1, 1, 0, 0, 0}));

  const int32_t before = TestLiveHandles();
  OwnedValue texts = TextArray({"one", "two", "three"});
  texts.array.current = 3;
  EXPECT_TRUE(ResizeArrayValue(texts, 1));
  // The current element was 3, which is gone, so it goes back to 0.
  EXPECT_EQ(texts.array.current, 0);
  // Two handles remain, one for the elements and one for "one"; the other two texts are freed.
  EXPECT_EQ(TestLiveHandles(), before + 2);
  EXPECT_TRUE(ResizeArrayValue(texts, 2));
  EXPECT_EQ(TextsOf(texts), Texts({"one", ""}));
  EXPECT_FALSE(ResizeArrayValue(texts, INT32_MAX));
}

TEST(ArrayValueTest, FindsElements) {
  const OwnedValue longs = LongArray({3, 7, 3}), reals = RealArray({3.5, 3});
  // Starting at 0 searches from element 1.
  EXPECT_EQ(FindLongintInArray(longs, 3, 0), 1);
  EXPECT_EQ(FindLongintInArray(longs, 3, 2), 3);
  EXPECT_EQ(FindLongintInArray(longs, 0, 0), -1);  // element 0 doesn't count
  // The real is cut to 7 before it is compared with longints.
  EXPECT_EQ(FindRealInArray(longs, 7.9, 1), 2);
  EXPECT_EQ(FindLongintInArray(reals, 3, 1), 2);
  EXPECT_EQ(FindLongintInArray(longs, 3, 4), -1);
  EXPECT_EQ(FindLongintInArray(TextArray({"3"}), 3, 1), -1);

  const OwnedValue texts = TextArray({"one", "", "Two"});
  EXPECT_EQ(FindInTextArray(texts, "two", 0), 3);
  EXPECT_EQ(FindInTextArray(texts, "", 1), 2);
  EXPECT_EQ(FindInTextArray(texts, "one", 2), -1);
  EXPECT_EQ(FindInTextArray(StringArray(6, {"x", "two"}), "two", 1), 2);
}

TEST(ArrayValueTest, DeletesElementsWithWhatTheyOwn) {
  OwnedValue longs = LongArray({1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
  // Only elements 8 to 10 are there, so asking for ten deletes three.
  EXPECT_EQ(DeleteArrayElements(longs, 8, 10), 0);
  EXPECT_EQ(GetArraySize(longs), 7);
  EXPECT_EQ(DeleteArrayElements(longs, 8, 1), 0);
  // A start below 1 is moved to 1, and two elements are still deleted from there.
  EXPECT_EQ(DeleteArrayElements(longs, -5, 2), 0);
  EXPECT_EQ(NumbersOf(longs), Numbers({3, 4, 5, 6, 7}));

  const int32_t before = TestLiveHandles();
  OwnedValue texts = TextArray({"one", "two", "three"});
  DeleteArrayElements(texts, 1, 2);
  EXPECT_EQ(TextsOf(texts), Texts({"three"}));
  EXPECT_EQ(TestLiveHandles(), before + 2);

  // Seventeen bits and element 0 span three bytes, so closing the gap must carry bits across byte
  // borders: the last true element moves from 17 to 15.
  OwnedValue bits = BooleanArray({0, 0, 1, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1});
  DeleteArrayElements(bits, 1, 2);
  EXPECT_EQ(NumbersOf(bits), Numbers({1, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}));

  OwnedValue strings = StringArray(6, {"a", "b", "c"});
  DeleteArrayElements(strings, 2, 1);
  EXPECT_EQ(TextsOf(strings), Texts({"a", "c"}));
}

TEST(ArrayValueTest, EmptiesWhateverTheValueIs) {
  OwnedValue value = TextValue("text");
  EmptyNumericArrayValue(value);
  EXPECT_EQ(value.type, kZvLongintArray);
  OwnedValue reals = RealArray({1, 2});
  // A numeric array keeps its type when emptied as numeric; other values become longint arrays,
  // and EmptyArrayValue makes a text array.
  EmptyNumericArrayValue(reals);
  EXPECT_EQ(reals.type, kZvRealArray);
  EXPECT_EQ(GetArraySize(reals), 0);
  EmptyArrayValue(reals);
  EXPECT_EQ(reals.type, kZvTextArray);
}

TEST(ArrayValueTest, KeepsTheTypesOfCompiledVariables) {
  OwnedValue declared;
  // The last number is the slot size of the declared strings.
  declared.declared = {kZvStringArray, 0, 8};
  EXPECT_FALSE(MaterializeCompiledArray(declared));  // nothing is compiled

  gCompiledVariables.AreUsed = [] { return true; };
  // The declared type is no numeric one, so the value stays undefined instead of becoming a
  // longint array.
  EmptyNumericArrayValue(declared);
  EXPECT_EQ(declared.type, kZvUndefined);
  const OwnedValue copy = OwnedValue::CopyOf(declared);
  EXPECT_EQ(copy.declared.array, kZvStringArray);
  EmptyArrayValue(declared);
  EXPECT_EQ(declared.type, kZvStringArray);
  EXPECT_EQ(GetStringSlotSize(declared), 8);

  OwnedValue number = LongValue(5);
  EXPECT_FALSE(MaterializeCompiledArray(number));
  // With compiled variables in use, a value that isn't declared as an array is left alone.
  EmptyArrayValue(number);
  EXPECT_EQ(number.longint, 5);

  OwnedValue table;
  table.declared = {kZvArray2D, 0, 0};
  EXPECT_TRUE(MaterializeCompiledArray(table));
  EXPECT_EQ(RowAt(table, 0).type, kZvUndefined);
}

TEST(ArrayValueTest, ExchangesFormsOfStrings) {
  unsigned char prefixed[256];
  ZeroTerminatedToLengthPrefixed("", prefixed);
  EXPECT_EQ(prefixed[0], 0);
  ZeroTerminatedToLengthPrefixed(std::string(300, 'x').c_str(), prefixed);
  // The length is a single byte, so 300 characters are cut to 255.
  EXPECT_EQ(prefixed[0], 255);
  char text[256];
  EXPECT_EQ(LengthPrefixedToZeroTerminated("abc"_p, text), 3);
  EXPECT_STREQ(text, "abc");
}

}  // namespace
}  // namespace zv
