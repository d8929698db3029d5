// Sparse lists: objects by number, such as one for each row or column that has one. Indexes count
// from 1; most of them hold nothing, and cost nothing.
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/core/value.h"

namespace zv {

// Destroying the list deletes no object.
class VIndexedList : public VValueMultiple {
 public:
  // Larger indexes are allowed too; they cost a level of pages.
  explicit VIndexedList(uint32_t maxIndex);
  VIndexedList(const VIndexedList& other);  // shares the objects
  VIndexedList& operator=(const VIndexedList&) = delete;
  ~VIndexedList() override;

  int32_t GetCount() const override { return fCount; }  // of the objects
  bool IsEmpty() const { return fCount == 0; }
  int32_t GetCapacity() const;  // the highest index that needs no further level

  VObject* GetAt(int32_t index) const;
  void SetAt(VObject* object, int32_t index);  // doesn't delete what was there; null empties

  // Unless they are kept, these delete the objects, each when it has left the list.
  void Remove(int32_t index, bool keep);
  void RemoveAll(bool keep);
  // What stands behind the range moves down by n.
  void RemoveRange(int32_t at, int32_t n, bool keep);
  // What stands at the index and behind it moves up by n.
  void InsertGap(int32_t at, int32_t n);
  void SetMaxIndex(uint32_t maxIndex);  // everything keeps its index

  struct Place {
    VObject* object = nullptr;
    int32_t index = 0;  // 0: there is none
  };
  Place FindFirst() const { return FindNext(1); }
  Place FindNext(int32_t index) const;  // at the index or behind it
  Place FindLast() const;

 private:
  struct Page;

  Page* Store(Page* page, int shift, uint32_t position, VObject* object);
  std::vector<Place> TakeAll();  // leaves the list empty
  static Place FirstIn(const Page& page, int shift, uint32_t position);
  static Place LastIn(const Page& page, int shift);

  int fTopShift;  // 0, 8, 16 or 24: 8 bits of an index for each level of pages
  int32_t fCount = 0;
  Page* fRoot = nullptr;
};

// Walks the objects in the order of their indexes.
class VIndexedIterator : public VObject {
 public:
  explicit VIndexedIterator(const VIndexedList* list) { Attach(list); }
  void Attach(const VIndexedList* list);  // before its first object

  VObject* Next();  // null at the end
  VObject* Current() const { return fIndex > 0 ? fList->GetAt(fIndex) : nullptr; }
  int32_t GetIndex() const { return fIndex > 0 ? fIndex : 0; }  // 0 before the first and at the end

 private:
  const VIndexedList* fList;
  int32_t fIndex;
};

}  // namespace zv
