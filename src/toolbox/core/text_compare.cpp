/*
 * Compares, searches and keys byte-encoded text by the rules that gSettings currently selects.
 * Comparisons split first into queries, where wildcards count, and sorting, where they are
 * ordinary characters; each then goes to the script services, to two-byte collation or to a pair
 * of tables giving every byte a class and a place. Equality, beginnings and keys branch on the
 * same script test, so that they follow one rule. Because everything depends on the settings at
 * the moment of the call, keys made under different settings can't be compared with each other.
 * The language has to be set before its tables are fetched.
 */
#include "toolbox/core/text_compare.h"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <optional>

#include "platform/base/bytes.h"
#include "platform/files/script_manager.h"
#include "platform/files/text_utils.h"
#include "resources/lang/vocabulary.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/two_byte_text.h"

namespace zv {
namespace {

// Compared with a byte's class, not with the byte itself, so every byte that the tables put in
// this class acts as a wildcard.
constexpr uint8_t kWildcardClass = '@';
constexpr char kSharpS = '\xA7';

int32_t LengthOf(std::string_view text) { return static_cast<int32_t>(text.size()); }

CharacterBytes BytesAt(std::string_view text, size_t offset) {
  return static_cast<CharacterBytes>(
      CharacterByteType(text.data(), static_cast<int32_t>(offset), kScriptOfFont));
}

// A lead byte at the very end stands alone.
bool IsTwoByteAt(std::string_view text, size_t offset) {
  return gSettings.twoByteScript && offset + 1 < text.size() && BytesAt(text, offset) == kFirstByte;
}

// The alternate tables win over the usual ones; with neither set, those of the current text
// language are used, and built if need be.
const OrderingTables& CurrentOrder() {
  const OrderingTables* tables =
      gSettings.alternateOrdering ? gSettings.alternateOrdering : gSettings.ordering;
  return tables ? *tables : SystemOrderingTables();
}

TextOrder OrderOf(int32_t comparison) {
  return comparison == 0 ? kTextsEqual : comparison < 0 ? kFirstTextBefore : kFirstTextAfter;
}

uint8_t ByteAt(std::string_view text, size_t position) {
  return static_cast<uint8_t>(text[position]);
}

// Texts as they stand, by the classes of their characters.
TextOrder OrderByClasses(const OrderingTables& order, std::string_view first,
                         std::string_view second) {
  // Goes from byte to class to place, so characters of one class count as equal. If one text
  // begins the other, the shorter comes first.
  const auto placeOf = [&](char c) { return order.order[order.classes[static_cast<uint8_t>(c)]]; };
  const auto difference = std::lexicographical_compare_three_way(
      first.begin(), first.end(), second.begin(), second.end(),
      [&](char a, char b) { return placeOf(a) <=> placeOf(b); });
  return OrderOf(difference < 0 ? -1 : difference > 0);
}

// A text against a pattern whose wildcards match any run of characters. After a wildcard, the text
// is skipped to the next character that can go on with the pattern; when that road fails, it is
// taken up again one character further.
class WildcardMatch {
 public:
  WildcardMatch(const OrderingTables& order, std::string_view text, std::string_view pattern)
      : fOrder(order), fText(text), fPattern(pattern) {}

  // Text "abcbd" against "a@bd": the common "a" is passed, the wildcard skips to the "b" at offset
  // 1, but "c" doesn't match "d". The search resumes at offset 2, finds the "b" at 3, and "d" then
  // ends both, so they are equal.
  TextOrder Run() {
    fAt = fNext = CommonBeginning();
    while (fAt < fText.size()) {
      if (fNext == fPattern.size()) {
        if (!fWildcard) return kFirstTextAfter;
        // The pattern is used up while text remains, so the last match came too early. For "abab"
        // against "@ab" the first "ab" is given up and the second one reaches the end.
        if (!SkipFrom(fSkippedTo + 1)) break;
      } else if (IsWildcard(fNext)) {
        fWildcard = fNext + 1;
        if (!SkipFrom(fAt)) break;
      } else if (const int32_t difference = Difference(); difference == 0) {
        ++fAt;
        ++fNext;
      } else if (!fWildcard) {
        // Without a wildcard before it there is nothing to retry, so the first difference decides
        // the order.
        return difference > 0 ? kFirstTextAfter : kFirstTextBefore;
      } else if (!SkipFrom(fSkippedTo + 1)) {
        break;
      }
    }
    return AtEndOfText();
  }

