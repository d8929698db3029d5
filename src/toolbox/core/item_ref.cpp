/*
 * Moves a cursor through a tree of lists, where one level holds a position in its own list and
 * owns the level below. Move hands the modes for the innermost level down the chain; the other
 * modes start here, and the depth-first ones recurse through Move of the nested level. A step that
 * finds no element sets fOffEnd where it was tried, and IsOffEnd reads the innermost flag, so a
 * level that takes over first drops the one below.
 */
#include "toolbox/core/item_ref.h"

#include <algorithm>

namespace zv {
namespace {

// These act on the innermost level; all others on the level that is asked.
constexpr bool IsForInnermost(uint32_t mode) {
  switch (mode) {
    case kMoveInnerToFlat:
    case kMoveInnerTo:
    case kMoveNextSibling:
    case kMovePreviousSibling:
    case kMoveInto:
    case kMoveIntoLast:
    case kMoveInnerToFirst:
    case kMoveInnerToLast: return true;
    default: return false;
  }
}

}  // namespace

// Clones the whole chain below, so that the copy and the original move independently.
VItemRef::VItemRef(const VItemRef& other)
    : VObject(other),
      fNested(other.fNested ? other.fNested->Clone() : nullptr),
      fPosition(other.fPosition),
      fDepth(other.fDepth),
      fOffEnd(other.fOffEnd) {}

const VItemRef& VItemRef::Innermost() const { return fNested ? fNested->Innermost() : *this; }
VValueMultiple* VItemRef::GetNestedList() const { return GetList().GetSubList(fPosition); }
bool VItemRef::HasNested() const { return Innermost().GetNestedList() != nullptr; }

VItemRef& VItemRef::Reset(int32_t position, uint32_t mode) {
  fNested.reset();
  fPosition = 0;
  fDepth = 1;
  return Move(position, mode);
}

VItemRef& VItemRef::Move(int32_t n, uint32_t mode) {
  fOffEnd = false;
  if (fNested && IsForInnermost(mode)) {
    fNested->Move(n, mode);
    return *this;
  }
  switch (mode) {
    case kMoveToFlat:
    case kMoveInnerToFlat: MoveToFlat(n); break;
    case kMoveTo:
    case kMoveInnerTo:
      fNested.reset();
      Clamp(n);
      break;
    case kMoveNext: MoveNext(); break;
    case kMovePrevious: MovePrevious(); break;
    case kMoveNextSibling: Clamp(fPosition + 1); break;
    case kMovePreviousSibling: Clamp(fPosition - 1); break;
    case kMoveNextOrUp: MoveSiblingOrUp(mode, 1); break;
    case kMovePreviousOrUp: MoveSiblingOrUp(mode, -1); break;
    case kMoveInto: MoveInto(); break;
    case kMoveIntoLast: MoveIntoLast(); break;
    case kMoveOut: MoveOut(); break;
    case kMoveToFirst:
    case kMoveInnerToFirst:
      fNested.reset();
      fPosition = 1;
      break;
    case kMoveInnerToLast: fPosition = GetList().GetCount(); break;
  }
  return *this;
}

void VItemRef::Clamp(int32_t position) {
  // Position 9 of 4 becomes 4 and is off the end. In an empty list position 1 becomes 0, which is
  // off the end too.
  fPosition = std::min(std::max(position, 1), GetList().GetCount());
  fOffEnd = fPosition != position;
}

void VItemRef::MoveToFlat(int32_t n) {
  fNested.reset();
  int32_t left = n;  // elements still to pass, lists below not counted
  // Relies on ascending positions. Say element 2 of 3 carries 4 elements: n = 5 lies within 2 + 4,
  // so the list below is asked for 3; n = 7 passes it, left becomes 3, and element 3 is taken.
  for (const auto& [position, list] : GetList().fSubLists) {
    if (position >= left) break;
    const int32_t below = list->GetTotalCount();
    if (left <= position + below) {
      Clamp(position);
      MoveInto();
      if (fNested) fNested->MoveToFlat(left - position);
      fOffEnd = false;
      return;
    }
    left -= below;
  }
  Clamp(left);
}

void VItemRef::MoveNext() {
  if (fNested) {
    fNested->Move(0, kMoveNext);
  } else {
    MoveInto();
  }
  // Behind the last element below, or with nothing below, the walk goes on with the next sibling
  // here.
  if (fNested && !IsOffEnd()) return;
  fNested.reset();
  Clamp(fPosition + 1);
}

void VItemRef::MovePrevious() {
  if (fNested) {
    fNested->Move(0, kMovePrevious);
    if (IsOffEnd()) fNested.reset();  // back at the element that carries the list
    return;
  }
  Clamp(fPosition - 1);
  if (fOffEnd) return;
  MoveIntoLast();
  // MoveIntoLast marks an element without a list as off the end, but here that element is the
  // goal.
  fOffEnd = false;
}

void VItemRef::MoveSiblingOrUp(uint32_t mode, int32_t step) {
  if (fNested) {
    fNested->Move(0, mode);
    if (!IsOffEnd()) return;
    fNested.reset();
  }
  Clamp(fPosition + step);
}

void VItemRef::MoveInto() {
  VValueMultiple* below = GetNestedList();
  fNested = below ? below->NewItemRef(1, kMoveToFlat) : nullptr;
  if (fNested) {
    // Set before the new level goes deeper, since the level below it counts from this depth.
    fNested->fDepth = static_cast<int16_t>(fDepth + 1);
  } else {
    fOffEnd = true;
  }
}

void VItemRef::MoveIntoLast() {
  MoveInto();
  if (!fNested) return;
  fNested->Move(0, kMoveInnerToLast);
  fNested->MoveIntoLast();
  fNested->fOffEnd = false;
}

void VItemRef::MoveOut() {
  if (!fNested) {
    fOffEnd = true;
  } else if (fNested->fNested) {
    fNested->MoveOut();
  } else {
    fNested.reset();
  }
}

}  // namespace zv
