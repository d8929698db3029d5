// From values to a scale with round steps, and from the scale to places on an axis.
#pragma once

#include <functional>
#include <vector>

#include "chart/drawing/chart_data.h"
#include "chart/drawing/chart_settings.h"

namespace zv {

enum class Stacking : uint8_t { kNone = 0, kStacked = 1, kPercent = 2 };

struct ValueRange {
  double least = 0, most = 1;
  void Take(double value);
};

// A value as a place on a scale of this kind: logarithmic ones have exponents of ten, 0 for what
// has no logarithm.
double PlaceOnScale(uint8_t scaleKind, double value);
bool HasPlaceOnScale(uint8_t scaleKind, double value);  // a missing date has none

// `hasBase`: what is drawn stands on 0, so the range contains it.
ValueRange RangeOfData(const ChartData& data, uint8_t scaleKind, Stacking stacking, bool hasBase);

// Whether the labels of a scale stand apart.
using LabelsFit = std::function<bool(const ChartAxisScale& scale)>;

// Sets limits, steps and pixels per unit of an axis so long, from its data range. What the user has
// fixed stays, unless it makes no scale. Without labels the steps are 16 pixels long at least.
void FitScale(ChartAxisScale& scale, double length, const LabelsFit& fits);

struct ScaleTick {
  double value = 0;  // on the scale
  double place = 0;  // pixels from the minimum
};
// From the minimum on; never two on one pixel.
enum class TickSet : uint8_t { kMinor, kMajor };
std::vector<ScaleTick> TicksOf(const ChartAxisScale& scale, TickSet set, double length);

}  // namespace zv