 private:
  uint8_t ClassOf(uint8_t byte) const { return fOrder.classes[byte]; }

  // How many characters are the same in both, before any wildcard.
  size_t CommonBeginning() const {
    const size_t most = std::min(fText.size(), fPattern.size());
    size_t i = 0;
    while (i < most && fText[i] == fPattern[i] && ClassOf(ByteAt(fText, i)) != kWildcardClass) ++i;
    return i;
  }

  bool IsWildcard(size_t position) const {
    if (ClassOf(ByteAt(fPattern, position)) != kWildcardClass) return false;
    // With this setting on, a wildcard character in the middle of the pattern is matched as an
    // ordinary one.
    return !gSettings.wildcardOnlyAtEnds || position == 0 || position + 1 == fPattern.size();
  }

  int32_t Difference() const {
    return fOrder.order[ClassOf(ByteAt(fText, fAt))] -
           fOrder.order[ClassOf(ByteAt(fPattern, fNext))];
  }

  // To the first character that the one behind the wildcard matches, be that a wildcard itself: so
  // the character "@" can be searched. False: the text holds none.
  bool SkipFrom(size_t position) {
    // Each attempt starts again right behind the latest wildcard, so fWildcard must be set before
    // this is called.
    fNext = *fWildcard;
    fAt = position;
    // A wildcard at the end of the pattern takes all the text that is left. The false that follows
    // leads to AtEndOfText, which finds no pattern left and answers equal.
    if (fNext == fPattern.size()) fAt = fText.size();
    while (fAt < fText.size() && ClassOf(ByteAt(fText, fAt)) != ClassOf(ByteAt(fPattern, fNext))) {
      ++fAt;
    }
    if (fAt == fText.size()) return false;
    // Remembered so that a retry can start one character further on; without it the same place
    // would be found again.
    fSkippedTo = fAt++;
    ++fNext;
    return true;
  }

  TextOrder AtEndOfText() const {
    const std::string_view rest = fPattern.substr(fNext);
    const bool holdsAnything = fPattern == "@@";  // also no text, where nothing was typed between
    // A lone wildcard may match nothing, so "ab" fits "ab@". Any other remainder means no match,
    // and the whole texts are then put in order.
    if (rest.empty() || rest == "@" || holdsAnything) return kTextsEqual;
    return OrderByClasses(fOrder, fText, fPattern);
  }

