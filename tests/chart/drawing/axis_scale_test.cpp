/*
 * Checks how scales are fitted to data and where their ticks fall, for linear, logarithmic and
 * date axes. ScaleFor puts a data range into a scale, with any settings the user fixed, and
 * FitScale works out limits and steps for an axis of the given length; TicksOf then lists the
 * ticks. RangeOfData, tested apart, finds the range that goes in. Date scales count in days, and
 * the last test pins down that count.
 */
#include "chart/drawing/plot/axis_scale.h"

#include <gtest/gtest.h>

#include <cmath>

#include "chart/drawing/plot/chart_calendar.h"
#include "tests/chart/drawing/chart_fixture.h"

namespace zv {
namespace {

ChartAxisScale ScaleFor(double least, double most, double length, ChartAxisScale scale = {}) {
  scale.dataMinimum = least;
  scale.dataMaximum = most;
  FitScale(scale, length, nullptr);
  return scale;
}

TEST(AxisScale, StepsAreRoundAndApart) {
  struct Case {
    double least, most, length, minimum, maximum, step;
  };
  // The data 3 to 87 on a length of 200 is widened to 0 to 90, in nine steps of 10. Data far from
  // zero keeps its own start, as 12000 does. The tolerance follows the step, since steps here run
  // from 5e-8 to 20000.
  for (const Case& c :
       {Case{3, 87, 200, 0, 90, 10}, Case{0, 1, 100, 0, 1, 0.2},
        Case{12000, 12050, 200, 12000, 12050, 5}, Case{0, 257900, 400, 0, 260000, 20000},
        Case{-7, -2, 100, -7, -2, 1}, Case{0, 3e-7, 100, 0, 3e-7, 5e-8}}) {
    const ChartAxisScale scale = ScaleFor(c.least, c.most, c.length);
    EXPECT_NEAR(scale.minimum, c.minimum, c.step / 1e6) << c.most;
    EXPECT_NEAR(scale.maximum, c.maximum, c.step / 1e6) << c.most;
    EXPECT_NEAR(scale.majorStep, c.step, c.step / 1e6) << c.most;
  }
}

TEST(AxisScale, WhatTheUserFixedStaysIfItMakesAScale) {
  ChartAxisScale fixed;
  fixed.autoMaximum = false;
  fixed.maximum = 1'000'000;
  const ChartAxisScale wide = ScaleFor(0, 10, 300, fixed);
  EXPECT_EQ(wide.maximum, 1'000'000);
  // The step must be chosen for the fixed range; one fitted to the data, 0 to 10, would give far
  // too many ticks.
  EXPECT_LE(TicksOf(wide, TickSet::kMajor, 300).size(), 20u);

  ChartAxisScale reversed;
  reversed.autoMinimum = reversed.autoMaximum = false;
  reversed.minimum = 90;
  reversed.maximum = 20;
  // The minimum of 90 is kept and the maximum below it is replaced by 90 + 1.
  EXPECT_EQ(ScaleFor(3, 87, 200, reversed).maximum, 91);

  for (const double step : {0.0, 1e-9, -5.0, std::nan("")}) {
    ChartAxisScale bad;
    bad.autoMajorStep = bad.autoMinorStep = false;
    bad.majorStep = bad.minorStep = step;
    const ChartAxisScale scale = ScaleFor(3, 87, 200, bad);
    // None of these steps can be used, so the scale falls back to the automatic 10 of the same
    // data in the first test.
    EXPECT_EQ(scale.majorStep, 10) << step;
    EXPECT_LE(TicksOf(scale, TickSet::kMinor, 200).size(), 200u);
  }
}

TEST(AxisScale, TicksDontDrift) {
  const std::vector<ScaleTick> ticks = TicksOf(ScaleFor(0, 1, 500), TickSet::kMajor, 500);
  ASSERT_GT(ticks.size(), 4u);
  for (size_t i = 0; i < ticks.size(); ++i)
    EXPECT_EQ(ticks[i].value, std::round(ticks[i].value * 1000) / 1000);
  EXPECT_EQ(ticks.back().place, 500);
}

TEST(AxisScale, DecadesOfLogarithms) {
  ChartAxisScale scale;
  scale.kind = kLogarithmicScale;
  scale = ScaleFor(std::log10(5), std::log10(2000), 200, scale);
  // Limits are exponents: 5 to 2000 is about 0.7 to 3.3 and widens to 0 to 4. That makes 5 major
  // ticks, and 4 decades of 9 minor ones plus the last make 37.
  EXPECT_EQ(scale.minimum, 0);
  EXPECT_EQ(scale.maximum, 4);
  EXPECT_EQ(TicksOf(scale, TickSet::kMajor, 200).size(), 5u);
  EXPECT_EQ(TicksOf(scale, TickSet::kMinor, 200).size(), 37u);
}

TEST(AxisScale, DatesBeginWithTheirUnit) {
  ChartAxisScale scale;
  scale.kind = kDateScale;
  const auto day = [](int16_t d, int16_t m, int16_t y) { return ChartDayOf({d, m, y}); };
  scale = ScaleFor(day(17, 1, 2024), day(3, 12, 2024), 200, scale);
  EXPECT_EQ(DateOfChartDay(static_cast<int32_t>(scale.minimum)), (DateRecord{1, 1, 2024}));
  EXPECT_EQ(scale.majorUnit, kMonthUnit);
  for (const ScaleTick& tick : TicksOf(scale, TickSet::kMajor, 200))
    EXPECT_EQ(DateOfChartDay(static_cast<int32_t>(tick.value)).day, 1);
}

TEST(AxisScale, RangesOfStacksAndShares) {
  const ChartData data = NumbersData({{3, 10}, {-2, 20}, {4, 30}});
  const auto range = [&](Stacking stacking, bool hasBase) {
    const ValueRange found = RangeOfData(data, kLinearScale, stacking, hasBase);
    return std::pair(found.least, found.most);
  };
  EXPECT_EQ(range(Stacking::kNone, false), std::pair(-2.0, 30.0));
  // Each inner list is a series. Positive and negative values are stacked apart: the second
  // category adds up to 10 + 20 + 30 = 60, while the lone -2 in the first is the least.
  EXPECT_EQ(range(Stacking::kStacked, false), std::pair(-2.0, 60.0));
  EXPECT_EQ(range(Stacking::kPercent, false), std::pair(-100.0, 100.0));
  EXPECT_EQ(RangeOfData(NumbersData({{12000, 12050}}), kLinearScale, Stacking::kNone, true).least,
            0);
  // Data of nothing but zeros still gets a range that isn't empty.
  EXPECT_EQ(RangeOfData(NumbersData({{0, 0}}), kLinearScale, Stacking::kNone, true).most, 1);
  const ValueRange lines =
      RangeOfData(NumbersData({{4, 50}, {20, 90}}), kLinearScale, Stacking::kStacked, false);
  EXPECT_EQ(lines.least, 4) << "the lowest line is on the chart, too";
}

TEST(ChartCalendar, CountsDaysAsStoredChartsDo) {
  struct Case {
    DateRecord date;
    int32_t day;
  };
  // Day 367 for the first day of year 1 leaves room for 366 days before it. Every fourth year has
  // a leap day, centuries included: 2025 years are 739125 days and 506 leap days, and 367 + 4 more
  // give 740002.
  for (const Case& c : {Case{{29, 2, 4}, 1521}, Case{{1, 3, 4}, 1522}, Case{{1, 1, 1}, 367},
                        Case{{5, 1, 2026}, 740002}}) {
    EXPECT_EQ(ChartDayOf(c.date), c.day);
    EXPECT_EQ(DateOfChartDay(c.day), c.date);
  }
  EXPECT_EQ(DateOfChartDay(1461), (DateRecord{31, 12, 3}));
  const int32_t lastOfJanuary = ChartDayOf({31, 1, 2023});
  EXPECT_EQ(DateOfChartDay(AddToChartDay(lastOfJanuary, kMonthUnit, 1)), (DateRecord{28, 2, 2023}));
  // Two months are added at once. Going by way of 28 February would lose the 31st.
  EXPECT_EQ(DateOfChartDay(AddToChartDay(lastOfJanuary, kMonthUnit, 2)), (DateRecord{31, 3, 2023}));
  EXPECT_EQ(DateOfChartDay(AddToChartDay(lastOfJanuary, kYearUnit, -1)), (DateRecord{31, 1, 2022}));
  // A Wednesday's week.
  EXPECT_EQ(DateOfChartDay(StartOfChartUnit(ChartDayOf({7, 1, 2026}), kWeekUnit)),
            (DateRecord{5, 1, 2026}));
}

}  // namespace
}  // namespace zv
