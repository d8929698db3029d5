/*
 * Reads and replaces parts, numbered from 1, of a text separated by semicolons.
 */
#include "forms/look/format_parts.h"

#include <algorithm>
#include <string>

#include "toolbox/core/value_text.h"

namespace zv {

constexpr char kSeparator = ';';

int32_t CountFormatParts(PView format) {
  // An empty text has no parts, but "a;" has two, the second empty.
  if (format.empty()) return 0;
  return static_cast<int32_t>(std::ranges::count(format, kSeparator)) + 1;
}

PStr<255> GetFormatPart(PView format, int32_t n) {
  std::string_view rest = format;
  for (int32_t part = 1; part < n; ++part) {
    const size_t end = rest.find(kSeparator);
    // Too few parts give an empty result, not an error.
    if (end == rest.npos) return {};
    rest.remove_prefix(end + 1);
  }
  return rest.substr(0, rest.find(kSeparator));
}

int32_t GetFormatPartNumber(PView format, int32_t n) {
  return PStringToLong(GetFormatPart(format, n));
}

PStr<255> SetFormatPart(PView format, PView part, int32_t n, int32_t partCount, PView filler) {
  // Parts beyond partCount are dropped unless n reaches further: "7;8" with n 4 and partCount 3
  // becomes four parts, the third being the filler. Empty parts that were there already are filled
  // too.
  const int32_t count = std::max(std::min(CountFormatParts(format), partCount), n);
  std::string parts;
  for (int32_t k = 1; k <= count; ++k) {
    const PStr<255> text = k == n ? PStr<255>(part) : GetFormatPart(format, k);
    if (k > 1) parts += kSeparator;
    parts += text.IsEmpty() ? std::string_view(filler) : text.View();
  }
  return parts;
}

PStr<255> SetFormatPartNumber(PView format, int32_t number, int32_t n, int32_t partCount) {
  return SetFormatPart(format, std::to_string(number), n, partCount, "0");
}

}  // namespace zv
