/*
 * Reads the words of the language from resource lists into one shared Vocabulary, and translates
 * between words and their numbers in both directions. A build fills the plain lists first, then
 * derives the index of commands that can be typed and the themes, and sorts both last. Lookups go
 * through ReadyWords, which builds the lists if need be, while building and sorting use Words
 * directly. Texts are handed out as views into the lists, so they last until the next build.
 */
#include "lang/tokens/vocabulary.h"

#include <algorithm>
#include <array>
#include <string>

#include "lang/tokens/token_stream.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "resources/lang/commands.h"
#include "resources/lang/vocabulary.h"
#include "toolbox/core/bisection.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr TextList kNamesOfCommands{8};  // which come from the lines of commands
constexpr int16_t kThemeTable = 4;

// Parallel to the list of keyword texts: item 1 is the word for kIf, item 12 the one for kUntil.
// KeywordText and FindKeyword both rely on this order.
constexpr std::array<uint8_t, 12> kKeywordKinds = {kIf,       kElse,   kEndIf,  kWhile,
                                                   kEndWhile, kCaseOf, kCase,   kEndCase,
                                                   kFor,      kEndFor, kRepeat, kUntil};

// Symbols by the code of the operator; 0: it has none.
constexpr std::array<int16_t, kLastOperator + 1> kOperatorSymbols = {
    16, 17, 19, 18, 21, 22, 23, 25, 26, 27, 20, 28, 29,
    24, 30, 31, 35, 36, 40, 41, 42, 43, 44, 45, 46};
// Symbols from here on are items of a second list: 40 is its item 1, 46 its item 7.
constexpr int16_t kFirstFurtherSymbol = 40;
constexpr int16_t kFurtherDereference = 8;

using Texts = std::vector<std::string>;  // item n is text n - 1

// The list starts with a 16-bit count, and length-prefixed texts follow. A missing list gives no
// texts; one whose bytes run out early ends the loop before its count is reached.
Texts ReadTexts(TextList source) {
  Texts texts;
  const Handle list = GetResource("STR#"_4, source.list);
  if (!list) return texts;
  ByteReader bytes(*list, GetHandleSize(list));
  for (int count = bytes.U16(); count > 0 && bytes.Ok(); --count)
    texts.emplace_back(bytes.PString());
  return texts;
}

std::string_view TextAt(const Texts& texts, int32_t item) {
  return item > 0 && item <= std::ssize(texts) ? std::string_view(texts[item - 1])
                                               : std::string_view();
}

bool CanBeTyped(std::string_view name) { return !name.empty() && name[0] != '@'; }

struct Vocabulary {
  Texts commands, keywords, symbols, furtherSymbols, themeNames;
  std::vector<int16_t> byName;  // commands that can be typed
  std::vector<CommandTheme> themes;
};

// Byte i of the table holds the theme of command i + 1, counted from 1 itself: a 3 in byte 0 puts
// command 1 into themes[2]. A 0, or a number beyond the theme names, leaves the command out.
std::vector<CommandTheme> ThemesOf(const Vocabulary& words) {
  std::vector<CommandTheme> themes(words.themeNames.size());
  for (size_t i = 0; i < themes.size(); ++i) themes[i].name = words.themeNames[i];
  const Handle table = GetResource("FON#"_4, kThemeTable);
  const int32_t count = table ? static_cast<int32_t>(GetHandleSize(table)) : 0;
  for (int32_t i = 0; i < count; ++i) {
    const auto theme = static_cast<uint8_t>((*table)[i]);
    if (theme > 0 && theme <= themes.size() && CanBeTyped(TextAt(words.commands, i + 1)))
      themes[theme - 1].commands.push_back(static_cast<int16_t>(i + 1));
  }
  // Themes can be dropped only now, because the numbers in the table are places in the full list.
  std::erase_if(themes, [](const CommandTheme& theme) {
    return !CanBeTyped(theme.name) || theme.commands.empty();
  });
  return themes;
}

Vocabulary& Words() {
  static auto* words = new Vocabulary;  // outlives all exits
  return *words;
}

// Tools and tests may use a word before anybody has built the lists.
const Vocabulary& ReadyWords() {
  if (Words().symbols.empty()) BuildCommandLists();
  return Words();
}

bool IsBefore(std::string_view a, std::string_view b) {
  return CompareTextsWithFlag(a, b, true) == kFirstTextBefore;
}

