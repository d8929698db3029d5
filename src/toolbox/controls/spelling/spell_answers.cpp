/*
 * Turns the raw answers of the kit into places and strings that fit the text, whatever numbers
 * they hold.
 */
#include "toolbox/controls/spelling/spell_answers.h"

#include <algorithm>

namespace zv {

std::optional<SpellFinding> ReadSpellFinding(std::string_view text, const SRS& answer,
                                             std::string_view area) {
  constexpr uint16_t kNothingElse = 14, kTopBit = 0x8000;
  if (answer.code == kSpellNothing || answer.code == kNothingElse || answer.offset >= text.size())
    return std::nullopt;
  SpellFinding found{answer.offset, answer.length & kTopBit ? size_t{1} : answer.length, {}};
  // The offset lies inside the text, so the upper bound is at least 1. In a text of 7, offset 4
  // with length 9 gives 3, and length 0 gives 1.
  found.length = std::clamp<size_t>(found.length, 1, text.size() - found.offset);
  if (answer.code == kSpellReplace) found.replacement = area.substr(0, area.find('\0'));
  return found;
}

bool ReadSuggestions(const SRS& answer, std::string_view area, std::vector<std::string>& all) {
  constexpr size_t kMost = 100;
  const size_t before = all.size();
  for (int i = 0; i < answer.count && all.size() < kMost; ++i) {
    const std::string_view next = area.substr(0, area.find('\0'));
    if (next.empty()) break;
    all.emplace_back(next);
    // Without a closing zero the text fills the area, and there is no further character to remove.
    area.remove_prefix(std::min(next.size() + 1, area.size()));
  }
  // A round that adds nothing ends the asking, or Suggest could loop forever.
  return answer.code != kSpellNoMore && all.size() > before && all.size() < kMost;
}

}  // namespace zv
