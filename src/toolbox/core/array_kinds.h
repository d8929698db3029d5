// The arrays of each kind of value.
#pragma once

#include "toolbox/core/scalars.h"
#include "toolbox/core/string.h"
#include "toolbox/core/value_array.h"

namespace zv {

class ResourceSource;

// Which element a search stops at. Mind that texts count the other way than everything else.
enum FindMode : int32_t {
  kFindEqual = 0,
  kFindLess = 1,
  kFindLessOrEqual = 2,
  kFindGreater = -1,
  kFindGreaterOrEqual = -2,
};
enum FindTextMode : int32_t {
  kFindSameText = 0,
  kFindTextAfter = 1,
  kFindTextAtOrAfter = 2,
  kFindTextBefore = -1,
  kFindTextAtOrBefore = -2,
};

// Elements that are what the value class holds.
template <class Value>
class ScalarArray : public ArrayOf<typename Value::Datum> {
 public:
  using Datum = typename Value::Datum;

  // From `start` on; in a sorted array, a search from the first element for an equal one may answer
  // any of several.
  int32_t Find(const Datum& value, int32_t start = 1, bool forward = true,
               int32_t mode = kFindEqual) const;
  int32_t BinarySearch(const Datum& value) const;  // only in an array that is in ascending order
  int32_t FindValue(const VValue& value, int32_t start = 1, bool forward = true,
                    int32_t mode = kFindEqual) const override;

  ValueKind GetElementKind() const override { return static_cast<ValueKind>(Value().GetKind()); }
  void CopyTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void ExportTo(VValue& destination, int32_t index = kCurrentElement) const override;
  int32_t CompareTo(const VValue& other, bool diacritical = false,
                    int32_t index = kCurrentElement) const override;

  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;

 protected:
  using ArrayOf<Datum>::ArrayOf;
  ScalarArray(const ScalarArray&) = default;

  Value Element(int32_t index) const;  // zero where there is none
  void Store(int32_t index, const Datum& datum, bool resort);

 private:
  int32_t CompareElements(int32_t a, int32_t b) const override;
};

template <class Value>
class NumberArray : public ScalarArray<Value> {
 public:
  using Number = typename Value::Datum;

  explicit NumberArray(int32_t count = 0) : ScalarArray<Value>(count) {}
  NumberArray(const NumberArray&) = default;
  std::unique_ptr<VValue> Clone() const override { return std::make_unique<NumberArray>(*this); }
  bool IsNumeric() const override { return !std::is_same_v<Number, bool>; }

  void SetFromBlock(const Number* block, int32_t n);  // all elements

  bool GetBoolean(int32_t index = kCurrentElement) const override;
  int16_t GetWord(int32_t index = kCurrentElement) const override;
  int32_t GetLong(int32_t index = kCurrentElement) const override;
  int32_t GetTime(int32_t index = kCurrentElement) const override;
  double GetReal(int32_t index = kCurrentElement) const override;

  void FromBoolean(bool value, int32_t index = kCurrentElement) override;
  void FromWord(int16_t value, int32_t index = kCurrentElement) override;
  void FromLong(int32_t value, int32_t index = kCurrentElement) override;
  void FromTime(int32_t seconds, int32_t index = kCurrentElement) override;
  void FromReal(double value, int32_t index = kCurrentElement) override;
  void FromString(const VString& text, int32_t index = kCurrentElement) override;
  void FromValue(const VValue& source, int32_t index = kCurrentElement) override;
  void ImportFrom(const VValue& source, int32_t index = kCurrentElement) override;
};
extern template class NumberArray<VBoolean>;
extern template class NumberArray<VWord>;
extern template class NumberArray<VLong>;
extern template class NumberArray<VReal>;
extern template class NumberArray<VHour>;

using VArrayWord = NumberArray<VWord>;  // always searched forwards
using VArrayLong = NumberArray<VLong>;
using VArrayReal = NumberArray<VReal>;
using VArrayHour = NumberArray<VHour>;

// Has no order and no text.
class VArrayBoolean final : public NumberArray<VBoolean> {
 public:
  using NumberArray::NumberArray;
  std::unique_ptr<VValue> Clone() const override { return std::make_unique<VArrayBoolean>(*this); }

  void GetString(VString& text, const VValue* format = nullptr,
                 int32_t index = kCurrentElement) const override;
  void ImportFrom(const VValue& source, int32_t index = kCurrentElement) override;

 private:
  int32_t CompareElements(int32_t, int32_t) const override { return 0; }
};

// Setters leave a sorted array as it is.
class VArrayDate final : public ScalarArray<VDate> {
 public:
  explicit VArrayDate(int32_t count = 0) : ScalarArray(count) {}
  VArrayDate(const VArrayDate&) = default;
  std::unique_ptr<VValue> Clone() const override { return std::make_unique<VArrayDate>(*this); }

