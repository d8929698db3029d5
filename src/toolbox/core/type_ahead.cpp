/*
 * Gathers typed keys into a prefix and picks, among the rows that can be chosen and begin with it,
 * the one whose text sorts first, whatever the order of the rows.
 */
#include "toolbox/core/type_ahead.h"

#include "platform/base/clock.h"
#include "toolbox/core/text_compare.h"

namespace zv {

const std::string& TypeAhead::Type(char key, uint32_t ticks) {
  constexpr uint32_t kPause = 45;
  constexpr size_t kLongest = 10;
  // Unsigned subtraction keeps the pause right when the tick count wraps around.
  if (ticks - fLastKey > kPause) fText.clear();
  fLastKey = ticks;
  if (fText.size() < kLongest) fText += key;
  return fText;
}

int32_t TypeAhead::FindRow(int32_t count,
                           const std::function<bool(int32_t row, VString& text)>& getText,
                           char key) {
  Type(key, TickCount());
  int32_t best = 0;
  PStr<255> bestText, characters;
  VText text;
  for (int32_t i = 1; i <= count; ++i) {
    if (!getText(i, text)) continue;
    text.ToPString(characters);
    if (!BeginsWithText(characters.View(), fText)) continue;
    // An equal text doesn't replace the best one, so the earlier row wins.
    if (best != 0 && CompareKeyStrings(characters, bestText) != kFirstTextBefore) continue;
    best = i;
    bestText = characters;
  }
  return best;
}

}  // namespace zv
