// The tabs of a tab control, and where they stand.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"
#include "toolbox/views/lists/icon_ref.h"

namespace zv {

struct TabItem {
  PStr<79> title;
  bool enabled = true;
  IconRef icon = 0;  // 0: none
  IconSize iconSize;
  // Set by the layout.
  Rect rect{};
  int32_t titleWidth = 0;
};

// Tabs count from 0.
class VI_TabInfoBlock {
 public:
  static constexpr int32_t kMostTabs = INT16_MAX;

  // The first visible tab as the form keeps it; what lies outside becomes the nearest one.
  VI_TabInfoBlock(int32_t count, int32_t selected, int32_t firstTab);

  // Titles that refer to a list of the structure are looked up.
  void SetItem(int32_t index, PView title, bool enabled, IconRef icon = 0);

  int32_t Count() const { return static_cast<int32_t>(items.size()); }
  bool AllHaveIcons() const;
  IconSize LargestIcon() const;  // each way

  bool ScrollBack();  // false: at the end already
  bool ScrollForward();

  std::vector<TabItem> items;
  int32_t current;  // -1: none
  int32_t firstVisible, lastVisible;
  bool topEdgeOnly = false;  // of the pane below the tabs

  // Set by the layout.
  bool iconsOnly = false;  // the titles have no room
  bool scrolled = false;   // there are arrows
  int16_t textSize = 0, rowHeight = 0;
  uint16_t side = 0;  // ThemeTabDirection
  Rect rowRect{}, bodyRect{};
  Rect backArrowRect{}, forwardArrowRect{};
};

}  // namespace zv
