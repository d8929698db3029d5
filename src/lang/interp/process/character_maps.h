// How characters change on their way to documents and serial ports, and back. Each process has its
// own maps; at first they change nothing.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace zv {

using CharacterMap = std::array<uint8_t, 256>;  // the new character of each

struct CharacterMaps {
  CharacterMaps();
  CharacterMap input, output;
};
// Of the running process. What the user chooses there stays; methods and plug-ins change it for
// their run alone (ForThisRun).
CharacterMaps& GetCharacterMaps();

CharacterMap PlainCharacterMap();
std::string MapCharacters(std::string_view text, const CharacterMap& map);

}  // namespace zv
