/*
 * Orders and groups texts by the byte strings of TextKey, and matches a pattern open at its ends
 * by looking for its key within the key of the text. Other matches go to the functions of
 * text_compare.
 */
#include "toolbox/core/text_keys.h"

#include "toolbox/core/settings.h"

namespace zv {
namespace {

bool MatchesAtEnds(std::string_view text, std::string_view pattern) {
  const bool isOpenBefore = pattern.starts_with(gSettings.wildcard);
  if (isOpenBefore) pattern.remove_prefix(1);
  // Looks at what is left of the pattern, so a lone wildcard counts as the one in front and not
  // twice.
  const bool isOpenBehind = pattern.ends_with(gSettings.wildcard);
  if (isOpenBehind) pattern.remove_suffix(1);
  const std::string key = TextKey(text), wanted = TextKey(pattern);
  if (isOpenBefore && isOpenBehind) return key.find(wanted) != key.npos;
  if (isOpenBefore) return key.ends_with(wanted);
  return isOpenBehind ? key.starts_with(wanted) : key == wanted;
}

}  // namespace

TextOrder OrderTexts(std::string_view first, std::string_view second) {
  const int order = TextKey(first).compare(TextKey(second));
  return order == 0 ? kTextsEqual : order < 0 ? kFirstTextBefore : kFirstTextAfter;
}

std::string TextGroupKey(std::string_view text) {
  // In the German mode "ß" and "ss" are read alike, so they must be made the same here too, or
  // their bytes would split one group in two.
  std::string accents = gSettings.sortMode == kSortGerman ? WithoutSharpS(text) : std::string(text);
  UppercaseTextInBuffer(accents.data(), static_cast<int32_t>(accents.size()));
  return TextKey(text) + '\0' + accents;
}

bool MatchesKey(std::string_view text, std::string_view key, Wildcards wildcards) {
  if (wildcards == Wildcards::kNone) return AreTextsEqual(text, key);
  // Without keys for beginnings, the settings know no other patterns.
  const bool isSet = wildcards == Wildcards::kAsSet || !HaveTextKeysBeginnings();
  return isSet ? MatchesTextPattern(text, key) : MatchesAtEnds(text, key);
}

}  // namespace zv
