/*
 * Manages the count, the current element and the order of an array, and leaves storage, moving and
 * comparing to methods that work on the elements themselves. Indexes count from 1, while the
 * sorting code uses places from 0. A change is noted in fStray as no stray, the index of one
 * stray, or many, and Sort uses that to do nothing, move one element or reorder them all. Linked
 * arrays share a group and are rearranged together, so that their elements keep belonging to each
 * other.
 */
#include "toolbox/core/value_array.h"

#include <numeric>
#include <ranges>

#include "toolbox/core/string.h"

namespace zv {
namespace {

// The place of an element after another one, or it itself, has moved.
int32_t AfterMove(int32_t place, int32_t from, int32_t to) {
  if (place == from) return to;
  if (from < place && place <= to) return place - 1;
  return to <= place && place < from ? place + 1 : place;
}

}  // namespace

// The copy makes its last element the current one, whatever the source had, and joins no group of
// linked arrays.
VArrayValue::VArrayValue(const VArrayValue& source) : VValueMultiple() {
  CopyStateFrom(source);
  fCurrent = fCount;
  fSorted = source.fSorted;
}

void VArrayValue::CopyStateFrom(const VArrayValue& source) {
  fCount = source.fCount;
  fCurrent = source.fCurrent;
  fStray = source.fStray;
}

void VArrayValue::SetCount(int32_t count, bool force) {
  count = std::max(count, 0);
  if (count == fCount) return;
  // With `force` the capacity follows the count downwards too. If it can't be set, the count stays
  // as it was, which is how InsertElements notices the failure.
  if ((force || count > Capacity()) && !SetCapacity(count)) return;
  if (count > fCount) fStray = kManyStrays;
  fCount = count;
  fCurrent = std::min(fCurrent, count);
}

VArrayValue& VArrayValue::SetCurrent(int32_t index) {
  // 0 means that no element is current.
  fCurrent = std::clamp(index, 0, fCount);
  return *this;
}

// Replaces kCurrentElement in the caller's variable by the real index, so the caller can use it
// directly after a true answer.
bool VArrayValue::HasElement(int32_t& index) const {
  if (index == kCurrentElement) index = fCurrent;
  return index >= 1 && index <= fCount;
}

void VArrayValue::InsertElements(int32_t position, int32_t n, bool keepOrder) {
  const int32_t before = fCount;
  // A position one behind the last appends. The last test keeps the new count from overflowing.
  if (position < 1 || position > before + 1 || n < 1 || n > INT32_MAX - before) return;
  SetCapacity(before);  // so that no old elements come back
  SetCount(before + n);
  if (fCount == before) return;
  // Opens the gap: with 5 elements, inserting 2 at 3 moves the three elements 3 to 5 to 5 to 7.
  MoveElements(position, position + n, before - position + 1);
  ElementsChanged(!keepOrder);
}

void VArrayValue::DeleteElements(int32_t position, int32_t n) {
  if (position < 1 || position > fCount || n < 1) return;
  n = std::min(n, fCount - position + 1);
  const int32_t stray = fStray;
  // Closes the gap before the count shrinks. Deleting 2 of 5 elements at 2 moves elements 4 and 5
  // to 2 and 3.
  MoveElements(position + n, position, fCount - position - n + 1);
  SetCount(fCount - n, true);
  // Removing elements can't disturb an order. A single stray may have moved or gone, though, so
  // its index no longer holds.
  fStray = stray == kNoStray ? kNoStray : kManyStrays;
}

// Empties the whole array whatever the index; an empty array is left alone.
void VArrayValue::Clear(int32_t) { DeleteElements(1, fCount); }

int32_t VArrayValue::AppendBoolean(bool value, bool withLinked) {
  return AppendBy(withLinked, [&](int32_t index) { FromBoolean(value, index); });
}
int32_t VArrayValue::AppendWord(int16_t value, bool withLinked) {
  return AppendBy(withLinked, [&](int32_t index) { FromWord(value, index); });
}
int32_t VArrayValue::AppendLong(int32_t value, bool withLinked) {
  return AppendBy(withLinked, [&](int32_t index) { FromLong(value, index); });
}
int32_t VArrayValue::AppendTime(int32_t seconds, bool withLinked) {
  return AppendBy(withLinked, [&](int32_t index) { FromTime(seconds, index); });
}
int32_t VArrayValue::AppendDate(const DateRecord& date, bool withLinked) {
  return AppendBy(withLinked, [&](int32_t index) { FromDate(date, index); });
}
int32_t VArrayValue::AppendString(const VString& text, bool withLinked) {
  return AppendBy(withLinked, [&](int32_t index) { FromString(text, index); });
}

void VArrayValue::ElementsChanged(bool resort) {
  fStray = kManyStrays;
  if (resort && fSorted) Sort();
}

void VArrayValue::ElementChanged(int32_t index, bool resort) {
  // A second change to the same element still leaves one stray. Changing 4 and then 7 makes it
  // many, and the next Sort reorders everything.
  fStray = fStray == kNoStray || fStray == index ? index : kManyStrays;
  if (resort && fSorted) Sort();
}

void VArrayValue::SetSorted(bool sorted) {
  if (sorted == fSorted) return;
  // Switching off keeps fStray up to date, so switching on again costs nothing if no element has
  // changed.
  fSorted = sorted;
  if (sorted) Sort();
}

// Equal elements stay in their order.
std::vector<int32_t> VArrayValue::SortedOrder(bool descending) const {
  const auto isBefore = [&](int32_t a, int32_t b) {
    // Descending swaps the operands instead of reversing the result, which would turn equal
    // elements around.
    return (descending ? CompareElements(b, a) : CompareElements(a, b)) < 0;
  };
  std::vector<int32_t> order(fCount);
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, isBefore);
  return order;
}

