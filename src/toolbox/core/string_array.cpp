// Arrays of strings.

#include "toolbox/core/array_kinds.h"
#include "toolbox/core/bisection.h"
#include "toolbox/core/resource_source.h"
#include "toolbox/core/stream.h"

namespace zv {
namespace {

constexpr int32_t kAbsentElement = "NULL"_4;  // stored in place of a string's kind

using Element = OwnedElement<VString>;

// Absent elements come first. The wildcard has no place in an order.
int32_t Compare(const VString* a, const VString* b) {
  // Two absent elements give 0 - 0 = 0, an absent one against a present one 0 - 1 = -1, so a null
  // pointer is settled here and not followed below.
  if (!a || !b) return (a != nullptr) - (b != nullptr);
  return a->CompareNoWildcard(*b);
}

bool EndsWithWildcard(const VString& text) {
  const StringConverter& converter = DefaultConverter();
  return converter.WildcardEnabled() && text.GetCharAt(text.GetLength()) == converter.Wildcard();
}

// An absent element counts as -1, before any text: the two "before" modes find it, a search for
// the same text doesn't, even for an empty one. An unknown mode accepts the element.
bool Matches(const VString* element, const VString& text, int32_t mode) {
  const int32_t order = element ? element->Compare(text) : -1;
  switch (mode) {
    case kFindSameText: return order == 0;
    case kFindTextAfter: return order > 0;
    case kFindTextAtOrAfter: return order >= 0;
    case kFindTextBefore: return order < 0;
    case kFindTextAtOrBefore: return order <= 0;
    default: return true;
  }
}

}  // namespace

// Indexes count from 1 here, while fElements counts from 0. The array keeps ownership of the
// result; null stands for an absent element as well as for an index HasElement refuses.
const VString* VArrayString::GetAt(int32_t index) const {
  return HasElement(index) ? fElements[index - 1].object.get() : nullptr;
}

// The array takes the text over, and null makes the element absent. With an index that doesn't
// exist the text is destroyed on return.
void VArrayString::SetAt(std::unique_ptr<VString> text, int32_t index) {
  if (!HasElement(index)) return;
  fElements[index - 1] = std::move(text);
  ElementChanged(index, false);
}

int32_t VArrayString::AppendObject(std::unique_ptr<VString> text, bool withLinked) {
  return AppendBy(withLinked, [&](int32_t index) { SetAt(std::move(text), index); });
}

void VArrayString::LoadFromResource(ResourceSource& file, int16_t id) {
  // Without this the list would be added behind the elements already there, as LoadFromStringList
  // does by itself.
  SetCount(0);
  LoadFromStringList(file, id);
}

void VArrayString::LoadFromStringList(ResourceSource& file, int16_t id) {
  file.AppendStringList(id, *this);
}

int32_t VArrayString::Find(const VString& text, int32_t start, bool forward, int32_t mode) const {
  if (start < 1 || start > GetCount()) return kNotFound;
  // Halving gives any equal element and can't start in the middle, so it is used only for a
  // forward search of the whole array for the same text. The order of the elements ignores
  // wildcards, so a pattern that ends with one needs the loop.
  const bool isAnyEqual = start == 1 && forward && mode == kFindSameText;
  if (IsInOrder() && isAnyEqual && !EndsWithWildcard(text)) return BinarySearch(text);
  for (int32_t i = start; i >= 1 && i <= GetCount(); i += forward ? 1 : -1) {
    if (Matches(fElements[i - 1].object.get(), text, mode)) return i;
  }
  return kNotFound;
}

// Needs an array sorted by the same Compare that CompareElements uses. Bisect works with places
// from 0, so a hit at place 4 is returned as 5.
int32_t VArrayString::BinarySearch(const VString& text) const {
  const OrderedPlace place =
      Bisect(GetCount(), [&](int32_t i) { return Compare(fElements[i].object.get(), &text); });
  return place.found ? place.index + 1 : kNotFound;
}

int32_t VArrayString::FindValue(const VValue& value, int32_t start, bool forward,
                                int32_t mode) const {
  VText text;
  value.GetString(text);
  return Find(text, start, forward, mode);
}

// Takes places from 0, unlike GetAt, and doesn't check them.
int32_t VArrayString::CompareElements(int32_t a, int32_t b) const {
  return Compare(fElements[a].object.get(), fElements[b].object.get());
}

bool VArrayString::GetBoolean(int32_t index) const {
  const VString* text = GetAt(index);
  return text && text->GetBoolean();
}
int16_t VArrayString::GetWord(int32_t index) const { return static_cast<int16_t>(GetLong(index)); }
int32_t VArrayString::GetLong(int32_t index) const {
  const VString* text = GetAt(index);
  return text ? text->GetLong() : 0;
}
int32_t VArrayString::GetTime(int32_t index) const {
  const VString* text = GetAt(index);
  return text ? text->GetTime() : 0;
}
double VArrayString::GetReal(int32_t index) const {
  const VString* text = GetAt(index);
  return text ? text->GetReal() : 0;
}
DateRecord VArrayString::GetDate(int32_t index) const {
  const VString* text = GetAt(index);
  return text ? text->GetDate() : DateRecord{};
}

// `New`: the class of an absent element, which never sorts the array again.
template <class New, class Set>
void VArrayString::Change(int32_t index, bool resort, Set set) {
  if (!HasElement(index)) return;
  std::unique_ptr<VString>& text = fElements[index - 1].object;
  // Has to be noted before the next line fills the gap, since a newly made element is reported
  // without a request to sort.
  const bool wasPresent = text != nullptr;
  if (!wasPresent) text = std::make_unique<New>();
  set(*text);
  ElementChanged(index, resort && wasPresent);
}

void VArrayString::FromBoolean(bool value, int32_t index) {
  Change<VStr<31>>(index, true, [=](VString& text) { text.FromBoolean(value); });
}
void VArrayString::FromWord(int16_t value, int32_t index) { FromLong(value, index); }
void VArrayString::FromLong(int32_t value, int32_t index) {
  Change<VStr<31>>(index, true, [=](VString& text) { text.FromLong(value); });
}
void VArrayString::FromReal(double value, int32_t index) {
  Change<VStr<80>>(index, true, [=](VString& text) { text.FromReal(value); });
}
void VArrayString::FromTime(int32_t seconds, int32_t index) {
  Change<VStr<80>>(index, false, [=](VString& text) { text.FromTime(seconds); });
}
void VArrayString::FromDate(const DateRecord& date, int32_t index) {
  Change<VStr<80>>(index, false, [&](VString& text) { text.FromDate(date); });
}
void VArrayString::ImportFrom(const VValue& source, int32_t index) {
  Change<VStr<80>>(index, false, [&](VString& text) { source.GetString(text); });
}
// Here the element converts the value itself, while in ImportFrom the source writes its text into
// the element. An absent element becomes a VText, not a VStr<80>.
void VArrayString::FromValue(const VValue& source, int32_t index) {
  Change<VText>(index, false, [&](VString& text) { text.FromValue(source); });
}

void VArrayString::FromString(const VString& text, int32_t index) {
  if (!HasElement(index)) return;
  Element& element = fElements[index - 1];
  // The object is kept if it has room for the whole text; otherwise a clone of the new one
  // replaces it. A text of 40 characters put into an element for 31 thus isn't cut.
  if (element.object && element.object->GetMaxLength() >= text.GetLength()) {
    element.object->FromString(text);
  } else {
    element.object.reset(static_cast<VString*>(text.Clone().release()));
  }
  ElementChanged(index, true);
}

void VArrayString::CopyTo(VValue& destination, int32_t index) const {
  const VString* text = GetAt(index);
  text ? destination.FromString(*text) : destination.Clear();
}

void VArrayString::ExportTo(VValue& destination, int32_t index) const {
  CopyTo(destination, index);
}

int32_t VArrayString::CompareTo(const VValue& other, bool diacritical, int32_t index) const {
  const VString* text = GetAt(index);
  if (!text) return -1;
  VText otherText;
  other.GetString(otherText);
  return text->Compare(otherText, diacritical);
}

// Writes the count, then for each element its kind and, if it is present, its text. ReadFromStream
// takes them back in this order, so the two must change together.
int32_t VArrayString::WriteToStream(VStream& stream, int32_t tag) const {
  PutKind(stream, tag);
  stream.PutLong(GetCount());
  for (int32_t i = 1; i <= GetCount(); ++i) {
    const VString* text = GetAt(i);
    stream.PutLong(text ? int32_t{text->GetStringKind()} : kAbsentElement);
    if (text) text->WriteToStream(stream);
  }
  return stream.GetError();
}

int32_t VArrayString::ReadFromStream(VStream& stream, int32_t) {
  const int32_t count = stream.GetLong();
  int32_t error = count < 0 ? kStoredArrayDamaged : stream.GetError();
  SetCount(0);
  while (!error && GetCount() < count) {
    const int32_t kind = stream.GetLong();
    std::unique_ptr<VString> text = VString::NewStringOfKind(kind);
    if (text) text->ReadFromStream(stream);  // an empty text is no failure
    // Getting no string is right for the absent mark; with another kind it means damage, as
    // nothing can read what follows.
    error = !text && kind != kAbsentElement ? kStoredArrayDamaged : stream.GetError();
    // An index beyond the count shows that the array didn't grow, so the memory error is taken.
    if (AppendObject(std::move(text), false) > GetCount()) error = gMemoryMgr.GetLastError();
  }
  // All or nothing: elements read before the error are dropped.
  if (error) SetCount(0);
  return error;
}

}  // namespace zv
