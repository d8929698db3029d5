/*
 * Holds the tabs of one control together with the range that is visible. The constructor brings
 * count, selection and first tab into range; titles and icons then arrive through SetItem, and
 * scrolling moves firstVisible one tab at a time.
 */
#include "forms/look/tab_info.h"

#include <algorithm>

#include "toolbox/core/structure_calls.h"

namespace zv {

VI_TabInfoBlock::VI_TabInfoBlock(int32_t count, int32_t selected, int32_t firstTab)
    : items(std::clamp(count, 0, kMostTabs)) {
  // Keeps the upper bound of the clamp below at 0 when there are no tabs; lastVisible is -1 then.
  const int32_t last = std::max(Count() - 1, 0);
  current = selected >= 0 && selected < Count() ? selected : -1;
  firstVisible = std::clamp(firstTab, 0, last);
  lastVisible = Count() - 1;
}

void VI_TabInfoBlock::SetItem(int32_t index, PView title, bool enabled, IconRef icon) {
  if (index < 0 || index >= Count()) return;
  TabItem& item = items[index];
  if (title.starts_with(':')) {
    item.title = gStructure.ResolveStringListReference(title);
  } else {
    item.title = title;
  }
  item.enabled = enabled;
  item.icon = icon;
  item.iconSize = GetIconRefSize(icon);
}

bool VI_TabInfoBlock::AllHaveIcons() const {
  return std::ranges::all_of(items, [](const TabItem& tab) { return tab.icon != 0; });
}

IconSize VI_TabInfoBlock::LargestIcon() const {
  IconSize largest;
  for (const TabItem& tab : items) {
    largest.width = std::max(largest.width, tab.iconSize.width);
    largest.height = std::max(largest.height, tab.iconSize.height);
  }
  return largest;
}

bool VI_TabInfoBlock::ScrollBack() {
  if (firstVisible == 0) return false;
  --firstVisible;
  return true;
}

bool VI_TabInfoBlock::ScrollForward() {
  // lastVisible begins at the last tab, so this fails until something lowers it.
  if (lastVisible >= Count() - 1) return false;
  ++firstVisible;
  return true;
}

}  // namespace zv
