/*
 * Moves single data between memory, other values, text and streams. Overloads of Take, Give, Get
 * and Put pick the accessor by the type of the datum, so one template serves booleans, words,
 * longs and reals; times and dates override what differs for them. Set stores a datum and clears
 * the null flag. Data gives the bare datum, so a method that writes through it must settle the
 * flag itself or mean to leave it alone.
 */
#include "toolbox/core/scalars.h"

#include <cmath>
#include <cstring>
#include <type_traits>

#include "platform/base/numbers.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/string.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

// The result depends on the order of the cases. A real 0.5 is true as a boolean, as it is compared
// with 0 before any cutting, but 0 as a long. A real becomes a word by way of a long: 70000.9 is
// cut to 70000, whose low 16 bits are 4464.
template <class To, class From>
To Converted(From value) {
  if constexpr (std::is_same_v<To, bool>) {
    return value != 0;
  } else if constexpr (std::is_floating_point_v<From> && std::is_integral_v<To>) {
    return static_cast<To>(TruncToLong(value));
  } else {
    return static_cast<To>(value);
  }
}

// How each kind moves between values and how it is stored.

template <class Number>
constexpr ValueKind kKindOf = kBooleanValue;
// A kind without its own line here would report itself as a boolean, the default above.
template <>
constexpr ValueKind kKindOf<int16_t> = kWordValue;
template <>
constexpr ValueKind kKindOf<int32_t> = kLongValue;
template <>
constexpr ValueKind kKindOf<double> = kRealValue;

void Take(bool& number, const VValue& source) { number = source.GetBoolean(); }
void Take(int16_t& number, const VValue& source) { number = source.GetWord(); }
void Take(int32_t& number, const VValue& source) { number = source.GetLong(); }
void Take(double& number, const VValue& source) { number = source.GetReal(); }

void Give(bool number, VValue& destination) { destination.FromBoolean(number); }
void Give(int16_t number, VValue& destination) { destination.FromWord(number); }
void Give(int32_t number, VValue& destination) { destination.FromLong(number); }
void Give(double number, VValue& destination) { destination.FromReal(number); }

// Get and Put of one type must agree in width and order, or all that follows in the stream shifts.
// A boolean takes a whole short.
void Get(VStream& stream, bool& number) { number = stream.GetShort() != 0; }
void Get(VStream& stream, int16_t& number) { number = stream.GetShort(); }
void Get(VStream& stream, int32_t& number) { number = stream.GetLong(); }
void Get(VStream& stream, double& number) { number = stream.GetReal(); }
void Get(VStream& stream, DateRecord& date) {
  date.year = stream.GetShort();
  date.month = stream.GetShort();
  date.day = stream.GetShort();
}

void Put(VStream& stream, bool number) { stream.PutShort(number); }
void Put(VStream& stream, int16_t number) { stream.PutShort(number); }
void Put(VStream& stream, int32_t number) { stream.PutLong(number); }
void Put(VStream& stream, double number) { stream.PutReal(number); }
void Put(VStream& stream, const DateRecord& date) {
  stream.PutShort(date.year);
  stream.PutShort(date.month);
  stream.PutShort(date.day);
}

template <class Datum>
int32_t Read(VStream& stream, Datum& datum) {
  // Read into a local first, so that a stream error leaves the old datum untouched.
  Datum read;
  Get(stream, read);
  if (!stream.GetError()) datum = read;
  return stream.GetError();
}

int32_t FormatNumber(const VValue* format) { return format ? format->GetLong() : 0; }

}  // namespace

int32_t VEmpty::ReadFromStream(VStream& stream, int32_t) { return stream.GetError(); }

int32_t VEmpty::WriteToStream(VStream& stream, int32_t tag) const {
  // No datum follows the kind, so ReadFromStream has nothing to take.
  PutKind(stream, tag);
  return stream.GetError();
}

template <class Datum>
void DatumInMem<Datum>::Clear(int32_t) {
  // Gives 0, false or the date 0, 0, 0, and a value that is not null.
  Set({});
}

template <class Datum>
const char* DatumInMem<Datum>::ReadFromPtr(const char* bytes, int32_t) {
  // A byte other than 0 or 1 is no valid bool, so it is compared, not copied.
  if constexpr (std::is_same_v<Datum, bool>) {
    *fDatum = *bytes != 0;
  } else {
    // The bytes may lie at any address, even one not aligned for the datum.
    std::memcpy(fDatum, bytes, sizeof(Datum));
  }
  SetNull(false);
  return bytes + sizeof(Datum);
}

