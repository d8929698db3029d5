// From where to where axes reach, and the angles of charts in space.

#include <algorithm>
#include <cmath>

#include "chart/commands/chart_commands.h"
#include "chart/drawing/plot/chart_calendar.h"
#include "chart/editor/chart_call.h"
#include "platform/base/numbers.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

// Reads and sets the range and steps of chart axes, as numbers or dates, and the two viewing
// angles of charts in space. The axis handlers are templates over one flag that selects the value
// axis or the X axis of point charts, and they are instantiated near the end for the command
// table. Each checks that the chart and the kind of scale fit before it touches the scale. Setters
// take the automatic flags first, because these decide which of the later parameters are used.
constexpr int16_t kWrongStep = 34;

// The one of values, or that along the X axis of charts of points.
template <bool kIsAcross, class Settings>
auto& ScaleOf(Settings& settings) {
  // The settings type is deduced, so const settings give a const scale for the getters and mutable
  // ones give a scale that setters can write.
  if constexpr (kIsAcross)
    return settings.xScale;
  else
    return settings.scale;
}

// In the order of the parameters.
constexpr bool ChartAxisScale::*kAutomatic[] = {
    &ChartAxisScale::autoMinimum, &ChartAxisScale::autoMaximum, &ChartAxisScale::autoMajorStep,
    &ChartAxisScale::autoMinorStep};
// Runs parallel to kAutomatic: index i joins the flag in parameter 3 + i to the value in 7 + i.
// For the major step i is 2, so its flag is parameter 5 and its value parameter 9.
constexpr double ChartAxisScale::*kValues[] = {&ChartAxisScale::minimum, &ChartAxisScale::maximum,
                                               &ChartAxisScale::majorStep,
                                               &ChartAxisScale::minorStep};
constexpr int kFirstFlag = 3, kFirstValue = 7;

void PutFlags(ChartCall& call, const ChartAxisScale& scale) {
  for (int i = 0; i < 4; ++i) call.Put(kFirstFlag + i, scale.*kAutomatic[i]);
}
void TakeFlags(const ChartCall& call, ChartAxisScale& scale) {
  // Has to run before values are stored, since the setters test these flags as they are after this
  // call.
  for (int i = 0; i < 4; ++i) call.TakeFlag(kFirstFlag + i, scale.*kAutomatic[i]);
}

template <bool kIsAcross>
int16_t CheckScale(const ChartRecord& chart, ScaleKind kind) {
  // Number and date commands aren't interchangeable: a scale of the other kind gives
  // kNotForThisChart.
  return ScaleOf<kIsAcross>(chart.settings).kind == kind ? kChartOk : kNotForThisChart;
}
template <bool kIsAcross>
int16_t CheckChart(const ChartRecord& chart) {
  // The value axis passes for every kind of chart; the X axis needs a chart of points.
  return !kIsAcross || chart.Kind() == kPointChart ? int16_t{0} : int16_t{kWrongKind};
}

// --- Numbers ---

template <bool kIsAcross>
int16_t GetScale(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    if (const int16_t error = CheckChart<kIsAcross>(chart)) return error;
    if (const int16_t error = CheckScale<kIsAcross>(chart, kLinearScale)) return error;
    const ChartAxisScale& scale = ScaleOf<kIsAcross>(chart.settings);
    // Flags and values are both answered, so the caller also sees the stored values of automatic
    // entries.
    PutFlags(call, scale);
    for (int i = 0; i < 4; ++i) call.Put(kFirstValue + i, scale.*kValues[i]);
    return int16_t{0};
  });
}

template <bool kIsAcross>
int16_t SetScale(ChartCall& call) {
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    if (const int16_t error = CheckScale<kIsAcross>(chart, kLinearScale)) return error;
    if (const int16_t error = CheckChart<kIsAcross>(chart)) return error;
    // Parameters 9 and 10 are the major and minor step. The negated comparison also catches NaN,
    // and it applies even to steps that are automatic. Nothing has been written yet, so an error
    // leaves the scale as it was.
    if (!(call.Real(9) > 0) || !(call.Real(10) > 0)) return kWrongStep;
    ChartAxisScale& scale = ScaleOf<kIsAcross>(chart.settings);
    TakeFlags(call, scale);
    for (int i = 0; i < 4; ++i) {
      const double value = call.Real(kFirstValue + i);
      // Automatic entries keep their stored value. With flag 3 off, a 5 in parameter 7 becomes the
      // minimum; with it on, the 5 is ignored. NaN, infinities and kNoAnswer are skipped too.
      if (!(scale.*kAutomatic[i]) && std::isfinite(value) && value != kNoAnswer)
        scale.*kValues[i] = value;
    }
    return int16_t{0};
  });
}

// --- Dates. Methods count units from 1. ---

constexpr int kLimits[] = {7, 8};
struct DateStep {
  bool ChartAxisScale::*isAutomatic;
  int16_t ChartAxisScale::*unit;
  double ChartAxisScale::*step;
  int parameter;  // of the unit; the step is behind it
};
// Each step takes two parameters, unit and then count: 9 and 10 for the major step, 11 and 12 for
// the minor one.
constexpr DateStep kSteps[] = {
    {&ChartAxisScale::autoMajorStep, &ChartAxisScale::majorUnit, &ChartAxisScale::majorStep, 9},
    {&ChartAxisScale::autoMinorStep, &ChartAxisScale::minorUnit, &ChartAxisScale::minorStep, 11}};

