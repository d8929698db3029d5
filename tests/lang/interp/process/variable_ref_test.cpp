/*
 * Checks that variables and array elements can be read, written and converted through references
 * made of a name and up to two indexes, and checks the array functions directly. Tests put values
 * into the variable table of an adopted process, act through a reference and then look at the
 * table entry itself. Runtime errors stay pending in one shared place, so a test takes an expected
 * error before it provokes the next one.
 */
#include "lang/interp/process/variable_ref.h"

#include <gtest/gtest.h>

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/process/running_code.h"
#include "net/link/process_status.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/lang/values/test_values.h"

namespace zv {
namespace {

using Numbers = std::vector<int32_t>;
using Texts = std::vector<std::string>;

class VariableRefTest : public testing::Test {
 protected:
  // The process has to be adopted first, as CurrentTaskUser and the variable table are used right
  // after. The empty statement is static so that the hook, which captures nothing, can return it,
  // and so that it is made once for all tests.
  VariableRefTest() {
    AdoptProcess("test", kApplicationProcess);
    CurrentTaskUser()->isInteractive = false;  // errors are only kept
    static const OwnedHandle statement(NewHandle(0));
    gRunningCode.CurrentStatement = [] { return statement.get(); };
  }

  static VariableRef Ref(const char* name, int32_t element = kNoElement,
                         int32_t second = kNoElement) {
    return {.name = name, .element = element, .secondElement = second, .scope = kProcessScope};
  }
  static void Set(const char* name, OwnedValue value) {
    SetVariableByName(kProcessScope, name, std::move(value));
  }
  // Gives the live value in the table, not a copy. The variable must exist, because a missing
  // entry is not checked for.
  static TypedValue& Get(const char* name) {
    return CurrentTaskUser()->processVariables->FindVariableEntry(name)->value;
  }
  // Reads the pending error and clears it, so that the next check starts from 0.
  static int16_t TakeError() { return std::exchange(PendingRuntimeError(), int16_t{0}); }
};

TEST_F(VariableRefTest, ReadsAndWritesElements) {
  Set("texts", TextArray({"one", "two"}));
  VariableRef second = Ref("texts", 2);
  TypedValue value;
  GetParameterValueOfRef(second, value);
  EXPECT_EQ(TextOf(value), "two");
  // The reader gets characters of its own, so it must give them back with ResetValueForRef, which
  // leaves the value undefined.
  EXPECT_NE(value.text.characters, ElementAt<ZvText>(Get("texts"), 2).characters);
  ResetValueForRef(second, value);
  EXPECT_EQ(value.type, kZvUndefined);

  SetVariableRefText(second, "2");
  EXPECT_EQ(TextsOf(Get("texts")), Texts({"one", "2"}));
  // The array has two elements; writing the third reports an error and does not make the array
  // grow.
  VariableRef third = Ref("texts", 3);
  SetVariableRefText(third, "3");
  EXPECT_EQ(TakeError(), kIndexError);
  EXPECT_EQ(TextsOf(Get("texts")), Texts({"one", "2"}));
  SetVariableRefReal(second, 5);
  EXPECT_EQ(TakeError(), kElementTypeError);
}

// If "x" is no array, element 2 of it means the variable "x2". The reference itself is rewritten:
// its name becomes "x2" and its index is dropped, so later uses go straight to that variable.
TEST_F(VariableRefTest, TurnsAnIndexIntoAnotherName) {
  Set("x", LongValue(1));
  Set("x2", LongValue(22));
  VariableRef element = Ref("x", 2);
  TypedValue value;
  GetParameterValueOfRef(element, value);
  EXPECT_EQ(value.longint, 22);
  EXPECT_EQ(element.name, "x2");
  EXPECT_EQ(element.element, kNoElement);
  EXPECT_EQ(TakeError(), 0);

  // Without leniency the error is reported, yet the value still lands in "x3" and "x" keeps its 1.
  SetLenientElementAccess(false);
  element = Ref("x", 3);
  SetVariableRefBoolean(element, true);
  EXPECT_EQ(TakeError(), kNotAnArrayError);
  EXPECT_EQ(Get("x3").type, kZvBoolean);
  EXPECT_EQ(Get("x").longint, 1);
}

TEST_F(VariableRefTest, SuitsNewValuesToTheVariable) {
  // The string holds at most 10 characters, so 40 are cut to 10 and the type stays. A null handle
  // counts as an empty text.
  Set("string", StringValue(10));
  VariableRef string = Ref("string"), number = Ref("number"), longint = Ref("longint");
  SetVariableRefText(string, std::string(40, 'x'));
  EXPECT_EQ(Get("string").type, kZvString);
  EXPECT_EQ(TextOf(Get("string")), std::string(10, 'x'));
  SetVariableRefTextFromHandle(string, nullptr);
  EXPECT_EQ(TextOf(Get("string")), "");

  // A variable that did not exist becomes a real even when a longint is written, while one that is
  // already a longint stays one. A date or text replaces the old type, and a longint written over
  // a text gives a real again.
  SetVariableRefLongint(number, 5);
  EXPECT_EQ(Get("number").type, kZvReal);
  Set("longint", LongValue(1));
  SetVariableRefLongint(longint, 5);
  EXPECT_EQ(Get("longint").type, kZvLongint);
  SetVariableRefDate(longint, {1, 2, 2003});
  EXPECT_EQ(Get("longint").date.year, 2003);
  SetVariableRefText(number, "text");
  EXPECT_EQ(TextOf(Get("number")), "text");
  SetVariableRefLongint(number, 5);
  EXPECT_EQ(Get("number").type, kZvReal);
}

TEST_F(VariableRefTest, ConvertsOrLeavesTheTargetAlone) {
  Set("longs", LongArray({1, 2}));
  // The reference to "x" is made before the variable exists; it holds just the name, which is
  // looked up on use.
  VariableRef element = Ref("longs", 1), whole = Ref("x");
  EXPECT_TRUE(ConvertAndSetVariableRef(element, RealValue(7.4), BooleanNumbers::kKeptApart));
  // A text cannot become a longint, so the call returns false and the 7 from the line before
  // remains.
  EXPECT_FALSE(ConvertAndSetVariableRef(element, TextValue("x"), BooleanNumbers::kKeptApart));
  EXPECT_EQ(NumbersOf(Get("longs")), Numbers({7, 2}));
  Set("x", LongValue(1));
  EXPECT_TRUE(ConvertAndSetVariableRef(whole, RealValue(7.4), BooleanNumbers::kKeptApart));
  EXPECT_EQ(Get("x").longint, 7);
}

// Counts the live handles before and after, so each copy taken here has to be reset and the
// variable deleted before the last check.
TEST_F(VariableRefTest, ReachesIntoRows) {
  const int32_t before = TestLiveHandles();
  OwnedValue table;
  ASSERT_TRUE(DeclareArrayValue(table, {.type = kZvArray2D, .count = 2}));
  Set("table", std::move(table));
  VariableRef row = Ref("table", 1), cell = Ref("table", 1, 2);
  SetParameterValueOfRef(row, TextArray({"one", "two"}));
  SetVariableRefText(cell, "2");
  TypedValue value;
  GetParameterValueOfRef(row, value);
  EXPECT_EQ(TextsOf(value), Texts({"one", "2"}));
  ResetValueForRef(row, value);
  // A row takes any value as a whole: a string replaces the array that was there.
  SetParameterValueOfRef(row, StringValue(255, "no array"));
  EXPECT_EQ(TextOf(RowAt(Get("table"), 1)), "no array");
  CurrentTaskUser()->processVariables->DeleteVariable("table");
  EXPECT_EQ(TestLiveHandles(), before);
}

class ArrayElementTest : public VariableRefTest {};

TEST_F(ArrayElementTest, BytesOfABlobAreElements) {
  // The literal is in two parts because "\xFFd" would be read as one long hexadecimal escape. The
  // blob has four bytes, at offsets 0 to 3.
  OwnedValue blob = BytesValue(
      "ab\xFF"
      "d");
  TypedValue value;
  // Bytes count from 0 and are unsigned, so offset 2 gives 255 and not -1.
  GetArrayElementValue(blob, 2, kNoElement, value);
  EXPECT_EQ(value.longint, 255);
  EXPECT_TRUE(SetArrayElementValue(blob, 0, kNoElement, RealValue(65)));
  EXPECT_EQ(**blob.bytes.data, 'A');
  // Offset 4 is one past the end: the result is undefined and an error is pending.
  GetArrayElementValue(blob, 4, kNoElement, value);
  EXPECT_EQ(value.type, kZvUndefined);
  EXPECT_EQ(TakeError(), kIndexError);
}

TEST_F(ArrayElementTest, ConvertsNumbersIntoElements) {
  for (const uint8_t type : {kZvReal, kZvInteger, kZvLongint, kZvInteger64}) {
    SCOPED_TRACE(type);
    OwnedValue array;
    ASSERT_TRUE(DeclareArrayValue(array, {.type = type, .count = 1}));
    EXPECT_TRUE(SetArrayElementValue(array, 1, kNoElement, RealValue(2.5)));
    TypedValue value;
    GetArrayElementValue(array, 1, kNoElement, value);
    // Only the real array keeps 2.5; the three whole-number types store 2.
    EXPECT_EQ(ValueToReal(value), type == kZvReal ? 2.5 : 2);
    EXPECT_TRUE(SetArrayElementValue(array, 1, kNoElement, Integer64Value(77)));
    GetArrayElementValue(array, 1, kNoElement, value);
    EXPECT_EQ(ValueToReal(value), 77);
    EXPECT_FALSE(SetArrayElementValue(array, 1, kNoElement, BooleanValue(true)));
    EXPECT_EQ(TakeError(), kElementTypeError);
  }
  OwnedValue longs = LongArray({0});
  // An integer value is refused here, though reals and 64-bit integers are converted.
  EXPECT_FALSE(SetArrayElementValue(longs, 1, kNoElement, IntegerValue(1)));
}

TEST_F(ArrayElementTest, DeclaresAndResizes) {
  OwnedValue strings;
  ASSERT_TRUE(DeclareArrayValue(strings, {.type = kZvString, .count = 1, .stringLength = 11}));
  // A slot takes one byte more than the 11 characters.
  EXPECT_EQ(GetStringSlotSize(strings), 12);
  SetArrayElementValue(strings, 1, kNoElement, TextValue(std::string(20, 'x')));
  EXPECT_EQ(ArrayElementText(strings, 1).size(), 11u);
  // Declaring an existing string array as text resizes it but keeps its type and its limit of 11;
  // the added element is empty.
  EXPECT_TRUE(DeclareArrayValue(strings, {.type = kZvText, .count = 2}));
  EXPECT_EQ(strings.type, kZvStringArray);  // strings stay strings
  EXPECT_EQ(TextsOf(strings), Texts({std::string(11, 'x'), ""}));

  EXPECT_TRUE(DeclareArrayValue(strings, {.type = kZvBoolean, .count = 20}));
  // 20 booleans fit into 4 bytes because they are packed as bits.
  EXPECT_EQ(GetHandleSize(strings.array.elements), 4);
  // A negative count is taken as 0.
  EXPECT_TRUE(DeclareArrayValue(strings, {.count = -5}));
  EXPECT_EQ(GetArraySize(strings), 0);
  EXPECT_FALSE(DeclareArrayValue(strings, {.type = 77}));

  OwnedValue texts = TextArray({"kept", "gone"});
  EXPECT_TRUE(DeclareArrayValue(texts, {.type = kZvText, .count = 1}));
  EXPECT_EQ(TextsOf(texts), Texts({"kept"}));
  // Without `recreate` the elements that still fit are kept; with it the array starts empty even
  // at the same size.
  EXPECT_TRUE(DeclareArrayValue(texts, {.type = kZvText, .count = 1, .recreate = true}));
  EXPECT_EQ(TextsOf(texts), Texts({""}));

  InstallTestDialogs();
  // So many reals cannot be allocated. `quiet` suppresses the dialog but not the failure, so the
  // first dialog appears with the second call.
  EXPECT_FALSE(DeclareArrayValue(texts, {.type = kZvReal, .count = INT32_MAX, .quiet = true}));
  EXPECT_TRUE(gTestDialogs.shown.empty());
  EXPECT_FALSE(DeclareArrayValue(texts, {.type = kZvReal, .count = INT32_MAX}));
  EXPECT_EQ(gTestDialogs.shown.size(), 1u);
}

TEST_F(ArrayElementTest, SearchesWithTheRulesOfTheLanguage) {
  int32_t count = 0;
  // 0.1 + 0.2 differs from 0.3 in its last bits, so reals must be compared with a tolerance.
  EXPECT_EQ(FindInArray(RealArray({1, 0.3}), RealValue(0.1 + 0.2), 1), 2);
  // With a count the search runs to the end: elements 1 and 3 match, the count is 2 and the
  // position is that of the last match.
  EXPECT_EQ(FindInArray(LongArray({3, 1, 3}), RealValue(3), 1, &count), 3);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(FindInArray(TextArray({"x", "", "Two"}), StringValue(10, "two"), 1), 3);
  EXPECT_EQ(FindInArray(TextArray({"x", ""}), TextValue(""), 1), 2);
  EXPECT_EQ(FindInArray(LongArray({0}), TextValue("0"), 1, &count), -1);
  EXPECT_EQ(count, 0);
  // A negative start is raised to 0, and element 0 holds the 0 that is found there.
  EXPECT_EQ(FindInArray(LongArray({5}), LongValue(0), -7), 0);
  // 5e9 cut to 32 bits would be 705032704, and limited to the range it would be INT32_MAX; neither
  // may count as a match.
  EXPECT_EQ(FindInArray(LongArray({INT32_MAX, 705'032'704}), RealValue(5e9), 1), -1);
}

}  // namespace
}  // namespace zv
