// Every kind of chart from the sample's figures on sheets to look at, with ZV_SHOTS; six of them as
// reference pictures.
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "tests/chart/drawing/chart_fixture.h"
#include "tests/platform/draw/draw_world.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// In pixels; kTitle is the strip above each chart that holds its title.
constexpr int kWidth = 400, kHeight = 250, kMargin = 16, kTitle = 18;

struct Exhibit {
  std::string title;
  ChartRecord chart;
};

// The tables and data are fields, so they are built anew for each test and before SetUp runs. They
// are made in the order of their declaration: fCompanies and fInvoices have to stay above the sums
// that read them.
class ChartGallery : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    // A fatal failure here keeps the body of the test from running.
    ASSERT_NE(OpenProgramResources(), -1);
  }

  const SampleTable fCompanies{"companies"}, fInvoices{"invoices"};
  const ChartData fKinds = SumsBy(fCompanies, "Turnover", "Kind");
  const ChartData fKindsActive = SumsBy(fCompanies, "Turnover", "Kind", "Active");
  const ChartData fItems = SumsBy(fInvoices, "Amount", "Item");
  const ChartData fDates = WithDates(SumsBy(fInvoices, "Amount", "Date"));
  const ChartData fThree = NumbersData(
      {{30, 42, 38, 55, 60, 48, 52}, {22, 18, 31, 28, 35, 40, 37}, {-8, 5, 12, -4, 9, 15, 20}});
};

// Makes a chart of the sheet's standard size and applies the change, if there is one. The change
// runs before Show returns, so it may refer to locals of the caller.
Exhibit Show(std::string title, uint8_t kind, const ChartData& data,
             const std::function<void(ChartRecord&)>& change = nullptr) {
  Exhibit exhibit{std::move(title), MakeChart(kind, data, kWidth, kHeight)};
  if (change) {
    change(exhibit.chart);
    // The settings were changed after the chart was made, so it has to be laid out again before it
    // is drawn.
    exhibit.chart.Layout();
  }
  return exhibit;
}

void WithLegend(ChartRecord& chart) { chart.settings.legend.shown = true; }
// Gives back a change that sets one option of the chart's kind, and shows a legend just when there
// are several series to tell apart. What a place means depends on the kind. The inner function
// keeps copies of place and value, as it runs after this one has returned.
auto WithOption(size_t place, int32_t value) {
  return [=](ChartRecord& chart) {
    chart.settings.options.at(place) = value;
    chart.settings.legend.shown = chart.Data().SeriesCount() > 1;
  };
}

// Draws the exhibits in rows of three, each below its title, and writes the sheet as a PNG if
// ZV_SHOTS names a folder.
void DrawSheet(const std::string& name, const std::vector<Exhibit>& exhibits) {
  const char* folder = std::getenv("ZV_SHOTS");
  constexpr int kColumns = 3;
  // Rounded up, so that a last row that is not full has its space too: 18 exhibits give 20 / 3 = 6
  // rows, and 19 would give 7.
  const int rows = static_cast<int>(exhibits.size() + kColumns - 1) / kColumns;
  Rect sheet;
  SetRect(&sheet, 0, 0, kColumns * (kWidth + kMargin) + kMargin,
          rows * (kHeight + kMargin + kTitle) + kMargin);
  const TestWorld world(32, sheet);
  for (size_t i = 0; i < exhibits.size(); ++i) {
    const int column = static_cast<int>(i) % kColumns, row = static_cast<int>(i) / kColumns;
    // The fourth exhibit, i = 3, is in column 0 of row 1: left is 16 and top is 16 + 284 = 300.
    // Its title stands on the line at 310 and its chart begins at 318.
    const int left = kMargin + column * (kWidth + kMargin);
    const int top = kMargin + row * (kHeight + kMargin + kTitle);
    TextFont(1);
    TextSize(11);
    TextFace(1);
    MoveTo(left, top + 10);
    DrawText(exhibits[i].title.data(), 0, static_cast<int>(exhibits[i].title.size()));
    // A Point takes the vertical coordinate first.
    exhibits[i].chart.Draw({static_cast<int16_t>(top + kTitle), static_cast<int16_t>(left)});
  }
  // Asked only after drawing, so that a run without the folder still takes every chart through its
  // layout and drawing code.
  if (!folder) return;
  EXPECT_TRUE(DrawTestPNG(world, std::string(folder) + "/" + name + ".png"));
}

