/*
 * Implements the arrays of numbers, booleans, times, dates and pictures: access by index,
 * conversion, searching, comparing and storing in streams. ScalarArray does the common work on
 * plain data, and NumberArray adds the conversions, which build a temporary Value, let it convert,
 * and pass its datum to Store. Store is where a single scalar is written and the base class told
 * of the change. Searching and sorting share Compare, so that bisection relies on the same order
 * that the elements were sorted by. Indices count from 1 except in CompareElements. Pictures are
 * owned objects and go their own way, without order or streams.
 */
#include "toolbox/core/array_kinds.h"

#include <cmath>

#include "toolbox/core/bisection.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/stream.h"

namespace zv {
namespace {

constexpr int32_t kChunk = 4096;  // elements read at once; a multiple of 8, so that bits fit

// What elements are ordered by. Reals that are no numbers come first.
template <class Number>
Number KeyOf(Number number) {
  return number;
}
auto KeyOf(const DateRecord& date) { return DateKey(date); }

// Below 0 when a comes first. A NaN is neither less than, equal to nor greater than anything,
// which would upset sorting and bisection, so it gets a fixed place: for NaN and 5.0 the result is
// 0 - 1 = -1, for two NaNs 0.
template <class Datum>
int32_t Compare(const Datum& a, const Datum& b) {
  if constexpr (std::is_same_v<Datum, double>) {
    if (std::isnan(a) || std::isnan(b)) return std::isnan(b) - std::isnan(a);
  }
  return OrderOf(KeyOf(a), KeyOf(b));
}

// The element stands on the left: kFindLess stops at an element below the value. A mode not listed
// fits any element, so the search ends where it starts.
template <class Key>
bool Matches(const Key& element, const Key& value, int32_t mode) {
  switch (mode) {
    case kFindEqual: return element == value;
    case kFindLess: return element < value;
    case kFindLessOrEqual: return element <= value;
    case kFindGreater: return element > value;
    case kFindGreaterOrEqual: return element >= value;
    default: return true;
  }
}

// The element type picks the overload. Each of these has a GetElements below that must read the
// same fields in the same order, or stored arrays become unreadable.
void PutElements(VStream& stream, const int16_t* words, int32_t n) {
  stream.PutWordArray(words, n);
}
void PutElements(VStream& stream, const int32_t* longs, int32_t n) {
  stream.PutLongArray(longs, n);
}
void PutElements(VStream& stream, const double* reals, int32_t n) { stream.PutRealArray(reals, n); }
void PutElements(VStream& stream, const DateRecord* dates, int32_t n) {
  for (const DateRecord& date : std::span(dates, n)) {
    // Written field by field, so the stored form doesn't depend on how DateRecord is laid out in
    // memory.
    const int16_t fields[] = {date.day, date.month, date.year};
    stream.PutWordArray(fields, 3);
  }
}

void GetElements(VStream& stream, int16_t* words, int32_t n) { stream.GetWordArray(words, n); }
void GetElements(VStream& stream, int32_t* longs, int32_t n) { stream.GetLongArray(longs, n); }
void GetElements(VStream& stream, double* reals, int32_t n) { stream.GetRealArray(reals, n); }
void GetElements(VStream& stream, DateRecord* dates, int32_t n) {
  for (DateRecord& date : std::span(dates, n)) {
    date.day = stream.GetShort();
    date.month = stream.GetShort();
    date.year = stream.GetShort();
  }
}

// Eight to a byte, the lowest bit first.
template <class Bits>
void PutBits(VStream& stream, const Bits& bits, int32_t n) {
  // Ten booleans take two bytes, the second with its upper six bits 0. True, false, true gives 1 +
  // 4 = 5.
  for (int32_t i = 0; i < n; i += 8) {
    uint8_t byte = 0;
    for (int32_t bit = 0; bit < std::min(8, n - i); ++bit) byte |= bits[i + bit] << bit;
    stream.PutByte(byte);
  }
}

// Fills the places from `from` up to, but without, `to`. Each call starts with a new byte, so when
// an array is read in several calls, all but the last must cover a multiple of 8 bits.
template <class Bits>
void GetBits(VStream& stream, Bits& bits, int32_t from, int32_t to) {
  for (int32_t i = from; i < to; i += 8) {
    const uint8_t byte = stream.GetByte();
    for (int32_t bit = 0; bit < std::min(8, to - i); ++bit) bits[i + bit] = byte >> bit & 1;
  }
}

}  // namespace

template <class Value>
Value ScalarArray<Value>::Element(int32_t index) const {
  return Value(this->HasElement(index) ? Datum(this->fElements[index - 1]) : Datum{});
}

// An index without an element is ignored silently. ElementChanged must come after the assignment,
// since it deals with the new content; numbers pass true for resort, dates false.
template <class Value>
void ScalarArray<Value>::Store(int32_t index, const Datum& datum, bool resort) {
  if (!this->HasElement(index)) return;
  this->fElements[index - 1] = datum;
  this->ElementChanged(index, resort);
}

template <class Value>
int32_t ScalarArray<Value>::Find(const Datum& value, int32_t start, bool forward,
                                 int32_t mode) const {
  // This also covers the empty array, where no start is valid.
  if (start < 1 || start > this->GetCount()) return kNotFound;
  // Bisection looks at the whole array and only for equality, so any other start, direction or
  // mode takes the loop below.
  if (this->IsInOrder() && start == 1 && forward && mode == kFindEqual) return BinarySearch(value);
  // For 16-bit words the direction is ignored. A search backwards from 5 looks at 5, 4, 3, 2, 1.
  const int32_t step = forward || std::is_same_v<Datum, int16_t> ? 1 : -1;
  for (int32_t i = start; i >= 1 && i <= this->GetCount(); i += step) {
    if (Matches(KeyOf(Datum(this->fElements[i - 1])), KeyOf(value), mode)) return i;
  }
  return kNotFound;
}

template <class Value>
int32_t ScalarArray<Value>::BinarySearch(const Datum& value) const {
  const OrderedPlace place = Bisect(
      this->GetCount(), [&](int32_t i) { return Compare<Datum>(this->fElements[i], value); });
  // Bisect counts from 0, callers from 1: a hit at place 2 is element 3.
  return place.found ? place.index + 1 : kNotFound;
}

template <class Value>
int32_t ScalarArray<Value>::FindValue(const VValue& value, int32_t start, bool forward,
                                      int32_t mode) const {
  // The value is first converted to the class of the elements, so both sides are compared as the
  // same type.
  Value wanted;
  wanted.FromValue(value);
  return Find(wanted.GetDatum(), start, forward, mode);
}

// Unlike in the other methods, a and b count from 0 and aren't checked.
template <class Value>
int32_t ScalarArray<Value>::CompareElements(int32_t a, int32_t b) const {
  return Compare<Datum>(this->fElements[a], this->fElements[b]);
}

template <class Value>
void ScalarArray<Value>::CopyTo(VValue& destination, int32_t index) const {
  // A missing element clears the destination, instead of giving it the zero that Element would
  // answer.
  this->HasElement(index) ? Element(index).CopyTo(destination) : destination.Clear();
}

template <class Value>
void ScalarArray<Value>::ExportTo(VValue& destination, int32_t index) const {
  this->HasElement(index) ? Element(index).ExportTo(destination) : destination.Clear();
}

template <class Value>
int32_t ScalarArray<Value>::CompareTo(const VValue& other, bool diacritical, int32_t index) const {
  // Without a check here, a missing element compares as zero.
  return Element(index).CompareTo(other, diacritical);
}

template <class Value>
int32_t ScalarArray<Value>::WriteToStream(VStream& stream, int32_t tag) const {
  const int32_t count = this->GetCount();
  // The order is kind, count, elements. ReadFromStream starts at the count, so the kind must have
  // been read before it is called.
  this->PutKind(stream, tag);
  stream.PutLong(count);
  if constexpr (std::is_same_v<Datum, bool>) {
    PutBits(stream, this->fElements, count);
  } else {
    PutElements(stream, this->fElements.data(), count);
  }
  return stream.GetError();
}

// Grows as the elements arrive, whatever count the stream claims.
template <class Value>
int32_t ScalarArray<Value>::ReadFromStream(VStream& stream, int32_t) {
  const int32_t count = stream.GetLong();
  this->SetCount(0, true);
  if (count < 0) return kStoredArrayDamaged;
  while (this->GetCount() < count && !stream.GetError()) {
    const int32_t before = this->GetCount();
    // A count of 10000 is read in rounds of 4096, 4096 and 1808. A damaged count thus costs at
    // most one round of memory beyond what the stream really holds.
    const int32_t now = std::min(count - before, kChunk);
    this->SetCount(before + now);
    // The array couldn't grow. Reading on would write behind its end; the elements of earlier
    // rounds stay.
    if (this->GetCount() == before) return gMemoryMgr.GetLastError();
    if constexpr (std::is_same_v<Datum, bool>) {
      GetBits(stream, this->fElements, before, before + now);
    } else {
      GetElements(stream, this->fElements.data() + before, now);
    }
  }
  // After a stream error the last round may be partly filled, so nothing is kept.
  if (stream.GetError()) this->SetCount(0, true);
  return stream.GetError();
}

template <class Value>
void NumberArray<Value>::SetFromBlock(const Number* block, int32_t n) {
  this->SetCount(n, true);
  // If the array didn't get its n elements, nothing is copied, as the block would run past the
  // end.
  if (this->GetCount() != n) return;
  std::copy_n(block, n, this->fElements.begin());
  this->ElementsChanged(true);
}

template <class Value>
bool NumberArray<Value>::GetBoolean(int32_t index) const {
  // Asks for the real, not the long, so that a fraction such as 0.5 counts as true.
  return GetReal(index) != 0;
}
template <class Value>
int16_t NumberArray<Value>::GetWord(int32_t index) const {
  return this->Element(index).GetWord();
}
template <class Value>
int32_t NumberArray<Value>::GetLong(int32_t index) const {
  return this->Element(index).GetLong();
}
template <class Value>
int32_t NumberArray<Value>::GetTime(int32_t index) const {
  return this->Element(index).GetTime();
}
template <class Value>
double NumberArray<Value>::GetReal(int32_t index) const {
  return this->Element(index).GetReal();
}

template <class Value>
void NumberArray<Value>::FromBoolean(bool value, int32_t index) {
  // True becomes 1. Booleans, words and times all fit into a long, so FromLong does the conversion
  // for them.
  FromLong(value, index);
}
template <class Value>
void NumberArray<Value>::FromWord(int16_t value, int32_t index) {
  FromLong(value, index);
}
template <class Value>
void NumberArray<Value>::FromTime(int32_t seconds, int32_t index) {
  FromLong(seconds, index);
}

template <class Value>
void NumberArray<Value>::FromLong(int32_t value, int32_t index) {
  Value element;
  element.FromLong(value);
  this->Store(index, element.GetDatum(), true);
}

template <class Value>
void NumberArray<Value>::FromReal(double value, int32_t index) {
  Value element;
  element.FromReal(value);
  this->Store(index, element.GetDatum(), true);
}

template <class Value>
void NumberArray<Value>::FromValue(const VValue& source, int32_t index) {
  Value element;
  element.FromValue(source);
  this->Store(index, element.GetDatum(), true);
}

template <class Value>
void NumberArray<Value>::FromString(const VString& text, int32_t index) {
  FromValue(text, index);
}
template <class Value>
void NumberArray<Value>::ImportFrom(const VValue& source, int32_t index) {
  FromValue(source, index);
}

// The bodies of the templates are in this file, so an array of another value class needs its own
// line here, or it won't link.
template class ScalarArray<VBoolean>;  // bases aren't made with what derives from them
template class ScalarArray<VWord>;
template class ScalarArray<VLong>;
template class ScalarArray<VReal>;
template class ScalarArray<VHour>;
template class NumberArray<VBoolean>;
template class NumberArray<VWord>;
template class NumberArray<VLong>;
template class NumberArray<VReal>;
template class NumberArray<VHour>;
template class ScalarArray<VDate>;

void VArrayBoolean::GetString(VString& text, const VValue*, int32_t) const { text.Clear(); }

void VArrayBoolean::ImportFrom(const VValue& source, int32_t index) {
  // Goes by the source's whole number, where the other number arrays use FromValue: 7 gives true.
  FromBoolean(source.GetLong() != 0, index);
}

DateRecord VArrayDate::GetDate(int32_t index) const { return Element(index).GetDatum(); }
// Without sorting again, the date stays at the index it was given.
void VArrayDate::FromDate(const DateRecord& date, int32_t index) { Store(index, date, false); }
void VArrayDate::FromString(const VString& text, int32_t index) { FromDate(text.GetDate(), index); }
void VArrayDate::FromValue(const VValue& source, int32_t index) {
  FromDate(source.GetDate(), index);
}

VValue* VArrayImage::GetAt(int32_t index) const {
  return HasElement(index) ? fElements[index - 1].object.get() : nullptr;
}

void VArrayImage::SetAt(std::unique_ptr<VValue> picture, int32_t index) {
  // The array takes over the picture and deletes the one it replaces. If there is no such element,
  // the new picture is deleted when the call ends.
  if (HasElement(index)) fElements[index - 1] = std::move(picture);
}

void VArrayImage::CopyTo(VValue& destination, int32_t index) const {
  const VValue* picture = GetAt(index);
  picture ? destination.FromValue(*picture) : destination.Clear();
}

void VArrayImage::FromValue(const VValue& source, int32_t index) {
  // The array gets a copy, and the source stays with the caller. A source of another kind leaves
  // the element empty.
  SetAt(source.GetKind() == kPictureValue ? source.Clone() : nullptr, index);
}

}  // namespace zv
