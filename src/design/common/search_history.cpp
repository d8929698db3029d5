/*
 * Keeps the latest searches in one list for the whole program; what FindHistory returns looks into
 * that list, so it mustn't be kept across a call of AddToFindHistory.
 */
#include "design/common/search_history.h"

#include <algorithm>
#include <vector>

namespace zv {
namespace {

std::vector<PStr<255>> gSearches;

}  // namespace

std::span<const PStr<255>> FindHistory() { return gSearches; }

void AddToFindHistory(PView text) {
  constexpr size_t kMost = 15;
  const bool isThere = std::ranges::any_of(
      gSearches, [text](const PStr<255>& known) { return PView(known) == text; });
  if (text.empty() || isThere) return;
  gSearches.insert(gSearches.begin(), PStr<255>(text));
  if (gSearches.size() > kMost) gSearches.pop_back();
}

}  // namespace zv
