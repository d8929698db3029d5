// Charts of all kinds with random data, options and sizes.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <random>

#include "chart/drawing/chart_storage.h"
#include "chart/drawing/kinds/chart_kind.h"
#include "chart/drawing/plot/plot_layout.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "tests/chart/drawing/chart_fixture.h"
#include "tests/platform/draw/draw_world.h"

namespace zv {
namespace {

// A seed picks its kind by the place in this list, so adding or moving a kind changes what the
// seeds stand for.
constexpr uint8_t kKinds[] = {1, 2, 3, 4, 5, 6, 7, 8, 80, 100, 101, 102, 103, 104, 105};

// Makes data and settings from a single stream of random numbers, so a seed that failed gives the
// same chart again. Each call takes from the stream: a new or moved call changes everything drawn
// after it.
class RandomChart {
 public:
  explicit RandomChart(uint32_t seed) : fRandom(seed) {}

  // Both ends are included.
  int Number(int least, int most) {
    return std::uniform_int_distribution<int>(least, most)(fRandom);
  }
  bool Flag() { return Number(0, 1) != 0; }

  // Eight of the 13 cases give an ordinary amount from 0 to 1000 with two decimals. The others are
  // there to strain the scale: zeros, negative numbers, a repeated high value, sizes from 2^-40 to
  // 99 * 2^60, and no number at all.
  double Value() {
    switch (Number(0, 12)) {
      case 0: return 0;
      case 1: return -Number(1, 5000);
      case 2: return 12000;
      case 3: return std::ldexp(Number(1, 99), Number(-40, 60));
      case 4: return std::nan("");
      default: return Number(0, 100000) / 100.0;
    }
  }

  ChartData Data() {
    // About half of the charts are small, with 2 to 8 categories; the others go up to 40, where
    // names run short of room.
    const int categories = Flag() ? Number(2, 8) : Number(1, 40), series = Number(1, 6);
    std::vector<std::vector<double>> values(static_cast<size_t>(series));
    for (auto& row : values)
      for (int i = 0; i < categories; ++i) row.push_back(Value());
    ChartData data = NumbersData(values);
    // About half of the names become the first 0 to 29 letters of the text, so some are empty and
    // some far too long for their place.
    for (size_t i = 0; i < data.CategoryCount(); ++i)
      if (Flag())
        data.categories.Set(i, std::string("A rather long name of a thing ")
                                   .substr(0, static_cast<size_t>(Number(0, 29))));
    return data;
  }

  // Sets values that a user could hardly combine; the caller has to call Layout afterwards.
  void Change(ChartRecord& chart) {
    ChartSettings& settings = chart.settings;
    const std::span<const KindOption> options = KindOf(chart.Kind())->Options();
    // Each kind tells the range of its own options, so the numbers stay within what it accepts.
    for (size_t i = 0; i < options.size(); ++i)
      if (Flag()) settings.options[i] = Number(options[i].least, options[i].most);
    settings.legend.shown = Flag();
    settings.legend.isColumn = Flag();
    settings.legend.reversed = Flag();
    settings.legend.sampleAfterText = Flag();
    settings.legend.across = static_cast<uint8_t>(Number(1, 3));
    settings.legend.down = static_cast<uint8_t>(Number(1, 5));
    if (Flag()) settings.valueLabels.position = static_cast<uint8_t>(Number(0, 10));
    settings.valueLabels.content = static_cast<uint8_t>(Number(0, 4));
    settings.valueLabels.orientation = static_cast<uint8_t>(Number(0, 3));
    if (Flag()) settings.depthH = static_cast<int16_t>(Number(-12, 12));
    if (Flag()) settings.depthV = static_cast<int16_t>(Number(-12, 12));
    settings.rotation = Number(0, 90) << 16;
    settings.elevation = Number(0, 90) << 16;
    if (Number(0, 4) == 0 && settings.scale.kind == kLinearScale)
      settings.scale.kind = kLogarithmicScale;
    // The limits are drawn independently: the minimum may lie above the maximum, and the step may
    // be 0, 0.5, 1 or 1.5. The layout has to cope with that.
    if (Number(0, 4) == 0) {
      settings.scale.autoMinimum = Flag();
      settings.scale.autoMaximum = Flag();
      settings.scale.autoMajorStep = Flag();
      settings.scale.minimum = Number(-500, 500);
      settings.scale.maximum = Number(-100, 2000);
      settings.scale.majorStep = Number(0, 3) * 0.5;
    }
    for (ChartAxis& axis : settings.axes) ChangeAxis(axis);
  }

 private:
  void ChangeAxis(ChartAxis& axis) {
    axis.reversed = Number(0, 4) == 0;
    axis.labels.position = static_cast<uint8_t>(Number(0, 2));
    if (Flag()) axis.labels.orientation = static_cast<uint8_t>(Number(0, 5));
    axis.majorGrid.shown = Flag();
    axis.minorGrid.shown = Flag();
    axis.majorTicks = static_cast<uint8_t>(Number(0, 3));
    axis.minorTicks = static_cast<uint8_t>(Number(0, 3));
    axis.autoLabelStep = Flag();
    // May be 0, and is set even when the step is automatic.
    axis.labelStep = static_cast<uint8_t>(Number(0, 9));
    axis.title.position = static_cast<uint8_t>(Number(0, 2));
    axis.title.orientation = static_cast<uint8_t>(Number(0, 3));
    if (Flag()) axis.title.text = "Title";
  }

