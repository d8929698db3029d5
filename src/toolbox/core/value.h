// Typed values: any value can be read as any kind, set from any kind, compared with any other and
// stored, so that controls, commands, preferences and data move values without knowing their kinds.
//
// The last argument of every operation names an element. Single values ignore it, so that a value
// and an array answer the same calls. Elements count from 1.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "toolbox/core/object.h"
#include "zvvalue.h"

// Day, month, year. All 0: no date.
inline bool operator==(const ZvDate& a, const ZvDate& b) {
  return a.day == b.day && a.month == b.month && a.year == b.year;
}

namespace zv {

class VItemRef;
class VString;

using DateRecord = ZvDate;

// Stored with the values. An array is 99 above its elements.
enum ValueKind : int32_t {
  kEmptyValue = 0,
  kBooleanValue = 1,
  kWordValue = 2,
  kLongValue = 3,
  kBigLongValue = 4,
  kRealValue = 5,
  kTimeValue = 6,  // seconds since midnight
  kDateValue = 7,
  kStringValue = 8,
  kBlobValue = 9,
  kPictureValue = 10,
  kPointerValue = 13,
  kArrayOfValues = 99,
};

constexpr int32_t kCurrentElement = -1;
constexpr int32_t kNotComparable = -1000;

// -1, 0 or 1 as the first is less, equal or greater; -1 when one of them is no number.
template <class T>
constexpr int32_t OrderOf(const T& a, const T& b) {
  return a == b ? 0 : a > b ? 1 : -1;
}

class VValue : public VObject {
 public:
  // A value of its own with the same datum. Null where a kind can't be copied.
  virtual std::unique_ptr<VValue> Clone() const = 0;

  virtual int32_t GetKind() const = 0;
  virtual bool IsArray() const { return false; }
  virtual bool IsNumeric() const { return false; }
  virtual bool IsComparable() const = 0;  // whether CompareTo orders this kind

  // A null value has no meaningful datum. Setters end that, transfers copy it from their source,
  // getters answer the datum whatever it says.
  virtual void SetNull(bool null, int32_t index = kCurrentElement);
  virtual bool IsNull(int32_t index = kCurrentElement) const;
  // Zero, or the empty text; not null.
  virtual void Clear(int32_t index = kCurrentElement);

  // What can't be read as a kind gives its zero value.
  virtual bool GetBoolean(int32_t index = kCurrentElement) const;
  virtual int16_t GetWord(int32_t index = kCurrentElement) const;
  virtual int32_t GetLong(int32_t index = kCurrentElement) const;
  virtual int64_t GetLong64(int32_t index = kCurrentElement) const;
  virtual int32_t GetTime(int32_t index = kCurrentElement) const;
  virtual double GetReal(int32_t index = kCurrentElement) const;
  virtual DateRecord GetDate(int32_t index = kCurrentElement) const;
  // The text as users read it. The format is a display pattern for numbers, booleans and strings, a
  // format number for dates and times.
  virtual void GetString(VString& text, const VValue* format = nullptr,
                         int32_t index = kCurrentElement) const;

  // What a kind can't take changes nothing.
  virtual void FromBoolean(bool value, int32_t index = kCurrentElement);
  virtual void FromWord(int16_t value, int32_t index = kCurrentElement);
  virtual void FromLong(int32_t value, int32_t index = kCurrentElement);
  virtual void FromLong64(int64_t value, int32_t index = kCurrentElement);
  virtual void FromTime(int32_t seconds, int32_t index = kCurrentElement);
  virtual void FromReal(double value, int32_t index = kCurrentElement);
  virtual void FromDate(const DateRecord& date, int32_t index = kCurrentElement);
  virtual void FromString(const VString& text, int32_t index = kCurrentElement);

  // Between any two kinds, by the meaning of this value's kind: a time goes as a time.
  virtual void CopyTo(VValue& destination, int32_t index = kCurrentElement) const;
  virtual void FromValue(const VValue& source, int32_t index = kCurrentElement);
  // The same by the stored form: a time goes as a number. Arrays move their elements so.
  virtual void ExportTo(VValue& destination, int32_t index = kCurrentElement) const;
  virtual void ImportFrom(const VValue& source, int32_t index = kCurrentElement);

  // -1, 0 or 1 as this value is less, equal or greater; kNotComparable. `diacritical`: texts that
  // differ in case or accents alone differ.
  virtual int32_t CompareTo(const VValue& other, bool diacritical = false,
                            int32_t index = kCurrentElement) const = 0;
  bool LessThan(const VValue& other) const { return CompareTo(other) == -1; }
  bool LessOrEqual(const VValue& other) const { return CompareTo(other) <= 0; }

  // The raw datum, GetDataSize bytes in native order. Both answer the address behind it.
  virtual const char* ReadFromPtr(const char* bytes, int32_t index = kCurrentElement);
  virtual char* WriteToPtr(char* bytes, int32_t index = kCurrentElement) const;
  virtual int32_t GetDataSize() const { return 0; }

  // Not null. Kinds that can't be made alone give an empty value.
  static std::unique_ptr<VValue> NewValueOfKind(int32_t kind);

 protected:
  // For WriteToStream: the kind comes first when the tag asks for it.
  void PutKind(VStream& stream, int32_t tag) const;

 private:
  bool fIsNull = false;
};

class VValueSingle : public VValue {};

// Values with elements: arrays and lists. An element may carry a list of its own, so that lists
// form trees, which item references walk.
class VValueMultiple : public VValue {
 public:
  ~VValueMultiple() override;

  virtual int32_t GetCount() const = 0;
  int32_t GetTotalCount() const;  // with all elements of the lists below

  // A cursor on this list, see VItemRef::Move for the modes. Null: this kind has none.
  std::unique_ptr<VItemRef> NewItemRef(int32_t position, int32_t mode);

  // The list that an element carries, or null.
  VValueMultiple* GetSubList(int32_t position) const;
  void SetSubList(int32_t position, std::unique_ptr<VValueMultiple> list);

  std::unique_ptr<VValue> Clone() const override;  // null
  bool IsComparable() const override { return false; }
  int32_t GetKind() const override { return kEmptyValue; }
  int32_t CompareTo(const VValue&, bool = false, int32_t = kCurrentElement) const override {
    return kNotComparable;
  }

 protected:
  VValueMultiple();
  VValueMultiple(const VValueMultiple& other);  // without the lists of its elements
  VValueMultiple& operator=(const VValueMultiple& other);

 private:
  friend class VItemRef;
  struct SubList {
    int32_t position;
    std::unique_ptr<VValueMultiple> list;
  };

  virtual std::unique_ptr<VItemRef> CreateItemRef();  // not yet positioned

  std::vector<SubList> fSubLists;  // by position
};

}  // namespace zv
