/*
 * Decides for one character whether it separates words, by its script class in two-byte scripts
 * and otherwise by the plain word characters. The position must lie within the text.
 */
#include "data/structure/word_break.h"

#include "platform/files/script_manager.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

bool IsBreakOfClass(int16_t type) {
  const int16_t kind = type & kPunctuationMask;
  switch (type & kClassMask) {
    case kClassASCIILetter:
    case kClassOtherLetter: return false;
    case kClassPunctuation: return kind == kPunctuationSymbol || kind == kPunctuationBlank;
    default: return true;
  }
}

bool IsInPrefix(std::string_view text, size_t position) {
  // Steps back from a ">" to the character before it. In "a<>b" both 1 and 2 start at 1 and find
  // "<>"; a ">" at 0 stays there.
  const size_t start = position - (text[position] == '>' && position > 0);
  return text.substr(start, 2) == "<>";
}

}  // namespace

bool IsWordBreak(std::string_view text, size_t position) {
  if (gSettings.twoByteScript) {
    const auto script = static_cast<int16_t>(GetScriptManagerVariable(kSystemScript));
    const uint16_t type = CharacterType(text.data(), static_cast<int32_t>(position), script);
    // Type 0 leaves the decision to the plain rule below.
    if (type != 0) return IsBreakOfClass(static_cast<int16_t>(type & ~kClassTwoBytes));
  }
  return !IsInPrefix(text, position) && !IsWordCharacter(static_cast<uint8_t>(text[position]));
}

}  // namespace zv
