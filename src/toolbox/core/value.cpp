/*
 * Supplies the behaviour that a kind of value inherits where it overrides nothing: getters give
 * zero values, and setters change nothing. It also makes values from their stored kind numbers and
 * keeps the lists that elements of a VValueMultiple carry. Those lists stand in a vector ordered
 * by position with at most one for each position, which the searches by halves rely on.
 */
#include "toolbox/core/value.h"

#include <algorithm>

#include "toolbox/core/array_kinds.h"
#include "toolbox/core/big_long.h"
#include "toolbox/core/item_ref.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/string.h"

namespace zv {

// Only the flag changes; the datum stays as it was. One flag serves the whole value, so the index
// goes unused.
void VValue::SetNull(bool null, int32_t) { fIsNull = null; }
bool VValue::IsNull(int32_t) const { return fIsNull; }
void VValue::Clear(int32_t) {}

bool VValue::GetBoolean(int32_t) const { return false; }
int16_t VValue::GetWord(int32_t) const { return 0; }
int32_t VValue::GetLong(int32_t) const { return 0; }
int64_t VValue::GetLong64(int32_t) const { return 0; }
int32_t VValue::GetTime(int32_t) const { return 0; }
double VValue::GetReal(int32_t) const { return 0; }
DateRecord VValue::GetDate(int32_t) const { return {}; }
void VValue::GetString(VString& text, const VValue*, int32_t) const { text.Clear(); }

void VValue::FromBoolean(bool, int32_t) {}
void VValue::FromWord(int16_t, int32_t) {}
void VValue::FromLong(int32_t, int32_t) {}
void VValue::FromLong64(int64_t, int32_t) {}
void VValue::FromTime(int32_t, int32_t) {}
void VValue::FromReal(double, int32_t) {}
void VValue::FromDate(const DateRecord&, int32_t) {}
void VValue::FromString(const VString&, int32_t) {}

// A kind without a transfer of its own empties the destination, so that no old datum is left there
// looking like a copy.
void VValue::CopyTo(VValue& destination, int32_t) const { destination.Clear(); }
void VValue::FromValue(const VValue&, int32_t) {}
// Hands the work to the destination, so a kind that overrides only FromValue can already receive
// exports.
void VValue::ExportTo(VValue& destination, int32_t) const { destination.FromValue(*this); }
void VValue::ImportFrom(const VValue&, int32_t) {}

// Both answer the address they were given, which agrees with a data size of 0. A kind that
// overrides one of the three must keep them in step, or values read in a row will shift.
const char* VValue::ReadFromPtr(const char* bytes, int32_t) { return bytes; }
char* VValue::WriteToPtr(char* bytes, int32_t) const { return bytes; }

// An array's number is 99 plus that of its elements: 100 makes an array of booleans, 107 one of
// strings. Kinds without a case, such as arrays of big longs (103), blobs and pictures, end as
// VEmpty.
std::unique_ptr<VValue> VValue::NewValueOfKind(int32_t kind) {
  switch (kind) {
    case kBooleanValue: return std::make_unique<VBoolean>();
    case kWordValue: return std::make_unique<VWord>();
    case kLongValue: return std::make_unique<VLong>();
    case kBigLongValue: return std::make_unique<VBigLong>();
    case kRealValue: return std::make_unique<VReal>();
    case kTimeValue: return std::make_unique<VHour>(-1);
    case kDateValue: return std::make_unique<VDate>();
    case kStringValue: return std::make_unique<VStr<255>>();
    case kArrayOfValues + kBooleanValue: return std::make_unique<VArrayBoolean>();
    case kArrayOfValues + kWordValue: return std::make_unique<VArrayWord>();
    case kArrayOfValues + kLongValue: return std::make_unique<VArrayLong>();
    case kArrayOfValues + kRealValue: return std::make_unique<VArrayReal>();
    case kArrayOfValues + kTimeValue: return std::make_unique<VArrayHour>();
    case kArrayOfValues + kDateValue: return std::make_unique<VArrayDate>();
    case kArrayOfValues + kStringValue: return std::make_unique<VArrayString>();
    default: return std::make_unique<VEmpty>();
  }
}

void VValue::PutKind(VStream& stream, int32_t tag) const {
  if (tag == kWithValueKind) stream.PutLong(GetKind());
}

VValueMultiple::VValueMultiple() = default;
VValueMultiple::~VValueMultiple() = default;
VValueMultiple::VValueMultiple(const VValueMultiple& other) : VValue(other) {}

// The lists below are owned and aren't copied; the assigned value keeps those it already had.
VValueMultiple& VValueMultiple::operator=(const VValueMultiple& other) {
  VValue::operator=(other);
  return *this;
}

std::unique_ptr<VValue> VValueMultiple::Clone() const { return nullptr; }
std::unique_ptr<VItemRef> VValueMultiple::CreateItemRef() { return nullptr; }

// Goes down through all levels. Three elements, one of which carries a list of two, give 5.
int32_t VValueMultiple::GetTotalCount() const {
  int32_t total = GetCount();
  for (const SubList& below : fSubLists) total += below.list->GetTotalCount();
  return total;
}

std::unique_ptr<VItemRef> VValueMultiple::NewItemRef(int32_t position, int32_t mode) {
  std::unique_ptr<VItemRef> made = CreateItemRef();
  if (made) made->Reset(position, mode);
  return made;
}

VValueMultiple* VValueMultiple::GetSubList(int32_t position) const {
  // The search finds the first position not below the one asked for, which may belong to a later
  // element; hence the second test.
  const auto found = std::ranges::lower_bound(fSubLists, position, {}, &SubList::position);
  return found != fSubLists.end() && found->position == position ? found->list.get() : nullptr;
}

void VValueMultiple::SetSubList(int32_t position, std::unique_ptr<VValueMultiple> list) {
  auto place = std::ranges::lower_bound(fSubLists, position, {}, &SubList::position);
  // Erasing destroys the old list and answers the place behind it, which is where the new one
  // belongs. With lists at 2, 5 and 9, replacing 5 inserts in front of 9. A null list only
  // removes.
  if (place != fSubLists.end() && place->position == position) place = fSubLists.erase(place);
  if (list) fSubLists.insert(place, {position, std::move(list)});
}

}  // namespace zv
