#include "forms/model/runtime/value_cache.h"

namespace zv {

// Some screens of rows. The lowest ones go first when the list scrolls down, the highest when up.
constexpr size_t kMaxCachedRows = 400;

void VCVCache::Store(int32_t row, const TypedValue& value, bool isDisabled) {
  Entry& entry = fEntries[row];
  if (!AssignValueInPlace(value, entry.value)) DuplicateValue(value, entry.value);
  entry.isDisabled = isDisabled;
  if (fEntries.size() <= kMaxCachedRows) return;

  auto lowest = fEntries.begin();
  if (lowest->first == kNoRow) ++lowest;
  auto highest = std::prev(fEntries.end());
  bool isInLowerHalf = row - lowest->first < highest->first - row;
  fEntries.erase(isInLowerHalf ? highest : lowest);
}

const VCVCache::Entry* VCVCache::Fetch(int32_t row) const {
  auto found = fEntries.find(row);
  return found == fEntries.end() ? nullptr : &found->second;
}

}  // namespace zv
