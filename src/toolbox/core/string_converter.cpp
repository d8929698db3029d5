/*
 * Converts text of the Roman script between the Mac and Windows sets, UTF-16 and UTF-8, changes
 * its case and compares it. One-byte sets go through 16-bit characters by two tables, built
 * together at the first use and then shared, while UTF-8 is left to functions of its own. A
 * conversion stops where the target is full and reports how far it came, so a caller can try again
 * with more room. Comparison settles low characters itself and asks the platform for the others. A
 * shared default converter is made when first asked for and can be replaced by
 * SetDefaultConverter.
 */
#include "toolbox/core/string_converter.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "platform/base/text_encodings.h"
#include "platform/files/script_manager.h"
#include "platform/files/text_utils.h"
#include "toolbox/core/utf8.h"

namespace zv {
namespace {

constexpr UniChar kLineSeparator = 0x2028, kParagraphSeparator = 0x2029;
constexpr UniChar kNoCharacter = 0xFFFF;
constexpr UniChar kLastWeighed = 0xBF;  // characters up to here are compared without the platform

// An 8-bit set of one byte for each character, in both directions.
class ByteSet {
 public:
  explicit ByteSet(TextEncoding encoding) : fCharacters(CharactersOfBytes(encoding)) {
    // Runs downwards, so of two bytes with the same character the lower one stays. Byte 0 is left
    // out because 0 in fBytes means that the set lacks the character; Has makes the exception for
    // it.
    for (int byte = 255; byte > 0; --byte) {
      if (fCharacters[byte] != kNoCharacter) fBytes[fCharacters[byte]] = static_cast<char>(byte);
    }
  }
  UniChar CharacterOf(char byte) const {
    const UniChar character = fCharacters[static_cast<uint8_t>(byte)];
    return character == kNoCharacter ? u'?' : character;
  }
  bool Has(UniChar character) const { return character == 0 || fBytes[character] != 0; }
  char ByteOf(UniChar character) const { return Has(character) ? fBytes[character] : '?'; }

