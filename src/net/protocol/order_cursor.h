// Walks over data and reverses the bytes of its numbers where they lie.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "platform/base/types.h"
#include "toolbox/core/swap_templates.h"

namespace zv {

// Never leaves the data: the first step past its end is a fault that stays, and from then on
// nothing changes and numbers are 0.
class OrderCursor {
 public:
  // Incoming data is in the other order before, outgoing data afterwards. Numbers are answered in
  // ours in either case.
  OrderCursor(std::span<char> data, bool isIncoming) : fData(data), fIsIncoming(isIncoming) {}

  int16_t Short() { return Reverse<int16_t>(); }
  int32_t Long() { return Reverse<int32_t>(); }
  void Shorts(int32_t count) {
    for (; count > 0 && !fIsDamaged; --count) Short();
  }
  void Longs(int32_t count) {
    for (; count > 0 && !fIsDamaged; --count) Long();
  }
  uint8_t Byte() { return static_cast<uint8_t>(Has(1) ? fData[fPosition++] : 0); }
  void Skip(int64_t count) { Take(count); }
  std::span<char> Take(int64_t count) {
    if (count < 0 || !Has(count)) {
      fIsDamaged = true;
      return {};
    }
    const std::span<char> taken = fData.subspan(fPosition, static_cast<size_t>(count));
    fPosition += taken.size();
    return taken;
  }
  // By a template of "ByteSwap.txt".
  void Template(int32_t number) {
    int32_t covered = 0;
    const auto swap = fIsIncoming ? SwapDataByTemplate : SwapDataByTemplateOut;
    if (fIsDamaged || fPosition == fData.size()) return;
    if (swap(number, fData.subspan(fPosition), &covered) != 0) fIsDamaged = true;
    fPosition += static_cast<size_t>(covered);
  }

  // The next bytes as they are now.
  std::span<const char> Rest() const { return fData.subspan(fPosition); }
  int64_t Left() const { return static_cast<int64_t>(fData.size() - fPosition); }
  bool IsAtEnd() const { return Left() == 0; }
  bool HasMore() const { return !IsAtEnd() && !fIsDamaged; }
  void Fail() { fIsDamaged = true; }
  bool IsDamaged() const { return fIsDamaged; }
  bool IsIncoming() const { return fIsIncoming; }

 private:
  bool Has(int64_t count) {
    fIsDamaged |= count > Left();
    return !fIsDamaged;
  }

  template <class Number>
  Number Reverse() {
    using Stored = Field<Number, std::endian::big>;
    if (!Has(sizeof(Stored))) return 0;
    Stored& field = reinterpret_cast<Stored&>(fData[fPosition]);
    const Number before = field;
    std::ranges::reverse(field.b);
    fPosition += sizeof(Stored);
    return fIsIncoming ? Number{field} : before;
  }

  const std::span<char> fData;
  size_t fPosition = 0;
  const bool fIsIncoming;
  bool fIsDamaged = false;
};

constexpr int64_t RoundedUpToEven(int64_t size) { return (size + 1) & ~int64_t{1}; }

}  // namespace zv
