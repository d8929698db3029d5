#pragma once

// Text from one character set to another, for all that keeps or stores text.

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "platform/types.h"

namespace zv {

class TextConverter;

// The numbers stand in streams and resources.
enum CharSet : int32_t {
  kOwnCharSet = -1,  // that of the string which is asked
  kMacCharSet = 0,   // the 8-bit set of the converter's script
  kAnsiCharSet = 1,  // its Windows counterpart
  kUniCharSet = 2,
  kUTF8CharSet = 3,
};

constexpr int32_t CharSizeOf(int32_t charSet) { return charSet == kUniCharSet ? 2 : 1; }

// Counted in characters of 16 or 8 bits, not in bytes.
struct TextSource {
  const void* chars;
  size_t count;
  CharSet charSet;

  TextSource(const void* text, size_t length, CharSet set)
      : chars(text), count(length), charSet(set) {}
  TextSource(std::u16string_view text) : TextSource(text.data(), text.size(), kUniCharSet) {}
  TextSource(std::string_view text, CharSet set) : TextSource(text.data(), text.size(), set) {}
};
struct TextTarget {
  void* chars;
  size_t room;
  CharSet charSet;
};
struct TextConverted {
  size_t used;
  size_t written;
  bool complete;  // false: no room for all of it, or the sets are unknown
};

// Converts what fits. Line and paragraph separators become CR in the Mac set, CR LF in the Windows
// one. Without a converter the default one does it.
TextConverted ConvertText(const TextSource& source, const TextTarget& target,
                          const TextConverter* converter = nullptr);

}  // namespace zv
