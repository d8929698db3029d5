#include "toolbox/core/value_array.h"

#include "toolbox/core/string.h"

namespace zv {

VArrayValue::VArrayValue(const VArrayValue& source) : VValueMultiple() {
  CopyStateFrom(source);
  fCurrent = fCount;
  fSorted = source.fSorted;
}

void VArrayValue::CopyStateFrom(const VArrayValue& source) {
  fCount = source.fCount;
  fCurrent = source.fCurrent;
  fInOrder = source.fInOrder;
}

void VArrayValue::SetCount(int32_t count, bool force) {
  count = std::max(count, 0);
  if (count == fCount) return;
  if ((force || count > Capacity()) && !SetCapacity(count)) return;
  if (count > fCount) fInOrder = false;
  fCount = count;
  fCurrent = std::min(fCurrent, count);
}

VArrayValue& VArrayValue::SetCurrent(int32_t index) {
  fCurrent = std::clamp(index, 0, fCount);
  return *this;
}

bool VArrayValue::HasElement(int32_t& index) const {
  if (index == kCurrentElement) index = fCurrent;
  return index >= 1 && index <= fCount;
}

void VArrayValue::InsertElements(int32_t position, int32_t n, bool keepOrder) {
  const int32_t before = fCount;
  if (position < 1 || position > before + 1 || n < 1 || n > INT32_MAX - before) return;
  SetCapacity(before);  // so that no old elements come back
  SetCount(before + n);
  if (fCount == before) return;
  MoveElements(position, position + n, before - position + 1);
  ElementsChanged(!keepOrder);
}

void VArrayValue::DeleteElements(int32_t position, int32_t n) {
  if (position < 1 || position > fCount || n < 1) return;
  n = std::min(n, fCount - position + 1);
  const bool wasInOrder = fInOrder;
  MoveElements(position + n, position, fCount - position - n + 1);
  SetCount(fCount - n, true);
  fInOrder = wasInOrder;
}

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
  fInOrder = false;
  if (resort && fSorted) Sort();
}

void VArrayValue::SetSorted(bool sorted) {
  if (sorted == fSorted) return;
  fSorted = sorted;
  if (sorted) Sort();
}

void VArrayValue::Sort(bool descending) {
  const Group alone{this};
  const Group& group = fGroup ? *fGroup : alone;
  const bool fitTogether =
      std::ranges::all_of(group, [&](VArrayValue* linked) { return linked->fCount == fCount; });
  if (!fitTogether) return;

  const std::vector<int32_t> order = SortedOrder(descending);
  if (!order.empty()) {
    for (VArrayValue* linked : group) linked->Reorder(order);
    const auto current = std::ranges::find(order, fCurrent - 1);
    if (current != order.end()) fCurrent = static_cast<int32_t>(current - order.begin()) + 1;
  }
  fInOrder = !descending;
}

void VArrayValue::SetLinkedArrays(VArrayValue* other) {
  if (other == this) return;
  if (fGroup) {
    std::erase(*fGroup, this);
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
  if (IsNumeric() && GetElementKind() != kTimeValue) {
    if (!text.IsEmpty()) text.ApplyNumberFormat(*format);
  } else {
    text.ApplyTextFormat(*format);
  }
}

}  // namespace zv