template <class Datum>
char* DatumInMem<Datum>::WriteToPtr(char* bytes, int32_t) const {
  // The null flag isn't written, and ReadFromPtr clears it: a null value comes back as its bare
  // datum.
  std::memcpy(bytes, fDatum, sizeof(Datum));
  return bytes + sizeof(Datum);
}

template <class Number>
std::unique_ptr<VValue> NumberInMem<Number>::Clone() const {
  // The clone owns a copy of the datum; the null flag doesn't go with it.
  return std::make_unique<OwnDatum<NumberInMem>>(this->GetDatum());
}

template <class Number>
int32_t NumberInMem<Number>::GetKind() const {
  return kKindOf<Number>;
}

template <class Number>
bool NumberInMem<Number>::GetBoolean(int32_t) const {
  return Converted<bool>(this->GetDatum());
}
template <class Number>
int16_t NumberInMem<Number>::GetWord(int32_t) const {
  return Converted<int16_t>(this->GetDatum());
}
template <class Number>
int32_t NumberInMem<Number>::GetLong(int32_t) const {
  return Converted<int32_t>(this->GetDatum());
}
template <class Number>
int32_t NumberInMem<Number>::GetTime(int32_t) const {
  return Converted<int32_t>(this->GetDatum());
}
template <class Number>
int64_t NumberInMem<Number>::GetLong64(int32_t) const {
  // Converted would send a real through TruncToLong, which is meant for the range of a long; 3e9
  // needs the wider way.
  if constexpr (std::is_floating_point_v<Number>) {
    return int64::FromReal(std::trunc(this->GetDatum()));
  } else {
    return this->GetDatum();
  }
}
template <class Number>
double NumberInMem<Number>::GetReal(int32_t) const {
  return this->GetDatum();
}

template <class Number>
void NumberInMem<Number>::GetString(VString& text, const VValue* format, int32_t) const {
  // The plain text is made first, then the format reworks it in place.
  Give(this->GetDatum(), text);
  if (!format) return;
  if constexpr (std::is_same_v<Number, bool>) {
    text.ApplyTextFormat(*format);
  } else {
    text.ApplyNumberFormat(*format);
  }
}

template <class Number>
void NumberInMem<Number>::FromBoolean(bool value, int32_t) {
  this->Set(value);
}
template <class Number>
void NumberInMem<Number>::FromWord(int16_t value, int32_t) {
  this->Set(Converted<Number>(value));
}
template <class Number>
void NumberInMem<Number>::FromLong(int32_t value, int32_t) {
  this->Set(Converted<Number>(value));
}
template <class Number>
void NumberInMem<Number>::FromLong64(int64_t value, int32_t) {
  this->Set(Converted<Number>(value));
}
template <class Number>
void NumberInMem<Number>::FromTime(int32_t seconds, int32_t) {
  this->Set(Converted<Number>(seconds));
}
template <class Number>
void NumberInMem<Number>::FromReal(double value, int32_t) {
  this->Set(Converted<Number>(value));
}

// A boolean reads also what a null text says.
template <class Number>
void NumberInMem<Number>::FromString(const VString& text, int32_t) {
  this->SetNull(text.IsNull());
  // For the other kinds a null text leaves the old number in place beneath the null flag.
  if (std::is_same_v<Number, bool> || !text.IsNull()) Take(this->Data(), text);
}

template <class Number>
void NumberInMem<Number>::CopyTo(VValue& destination, int32_t) const {
  // Hands over the number alone; a destination that needs the null flag too must use FromValue.
  Give(this->GetDatum(), destination);
}

template <class Number>
void NumberInMem<Number>::FromValue(const VValue& source, int32_t) {
  // The number is taken even from a null source, unlike in ImportFrom, which then keeps the old
  // one.
  Take(this->Data(), source);
  this->SetNull(source.IsNull());
}

template <class Number>
void NumberInMem<Number>::ExportTo(VValue& destination, int32_t) const {
  // A boolean travels as the long 1 or 0, and ImportFrom reads it back as a long.
  if constexpr (std::is_same_v<Number, bool>) {
    destination.FromLong(this->GetDatum());
  } else {
    Give(this->GetDatum(), destination);
  }
}

