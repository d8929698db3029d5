// What a painter has measured of its current font.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "platform/base/types.h"
#include "toolbox/core/object.h"

namespace zv {

class VPainter;

class VFontBuffer : public VObject {
 public:
  static constexpr int16_t kNotMeasured = -1;

  explicit VFontBuffer(int16_t size) : fSize(size) {}

  int16_t GetSize() const { return fSize; }  // for which the widths hold

  // Each character is measured once; 0 when memory is short.
  uint16_t GetCharWidth(UniChar character, VPainter& painter, double factor);

  int16_t ascent = kNotMeasured, descent = kNotMeasured, leading = kNotMeasured;

 private:
  static constexpr int kPageSize = 256;
  using Page = std::array<uint16_t, kPageSize>;

  int16_t fSize;
  std::array<std::unique_ptr<Page>, kPageSize> fPages;  // by the high byte of the character
};

}  // namespace zv
