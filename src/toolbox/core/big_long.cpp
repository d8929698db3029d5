/*
 * Keeps whole numbers in 128 bits and wraps them to a width given in bytes. Arithmetic, setters,
 * texts, imports and raw bytes all hand their outcome to Set, so fValue is at all times
 * sign-extended from its width, and comparing, printing and exporting can use it directly.
 */
#include "toolbox/core/big_long.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "toolbox/core/string.h"

namespace zv {

void VBigLong::Set(Number value) {
  const int32_t unused = 8 * (kMaxWidth - fWidth);
  // At width 12, unused is 32: 2^95 goes up to the top bit and comes back as -2^95.
  fValue = value << unused >> unused;  // the sign comes from the highest byte in use
}

VBigLong VBigLong::Result(const VBigLong& a, const VBigLong& b, Number value) {
  VBigLong result(std::max(a.fWidth, b.fWidth));
  result.Set(value);
  return result;
}

VBigLong VBigLong::Add(const VBigLong& a, const VBigLong& b) {
  return Result(a, b, a.fValue + b.fValue);
}
VBigLong VBigLong::Subtract(const VBigLong& a, const VBigLong& b) {
  return Result(a, b, a.fValue - b.fValue);
}
VBigLong VBigLong::Multiply(const VBigLong& a, const VBigLong& b) {
  return Result(a, b, a.fValue * b.fValue);
}

VBigLong VBigLong::Divide(const VBigLong& a, const VBigLong& b) {
  if (b.fValue == 0) return Result(a, b, a.fValue < 0 ? 1 : -1);
  // The lowest number has no counterpart: it stays as it is.
  return Result(a, b, b.fValue == -1 ? -a.fValue : a.fValue / b.fValue);
}

VBigLong VBigLong::Negated() const { return Result(*this, *this, -fValue); }

std::unique_ptr<VValue> VBigLong::Clone() const {
  auto copy = std::make_unique<VBigLong>(fWidth);
  // A null original passes on its flag only, and the copy's number stays 0.
  copy->ImportFrom(*this);
  return copy;
}

void VBigLong::GetString(VString& text, const VValue* format, int32_t) const {
  std::string digits;
  unsigned __int128 rest = fValue;
  // Negated without a sign, because the lowest number, -2^127, has no positive counterpart in
  // Number.
  if (fValue < 0) rest = -rest;
  // The loop runs at least once, so 0 gives "0". Digits come lowest first: -120 is gathered as
  // "021-" and then reversed.
  do {
    digits += static_cast<char>('0' + static_cast<int>(rest % 10));
    rest /= 10;
  } while (rest > 0);
  if (fValue < 0) digits += '-';
  std::ranges::reverse(digits);
  text.FromPString(digits);
  if (format) text.ApplyNumberFormat(*format);
}

void VBigLong::FromReal(double value, int32_t) {
  const double limit = std::ldexp(1.0, 8 * fWidth - 1);
  // Casting a real that doesn't fit is undefined, so such values end at the nearest limit: at
  // width 12, -2^95 or 2^95 - 1. A NaN fails both comparisons and gives the lowest number.
  if (std::fabs(value) < limit) {
    Set(static_cast<Number>(value));
  } else {
    const Number lowest = static_cast<Number>(-1) << (8 * fWidth - 1);
    Set(value > 0 ? ~lowest : lowest);
  }
}

void VBigLong::FromString(const VString& text, int32_t) {
  SetNull(text.IsNull());
  if (text.IsNull()) return;
  const UniView characters(text);
  Number value = 0;
  bool isNegative = false;
  for (const UniChar c : std::u16string_view(characters)) {
    if (c == '-') isNegative = true;
    // Separators are skipped, decimal ones too: "12.50" becomes 1250.
    if (c >= '0' && c <= '9') value = value * 10 + (c - '0');
  }
  Set(isNegative ? -value : value);
}

void VBigLong::ExportTo(VValue& destination, int32_t) const {
  if (destination.GetKind() == kBigLongValue) {
    static_cast<VBigLong&>(destination).Set(fValue);
  } else {
    destination.FromLong64(GetLong64());
  }
}

void VBigLong::ImportFrom(const VValue& source, int32_t) {
  SetNull(source.IsNull());
  if (source.IsNull()) return;
  if (source.GetKind() == kBigLongValue) {
    Set(static_cast<const VBigLong&>(source).fValue);
  } else {
    Set(source.GetLong64());
  }
}

int32_t VBigLong::CompareTo(const VValue& other, bool, int32_t) const {
  // The helper has the full 16 bytes, so a wider number isn't cut to this one's width before
  // comparing.
  VBigLong number;
  other.ExportTo(number);
  return OrderOf(fValue, number.fValue);
}

const char* VBigLong::ReadFromPtr(const char* bytes, int32_t) {
  Number value = 0;
  std::memcpy(&value, bytes, fWidth);
  // The bytes above the width are still 0 here; Set extends the sign. Twelve bytes of FF become
  // -1.
  Set(value);
  return bytes + fWidth;
}

char* VBigLong::WriteToPtr(char* bytes, int32_t) const {
  std::memcpy(bytes, &fValue, fWidth);
  return bytes + fWidth;
}

}  // namespace zv
