/*
 * Checks how values are copied, assigned, converted and read as text, and that no handle is left
 * over afterwards. The tests on memory take their input from one list of values that own handles,
 * compare the count of live handles before and after, and make chosen allocations fail. Those on
 * conversion give a target of a certain type and expect it to keep that type. A refused conversion
 * must leave the target alone.
 */
#include "lang/values/value_ops.h"

#include <gtest/gtest.h>

#include <cmath>

#include "test_values.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

using enum BooleanNumbers;

// Every kind of value that owns memory, and a table of rows.
std::vector<OwnedValue> OwningValues() {
  // The positions matter, since the copy test picks values by index: 0 text, 1 blob, 2 picture, 3
  // numbers, 4 texts, 5 pictures, 6 pointer, 7 table. Add new kinds at the end.
  std::vector<OwnedValue> values;
  values.push_back(TextValue("text"));
  values.push_back(BytesValue("bytes"));
  values.push_back(BytesValue("drawing", kZvPicture));
  values.push_back(LongArray({1, 2, 3}));
  values.push_back(TextArray({"one", "", "three"}));

  OwnedValue pictures;
  InitPictureArrayValue(pictures);
  AppendValueToArray(pictures, values[2]);
  // A picture without bytes has a null handle. It becomes element 2 of the array, and a copy must
  // keep it null.
  OwnedValue none;
  none.type = kZvPicture;
  none.bytes = {0, nullptr};
  AppendValueToArray(pictures, none);
  values.push_back(std::move(pictures));

  OwnedValue pointer;
  pointer.type = kZvPointer;
  pointer.pointer = NewHandleClear(sizeof(ZvPointer));
  values.push_back(std::move(pointer));

  OwnedValue table;
  table.type = kZvArray2D;
  // One row is counted, but there is room for two because row 0 exists as well. It is marked
  // undefined, while row 1 holds an array of its own.
  table.array = {1, 1, NewHandleClear(2 * sizeof(ZvRow))};
  MakeUndefined(RowAt(table, 0));
  OwnedValue row = TextArray({"in a row"});
  // The table takes over the row's memory, so that it is released once, with the table, and not
  // also by the local variable.
  row.GiveTo(RowAt(table, 1));
  values.push_back(std::move(table));
  return values;
}

TEST(ValueOpsTest, CopiesOwnTheirMemoryAndReleaseIt) {
  const int32_t before = TestLiveHandles();
  {
    std::vector<OwnedValue> copies;
    {
      // The originals are gone before the copies are read, so a copy that shared a handle with its
      // original would show up here.
      const std::vector<OwnedValue> values = OwningValues();
      for (const OwnedValue& value : values) copies.push_back(OwnedValue::CopyOf(value));
    }
    EXPECT_EQ(TextOf(copies[0]), "text");
    EXPECT_EQ(std::string(*copies[1].bytes.data, copies[1].bytes.size), "bytes");
    EXPECT_EQ(NumbersOf(copies[3]), (std::vector{1, 2, 3}));
    EXPECT_EQ(TextsOf(copies[4]), (std::vector<std::string>{"one", "", "three"}));
    EXPECT_EQ(ElementAt<ZvHandle>(copies[5], 2), nullptr);
    EXPECT_EQ(RowAt(copies[7], 0).type, kZvUndefined);
    EXPECT_EQ(TextsOf(RowAt(copies[7], 1)), std::vector<std::string>{"in a row"});
    // Clearing twice must do no harm: the second call finds an undefined value and may not release
    // the handle again.
    ClearValue(copies[0]);
    ClearValue(copies[0]);
    EXPECT_EQ(copies[0].type, kZvUndefined);
  }
  EXPECT_EQ(TestLiveHandles(), before);
}