  std::mt19937 fRandom;
};

class RandomCharts : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    ASSERT_NE(OpenProgramResources(), -1);
  }
};

// A sheet with room around the chart.
Rect SheetOf(const ChartRecord& chart) {
  // The 60 pixels are added at the right and below only; the chart is drawn further in to have
  // room on all sides.
  Rect sheet = chart.Bounds();
  sheet.right = static_cast<int16_t>(sheet.right + 60);
  sheet.bottom = static_cast<int16_t>(sheet.bottom + 60);
  return sheet;
}

// A hash of the chart's own box, moved along with the chart, so the same chart gives the same
// number wherever it is drawn. Both coordinates of the place have to stay within the 60 pixels
// that SheetOf adds.
uint64_t Picture(const ChartRecord& chart, Point at = {20, 20}) {
  const TestWorld world(32, SheetOf(chart));
  chart.Draw(at);
  Rect box = chart.Bounds();
  OffsetRect(&box, at.h, at.v);
  return DrawTestHash(world, box);
}

// Takes the hash of the empty sheet, draws the chart and erases its bounds. Whatever was drawn
// outside them is left over and changes the hash. At 30, 30 there are 30 pixels to watch on each
// side.
bool IsWhiteAround(const ChartRecord& chart) {
  const Rect sheet = SheetOf(chart);
  const TestWorld world(32, sheet);
  const uint64_t white = DrawTestHash(world, sheet);
  chart.Draw({30, 30});
  Rect box = chart.Bounds();
  OffsetRect(&box, 30, 30);
  EraseRect(&box);
  return DrawTestHash(world, sheet) == white;
}

std::shared_ptr<const ChartPlan> PlanOf(const ChartRecord& chart, uint8_t kind,
                                        ChartSettings& settings) {
  PlotSize size;
  // The layout works on this copy, which the caller gets back; the scale in it is what
  // ExpectTrueColumns measures by.
  settings = chart.settings;
  return LayOutChart(*KindOf(kind), chart.Data(), chart.Frame(), settings, chart.IsInSpace(), size);
}

void ExpectLabelsApart(const ChartPlan& plan) {
  // By axis, since only labels of the same axis are compared with each other. A mark with a
  // negative text index has no text.
  std::map<int16_t, std::vector<const ChartText*>> labels;
  for (const ChartMark& mark : plan.marks)
    if (mark.part.code == kAxisLabelsPart && mark.text >= 0)
      labels[mark.part.index].push_back(&plan.texts[static_cast<size_t>(mark.text)]);
  for (const auto& [axis, texts] : labels)
    for (size_t i = 0; i < texts.size(); ++i)
      for (size_t j = i + 1; j < texts.size(); ++j) {
        // Boxes that merely touch have no common area and pass.
        Rect common;
        EXPECT_FALSE(SectRect(&texts[i]->box, &texts[j]->box, &common))
            << "axis " << axis << ": " << texts[i]->text << ", " << texts[j]->text;
      }
}

// The size of columns tells their values.
void ExpectTrueColumns(const ChartPlan& plan, const ChartRecord& chart,
                       const ChartAxisScale& scale) {
  // The length equals the value only for columns that stand side by side on a linear scale and
  // start from 0, so 0 must lie within the scale and the category axis must keep its usual
  // crossing.
  if (chart.settings.options[1] != 0 || scale.kind != kLinearScale || scale.minimum > 0) return;
  if (scale.maximum < 0 || chart.settings.axes[kCategoryAxis].crossing != 0) return;
  for (const ChartMark& mark : plan.marks) {
    // Series and categories of marks count from 1, and 0 means that the mark belongs to no series.
    if (mark.series == 0 || mark.isSide) continue;
    const auto corners = plan.CornersOf(mark);
    // The first two corners give the signed length, along h for lying columns and along v for
    // standing ones.
    const double drawn =
        plan.isHorizontal ? corners[1].h - corners[0].h : corners[1].v - corners[0].v;
    const double value = chart.Data().Value(static_cast<size_t>(mark.category - 1),
                                            static_cast<size_t>(mark.series - 1));
    // A column ends at the edge of the scale: with a maximum of 500 and 0.2 pixels for a unit, a
    // value of 700 is drawn 100 pixels long. The comparison allows for one pixel of rounding.
    const double shown = std::clamp(value, scale.minimum, scale.maximum);
    EXPECT_NEAR(drawn, std::abs(shown) * scale.pixelsPerUnit, 1.01) << value;
  }
}

