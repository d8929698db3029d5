#include "toolbox/containers/indexed_list.h"

#include <limits>
#include <vector>

#include "toolbox/core/memory.h"

namespace zv {

// In the lowest level the slots hold objects, above it pages. Empty pages don't exist.
struct VIndexedList::Page {
  void* slots[256];
  int32_t used;

  Page* Below(int slot) const { return static_cast<Page*>(slots[slot]); }
  VObject* ObjectAt(int slot) const { return static_cast<VObject*>(slots[slot]); }
};

namespace {

constexpr int32_t kMaxIndex = std::numeric_limits<int32_t>::max();
constexpr int kLastSlot = 255;

constexpr int SlotAt(uint32_t position, int shift) { return position >> shift & kLastSlot; }

constexpr int TopShiftFor(uint32_t maxIndex) {
  int shift = 0;
  while (shift < 24 && maxIndex >> shift > kLastSlot) shift += 8;
  return shift;
}

}  // namespace

VIndexedList::VIndexedList(uint32_t maxIndex) : fTopShift(TopShiftFor(maxIndex)) {}

VIndexedList::VIndexedList(const VIndexedList& other)
    : VValueMultiple(other), fTopShift(other.fTopShift) {
  for (Place place = other.FindFirst(); place.object; place = other.FindNext(place.index + 1))
    SetAt(place.object, place.index);
}

VIndexedList::~VIndexedList() { RemoveAll(true); }

int32_t VIndexedList::GetCapacity() const { return fTopShift == 24 ? kMaxIndex : 256 << fTopShift; }

VObject* VIndexedList::GetAt(int32_t index) const {
  if (index < 1 || index > GetCapacity()) return nullptr;
  const auto position = static_cast<uint32_t>(index) - 1;
  const Page* page = fRoot;
  for (int shift = fTopShift; page && shift > 0; shift -= 8)
    page = page->Below(SlotAt(position, shift));
  return page ? page->ObjectAt(SlotAt(position, 0)) : nullptr;
}

void VIndexedList::SetAt(VObject* object, int32_t index) {
  if (index < 1 || (!object && index > GetCapacity())) return;
  if (index > GetCapacity()) SetMaxIndex(index);
  fRoot = Store(fRoot, fTopShift, static_cast<uint32_t>(index) - 1, object);
}

// Answers the page, which may be new or, when it has become empty, gone.
VIndexedList::Page* VIndexedList::Store(Page* page, int shift, uint32_t position, VObject* object) {
  if (!page) {
    if (object) page = reinterpret_cast<Page*>(gMemoryMgr.NewPtrClear(sizeof(Page)).release());
    if (!page) return nullptr;
  }
  void*& slot = page->slots[SlotAt(position, shift)];
  const bool wasUsed = slot;
  slot = shift == 0 ? static_cast<void*>(object)
                    : Store(static_cast<Page*>(slot), shift - 8, position, object);
  const int change = (slot != nullptr) - wasUsed;
  page->used += change;
  if (shift == 0) fCount += change;
  if (page->used > 0) return page;
  DisposePtr(reinterpret_cast<char*>(page));
  return nullptr;
}

void VIndexedList::Remove(int32_t index, bool keep) {
  VObject* object = GetAt(index);
  SetAt(nullptr, index);
  if (!keep) delete object;
}

void VIndexedList::RemoveAll(bool keep) {
  while (fRoot) Remove(FindFirst().index, keep);
}

std::vector<VIndexedList::Place> VIndexedList::TakeAll() {
  std::vector<Place> all;
  for (Place place = FindFirst(); place.object; place = FindNext(place.index + 1))
    all.push_back(place);
  RemoveAll(true);
  return all;
}

void VIndexedList::InsertGap(int32_t at, int32_t n) {
  const int32_t last = FindLast().index;
  if (n <= 0 || last < at || last > kMaxIndex - n) return;
  for (const Place& place : TakeAll())
    SetAt(place.object, place.index < at ? place.index : place.index + n);
}

void VIndexedList::RemoveRange(int32_t at, int32_t n, bool keep) {
  if (at < 1 || n <= 0) return;
  const int64_t end = int64_t{at} + n;
  for (Place place = FindNext(at); place.object && place.index < end; place = FindNext(at))
    Remove(place.index, keep);
  for (const Place& place : TakeAll())
    SetAt(place.object, place.index < end ? place.index : place.index - n);
}

void VIndexedList::SetMaxIndex(uint32_t maxIndex) {
  const std::vector<Place> all = TakeAll();
  fTopShift = TopShiftFor(maxIndex);
  for (const Place& place : all) SetAt(place.object, place.index);
}

VIndexedList::Place VIndexedList::FindNext(int32_t index) const {
  if (!fRoot || index < 1 || index > GetCapacity()) return {};
  return FirstIn(*fRoot, fTopShift, static_cast<uint32_t>(index) - 1);
}

VIndexedList::Place VIndexedList::FindLast() const {
  return fRoot ? LastIn(*fRoot, fTopShift) : Place();
}

VIndexedList::Place VIndexedList::FirstIn(const Page& page, int shift, uint32_t position) {
  for (int slot = SlotAt(position, shift); slot <= kLastSlot; ++slot, position = 0) {
    if (!page.slots[slot]) continue;
    if (shift == 0) return {page.ObjectAt(slot), slot + 1};
    const Place below = FirstIn(*page.Below(slot), shift - 8, position);
    if (below.object) return {below.object, below.index + (slot << shift)};
  }
  return {};
}

VIndexedList::Place VIndexedList::LastIn(const Page& page, int shift) {
  int slot = kLastSlot;
  while (!page.slots[slot]) --slot;
  if (shift == 0) return {page.ObjectAt(slot), slot + 1};
  const Place below = LastIn(*page.Below(slot), shift - 8);
  return {below.object, below.index + (slot << shift)};
}

void VIndexedIterator::Attach(const VIndexedList* list) {
  fList = list;
  fIndex = list ? -1 : 0;
}

VObject* VIndexedIterator::Next() {
  if (fIndex == 0 || fList->IsEmpty()) return nullptr;
  const VIndexedList::Place place = fList->FindNext(fIndex < 0 ? 1 : fIndex + 1);
  fIndex = place.index;
  return place.object;
}

}  // namespace zv
