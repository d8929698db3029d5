// What users and methods do with a chart.
#include "chart/drawing/chart_record.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>

#include "chart/drawing/chart_storage.h"
#include "chart/drawing/options/kind_options.h"
#include "platform/draw/draw_test.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "tests/chart/drawing/chart_fixture.h"
#include "tests/platform/draw/draw_world.h"
#include "tests/support/damage.h"

namespace zv {
namespace {

// A Rect is top, left, bottom, right, so this is 300 high and 450 wide. A chart of 400 by 250,
// drawn 10 down and 10 to the right, ends at 410 and 260, inside the sheet.
constexpr Rect kSheet{0, 0, 300, 450};

// Equal hashes stand for equal pictures, so charts can be compared before and after a step without
// stored images. Draw is given a place and no port, so the world has to be set up first.
uint64_t PictureOf(const ChartRecord& chart) {
  const TestWorld world(32, kSheet);
  chart.Draw({10, 10});
  return DrawTestHash(world, kSheet);
}

class Charts : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    ASSERT_NE(OpenProgramResources(), -1);
  }
  // Two series over three categories. In space each pair of them has its own part, counted along
  // the series first: part 3 is the first series in the second category, part 6 the second series
  // in the third.
  const ChartData fTwo = NumbersData({{10, 20, 30}, {15, 5, 25}});
};

TEST_F(Charts, RefusalsLeaveTheChart) {
  ChartRecord chart;
  const Rect frame{0, 0, 200, 300};
  const ChartData one = NumbersData({{5}});
  struct Case {
    uint8_t kind;
    ChartError error;
  };
  for (const Case& c : {Case{kAreaChart, kTooFewCategories},
                        Case{kSurfaceInSpace, kTooFewCategories}, Case{kPointChart, kTooFewSeries},
                        Case{kPolarChart, kTooFewSeries}, Case{99, kNotForThisChart}})
    EXPECT_EQ(ChartRecord::Make(c.kind, one, frame, chart), c.error) << int{c.kind};
  EXPECT_EQ(ChartRecord::Make(kColumnChart, {}, frame, chart), kTooFewCategories);
  ChartData many;
  // There is no series in these data, so the count of categories alone has to bring the refusal.
  many.categories = ChartValueList(kRealValues, 40000);
  EXPECT_EQ(ChartRecord::Make(kColumnChart, many, frame, chart), kTooManyCategories);

  chart = MakeChart(kAreaChart, fTwo, 400, 250);
  const uint64_t before = PictureOf(chart);
  EXPECT_EQ(chart.SetData(one), kTooFewCategories);
  // The data would do for columns in space, so it is the step from the plane into space that
  // SetKind refuses.
  EXPECT_EQ(chart.SetKind(kColumnsInSpace), kNotForThisChart);
  EXPECT_EQ(PictureOf(chart), before);
}

TEST_F(Charts, TipsTellWhoseColumnItIs) {
  ChartRecord chart = MakeChart(kColumnChart, NumbersData({{230100, 238000, 257900}}), 400, 250);
  std::string texts;
  for (int16_t h = 0; h < chart.Bounds().right; ++h) {
    const auto point = chart.PointAt({200, h});
    const std::string text = point ? chart.TipText(*point) : "";
    // Neighbouring dots of a column give the same text, so a text that already stands at the end
    // isn't added again. Gaps give an empty one and are left out.
    if (!text.empty() && !texts.ends_with(text + "\n")) texts += text + "\n";
  }
  EXPECT_EQ(texts, "Name 1 : 230100\nName 2 : 238000\nName 3 : 257900\n");
}