  const OrderingTables& fOrder;
  std::string_view fText, fPattern;
  size_t fAt = 0;                   // in the text
  size_t fNext = 0;                 // in the pattern
  std::optional<size_t> fWildcard;  // where the pattern goes on behind the last one
  size_t fSkippedTo = 0;
};

TextOrder WildcardCompareBytes(const OrderingTables& order, std::string_view text,
                               std::string_view pattern) {
  return WildcardMatch(order, text, pattern).Run();
}

// Works in three steps: the first difference in class decides, then the length, and only then the
// places of the single characters. If "a" and "A" share a class, "ab" comes before "Abc" through
// its length, whatever the case of the letters.
TextOrder OrderCompareBytes(const OrderingTables& order, std::string_view first,
                            std::string_view second) {
  const auto orderAt = [&](std::string_view text, size_t i) {
    return order.order[ByteAt(text, i)];
  };
  const size_t common = std::min(first.size(), second.size());
  for (size_t i = 0; i < common; ++i) {
    if (order.classes[ByteAt(first, i)] != order.classes[ByteAt(second, i)]) {
      return orderAt(second, i) >= orderAt(first, i) ? kFirstTextBefore : kFirstTextAfter;
    }
  }
  if (first.size() != second.size()) {
    return first.size() < second.size() ? kFirstTextBefore : kFirstTextAfter;
  }
  for (size_t i = 0; i < common; ++i) {
    if (orderAt(first, i) != orderAt(second, i)) {
      return orderAt(first, i) > orderAt(second, i) ? kFirstTextAfter : kFirstTextBefore;
    }
  }
  return kTextsEqual;
}

TextOrder CompareSharpSTexts(std::string_view first, std::string_view second, bool isQuery) {
  // Both sides are spelled out before comparing, so a sharp s and "ss" give the same bytes.
  const std::string a = WithoutSharpS(first), b = WithoutSharpS(second);
  return gSettings.alternateOrdering && !isQuery ? OrderCompareBytes(CurrentOrder(), a, b)
                                                 : WildcardCompareBytes(CurrentOrder(), a, b);
}

TextOrder ComparePlainTexts(std::string_view first, std::string_view second) {
  return OrderOf(CompareText(first.data(), second.data(), LengthOf(first), LengthOf(second)));
}

bool AreIdentical(std::string_view first, std::string_view second) {
  // IdenticalText answers 0 for texts that match, hence the comparison with 0.
  return IdenticalText(first.data(), second.data(), LengthOf(first), LengthOf(second)) == 0;
}

// Two texts can be searched in each other only if both went through here under the same settings.
std::string Normalized(std::string_view text) {
  if (gSettings.twoByteScript) return UpperCaseStripDiacriticsHandle(text);
  std::string upper(text);
  UppercaseTextInBuffer(upper.data(), LengthOf(upper));
  return upper;
}

// Offset of the first match that doesn't begin inside a character.
size_t FindWholeCharacters(std::string_view text, std::string_view pattern) {
  size_t found = text.find(pattern);
  // A one-byte pattern can equal the second byte of a character. Where 83 is a lead byte,
  // searching 41 in 83 41 41 passes over offset 1 and answers 2.
  while (found != std::string_view::npos && gSettings.twoByteScript &&
         BytesAt(text, found) == kLastByte) {
    found = text.find(pattern, found + 1);
  }
  return found;
}

bool SortsKana() {
  // Relies on the kana modes lying next to each other in their enumeration.
  return gSettings.sortMode >= kSortOneByteKatakana && gSettings.sortMode <= kSortTwoByteHiragana;
}

TransliterationTarget KanaToSortBy() {
  switch (gSettings.sortMode) {
    case kSortOneByteKatakana: return kToOneByteKatakana;
    case kSortTwoByteKatakana: return kToTwoByteKatakana;
    default: return kToTwoByteHiragana;
  }
}

// A pattern with an open start gives no meaningful order on failure, so absence is reported as
// "after".
TextOrder OneIfAbsent(bool found) { return found ? kTextsEqual : kFirstTextAfter; }

// The pattern without the wildcards at its ends.
struct ScriptPattern {
  std::string_view text;
  bool openStart = false;
  bool openEnd = false;

