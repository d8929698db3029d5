/*
 * Joins the scrollable areas of a group into a chain from right to left, with one row height and
 * one area height so that their rows line up. Fewer than two areas are left unchanged.
 */
#include "forms/model/records/array_group.h"

#include <algorithm>
#include <vector>

#include "forms/model/records/text_metrics.h"

namespace zv {

void LinkScrollableAreas(std::span<ActiveObjectRecord* const> areas) {
  if (areas.size() < 2) return;
  std::vector<ActiveObjectRecord*> chain(areas.begin(), areas.end());
  // Right edges of 100, 300 and 200 give the chain 300, 200, 100; areas with equal edges keep the
  // order they came in.
  std::ranges::stable_sort(chain, std::greater(), [](auto* area) { return area->bounds.right; });

  // Judged by the line height of the text, not by the bounds; among equals the first in the chain,
  // the rightmost, wins.
  ActiveObjectRecord* tallest = *std::ranges::max_element(
      chain, std::less(), [](auto* area) { return LineHeight(area->text); });
  const int16_t rowHeight = LineHeight(tallest->text);
  const int height = tallest->bounds.bottom - tallest->bounds.top;

  for (size_t n = 0; n < chain.size(); ++n) {
    ActiveObjectRecord& area = *chain[n];
    area.rowHeight = rowHeight;
    area.bounds.bottom = static_cast<int16_t>(area.bounds.top + height);
    area.showsScrollBar = n == 0;
    area.nextArea = n + 1 < chain.size() ? chain[n + 1] : nullptr;
  }
}

}  // namespace zv
