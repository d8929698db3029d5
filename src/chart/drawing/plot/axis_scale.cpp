/*
 * Works out what an axis shows, from the values to the places of its ticks. RangeOfData finds the
 * range of the data in units of the scale: plain numbers, powers of ten, or days. FitScale then
 * settles limits, steps and pixels per unit together, as each larger step can widen the limits and
 * so change the room for labels. TicksOf reads what FitScale has written, so it needs a fitted
 * scale and the same length.
 */
#include "chart/drawing/plot/axis_scale.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "chart/drawing/plot/chart_calendar.h"

namespace zv {
namespace {

// Far enough from the largest double that the difference of two limits stays finite.
constexpr double kLargest = 1e300;
constexpr double kLeastSpacing = 16;  // between steps without labels
constexpr int32_t kMostSteps = 2000;

double Bounded(double value) {
  // What isn't a number, or is infinite, counts as 0.
  return std::isfinite(value) ? std::clamp(value, -kLargest, kLargest) : 0;
}

}  // namespace

void ValueRange::Take(double value) {
  least = std::min(least, value);
  most = std::max(most, value);
}

double PlaceOnScale(uint8_t scaleKind, double value) {
  value = Bounded(value);
  if (scaleKind != kLogarithmicScale) return value;
  // 1000 lies at 3. Zero and negative values have no logarithm and are put at 0, where 1 lies.
  return value > 0 ? std::log10(value) : 0;
}

bool HasPlaceOnScale(uint8_t scaleKind, double value) {
  // On a scale of dates, values up to 1 count as no date and are left out of the range.
  return scaleKind != kDateScale || value > 1;
}

ValueRange RangeOfData(const ChartData& data, uint8_t scaleKind, Stacking stacking, bool hasBase) {
  const size_t categories = data.CategoryCount();
  if (categories == 0 || data.series.empty()) return {};
  // Upside down, so that the first value sets both ends. If no value has a place it stays so,
  // which is tested after the loop.
  ValueRange range{kLargest, -kLargest};
  for (size_t category = 0; category < categories; ++category) {
    // Positive and negative values pile up apart: 3, -2 and 4 reach 3, -2 and 7, not 5.
    double above = 0, below = 0;
    for (size_t series = 0; series < data.SeriesCount(); ++series) {
      const double value = Bounded(data.Value(category, series));
      double& sum = value < 0 ? below : above;
      sum += value;
      if (stacking != Stacking::kNone)
        range.Take(PlaceOnScale(scaleKind, sum));  // lines go through each
      else if (HasPlaceOnScale(scaleKind, value))
        range.Take(PlaceOnScale(scaleKind, value));
    }
  }
  if (range.least > range.most) return {};
  // For shares the signs alone matter: each side with values goes to its full 100.
  if (stacking == Stacking::kPercent)
    range = {range.least < 0 ? -100.0 : 0, range.most > 0 ? 100.0 : 0};
  if (hasBase && scaleKind == kLinearScale) range.Take(0);
  // Tiny remains become a true 0, so that the next test finds them.
  for (double* end : {&range.least, &range.most})
    if (std::abs(*end) < 1e-99) *end = 0;
  // All values are 0: the range still needs a width.
  if (range.least == 0 && range.most == 0) range.most = 1;
  return range;
}

// --- Scales ---

namespace {

bool HasSense(double step) { return std::isfinite(step) && step > 0; }

// A limit that the user has fixed stays if it can.
void MendEmptyRange(ChartAxisScale& scale) {
  if (scale.minimum < scale.maximum) return;
  // At least 1, but more for large numbers, where adding 1 would be lost in rounding: at 1e20 it
  // is 1e11.
  const double size = std::max(1.0, std::abs(scale.minimum) * 1e-9);
  // The minimum gives way if it is automatic and the maximum is fixed; otherwise the maximum does.
  if (scale.autoMaximum || !scale.autoMinimum) {
    scale.maximum = scale.minimum + size;
  } else {
    scale.minimum = scale.maximum - size;
  }
}

void SetLimits(ChartAxisScale& scale, double step) {
  constexpr double kNoise = 1e-9;
  // Automatic limits go out to whole steps: data from 3 to 47 with a step of 10 gives 0 to 50. The
  // noise is for quotients just beside a whole number: 0.3 / 0.1 comes out just below 3 and would
  // otherwise start the axis at 0.2.
  if (scale.autoMinimum) scale.minimum = step * std::floor(scale.dataMinimum / step + kNoise);
  if (scale.autoMaximum) scale.maximum = step * std::ceil(scale.dataMaximum / step - kNoise);
  // Equal values lie in the middle.
  if (scale.autoMinimum && scale.autoMaximum && scale.minimum == scale.maximum) {
    // Data at 5 alone with a step of 5 gives 0 to 10.
    scale.minimum -= step;
    scale.maximum += step;
  }
  MendEmptyRange(scale);
}

void SetPixels(ChartAxisScale& scale, double length) {
  // The maximum must be above the minimum, which MendEmptyRange sees to.
  scale.pixelsPerUnit = length / (scale.maximum - scale.minimum);
}

bool Fits(const ChartAxisScale& scale, const LabelsFit& fits) {
  // The caller's function gets the scale with this step's limits and pixels, so SetLimits and
  // SetPixels come before it.
  return fits ? fits(scale) : scale.pixelsPerUnit * scale.majorStep >= kLeastSpacing;
}

// The largest power of ten below the width of what the axis shows.
double Magnitude(const ChartAxisScale& scale) {
  // Limits that the user has fixed count instead of the data.
  const double least = scale.autoMinimum ? scale.dataMinimum : scale.minimum;
  const double most = scale.autoMaximum ? scale.dataMaximum : scale.maximum;
  double width = most - least;
  // For equal values their size takes the place of the width; if they are 0 too, 0.1 will do.
  if (!HasSense(width)) width = std::max(std::abs(most), std::abs(least));
  if (!HasSense(width)) return 0.1;
  const double power = std::pow(10, std::floor(std::log10(width)));
  // Strictly below: a width of 47 gives 10, and so does a width of 100.
  return power < width ? power : power / 10;
}

// An own step that would divide the axis into dust is given up.
void CheckOwnStep(const ChartAxisScale& scale, double step, bool& isAuto) {
  isAuto = isAuto || !HasSense(step) || (scale.maximum - scale.minimum) / step > kMostSteps;
}

void FitLinearScale(ChartAxisScale& scale, double length, const LabelsFit& fits) {
  // The test of the own step divides the width of the axis by it, so the limits must be set with
  // that step first.
  if (!scale.autoMajorStep && HasSense(scale.majorStep)) SetLimits(scale, scale.majorStep);
  CheckOwnStep(scale, scale.majorStep, scale.autoMajorStep);
  const bool isLogarithmic = scale.kind == kLogarithmicScale;
  const double magnitude = isLogarithmic ? 1 : Magnitude(scale);
  // From fine to coarse until the labels fit. Data from 0 to 47 on 200 pixels has a magnitude of
  // 10: steps of 1 and 2 leave less than 16 pixels, 5 gives an axis to 50 and 20 pixels a step,
  // and is taken. If none fits, the last one stays.
  constexpr double kFactors[] = {0.1, 0.2, 0.5, 1, 2, 5, 10, 20, 50, 100, 200, 500};
  for (const double factor : kFactors) {
    if (isLogarithmic && factor < 1) continue;  // a decade at least
    if (scale.autoMajorStep) scale.majorStep = magnitude * factor;
    SetLimits(scale, scale.majorStep);
    SetPixels(scale, length);
    // An own step is kept whether its labels fit or not.
    if (!scale.autoMajorStep || Fits(scale, fits)) break;
  }
  scale.majorUnit = 1;
  // Only now, as it needs the final limits.
  CheckOwnStep(scale, scale.minorStep, scale.autoMinorStep);
  if (scale.autoMinorStep || isLogarithmic) scale.minorStep = scale.majorStep / 5;
  scale.minorUnit = 1;
}

struct DateStep {
  int16_t unit, count;
};
constexpr std::array<DateStep, 21> kDateSteps = {{
    {kDayUnit, 1},      {kWeekUnit, 1},   {kWeekUnit, 2},    {kMonthUnit, 1},   {kMonthUnit, 2},
    {kMonthUnit, 3},    {kMonthUnit, 4},  {kMonthUnit, 6},   {kYearUnit, 1},    {kYearUnit, 2},
    {kYearUnit, 5},     {kYearUnit, 10},  {kYearUnit, 20},   {kYearUnit, 50},   {kYearUnit, 100},
    {kYearUnit, 200},   {kYearUnit, 500}, {kYearUnit, 1000}, {kYearUnit, 2000}, {kYearUnit, 5000},
    {kYearUnit, 10000},
}};

// Day numbers start at 1 here, and the upper bound keeps them well within 32 bits.
int32_t WholeDay(double day) { return static_cast<int32_t>(std::clamp(day, 1.0, 1.1e7)); }

void SetDateLimits(ChartAxisScale& scale, DateStep step) {
  const int32_t first = WholeDay(scale.dataMinimum), last = WholeDay(scale.dataMaximum);
  if (scale.autoMinimum) scale.minimum = StartOfChartUnit(first, step.unit);
  const int32_t start = WholeDay(scale.minimum);
  if (scale.autoMaximum) {
    // As many steps as it takes, each from the start.
    const int32_t days = AddToChartDay(start, step.unit, step.count) - start;
    // A first guess with steps a twentieth longer, so that the loop has little left to count. A
    // year from 1 January in months: 365 / 32 gives 11, and the loop goes on to 12.
    int32_t count = std::max((last - start) / std::max(days + days / 20, 1), 0);
    int32_t end = start;
    // Also ends if the day falls back behind the start, or after 20000 steps.
    while ((end = AddToChartDay(start, step.unit, count * step.count)) < last && end > start - 1 &&
           count < 20000)
      ++count;
    scale.maximum = end;
  }
  MendEmptyRange(scale);
}

// Days or months, years: what divides a step into a few equal ones.
DateStep MinorOf(DateStep major) {
  // Up to 4 years are cut into six: 1 year into steps of 2 months, 2 years into steps of 4.
  if (major.unit == kYearUnit && major.count <= 4)
    return {kMonthUnit, static_cast<int16_t>(2 * major.count)};
  // The largest divisor wins: 10 years become steps of 2 years, 6 months steps of 2 months. A
  // single day, week or month stays whole.
  for (const int16_t divisor : {int16_t{7}, int16_t{5}, int16_t{3}, int16_t{2}})
    if (major.count % divisor == 0)
      return {major.unit, static_cast<int16_t>(major.count / divisor)};
  return major;
}

// Fractions are cut off, and anything below 1 becomes 0, which counts as no step.
int16_t CountOf(double step) { return static_cast<int16_t>(std::clamp(step, 0.0, 30000.0)); }

void FitDateScale(ChartAxisScale& scale, double length, const LabelsFit& fits) {
  DateStep step{scale.majorUnit, CountOf(scale.majorStep)};
  // An own step needs a whole count and a unit that dates know; otherwise the list below is used.
  const bool usesOwnStep =
      !scale.autoMajorStep && step.count > 0 && step.unit >= kDayUnit && step.unit <= kYearUnit;
  for (const DateStep next : kDateSteps) {
    if (!usesOwnStep) step = next;
    SetDateLimits(scale, step);
    SetPixels(scale, length);
    // Written before the labels are tried, because `fits` looks at the scale.
    scale.majorUnit = step.unit;
    scale.majorStep = step.count;
    const int32_t start = WholeDay(scale.minimum);
    // Measured on the first step from the start, as months and years have no fixed length. Below 2
    // pixels the caller isn't asked at all.
    const double spacing =
        scale.pixelsPerUnit * (AddToChartDay(start, step.unit, step.count) - start);
    if (usesOwnStep || (spacing >= 2 && (fits ? fits(scale) : spacing >= kLeastSpacing))) break;
  }
  // An own minor step stays if it is at least one whole unit.
  if (!scale.autoMinorStep && scale.minorStep >= 1 && scale.minorUnit >= kDayUnit) return;
  const DateStep minor = MinorOf(step);
  scale.minorUnit = minor.unit;
  scale.minorStep = minor.count;
}

}  // namespace

void FitScale(ChartAxisScale& scale, double length, const LabelsFit& fits) {
  // Keeps the pixels per unit above 0.
  length = std::max(length, 1.0);
  for (double* limit : {&scale.minimum, &scale.maximum}) *limit = Bounded(*limit);
  // Limits in the wrong order: the user has one of them, and sees that the other is worked out.
  if (!scale.autoMinimum && !scale.autoMaximum && !(scale.minimum < scale.maximum))
    scale.autoMaximum = true;
  if (scale.kind == kDateScale) {
    FitDateScale(scale, length, fits);
  } else {
    FitLinearScale(scale, length, fits);
  }
}

// --- Ticks ---

namespace {

class TickWalker {
 public:
  TickWalker(const ChartAxisScale& scale, double length) : fScale(scale), fLength(length) {}

