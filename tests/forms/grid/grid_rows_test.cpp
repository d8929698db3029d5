/*
 * Tests the rows of a list box without a window: arrays are put into process variables, a GridRows
 * is bound to the settings that name them, and the arrays are compared after each change. Bind
 * comes first; Follow then takes up what the arrays hold, also after they were changed from
 * outside. Columns and rows count from 1, and the selection lives in an array of its own,
 * "chosen". The last test runs random changes beside a plain vector of numbers and compares the
 * two after each step.
 */
#include "forms/grid/grid_rows.h"

#include <random>

#include "tests/forms/model/runtime/test_context.h"

namespace zv {
namespace {

VariableRef Named(PView name) {
  VariableRef variable;
  variable.name = name;
  variable.scope = kProcessScope;
  return variable;
}

class GridRowsTest : public FormTest {
 protected:
  GridRowsTest() {
    context = std::make_unique<TestContext>();
    settings.rowArrays[kRowTextColours] = Named("colours");
  }

  void AddColumn(PView name, uint8_t arrayType = 0, int32_t count = 0) {
    GridColumn& column = settings.columns.emplace_back();
    column.variable = Named(name);
    // Type 0 adds a column without touching its variable, for one that shares the array of another
    // column.
    if (!arrayType) return;
    OwnedValue array;
    MakeEmptyArray(array, arrayType, 20);
    ResizeArrayValue(array, count);
    Set(name, std::move(array));
  }

