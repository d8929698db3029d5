#include "platform/ui/dropped_text.h"

#include <algorithm>
#include <charconv>

#include "platform/base/text_encodings.h"

namespace zv {
namespace {

constexpr size_t kDigits = 4;

// "\u00eb" stands for a character that got lost on the way.
bool ReadEscape(std::u16string_view text, char16_t& character) {
  if (text.size() < kDigits + 2 || text[0] != u'\\' || text[1] != u'u') return false;
  char digits[kDigits];
  // The narrowing loses nothing, as ReadDroppedText gets here only with pure ASCII.
  for (size_t i = 0; i < kDigits; ++i) digits[i] = static_cast<char>(text[i + 2]);
  uint16_t code = 0;
  // Parsing stops at the first character that is no hex digit, so all four must have been used.
  if (std::from_chars(digits, digits + kDigits, code, 16).ptr != digits + kDigits) return false;
  character = code;
  return true;
}

}  // namespace

std::u16string ReadDroppedText(std::string_view bytes) {
  std::u16string text;
  if (!TextToUnicode(bytes, kTextEncodingUTF8, text)) {
    text.clear();
    TextToUnicode(bytes, kTextEncodingWindowsLatin1, text);
    return text;
  }
  // Only texts that have no other foreign character.
  if (std::ranges::any_of(text, [](char16_t character) { return character > 0x7F; })) return text;
  std::u16string result;
  for (size_t at = 0; at < text.size();) {
    char16_t character = text[at];
    // A failed read leaves the character as it is, and one unit is copied; an escape skips six.
    at += ReadEscape(std::u16string_view(text).substr(at), character) ? kDigits + 2 : 1;
    result += character;
  }
  return result;
}

}  // namespace zv