TEST(ValueOpsTest, LeavesNothingBehindWhenACopyFails) {
  const std::vector<OwnedValue> values = OwningValues();
  // Counted after the values are built, so it covers the originals, and any surplus comes from the
  // copy.
  const int32_t before = TestLiveHandles();
  for (const OwnedValue& value : values) {
    for (int failing = 1; failing <= 4; ++failing) {
      OwnedValue copy = RealValue(1);
      TestFailAlloc(failing);
      DuplicateValue(value, copy);
      // Switches the failure off again, because a copy that needs fewer allocations than the
      // chosen number has not used it up.
      TestFailAlloc(0);
      // The target started as a real, so an undefined type means that the copy gave up, and then
      // no part of it may be left. Every value in the list needs at least one allocation, so the
      // first failure can't go unnoticed.
      if (copy.type == kZvUndefined) {
        EXPECT_EQ(LastError, kMemoryFull);
        EXPECT_EQ(TestLiveHandles(), before);
      } else {
        EXPECT_EQ(copy.type, value.type);
        EXPECT_GT(failing, 1);
      }
    }
  }
}

TEST(ValueOpsTest, AssignsInPlaceWithinTheSameMemory) {
  OwnedValue text = TextValue("long text");
  const Handle handle = text.text.characters;
  // The shorter text goes into the handle that is already there. An empty text has no handle at
  // all, so assigning one releases it.
  EXPECT_TRUE(AssignValueInPlace(TextValue("other"), text));
  EXPECT_EQ(TextOf(text), "other");
  EXPECT_EQ(text.text.characters, handle);
  EXPECT_TRUE(AssignValueInPlace(TextValue(""), text));
  EXPECT_EQ(text.text.characters, nullptr);

  text = TextValue("kept");
  const OwnedValue longer = TextValue(std::string(1000, 'x'));
  // The new text needs more memory than there is. The assignment reports false and the old text
  // must survive, so it can't be released beforehand.
  TestFailAlloc(1);
  EXPECT_FALSE(AssignValueInPlace(longer, text));
  EXPECT_EQ(TextOf(text), "kept");

  OwnedValue string = StringValue(4, "ab");
  // Strings must agree in capacity: 5 against 4 is refused although "abc" would fit. Arrays and
  // values of different types are refused as well.
  EXPECT_FALSE(AssignValueInPlace(StringValue(5, "abc"), string));
  EXPECT_TRUE(AssignValueInPlace(StringValue(4, "abc"), string));
  EXPECT_EQ(TextOf(string), "abc");

  OwnedValue array = LongArray({1, 2});
  EXPECT_FALSE(AssignValueInPlace(LongArray({1, 2}), array));
  EXPECT_FALSE(AssignValueInPlace(RealValue(1), string));
}

TEST(ValueOpsTest, ConvertsNumbers) {
  struct Case {
    OwnedValue source;
    OwnedValue target;
    double expected;
  };
  // The lowest 32 bits are all zero, so adding 5 and storing the sum in a longint leaves 5.
  const int64_t large = int64_t{3} << 40;
  // Halves are rounded to the even neighbour: 2.5 gives 2 and 3.5 gives 4. An integer keeps the
  // low 16 bits, so 40000 becomes 40000 - 65536 = -25536 and 70000 becomes 4464, but a real too
  // large for a longint stops at 2147483647. The targets start at 9 to show that they are written.
  Case cases[] = {
      {RealValue(2.5), IntegerValue(9), 2},
      {RealValue(3.5), IntegerValue(9), 4},
      {RealValue(40000), IntegerValue(9), -25536},
      {RealValue(1e20), LongValue(9), 2147483647},
      {LongValue(70000), IntegerValue(9), 4464},
      {LongValue(61), LongValue(9, kZvTime), 61},
      {LongValue(61, kZvTime), RealValue(9), 61},
      {Integer64Value(large), RealValue(9), static_cast<double>(large)},
      {RealValue(static_cast<double>(large)), Integer64Value(9), static_cast<double>(large)},
      {Integer64Value(large + 5), LongValue(9), 5},
      {IntegerValue(-3), Integer64Value(9), -3},
      {BooleanValue(true), RealValue(9), 1},
      {BooleanValue(false), Integer64Value(9), 0},
  };
  for (Case& test : cases) {
    SCOPED_TRACE(test.expected);
    const uint8_t type = test.target.type;
    EXPECT_TRUE(ConvertValue(test.source, test.target, kConverted));
    EXPECT_EQ(test.target.type, type);
    EXPECT_EQ(ValueToReal(test.target), test.expected);
  }
}