 private:
  const UniChar* fCharacters;
  std::array<char, 65536> fBytes{};
};

const ByteSet& SetOf(CharSet charSet) {
  static const auto mac = std::make_unique<ByteSet>(kTextEncodingMacRoman);
  static const auto ansi = std::make_unique<ByteSet>(kTextEncodingWindowsLatin1);
  return charSet == kAnsiCharSet ? *ansi : *mac;
}

// One character after the other, as long as the target has room for the whole of the next.
template <class Source, class Target, class Step>
Conversion ConvertEach(const Source& source, const Target& target, Step step) {
  Conversion result;
  while (result.used < source.size()) {
    const auto [used, written] = step(source.substr(result.used), target.subspan(result.written));
    // No room for the next character. The counts so far stay valid and `done` stays false.
    if (used == 0) return result;
    result.used += used;
    result.written += written;
  }
  result.done = true;
  return result;
}

struct Progress {
  size_t used = 0, written = 0;
};

Progress UnicodeToBytes(CharSet to, std::u16string_view source, std::span<char> target) {
  const bool endsLine = source[0] == kLineSeparator || source[0] == kParagraphSeparator;
  const std::string_view lineEnd = to == kAnsiCharSet ? "\r\n" : "\r";
  // The pair "\r\n" is not split: with one byte left nothing is written and the conversion stops
  // before the separator.
  if (target.size() < (endsLine ? lineEnd.size() : 1)) return {};
  if (endsLine) return {1, lineEnd.copy(target.data(), lineEnd.size())};
  target[0] = SetOf(to).ByteOf(source[0]);
  return {1, 1};
}

Conversion BetweenBytes(CharSet from, std::string_view source, CharSet to, std::span<char> target) {
  return ConvertEach(source, target, [&](std::string_view left, std::span<char> room) {
    if (room.empty()) return Progress{};
    room[0] = SetOf(to).ByteOf(SetOf(from).CharacterOf(left[0]));
    return Progress{1, 1};
  });
}

constexpr UniChar WeightOf(UniChar character) {
  return character >= u'a' && character <= u'z' ? static_cast<UniChar>(character - 32) : character;
}

constexpr int32_t Order(int32_t a, int32_t b) { return a < b ? -1 : a > b ? 1 : 0; }

template <class Change>
void ChangeEach(std::span<UniChar> text, Change change) {
  const ByteSet& set = SetOf(kMacCharSet);
  for (UniChar& character : text) {
    // A character the Mac set lacks would come back as "?", so it is left as it is.
    if (!set.Has(character)) continue;
    char byte = set.ByteOf(character);
    change(&byte, 1, kScriptRoman);
    character = set.CharacterOf(byte);
  }
}

Counted<StringConverter>& TheDefault() {
  static Counted<StringConverter> converter;
  return converter;
}

}  // namespace

Conversion StringConverter::ToUnicode(CharSet from, std::string_view source,
                                      std::span<UniChar> target) const {
  if (from == kUtf8CharSet) return ConvertUTF8ToUnicode(source, target);
  return ConvertEach(source, target, [&](std::string_view left, std::span<UniChar> room) {
    if (room.empty()) return Progress{};
    room[0] = SetOf(from).CharacterOf(left[0]);
    return Progress{1, 1};
  });
}

Conversion StringConverter::FromUnicode(CharSet to, std::u16string_view source,
                                        std::span<char> target) const {
  if (to == kUtf8CharSet) return ConvertUnicodeToUTF8(source, target);
  return ConvertEach(source, target, [&](std::u16string_view left, std::span<char> room) {
    return UnicodeToBytes(to, left, room);
  });
}

Conversion StringConverter::MacToAnsi(std::string_view source, std::span<char> target) const {
  return BetweenBytes(kMacCharSet, source, kAnsiCharSet, target);
}

Conversion StringConverter::AnsiToMac(std::string_view source, std::span<char> target) const {
  return BetweenBytes(kAnsiCharSet, source, kMacCharSet, target);
}

int32_t StringConverter::CompareChars(UniChar a, UniChar b, bool diacritical) const {
  if (a == b) return 0;
  // Plain numbers are enough only below the accented letters, which begin at 0xC0. Without
  // `diacritical`, "a" against "B" is 65 against 66 and gives -1; with it, 97 against 66 gives 1.
  if (std::max(a, b) <= kLastWeighed)
    return diacritical ? Order(a, b) : Order(WeightOf(a), WeightOf(b));
  return CompareCharacters(a, b, !diacritical);
}

int32_t StringConverter::CompareUniStrings(std::u16string_view text, std::u16string_view pattern,
                                           bool diacritical) const {
  // "Hamburg" against the pattern "Ham@": both are cut to "Ham" and are equal. "Ha" is too short
  // for that (3 < 4) and is compared with the whole pattern. Only the pattern's wildcard counts,
  // so the arguments can't be swapped.
  if (fWildcardEnabled && !pattern.empty() && pattern.back() == fWildcard &&
      text.size() + 1 >= pattern.size()) {
    if (pattern.size() > 1) pattern.remove_suffix(1);  // alone, it is a character like others
    text = text.substr(0, pattern.size());
  }
  const size_t common = std::min(text.size(), pattern.size());
  for (size_t i = 0; i < common; ++i) {
    if (text[i] == pattern[i]) continue;
    // Different characters can still be equal, such as "a" and "A" without `diacritical`; the next
    // ones decide then.
    if (const int32_t order = CompareChars(text[i], pattern[i], diacritical)) return order;
  }
  return Order(static_cast<int32_t>(text.size()), static_cast<int32_t>(pattern.size()));
}

void StringConverter::ToUpperChars(std::span<UniChar> text) const {
  ChangeEach(text, UppercaseText);
}
void StringConverter::ToLowerChars(std::span<UniChar> text) const {
  ChangeEach(text, LowercaseText);
}

StringConverter& DefaultConverter() {
  // Runs again after SetDefaultConverter has been given none. The reference returned holds no
  // count, so it mustn't be kept across a replacement.
  if (!TheDefault()) TheDefault() = MakeCounted<StringConverter>();
  return *TheDefault();
}

void SetDefaultConverter(Counted<StringConverter> converter) {
  TheDefault() = std::move(converter);
}

}  // namespace zv
