// Where the controls of a tool bar lie, and where the bars lie at the sides of their dock.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

struct BarItem {
  int32_t width = 0, height = 0;
  bool isGap = false;  // shows only between two others of one line
};

struct BarItemPlaces {
  std::vector<VRect> items;  // empty: it doesn't show
  int32_t width = 0, height = 0;
};

constexpr int32_t kGripRoom = 10;  // before the first item

// One below the other.
BarItemPlaces LayOutColumn(std::span<const BarItem> items);
// Side by side, in as many lines as the width needs.
BarItemPlaces LayOutLines(std::span<const BarItem> items, int32_t gripRoom, int32_t width);
BarItemPlaces LayOutRow(std::span<const BarItem> items);
// The width whose lines look best in a window: somewhat wider than high.
int32_t ChooseFloatingWidth(std::span<const BarItem> items);

// One of the bars along a side. Both places count from the corner at which the side begins.
struct BarAtSide {
  static constexpr int32_t kBehindOthers = -1;

  int32_t wanted = kBehindOthers;  // where the user has put it, along the side
  int32_t length = 0, thickness = 0;
  int32_t along = 0, across = 0;  // the answer
};
// Between two places along the side. A bar that would lie over an earlier one moves a little, or
// into the next line. Answers how thick all of them are.
int32_t LayOutSide(std::span<BarAtSide> bars, int32_t from, int32_t to);

}  // namespace zv