template <bool kIsAcross>
int16_t GetDateScale(ChartCall& call) {
  constexpr ChoiceRange kUnits{kDayUnit, kYearUnit};
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    if (const int16_t error = CheckChart<kIsAcross>(chart)) return error;
    if (const int16_t error = CheckScale<kIsAcross>(chart, kDateScale)) return error;
    const ChartAxisScale& scale = ScaleOf<kIsAcross>(chart.settings);
    PutFlags(call, scale);
    // Limits are stored as day numbers in a double, so a fraction of a day is dropped before the
    // conversion to a date.
    for (int i = 0; i < 2; ++i)
      call.PutDate(kLimits[i], DateOfChartDay(TruncToLong(scale.*kValues[i])));
    for (const DateStep& one : kSteps) {
      const int16_t unit = scale.*one.unit;
      // Stored units are one higher than those of methods: 2 is answered as 1. A unit outside the
      // range gets no answer, but its step still does.
      if (kUnits.Holds(unit)) call.Put(one.parameter, unit - 1);
      call.Put(one.parameter + 1, scale.*one.step);
    }
    return int16_t{0};
  });
}

template <bool kIsAcross>
int16_t SetDateScale(ChartCall& call) {
  constexpr int32_t kNoDay = 1;
  constexpr ChoiceRange kUnits{1, 4}, kCounts{1, INT16_MAX};
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    if (const int16_t error = CheckChart<kIsAcross>(chart)) return error;
    if (const int16_t error = CheckScale<kIsAcross>(chart, kDateScale)) return error;
    ChartAxisScale& scale = ScaleOf<kIsAcross>(chart.settings);
    TakeFlags(call, scale);
    for (int i = 0; i < 2; ++i) {
      const int32_t day = ChartDayOf(call.Date(kLimits[i]));
      // Day 1 counts as no date here, so such a parameter leaves the limit alone, as an automatic
      // flag does.
      if (!(scale.*kAutomatic[i]) && day != kNoDay) scale.*kValues[i] = day;
    }
    for (const DateStep& one : kSteps) {
      // An automatic step ignores both its unit and its count.
      if (scale.*one.isAutomatic) continue;
      const int32_t unit = call.Long(one.parameter), step = call.Long(one.parameter + 1);
      // Unit and count are judged separately, so a wrong unit keeps the old one while a valid
      // count is still stored. Unit 4 becomes 5.
      if (kUnits.Holds(unit)) scale.*one.unit = static_cast<int16_t>(unit + 1);
      if (kCounts.Holds(step)) scale.*one.step = step;
    }
    return int16_t{0};
  });
}

// --- Charts in space ---

int16_t CtGet3DView(ChartCall& call) {
  return call.ReadChart(2, [&](const ChartRecord& chart) {
    if (!chart.IsInSpace()) return kNotForThisChart;
    // The angles are stored as 16.16 fixed-point numbers and answered as ordinary reals.
    call.PutAll(3, {Fix2X(chart.settings.rotation), Fix2X(chart.settings.elevation)});
    return kChartOk;
  });
}

int16_t CtSet3DView(ChartCall& call) {
  // Rotation may go from -90 to 90, elevation from 0 to 90. The order has to match `angles` below.
  constexpr double kLeast[] = {-90, 0}, kMost = 90;  // as users can turn it
  return call.ChangeChart(2, [&](ChartRecord& chart) {
    if (!chart.IsInSpace()) return kNotForThisChart;
    Fixed* const angles[] = {&chart.settings.rotation, &chart.settings.elevation};
    // An angle out of range, or NaN, fails the comparisons and keeps the old value without an
    // error; the other angle can still change.
    for (int i = 0; i < 2; ++i)
      if (const double angle = call.Real(3 + i); angle >= kLeast[i] && angle <= kMost)
        *angles[i] = X2Fix(angle);
    return kChartOk;
  });
}

// Gives the instantiations names for the table: false is the value axis, true the X axis.
constexpr auto CtGetValueScale = GetScale<false>, CtGetXScale = GetScale<true>,
               CtSetValueScale = SetScale<false>, CtSetXScale = SetScale<true>,
               CtGetValueDateScale = GetDateScale<false>, CtGetXDateScale = GetDateScale<true>,
               CtSetValueDateScale = SetDateScale<false>, CtSetXDateScale = SetDateScale<true>;

constexpr ChartCommand kCommands[] = {
    {kGetChartScaleCommand, CtGetValueScale, 3},
    {kSetChartScaleCommand, CtSetValueScale},
    {kGetChartDateScaleCommand, CtGetValueDateScale, 3},
    {kSetChartDateScaleCommand, CtSetValueDateScale},
    {kGetChartXScaleCommand, CtGetXScale, 3},
    {kSetChartXScaleCommand, CtSetXScale},
    {kGetChartXDateScaleCommand, CtGetXDateScale, 3},
    {kSetChartXDateScaleCommand, CtSetXDateScale},
    {kGetChartViewCommand, CtGet3DView, 3},
    {kSetChartViewCommand, CtSet3DView},
};

}  // namespace

std::span<const ChartCommand> ScaleCommands() { return kCommands; }

}  // namespace zv
