#include "toolbox/containers/array.h"

namespace zv {

VArray::VArray(int32_t elementSize, int16_t growBy, ArrayOrder order)
    : fElements(elementSize), fGrowBy(growBy), fOrder(order) {}

void VArray::DeleteRange(int32_t first, int32_t n) {
  if (first < 0 || first >= GetCount() || n <= 0) return;
  fElements.Remove(first, std::min(n, GetCount() - first));
}

void VArray::Clear() {
  DeleteRange(0, GetCount());
  fElements.Clear();
  fLocks = 0;
}

void VArray::Reserve(int32_t n, bool withSpare) {
  const int64_t needed = int64_t{GetCount()} + n;
  if (needed > fElements.Capacity()) SetCapacity(needed + (withSpare ? fGrowBy : 0));
}

char* VArray::InsertRoom(int32_t index) {
  const int32_t count = GetCount();
  if (count == fElements.Capacity() && !SetCapacity(int64_t{count} + std::max<int16_t>(fGrowBy, 1)))
    return nullptr;
  return fElements.Insert(std::clamp(index, 0, count));
}

int32_t VRectArray::Compare(const Rect& a, const Rect& b) const {
  const int32_t order = a.top != b.top ? a.top - b.top : a.left - b.left;
  return (order > 0) - (order < 0);
}

}  // namespace zv
