// Walks an 8-bit text character by character, where some have two bytes.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "toolbox/system/intl/text_converter.h"

namespace zv {

class VTextBufferIterator {
 public:
  // The text is not copied. Without a converter, the default one.
  explicit VTextBufferIterator(std::string_view text, CharSet charSet = kMacCharSet,
                               Counted<VIntlMgr> converter = {});

  // Steps on; false at the end, where both indexes are -1.
  bool Next();
  int32_t CharIndex() const { return fCharIndex; }
  bool IsAtPair() const;  // at a character of two bytes

  // The number of characters before an offset; none when it lies outside the text or within a
  // character. Moves the iterator.
  std::optional<int32_t> ByteOffsetToCharIndex(int32_t offset);

 private:
  int32_t Length() const { return static_cast<int32_t>(fText.size()); }
  int32_t Width() const { return IsAtPair() ? 2 : 1; }

  std::string_view fText;
  CharSet fCharSet;
  Counted<VIntlMgr> fConverter;
  int32_t fByteIndex = 0, fCharIndex = 0;
};

}  // namespace zv
