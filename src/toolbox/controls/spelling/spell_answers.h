// What a speller kit answers. Its counts and sizes may be anything.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "spellkit.h"

namespace zv {

struct SpellFinding {
  size_t offset = 0, length = 0;           // the word, in the text
  std::optional<std::string> replacement;  // that it always gets
};

// `area`: the texts that came with the answer, each with a zero at its end.
// None: the text has no other word that is rejected.
std::optional<SpellFinding> ReadSpellFinding(std::string_view text, const SRS& answer,
                                             std::string_view area);
// False: there are no more to ask for.
bool ReadSuggestions(const SRS& answer, std::string_view area, std::vector<std::string>& all);

}  // namespace zv
