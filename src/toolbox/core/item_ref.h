// Cursors on lists whose elements may carry lists of their own, see VValueMultiple::GetSubList.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/core/object.h"
#include "toolbox/core/value.h"

namespace zv {

// The innermost level is the one that the cursor is in at last.
enum ItemMove : uint32_t {
  kMoveToFlat = 0,       // the n-th element of the whole tree, counted from this level
  kMoveTo = 1,           // element n of this level
  kMoveInnerToFlat = 2,  // the same from the innermost level
  kMoveInnerTo = 3,
  kMoveNext = 4,  // depth first: an element, then what it carries
  kMovePrevious = 5,
  kMoveNextSibling = 6,  // within the innermost level
  kMovePreviousSibling = 7,
  kMoveNextOrUp = 8,  // behind the last sibling: the next one of the level above
  kMovePreviousOrUp = 9,
  kMoveInto = 10,      // the first element of the list below
  kMoveIntoLast = 11,  // the last one, and on to the last below that
  kMoveOut = 12,
  kMoveToFirst = 13,  // of this level
  kMoveInnerToFirst = 14,
  kMoveInnerToLast = 15,
};

// One level of a cursor. It owns the levels below it.
class VItemRef : public VObject {
 public:
  // Goes as far as it can; IsOffEnd then tells that it was not far enough.
  VItemRef& Move(int32_t n, uint32_t mode);
  VItemRef& Reset(int32_t position, uint32_t mode);  // from the start
  bool IsOffEnd() const { return Innermost().fOffEnd; }

  int32_t GetPosition() const { return fPosition; }        // in this level; 0: it is empty
  int32_t GetDepth() const { return Innermost().fDepth; }  // 1 at the top
  bool HasNested() const;  // whether the current element carries a list
  VItemRef* GetNested() const { return fNested.get(); }
  VValueMultiple* GetNestedList() const;

  virtual VValueMultiple& GetList() const = 0;  // of this level
  virtual std::unique_ptr<VItemRef> Clone() const = 0;
  bool IsFirst() const { return fPosition <= 1; }
  bool IsLast() const { return fPosition >= GetList().GetCount(); }

 protected:
  VItemRef() = default;
  VItemRef(const VItemRef& other);

 private:
  const VItemRef& Innermost() const;
  void Clamp(int32_t position);
  void MoveToFlat(int32_t n);
  void MoveNext();
  void MovePrevious();
  void MoveSiblingOrUp(uint32_t mode, int32_t step);
  void MoveInto();
  void MoveIntoLast();
  void MoveOut();

  std::unique_ptr<VItemRef> fNested;
  int32_t fPosition = 0;
  int16_t fDepth = 1;
  bool fOffEnd = true;
};

}  // namespace zv
