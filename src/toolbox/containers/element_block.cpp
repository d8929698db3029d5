#include "toolbox/containers/element_block.h"

#include <cstring>
#include <limits>

namespace zv {

ElementBlock& ElementBlock::operator=(const ElementBlock& other) {
  if (this == &other) return *this;
  Clear();
  fElementSize = other.fElementSize;
  if (other.fCount > 0 && SetCapacity(other.fCount))
    std::memcpy(Insert(0, other.fCount), other.Data(), int64_t{other.fCount} * fElementSize);
  return *this;
}

bool ElementBlock::SetCapacity(int64_t capacity) {
  if (capacity > std::numeric_limits<Size>::max() / fElementSize) return false;
  const auto bytes = static_cast<Size>(capacity * fElementSize);
  if (!fHandle) {
    fHandle = gMemoryMgr.NewHandle(bytes);
    if (!fHandle) return false;
  } else if (!gMemoryMgr.SetHandleSize(fHandle.get(), bytes)) {
    return false;
  }
  fCapacity = static_cast<int32_t>(capacity);
  return true;
}

char* ElementBlock::Insert(int32_t index, int32_t n) {
  Move(index, index + n);
  fCount += n;
  return At(index);
}

void ElementBlock::Remove(int32_t index, int32_t n) {
  Move(index + n, index);
  fCount -= n;
}

// All elements from the first index on.
void ElementBlock::Move(int32_t from, int32_t to) {
  if (from < fCount) std::memmove(At(to), At(from), int64_t{fCount - from} * fElementSize);
}

void ElementBlock::Clear() {
  fHandle.reset();
  fCount = fCapacity = 0;
}

OwnedHandle ElementBlock::Detach() {
  if (!SetCapacity(fCount)) return nullptr;
  fCount = fCapacity = 0;
  return std::move(fHandle);
}

void ElementBlock::Adopt(OwnedHandle elements) {
  fHandle = std::move(elements);
  fCount = fCapacity = fHandle ? gMemoryMgr.GetHandleSize(fHandle.get()) / fElementSize : 0;
}

}  // namespace zv
