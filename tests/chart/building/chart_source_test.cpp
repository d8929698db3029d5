/*
 * Builds charts from the records of a table or from a copied one, and checks what becomes of them
 * when the records change. Choose describes a chart, BuildChart fills a ChartRecord from it, and
 * UpdateFromRecords or, for a whole page, UpdateCharts reads the records again. The tests work on
 * the shared selection of kFirms, which SetUp sets to all records; some then change its state
 * directly.
 */
#include "chart/building/chart_source.h"

#include <set>

#include "chart/building/chart_places.h"
#include "chart/building/page_charts.h"
#include "chart/document/chart_change.h"
#include "data/records/current_record.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

enum Field : int16_t { kName = 2, kTurnover = 4, kActive = 6 };

class ChartSourceTest : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    SelectAllRecords(kFirms);
  }

  // Takes turnover as the one value. With rows left at 0 nothing splits the values into series,
  // and the single series is named after its field, "Turnover"; with kActive there are two.
  static ChartChoice Choose(uint8_t kind, int16_t categories, int16_t rows = 0) {
    ChartChoice choice{.kind = kind, .table = kFirms, .categories = {}, .rows = {}, .values = {}};
    choice.categories.field = categories;
    choice.rows.field = rows;
    choice.values.resize(1);
    choice.values[0].field = kTurnover;
    return choice;
  }
  static constexpr Rect kFrame{0, 0, 200, 300};
};

TEST_F(ChartSourceTest, GroupsWhatIsEqual) {
  ChartRecord chart;
  ASSERT_EQ(BuildChart(Choose(kPieChart, kActive), kFrame, chart), kChartOk);
  EXPECT_EQ(chart.Data().CategoryCount(), 2u);
  EXPECT_EQ(chart.Data().names.Text(0), "Turnover");
  EXPECT_TRUE(chart.settings.legend.shown);
  const double all = chart.Data().Value(0, 0) + chart.Data().Value(1, 0);

  ChartChoice apart = Choose(kColumnChart, kActive);
  // Without grouping, the three records stay three categories instead of two. Their turnovers must
  // still add up to the same total, or grouping would have lost or doubled some.
  apart.groupCategories = false;
  apart.style = 7;
  ASSERT_EQ(BuildChart(apart, kFrame, chart), kChartOk);
  ASSERT_EQ(chart.Data().CategoryCount(), 3u);
  EXPECT_EQ(chart.Data().Value(0, 0) + chart.Data().Value(1, 0) + chart.Data().Value(2, 0), all);
  EXPECT_TRUE(chart.IsHorizontal());

  for (const uint8_t kind : {kColumnsInSpace, kColumnChart, kLineChart, kAreaChart}) {
    ASSERT_EQ(BuildChart(Choose(kind, kName, kActive), kFrame, chart), kChartOk);
    // The first round looks at the chart as it was built, the second after an update, which must
    // not change its shape.
    for (const bool isUpdated : {false, true}) {
      EXPECT_EQ(isUpdated ? UpdateFromRecords(chart) : kChartOk, kChartOk);
      EXPECT_EQ(chart.Data().CategoryCount(), 3u);
      EXPECT_EQ(chart.Data().SeriesCount(), 2u);
    }
  }
}

// A table from the clipboard, whose columns stand for fields.
TEST_F(ChartSourceTest, TakesCopiedTables) {
  // Here field numbers mean columns: 1 is Town, 2 and 3 are the values. The two lines for Ulm
  // become one category, with 40+9=49 people.
  ChartChoice choice = Choose(kColumnChart, 1);
  // Tabs part the columns and each \r ends a row; the first row holds the names.
  choice.copied = std::make_shared<const std::vector<TabColumn>>(
      ReadTabColumns("Town\tFirms\tPeople\rUlm\t3\t40\rBonn\t5\t70\rUlm\t1\t9\r"));
  choice.values = {{.field = 2, .formula = {}}, {.field = 3, .formula = {}}};
  ChartRecord chart;
  ASSERT_EQ(BuildChart(choice, kFrame, chart), kChartOk);
  ASSERT_EQ(chart.Data().CategoryCount(), 2u);
  EXPECT_EQ(chart.Data().names.Text(1), "People");
  EXPECT_EQ(chart.Data().Value(0, 1), 49);
  EXPECT_EQ(chart.source.table, 0) << "it can't be brought up to date";
  EXPECT_TRUE(ReadTabColumns("no table").empty());
}

