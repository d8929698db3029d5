// UTF-8 and 16-bit text. Damaged text is never lost: it keeps the characters that are sound.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "toolbox/core/string_converter.h"

namespace zv {

// Both leave a character unused whose end is missing, so that a text can be converted in pieces.

// A byte that begins no sound character becomes the character of its own value. Stops at a code
// that UTF-16 can't hold, with `done` false.
Conversion ConvertUTF8ToUnicode(std::string_view source, std::span<UniChar> target);
// Half a surrogate pair becomes three bytes, as any other character of its size.
Conversion ConvertUnicodeToUTF8(std::u16string_view source, std::span<char> target);

// Whole texts of the program, for other programs and back. What isn't UTF-8 stays as it is.
std::string TextToUtf8(std::string_view text);
std::string TextFromUtf8(std::string_view bytes);

}  // namespace zv