  ListBoxSettings settings;
};

TEST_F(GridRowsTest, FollowsTheShortestColumn) {
  AddColumn("ten", kZvTextArray, 10);
  AddColumn("seven", kZvRealArray, 7);
  AddColumn("twelve", kZvDateArray, 12);
  GridRows rows(*context, settings, Named("chosen"));
  rows.Bind();
  EXPECT_TRUE(rows.Follow());
  EXPECT_EQ(rows.Count(), 7);
  EXPECT_EQ(GetArraySize(Variable("twelve")), 12) << "no element is lost";
  EXPECT_EQ(GetArraySize(Variable("chosen")), 7);
  EXPECT_EQ(rows.GetRowAttribute(kRowTextColours, 7), kNoRowAttribute);
  EXPECT_EQ(rows.GetRowAttribute(kRowStyles, 1), kNoRowAttribute);
  // The result of this call is left open, since the first one may have changed arrays itself; only
  // the one after it must find nothing new.
  rows.Follow();
  EXPECT_FALSE(rows.Follow()) << "nothing has changed since";

  Set("seven", TextValue("no array any more"));
  EXPECT_TRUE(rows.Follow());
  EXPECT_EQ(rows.Count(), 10);
  EXPECT_FALSE(rows.Column(2));
  Set("ten", OwnedValue());
  rows.Follow();
  // Unlike the text in "seven", an empty value in "ten" takes the count to 0, although the test
  // did not touch "twelve".
  EXPECT_EQ(rows.Count(), 0);
}

TEST_F(GridRowsTest, LeavesArraysOfOthersAlone) {
  AddColumn("column", kZvLongintArray, 3);
  OwnedValue texts = TextArray({"a", "b", "c", "d"});
  Set("chosen", std::move(texts));
  Set("colours", LongValue(5));
  GridRows rows(*context, settings, Named("chosen"));
  rows.Bind();
  rows.Follow();
  // A text array does not serve as a selection: Select reports no change, and Delete takes no
  // element from it.
  EXPECT_FALSE(rows.Select(1, 1, SelectMode::kOnly));
  rows.Delete(1);
  EXPECT_EQ(GetArraySize(Variable("chosen")), 4);
  EXPECT_EQ(Variable("colours").type, kZvLongintArray) << "a single value makes room";
}

// Methods find the record that is highlighted by the current element.
TEST_F(GridRowsTest, KeepsTheCurrentRowWhenOthersComeAndGo) {
  AddColumn("column", kZvLongintArray, 5);
  GridRows rows(*context, settings, Named("chosen"));
  rows.Bind();
  rows.Follow();
  rows.SetCurrentRow(3);
  rows.Select(3, 1, SelectMode::kOnly);
  const auto expectCurrent = [&](int32_t row) {
    EXPECT_EQ(rows.Column(1)->array.current, row);
    EXPECT_EQ(rows.GetCurrentRow(), row);
    EXPECT_EQ(rows.FirstSelected(), row);
  };
  // Row 3 goes to 4 when one comes above it, stays there while row 5 comes and goes, and is 3
  // again without row 2.
  rows.Insert(1);
  expectCurrent(4);
  rows.Insert(5);
  expectCurrent(4);
  rows.Delete(5);
  expectCurrent(4);
  rows.Delete(2);
  expectCurrent(3);
  rows.Insert(3);
  EXPECT_EQ(rows.GetCurrentRow(), 3) << "methods fill the new row by the number that they gave";
}

TEST_F(GridRowsTest, SelectsAsAsked) {
  AddColumn("column", kZvLongintArray, 10);
  GridRows rows(*context, settings, Named("chosen"));
  rows.Bind();
  rows.Follow();
  const auto selected = [&] {
    std::string all;
    for (int32_t row = 1; row <= 10; ++row) all += rows.IsSelected(row) ? 'x' : '.';
    return all;
  };
  // A count that goes beyond the end is cut: from row 5 the last six of ten rows are selected.
  EXPECT_TRUE(rows.Select(5, 100, SelectMode::kOnly));
  EXPECT_EQ(selected(), "....xxxxxx");
  EXPECT_TRUE(rows.Select(2, 1, SelectMode::kAdd));
  EXPECT_FALSE(rows.Select(2, 1, SelectMode::kAdd));
  EXPECT_TRUE(rows.Select(9, 2, SelectMode::kRemove));
  EXPECT_EQ(selected(), ".x..xxxx..");
  EXPECT_EQ(rows.FirstSelected(), 2);
  // Row 0 with count 0 means all rows.
  rows.Select(0, 0, SelectMode::kOnly);
  EXPECT_EQ(selected(), "xxxxxxxxxx");
  // With a single selection, asking for all rows gives row 1, and adding row 3 takes row 1 out.
  settings.selectsSeveralRows = false;
  rows.Select(0, 0, SelectMode::kAdd);
  EXPECT_EQ(selected(), "x.........");
  rows.Select(3, 1, SelectMode::kAdd);
  EXPECT_EQ(selected(), "..x.......");
}

TEST_F(GridRowsTest, StoresWhatConverts) {
  AddColumn("dates", kZvDateArray, 2);
  AddColumn("strings", kZvStringArray, 2);
  AddColumn("numbers", kZvLongintArray, 2);
  GridRows rows(*context, settings, Named("chosen"));
  rows.Bind();
  rows.Follow();
  // Neither a value that does not convert nor a row beyond the end is stored, and no runtime error
  // is left behind for them.
  EXPECT_FALSE(rows.Store(1, 1, BooleanValue(true)));
  EXPECT_FALSE(rows.Store(1, 3, DateValue(1, 2, 2003)));
  EXPECT_TRUE(rows.Store(1, 2, DateValue(1, 2, 2003)));
  EXPECT_TRUE(rows.Store(1, 2, DateValue(4, 5, 2006)));
  // Element 0 gets the value that the last Store replaced: 2003 when 2006 goes into row 2.
  EXPECT_EQ(ElementAt<DateRecord>(Variable("dates"), 0).year, 2003) << "what was there before";
  EXPECT_TRUE(rows.Store(3, 1, RealValue(2.6)));
  EXPECT_EQ(ElementAt<int32_t>(Variable("numbers"), 1), 3);
  EXPECT_EQ(rows.GetCapacity(2), 19);
  EXPECT_TRUE(rows.Store(2, 1, TextValue("abc")));
  EXPECT_EQ(ArrayElementText(Variable("strings"), 1), "abc");
  EXPECT_EQ(PendingRuntimeError(), 0);
}

// Arrays of all types beside plain numbers: no row ever falls apart.
TEST_F(GridRowsTest, KeepsRowsWhole) {
  std::mt19937 random(7);
  const auto pick = [&](int32_t last) {
    return std::uniform_int_distribution<int32_t>(0, last)(random);
  };
  const std::pair<const char*, uint8_t> kColumns[] = {
      {"reals", kZvRealArray},     {"integers", kZvIntegerArray}, {"longints", kZvLongintArray},
      {"dates", kZvDateArray},     {"texts", kZvTextArray},       {"pictures", kZvPictureArray},
      {"strings", kZvStringArray}, {"pointers", kZvPointerArray}, {"booleans", kZvBooleanArray}};
  for (const auto& [name, type] : kColumns) AddColumn(name, type);
  // Both columns share one array, so a row must be inserted or deleted there once, or its length
  // would differ from that of the others.
  AddColumn("longints");  // a second time
  GridRows rows(*context, settings, Named("chosen"));
  rows.Bind();

  std::vector<int32_t> expected;
  int32_t next = 0;
  // Puts one number into all arrays of a row; a row is whole as long as its columns still give
  // that number. A picture holds it as its size less 1, so that 0 has a handle too, and a boolean
  // only tells whether it is odd.
  const auto write = [&](int32_t row, int32_t number) {
    for (const auto& [name, type] : kColumns) {
      TypedValue& array = CurrentTaskUser()->processVariables->FindVariableEntry(name)->value;
      switch (type) {
        case kZvRealArray: ElementAt<double>(array, row) = number + 0.5; break;
        case kZvIntegerArray: ElementAt<int16_t>(array, row) = static_cast<int16_t>(number); break;
        case kZvLongintArray: ElementAt<int32_t>(array, row) = number; break;
        case kZvDateArray:
          ElementAt<DateRecord>(array, row).year = static_cast<int16_t>(number);
          break;
        case kZvPictureArray: ElementAt<ZvHandle>(array, row) = NewHandle(number + 1); break;
        case kZvPointerArray: ElementAt<ZvPointer>(array, row).element = number; break;
        case kZvBooleanArray: SetArrayBit(array, row, number % 2); break;
        default: SetTextArrayElement(array, row, std::to_string(number));
      }
    }
  };
  const auto numberOf = [&](const TypedValue& array, int32_t row) -> int32_t {
    switch (array.type) {
      case kZvRealArray: return static_cast<int32_t>(ElementAt<double>(array, row));
      case kZvIntegerArray: return ElementAt<int16_t>(array, row);
      case kZvLongintArray: return ElementAt<int32_t>(array, row);
      case kZvDateArray: return ElementAt<DateRecord>(array, row).year;
      case kZvPictureArray: return GetHandleSize(ElementAt<ZvHandle>(array, row)) - 1;
      case kZvPointerArray: return ElementAt<ZvPointer>(array, row).element;
      default: return std::atoi(std::string(ArrayElementText(array, row)).c_str());
    }
  };
  std::vector<bool> selected;
  for (int step = 0; step < 1500; ++step) {
    const auto count = static_cast<int32_t>(expected.size());
    // Goes from 0 to one past the end, to try rows that do not exist.
    const int32_t row = pick(count + 1);
    // Below five rows there are only insertions, so the later cases can count on rows being there.
    switch (pick(count < 5 ? 1 : 5)) {
      case 0:
      case 1: {
        rows.Insert(row);
        // Insert puts a row given as 0 first; count + 1 makes a new last row.
        const int32_t place = std::clamp(row, 1, count + 1);
        write(place, next);
        expected.insert(expected.begin() + place - 1, next++);
        break;
      }
      case 2:
        rows.Delete(row);
        if (row >= 1 && row <= count) expected.erase(expected.begin() + row - 1);
        break;
      case 3: {
        const int32_t to = pick(count + 1);
        rows.Move(row, to);
        // Move does nothing if either row is outside.
        if (std::min(row, to) < 1 || std::max(row, to) > count) break;
        const int32_t moved = expected[row - 1];
        // The new place counts without the moved row: A B C D with 2 moved to 4 gives A C D B.
        expected.erase(expected.begin() + row - 1);
        expected.insert(expected.begin() + to - 1, moved);
        break;
      }
      case 4: {
        const bool ascending = pick(1);
        // Column 9 holds the booleans, so even numbers come first, and column 1 orders each half:
        // 0 to 3 become 0 2 1 3, or 2 0 3 1 when descending.
        const GridSortKey byParity[] = {{9, true}, {1, ascending}};
        const int32_t chosen = 1 + pick(count - 1), number = expected[chosen - 1];
        rows.SetCurrentRow(chosen);
        EXPECT_TRUE(rows.Sort(byParity));
        // The current element must still be the record that was chosen before sorting.
        EXPECT_EQ(numberOf(*rows.Column(3), rows.Column(3)->array.current), number);
        EXPECT_EQ(rows.GetCurrentRow(), rows.Column(3)->array.current);
        std::ranges::sort(expected, [&](int32_t a, int32_t b) {
          return a % 2 != b % 2 ? a % 2 < b % 2 : (ascending ? a < b : a > b);
        });
        break;
      }
      default: rows.Select(row, pick(3), static_cast<SelectMode>(pick(2)));
    }
    ASSERT_EQ(rows.Count(), static_cast<int32_t>(expected.size())) << step;
    for (int32_t column = 1; column <= 10; ++column) {
      const TypedValue& array = *rows.Column(column);
      ASSERT_EQ(array.array.count, rows.Count()) << column;
      for (int32_t i = 1; i <= rows.Count(); ++i) {
        if (array.type == kZvBooleanArray) {
          ASSERT_EQ(GetArrayBit(array, i), expected[i - 1] % 2) << step;
        } else {
          ASSERT_EQ(numberOf(array, i), expected[i - 1]) << step << " column " << column;
        }
      }
    }
    // The selection is no column, so its length is checked apart.
    ASSERT_EQ(rows.GetSelectionSize(), rows.Count());
  }
}

}  // namespace
}  // namespace zv