  DateRecord GetDate(int32_t index = kCurrentElement) const override;
  void FromDate(const DateRecord& date, int32_t index = kCurrentElement) override;  // as it is
  void FromString(const VString& text, int32_t index = kCurrentElement) override;
  void FromValue(const VValue& source, int32_t index = kCurrentElement) override;
};

// An element that is an object of its own, or absent. A copy of the element has a copy of it.
template <class T>
struct OwnedElement {
  std::unique_ptr<T> object;

  OwnedElement() = default;
  OwnedElement(std::unique_ptr<T> made) : object(std::move(made)) {}
  OwnedElement(const OwnedElement& source)
      : object(source.object ? static_cast<T*>(source.object->Clone().release()) : nullptr) {}
  OwnedElement(OwnedElement&&) noexcept = default;
  OwnedElement& operator=(OwnedElement source) noexcept {
    object = std::move(source.object);
    return *this;
  }
};

// Strings of any class. Only what replaces a text or a number in it sorts a sorted array again.
class VArrayString final : public ArrayOf<OwnedElement<VString>> {
 public:
  explicit VArrayString(int32_t count = 0) : ArrayOf(count) {}
  VArrayString(const VArrayString&) = default;
  std::unique_ptr<VValue> Clone() const override { return std::make_unique<VArrayString>(*this); }
  ValueKind GetElementKind() const override { return kStringValue; }

  // The array keeps it; null where there is none. It is changed through the array, which knows
  // whether its elements are in order.
  const VString* GetAt(int32_t index = kCurrentElement) const;
  void SetAt(std::unique_ptr<VString> text, int32_t index);
  int32_t AppendObject(std::unique_ptr<VString> text, bool withLinked = true);

  // All texts of a 'STR#' list, in place of the elements or behind them.
  void LoadFromResource(ResourceSource& file, int16_t id);
  void LoadFromStringList(ResourceSource& file, int16_t id);

  // Case and accents don't count. A text that ends with the wildcard finds those that begin like
  // it.
  int32_t Find(const VString& text, int32_t start = 1, bool forward = true,
               int32_t mode = kFindSameText) const;
  int32_t BinarySearch(const VString& text) const;  // only in an array that is in ascending order
  int32_t FindValue(const VValue& value, int32_t start = 1, bool forward = true,
                    int32_t mode = kFindSameText) const override;

  bool GetBoolean(int32_t index = kCurrentElement) const override;
  int16_t GetWord(int32_t index = kCurrentElement) const override;
  int32_t GetLong(int32_t index = kCurrentElement) const override;
  int32_t GetTime(int32_t index = kCurrentElement) const override;
  double GetReal(int32_t index = kCurrentElement) const override;
  DateRecord GetDate(int32_t index = kCurrentElement) const override;

  // An absent element is made.
  void FromBoolean(bool value, int32_t index = kCurrentElement) override;
  void FromWord(int16_t value, int32_t index = kCurrentElement) override;
  void FromLong(int32_t value, int32_t index = kCurrentElement) override;
  void FromTime(int32_t seconds, int32_t index = kCurrentElement) override;
  void FromReal(double value, int32_t index = kCurrentElement) override;
  void FromDate(const DateRecord& date, int32_t index = kCurrentElement) override;
  // A text too long for the element replaces it by one of the text's own class.
  void FromString(const VString& text, int32_t index = kCurrentElement) override;
  void FromValue(const VValue& source, int32_t index = kCurrentElement) override;
  void ImportFrom(const VValue& source, int32_t index = kCurrentElement) override;

  void CopyTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void ExportTo(VValue& destination, int32_t index = kCurrentElement) const override;
  int32_t CompareTo(const VValue& other, bool diacritical = false,
                    int32_t index = kCurrentElement) const override;

  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;

 private:
  template <class New, class Set>
  void Change(int32_t index, bool resort, Set set);
  int32_t CompareElements(int32_t a, int32_t b) const override;
};

// Values of the kind kPictureValue. They have no order and can't be stored.
class VArrayImage final : public ArrayOf<OwnedElement<VValue>> {
 public:
  explicit VArrayImage(int32_t count = 0) : ArrayOf(count) {}
  VArrayImage(const VArrayImage&) = default;
  std::unique_ptr<VValue> Clone() const override { return std::make_unique<VArrayImage>(*this); }
  ValueKind GetElementKind() const override { return kPictureValue; }
  bool IsComparable() const override { return false; }

  // The array keeps it; null where there is none.
  VValue* GetAt(int32_t index = kCurrentElement) const;
  void SetAt(std::unique_ptr<VValue> picture, int32_t index);

  int32_t FindValue(const VValue&, int32_t = 1, bool = true, int32_t = 0) const override {
    return kNotFound;
  }
  void CopyTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void FromValue(const VValue& source, int32_t index = kCurrentElement) override;

 private:
  int32_t CompareElements(int32_t, int32_t) const override { return 0; }
};

}  // namespace zv
