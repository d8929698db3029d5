// Stacks of numbers and objects.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>

#include "toolbox/containers/element_block.h"
#include "toolbox/core/object.h"

namespace zv {

class VStack : public VObject {
 public:
  bool IsEmpty() const { return GetCount() == 0; }
  int32_t GetCount() const { return fElements.Count(); }

 protected:
  explicit VStack(int32_t elementSize) : fElements(elementSize) {}

  // Null when memory is short.
  char* PushRoom() {
    const int32_t count = GetCount();
    const bool hasRoom = count < fElements.Capacity() || fElements.SetCapacity(count + kGrowBy);
    return hasRoom ? fElements.Insert(count) : nullptr;
  }

  ElementBlock fElements;

 private:
  static constexpr int32_t kGrowBy = 10;
};

template <class T>
class VStackOf : public VStack {
 public:
  VStackOf() : VStack(sizeof(T)) {}

  bool Push(T value) {  // false: memory is short, and the value is dropped
    char* room = PushRoom();
    if (room) std::memcpy(room, &value, sizeof value);
    return room != nullptr;
  }
  T Pop() {  // 0 from an empty stack
    if (IsEmpty()) return T{};
    T top;
    std::memcpy(&top, fElements.At(GetCount() - 1), sizeof top);
    fElements.Remove(GetCount() - 1);
    return top;
  }
  void Clear() { fElements.Remove(0, GetCount()); }  // keeps the memory
};

using VByteStack = VStackOf<uint8_t>;
using VWordStack = VStackOf<int16_t>;
using VLongStack = VStackOf<int32_t>;
using VRealStack = VStackOf<double>;

// Owns the objects on it.
class VObjectStack : public VStackOf<VObject*> {
 public:
  ~VObjectStack() override { Clear(); }
  bool Push(std::unique_ptr<VObject> object);  // false: memory is short, and the object is deleted
  std::unique_ptr<VObject> Pop() { return std::unique_ptr<VObject>(VStackOf::Pop()); }
  void Clear();
};

}  // namespace zv
