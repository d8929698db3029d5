#pragma once

#include <cstdint>

namespace zv {

// The place, from 0, of an element for which `order` answers 0, or -1. Asked about a place, `order`
// answers below 0 when the wanted element stands before it, above 0 when behind it.
template <class Order>
int32_t Bisect(int32_t count, Order order) {
  int32_t first = 0, last = count - 1;
  while (first <= last) {
    const int32_t middle = first + (last - first) / 2;
    const int32_t side = order(middle);
    if (side == 0) return middle;
    if (side < 0) {
      last = middle - 1;
    } else {
      first = middle + 1;
    }
  }
  return -1;
}

}  // namespace zv
