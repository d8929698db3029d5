/*
 * Checks the functions that fill and change arrays held as named variables, from single elements
 * to whole lists taken from resources, tables and texts. Each test works on its own set of
 * variables and mostly reuses the name "list", so a new array or a new filling has to replace what
 * was there. The expected results also fix what happens to an array when a source is missing or a
 * value doesn't fit.
 */
#include "lang/interp/values/dialog_arrays.h"

#include <gtest/gtest.h>

#include "tests/lang/interp/process/test_structure.h"
#include "tests/lang/values/test_values.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

using Numbers = std::vector<int32_t>;
using Texts = std::vector<std::string>;

class DialogArraysTest : public testing::Test {
 protected:
  // The variable has to exist already, as the entry found is used directly.
  TypedValue& Get(const char* name = "list") { return fVariables.FindVariableEntry(name)->value; }

  VZvVariables fVariables;
};

TEST_F(DialogArraysTest, StoresOrAppendsElements) {
  NewNamedArray(fVariables, "list", kZvTextArray);
  // An index of -1 appends, and "LIST" finds "list", so case doesn't count in names.
  for (const char* text : {"b", "a", "c"}) AppendToNamedTextArray(fVariables, "LIST", -1, text);
  // Element 0 lies outside the list: it can be read by itself but isn't among the texts or in the
  // size.
  AppendToNamedTextArray(fVariables, "list", 0, "zero");
  AppendToNamedTextArray(fVariables, "list", 2, "A");
  // The array has 3 elements, so storing at 4 adds one. Without a handle its text is empty.
  SetNamedTextArrayElementHandle(fVariables, "list", 4, nullptr);
  EXPECT_EQ(TextsOf(Get()), Texts({"b", "A", "c", ""}));
  EXPECT_EQ(ArrayElementText(Get(), 0), "zero");
  DeleteNamedArrayElements(fVariables, "list", 4, 1);
  SortNamedArray(fVariables, "list", true);
  EXPECT_EQ(TextsOf(Get()), Texts({"A", "b", "c"}));
  // Neither a number for an array of texts nor an unknown name changes anything, and no variable
  // is made for the name.
  AppendToNamedArrayByIndex(fVariables, "list", 1, 5);
  AppendToNamedTextArray(fVariables, "missing", 1, "text");
  EXPECT_EQ(TextsOf(Get()), Texts({"A", "b", "c"}));
  EXPECT_EQ(fVariables.GetCount(), 1);

  NewNamedArray(fVariables, "list", kZvLongintArray);
  AppendToNamedArrayByIndex(fVariables, "list", 1, 7);
  // The same 3.5 becomes 4 where the call adds element 2 and 3 where it overwrites it: adding
  // rounds, overwriting cuts off the fraction.
  SetNamedNumericElementReal(fVariables, "list", 2, 3.5);
  EXPECT_EQ(NumbersOf(Get()), Numbers({7, 4}));
  SetNamedNumericElementReal(fVariables, "list", 2, 3.5);
  EXPECT_EQ(NumbersOf(Get()), Numbers({7, 3}));

  NewNamedArray(fVariables, "list", kZvBooleanArray);
  // The third round stores into element 1 again, so the size stays 2.
  for (const int32_t index : {1, 2, 1})
    SetNamedBooleanElement(fVariables, "list", index, index == 2);
  EXPECT_EQ(NumbersOf(Get()), Numbers({0, 1}));
}

TEST_F(DialogArraysTest, KeepsCopiesOfPictures) {
  const int32_t before = TestLiveHandles();
  const OwnedHandle picture(NewHandleOf("picture", 7));
  NewNamedArray(fVariables, "list", kZvPictureArray);
  SetNamedPictureElement(fVariables, "list", 1, picture.get());
  SetNamedPictureElement(fVariables, "list", 2, nullptr);
  SetNamedPictureElement(fVariables, "list", 1, picture.get());
  EXPECT_EQ(GetArraySize(Get()), 2);
  EXPECT_EQ(ElementAt<ZvHandle>(Get(), 2), nullptr);
  EXPECT_EQ(GetHandleSize(ElementAt<ZvHandle>(Get(), 1)), 7);
  // Besides the test's own handle, only two more may be alive. Storing element 1 twice must
  // therefore not leave its first copy behind.
  EXPECT_EQ(TestLiveHandles(), before + 3);
}