// Goes by command number, so the lowest of several matches wins.
int16_t FindAmongAll(const Texts& commands, PView name) {
  const auto found = std::ranges::find_if(commands, [&](const std::string& command) {
    return CompareTexts(command, name) == kTextsEqual;
  });
  return found == commands.end() ? int16_t{0} : static_cast<int16_t>(found - commands.begin() + 1);
}

}  // namespace

void BuildCommandLists() {
  Vocabulary& words = Words();
  // The members not given here become empty, so a second build doesn't add to the old index.
  // ThemesOf has to come after this assignment, as it reads the commands and keeps views of the
  // theme names.
  words = {ReadTexts(kNamesOfCommands), ReadTexts(kKeywordTexts), ReadTexts(kSymbolTexts),
           ReadTexts(kFurtherSymbolTexts), ReadTexts(kCommandThemeTexts)};
  for (int16_t i = 1; i <= std::ssize(words.commands); ++i)
    if (CanBeTyped(TextAt(words.commands, i))) words.byName.push_back(i);
  words.themes = ThemesOf(words);
  SortCommandLists();
}

void SortCommandLists() {
  Vocabulary& words = Words();
  const auto byName = [&](int16_t a, int16_t b) {
    return IsBefore(TextAt(words.commands, a), TextAt(words.commands, b));
  };
  // FindCommandByName bisects this index, so it must follow the order of texts in use.
  std::ranges::stable_sort(words.byName, byName);
  std::ranges::stable_sort(words.themes, IsBefore, &CommandTheme::name);
  for (CommandTheme& theme : words.themes) std::ranges::stable_sort(theme.commands, byName);
}

void UpdateSortOrder(bool ofDatabase) {
  constexpr int16_t kOfProgram = 3, kOfDatabase = -3;
  if (!gSettings.twoByteScript)
    UseTextLanguage(
        ReadPrefShort("TRI2"_4, ofDatabase ? kOfDatabase : kOfProgram, kUsualTextLanguage));
  SortCommandLists();
}

std::string_view SymbolText(int16_t symbol) {
  const Vocabulary& words = ReadyWords();
  // This symbol is 32, below the first further one, yet its text is in the second list.
  if (symbol == kDereferenceSymbol) return TextAt(words.furtherSymbols, kFurtherDereference);
  if (symbol < kFirstFurtherSymbol) return TextAt(words.symbols, symbol);
  return TextAt(words.furtherSymbols, symbol - kFirstFurtherSymbol + 1);
}

std::string_view OperatorText(uint8_t code) {
  return code <= kLastOperator ? SymbolText(kOperatorSymbols[code]) : std::string_view();
}

std::string_view KeywordText(uint8_t tokenKind) {
  const auto found = std::ranges::find(kKeywordKinds, tokenKind);
  const auto item = static_cast<int32_t>(found - kKeywordKinds.begin() + 1);
  // An unknown kind asks for item 13, which is empty in a list of twelve words.
  return TextAt(ReadyWords().keywords, item);
}

uint8_t FindKeyword(PView name) {
  const Texts& keywords = ReadyWords().keywords;
  // Runs backwards, so the last of several equal words wins. Empty texts are skipped, or an empty
  // name could match one.
  for (size_t i = std::min(keywords.size(), kKeywordKinds.size()); i > 0; --i)
    if (!keywords[i - 1].empty() && AreTextsEqual(name, keywords[i - 1]))
      return kKeywordKinds[i - 1];
  return kEndOfLine;
}

int16_t CountCommandNames() { return static_cast<int16_t>(ReadyWords().commands.size()); }

std::string_view CommandName(int16_t command) { return TextAt(ReadyWords().commands, command); }

int16_t FindCommandByName(PView name) {
  const Vocabulary& words = ReadyWords();
  if (name.empty()) return 0;
  const size_t wildcard = name.find(gSettings.wildcard);
  // A wildcard before the last character can match names that aren't neighbours in the sorted
  // index, so bisection won't do. In a name of five characters that means places 0 to 3; at place
  // 4, or with no wildcard, the index is used.
  if (wildcard < name.size() - 1) return FindAmongAll(words.commands, name);
  const OrderedPlace place = Bisect(static_cast<int32_t>(words.byName.size()), [&](int32_t i) {
    const TextOrder order = CompareTexts(TextAt(words.commands, words.byName[i]), name);
    return order == kTextsEqual ? 0 : order == kFirstTextAfter ? 1 : -1;
  });
  return place.found ? words.byName[place.index] : int16_t{0};
}

const std::vector<CommandTheme>& CommandThemes() { return ReadyWords().themes; }

}  // namespace zv