template <class Number>
void NumberInMem<Number>::ImportFrom(const VValue& source, int32_t) {
  this->SetNull(source.IsNull());
  if (source.IsNull()) return;
  if constexpr (std::is_same_v<Number, bool>) {
    this->Data() = source.GetLong() != 0;
  } else {
    Take(this->Data(), source);
  }
}

template <class Number>
int32_t NumberInMem<Number>::CompareTo(const VValue& other, bool, int32_t) const {
  // The other value is read as a long because GetWord could wrap it: 65537 would become 1 and
  // equal the word 1.
  if constexpr (std::is_same_v<Number, int16_t>) {
    return OrderOf<int32_t>(this->GetDatum(), other.GetLong());
  } else {
    // The comparison is made in the kind of this number: a long 2 meets a real 2.5 as 2.
    Number number;
    Take(number, other);
    return OrderOf(this->GetDatum(), number);
  }
}

template <class Number>
int32_t NumberInMem<Number>::ReadFromStream(VStream& stream, int32_t) {
  return Read(stream, this->Data());
}

template <class Number>
int32_t NumberInMem<Number>::WriteToStream(VStream& stream, int32_t tag) const {
  // ReadFromStream doesn't take back what PutKind writes; the stream must already stand at the
  // datum.
  this->PutKind(stream, tag);
  Put(stream, this->GetDatum());
  return stream.GetError();
}

// The inherited Clone would make a plain long, which no longer knows that it is a time.
std::unique_ptr<VValue> VHourInMem::Clone() const { return std::make_unique<VHour>(GetDatum()); }

void VHourInMem::GetString(VString& text, const VValue* format, int32_t) const {
  text.FromTimeFormatted(GetDatum(), FormatNumber(format));
}

void VHourInMem::FromString(const VString& text, int32_t) {
  PStr<81> characters;
  text.ToPString(characters);
  int32_t seconds;
  ParseTime(characters, seconds);
  Set(seconds);
}

// Tells the destination that this is a time. ExportTo is inherited and still gives the seconds as
// a long.
void VHourInMem::CopyTo(VValue& destination, int32_t) const { destination.FromTime(GetDatum()); }

void VHourInMem::FromValue(const VValue& source, int32_t) {
  Data() = source.GetTime();
  SetNull(source.IsNull());
}

int32_t VHourInMem::CompareTo(const VValue& other, bool, int32_t) const {
  return OrderOf(GetDatum(), other.GetTime());
}

std::unique_ptr<VValue> VDateInMem::Clone() const { return std::make_unique<VDate>(GetDatum()); }

void VDateInMem::GetString(VString& text, const VValue* format, int32_t) const {
  text.FromDateFormatted(GetDatum(), FormatNumber(format));
}

void VDateInMem::FromDate(const DateRecord& date, int32_t) {
  // Set comes first, as Normalize works on the stored date.
  Set(date);
  Normalize();
}

void VDateInMem::FromString(const VString& text, int32_t) {
  SetNull(text.IsNull());
  // A null text leaves the old date in place; only the flag changes.
  if (!text.IsNull()) FromDate(text.GetDate());
}

void VDateInMem::CopyTo(VValue& destination, int32_t) const { destination.FromDate(GetDatum()); }

void VDateInMem::FromValue(const VValue& source, int32_t) {
  Data() = source.GetDate();
  SetNull(source.IsNull());
  // What a null source holds is copied as it is, without carrying days or months over.
  if (!source.IsNull()) Normalize();
}

int32_t VDateInMem::CompareTo(const VValue& other, bool, int32_t) const {
  return CompareDates(other.GetDate());
}

// A date from a stream isn't normalized: it stays as it was stored.
int32_t VDateInMem::ReadFromStream(VStream& stream, int32_t) { return Read(stream, Data()); }

int32_t VDateInMem::WriteToStream(VStream& stream, int32_t tag) const {
  PutKind(stream, tag);
  Put(stream, GetDatum());
  return stream.GetError();
}

// The template bodies stand in this source file, so other files rely on these instantiations, and
// a new kind needs its line here. DateRecord is listed apart because no NumberInMem is built on
// it.
template class DatumInMem<DateRecord>;
template class NumberInMem<bool>;
template class NumberInMem<int16_t>;
template class NumberInMem<int32_t>;
template class NumberInMem<double>;

}  // namespace zv