TEST_F(ChartGallery, ChartsInAPlane) {
  // Depth with a legend, for several kinds below; the two depths have opposite signs.
  const auto deep = [](ChartRecord& chart) {
    chart.settings.depthH = -10;
    chart.settings.depthV = 10;
    WithLegend(chart);
  };
  DrawSheet(
      "charts_plane",
      {
          Show("Turnover by Kind", kColumnChart, fKinds),
          Show("... and Active, with depth", kColumnChart, fKindsActive, deep),
          Show("... stacked", kColumnChart, fKindsActive, WithOption(1, 1)),
          Show("... in per cent, with labels", kColumnChart, fKindsActive,
               [](ChartRecord& chart) {
                 // WithOption only makes the change, so it has to be called with the chart as
                 // well. Option 1 is 1 for the stacked columns above and 2 here for shares in per
                 // cent.
                 WithOption(1, 2)(chart);
                 // Assigning the braces replaces the whole of valueLabels: fields not named here
                 // go back to their defaults. Setting the position alone, as for the lying columns
                 // below, keeps the others.
                 chart.settings.valueLabels = {.position = 4, .content = kPercentContent};
               }),
          Show("Turnover by Name", kColumnChart, SumsBy(fCompanies, "Turnover", "Name")),
          Show("Amount by Item", kColumnChart, fItems),
          Show("... lying, with values", kColumnChart, fItems,
               [](ChartRecord& chart) {
                 // Option 0 lays the columns on their side; it combines with the stacking of
                 // option 1 in the chart after this one.
                 chart.settings.options.at(0) = 1;
                 chart.settings.valueLabels.position = 1;
               }),
          Show("... lying, stacked, with depth", kColumnChart, fKindsActive,
               [&](ChartRecord& chart) {
                 chart.settings.options.at(0) = 1;
                 chart.settings.options.at(1) = 1;
                 deep(chart);
               }),
          Show("Below and above 0", kColumnChart, fThree, WithLegend),
          Show("Amount by Date", kLineChart, fDates),
          Show("Three lines", kLineChart, fThree, WithLegend),
          Show("... as ribbons", kLineChart, fThree, deep),
          Show("Markers alone", kPlainLineChart, fThree, WithLegend),
          Show("Areas", kAreaChart, fKindsActive, WithLegend),
          Show("... stacked", kAreaChart, fThree, WithOption(1, 1)),
          Show("... with depth", kAreaChart, fThree, deep),
          Show("Amount by Item", kPieChart, fItems,
               [](ChartRecord& chart) {
                 WithLegend(chart);
                 chart.settings.valueLabels = {.position = 1, .content = kPercentContent};
               }),
          Show("... with a slice pulled out", kPieChart, fItems,
               [](ChartRecord& chart) {
                 // The index counts from 0, so this is the second style; at() throws if the chart
                 // has fewer.
                 chart.settings.styles.at(1).pulledOut = 25;
                 chart.settings.valueLabels = {.position = 4, .content = kPercentContent};
                 WithLegend(chart);
               }),
          Show("Points", kPointChart,
               NumbersData({{1, 2, 3, 4, 6, 8, 9},
                            {2.1, 3.8, 6.5, 7.6, 12.2, 15.5, 18.4},
                            {1, 2, 4, 5, 7, 8, 9},
                            {12, 10.5, 9, 8.8, 5, 4.2, 2}}),
               [](ChartRecord& chart) {
                 WithLegend(chart);
                 chart.settings.options.at(2) = 1;
               }),
          Show("Polar", kPolarChart,
               NumbersData({{10, 14, 20, 17, 9, 12, 18, 15}, {0, 45, 90, 135, 180, 225, 270, 315}}),
               WithLegend),
          Show("Pictures", kPictureChart, fKinds, WithLegend),
      });
}

