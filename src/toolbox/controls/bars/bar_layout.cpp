/*
 * Computes rectangles for bar items, and positions for bars along a dock side, from sizes alone
 * and without touching a view. Items are first broken into lines by width and then measured; the
 * row and the choice of a floating width both rest on that line layout. The answer has one
 * rectangle for each item in the same order, and an item that isn't to show keeps the empty one it
 * starts with.
 */
#include "toolbox/controls/bars/bar_layout.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace zv {
namespace {

constexpr int32_t kMargin = 2, kGap = 8, kBetweenLines = 2;
constexpr int32_t kLeastHeight = 16, kLeastWidth = 24;

struct Line {
  size_t first, end;
  int32_t height;
};

// Gaps don't begin a line.
std::vector<Line> BreakLines(std::span<const BarItem> items, int32_t gripRoom, int32_t width) {
  std::vector<Line> lines{{0, 0, 0}};
  int32_t right = kMargin + gripRoom;
  bool isBegun = false;
  for (size_t i = 0; i < items.size(); ++i) {
    const BarItem& item = items[i];
    const int32_t needed = item.isGap ? kGap : item.width;
    // A gap never breaks a line, but its 8 count for the item behind it. Three items of 20, no
    // grip room, width 50: the second needs 22 + 20 + 2 = 44 and stays, the third needs 64 and
    // begins a line. An item wider than the width still gets a line of its own.
    if (isBegun && !item.isGap && right + needed + kMargin > width) {
      lines.push_back({i, i, 0});
      right = kMargin + gripRoom;
      isBegun = false;
    }
    lines.back().end = i + 1;
    if (item.isGap && !isBegun) continue;
    isBegun = true;
    right += needed;
    if (!item.isGap) lines.back().height = std::max(lines.back().height, item.height);
  }
  return lines;
}

}  // namespace

BarItemPlaces LayOutLines(std::span<const BarItem> items, int32_t gripRoom, int32_t width) {
  BarItemPlaces places{std::vector<VRect>(items.size())};
  int32_t top = kMargin;
  for (const Line& line : BreakLines(items, gripRoom, width)) {
    int32_t left = kMargin + gripRoom;
    bool isBegun = false;
    // Gaps before a break are cut off here, so they get no place and don't widen the line.
    size_t end = line.end;
    while (end > line.first && items[end - 1].isGap) --end;
    for (size_t i = line.first; i < end; ++i) {
      const BarItem& item = items[i];
      if (item.isGap && !isBegun) continue;
      isBegun = true;
      places.items[i] =
          item.isGap ? VRect(left, top, kGap, line.height)
                     : VRect(left, top + (line.height - item.height) / 2, item.width, item.height);
      left += places.items[i].GetWidth();
    }
    places.width = std::max(places.width, left + kMargin);
    top += line.height + kBetweenLines;
  }
  places.height = std::max(top - kBetweenLines + kMargin, kLeastHeight);
  return places;
}

BarItemPlaces LayOutRow(std::span<const BarItem> items) {
  return LayOutLines(items, kGripRoom, INT32_MAX);
}

BarItemPlaces LayOutColumn(std::span<const BarItem> items) {
  BarItemPlaces places{std::vector<VRect>(items.size())};
  int32_t widest = 0;
  for (const BarItem& item : items)
    if (!item.isGap) widest = std::max(widest, item.width);
  places.width = std::max(widest + 2 * kMargin, kLeastWidth);
  int32_t top = kMargin + kGripRoom;
  for (size_t i = 0; i < items.size(); ++i) {
    const BarItem& item = items[i];
    if (item.isGap && top == kMargin + kGripRoom) continue;
    const int32_t height = item.isGap ? kGap : item.height;
    places.items[i] = VRect(kMargin, top, item.isGap ? widest : item.width, height);
    top += height;
  }
  places.height = top + kMargin;
  return places;
}

int32_t ChooseFloatingWidth(std::span<const BarItem> items) {
  constexpr double kBestRatio = 1.33;
  const int32_t narrowest = LayOutLines(items, 0, 0).width;
  int32_t best = 0;
  double distance = HUGE_VAL;
  // Each round allows one less than the width just used, which forces another break until
  // `narrowest` ends it. Three items of 20 by 20 give 64 by 24, 44 by 46 and 24 by 68; the second
  // is nearest to 1.33, so the answer is 44.
  for (int32_t width = INT32_MAX; width >= narrowest;) {
    const BarItemPlaces places = LayOutLines(items, 0, width);
    const double own = std::abs(double{1} * places.width / places.height - kBestRatio);
    if (own < distance) {
      distance = own;
      best = places.width;
    }
    width = places.width - 1;
  }
  return best;
}

int32_t LayOutSide(std::span<BarAtSide> bars, int32_t from, int32_t to) {
  constexpr int32_t kSeen = 30, kMayMove = 16, kBetween = 1;
  int32_t line = 0, thickness = 0, behind = from;  // of the last line
  for (size_t i = 0; i < bars.size(); ++i) {
    BarAtSide& bar = bars[i];
    bar.across = line;
    if (bar.wanted == BarAtSide::kBehindOthers) {
      // An empty line takes even a bar that is longer than the side, since a further line would
      // give it no more room.
      const bool fits = behind == from || behind + bar.length <= to;
      bar.along = fits ? behind : from;
      if (!fits) bar.across = thickness;
    } else {
      // At least 30 of the side remain for the bar; on a side shorter than that, `from` wins.
      bar.along = std::max(std::min(bar.wanted, to - kSeen), from);
      for (const BarAtSide& other : bars.first(i)) {
        const int32_t end = other.along + other.length, outer = other.across + other.thickness;
        if (end <= bar.along || bar.along + bar.length <= other.along || outer <= bar.across ||
            bar.across + bar.thickness <= other.across)
          continue;
        // With an earlier bar from 0 to 100, one wanted at 90 overlaps by 10 and moves to 101; one
        // wanted at 50 overlaps by 50 and goes across, past the earlier one's thickness.
        if (end - bar.along < kMayMove)
          bar.along = end + kBetween;
        else
          bar.across = outer;
      }
    }
    if (bar.across > line) behind = from;
    line = std::max(line, bar.across);
    behind = std::max(behind, bar.along + bar.length + kBetween);
    thickness = std::max(thickness, bar.across + bar.thickness);
  }
  return thickness;
}

}  // namespace zv
