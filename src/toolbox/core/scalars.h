// Values of one datum: nothing, booleans, numbers, times and dates.
//
// A class whose name ends in InMem works on a datum that somebody else owns and that must outlive
// it: an element of an array, a field of a record. The class without the ending holds its own. A
// copy, also by assignment, takes the datum and leaves the null flag alone.
#pragma once

#include "toolbox/core/value.h"

namespace zv {

class VEmpty final : public VValueSingle {
 public:
  std::unique_ptr<VValue> Clone() const override { return std::make_unique<VEmpty>(); }
  int32_t GetKind() const override { return kEmptyValue; }
  bool IsComparable() const override { return false; }
  void SetNull(bool, int32_t = kCurrentElement) override {}
  bool IsNull(int32_t = kCurrentElement) const override { return true; }
  int32_t CompareTo(const VValue&, bool = false, int32_t = kCurrentElement) const override {
    return kNotComparable;
  }
  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;
};

template <class T>
class DatumInMem : public VValueSingle {
 public:
  using Datum = T;

  DatumInMem& operator=(const DatumInMem& source) {
    *fDatum = *source.fDatum;
    return *this;
  }
  const Datum& GetDatum() const { return *fDatum; }

  bool IsComparable() const override { return true; }
  void Clear(int32_t index = kCurrentElement) override;
  const char* ReadFromPtr(const char* bytes, int32_t index = kCurrentElement) override;
  char* WriteToPtr(char* bytes, int32_t index = kCurrentElement) const override;
  int32_t GetDataSize() const override { return sizeof(Datum); }

 protected:
  DatumInMem(Datum& datum, bool clear) : fDatum(&datum) {
    if (clear) datum = {};
  }
  DatumInMem(const DatumInMem&) = delete;

  void Set(const Datum& datum) {
    *fDatum = datum;
    SetNull(false);
  }
  Datum& Data() const { return *fDatum; }

 private:
  Datum* fDatum;
};

// Booleans, whole numbers and reals. A real becomes a whole number by cutting its fraction, and the
// nearest limit where it is out of range; a long becomes a word by its low 16 bits.
template <class Number>
class NumberInMem : public DatumInMem<Number> {
 public:
  NumberInMem(Number& datum, bool clear) : DatumInMem<Number>(datum, clear) {}
  using DatumInMem<Number>::operator=;

  std::unique_ptr<VValue> Clone() const override;
  int32_t GetKind() const override;
  bool IsNumeric() const override { return !std::is_same_v<Number, bool>; }

  bool GetBoolean(int32_t index = kCurrentElement) const override;
  int16_t GetWord(int32_t index = kCurrentElement) const override;
  int32_t GetLong(int32_t index = kCurrentElement) const override;
  int64_t GetLong64(int32_t index = kCurrentElement) const override;
  int32_t GetTime(int32_t index = kCurrentElement) const override;
  double GetReal(int32_t index = kCurrentElement) const override;
  void GetString(VString& text, const VValue* format = nullptr,
                 int32_t index = kCurrentElement) const override;

  void FromBoolean(bool value, int32_t index = kCurrentElement) override;
  void FromWord(int16_t value, int32_t index = kCurrentElement) override;
  void FromLong(int32_t value, int32_t index = kCurrentElement) override;
  void FromLong64(int64_t value, int32_t index = kCurrentElement) override;
  void FromTime(int32_t seconds, int32_t index = kCurrentElement) override;
  void FromReal(double value, int32_t index = kCurrentElement) override;
  void FromString(const VString& text, int32_t index = kCurrentElement) override;

  void CopyTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void FromValue(const VValue& source, int32_t index = kCurrentElement) override;
  void ExportTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void ImportFrom(const VValue& source, int32_t index = kCurrentElement) override;
  int32_t CompareTo(const VValue& other, bool diacritical = false,
                    int32_t index = kCurrentElement) const override;

  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;
};
extern template class NumberInMem<bool>;
extern template class NumberInMem<int16_t>;
extern template class NumberInMem<int32_t>;
extern template class NumberInMem<double>;

// A time of day, or any number of seconds. It isn't a number for those who ask, but moves as one.
class VHourInMem : public NumberInMem<int32_t> {
 public:
  VHourInMem(int32_t& seconds, bool clear) : NumberInMem(seconds, clear) {}
  using NumberInMem::operator=;

