// Elements of one size side by side in a handle: what growing arrays, lists and stacks keep their
// data in. They settle how far it grows; indexes count from 0 and are the caller's care.
#pragma once

#include "toolbox/core/memory.h"

namespace zv {

class ElementBlock {
 public:
  explicit ElementBlock(int32_t elementSize) : fElementSize(elementSize) {}
  // A copy is empty when memory is short.
  ElementBlock(const ElementBlock& other) : fElementSize(other.fElementSize) { *this = other; }
  ElementBlock& operator=(const ElementBlock& other);

  int32_t Count() const { return fCount; }
  int32_t Capacity() const { return fCapacity; }
  int32_t SizeInBytes() const { return fCapacity * fElementSize; }

  // Good until the capacity changes. Null before the first element came.
  char* Data() const { return fHandle ? *fHandle : nullptr; }
  char* At(int32_t index) const { return Data() + int64_t{index} * fElementSize; }

  // Not below the count. False: memory is short, and nothing changed.
  bool SetCapacity(int64_t capacity);

  // Opens a gap, for which there must be room, and answers its address. Its bytes are undefined.
  char* Insert(int32_t index, int32_t n = 1);
  void Remove(int32_t index, int32_t n = 1);
  void Clear();  // gives the memory back

  // Cut to the elements; the block is empty afterwards. Null when memory is short.
  OwnedHandle Detach();
  // Bytes at the end that don't fill an element are ignored.
  void Adopt(OwnedHandle elements);

 private:
  void Move(int32_t from, int32_t to);

  OwnedHandle fHandle;  // made with the first element
  int32_t fElementSize;
  int32_t fCount = 0, fCapacity = 0;
};

}  // namespace zv