  explicit ScriptPattern(std::string_view pattern) : text(pattern) {
    const auto isWildcard = [](char c) { return c == gSettings.wildcard; };
    // The end is stripped first. "@ab@" leaves "ab" open on both sides, while a single wildcard
    // leaves an empty text that is open at the end only. The view borrows the pattern's
    // characters.
    if (!text.empty() && isWildcard(text.back())) {
      openEnd = true;
      text.remove_suffix(1);
    }
    if (!text.empty() && isWildcard(text.front())) {
      openStart = true;
      text.remove_prefix(1);
    }
  }
};

TextOrder MatchByCollation(std::string_view text, const ScriptPattern& pattern) {
  if (pattern.openStart) {
    return OneIfAbsent(FindTwoByteText(text, pattern.text, {true, pattern.openEnd}) > 0);
  }
  return OrderOf(CompareTwoBytePrefix(text, pattern.text, {true, pattern.openEnd}));
}

TextOrder MatchByScriptServices(std::string_view text, const ScriptPattern& pattern) {
  const std::string_view wanted = pattern.text;
  if (pattern.openStart && pattern.openEnd) {
    return OneIfAbsent(FindWholeCharacters(Normalized(text), Normalized(wanted)) !=
                       std::string_view::npos);
  }
  if (pattern.openStart) {
    // The size is tested first because the subtraction below would wrap around for a text shorter
    // than the pattern.
    return OneIfAbsent(text.size() >= wanted.size() &&
                       ComparePlainTexts(text.substr(text.size() - wanted.size()), wanted) ==
                           kTextsEqual);
  }
  // With an open end only as many bytes as the pattern has are compared. If they differ, the order
  // comes from the whole text.
  const std::string_view compared = pattern.openEnd ? text.substr(0, wanted.size()) : text;
  if (compared.size() == wanted.size() && AreIdentical(compared, wanted)) return kTextsEqual;
  // Identity has already failed here, so an equal answer from the script services is turned into
  // "after" and never reported as a match.
  return ComparePlainTexts(text, wanted) == kFirstTextBefore ? kFirstTextBefore : kFirstTextAfter;
}

// Here the wildcard counts at the ends of the pattern only.
TextOrder CompareScriptTexts(std::string_view text, std::string_view pattern) {
  const ScriptPattern wanted(pattern);
  // A pattern of nothing but wildcards matches every text, also an empty one.
  if (wanted.text.empty() && (wanted.openStart || wanted.openEnd)) return kTextsEqual;
  if (gSettings.twoByteCollation) return MatchByCollation(text, wanted);
  if (!SortsKana()) return MatchByScriptServices(text, wanted);
  const std::string normalText = UpperCaseStripDiacriticsHandle(text);
  const std::string normalPattern = UpperCaseStripDiacriticsHandle(pattern);
  // The wildcards are stripped again from the normalized pattern, since the earlier view points
  // into the original. Both normalized strings stay alive until the match is done.
  return MatchByScriptServices(normalText, ScriptPattern(normalPattern));
}

// The one test by which equality, beginnings and keys choose their method. They have to agree, or
// texts with equal keys could be reported as different.
bool ComparesByScript() { return gSettings.twoByteScript || gSettings.sortMode == kSortByScript; }

TextOrder CompareQuery(std::string_view text, std::string_view pattern) {
  if (ComparesByScript()) return CompareScriptTexts(text, pattern);
  if (gSettings.sortMode == kSortGerman) return CompareSharpSTexts(text, pattern, true);
  return WildcardCompareBytes(CurrentOrder(), text, pattern);
}

TextOrder CompareForSorting(std::string_view first, std::string_view second) {
  // The alternate tables take precedence over two-byte collation, and only with them does the
  // German mode have an effect here.
  if (gSettings.alternateOrdering) {
    return gSettings.sortMode == kSortGerman ? CompareSharpSTexts(first, second, false)
                                             : OrderCompareBytes(CurrentOrder(), first, second);
  }
  return gSettings.twoByteCollation ? OrderOf(CompareTwoByteTexts(first, second))
                                    : ComparePlainTexts(first, second);
}

std::string_view ViewOf(const ZvText& text) {
  if (!text.characters || text.length <= 0) return {};
  // The length is limited to what the handle holds: 10 over a handle of 6 bytes gives 6. The view
  // borrows the handle's bytes, so they must not move while it is used.
  return {*text.characters,
          static_cast<size_t>(std::min<Size>(text.length, GetHandleSize(text.characters)))};
}

// The number that an encoded reference stands for.
std::optional<int32_t> NumberOfKey(std::string_view key) {
  // An encoded key is one tag byte from 0 to 7 and a signed 32-bit number. The base of that tag is
  // added: a number of 40 with a base of 1000 stands for 1040.
  if (key.size() != 5 || ByteAt(key, 0) > 7) return std::nullopt;
  ByteReader reader(key);
  const uint8_t tag = reader.U8();
  return reader.S32() + gCompiledVariables.BaseOfTag(tag);
}

}  // namespace

const OrderingTables& SystemOrderingTables() {
  // Built once for each language and kept. A map leaves its elements in place when others are
  // added, which matters because gSettings.ordering keeps a pointer to one of them.
  static std::map<std::string, OrderingTables> known;  // by the language
  const auto found = known.find(TextLanguage());
  if (found != known.end()) return found->second;
  return known[TextLanguage()] = [] {
    OrderingTables made;
    std::array<uint8_t, 256> sorted;
    std::iota(sorted.begin(), sorted.end(), 0);
    std::ranges::copy(sorted, made.classes);
    // Every byte begins with the capital letter without accent as its class, so "a" and "A" fall
    // together.
    UppercaseStripDiacritics(made.classes, 256, kScriptOfSystem);
    const auto compare = [](uint8_t a, uint8_t b) { return CompareText(&a, &b, 1, 1); };
    // What sorts outside the alphabet is a letter of its own.
    for (const uint8_t byte : sorted) {
      uint8_t& key = made.classes[byte];
      // A byte whose class came out as A to Z keeps it only if it also sorts from "A" to "z".
      // Otherwise it becomes its own capital and so forms a class apart.
      if (key < 'A' || key > 'Z' || (compare(byte, 'A') >= 0 && compare(byte, 'z') <= 0)) continue;
      key = byte;
      UppercaseText(&key, 1, kScriptOfSystem);
    }
    // Sorts by class first and by the byte itself within a class; the stable sort leaves full ties
    // in the order of their byte values.
    std::ranges::stable_sort(sorted, [&](uint8_t a, uint8_t b) {
      const int16_t byClass = compare(made.classes[a], made.classes[b]);
      return byClass ? byClass < 0 : compare(a, b) < 0;
    });
    // Turns the sorted list round into a lookup: if byte 65 stands at index 5, its place is 5.
    for (size_t i = 0; i < sorted.size(); ++i) made.order[sorted[i]] = static_cast<uint8_t>(i);
    return made;
  }();
}

// The code packs two capital letters: 0x4445 is "DE" and gives "de". Anything that doesn't yield
// exactly two letters selects the empty language, as kUsualTextLanguage does.
void UseTextLanguage(int16_t code) {
  std::string language;
  if (code != kUsualTextLanguage)
    for (const int letter : {code >> 8, code & 0xFF})
      if (letter >= 'A' && letter <= 'Z') language += static_cast<char>(letter - 'A' + 'a');
  SetTextLanguage(language.size() == 2 ? language : std::string());
  // Must follow SetTextLanguage, because the tables are looked up by the language then in force.
  gSettings.ordering = &SystemOrderingTables();
}

bool IsSingleByteAt(std::string_view text, size_t offset) {
  return !gSettings.twoByteScript || BytesAt(text, offset) == kSingleByte;
}

int32_t DigitOfCharacter(int32_t code) {
  for (const uint16_t zero : gSettings.zeroDigits) {
    // Entries of 0 are unused. With a zero digit of 48, code 55 gives 7.
    if (zero && code >= zero && code <= zero + 9) return code - zero;
  }
  return -1;
}

bool AreTextsEqual(std::string_view first, std::string_view second) {
  if (first == second) return true;
  // Under script rules, texts of different length are never equal, even if they would sort alike.
  if (ComparesByScript()) return first.size() == second.size() && AreIdentical(first, second);
  return TextKey(first) == TextKey(second);
}

bool BeginsWithText(std::string_view text, std::string_view beginning) {
  if (!ComparesByScript()) return TextKey(text).starts_with(TextKey(beginning));
  // Script keys can't be cut to match a beginning, so here the text itself is cut to the size of
  // the beginning and then compared.
  return text.size() >= beginning.size() &&
         AreTextsEqual(text.substr(0, beginning.size()), beginning);
}

bool MatchesTextPattern(std::string_view text, std::string_view pattern) {
  return CompareQuery(text, pattern) == kTextsEqual;
}

std::string TextKey(std::string_view text) {
  if (ComparesByScript()) {
    // The letters come first in it, then what tells accents and case apart.
    constexpr char kEndOfLetters = '\1';
    const std::string key = SortKeyOfText(text);
    // If the key has no such mark, find gives npos and the whole key is kept.
    return key.substr(0, key.find(kEndOfLetters));
  }
  const OrderingTables& order = CurrentOrder();
  // The sharp s is spelled out before the bytes are mapped, so such a key can be longer than its
  // text. Otherwise each byte becomes one byte, the place of its class.
  std::string key = gSettings.sortMode == kSortGerman ? WithoutSharpS(text) : std::string(text);
  for (char& c : key) c = static_cast<char>(order.order[order.classes[static_cast<uint8_t>(c)]]);
  return key;
}

bool HaveTextKeysBeginnings() { return !ComparesByScript(); }

// Runs together the keys of the bytes 1 to 255, each closed by a zero byte, so the result reflects
// the settings and the language in force. Characters of two bytes don't enter into it.
std::string TextKeysName() {
  std::string name;
  for (int c = 1; c < 256; ++c) {
    const char character = static_cast<char>(c);
    name += TextKey({&character, 1}) + '\0';
  }
  return name;
}

std::string WithoutSharpS(std::string_view text) {
  std::string result;
  for (const char c : text) {
    if (c == kSharpS) {
      result += "ss";
    } else {
      result += c;
    }
  }
  return result;
}

TextOrder CompareTextBytes(std::string_view first, std::string_view second, bool isQuery) {
  return isQuery ? CompareQuery(first, second) : CompareForSorting(first, second);
}

bool GetTextSortKey(std::string_view text, std::string& key) {
  // These two orders have comparisons of their own, which SortKeyOfText isn't used for. On false
  // the caller's key is left as it was.
  if (gSettings.alternateOrdering || gSettings.twoByteCollation) return false;
  key = SortKeyOfText(text);
  return true;
}

// The second text is the pattern: wildcards in it count, so swapping the arguments can change the
// answer.
TextOrder CompareTextsInHandle(const ZvText& first, const ZvText& second) {
  return CompareTextBytes(ViewOf(first), ViewOf(second), true);
}

TextOrder CompareKeyStrings(PView first, PView second) { return CompareTexts(first, second); }

TextOrder CompareKeyStringsNumeric(PView first, PView second) {
  const std::optional<int32_t> a = NumberOfKey(first), b = NumberOfKey(second);
  // Both must be encoded numbers; if either isn't, the two are compared as texts.
  if (!a || !b) return CompareTexts(first, second);
  return OrderOf(*a < *b ? -1 : *a > *b);
}

int32_t FindPStringScriptAware(PView pattern, PView text) {
  if (pattern.empty()) return 0;
  if (pattern == text) return 1;
  size_t found = text.find(pattern);
  // A match counts only if it begins on the same sort of byte as the pattern does, so that a
  // single character isn't found in the second half of a two-byte one.
  while (found != std::string_view::npos && gSettings.twoByteScript &&
         BytesAt(text, found) != BytesAt(pattern, 0)) {
    found = text.find(pattern, found + 1);
  }
  return static_cast<int32_t>(found + 1);  // npos + 1 = 0
}

// Answers a position from 1, or 0 for no match and for an empty pattern. Note that the pattern
// comes first.
int32_t MatchTextByOrdering(std::string_view pattern, std::string_view text) {
  if (pattern.empty()) return 0;
  if (gSettings.twoByteScript) {
    // Texts of equal size can match only as a whole, so the truth value is itself the position: 1
    // or 0.
    if (pattern.size() == text.size()) return AreIdentical(pattern, text);
    if (gSettings.twoByteCollation) return FindTwoByteText(text, pattern, {false, true});
    return static_cast<int32_t>(FindWholeCharacters(Normalized(text), Normalized(pattern)) + 1);
  }
  // Comparing classes instead of bytes makes the search blind to whatever the tables put together,
  // such as case.
  const auto& classes = CurrentOrder().classes;
  const auto found =
      std::search(text.begin(), text.end(), pattern.begin(), pattern.end(), [&](char a, char b) {
        return classes[static_cast<uint8_t>(a)] == classes[static_cast<uint8_t>(b)];
      });
  return found == text.end() ? 0 : static_cast<int32_t>(found - text.begin()) + 1;
}

void ReplaceInPascalString(PBuffer destination, PView text, PView replacement) {
  // Built in a string of its own, so the destination may share its bytes with the text. Only the
  // first "^" is replaced, and one within the replacement stays.
  std::string result(text);
  if (const int32_t found = FindPStringScriptAware("^", text)) {
    result.replace(found - 1, 1, replacement);
  }
  destination.Assign(std::string_view(result));
}

int32_t FirstCharacterCode(PView text) { return text.empty() ? 0 : CharacterCodeAt(text, 0).code; }

CharacterCode CharacterCodeAt(std::string_view text, size_t offset) {
  if (offset >= text.size()) return {};
  const uint8_t first = ByteAt(text, offset);
  // The bytes 83 41 of one character give the code 0x8341 and a length of 2. A lead byte with
  // nothing behind it is taken as a single byte.
  if (IsTwoByteAt(text, offset)) return {first << 8 | ByteAt(text, offset + 1), 2};
  return {first, 1};
}

// Needs symbolsByFirstCharacter to be sorted by the first character of each item's text, which is
// fetched anew at every step. The answer 0 means not found.
int16_t BinarySearchSortedTable(int32_t characterCode) {
  const auto codeOf = [](int16_t item) {
    return FirstCharacterCode(GetIndexedString(kSymbolTexts[item]));
  };
  const auto& items = gSettings.symbolsByFirstCharacter;
  const auto found = std::ranges::lower_bound(items, characterCode, {}, codeOf);
  return found != items.end() && codeOf(*found) == characterCode ? *found : int16_t{0};
}

PStr<4> FourCharCodeToPString(uint32_t code) {
  std::string text;
  for (int shift = 24; shift >= 0; shift -= 8) {
    const auto byte = static_cast<char>(code >> shift);
    // Only leading zero bytes are dropped: 0x00004142 gives "AB", while a zero byte after a letter
    // is kept.
    if (byte || !text.empty()) text += byte;
  }
  return std::string_view(text);
}

void TruncatePString(PBuffer text, int32_t maxLength) {
  const std::string_view all = PView(text);
  const size_t length = std::max(maxLength, 0);
  if (all.size() < length) return;
  // Cutting between the two bytes of a character would leave half of it. If the limit is 5 and
  // such a character begins at offset 4, only 4 bytes are kept.
  const bool splits =
      length > 0 && gSettings.twoByteScript && BytesAt(all, length - 1) == kFirstByte;
  text.Assign(all.substr(0, splits ? length - 1 : length));
}

void CleanUpPString(PBuffer name) {
  std::string text{std::string_view(PView(name))};
  // A space byte that is the second half of a two-byte character belongs to that character and
  // ends the trimming.
  while (!text.empty() && text.back() == ' ' && IsSingleByteAt(text, text.size() - 1)) {
    text.pop_back();
  }
  text.erase(0, text.find_first_not_of(' '));
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    if (static_cast<uint8_t>(text[i]) < ' ' && IsSingleByteAt(text, i)) text[i] = '_';
  }
  name.Assign(std::string_view(text));
}

