// Comparing and searching texts of East Asian scripts, whose characters have one or two bytes.
#pragma once

#include <span>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

// Sort keys of characters, indexed by a single byte or by ((lead byte - 0x80) << 8) | trail byte.
// Without tables, characters sort by their codes, and "a" to "z" as upper case.
struct TwoByteCollation {
  std::span<const uint16_t> primary;
  std::span<const uint16_t> secondary;
  std::span<const uint16_t> voiced;  // the code of a character with a voicing mark behind it

  bool IsSimple() const { return primary.empty(); }
};

// 1, -1 or 0 as the first text is after, before or equal. Case decides where nothing else does.
int32_t CompareTwoByteTexts(std::string_view first, std::string_view second);

struct TwoByteMatch {
  bool wildcard = true;  // the wildcard of the pattern matches all the rest
  bool prefix = false;   // the text may go on behind the pattern
};
// 0: the text matches; else as above.
int32_t CompareTwoBytePrefix(std::string_view text, std::string_view pattern, TwoByteMatch match);
// Position from 1 of the first match; 0: none.
int32_t FindTwoByteText(std::string_view text, std::string_view pattern, TwoByteMatch match);

}  // namespace zv
