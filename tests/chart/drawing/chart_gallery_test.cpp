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

constexpr int kWidth = 400, kHeight = 250, kMargin = 16, kTitle = 18;

struct Exhibit {
  std::string title;
  ChartRecord chart;
};

class ChartGallery : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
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

Exhibit Show(std::string title, uint8_t kind, const ChartData& data,
             const std::function<void(ChartRecord&)>& change = nullptr) {
  Exhibit exhibit{std::move(title), MakeChart(kind, data, kWidth, kHeight)};
  if (change) {
    change(exhibit.chart);
    exhibit.chart.Layout();
  }
  return exhibit;
}

void WithLegend(ChartRecord& chart) { chart.settings.legend.shown = true; }
auto WithOption(size_t place, int32_t value) {
  return [=](ChartRecord& chart) {
    chart.settings.options.at(place) = value;
    chart.settings.legend.shown = chart.Data().SeriesCount() > 1;
  };
}

void DrawSheet(const std::string& name, const std::vector<Exhibit>& exhibits) {
  const char* folder = std::getenv("ZV_SHOTS");
  constexpr int kColumns = 3;
  const int rows = static_cast<int>(exhibits.size() + kColumns - 1) / kColumns;
  Rect sheet;
  SetRect(&sheet, 0, 0, kColumns * (kWidth + kMargin) + kMargin,
          rows * (kHeight + kMargin + kTitle) + kMargin);
  const TestWorld world(32, sheet);
  for (size_t i = 0; i < exhibits.size(); ++i) {
    const int column = static_cast<int>(i) % kColumns, row = static_cast<int>(i) / kColumns;
    const int left = kMargin + column * (kWidth + kMargin);
    const int top = kMargin + row * (kHeight + kMargin + kTitle);
    TextFont(1);
    TextSize(11);
    TextFace(1);
    MoveTo(left, top + 10);
    DrawText(exhibits[i].title.data(), 0, static_cast<int>(exhibits[i].title.size()));
    exhibits[i].chart.Draw({static_cast<int16_t>(top + kTitle), static_cast<int16_t>(left)});
  }
  if (!folder) return;
  EXPECT_TRUE(DrawTestPNG(world, std::string(folder) + "/" + name + ".png"));
}

TEST_F(ChartGallery, ChartsInAPlane) {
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
                 WithOption(1, 2)(chart);
                 chart.settings.valueLabels = {.position = 4, .content = kPercentContent};
               }),
          Show("Turnover by Name", kColumnChart, SumsBy(fCompanies, "Turnover", "Name")),
          Show("Amount by Item", kColumnChart, fItems),
          Show("... lying, with values", kColumnChart, fItems,
               [](ChartRecord& chart) {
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

TEST_F(ChartGallery, ChartsInSpace) {
  const auto turned = [](int rotation, int elevation) {
    return [=](ChartRecord& chart) {
      chart.settings.rotation = rotation << 16;
      chart.settings.elevation = elevation << 16;
    };
  };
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

}  // namespace
}  // namespace zv