TEST_F(Charts, ColoursFollowIntoLegendAndBack) {
  ChartRecord chart = MakeChart(kColumnChart, fTwo, 400, 250);
  chart.settings.legend.shown = true;
  chart.Layout();
  const ChartRecord before = chart;
  const uint64_t drawn = PictureOf(chart);
  // Counts dots of one colour on both sides of 330, which parts the columns from the legend. More
  // than 100 on the left mean a column and more than 20 on the right the legend's sample, so a few
  // stray dots count as neither.
  const auto countColour = [&](uint32_t colour) {
    const TestWorld world(32, kSheet);
    chart.Draw({10, 10});
    int left = 0, right = 0;
    for (int v = 0; v < kSheet.bottom; ++v)
      for (int h = 0; h < kSheet.right; ++h)
        if (DrawTestPixel(world, h, v) == colour) (h < 330 ? left : right)++;
    return std::pair(left > 100, right > 20);
  };
  ASSERT_NE(chart.FillOf({kSeriesPart, 2}), nullptr);
  // A fill keeps red in its lowest byte, while DrawTestPixel gives it in the highest of three, so
  // what is set as 0x0000FF is looked for as 0xFF0000.
  chart.FillOf({kSeriesPart, 2})->colour = 0x0000FF;  // red
  EXPECT_EQ(countColour(0xFF0000), std::pair(true, true));
  for (const uint8_t kind : {kLineChart, kPieChart, kAreaChart, kColumnChart})
    EXPECT_EQ(chart.SetKind(kind), kChartOk);
  EXPECT_EQ(countColour(0xFF0000), std::pair(true, true));
  chart = before;
  EXPECT_EQ(PictureOf(chart), drawn);
}

TEST_F(Charts, MethodsNameAxesAndFacesOtherwise) {
  const ChartRecord plane = MakeChart(kColumnChart, fTwo, 300, 200);
  const ChartRecord space = MakeChart(kColumnsInSpace, fTwo, 300, 200);
  using Parts = std::vector<ChartPart>;
  EXPECT_EQ(plane.PartsFromExternal(kAxisPart, 2), (Parts{{kAxisPart, kValueAxis}}));
  // The number 1 is the series axis, which a chart in the plane lacks.
  EXPECT_EQ(plane.PartsFromExternal(kAxisPart, 1), Parts());
  // Methods number series in hundreds. 250 is in the second hundred and means series 2; 300 would
  // be a third series, which these data don't have, and gives an empty list.
  EXPECT_EQ(plane.PartsFromExternal(kSeriesPart, 250), (Parts{{kSeriesPart, 2}}));
  EXPECT_EQ(plane.PartsFromExternal(kSeriesPart, 300), Parts());
  EXPECT_EQ(space.PartsFromExternal(kMajorGridPart, 1), (Parts{{kMajorGridPart, kSeriesAxis}}));
  // In space a whole hundred stands for the series in all three categories. The rest picks one:
  // 104 is the second category of series 1, and 102 and 103 are both its third.
  EXPECT_EQ(space.PartsFromExternal(kSeriesPart, 200),
            (Parts{{kSeriesPart, 2}, {kSeriesPart, 4}, {kSeriesPart, 6}}));
  EXPECT_EQ(space.PartsFromExternal(kSeriesPart, 104), (Parts{{kSeriesPart, 3}}));
  EXPECT_EQ(space.PartsFromExternal(kSeriesPart, 102), (Parts{{kSeriesPart, 5}}));
  EXPECT_EQ(space.PartsFromExternal(kSeriesPart, 103), (Parts{{kSeriesPart, 5}}));
  EXPECT_EQ(space.ExternalIndexOf({kSeriesPart, 3}), 104);
  EXPECT_EQ(space.ExternalIndexOf({kAxisLabelsPart, kValueAxis}), 2);
}

TEST_F(Charts, ChangeTheirKindWithoutWhatTheOtherLacks) {
  ChartRecord chart = MakeChart(kColumnChart, fTwo, 400, 250);
  ChartSettings& settings = chart.settings;
  settings.legend.entries[0] = {"My own", true};
  settings.valueLabels.position = 1;
  settings.tips = {.contents = DataTips::kSeries, .mode = DataTips::kAlways};
  SetLying(settings, true);
  ASSERT_EQ(chart.SetKind(kPieChart), kChartOk);
  EXPECT_EQ(settings.legend.entries[0].text, "Name 1") << "a slice isn't the series";
  // The values of the first category are 10 and 15, and its slice has their sum.
  EXPECT_EQ(chart.TipText({.category = 1, .series = 1}), "25") << "it stands for all series";
  EXPECT_EQ(settings.axes[kValueAxis].title.orientation, kCounterClockwiseText);
  ASSERT_EQ(chart.SetKind(kAreaChart), kChartOk);
  EXPECT_EQ(settings.valueLabels.position, 0) << "nothing could take them off";
  EXPECT_EQ(settings.tips.mode, DataTips::kNever);
}

