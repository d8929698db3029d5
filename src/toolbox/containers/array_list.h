// Lists whose elements lie side by side: quick to reach by position.
#pragma once

#include <algorithm>
#include <cstring>
#include <memory>
#include <type_traits>

#include "toolbox/containers/element_block.h"
#include "toolbox/containers/list.h"

namespace zv {

template <class T>
class VArrayListOf : public VListOf<T> {
  static_assert(std::is_trivially_copyable_v<T>, "elements are moved as plain bytes");

 public:
  VArrayListOf() = default;
  VArrayListOf(const VArrayListOf&) = default;  // shares what the elements point to
  VArrayListOf& operator=(const VArrayListOf&) = default;

  int32_t GetCount() const override { return fElements.Count(); }
  const T* begin() const { return reinterpret_cast<const T*>(fElements.Data()); }
  const T* end() const { return begin() + GetCount(); }

  void Add(const T& element) override { Insert(element, GetCount() + 1); }
  void AddFirst(const T& element) override { Insert(element, 1); }
  void AddLast(const T& element) override { Insert(element, GetCount() + 1); }
  void Insert(const T& element, int32_t position) override {
    if (this->IsUnique() && this->Find(element) > 0) return;
    InsertBytes(element, std::clamp(position, 1, GetCount() + 1));
  }
  // When `existing` is absent, the element becomes the first.
  void InsertAfter(const T& element, const T& existing) override {
    Insert(element, this->Find(existing) + 1);
  }
  void InsertBefore(const T& element, const T& existing) override {
    Insert(element, this->Find(existing));
  }

  T GetAt(int32_t position) const override { return Has(position) ? begin()[position - 1] : T{}; }
  void SetAt(const T& element, int32_t position) override {
    if (Has(position)) *Address(position) = element;
  }

  int32_t Find(const T& element) const override {
    const T* found =
        std::find_if(begin(), end(), [&](const T& e) { return this->IsEqual(e, element); });
    return found == end() ? 0 : static_cast<int32_t>(found - begin()) + 1;
  }
  // The first element when this one is absent.
  T GetNextOf(const T& element) const override { return GetAt(this->Find(element) + 1); }

  void RemoveAt(int32_t position, bool keep) override {
    if (!Has(position)) return;
    const T element = *Address(position);
    fElements.Remove(position - 1);
    if (!keep) this->DisposeElement(element);
  }
  // Deletes the last element first.
  void RemoveAll(bool keep) override {
    while (!keep && GetCount() > 0) RemoveAt(GetCount(), false);
    fElements.Clear();
  }

  std::unique_ptr<VIteratorOf<T>> NewIterator(int32_t position = kBeforeFirst) override;

  bool Reserve(int32_t count) {  // for so many elements in all
    return fElements.Capacity() >= count || fElements.SetCapacity(int64_t{count} + kSpare);
  }
  bool EnsureCapacity(int32_t count) { return Reserve(count); }

 protected:
  void InsertBytes(const T& element, int32_t position) {
    const T copy = element;  // it may lie in this list
    if (Reserve(GetCount() + 1)) std::memcpy(fElements.Insert(position - 1), &copy, sizeof copy);
  }

 private:
  static constexpr int32_t kSpare = 10;

  bool Has(int32_t position) const { return position >= 1 && position <= GetCount(); }
  T* Address(int32_t position) { return reinterpret_cast<T*>(fElements.At(position - 1)); }

  ElementBlock fElements{sizeof(T)};
};

// Pointers to objects, which removals delete unless told to keep them. Destroying the list deletes
// none: its owner calls RemoveAll(false) first.
template <class T>
class VArrayListPtrOf : public VArrayListOf<T> {
 public:
  void DisposeElement(const T& element) override { delete element; }
};

// Keeps its position, whatever is inserted or removed. Past the end, Next begins again.
template <class T>
class VArrayIteratorOf final : public VIteratorOf<T> {
 public:
  explicit VArrayIteratorOf(const VArrayListOf<T>* list) { Reset(list); }
  void Reset(const VArrayListOf<T>* list) {
    fList = list;
    fPosition = kBeforeFirst;
  }

  T Next() override { return fPosition == kBeforeFirst ? First() : GoTo(fPosition + 1); }
  T Previous() override { return fPosition == kBeforeFirst ? Last() : GoTo(fPosition - 1); }
  T Current() override {
    if (fPosition == kBeforeFirst) return First();
    return fList ? fList->GetAt(fPosition) : T{};
  }
  T First() override { return GoTo(1); }
  T Last() override { return fList ? GoTo(fList->GetCount()) : T{}; }

  void FindFirst(const T& element) override {
    if (fList) fPosition = fList->Find(element);
  }
  void SetPosition(int32_t position) override {
    if (position == kBeforeFirst) {
      fPosition = kBeforeFirst;
    } else {
      GoTo(position);
    }
  }
  int32_t GetPosition() const override { return fPosition; }

 private:
  T GoTo(int32_t position) {
    if (!fList) return T{};
    fPosition = position >= 1 && position <= fList->GetCount() ? position : kPastEnd;
    return fList->GetAt(fPosition);
  }

  const VArrayListOf<T>* fList;
  int32_t fPosition;
};

template <class T>
std::unique_ptr<VIteratorOf<T>> VArrayListOf<T>::NewIterator(int32_t position) {
  auto made = std::make_unique<VArrayIteratorOf<T>>(this);
  made->SetPosition(position);
  return made;
}

}  // namespace zv
