#pragma once

// The tables behind text_encodings.h, for its source alone.

#include <cstdint>
#include <string>
#include <vector>

#include "platform/base/text_encodings.h"

namespace zv {

constexpr UniChar kNoCharacter = 0xFFFF;

struct CodePage {
  bool hasPairs = false;
  std::vector<UniChar> characters;  // by code: 256, or 65536 with pairs of bytes
  std::vector<uint16_t> codes;      // by character; 0 = none, but for U+0000

  bool IsLead(uint8_t byte) const {
    return hasPairs && byte >= 0x80 && characters[byte] == kNoCharacter;
  }
};

// Null for UTF-8, UTF-16 and unknown encodings.
const CodePage* FindCodePage(TextEncoding encoding);

}  // namespace zv
