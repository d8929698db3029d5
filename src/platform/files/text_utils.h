#pragma once

// Comparing, searching and changing 8-bit text in the system's encoding; numbers as text;
// length-prefixed and zero-terminated strings.
//
// Texts sort as the user's language wants: by letters first, then by accents, then by case.

#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

std::u16string UnicodeOf(ConstStr255Param text);  // null: empty
std::u16string UnicodeOf(std::string_view bytes);
std::string BytesOf(std::u16string_view text);  // a character without a code becomes "?"

// The language whose order counts from now on, "sv"; empty: one order for all languages, the same
// on every machine. Keys and tables that were made before are void.
void SetTextLanguage(std::string_view language);
const std::string& TextLanguage();

// -1, 0 or 1.
int16_t CompareText(const void* a, const void* b, int32_t aLength, int32_t bLength);
int16_t CompareString(ConstStr255Param a, ConstStr255Param b);
// Keys compare byte by byte as their texts do: for sorting many of them.
std::string SortKeyOfText(std::string_view text);

// The same by letters alone, without regard to accents and case.
int16_t CompareLetters(const void* a, const void* b, int32_t aLength, int32_t bLength);

// The same of two Unicode characters, by letters alone or not. Those that the language passes over,
// such as control characters, sort by their codes.
int16_t CompareCharacters(UniChar a, UniChar b, bool lettersAlone);

// 0 when the texts differ in nothing but accents and case, else 1.
int16_t IdenticalText(const void* a, const void* b, int32_t aLength, int32_t bLength);

// The other case of a Unicode character; "plain" takes accents off besides.
UniChar UpperCharacter(UniChar character);
UniChar LowerCharacter(UniChar character);
UniChar PlainUpperCharacter(UniChar character);
UniChar PlainLowerCharacter(UniChar character);

// In place, the length unchanged: a character whose partner has no single byte stays as it is.
// Scripts are those of script_manager.h.
void UppercaseText(void* text, int32_t length, int16_t script);
void LowercaseText(void* text, int32_t length, int16_t script);
void UppercaseStripDiacritics(void* text, int32_t length, int16_t script);
void UpperString(StringPtr text, Boolean keepAccents);

}  // namespace zv
