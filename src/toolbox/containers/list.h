// Lists of plain values or pointers, counted from 1. Most code takes any VListOf and leaves open
// how it is stored: side by side (array_list.h, sorted_list.h) or in a chain (chain_list.h).
//
// Where there is no element, the answer is T{}: null, 0, a record of zeros. Records need an
// operator==. Lists are values, so that a value may carry one.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/core/item_ref.h"
#include "toolbox/core/value.h"

namespace zv {

constexpr int32_t kBeforeFirst = -1;  // positions of iterators
constexpr int32_t kPastEnd = 0;

// Steps through a list, which must outlive it.
template <class T>
class VIteratorOf : public VObject {
 public:
  // From before the first element these go to the first or the last one; behind either end of the
  // list they answer T{} and are past the end.
  virtual T Next() = 0;
  virtual T Previous() = 0;
  virtual T Current() = 0;  // before the first element: goes there
  virtual T First() = 0;
  virtual T Last() = 0;

  virtual void FindFirst(const T& element) = 0;  // past the end when it is absent
  virtual void SetPosition(int32_t position) = 0;
  virtual int32_t GetPosition() const = 0;
};

template <class T>
class VListOf : public VValueMultiple {
 public:
  bool IsEmpty() const { return GetCount() == 0; }

  // A unique list refuses what it has already. Without memory nothing is added.
  virtual void Add(const T& element) = 0;  // at the end, or where the list wants it
  virtual void AddFirst(const T& element) = 0;
  virtual void AddLast(const T& element) = 0;
  // Becomes the element at the position; one outside the list means its nearer end.
  virtual void Insert(const T& element, int32_t position) = 0;
  // Next to the first element that equals `existing`.
  virtual void InsertAfter(const T& element, const T& existing) = 0;
  virtual void InsertBefore(const T& element, const T& existing) = 0;

  virtual T GetAt(int32_t position) const = 0;
  T GetFirst() const { return GetAt(1); }
  T GetLast() const { return GetAt(GetCount()); }
  // Doesn't dispose of what was there.
  virtual void SetAt(const T& element, int32_t position) = 0;

  // All of these mean the first equal element.
  virtual int32_t Find(const T& element) const = 0;  // 0: absent
  virtual T GetEqual(const T& element) const { return GetAt(Find(element)); }
  virtual T GetNextOf(const T& element) const = 0;
  virtual T GetPreviousOf(const T& element) const { return GetAt(Find(element) - 1); }

  // Unless the elements are kept, the owning lists delete them: each when it has left the list.
  virtual void RemoveAt(int32_t position, bool keep) = 0;
  virtual void RemoveAll(bool keep) = 0;
  void Remove(const T& element, bool keep) { RemoveAt(Find(element), keep); }

  bool IsUnique() const { return fUnique; }
  void SetUnique(bool unique) { fUnique = unique; }  // what is there stays

  virtual std::unique_ptr<VIteratorOf<T>> NewIterator(int32_t position = kBeforeFirst) = 0;

  // What lists of other elements change.
  virtual bool IsEqual(const T& a, const T& b) const { return a == b; }
  virtual void DisposeElement(const T&) {}

  // Other names that code knows these by.
  void InsertAt(const T& element, int32_t position) { Insert(element, position); }
  T Lookup(const T& element) const { return GetEqual(element); }
  T GetNext(const T& element) const { return GetNextOf(element); }
  T GetPrevious(const T& element) const { return GetPreviousOf(element); }
  void DestroyElement(const T& element) { DisposeElement(element); }

 protected:
  VListOf() = default;
  VListOf(const VListOf&) = default;
  VListOf& operator=(const VListOf&) = default;

 private:
  std::unique_ptr<VItemRef> CreateItemRef() override;

  bool fUnique = false;
};

// A cursor on a list, see item_ref.h. Lists make them: NewItemRef.
template <class T>
class VItemRefOf final : public VItemRef {
 public:
  explicit VItemRefOf(VListOf<T>& list) : fList(list) {}
  VListOf<T>& GetList() const override { return fList; }
  std::unique_ptr<VItemRef> Clone() const override { return std::make_unique<VItemRefOf>(*this); }

 private:
  VListOf<T>& fList;
};

template <class T>
std::unique_ptr<VItemRef> VListOf<T>::CreateItemRef() {
  return std::make_unique<VItemRefOf<T>>(*this);
}

}  // namespace zv
