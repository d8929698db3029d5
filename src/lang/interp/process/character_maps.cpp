/*
 * Translates text byte by byte through tables of 256 entries, which start out mapping each byte to
 * itself.
 */
#include "lang/interp/process/character_maps.h"

#include <algorithm>
#include <numeric>

#include "toolbox/core/run_state.h"

namespace zv {
namespace {

PerRequest<CharacterMaps> gMaps;

}  // namespace

CharacterMaps::CharacterMaps() : input(PlainCharacterMap()), output(input) {}

CharacterMaps& GetCharacterMaps() { return *gMaps; }

CharacterMap PlainCharacterMap() {
  CharacterMap map;
  std::iota(map.begin(), map.end(), uint8_t{0});
  return map;
}

std::string MapCharacters(std::string_view text, const CharacterMap& map) {
  std::string mapped(text);
  std::ranges::transform(mapped, mapped.begin(), [&](char character) {
    // A char can be negative; without the inner cast, bytes from 128 up could index in front of
    // the table.
    return static_cast<char>(map[static_cast<uint8_t>(character)]);
  });
  return mapped;
}

}  // namespace zv