  // False behind the end of the axis.
  bool Take(double value) {
    constexpr double kNoise = 1e-6;
    const double place = (value - fScale.minimum) * fScale.pixelsPerUnit;
    // Written with a negation so that a place that isn't a number ends the walk too.
    if (!(place <= fLength + kNoise * fLength)) return false;
    // Values before the axis are passed over without ending the walk. Ticks less than about a
    // pixel apart are dropped, so values must come in rising order.
    if (place > -0.5 && (fTicks.empty() || place - fTicks.back().place >= 0.999))
      fTicks.push_back({value, std::min(place, fLength)});
    return true;
  }

  std::vector<ScaleTick> fTicks;

 private:
  const ChartAxisScale& fScale;
  const double fLength;
};

// Without what adding has left in the last digits.
double CleanStep(double value, double step) {
  // Mends values that are nearly a multiple of the step, and leaves others alone, as when a fixed
  // minimum lies between two steps.
  const double steps = std::round(value / step);
  if (std::abs(steps) < 1e9 && std::abs(value / step - steps) < 1e-6) {
    // A fifth of 3 is exact, 3 times 0.2 isn't.
    const double parts = std::round(1 / step);
    value = step < 1 && std::abs(parts * step - 1) < 1e-9 ? steps / parts : steps * step;
  }
  // Near 0 it is 0, so that no label shows a tiny remainder.
  return std::abs(value) < step * 1e-9 ? 0 : value;
}

}  // namespace

std::vector<ScaleTick> TicksOf(const ChartAxisScale& scale, TickSet set, double length) {
  const bool isMajor = set == TickSet::kMajor;
  const double step = isMajor ? scale.majorStep : scale.minorStep;
  TickWalker walker(scale, length);
  // Stops the loops below even if the steps hardly move on the axis.
  const int32_t mostTicks =
      std::max(static_cast<int32_t>(std::clamp(length, 1.0, 32767.0)), kMostSteps) + 2;
  if (scale.kind == kDateScale) {
    const int16_t unit = isMajor ? scale.majorUnit : scale.minorUnit, count = CountOf(step);
    const int32_t start = WholeDay(scale.minimum);
    // Each tick is counted from the start, not from the one before. A count of 0 gives no ticks.
    for (int32_t i = 0; count > 0 && i < mostTicks; ++i)
      if (!walker.Take(AddToChartDay(start, unit, i * count))) break;
  } else if (scale.kind == kLogarithmicScale && !isMajor) {
    // Starts at the whole power of ten at or below the minimum; the walker passes over what lies
    // before the axis.
    const double first = std::floor(scale.minimum);
    // Nine ticks to a decade, at 1 to 9 times its power. From 0, i = 10 gives 1 + log10(2), the
    // place of 20.
    for (int32_t i = 0; i < 9 * mostTicks; ++i)
      if (!walker.Take(first + i / 9 + std::log10(i % 9 + 1))) break;
  } else {
    // Also the major ticks of a logarithmic scale, whose steps are whole decades. Multiplying
    // instead of adding up keeps errors from growing along the axis.
    for (int32_t i = 0; HasSense(step) && i < mostTicks; ++i)
      if (!walker.Take(CleanStep(scale.minimum + i * step, step))) break;
  }
  // A member isn't moved out by a plain return; the walker is done with it.
  return std::move(walker.fTicks);
}

}  // namespace zv
