// Texts of the language, in the program's character set, as XML's 16-bit texts and back.
#pragma once

#include <string>
#include <string_view>

namespace zv {

std::u16string XmlText(std::string_view text);
// What the set lacks becomes "?" or the like; null is empty.
std::string ProgramText(std::u16string_view text);
std::string ProgramText(const char16_t* text);

// What a document says, as a value of the language; see outside_text.h.
std::string ContentText(std::u16string_view text);

std::string Utf8OfProgramText(std::string_view text);

}  // namespace zv