TEST_F(ChartGallery, AxesAndLegends) {
  using Change = std::function<void(ChartRecord&)>;
  // Gives back a change for a legend at one of the places across and down. It holds copies of the
  // three arguments, since they are gone when Show calls it.
  const auto legendAt = [](uint8_t across, uint8_t down, bool isColumn) -> Change {
    return [=](ChartRecord& chart) {
      ChartLegend& legend = chart.settings.legend;
      legend.shown = true;
      legend.across = across;
      legend.down = down;
      legend.isColumn = isColumn;
    };
  };
  const Change titles = [](ChartRecord& chart) {
    // All axes get a title, so the same change serves the chart in the plane and the one in space.
    for (ChartAxis& axis : chart.settings.axes) {
      axis.title.position = 1;
      axis.title.text = "Title of the axis";
      axis.title.font.face = 1;
    }
  };
  const Change logarithmic = [](ChartRecord& chart) {
    // Meant for the data in growing, whose values from 2 to 30000 pass 10, 100, 1000 and 10000, so
    // that there are several powers of ten to divide by the minor grid.
    chart.settings.scale.kind = kLogarithmicScale;
    chart.settings.axes[kValueAxis].minorGrid.shown = true;
  };
  const Change reversed = [](ChartRecord& chart) {
    for (ChartAxis& axis : chart.settings.axes) axis.reversed = true;
    for (ChartAxis& axis : chart.settings.axes) axis.labels.position = 2;
  };
  // Sets the direction of the category names and the place of the value labels together, so that
  // one chart shows both.
  const auto labelled = [](uint8_t orientation, uint8_t position) -> Change {
    return [=](ChartRecord& chart) {
      chart.settings.axes[kCategoryAxis].labels.orientation = orientation;
      chart.settings.valueLabels.position = position;
    };
  };
  ChartData growing = NumbersData({{2, 15, 90, 700, 5200, 30000}});
  // The zeros only make five categories with names; the list of dates that replaces them must have
  // the same length.
  ChartData since = NumbersData({{0, 0, 0, 0, 0}});
  since.series[0].values = ChartValueList(kDateValues, 5);
  // The days go 3, 8, 13, 18, 23 and the months 1, 3, 5, 7, 9, which makes dates from 3 January to
  // 23 September 2024 at uneven distances.
  for (int16_t i = 0; i < 5; ++i)
    since.series[0].values.Set(
        static_cast<size_t>(i),
        DateRecord{static_cast<int16_t>(3 + i * 5), static_cast<int16_t>(1 + 2 * i), 2024});
  std::vector<double> many;
  // The values run from 10 to 16 and begin again at every seventh, so the slices are all narrow
  // and their number is what tries the pie and its legend.
  for (int i = 0; i < 40; ++i) many.push_back(10 + i % 7);
  // The last four are edge cases of the scale: a single value, equal values with no span between
  // them, 1e300 beside 1 and -4, and nothing but zeros.
  DrawSheet("charts_axes",
            {
                Show("Titles", kColumnChart, fThree, titles),
                Show("Titles in space", kColumnsInSpace, fThree, titles),
                Show("Legend below", kLineChart, fThree, legendAt(2, 5, false)),
                Show("Legend above, left", kAreaChart, fThree, legendAt(1, 2, true)),
                Show("Logarithmic columns", kColumnChart, growing, logarithmic),
                Show("Logarithmic line", kLineChart, growing, logarithmic),
                Show("Dates as values", kLineChart, since),
                Show("From right to left, from top to bottom", kColumnChart, fThree, reversed),
                Show("Two rows of names, values above", kColumnChart, fKindsActive,
                     labelled(kAlternateRows, 1)),
                Show("Letters on one another", kColumnChart, fKinds, labelled(kStackedText, 5)),
                Show("Lying lines", kLineChart, fThree, WithOption(0, 1)),
                Show("Lying areas", kAreaChart, fThree, WithOption(0, 1)),
                Show("Forty slices", kPieChart, NumbersData({many}), WithLegend),
                Show("Values of points", kPointChart, NumbersData({{1, 2, 5, 9}, {3, 8, 2, 6}}),
                     [](ChartRecord& chart) {
                       chart.settings.valueLabels.position = 1;
                       chart.settings.options.at(1) = 2;
                     }),
                Show("One value", kColumnChart, NumbersData({{7}})),
                Show("Equal values", kLineChart, NumbersData({{12, 12, 12}})),
                Show("A small share", kColumnChart, NumbersData({{1e300, 1, -4}})),
                Show("Nothing but 0", kColumnChart, NumbersData({{0, 0, 0}})),
            });
}