// Half of the frame is left for the chart.
TEST_F(Charts, LegendsLeaveOutWhatHasNoRoom) {
  std::vector<double> values(200, 10);
  ChartRecord chart = MakeChart(kPieChart, NumbersData({values}), 400, 250);
  chart.settings.legend.shown = true;
  chart.Layout();
  EXPECT_LE(chart.Bounds().right, 400);
  const Rect& legend = chart.settings.legend.box;
  EXPECT_LE(legend.right - legend.left, 200);
}

TEST_F(Charts, LegendAndSlicesAreDragged) {
  ChartRecord pie = MakeChart(kPieChart, NumbersData({{1, 1, 1, 1}}), 400, 250);
  pie.settings.legend.shown = true;
  pie.Layout();
  // The first slice lies up and to the right.
  const Point onSlice{100, 170};
  // DragTo moves what is selected, so the slice has to be selected before the drag.
  pie.selected = pie.PartAt(onSlice);
  ASSERT_EQ(pie.selected, (ChartPart{kSeriesPart, 1}));
  EXPECT_TRUE(pie.DragTo(onSlice, {70, 200}));
  EXPECT_GT(pie.settings.styles[0].pulledOut, 10);
  EXPECT_EQ(pie.Bounds().right, 400);
  // This way leads back across the middle of the pie. The distance stops at 0 and doesn't become
  // negative.
  EXPECT_TRUE(pie.DragTo({70, 200}, {200, 20}));
  EXPECT_EQ(pie.settings.styles[0].pulledOut, 0);

  pie.selected = {kLegendPart, 0};
  const ChartRecord before = pie;
  EXPECT_TRUE(pie.DragTo({50, 350}, {60, 420}));
  // Against the plot, which keeps its size, all of the legend has moved.
  EXPECT_EQ(pie.settings.legend.box.left, before.settings.legend.box.left + 70);
  // The right side is the first dot beside the chart, so the last one inside is one less. Finding
  // the legend there shows that the bounds have grown with it.
  const int16_t right = static_cast<int16_t>(pie.Bounds().right - 1);
  int16_t down = 0;
  while (down < pie.Bounds().bottom && pie.PartAt({down, right}).code != kLegendPart) ++down;
  EXPECT_LT(down, pie.Bounds().bottom);
}

class LongNames : public Charts {
 protected:
  // Members are initialised before this body runs, so the long names replace those from
  // NumbersData.
  LongNames() {
    fData.categories = ChartValueList(kTextValues, 5);
    for (size_t i = 0; i < 5; ++i) fData.categories.SetText(i, "Maintenance of the machines");
  }
  // How much of a line across the middle, or down, shows data.
  static int SeenIn(const ChartRecord& chart, bool isAcross) {
    const Rect all = chart.Bounds();
    int seen = 0;
    for (int16_t i = 0; i < (isAcross ? all.right : all.bottom); ++i) {
      const auto middle = static_cast<int16_t>((isAcross ? all.bottom : all.right) / 2);
      const Point at = isAcross ? Point{middle, i} : Point{i, middle};
      seen += chart.PartAt(at).code == kSeriesPart;
    }
    return seen;
  }

  ChartData fData = NumbersData({{9, 9, 9, 9, 9}});
};

TEST_F(LongNames, LeaveRoomForTheChart) {
  // The sizes set the limits: at 300 by 200 the pie must have more than 120 dots across and the
  // columns more than 50 down; at 180 by 130 it is 72 and 32.
  for (const auto& [width, height] : {std::pair{300, 200}, {180, 130}}) {
    ChartRecord pie = MakeChart(kPieChart, fData, width, height);
    pie.settings.legend.shown = true;
    pie.Layout();
    EXPECT_GT(SeenIn(pie, true), width * 2 / 5) << width;
    ChartRecord columns = MakeChart(kColumnChart, fData, width, height);
    EXPECT_GT(SeenIn(columns, false), height / 4) << width;
    // The first option lays the columns on their side, so their length is now measured across.
    columns.SetKindOptions({1});
    EXPECT_GT(SeenIn(columns, true), width / 4) << width;
  }
}

TEST_F(LongNames, OfAxesLeaveRoomToo) {
  for (const uint8_t kind : {kColumnChart, kColumnsInSpace})
    for (const ChartAxisNumber axis : {kCategoryAxis, kValueAxis})
      for (const uint8_t turn : {kHorizontalText, kClockwiseText, kStackedText}) {
        ChartRecord chart = MakeChart(kind, fTwo, 300, 200);
        AxisTitle& title = chart.settings.axes[axis].title;
        title.text = "Turnover of all branches in thousands of Euro, without those that were sold";
        title.position = 1;
        title.orientation = turn;
        chart.Layout();
        SCOPED_TRACE(testing::Message() << int{kind} << " " << int{axis} << " " << int{turn});
        // The frame is 300 by 200, and up to ten dots beyond it are let pass.
        EXPECT_LE(chart.Bounds().right, 310);
        EXPECT_LE(chart.Bounds().bottom, 210);
        EXPECT_GT(SeenIn(chart, false), 30);
      }
}

