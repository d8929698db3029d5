// Labels, titles, grid lines and ticks of axes.

#include <cmath>

#include "chart/commands/axis_codes.h"
#include "chart/commands/chart_commands.h"
#include "chart/editor/chart_call.h"
#include "platform/base/numbers.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

constexpr ChoiceRange kLabelDirections{0, kWrappedText}, kTitleDirections{0, kCounterClockwiseText},
    kTicks{0, 3};
constexpr int32_t kAutomatic = -1;  // how often an axis has a label

// The third parameter names the axis.
template <class Change>
int16_t ChangeAxis(ChartCall& call, const Change& change) {
  return call.ChangeChart(2, [&](ChartRecord& chart) -> int16_t {
    // Which axis a code means depends on the chart, so it is looked up in here, once the chart is
    // known. If the chart has no such axis, the change doesn't run.
    const auto axis = AxisFromCode(chart, call.Long(3));
    if (!axis) return kNoSuchAxis;
    return change(chart, *axis);
  });
}
template <class Read>
int16_t ReadAxis(ChartCall& call, const Read& read) {
  return call.ReadChart(2, [&](const ChartRecord& chart) -> int16_t {
    const auto axis = AxisFromCode(chart, call.Long(3));
    if (!axis) return kNoSuchAxis;
    return read(chart, *axis);
  });
}

// --- Labels ---

// Methods name the labels of the series of a chart in space by its axis of values. None: the axis
// always has them all.
std::optional<ChartAxisNumber> AxisOfFrequency(const ChartRecord& chart, ChartAxisNumber axis) {
  // In a flat chart only the category axis gives a result. In space the value axis gives the
  // series axis, while the series axis itself gives nothing.
  if (axis == kCategoryAxis) return axis;
  return axis == kValueAxis && chart.IsInSpace() ? std::optional(kSeriesAxis) : std::nullopt;
}

int16_t CtGetAxisLabels(ChartCall& call) {
  // Put before the axis is looked up, so it remains the answer for an axis without a frequency and
  // for one that chooses its own. Only a step set by hand replaces it below.
  call.Put(7, kAutomatic);
  return ReadAxis(call, [&](const ChartRecord& chart, ChartAxisNumber axis) {
    const AxisLabels& labels = chart.settings.axes[axis].labels;
    call.Put(4, SideOfLabelPosition(chart, axis, labels.position));
    call.Put(5, labels.orientation);
    call.PutText(6, labels.format.text);
    const auto counted = AxisOfFrequency(chart, axis);
    if (counted && !chart.settings.axes[*counted].autoLabelStep)
      call.Put(7, chart.settings.axes[*counted].labelStep);
    return kChartOk;
  });
}

int16_t CtSetAxisLabels(ChartCall& call) {
  return ChangeAxis(call, [&](ChartRecord& chart, ChartAxisNumber axis) {
    AxisLabels& labels = chart.settings.axes[axis].labels;
    // A side that this axis can't have, such as top for an upright one, keeps the present position
    // and is no error.
    labels.position = LabelPositionFromSide(chart, axis, call.Long(4)).value_or(labels.position);
    call.Take(5, kLabelDirections, labels.orientation);
    labels.format = FormatFromText(call.Text(6));
    if (const auto counted = AxisOfFrequency(chart, axis)) {
      ChartAxis& settings = chart.settings.axes[*counted];
      // Automatic leaves the stored step as it was. Other numbers are brought into the range of a
      // byte before the cast: 0 becomes 1 and 300 becomes 255.
      settings.autoLabelStep = call.Long(7) == kAutomatic;
      if (!settings.autoLabelStep)
        settings.labelStep = static_cast<uint8_t>(std::clamp<int32_t>(call.Long(7), 1, UINT8_MAX));
    }
    return kChartOk;
  });
}

// --- Titles ---

