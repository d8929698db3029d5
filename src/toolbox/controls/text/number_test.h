// Whether a text is a number, or can still become one while it is typed.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// As stored resources have them.
enum class NumberKind : int16_t {
  kNone = 0,  // every text
  kInteger = -1,
  kPositiveInteger = -2,
  kReal = -3,
  kPositiveReal = -4,
};

struct NumberSeparators {
  char16_t decimal, thousands;
};
NumberSeparators GetNumberSeparators();  // those of the user's desktop

// A sign, digits and separators in the order in which a number has them; also none of them yet.
bool MayBecomeNumber(std::u16string_view text, NumberKind kind,
                     NumberSeparators separators = GetNumberSeparators());

}  // namespace zv