void UpperPString(char* text, int32_t length) {
  // UpperString needs a Pascal string, so at most 255 bytes are taken and a negative length counts
  // as 0. Bytes beyond that stay unchanged.
  PStr<255> upper{std::string_view(text, std::clamp(length, 0, 255))};
  UpperString(upper.bytes, true);
  upper.View().copy(text, 255);
}

void UppercaseTextInBuffer(char* text, int32_t length) {
  UppercaseText(text, length, kScriptOfFont);
}

uint8_t UpperChar(uint8_t character) {
  unsigned char text[2] = {1, character};
  // UpperString works on Pascal strings, hence the 1 as length byte. With false it also takes the
  // accent off, unlike UpperCharKeepDiacritics.
  UpperString(text, false);
  return text[1];
}

uint8_t UpperCharKeepDiacritics(uint8_t character) {
  unsigned char text[2] = {1, character};
  UpperString(text, true);
  return text[1];
}

// Brings a text to one form in which case no longer matters. In two-byte scripts the letters are
// folded by kToLowerCase, so the result is fit for comparing with other results from here, not for
// showing.
std::string UpperCaseStripDiacriticsHandle(std::string_view text) {
  std::string result(text);
  if (!gSettings.twoByteScript) {
    UppercaseStripDiacritics(result.data(), LengthOf(result), kScriptOfFont);
    return result;
  }
  // Each step reads the result of the one before and replaces it only on success, so a failed step
  // leaves the text as it was and the next goes on from there. LastError holds the outcome of the
  // last step that ran; without memory for the handles a step is passed over and LastError isn't
  // touched.
  const auto transliterate = [&result](int32_t target, int32_t mask) {
    const OwnedHandle source(NewHandleOf(result.data(), result.size()));
    const OwnedHandle changed = NewHandleErr(0);
    if (!source || !changed) return;
    LastError = TransliterateText(source.get(), changed.get(), static_cast<int16_t>(target), mask,
                                  kScriptOfFont);
    if (LastError == 0) result.assign(*changed, GetHandleSize(changed.get()));
  };
  transliterate(kToASCII | kToLowerCase, kFromASCII);
  // Only the kana sort modes need this: it brings kana to the one form that sortMode names, so
  // that different spellings of a syllable can match.
  if (SortsKana()) {
    transliterate(KanaToSortBy(), 0xF0);
    transliterate(kToOneByteASCII, kFromASCII | kFromOneByteASCII | kFromTwoByteASCII);
  }
  return result;
}

}  // namespace zv
