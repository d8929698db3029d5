/*
 * Translates the codes of border lines into widths in points and indices of a QRBorderSet.
 */
#include "report/model/border_set.h"

#include <algorithm>
#include <iterator>

namespace zv {

double QRBorderWidth(uint8_t kind) {
  constexpr double kWidths[] = {0, 0.25, 0.5, 1, 2};
  // kQRMixedLine lies beyond the table and so gives 0.
  return kind < std::size(kWidths) ? kWidths[kind] : 0;
}

int QRBorderPlaceOfBit(int32_t bit) {
  // Bit 4 stands third, which gives 2, kQRRight.
  constexpr int32_t kBits[] = {1, 16, 4, 2, 32, 8};  // by place
  const auto found = std::ranges::find(kBits, bit);
  return found == std::end(kBits) ? -1 : static_cast<int>(found - kBits);
}

}  // namespace zv
