// Whole numbers of up to 16 bytes.
#pragma once

#include "toolbox/core/value.h"

namespace zv {

// What is set or calculated wraps at the width. Setters leave the null flag alone; only texts and
// imported values change it.
class VBigLong : public VValueSingle {
 public:
  static constexpr int32_t kMaxWidth = 16;

  explicit VBigLong(int32_t width = kMaxWidth, int64_t value = 0) : fWidth(width) { Set(value); }

  // As wide as the wider of the two.
  static VBigLong Add(const VBigLong& a, const VBigLong& b);
  static VBigLong Subtract(const VBigLong& a, const VBigLong& b);
  static VBigLong Multiply(const VBigLong& a, const VBigLong& b);
  // Toward zero. By 0: -1, or 1 for a negative number.
  static VBigLong Divide(const VBigLong& a, const VBigLong& b);
  VBigLong Negated() const;
  void Negate() { Set(-fValue); }

  static bool IsGreater(const VBigLong& a, const VBigLong& b) { return a.fValue > b.fValue; }
  static bool IsLess(const VBigLong& a, const VBigLong& b) { return a.fValue < b.fValue; }

  std::unique_ptr<VValue> Clone() const override;  // with the null flag
  int32_t GetKind() const override { return kBigLongValue; }
  bool IsComparable() const override { return true; }
  bool IsNumeric() const override { return true; }

  // The lowest bytes; a boolean looks at four.
  bool GetBoolean(int32_t = kCurrentElement) const override { return GetLong() != 0; }
  int16_t GetWord(int32_t = kCurrentElement) const override { return static_cast<int16_t>(fValue); }
  int32_t GetLong(int32_t = kCurrentElement) const override { return static_cast<int32_t>(fValue); }
  int64_t GetLong64(int32_t = kCurrentElement) const override {
    return static_cast<int64_t>(fValue);
  }
  int32_t GetTime(int32_t = kCurrentElement) const override { return GetLong(); }
  double GetReal(int32_t = kCurrentElement) const override { return static_cast<double>(fValue); }
  void GetString(VString& text, const VValue* format = nullptr,
                 int32_t index = kCurrentElement) const override;

  void FromBoolean(bool value, int32_t = kCurrentElement) override { Set(value); }
  void FromWord(int16_t value, int32_t = kCurrentElement) override { Set(value); }
  void FromLong(int32_t value, int32_t = kCurrentElement) override { Set(value); }
  void FromLong64(int64_t value, int32_t = kCurrentElement) override { Set(value); }
  void FromReal(double value, int32_t index = kCurrentElement) override;
  // All digits in a row, whatever stands between them; a "-" anywhere makes the number negative.
  void FromString(const VString& text, int32_t index = kCurrentElement) override;

  void ExportTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void ImportFrom(const VValue& source, int32_t index = kCurrentElement) override;
  int32_t CompareTo(const VValue& other, bool diacritical = false,
                    int32_t index = kCurrentElement) const override;

  // The lowest byte first.
  const char* ReadFromPtr(const char* bytes, int32_t index = kCurrentElement) override;
  char* WriteToPtr(char* bytes, int32_t index = kCurrentElement) const override;
  int32_t GetDataSize() const override { return fWidth; }

 private:
  using Number = __int128;

  static VBigLong Result(const VBigLong& a, const VBigLong& b, Number value);
  void Set(Number value);

  int32_t fWidth;
  Number fValue = 0;
};

class VLong12 : public VBigLong {
 public:
  explicit VLong12(int32_t value = 0) : VBigLong(12, value) {}
};

class VLong16 : public VBigLong {
 public:
  explicit VLong16(int32_t value = 0) : VBigLong(16, value) {}
};

}  // namespace zv
