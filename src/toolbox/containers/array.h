// Growing arrays of plain values: VLongArray, VPtrArray, VArrayOf<SomeRecord>. Indexes count from
// 0, -1 means absent. Arrays of objects and of bytes are in owning_arrays.h.
#pragma once

#include <algorithm>
#include <concepts>
#include <cstring>
#include <functional>
#include <type_traits>

#include "toolbox/containers/element_block.h"
#include "toolbox/containers/typed_stream.h"
#include "toolbox/core/bisection.h"

namespace zv {

enum ArrayOrder : uint8_t {
  kUnsortedArray = 0,
  kSortedArray = 1,  // Add inserts where the element belongs, Find bisects
};

// What arrays of all elements have in common.
class VArray : public VStreamableObject {
 public:
  int32_t GetCount() const { return fElements.Count(); }
  bool IsEmpty() const { return GetCount() == 0; }
  bool IsSorted() const { return fOrder == kSortedArray; }
  int32_t GetDataSize() const {
    return fElements.SizeInBytes();
  }  // of the block, with its spare room

  // What lies outside the array is ignored. The block keeps its size.
  virtual void DeleteRange(int32_t first, int32_t n);
  void DeleteAt(int32_t index) { DeleteRange(index, 1); }
  void DeleteLast() { DeleteRange(GetCount() - 1, 1); }
  void Clear();  // gives the memory back, and ends all locks

  // Room for n more elements, and for as many again as the array grows by. Without memory for them
  // nothing happens.
  void Reserve(int32_t n, bool withSpare = false);

  // Elements keep their address until the array grows. While it is locked it can't: what needs a
  // larger block fails. Locks nest.
  void Lock() { ++fLocks; }
  void Unlock() { fLocks = std::max(fLocks - 1, 0); }

  // The elements alone, without spare room; the array is empty afterwards. Null when memory is
  // short.
  OwnedHandle DetachHandle() { return fElements.Detach(); }
  void AdoptHandle(OwnedHandle elements) { fElements.Adopt(std::move(elements)); }

 protected:
  // The array grows by so many elements whenever it is full.
  VArray(int32_t elementSize, int16_t growBy, ArrayOrder order);
  VArray(const VArray&) = delete;
  VArray& operator=(const VArray&) = delete;

  bool SetCapacity(int64_t capacity) { return fLocks == 0 && fElements.SetCapacity(capacity); }
  int16_t GrowBy() const { return fGrowBy; }
  // The address of the new element, null when there is no room. An index outside the array means
  // its nearer end.
  char* InsertRoom(int32_t index);

  ElementBlock fElements;

 private:
  int32_t fLocks = 0;
  int16_t fGrowBy;
  ArrayOrder fOrder;
};

template <class T>
class VArrayOf : public VArray {
  static_assert(std::is_trivially_copyable_v<T>, "elements are moved and stored as plain bytes");

 public:
  explicit VArrayOf(int16_t growBy = 1, ArrayOrder order = kUnsortedArray)
      : VArray(sizeof(T), growBy, order) {}

  // Zero bytes when the index is outside the array.
  T GetAt(int32_t index) const { return index >= 0 && index < GetCount() ? begin()[index] : T{}; }
  // These don't check the index.
  T& operator[](int32_t index) { return begin()[index]; }
  const T& operator[](int32_t index) const { return begin()[index]; }

  T* begin() { return reinterpret_cast<T*>(fElements.Data()); }
  T* end() { return begin() + GetCount(); }
  const T* begin() const { return reinterpret_cast<const T*>(fElements.Data()); }
  const T* end() const { return begin() + GetCount(); }

  // At the end, or where it belongs in a sorted array. Like Append it answers the index, -1 when
  // memory is short.
  int32_t Add(const T& element) {
    if (!IsSorted()) return Append(element);
    const int32_t index = FindPlace(element).index;
    return InsertAt(element, index) ? index : -1;
  }
  int32_t Append(const T& element) { return InsertAt(element, GetCount()) ? GetCount() - 1 : -1; }
  // Before the element at the index; an index outside the array means its nearer end.
  bool InsertAt(const T& element, int32_t index) {
    const T copy = element;  // it may lie in this array
    char* room = InsertRoom(index);
    if (room) std::memcpy(room, &copy, sizeof copy);
    return room != nullptr;
  }
  // n zero elements at the end. The index of the first, -1 when memory is short.
  int32_t AddElements(int32_t n) {
    const int32_t first = GetCount();
    Reserve(n);
    if (n < 0 || fElements.Capacity() - first < n) return -1;
    std::fill_n(reinterpret_cast<T*>(fElements.Insert(first, n)), n, T{});
    return first;
  }
  // The elements of another array in place of these.
  bool CopyFrom(const VArrayOf& other) {
    if (this == &other) return true;
    Clear();
    fElements = other.fElements;
    return GetCount() == other.GetCount();
  }

  // The first equal element; any of them in a sorted array.
  int32_t Find(const T& element) const {
    if (IsSorted()) {
      const OrderedPlace place = FindPlace(element);
      return place.found ? place.index : -1;
    }
    const T* found = std::find_if(begin(), end(), [&](const T& e) { return !Compare(e, element); });
    return found == end() ? -1 : static_cast<int32_t>(found - begin());
  }
  // In a sorted array.
  OrderedPlace FindPlace(const T& element) const {
    return Bisect(GetCount(), [&](int32_t i) { return Compare(begin()[i], element); });
  }

  // Equal elements keep their order.
  void Sort(bool ascending = true) {
    std::stable_sort(begin(), end(), [&](const T& a, const T& b) {
      return ascending ? Compare(a, b) < 0 : Compare(a, b) > 0;
    });
  }

  // -1, 0 or 1 as a comes before b, is equal or comes behind it.
  virtual int32_t Compare(const T& a, const T& b) const {
    if constexpr (std::totally_ordered<T>) {
      return std::less<T>()(b, a) - std::less<T>()(a, b);
    } else if constexpr (std::equality_comparable<T>) {
      return !(a == b);
    } else {
      return 1;
    }
  }
};

using VByteArray = VArrayOf<uint8_t>;
using VWordArray = VArrayOf<int16_t>;
using VLongArray = VArrayOf<int32_t>;
using VPtrArray = VArrayOf<void*>;  // owns nothing

// By top, then by left.
class VRectArray : public VArrayOf<Rect> {
 public:
  using VArrayOf::VArrayOf;
  int32_t Compare(const Rect& a, const Rect& b) const override;
};

}  // namespace zv