int16_t CtGetAxisTitle(ChartCall& call) {
  return ReadAxis(call, [&](const ChartRecord& chart, ChartAxisNumber axis) {
    const AxisTitle& title = chart.settings.axes[axis].title;
    call.Put(4, SideOfPosition(chart, axis, title.position));
    call.Put(5, title.orientation);
    call.PutText(6, title.text);
    return kChartOk;
  });
}

int16_t CtSetAxisTitle(ChartCall& call) {
  return ChangeAxis(call, [&](ChartRecord& chart, ChartAxisNumber axis) {
    AxisTitle& title = chart.settings.axes[axis].title;
    // Titles use the sides of the flat layout even in space, where labels have a table of their
    // own. A side that doesn't fit keeps the present position.
    title.position = PositionFromSide(chart, axis, call.Long(4)).value_or(title.position);
    call.Take(5, kTitleDirections, title.orientation);
    title.text = call.Text(6);
    return kChartOk;
  });
}

// --- Lines ---

int16_t CtSetGridLines(ChartCall& call) {
  constexpr int16_t kNoSuchGrid = 48;
  constexpr ChoiceRange kMinorOrMajor{0, 1};
  return ChangeAxis(call, [&](ChartRecord& chart, ChartAxisNumber number) {
    // Tested before the axis is touched, so a 2 here returns the error and changes no grid.
    if (!kMinorOrMajor.Holds(call.Long(4))) return kNoSuchGrid;
    ChartAxis& axis = chart.settings.axes[number];
    (call.Long(4) == 1 ? axis.majorGrid : axis.minorGrid).shown = call.Long(5) != 0;
    // The lambda has no declared return type, so both returns must have the same one; the braces
    // make this an int16_t like kNoSuchGrid.
    return int16_t{kChartOk};
  });
}

int16_t CtGetAxisStyle(ChartCall& call) {
  return ReadAxis(call, [&](const ChartRecord& chart, ChartAxisNumber number) {
    // Refused before anything is put, so the four parameters get no values from a chart in space.
    if (chart.IsInSpace()) return kNotForThisChart;
    const ChartAxis& axis = chart.settings.axes[number];
    call.PutAll(4, {double(axis.minorTicks), double(axis.majorTicks), axis.crossing,
                    double(axis.reversed)});
    return kChartOk;
  });
}

int16_t CtSetAxisStyle(ChartCall& call) {
  constexpr uint8_t kStays = 5;
  return ChangeAxis(call, [&](ChartRecord& chart, ChartAxisNumber number) {
    if (chart.IsInSpace()) return kNotForThisChart;
    ChartAxis& axis = chart.settings.axes[number];
    call.Take(4, kTicks, axis.minorTicks);
    call.Take(5, kTicks, axis.majorTicks);
    const double crossing = call.Real(6);
    // Infinity, NaN and kNoAnswer leave both the crossing and its flags as they are, so a method
    // can change the ticks alone.
    if (std::isfinite(crossing) && crossing != kNoAnswer) {
      // Categories keep a fractional crossing as given; on the other axes the number goes through
      // TruncToLong first. The flags are or-ed in, so those already set remain.
      axis.crossing = number == kCategoryAxis ? crossing : TruncToLong(crossing);
      axis.isSetByHand |= kStays;
    }
    call.TakeFlag(7, axis.reversed);
    return kChartOk;
  });
}

// The getters give 4, the number of the first parameter they write to; the setters leave it out.
constexpr ChartCommand kCommands[] = {
    {kGetChartAxisLabelsCommand, CtGetAxisLabels, 4},
    {kSetChartAxisLabelsCommand, CtSetAxisLabels},
    {kSetChartGridLinesCommand, CtSetGridLines},
    {kGetChartAxisStyleCommand, CtGetAxisStyle, 4},
    {kSetChartAxisStyleCommand, CtSetAxisStyle},
    {kGetChartAxisTitleCommand, CtGetAxisTitle, 4},
    {kSetChartAxisTitleCommand, CtSetAxisTitle},
};

}  // namespace

std::span<const ChartCommand> AxisCommands() { return kCommands; }

}  // namespace zv
