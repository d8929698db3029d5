// Labels side by side, or one above the other: as many as have room.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "chart/drawing/plot/chart_text.h"

namespace zv {

struct LabelRow {
  bool isColumn = false;  // one above the other
  size_t count = 0;
  std::function<double(size_t)> place;      // of the middle, along the axis
  std::function<std::string(size_t)> text;  // asked for few of them when there are many
  const AxisLabels* style = nullptr;
  int room = 32767;  // for one, before it is wrapped
};

struct RowLabel {
  size_t index = 0;
  double place = 0;
  ChartText text;
  bool isLower = false;  // in the second of two rows
};

// Whether all numbers of a scale stand apart, with a line or two digits between them. Three are
// always good: then some are left out.
bool LabelsStandApart(const LabelRow& row);

// Every so many; `step` 0 finds out, and tells. What would touch its neighbour is left out; the
// last one stays.
std::vector<RowLabel> ChooseLabels(const LabelRow& row, int& step);

}  // namespace zv
