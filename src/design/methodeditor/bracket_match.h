// The bracket or quotation mark that a closing one belongs to, which shows for a moment when that
// is typed.
#pragma once

#include <optional>

#include "design/methodeditor/method_document.h"

namespace zv {

enum class BracketMatch : int32_t { kOff, kOpening, kWholeRange };
BracketMatch GetBracketMatch();  // as the current user of the database likes it
void SetBracketMatch(BracketMatch match);

// Of the character in front of a place. Nothing: it closes nothing, or nothing is open.
std::optional<TextPlace> FindOpeningOf(const ME_Document& document, TextPlace behind);

// Shows twice for a quarter of a second.
class MatchFlash {
 public:
  void Begin(const TextRange& range);
  void End() { fPhases = 0; }
  // Whether another phase has begun.
  bool Advance();
  bool IsShown() const { return fPhases % 2 == 0 && fPhases > 0; }
  const TextRange& Range() const { return fRange; }

 private:
  TextRange fRange;
  int32_t fPhases = 0;  // that are left
  uint32_t fNext = 0;   // ticks
};

}  // namespace zv
