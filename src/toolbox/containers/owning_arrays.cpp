/*
 * Disposes of handles, and edits a block of bytes in place. An insertion first makes room, then
 * opens a gap and copies into it, so that short memory leaves the bytes as they were.
 */
#include "toolbox/containers/owning_arrays.h"

#include <cstring>
#include <string>

namespace zv {

VHandleArray::~VHandleArray() {
  if (fOwning) DisposeAll();
}

void VHandleArray::DisposeAll() {
  for (int32_t i = GetCount() - 1; i >= 0; --i) {
    // Null goes in before the disposal, so that a later call, such as the destructor's, doesn't
    // dispose of the handle again.
    if (Handle handle = std::exchange((*this)[i], nullptr)) DisposeHandle(handle);
  }
}

bool VDataArray::MakeRoom(int64_t n) {
  const int64_t needed = GetCount() + n;
  // Goes up to the next whole step above the need: with steps of 4, both 8 and 9 bytes ask for 12.
  return needed <= fElements.Capacity() || SetCapacity((needed / GrowBy() + 1) * GrowBy());
}

int32_t VDataArray::AppendBytes(std::string_view bytes) {
  const int32_t offset = GetCount();
  return InsertBytes(bytes, offset) ? offset : -1;
}

bool VDataArray::InsertBytes(std::string_view bytes, int32_t offset) {
  if (bytes.empty()) return true;
  // Bytes of this very array are copied out first, since growing or opening the gap may move them.
  const bool isOwn = bytes.data() >= fElements.Data() && bytes.data() < fElements.At(GetCount());
  if (isOwn) return InsertBytes(std::string(bytes), offset);
  if (!MakeRoom(static_cast<int64_t>(bytes.size()))) return false;
  char* room =
      fElements.Insert(std::clamp(offset, 0, GetCount()), static_cast<int32_t>(bytes.size()));
  std::memcpy(room, bytes.data(), bytes.size());
  return true;
}

void VDataArray::DeleteBytes(int32_t offset, int32_t n) {
  if (offset >= 0 && n > 0 && int64_t{offset} + n <= GetCount()) fElements.Remove(offset, n);
}

std::string_view VDataArray::GetBytes(int32_t offset, int32_t n) const {
  if (offset < 0 || n <= 0 || int64_t{offset} + n > GetCount()) return {};
  return {fElements.At(offset), static_cast<size_t>(n)};
}

}  // namespace zv