TEST_F(LongNames, AreTurnedWhereThatHelpsUntilTheUserTurnsThem) {
  ChartRecord chart = MakeChart(kColumnChart, fData, 300, 200);
  // A reference into the chart, so it shows what SetKindOptions and SetFrame choose, and through
  // it the test later sets a direction as a user would.
  uint8_t& names = chart.settings.axes[kCategoryAxis].labels.orientation;
  EXPECT_EQ(names, kCounterClockwiseText);
  chart.SetKindOptions({1});
  EXPECT_EQ(names, kHorizontalText);
  chart.SetKindOptions({0});
  // Now 600 wide, so five names have up to 120 dots each, and wrapping them is enough.
  chart.SetFrame({0, 0, 200, 600});
  EXPECT_EQ(names, kWrappedText);
  // From here the direction is the user's. The next frame has the first size again, where the
  // chart by itself had turned the names the other way, and it must leave this one alone.
  names = kClockwiseText;
  chart.SetFrame({0, 0, 200, 300});
  EXPECT_EQ(names, kClockwiseText);
}

TEST_F(Charts, NewDataFitTheStyles) {
  ChartRecord chart = MakeChart(kColumnsInSpace, fTwo, 300, 200);
  chart.settings.styles[1].fill.colour = 0x123456;
  chart.settings.legend.entries[0].text = "Mine";
  chart.settings.legend.entries[0].isOwnText = true;
  // Part 6 is the last with two series over three categories. With one series over two, as at the
  // end, there is no such part, and the selection is emptied.
  chart.selected = {kSeriesPart, 6};
  ASSERT_EQ(chart.SetData(NumbersData({{1, 2}, {3, 4}, {5, 6}})), kChartOk);
  EXPECT_EQ(chart.settings.styles.size(), 9u);
  EXPECT_EQ(chart.settings.styles[1].fill.colour, 0x123456u);
  EXPECT_EQ(chart.settings.legend.entries[0].text, "Mine");
  EXPECT_EQ(chart.settings.legend.entries[2].text, "Series 3");
  ASSERT_EQ(chart.SetData(NumbersData({{1, 2}})), kChartOk);
  EXPECT_EQ(chart.selected, ChartPart());
}

TEST_F(Charts, OwnNamesStayWithTheirSlices) {
  const auto dataOf = [](std::vector<std::string> names) {
    ChartData data = NumbersData({std::vector<double>(names.size(), 5)});
    data.categories = ChartValueList::Of(std::move(names));
    return data;
  };
  ChartRecord pie = MakeChart(kPieChart, dataOf({"Lamps", "Paper", "Tools"}), 300, 200);
  const std::vector<LegendEntry>& entries = pie.settings.legend.entries;
  // The own text belongs to Paper, which is second here and first in the new data. It moves along
  // with that name, and Chairs, which is new, shows its category.
  pie.settings.legend.entries[1] = {"What we write on", true};
  ASSERT_EQ(pie.SetData(dataOf({"Paper", "Chairs"})), kChartOk);
  EXPECT_EQ(entries[0].text, "What we write on");
  EXPECT_EQ(entries[1].text, "Chairs");
}

TEST_F(Charts, SlicesTellLossesAsSuch) {
  const ChartRecord pie = MakeChart(kPieChart, NumbersData({{-30, 10}}), 300, 200);
  EXPECT_EQ(pie.TipText({.category = 1, .series = 1}), "Name 1 : -30");
}

// --- Stored charts ---

std::string Stored(const ChartRecord& chart, std::endian order = std::endian::big) {
  ByteWriter bytes(order);
  WriteChartRecord(chart, bytes);
  return std::string(bytes.View());
}