// Whoever prints them wants no chart on two sheets.
TEST_F(ChartSourceTest, NewChartsStandOnOneSheetEach) {
  const auto page = ChartDocument::Make();
  const PageFormat& format = page->GetSize();
  // Each round adds its rectangle to the page, so the next one has to find another place.
  for (int i = 0; i < 5; ++i) {
    const Rect frame = FrameOfNewChart(*page);
    // Vertical document coordinates grow upwards, so the bottom edge is negative.
    DocRect place{0, 0, -UnitsOfPixels(frame.bottom), UnitsOfPixels(frame.right)};
    const DocPoint corner = PlaceBeside(*page, place);
    place.Offset(corner.h, corner.v);
    const int64_t left = int64_t{place.left} - format.extent.left,
                  top = int64_t{format.extent.top} - place.top;
    // Dividing gives the number of the sheet an edge lies on. With sheets 1000 wide, a frame from
    // 900 to 1100 would give 0 and 1, and fail.
    EXPECT_EQ(left / format.width, (left + place.Width()) / format.width) << i;
    EXPECT_EQ(top / format.height, (top + place.Height()) / format.height) << i;
    ChartChange(*page, ChartUndoKind::kInsert).Add(MakeRectangle(place));
  }
}

// Also in groups; who only looks at the page has changed nothing.
TEST_F(ChartSourceTest, ChartsOfAPageAreBroughtUpToDate) {
  const auto page = ChartDocument::Make();
  ChartRecord chart;
  ASSERT_EQ(BuildChart(Choose(kColumnChart, kName), kFrame, chart), kChartOk);
  const ChartObject box = MakeRectangle({0, 0, -20480, 20480});
  page->Insert({std::make_shared<const ChartObject>(MakeChart({0, 0, -204800, 307200}, chart)),
                std::make_shared<const ChartObject>(box)});
  // The chart now lies inside a group, so the update has to look into it.
  page->GroupSelection();
  page->MarkSaved();
  // Tries every pixel of a chart and collects the categories that are hit there; the set counts
  // each once. Objects without a chart give a null pointer, and the loop is skipped.
  const auto categories = [&] {  // that show
    std::set<int32_t> shown;
    ForEachObject(page->GetObjects(), [&](const ChartObject& object) {
      const ChartRecord* of = object.GetChart();
      for (int16_t h = 0; of && h < of->Bounds().right; ++h)
        for (int16_t v = 0; v < of->Bounds().bottom; ++v)
          if (const auto point = of->PointAt({v, h})) shown.insert(point->category);
      return true;
    });
    return shown.size();
  };
  ASSERT_EQ(categories(), 3u);
  SelectOneRecord(kFirms, 0);
  UpdateCharts(*page);
  EXPECT_EQ(categories(), 1u);
  EXPECT_FALSE(page->IsChanged());
  // An empty selection can mean two things. With both counters at 1 it counts as not selected yet,
  // and the chart keeps its values; with the real counters put back, the same empty selection
  // empties it.
  State(kFirms).selectionCount = 0;
  const int32_t changes = std::exchange(State(kFirms).selectionChanges, 1),
                stamp = std::exchange(State(kFirms).selectionStamp, 1);
  UpdateCharts(*page);
  EXPECT_EQ(categories(), 1u) << "nobody has selected any yet";
  State(kFirms).selectionChanges = changes;
  State(kFirms).selectionStamp = stamp;
  UpdateCharts(*page);
  EXPECT_EQ(categories(), 0u) << "these are values of records that aren't selected any more";
  SelectAllRecords(kFirms);
  UpdateCharts(*page);
  EXPECT_EQ(categories(), 3u);
}

TEST_F(ChartSourceTest, FollowsTheRecords) {
  ChartRecord chart;
  ASSERT_EQ(BuildChart(Choose(kColumnChart, kName), kFrame, chart), kChartOk);
  State(kFirms).selectionCount = 0;
  // Called directly, an update without records reports it and leaves the old data alone, whereas
  // UpdateCharts above emptied the chart.
  EXPECT_EQ(UpdateFromRecords(chart), kNoRecordsForChart);
  EXPECT_EQ(chart.Data().CategoryCount(), 3u) << "the chart stays";
  EXPECT_EQ(BuildChart(Choose(kColumnChart, kName), kFrame, chart), kNoRecordsForChart);
  SelectAllRecords(kFirms);
  EXPECT_EQ(UpdateFromRecords(chart), kChartOk);
}

// Texts would count as 0.
TEST_F(ChartSourceTest, KeepsItsValuesWhenTheirFieldHasNoNumbersAnyMore) {
  for (const auto& [kind, rows] : {std::pair{kColumnChart, 0}, {kColumnsInSpace, kActive}}) {
    ChartRecord chart;
    ASSERT_EQ(BuildChart(Choose(kind, kName, static_cast<int16_t>(rows)), kFrame, chart), kChartOk);
    FieldRecord& field = GetTable(kFirms).Field(kTurnover);
    // This changes the description of the table itself, which later updates read, so the old type
    // has to be put back before the next round.
    const uint8_t before = std::exchange(field.type, uint8_t{kAlphaField});
    EXPECT_EQ(UpdateFromRecords(chart), 34);
    // By name and activity, a firm's turnover stands in just one of the two series, so their sum
    // is checked.
    EXPECT_NE(chart.Data().Value(0, 0) + chart.Data().Value(0, 1), 0);
    field.type = before;
    EXPECT_EQ(UpdateFromRecords(chart), kChartOk);
  }
}

}  // namespace
}  // namespace zv
