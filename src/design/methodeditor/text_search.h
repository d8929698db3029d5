// Searching in the text of a method.
#pragma once

#include <optional>
#include <string_view>

#include "design/methodeditor/caret_moves.h"

namespace zv {

struct SearchPattern {
  std::string_view text;  // of one line; an empty one is found nowhere
  bool isWholeWord = false, matchesCase = false;
};

// The next one behind the place, or the last one in front of it.
std::optional<TextRange> FindText(const ME_Document& document, const SearchPattern& pattern,
                                  TextPlace from, CaretWay way = CaretWay::kForward);
// One step of Undo. Answers how many were replaced.
int32_t ReplaceAll(ME_Document& document, const SearchPattern& pattern, std::string_view by);

}  // namespace zv
