/*
 * Finds the line, fill or font that a part's code and index select in a chart's settings. The
 * result points into the settings passed in, so a change through it changes the chart, and it
 * holds only while the lists of axes, walls and styles keep their elements in place. An index out
 * of range gives null, which the nested member steps hand on to the caller.
 */
#include "chart/drawing/chart_styles.h"

namespace zv {
namespace {

// Axes count from 0: with three axes, 2 is the last index and 3 gives null.
ChartAxis* AxisOf(ChartSettings& settings, int16_t index) {
  const auto place = static_cast<size_t>(index);
  return index >= 0 && place < settings.axes.size() ? &settings.axes[place] : nullptr;
}

// Series count from 1, so index 1 is styles[0]. The test for 1 keeps index 0 from wrapping around
// in `place - 1`.
SeriesStyle* SeriesOf(ChartSettings& settings, int16_t index) {
  const auto place = static_cast<size_t>(index);
  return index >= 1 && place <= settings.styles.size() ? &settings.styles[place - 1] : nullptr;
}

ChartWall* WallOf(ChartSettings& settings, int16_t index) {
  const auto place = static_cast<size_t>(index);
  return index >= 1 && place <= settings.walls.size() ? &settings.walls[place - 1] : nullptr;
}

// Null stays null, so steps can be nested without a test at each one.
template <class Owner, class Member>
Member* MemberOf(Owner* owner, Member Owner::*member) {
  return owner ? &(owner->*member) : nullptr;
}

}  // namespace

LineStyle* LineOfPart(ChartSettings& settings, bool inSpace, ChartPart part) {
  switch (part.code) {
    case kPlotPart:
      // In space the index picks one of the walls, from 1; in a plane it isn't read.
      return inSpace ? MemberOf(WallOf(settings, part.index), &ChartWall::line)
                     : &settings.plotLine;
    case kLegendPart: return &settings.legend.frame;
    case kAxisPart:
      // In space an axis gives no line, yet its grid lines below are still found.
      return inSpace ? nullptr : MemberOf(AxisOf(settings, part.index), &ChartAxis::line);
    case kMajorGridPart:
    case kMinorGridPart: {
      const auto set = part.code == kMajorGridPart ? &ChartAxis::majorGrid : &ChartAxis::minorGrid;
      return MemberOf(MemberOf(AxisOf(settings, part.index), set), &GridLines::line);
    }
    case kSeriesPart: return MemberOf(SeriesOf(settings, part.index), &SeriesStyle::line);
    default: return nullptr;
  }
}

FillRecord* FillOfPart(ChartSettings& settings, bool inSpace, ChartPart part) {
  switch (part.code) {
    case kPlotPart:
      return inSpace ? MemberOf(WallOf(settings, part.index), &ChartWall::fill)
                     : &settings.plotFill;
    case kLegendPart: return &settings.legend.fill;
    case kSeriesPart: return MemberOf(SeriesOf(settings, part.index), &SeriesStyle::fill);
    // The index is that of the series whose values are labelled.
    case kValueLabelsPart: return MemberOf(SeriesOf(settings, part.index), &SeriesStyle::labelFill);
    default: return nullptr;
  }
}

FontRecord* FontOfPart(ChartSettings& settings, ChartPart part) {
  switch (part.code) {
    case kLegendPart: return &settings.legend.font;
    case kAxisLabelsPart:
      return MemberOf(MemberOf(AxisOf(settings, part.index), &ChartAxis::labels),
                      &AxisLabels::font);
    case kAxisTitlePart:
      return MemberOf(MemberOf(AxisOf(settings, part.index), &ChartAxis::title), &AxisTitle::font);
    case kValueLabelsPart: return MemberOf(SeriesOf(settings, part.index), &SeriesStyle::labelFont);
    default: return nullptr;
  }
}

}  // namespace zv
