/*
 * Gathers keys that are typed quickly into a prefix and finds the row whose text is the nearest
 * one at or after it in sorting order. The search among elements supplies texts to the search
 * among rows, so both share the typed characters and the time of the last key.
 */
#include "forms/model/runtime/type_ahead.h"

#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_object.h"
#include "platform/base/clock.h"
#include "toolbox/core/text_compare.h"

namespace zv {

int32_t TypeAhead::FindElementByTypedPrefix(VFormObject& object, const TypedValue& value,
                                            char key) {
  const auto getText = [&](int32_t element, VString& text) {
    return GetElementDisplayText(object, value, element, text) && !IsSeparator(text);
  };
  return FindRowByTypedPrefix(CountElements(value), getText, key);
}

int32_t TypeAhead::FindRowByTypedPrefix(
    int32_t count, const std::function<bool(int32_t row, VString& text)>& getText, char key) {
  constexpr uint32_t kPause = 45;  // ticks
  constexpr size_t kMostCharacters = 10;
  const uint32_t now = TickCount();
  // The unsigned difference stays right when the tick count wraps.
  if (now - fLastKey > kPause) fTyped.clear();
  fLastKey = now;
  if (fTyped.size() < kMostCharacters) fTyped += key;

  int32_t best = 0;
  PStr<255> bestText, characters;
  VText text;
  for (int32_t i = 1; i <= count; ++i) {
    if (!getText(i, text)) continue;
    text.ToPString(characters);
    // For "be" among cat, bee, ant: cat is taken, bee replaces it, ant sorts too early. Of equal
    // texts the first row stays.
    if (CompareKeyStrings(characters, fTyped) == kFirstTextBefore) continue;
    if (best != 0 && CompareKeyStrings(characters, bestText) != kFirstTextBefore) continue;
    best = i;
    bestText = characters;
  }
  // What only comes next in the alphabet isn't what the user means.
  return AreTextsEqual(bestText.View().substr(0, fTyped.size()), fTyped) ? best : 0;
}

}  // namespace zv
