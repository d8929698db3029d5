/*
 * Moves a caret offset through the text of a TextEdit field without changing the field. The moves
 * read hText, teLength or lineStarts, bring the offset into range first and return the new one.
 * Character moves step over the later bytes of multi-byte characters; word moves pass spaces and
 * then one run of the same kind.
 */
#include "toolbox/graphics/quickdraw/caret_moves.h"

#include <algorithm>
#include <string_view>

#include "platform/files/script_manager.h"

namespace zv {
namespace {

std::string_view TextOf(const TERec& field) {
  return {*field.hText, static_cast<size_t>(field.teLength)};
}

bool IsWordCharacter(std::string_view text, int32_t offset) {
  const uint16_t type = CharacterType(text.data(), offset, kScriptOfFont);
  // Digits have the punctuation class in the Script Manager, so they are let back in here: "a1" is
  // one word.
  return (type & kClassMask) != kClassPunctuation || (type & kPunctuationMask) == kPunctuationDigit;
}

}  // namespace

bool IsInsideCharacter(std::string_view text, int32_t offset) {
  return CharacterByteType(text.data(), offset, kScriptOfFont) >= kLastByte;
}

int32_t TEWordLeft(int32_t offset, const TERec& field) {
  const std::string_view text = TextOf(field);
  offset = std::clamp<int32_t>(offset, 0, field.teLength);
  while (offset > 0 && text[offset - 1] == ' ') --offset;
  if (offset == 0) return 0;
  // The byte beside the caret decides which kind of run is passed. In "ab, cd" offset 6 goes to 4,
  // then over the space and the comma to 2.
  const bool inWord = IsWordCharacter(text, offset - 1);
  while (offset > 0 && text[offset - 1] != ' ' && IsWordCharacter(text, offset - 1) == inWord) {
    --offset;
  }
  return offset;
}

int32_t TEWordRight(int32_t offset, const TERec& field) {
  const std::string_view text = TextOf(field);
  const int32_t length = field.teLength;
  offset = std::clamp(offset, 0, length);
  while (offset < length && text[offset] == ' ') ++offset;
  if (offset == length) return length;
  const bool inWord = IsWordCharacter(text, offset);
  while (offset < length && text[offset] != ' ' && IsWordCharacter(text, offset) == inWord) {
    ++offset;
  }
  return offset;
}

int32_t TECharLeft(int32_t offset, const TERec& field) {
  const std::string_view text = TextOf(field);
  offset = std::clamp<int32_t>(offset - 1, 0, field.teLength);
  while (offset > 0 && offset < field.teLength && IsInsideCharacter(text, offset)) --offset;
  return offset;
}

int32_t TECharRight(int32_t offset, const TERec& field) {
  const std::string_view text = TextOf(field);
  offset = std::clamp<int32_t>(offset + 1, 0, field.teLength);
  while (offset < field.teLength && IsInsideCharacter(text, offset)) ++offset;
  return offset;
}

int32_t TELineBoundary(const TERec& field, bool toEnd, int32_t offset) {
  const auto first = field.lineStarts.begin(), last = first + field.nLines;
  if (first == last) return 0;
  offset = std::min<int32_t>(offset, field.teLength);
  // Finds the first line that starts after the offset. With starts 0, 10, 20 and offset 12 that is
  // 20, or one back, 10, without toEnd; offset 25 finds none and gives 20 either way.
  auto line = std::upper_bound(first, last, offset);
  if ((!toEnd && line != first) || line == last) --line;
  return *line;
}

}  // namespace zv
