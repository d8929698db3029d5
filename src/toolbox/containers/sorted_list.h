// Array lists that keep themselves in order: wherever an element is put, it goes where it belongs.
#pragma once

#include <cstdint>

#include "toolbox/containers/array_list.h"
#include "toolbox/core/bisection.h"

namespace zv {

template <class T>
class VSortedListOf : public VArrayListOf<T> {
 public:
  // Directly before an equal element.
  void Add(const T& element) override {
    const OrderedPlace place = Place([&](const T& stored) { return Compare(stored, element); });
    if (!place.found || !this->IsUnique()) this->InsertBytes(element, place.index + 1);
  }
  void AddFirst(const T& element) override { Add(element); }
  void AddLast(const T& element) override { Add(element); }
  void Insert(const T& element, int32_t) override { Add(element); }
  void InsertAfter(const T& element, const T&) override { Add(element); }
  void InsertBefore(const T& element, const T&) override { Add(element); }
  void SetAt(const T& element, int32_t) override { Add(element); }  // nothing is replaced

  // Any of the equal elements.
  int32_t Find(const T& element) const override {
    return Found(Place([&](const T& stored) { return Compare(stored, element); }));
  }
  int32_t FindKey(int32_t key) const {
    return Found(Place([&](const T& stored) { return CompareKey(stored, key); }));
  }

  // -1 as the stored element comes before the other one, 0 as they are equal, else it comes behind.
  virtual int32_t Compare(const T& stored, const T& other) const = 0;
  // For lists that are searched by a number.
  virtual int32_t CompareKey(const T&, int32_t) const { return kNotComparable; }

 private:
  template <class Order>
  OrderedPlace Place(Order orderOf) const {
    return Bisect(this->GetCount(), [&](int32_t i) {
      const int32_t order = orderOf(this->begin()[i]);
      return order == -1 ? -1 : order != 0;
    });
  }
  static int32_t Found(OrderedPlace place) { return place.found ? place.index + 1 : 0; }
};

// Pointers to objects, which removals delete unless told to keep them. Destroying the list deletes
// none: its owner calls RemoveAll(false) first.
template <class T>
class VSortedListPtrOf : public VSortedListOf<T> {
 public:
  void DisposeElement(const T& element) override { delete element; }
};

}  // namespace zv
