#include "toolbox/core/element_block.h"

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
  char* gap = At(index);
  std::memmove(gap + int64_t{n} * fElementSize, gap, int64_t{fCount - index} * fElementSize);
  fCount += n;
  return gap;
}

void ElementBlock::Remove(int32_t index, int32_t n) {
  char* gap = At(index);
  fCount -= n;
  std::memmove(gap, gap + int64_t{n} * fElementSize, int64_t{fCount - index} * fElementSize);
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
