// Arrays whose elements are all of one kind, with a current element. The kinds are in
// array_kinds.h.
//
// Elements count from 1. A setter on an element that doesn't exist changes nothing, a getter
// answers zero or empties its destination.
//
// Arrays that describe the same rows can be linked. They then grow together when one of them is
// appended to, and are sorted together; nothing else is passed on.
#pragma once

#include <algorithm>
#include <exception>
#include <memory>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

#include "toolbox/core/memory.h"
#include "toolbox/core/value.h"

namespace zv {

constexpr int32_t kNotFound = -1;
constexpr int32_t kStoredArrayDamaged = -3;

class VArrayValue : public VValueMultiple {
 public:
  ~VArrayValue() override { SetLinkedArrays(nullptr); }
  VArrayValue& operator=(const VArrayValue&) = delete;

  bool IsArray() const override { return true; }
  int32_t GetKind() const override { return kArrayOfValues + GetElementKind(); }
  virtual ValueKind GetElementKind() const = 0;
  bool IsComparable() const override { return true; }

  int32_t GetCount() const override { return fCount; }
  // Numbers behind a lower count come back when it rises again, unless `force` gives them up.
  // Without memory for it, the count stays.
  virtual void SetCount(int32_t count, bool force = false);
  int32_t GetCurrent() const { return fCurrent; }  // 0: none
  VArrayValue& SetCurrent(int32_t index);          // the nearest one there is

  // Zero or absent elements before the position. They may then move to another one, if the array
  // is sorted and need not `keepOrder`.
  void InsertElements(int32_t position, int32_t n, bool keepOrder = false);
  void DeleteElements(int32_t position, int32_t n);
  void Clear(int32_t index = kCurrentElement) override;

  // Each answers the index of the new element, which in a sorted array is its place in the order.
  int32_t AppendBoolean(bool value, bool withLinked = true);
  int32_t AppendWord(int16_t value, bool withLinked = true);
  int32_t AppendLong(int32_t value, bool withLinked = true);
  int32_t AppendTime(int32_t seconds, bool withLinked = true);
  int32_t AppendDate(const DateRecord& date, bool withLinked = true);
  int32_t AppendString(const VString& text, bool withLinked = true);

  // From now on setters keep the elements in ascending order. Those that say so don't.
  void SetSorted(bool sorted);
  bool IsSorted() const { return fSorted; }
  // The current element stays the same one. Nothing moves when a linked array has another count.
  void Sort(bool descending = false);
  virtual void Reverse() = 0;

  // Joins the arrays that the other one is linked to; null: leaves them.
  void SetLinkedArrays(VArrayValue* other);

  // From `start` on, forwards or backwards. For the modes see array_kinds.h.
  virtual int32_t FindValue(const VValue& value, int32_t start = 1, bool forward = true,
                            int32_t mode = 0) const = 0;

  virtual void CopyFrom(const VArrayValue& source) = 0;  // of the same kind
  // Moves a run of elements and clears those between its old and its new place. Nothing happens
  // where there is no room for it.
  virtual void MoveElements(int32_t from, int32_t to, int32_t n) = 0;
  // Element i + 1 becomes what element order[i] + 1 was.
  virtual void Reorder(std::span<const int32_t> order) = 0;

  void GetString(VString& text, const VValue* format = nullptr,
                 int32_t index = kCurrentElement) const override;

 protected:
  VArrayValue() = default;
  VArrayValue(const VArrayValue& source);  // its last element becomes current; not linked

  bool HasElement(int32_t& index) const;  // puts the current one in place of kCurrentElement
  template <class Set>
  int32_t AppendBy(bool withLinked, Set set);

  // After a change of elements, or of one. Without `resort` a sorted array stays as it is.
  void ElementsChanged(bool resort);
  void ElementChanged(int32_t index, bool resort);
  bool IsInOrder() const { return fSorted && fStray == kNoStray; }
  void CopyStateFrom(const VArrayValue& source);

 private:
  using Group = std::vector<VArrayValue*>;

