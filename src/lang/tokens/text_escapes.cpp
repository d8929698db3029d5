/*
 * Writes text as it must stand between quotation marks in code, going byte by byte; text that is
 * already escaped gets its backslashes doubled.
 */
#include "lang/tokens/text_escapes.h"

namespace zv {

std::string EscapedText(std::string_view text) {
  constexpr std::string_view kEscaped = "\t\n\r\"\\", kLetters = "tnr\"\\";
  std::string escaped;
  for (const char c : text) {
    if (const size_t letter = kEscaped.find(c); letter != std::string_view::npos) {
      escaped += '\\';
      escaped += kLetters[letter];
    } else if (static_cast<uint8_t>(c) < ' ') {
      // Byte 27 becomes "\x1b".
      constexpr char kDigits[] = "0123456789abcdef";
      escaped += "\\x";
      escaped += kDigits[c / 16];
      escaped += kDigits[c % 16];
    } else {
      escaped += c;
    }
  }
  return escaped;
}

}  // namespace zv
