// Letters for character sets that lack some.
#pragma once

namespace zv {

// The letter without its accents and strokes, "L" for "Ł"; the character itself when it has none.
// 0: it only changes others, as combining accents and marks of direction do.
char16_t PlainLetterOf(char16_t character);

}  // namespace zv
