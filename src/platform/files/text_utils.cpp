/*
 * Converts text between the system encoding and UTF-16, compares it with ICU and changes its case
 * in place. Comparisons and sort keys take their collator from Collator, which opens one per
 * strength for the language set last. Case changes go through ChangeBytes, which makes a table of
 * 256 bytes per encoding and change, then looks bytes up in it. Collators, tables and some buffers
 * are static without a lock, so calls must not overlap between threads.
 */
#include "platform/files/text_utils.h"

#include <unicode/uchar.h>
#include <unicode/ucol.h>
#include <unicode/unorm2.h>

#include <array>
#include <cstdio>
#include <cstring>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "platform/base/text_encodings.h"
#include "platform/files/script_manager.h"

namespace zv {
namespace {

// A negative length counts as empty instead of becoming a huge size_t.
std::string_view TextOf(const void* text, int32_t length) {
  return {static_cast<const char*>(text), static_cast<size_t>(length > 0 ? length : 0)};
}

struct CloseCollator {
  void operator()(UCollator* collator) const { ucol_close(collator); }
};

struct Order {
  std::string language;  // empty: none was chosen
  std::map<UCollationStrength, std::unique_ptr<UCollator, CloseCollator>> collators;
};
Order& TheOrder() {
  static Order order;
  return order;
}

const UCollator* Collator(UCollationStrength strength) {
  Order& order = TheOrder();
  auto& collator = order.collators[strength];
  if (!collator) {
    UErrorCode error = U_ZERO_ERROR;
    // Never the desktop's: clients and their server must agree.
    const std::string language = order.language.empty() ? "en" : order.language;
    collator.reset(ucol_open(language.c_str(), &error));
    // Blanks and punctuation keep their weight even at primary strength, so "a b" and "ab" differ.
    ucol_setAttribute(collator.get(), UCOL_ALTERNATE_HANDLING, UCOL_NON_IGNORABLE, &error);
    ucol_setStrength(collator.get(), strength);
  }
  return collator.get();
}

int16_t Compare(std::string_view a, std::string_view b, UCollationStrength strength) {
  if (a == b) return 0;
  static std::u16string aCharacters, bCharacters;  // kept: sorting calls this all the time
  TextToUnicode(a, CFStringGetSystemEncoding(), aCharacters);
  TextToUnicode(b, CFStringGetSystemEncoding(), bCharacters);
  return static_cast<int16_t>(
      ucol_strcoll(Collator(strength), aCharacters.data(), static_cast<int32_t>(aCharacters.size()),
                   bCharacters.data(), static_cast<int32_t>(bCharacters.size())));
}

// Takes the first character of the canonical decomposition: é splits into e and U+0301 and gives
// e. A letter without a decomposition, such as ø, comes back as it is.
UniChar WithoutAccents(UniChar character) {
  if (!u_isalpha(character)) return character;  // an equals sign isn't an unequal sign's letter
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* decomposer = unorm2_getNFDInstance(&error);
  UniChar parts[8];
  const int32_t length = unorm2_getDecomposition(decomposer, character, parts, 8, &error);
  return U_SUCCESS(error) && length > 0 ? parts[0] : character;
}

using ByteMap = std::array<uint8_t, 256>;

ByteMap MakeByteMap(TextEncoding encoding, UniChar (*change)(UniChar)) {
  ByteMap map;
  std::u16string character;
  std::string changed;
  for (size_t byte = 0; byte < map.size(); ++byte) {
    // Stays when the byte can't be decoded or its change isn't a single byte, so text keeps its
    // length. In Mac Roman, upper case takes é (0x8E) to É (0x83).
    map[byte] = static_cast<uint8_t>(byte);
    const char text = static_cast<char>(byte);
    if (TextToUnicode({&text, 1}, encoding, character) &&
        TextFromUnicode(std::u16string(1, change(character[0])), encoding, changed) &&
        changed.size() == 1) {
      map[byte] = static_cast<uint8_t>(changed[0]);
    }
  }
  return map;
}

// Tables are kept by encoding and function, so `change` must give the same answer for a character
// each time.
void ChangeBytes(void* text, int32_t length, int16_t script, UniChar (*change)(UniChar)) {
  const TextEncoding encoding = EncodingOfScript(script);

  static std::map<std::pair<TextEncoding, UniChar (*)(UniChar)>, ByteMap> maps;
  const auto [entry, isNew] = maps.try_emplace({encoding, change});
  if (isNew) entry->second = MakeByteMap(encoding, change);

  auto* bytes = static_cast<uint8_t*>(text);
  for (int32_t i = 0; i < length; ++i) {
    // Characters of two bytes are skipped whole, as a second byte may look like an ASCII letter.
    if (IsLeadByte(bytes[i], encoding)) {
      ++i;
    } else {
      bytes[i] = entry->second[bytes[i]];
    }
  }
}

}  // namespace

std::u16string UnicodeOf(ConstStr255Param text) {
  return text ? UnicodeOf(TextOf(text)) : std::u16string();
}

std::u16string UnicodeOf(std::string_view bytes) {
  std::u16string text;
  TextToUnicode(bytes, CFStringGetSystemEncoding(), text);
  return text;
}

std::string BytesOf(std::u16string_view text) {
  std::string bytes;
  if (TextFromUnicode(text, CFStringGetSystemEncoding(), bytes)) return bytes;
  // Second go, unit by unit, so that "?" replaces just what the encoding lacks.
  bytes.clear();
  for (const char16_t& character : text) {
    std::string one;
    bytes += TextFromUnicode({&character, 1}, CFStringGetSystemEncoding(), one) ? one : "?";
  }
  return bytes;
}

// A new language frees the collators, so pointers from Collator end here, and sort keys made
// before don't compare with later ones.
void SetTextLanguage(std::string_view language) {
  if (TheOrder().language != language) TheOrder() = {std::string(language), {}};
}
const std::string& TextLanguage() { return TheOrder().language; }

int16_t CompareText(const void* a, const void* b, int32_t aLength, int32_t bLength) {
  return Compare(TextOf(a, aLength), TextOf(b, bLength), UCOL_TERTIARY);
}

int16_t CompareString(ConstStr255Param a, ConstStr255Param b) {
  return Compare(TextOf(a), TextOf(b), UCOL_TERTIARY);
}

// Keys compared byte by byte give the order of CompareText.
std::string SortKeyOfText(std::string_view text) {
  static std::u16string characters;
  TextToUnicode(text, CFStringGetSystemEncoding(), characters);
  const auto write = [](std::string& key) {
    return ucol_getSortKey(
        Collator(UCOL_TERTIARY), characters.data(), static_cast<int32_t>(characters.size()),
        reinterpret_cast<uint8_t*>(key.data()), static_cast<int32_t>(key.size()));
  };
  // 3 bytes of text get 4 * 3 + 16 = 28. ICU returns the size it needs even when the buffer is too
  // small, and the second write then fills a key of that size.
  std::string key(4 * text.size() + 16, '\0');  // enough for most
  const size_t length = write(key);
  const bool fits = length <= key.size();
  key.resize(length);
  if (!fits) write(key);
  return key;
}

// Neither case nor accents count at primary strength: "Resume" equals "résumé".
int16_t CompareLetters(const void* a, const void* b, int32_t aLength, int32_t bLength) {
  return Compare(TextOf(a, aLength), TextOf(b, bLength), UCOL_PRIMARY);
}

int16_t CompareCharacters(UniChar a, UniChar b, bool lettersAlone) {
  if (a == b) return 0;
  const UCollator* collator = Collator(lettersAlone ? UCOL_PRIMARY : UCOL_TERTIARY);
  if (const auto order = ucol_strcoll(collator, &a, 1, &b, 1)) return static_cast<int16_t>(order);
  const UCollator* all = Collator(UCOL_TERTIARY);
  // Equal so far may mean that the collator passes over both, as it does with control characters.
  // Those equal even an empty text and go by code instead, U+0001 before U+0002. Tertiary strength
  // is needed here, as at primary a combining accent would equal the empty text too.
  const bool passedOver = !ucol_strcoll(all, &a, 1, u"", 0) && !ucol_strcoll(all, &b, 1, u"", 0);
  return !passedOver ? 0 : a < b ? -1 : 1;
}

// 0 for a match, 1 otherwise, by the rules of CompareLetters.
int16_t IdenticalText(const void* a, const void* b, int32_t aLength, int32_t bLength) {
  return CompareLetters(a, b, aLength, bLength) != 0;
}

// One character for one: ß has no single capital in ICU's simple mapping and stays.
UniChar UpperCharacter(UniChar character) { return static_cast<UniChar>(u_toupper(character)); }
UniChar LowerCharacter(UniChar character) { return static_cast<UniChar>(u_tolower(character)); }
UniChar PlainUpperCharacter(UniChar character) { return WithoutAccents(UpperCharacter(character)); }
UniChar PlainLowerCharacter(UniChar character) { return WithoutAccents(LowerCharacter(character)); }

void UppercaseText(void* text, int32_t length, int16_t script) {
  ChangeBytes(text, length, script, UpperCharacter);
}

void LowercaseText(void* text, int32_t length, int16_t script) {
  ChangeBytes(text, length, script, LowerCharacter);
}

void UppercaseStripDiacritics(void* text, int32_t length, int16_t script) {
  ChangeBytes(text, length, script, PlainUpperCharacter);
}

// The first byte holds the length, which stays right because bytes are swapped one for one.
void UpperString(StringPtr text, Boolean keepAccents) {
  ChangeBytes(text + 1, text[0], kScriptOfSystem,
              keepAccents ? UpperCharacter : PlainUpperCharacter);
}

}  // namespace zv