TEST(ValueOpsTest, KeepsBooleansApartUnlessAsked) {
  OwnedValue boolean = BooleanValue(true);
  EXPECT_FALSE(ConvertValue(LongValue(0), boolean, kKeptApart));
  EXPECT_TRUE(boolean.boolean);
  EXPECT_TRUE(ConvertValue(BooleanValue(false), boolean, kKeptApart));
  EXPECT_FALSE(boolean.boolean);
  // The real is rounded before it is compared with zero, so 0.6 is true and 0.4 is false.
  EXPECT_TRUE(ConvertValue(RealValue(0.6), boolean, kConverted));
  EXPECT_TRUE(boolean.boolean);
  EXPECT_TRUE(ConvertValue(RealValue(0.4), boolean, kConverted));
  EXPECT_FALSE(boolean.boolean);
  // The low 32 bits of this number are zero, so the test for zero has to look at all 64.
  EXPECT_TRUE(ConvertValue(Integer64Value(int64_t{1} << 40), boolean, kConverted));
  EXPECT_TRUE(boolean.boolean);
  OwnedValue number = LongValue(7);
  EXPECT_FALSE(ConvertValue(BooleanValue(true), number, kKeptApart));
  EXPECT_EQ(number.longint, 7);
}

TEST(ValueOpsTest, ConvertsTextsAndCutsThem) {
  const std::string hundred(100, 'x');
  OwnedValue alpha = AlphaValue("old");
  EXPECT_TRUE(ConvertValue(TextValue(hundred), alpha, kKeptApart));
  // A text is cut to 80 characters on its way into an alpha, while another alpha is taken over
  // with its full 81.
  EXPECT_EQ(TextOf(alpha).size(), 80u);
  EXPECT_TRUE(ConvertValue(AlphaValue(hundred), alpha, kKeptApart));
  EXPECT_EQ(TextOf(alpha).size(), 81u);

  OwnedValue string = StringValue(10, "old");
  EXPECT_TRUE(ConvertValue(TextValue(hundred), string, kKeptApart));
  EXPECT_EQ(TextOf(string), hundred.substr(0, 10));
  EXPECT_EQ(string.string.capacity, 10);

  OwnedValue text = TextValue("old");
  EXPECT_TRUE(ConvertValue(string, text, kKeptApart));
  EXPECT_EQ(TextOf(text), hundred.substr(0, 10));
  EXPECT_FALSE(ConvertValue(RealValue(1), text, kKeptApart));
  EXPECT_EQ(TextOf(TextValue(std::string(40000, 'x'))).size(), 32767u);

  OwnedValue date = DateValue(1, 2, 2003), number = LongValue(5);
  EXPECT_FALSE(ConvertValue(date, number, kConverted));
  EXPECT_TRUE(ConvertValue(DateValue(4, 5, 2006), date, kConverted));
  EXPECT_EQ(date.date, (ZvDate{4, 5, 2006}));
}

TEST(ValueOpsTest, ReadsTextsOfAnyKind) {
  PStr<255> text = "old";
  EXPECT_TRUE(GetValueText255(TextValue("text"), text));
  EXPECT_EQ(text, "text");
  // On failure the result is emptied, so the old text can't be taken for the value's.
  EXPECT_FALSE(GetValueText255(LongValue(5), text));
  EXPECT_TRUE(text.IsEmpty());
  EXPECT_EQ(GetValueText80(StringValue(255, std::string(100, 'x'))).Length(), 80);

  const OwnedHandle characters = GetValueTextHandle(TextValue("text"));
  // The size of the handle is the length of the text, with no length byte and no terminator. An
  // empty text gives null just as a number does, so null doesn't tell the two apart.
  EXPECT_EQ(std::string_view(*characters, GetHandleSize(characters.get())), "text");
  EXPECT_EQ(GetValueTextHandle(TextValue("")), nullptr);
  EXPECT_EQ(GetValueTextHandle(LongValue(5)), nullptr);
}

}  // namespace
}  // namespace zv
