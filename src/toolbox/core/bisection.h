// Searching in an ordered row.
#pragma once

#include <cstdint>

namespace zv {

struct OrderedPlace {
  int32_t index;  // of the element, or where it would have to be inserted
  bool found;
};

// `compareAt(i)` answers how element i stands to the one that is sought: below 0 before it, 0
// equal, above 0 behind it. Of equal elements, any may be found.
template <class CompareAt>
OrderedPlace Bisect(int32_t count, CompareAt compareAt) {
  int32_t low = 0, high = count;
  while (low < high) {
    const int32_t middle = low + (high - low) / 2;
    const int32_t order = compareAt(middle);
    if (order == 0) return {middle, true};
    if (order < 0) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return {low, false};
}

}  // namespace zv
