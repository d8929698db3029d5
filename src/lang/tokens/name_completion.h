// The names that a user may mean when he has typed the beginning of one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "lang/tokens/token_text.h"

namespace zv {

struct CTipInfo {
  std::string text;  // as methods write it; empty: a line between two groups
  DisplayClass display = DisplayClass::kPlain;
  int32_t macro = -1;  // its place in the list of macros; -1: it is none

  bool IsSeparator() const { return text.empty(); }
};
using CTipInfoArray = std::vector<CTipInfo>;

// Tables and fields, commands, methods, commands of plug-ins, keywords and constants, in groups.
// None for a single character, in texts and in comments.
CTipInfoArray FindCompletions(std::string_view partial, const ZvFieldReference& home = {});

void AddGroup(CTipInfoArray& candidates, CTipInfoArray group);

// The word of a line that ends at a place, which may be a name with blanks or a table's in
// brackets. Answers where it begins.
int32_t StartOfPartialName(std::string_view line, int32_t end);

}  // namespace zv