  void SetToNow();
  int32_t GetHours() const { return GetDatum() / 3600; }
  int32_t GetMinutes() const { return GetDatum() / 60 % 60; }
  int32_t GetSeconds() const { return GetDatum() % 60; }
  // The other two parts stay; none of these changes the null flag.
  void SetHours(int32_t hours);
  void SetMinutes(int32_t minutes);
  void SetSeconds(int32_t seconds);
  void AddSeconds(int32_t seconds);  // past midnight goes on at 0
  int32_t* GetDataPtr() { return &Data(); }

  // "0000-00-00T01:02:05". Reading takes the time out of any text of this form.
  void ToISOText(VString& text) const;
  void FromISOText(const VString& text);

  std::unique_ptr<VValue> Clone() const override;
  int32_t GetKind() const override { return kTimeValue; }
  bool IsNumeric() const override { return false; }
  bool GetBoolean(int32_t = kCurrentElement) const override { return false; }
  void FromBoolean(bool, int32_t = kCurrentElement) override {}
  void GetString(VString& text, const VValue* format = nullptr,
                 int32_t index = kCurrentElement) const override;
  void FromString(const VString& text, int32_t index = kCurrentElement) override;
  void CopyTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void FromValue(const VValue& source, int32_t index = kCurrentElement) override;
  int32_t CompareTo(const VValue& other, bool diacritical = false,
                    int32_t index = kCurrentElement) const override;
};

// Days and months beyond their range carry over when a date is set: 32 January is 1 February. The
// date 0, 0, 0 is none and stays so.
class VDateInMem : public DatumInMem<DateRecord> {
 public:
  VDateInMem(DateRecord& date, bool clear) : DatumInMem(date, clear) {}
  using DatumInMem::operator=;

  void SetToToday();
  int16_t GetDay() const { return GetDatum().day; }
  int16_t GetMonth() const { return GetDatum().month; }
  int16_t GetYear() const { return GetDatum().year; }
  void SetDay(int16_t day) { Data().day = day; }  // as it is
  bool IsValid() const;
  int32_t GetDayOfWeek() const;  // 0 is Sunday

  // None of these changes the null flag.
  void AddToDate(int16_t years, int16_t months, int16_t days);
  void Normalize();
  // From the start of 1 January of year 0.
  int64_t ToSeconds() const;
  void FromSeconds(int64_t seconds);

  // -1, 0 or 1 as this date is earlier, the same or later.
  int32_t CompareDates(const DateRecord& other) const;
  bool EqualsRecord(const DateRecord& other) const { return GetDatum() == other; }
  bool DiffersRecord(const DateRecord& other) const { return !EqualsRecord(other); }
  bool Equals(const VDateInMem& other) const { return EqualsRecord(other.GetDatum()); }
  bool Differs(const VDateInMem& other) const { return !Equals(other); }

  // "2004-07-05T00:00:00". What is no date gives none.
  void ToISOText(VString& text) const;
  void FromISOText(const VString& text);

  std::unique_ptr<VValue> Clone() const override;
  int32_t GetKind() const override { return kDateValue; }
  DateRecord GetDate(int32_t = kCurrentElement) const override { return GetDatum(); }
  void GetString(VString& text, const VValue* format = nullptr,
                 int32_t index = kCurrentElement) const override;
  void FromDate(const DateRecord& date, int32_t index = kCurrentElement) override;
  void FromString(const VString& text, int32_t index = kCurrentElement) override;
  void CopyTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void FromValue(const VValue& source, int32_t index = kCurrentElement) override;
  int32_t CompareTo(const VValue& other, bool diacritical = false,
                    int32_t index = kCurrentElement) const override;

  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;
};

template <class InMem>
class OwnDatum final : public InMem {
 public:
  using Datum = typename InMem::Datum;

  explicit OwnDatum(const Datum& datum = {}) : InMem(fOwn, false), fOwn(datum) {}
  OwnDatum(const OwnDatum& source) : OwnDatum(source.fOwn) {}
  OwnDatum& operator=(const OwnDatum& source) {
    fOwn = source.fOwn;
    return *this;
  }
  using InMem::operator=;

 private:
  Datum fOwn;
};

using VBoolInMem = NumberInMem<bool>;
using VWordInMem = NumberInMem<int16_t>;
using VLongInMem = NumberInMem<int32_t>;
using VRealInMem = NumberInMem<double>;

using VBoolean = OwnDatum<VBoolInMem>;
using VWord = OwnDatum<VWordInMem>;
using VLong = OwnDatum<VLongInMem>;
using VReal = OwnDatum<VRealInMem>;
using VHour = OwnDatum<VHourInMem>;
using VDate = OwnDatum<VDateInMem>;

}  // namespace zv
