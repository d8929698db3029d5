/*
 * Converts texts byte by byte between Mac Roman and the Windows Latin character set. One table is
 * built from the Unicode values of both sets on first use, and the way back is its inverse. Line
 * ends, and towards Windows the ellipsis, are handled by the text functions, outside the tables.
 */
#include "lang/commands/mac_windows_text.h"

#include <algorithm>
#include <array>

#include "platform/base/text_encodings.h"

namespace zv {
namespace {

constexpr size_t kLongestText = 32000;
constexpr uint8_t kMacEllipsis = 0xC9;

using CharacterMap = std::array<uint8_t, 256>;

// What Windows lacks, and the places that are free there.
constexpr struct {
  // Each Windows byte here must be the target of no other Mac byte, or the inverse table would
  // lose one of the two.
  uint8_t mac, windows;
} kForeign[] = {{0xAD, 0xA4}, {0xB0, 0x81}, {0xB2, 0x8D}, {0xB3, 0x8E}, {0xB6, 0x8F},
                {0xB7, 0x90}, {0xB8, 0xDE}, {0xB9, 0xFE}, {0xBA, 0x9D}, {0xBD, 0xA6},
                {0xC3, 0xB2}, {0xC5, 0xB3}, {0xC6, 0xFD}, {0xD7, 0xBE}, {0xDA, 0xBD},
                {0xDE, 0x8A}, {0xDF, 0x9A}, {0xF0, 0xAD}, {0xF5, 0xD0}, {0xF9, 0xBC},
                {0xFA, 0xDD}, {0xFB, 0xD7}, {0xFD, 0x9E}, {0xFE, 0xF0}, {0xFF, 0xB9}};

CharacterMap MakeMap() {
  const UniChar* const mac = CharactersOfBytes(kTextEncodingMacRoman);
  const UniChar* const windows = CharactersOfBytes(kTextEncodingWindowsLatin1);
  CharacterMap map{};
  for (size_t i = 0; i < map.size(); ++i) {
    // Characters are matched by Unicode value: "é" is 0x8E on the Mac and 0xE9 in Windows, so
    // map[0x8E] becomes 0xE9. Bytes without a match keep their value until kForeign replaces it
    // below.
    const UniChar* const found = std::find(windows, windows + map.size(), mac[i]);
    map[i] = static_cast<uint8_t>(i < 128 || found == windows + map.size() ? i : found - windows);
  }
  for (const auto& pair : kForeign) map[pair.mac] = pair.windows;
  return map;
}

const CharacterMap& WindowsCharacters() {
  static const CharacterMap map = MakeMap();
  return map;
}

const CharacterMap& MacCharacters() {
  static const CharacterMap map = [] {
    CharacterMap inverse{};
    for (size_t i = 0; i < inverse.size(); ++i)
      inverse[WindowsCharacters()[i]] = static_cast<uint8_t>(i);
    return inverse;
  }();
  return map;
}

}  // namespace

uint8_t MacToWindowsCharacter(uint8_t character) { return WindowsCharacters()[character]; }
uint8_t WindowsToMacCharacter(uint8_t character) { return MacCharacters()[character]; }

std::string MacToWindowsText(std::string_view text) {
  std::string result;
  for (const char character : text) {
    const auto code = static_cast<uint8_t>(character);
    if (character == '\r') {
      result += "\r\n";
    } else if (code == kMacEllipsis) {
      result += "...";
    } else {
      result += static_cast<char>(MacToWindowsCharacter(code));
    }
  }
  // Cut at the end, as line ends and ellipses make the result longer than the text.
  return result.substr(0, kLongestText);
}

std::string WindowsToMacText(std::string_view text) {
  std::string result;
  // Dropping line feeds leaves the "\r" of each "\r\n", the Mac's line end.
  for (const char character : text)
    if (character != '\n')
      result += static_cast<char>(WindowsToMacCharacter(static_cast<uint8_t>(character)));
  return result.substr(0, kLongestText);
}

}  // namespace zv