TEST_F(DialogArraysTest, ListsTextsOfResources) {
  OpenTestResources();
  AddStringList(900, {"one", "two", "", "four"});
  FillTextArrayFromStringList(fVariables, "list", 900);
  // The list ends at the first empty string, so "four" isn't reached.
  EXPECT_EQ(TextsOf(Get()), Texts({"one", "two"}));

  // The length is given because the data contains zero bytes, where a C string would end. The last
  // text has no return after it and comes out as "th".
  AddResource(NewHandleOf("\0\3one\r\0two\r\0thr", 15), "TXT#"_4, 900, nullptr);
  FillTextArrayFromTextList(fVariables, "list", 900);
  EXPECT_EQ(TextsOf(Get()), Texts({"one", "two", "th"}));
  // A resource that doesn't exist leaves the array as it was, with its three elements.
  FillTextArrayFromTextList(fVariables, "list", 901);
  FillTextArrayFromMenu(fVariables, "list", 901);
  EXPECT_EQ(GetArraySize(Get()), 3);
}

TEST_F(DialogArraysTest, ListsTablesAndFields) {
  AddTestTable();
  FillTextArrayWithFieldNames(fVariables, "list", 1, ListedNames::kOfStructure);
  EXPECT_EQ(TextsOf(Get()), Texts({"Visits"}));
  // The table's one field has another type, so the filter leaves nothing and the array is emptied.
  constexpr uint8_t kWanted[] = {kAlphaField};
  FillTextArrayWithFieldNames(fVariables, "list", 1, ListedNames::kOfStructure, kWanted);
  EXPECT_EQ(GetArraySize(Get()), 0);
  FillTextArrayWithFieldNames(fVariables, "list", 2, ListedNames::kTitles);
  EXPECT_EQ(GetArraySize(Get()), 0);
}

TEST_F(DialogArraysTest, TakesTextsApart) {
  // In the first case neither the empty line nor the final return adds an element. With kColumns
  // each element gathers one column, so rows "a b" and "c d" give "a c" and "b d", with a tab
  // after each cell.
  const struct {
    const char* text;
    TextPieces pieces;
    Texts expected;
  } cases[] = {{"a\tb\r\r\nc\td\r", TextPieces::kLines, {"a\tb", "c\td"}},
               {"a\tb\rc\td", TextPieces::kFirstCells, {"a", "c"}},
               {"a\tb\rc\td", TextPieces::kColumns, {"a\tc\t", "b\td\t"}},
               {"a\tb\tc\rd", TextPieces::kFirstLine, {"a", "b", "c"}},
               {"", TextPieces::kColumns, {}}};
  for (const auto& test : cases) {
    FillTextArrayFromText(fVariables, "list", test.text, test.pieces);
    EXPECT_EQ(TextsOf(Get()), test.expected);
  }
}

TEST_F(DialogArraysTest, KeepsNumbersOfAreas) {
  // The number is kept in a second variable with "#" after the name. 70000 shows that it isn't cut
  // to 16 bits.
  SetDialogAreaNumber(fVariables, "area", 70000);
  EXPECT_EQ(Get("area#").longint, 70000);
  EXPECT_EQ(GetDialogAreaNumber(fVariables, "area"), 70000);
  // If that variable is an array, the number goes into its current element index, and is read from
  // there again.
  NewNamedArray(fVariables, "area#", kZvTextArray);
  SetDialogAreaNumber(fVariables, "area", 70001);
  EXPECT_EQ(Get("area#").array.current, 70001);
  EXPECT_EQ(GetDialogAreaNumber(fVariables, "area"), 70001);
  EXPECT_EQ(GetDialogAreaNumber(fVariables, "other"), 0);
}

}  // namespace
}  // namespace zv
