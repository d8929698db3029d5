// Texts for character sets that lack some letters and signs.
#pragma once

#include <string>
#include <string_view>

namespace zv {

// What is written for a character of a text where that can't be: "L" for "Ł", "1/2" for "½", "-"
// for the sign of minus. Beside digits it says the same, too: "7½" is "7 1/2", "10⁶" is "10^6". The
// character itself when nothing stands for it; empty when it only changes others, as combining
// accents and marks of direction do.
std::u16string PlainTextAt(std::u16string_view text, size_t place);

// The same for a place that takes one letter. 0: it only changes others.
char16_t PlainLetterOf(char16_t character);

}  // namespace zv