TEST_F(ChartGallery, ChartsInSpace) {
  // Angles are kept in 1/65536 of a degree, so whole degrees go into the upper 16 bits: 25 becomes
  // 1638400.
  const auto turned = [](int rotation, int elevation) {
    return [=](ChartRecord& chart) {
      chart.settings.rotation = rotation << 16;
      chart.settings.elevation = elevation << 16;
    };
  };
  // The turned charts take in 0 and 90 degrees, where faces can be seen edge on and lose their
  // width or height, and a negative rotation. Those made with WithOption show a legend too, as
  // fThree has three series.
  DrawSheet("charts_space",
            {
                Show("Turnover by Kind and Active", kColumnsInSpace, fKindsActive, WithLegend),
                Show("Three series", kColumnsInSpace, fThree),
                Show("... tops only", kColumnsInSpace, fThree, WithOption(4, 1)),
                Show("Lines", kLinesInSpace, fThree, WithLegend),
                Show("Areas", kAreasInSpace, fThree),
                Show("Surface", kSurfaceInSpace, fThree),
                Show("Triangles", kTrianglesInSpace, fThree),
                Show("Spikes", kSpikesInSpace, fThree),
                Show("Surface with curtains", kSurfaceInSpace, fThree, WithOption(0, 0)),
                Show("0 and 0 degrees", kColumnsInSpace, fThree, turned(0, 0)),
                Show("60 and 25", kColumnsInSpace, fThree, turned(60, 25)),
                Show("90 and 25", kColumnsInSpace, fThree, turned(90, 25)),
                Show("25 and 60", kColumnsInSpace, fThree, turned(25, 60)),
                Show("25 and 90", kColumnsInSpace, fThree, turned(25, 90)),
                Show("-30 and 20", kColumnsInSpace, fThree, turned(-30, 20)),
            });
}

// The sheets are for eyes; these are kept.
TEST_F(ChartGallery, SomeStayAsTheyAre) {
  // Compares a chart with the picture of the same name in the data folder. The size is fixed here
  // and not taken from the sheets, so a change of their layout leaves the reference pictures
  // valid.
  const auto expect = [](const char* name, uint8_t kind, const ChartData& data,
                         const std::function<void(ChartRecord&)>& change = nullptr) {
    ChartRecord chart = MakeChart(kind, data, 300, 200);
    if (change) change(chart);
    // Unlike Show, this lays out the chart whether or not there was a change.
    chart.Layout();
    // Top, left, bottom, right: 200 high and 300 wide, just the frame of the chart, which is drawn
    // at the corner without a title.
    const TestWorld world(32, {0, 0, 200, 300});
    chart.Draw({0, 0});
    constexpr int kTolerance = 12;  // of the fonts' edges
    EXPECT_TRUE(DrawTestSame(
        world, TestSourceFolder() + "/tests/chart/drawing/data/" + name + ".png", kTolerance));
  };
  // The first argument is also the file's name, so renaming one means renaming its picture.
  expect("columns", kColumnChart, fKindsActive, WithLegend);
  expect("turned_names", kColumnChart, SumsBy(fCompanies, "Turnover", "Name"));
  expect("lines", kLineChart, fThree, WithLegend);
  expect("pie", kPieChart, fItems, [](ChartRecord& chart) {
    chart.settings.valueLabels = {.position = 4, .content = kPercentContent};
  });
  expect("points", kPointChart, NumbersData({{1, 2, 4, 6, 9}, {2.1, 3.8, 7.6, 12.2, 18.4}}),
         WithOption(2, 1));
  expect("space", kColumnsInSpace, fThree);
}

}  // namespace
}  // namespace zv
