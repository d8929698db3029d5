/*
 * Judges a name by its characters alone: an empty name, a control character in front or a blank at
 * either end fails, and the length isn't looked at.
 */
#include "net/protocol/object_names.h"

#include <cstdint>

namespace zv {

// The characters above 127 are symbols of the language.
bool IsPlainObjectName(std::string_view name) {
  constexpr std::string_view kSymbols =
      "\"#%&()*+-/;<=>?^`{|}~\xA0\xA4\xA5\xB1\xB2\xB3\xC8\xC9\xD4";
  // `$` stands in both sets and so fails at every place.
  constexpr std::string_view kNeverFirst = " !$':[]\xCA", kOnlyFirst = "$\\\xB4\xD7";
  const auto has = [&](std::string_view text) { return name.find(text) != name.npos; };
  return !name.empty() && static_cast<uint8_t>(name[0]) >= ' ' &&
         kNeverFirst.find(name[0]) == kNeverFirst.npos && name.back() != ' ' &&
         name.find_first_of(kSymbols) == name.npos &&
         name.find_first_of(kOnlyFirst, 1) == name.npos && !has("[[") && !has("]]");
}

}  // namespace zv