  virtual int32_t Capacity() const = 0;
  virtual bool SetCapacity(int32_t count) = 0;  // false: no memory
  // Of the elements at two places, from 0: below 0, 0, above 0. Always 0 when they have no order.
  virtual int32_t CompareElements(int32_t a, int32_t b) const = 0;
  virtual void MoveElement(int32_t from, int32_t to) = 0;  // between places; the others close up
  std::vector<int32_t> SortedOrder(bool descending) const;
  int32_t PlaceInOrder(int32_t place) const;

  int32_t fCount = 0, fCurrent = 0;
  bool fSorted = false;  // as the caller wants it
  // The one element that may stand out of the ascending order of the others.
  static constexpr int32_t kNoStray = 0, kManyStrays = -1;
  int32_t fStray = kNoStray;
  std::shared_ptr<Group> fGroup;
};

template <class Set>
int32_t VArrayValue::AppendBy(bool withLinked, Set set) {
  const int32_t position = fCount + 1;
  const bool wasInOrder = fStray == kNoStray;
  InsertElements(position, 1, true);
  if (fCount != position) return position;
  if (wasInOrder) fStray = position;
  if (withLinked && fGroup) {
    for (VArrayValue* linked : *fGroup) {
      if (linked != this) linked->InsertElements(std::min(position, linked->fCount + 1), 1, true);
    }
  }
  const int32_t before = std::exchange(fCurrent, position);  // sorting takes it along
  set(position);
  return std::exchange(fCurrent, before);
}

template <class Element>
class ArrayOf : public VArrayValue {
 public:
  void SetCount(int32_t count, bool force = false) override {
    VArrayValue::SetCount(count, force || (kAreObjects && count < GetCount()));
  }
  void Reverse() override;
  void CopyFrom(const VArrayValue& source) override;
  void MoveElements(int32_t from, int32_t to, int32_t n) override;
  void Reorder(std::span<const int32_t> order) override;

 protected:
  explicit ArrayOf(int32_t count) { ArrayOf::SetCount(count); }
  ArrayOf(const ArrayOf&) = default;

  std::vector<Element, ManagedAllocator<Element>> fElements;  // as many as the capacity

 private:
  static constexpr bool kAreObjects = !std::is_trivially_copyable_v<Element>;

  int32_t Capacity() const override { return static_cast<int32_t>(fElements.size()); }
  bool SetCapacity(int32_t count) override;
  void MoveElement(int32_t from, int32_t to) override;
};

template <class Element>
bool ArrayOf<Element>::SetCapacity(int32_t count) {
  try {
    fElements.resize(count);
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

template <class Element>
void ArrayOf<Element>::Reverse() {
  std::reverse(fElements.begin(), fElements.begin() + GetCount());
  ElementsChanged(false);
}

template <class Element>
void ArrayOf<Element>::CopyFrom(const VArrayValue& source) {
  if (&source == this || source.GetKind() != GetKind()) return;
  fElements = static_cast<const ArrayOf&>(source).fElements;
  CopyStateFrom(source);
}

template <class Element>
void ArrayOf<Element>::MoveElements(int32_t from, int32_t to, int32_t n) {
  if (from < 1 || to < 1 || from > GetCount() || to > GetCount() || from == to || n < 1) return;
  if (int64_t{std::max(from, to)} + n - 1 > Capacity()) return;
  const auto source = fElements.begin() + (from - 1);
  const auto target = fElements.begin() + (to - 1);
  if (from < to) {
    std::move_backward(source, source + n, target + n);
    std::fill(source, target, Element{});
  } else {
    std::move(source, source + n, target);
    std::fill(target + n, source + n, Element{});
  }
  ElementsChanged(false);
}

template <class Element>
void ArrayOf<Element>::Reorder(std::span<const int32_t> order) {
  std::vector<Element> ordered;
  ordered.reserve(order.size());
  for (const int32_t place : order) ordered.push_back(std::move(fElements[place]));
  std::move(ordered.begin(), ordered.end(), fElements.begin());
  ElementsChanged(false);
}

template <class Element>
void ArrayOf<Element>::MoveElement(int32_t from, int32_t to) {
  const auto first = fElements.begin();
  if (from < to) {
    std::rotate(first + from, first + from + 1, first + to + 1);
  } else {
    std::rotate(first + to, first + from, first + from + 1);
  }
  ElementsChanged(false);
}

}  // namespace zv