TEST_F(Charts, AreReadInEitherByteOrder) {
  ChartRecord chart = MakeChart(kColumnChart, fTwo, 400, 250);
  chart.settings.options = {0, 0, 20, 40};
  chart.settings.axes[kValueAxis].title = {.position = 1, .text = "Turnover"};
  chart.Layout();
  std::string little = Stored(chart, std::endian::little);
  // The kind's own numbers: overlap and gap.
  std::swap(little[little.size() - 4], little[little.size() - 3]);
  // Each swap exchanges the bytes of one 16-bit number. The reader must still arrive at 20 and 40;
  // with the bytes the wrong way round it would get 5120 and 10240.
  std::swap(little[little.size() - 2], little[little.size() - 1]);
  ByteReader bytes(little, std::endian::little);
  ChartRecord read;
  ASSERT_EQ(ReadChartRecord(bytes, 9, read), kChartOk);
  EXPECT_EQ(read.settings.options, chart.settings.options);
  EXPECT_EQ(PictureOf(read), PictureOf(chart));
}

TEST_F(Charts, PointsOverCategoriesStaySo) {
  ChartData data = NumbersData({{5, 7, 2}});
  data.categories = ChartValueList::Of({1, 2, 8});
  const ChartRecord chart = MakeChart(kCategoryPointChart, data, 400, 250);
  // Kind gives the usual point chart, so that the points go by category has to be stored in
  // another way. Equal pictures after reading show that it was.
  EXPECT_EQ(chart.Kind(), kPointChart);
  const std::string stored = Stored(chart);
  ByteReader bytes(stored);
  ChartRecord read;
  ASSERT_EQ(ReadChartRecord(bytes, 9, read), kChartOk);
  EXPECT_EQ(PictureOf(read), PictureOf(chart));
}

TEST_F(Charts, PointsOverDatesLeaveOutWhatHasNone) {
  ChartData data = NumbersData({{5, 7, 2, 4}});
  data.categories = ChartValueList(kDateValues, 4);
  data.categories.Set(0, DateRecord{3, 2, 2024});
  data.categories.Set(2, DateRecord{9, 2, 2024});
  data.categories.Set(3, DateRecord{27, 2, 2024});
  const ChartRecord chart = MakeChart(kCategoryPointChart, data, 400, 250);
  // The dates run from the 3rd to the 27th of one month, 24 days, so a scale under 100 shows that
  // the missing one takes no part.
  EXPECT_LT(chart.settings.xScale.maximum - chart.settings.xScale.minimum, 100);
  std::set<int32_t> shown;
  const Rect bounds = chart.Bounds();
  // Asks at every dot of the chart, so no point is missed. Categories count from 1, and the
  // second, which got no date, must be absent.
  for (int16_t v = bounds.top; v < bounds.bottom; ++v)
    for (int16_t h = bounds.left; h < bounds.right; ++h)
      if (const auto point = chart.PointAt({v, h})) shown.insert(point->category);
  EXPECT_EQ(shown, (std::set<int32_t>{1, 3, 4}));
}

TEST_F(Charts, DamagedOnesAreRefusedOrSound) {
  ChartRecord odd = MakeChart(kColumnChart, fTwo, 300, 200), sound;
  odd.settings.scale.minimum = std::nan("");
  odd.settings.scale.pixelsPerUnit = HUGE_VAL;
  const std::string numbers = Stored(odd);
  ByteReader stored(numbers);
  ASSERT_EQ(ReadChartRecord(stored, 9, sound), kChartOk);
  EXPECT_TRUE(std::isfinite(sound.settings.scale.minimum));
  PictureOf(sound);

  std::mt19937 random(7);
  for (const uint8_t kind :
       {kColumnChart, kPieChart, kPictureChart, kPointChart, kSurfaceInSpace}) {
    const std::string stored = Stored(MakeChart(kind, fTwo, 300, 200));
    for (int i = 0; i < 300; ++i) {
      const std::string damaged = Damaged(stored, random);
      ByteReader bytes(damaged);
      ChartRecord chart;
      // Damage may lead to a refusal or go unnoticed, and both pass. What is read as a chart has
      // to be drawable, but the picture isn't compared.
      if (ReadChartRecord(bytes, 9, chart) == kChartOk) PictureOf(chart);
    }
    // Charts cut off after 0, 13, 26 and so on bytes, always short of the whole, must be refused.
    for (size_t length = 0; length < stored.size(); length += 13) {
      ByteReader bytes(std::string_view(stored).substr(0, length));
      ChartRecord chart;
      EXPECT_NE(ReadChartRecord(bytes, 9, chart), kChartOk) << length;
    }
  }
}

}  // namespace
}  // namespace zv