// Among the others, which are in order.
int32_t VArrayValue::PlaceInOrder(int32_t place) const {
  const auto before = std::views::iota(0, place), behind = std::views::iota(place + 1, fCount);
  const auto firstAbove = std::ranges::partition_point(
      before, [&](int32_t other) { return CompareElements(other, place) <= 0; });
  if (firstAbove != before.end()) return *firstAbove;
  const auto firstNotBelow = std::ranges::partition_point(
      behind, [&](int32_t other) { return CompareElements(other, place) < 0; });
  return place + static_cast<int32_t>(firstNotBelow - behind.begin());
}

void VArrayValue::Sort(bool descending) {
  const Group alone{this};
  const Group& group = fGroup ? *fGroup : alone;
  const bool fitTogether =
      std::ranges::all_of(group, [&](VArrayValue* linked) { return linked->fCount == fCount; });
  // Arrays of different lengths can't be rearranged together. fStray is kept, so a later Sort
  // makes up for it.
  if (!fitTogether) return;

  if (fStray > kNoStray && !descending) {  // a search by halves finds its place
    const int32_t from = fStray - 1, to = PlaceInOrder(from);
    if (from != to) {
      for (VArrayValue* linked : group) linked->MoveElement(from, to);
      // Without a current element the place is -1, which no move touches, and the result is 0
      // again.
      fCurrent = AfterMove(fCurrent - 1, from, to) + 1;
    }
  } else if (fStray != kNoStray || descending) {
    const std::vector<int32_t> order = SortedOrder(descending);
    for (VArrayValue* linked : group) linked->Reorder(order);
    // The order holds old places, so the position where the current one is found is its new place.
    // With the order 2, 0, 1, current element 1 becomes 2.
    const auto current = std::ranges::find(order, fCurrent - 1);
    if (current != order.end()) fCurrent = static_cast<int32_t>(current - order.begin()) + 1;
  }
  // The order kept up is ascending, so after a descending sort the next one has to start afresh.
  fStray = descending ? kManyStrays : kNoStray;
}

void VArrayValue::SetLinkedArrays(VArrayValue* other) {
  if (other == this) return;
  if (fGroup) {
    std::erase(*fGroup, this);
    // A group of one is dissolved. The vector survives this line because this array still holds
    // it.
    if (fGroup->size() == 1) fGroup->front()->fGroup = nullptr;
    fGroup = nullptr;
  }
  if (!other) return;
  if (!other->fGroup) other->fGroup = std::make_shared<Group>(1, other);
  fGroup = other->fGroup;
  fGroup->push_back(this);
}

void VArrayValue::GetString(VString& text, const VValue* format, int32_t index) const {
  CopyTo(text, index);
  if (!format) return;
  // Times count as numeric but take a text format. An empty text gets no number format and stays
  // empty.
  if (IsNumeric() && GetElementKind() != kTimeValue) {
    if (!text.IsEmpty()) text.ApplyNumberFormat(*format);
  } else {
    text.ApplyTextFormat(*format);
  }
}

}  // namespace zv
