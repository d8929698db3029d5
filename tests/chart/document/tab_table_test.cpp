/*
 * Feeds tab-separated text to ReadTabTable and checks the chart data that comes out, or the error.
 * The first row names the series and the first column the categories; the remaining cells are
 * numbers or dates. Which characters count as separators depends on the global gSettings, so one
 * test sets them before it reads.
 */
#include "chart/document/text/tab_table.h"

#include <gtest/gtest.h>

#include "toolbox/core/settings.h"

namespace zv {
namespace {

ChartValueList Numbers(std::vector<double> values, int16_t type) {
  return ChartValueList::Of(std::move(values), type);
}

TEST(TabTable, GivesSeriesCategoriesAndNames) {
  ChartData data;
  // The empty last cell counts as 0 and the blank line at the end is ignored. Each column gets the
  // narrowest type that holds it: 70000 is too large for 16 bits, so 10 becomes a longint with it.
  ASSERT_EQ(ReadTabTable("\tSales\tCosts\r1\t10\t-2.5\r2\t70000\t\r\r", data), 0);
  EXPECT_EQ(data.categories, Numbers({1, 2}, kIntegerValues));
  EXPECT_EQ(data.names.Text(0), "Sales");
  EXPECT_EQ(data.names.Text(1), "Costs");
  ASSERT_EQ(data.SeriesCount(), 2u);
  EXPECT_EQ(data.series[0].values, Numbers({10, 70000}, kLongintValues));
  EXPECT_EQ(data.series[1].values, Numbers({-2.5, 0}, kRealValues));
  // Fields count columns from 1, names of categories included, so the second series is field 3.
  EXPECT_EQ(data.series[1].field, 3);

  ASSERT_EQ(ReadTabTable("\tDue\nNorth\t3/4/2005\nSouth\t12/1/2006\n", data), 0) << "other lines";
  EXPECT_TRUE(data.series[0].values.HasDates());
  EXPECT_EQ(data.categories.Text(1), "South");
}

TEST(TabTable, ReadsNumbersAsOthersWriteThem) {
  ChartData data;
  // The literal is split because the 5 would otherwise be read as a further hex digit of the
  // escape.
  ASSERT_EQ(ReadTabTable("\tA\tB\rx\t\xD0"
                         "5\t\xD1 2.5\ry\t-7\t1e-3\r",
                         data),
            0);
  EXPECT_EQ(data.series[0].values, Numbers({-5, -7}, kIntegerValues)) << "dashes";
  EXPECT_EQ(data.series[1].values, Numbers({-2.5, 0.001}, kRealValues));
}

TEST(TabTable, ReadsValuesAsTheDesktopWritesThem) {
  gSettings.decimalSeparator = ',';
  gSettings.thousandsSeparator = '.';
  gSettings.dateSeparator = '.';
  ChartData data;
  ASSERT_EQ(ReadTabTable("\tSales\tDue\rNorth\t1.234,5\t05.06.2024\r", data), 0);
  EXPECT_EQ(data.series[0].values, Numbers({1234.5}, kRealValues));
  EXPECT_TRUE(data.series[1].values.HasDates());
  // With a dot between thousands, 12.50 is no number, as its last group has two digits, and it is
  // no whole date either.
  EXPECT_EQ(ReadTabTable("\tSales\r1\t12.50\r", data), kNoNumbersInTable);
  ASSERT_EQ(ReadTabTable("\tSales\tDue\rNorth\t1.012.345\t12.10.25\r", data), 0);
  EXPECT_EQ(data.series[0].values, Numbers({1012345}, kLongintValues)) << "no first of December";
  EXPECT_TRUE(data.series[1].values.HasDates());
}

TEST(TabTable, RefusesWhatIsNone) {
  const struct {
    const char* text;
    int16_t error;
  } kCases[] = {
      {"", kNoTable},
      {"\r\r", kNoTable},
      {"a\tb", kNoTable},
      {"a\rb", kNoTable},
      {"\tA\tB\r1\t2", kNoTable},
      {"\tA\r1\tmany", kNoNumbersInTable},
      {"\tA\r1\t2\r2\t3/4/2005", kNoNumbersInTable},
      {"\tA\r1\t3-4-5", kNoNumbersInTable},
  };
  for (const auto& [text, error] : kCases) {
    // Starts with sample data to show that a failed read leaves its output untouched.
    ChartData data = SampleChartData();
    EXPECT_EQ(ReadTabTable(text, data), error) << text;
    EXPECT_EQ(data, SampleChartData());
  }
}

}  // namespace
}  // namespace zv