// A press in the middle of a mark finds it, or one that lies above it; the tip has its value.
void ExpectMarksFound(const ChartPlan& plan) {
  for (size_t i = 0; i < plan.marks.size(); ++i) {
    const ChartMark& mark = plan.marks[i];
    const auto corners = plan.CornersOf(mark);
    // The mean of the corners is used as the middle, so only shapes of up to four corners are
    // tried.
    if (mark.series == 0 || mark.isSide || mark.hasRow || corners.size() > 4) continue;
    ExactPoint middle{};
    for (const ExactPoint corner : corners) {
      middle.h += corner.h / static_cast<double>(corners.size());
      middle.v += corner.v / static_cast<double>(corners.size());
    }
    const auto point = ValueAtPoint(plan, middle);
    // Later marks lie above earlier ones, so only those after this one can cover it. Their
    // bounding boxes are widened by 3.5 pixels, or 7 for dots, as a press near a mark may count
    // too. That is generous: some marks are passed over although they could be found.
    const bool isCovered =
        std::any_of(plan.marks.begin() + static_cast<ptrdiff_t>(i) + 1, plan.marks.end(),
                    [&](const ChartMark& other) {
                      const auto others = plan.CornersOf(other);
                      const auto [left, right] = std::ranges::minmax(others, {}, &ExactPoint::h);
                      const auto [top, bottom] = std::ranges::minmax(others, {}, &ExactPoint::v);
                      const double around = other.shape == MarkShape::kDots ? 7 : 3.5;
                      return middle.h >= left.h - around && middle.h <= right.h + around &&
                             middle.v >= top.v - around && middle.v <= bottom.v + around;
                    });
    if (isCovered) continue;
    EXPECT_EQ(PartAtPoint(plan, middle), mark.part);
    // Has to come before the next line, which reads the value.
    ASSERT_TRUE(point);
    EXPECT_EQ(std::pair(point->category, point->series), std::pair(mark.category, mark.series));
  }
}

TEST_F(RandomCharts, KeepTheirPromises) {
  // More of them find more: with a number in ZV_SEEDS.
  const char* const wished = std::getenv("ZV_SEEDS");
  const uint32_t last = wished ? static_cast<uint32_t>(std::atoi(wished)) : 250;
  uint32_t made = 0;
  // An ordinary run stops after the first seed that fails; with ZV_SEEDS all of them are tried, to
  // show every seed that fails.
  for (uint32_t seed = 1; seed <= last && !(HasFailure() && !wished); ++seed) {
    RandomChart random(seed);
    const uint8_t kind = kKinds[static_cast<size_t>(random.Number(0, std::size(kKinds) - 1))];
    ChartRecord chart;
    // The height is drawn first, then the width; from 20 pixels, where hardly anything fits.
    const Rect frame{0, 0, static_cast<int16_t>(random.Number(20, 800)),
                     static_cast<int16_t>(random.Number(20, 900))};
    // Some kinds refuse some data. Such a seed is passed over and not counted in made.
    if (ChartRecord::Make(kind, random.Data(), frame, chart) != kChartOk) continue;
    random.Change(chart);
    chart.Layout();
    ++made;
    // Names the seed in each failure up to the end of this round, so that it can be repeated.
    SCOPED_TRACE("seed " + std::to_string(seed) + ", kind " + std::to_string(kind));
    const Rect bounds = chart.Bounds();
    EXPECT_TRUE(IsWhiteAround(chart));
    ChartSettings settings;
    const std::shared_ptr<const ChartPlan> plan = PlanOf(chart, kind, settings);
    ExpectLabelsApart(*plan);
    if (kind != kSurfaceInSpace) ExpectMarksFound(*plan);  // its faces may be twisted
    if (kind == kColumnChart) ExpectTrueColumns(*plan, chart, settings.scale);
    // The frame starts at 0, 0, so this says that the bounds may grow beyond the frame but do not
    // shrink below it.
    EXPECT_GE(bounds.right, frame.right);
    EXPECT_GE(bounds.bottom, frame.bottom);

    const uint64_t before = Picture(chart);
    // The hash must not depend on the place, so nothing may be rounded differently there.
    EXPECT_EQ(Picture(chart, {33, 41}), before) << "elsewhere";
    ByteWriter bytes;
    WriteChartRecord(chart, bytes);
    // Reads from the buffer of bytes, which has to stay unchanged while stored is in use.
    ByteReader stored(bytes.View());
    ChartRecord read;
    ASSERT_EQ(ReadChartRecord(stored, 9, read), kChartOk);
    // The reader must take exactly what the writer wrote, or whatever follows a chart would be
    // read from the wrong place.
    EXPECT_EQ(stored.Left(), 0u);
    EXPECT_EQ(Picture(read), before) << "stored and read";
    ByteWriter again;
    WriteChartRecord(read, again);
    // Also finds settings that were lost on the way but do not show in the picture.
    EXPECT_EQ(again.View(), bytes.View());
  }
  // Keeps the test from passing when most charts are refused: of 250 seeds at least 126 must give
  // one.
  EXPECT_GT(made, last / 2);
}

}  // namespace
}  // namespace zv
