/*
 * Finds a text in the methods of the database without reading them anew for each search. LoadTexts
 * reads what is missing or old into gTexts, JoinTexts folds and joins it in gAll, FindInCode walks
 * through that, and PlaceAt turns a hit back into method and line. The listener of FollowCode only
 * marks what has changed; the next search does the reading.
 */
#include "design/common/name_search.h"

#include <string.h>

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/word_break.h"
#include "design/common/code_owners.h"
#include "lang/interp/run/method_code.h"
#include "lang/tokens/token_text.h"
#include "net/protocol/resource_types.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// The end mark between two methods keeps an ordinary search text from matching across them.
constexpr char kLineEnd = '\n', kMethodEnd = '\0';

std::map<int16_t, std::string> gTexts;  // by code
// Codes to be read before the next search. Until then gTexts keeps their former text.
std::set<int16_t> gOldTexts;
bool gAreLoaded = false;

// All texts one behind the other, in upper case, so that a search is one walk through the memory.
struct {
  std::string text;
  struct Begin {
    size_t place;
    int16_t code;
  };
  std::vector<Begin> begins;
  bool isOld = true;
} gAll;

// Nothing: it can't be read.
std::optional<std::string> ReadText(int16_t code) {
  const LoadedMethod method = LoadMethodCode(code);
  if (!method.code) return {};
  const CodeOwner* owner = FindCodeOwner(code);
  // The tokens are turned into text with the table of the owner; a method without one gets an
  // empty definition.
  const TableDefinition table = owner ? owner->item.table : TableDefinition();
  std::string text;
  for (const OwnedHandle& line : method.code->lines)
    text += TokensToText(table, line.get()).text + kLineEnd;
  return text;
}

void LoadTexts() {
  const StPseudoResFile structure(StructurePseudoResFile());
  if (!gAreLoaded) {
    // Set before anything is read, since the listener ignores changes as long as this is false.
    gAreLoaded = true;
    GetAllIndPseudoResources(kCodeType, CountPseudoResources(kCodeType));  // in few exchanges
    for (const int16_t code : GetPseudoResourceIDs(kCodeType)) gOldTexts.insert(code);
  }
  std::set<int16_t> unread;  // the next search tries again
  // Takes the first code each time instead of iterating, because the set may change during
  // ReadText. Unreadable codes are set aside, or the loop would never end.
  while (!gOldTexts.empty()) {
    const int16_t code = *gOldTexts.begin();
    gOldTexts.erase(gOldTexts.begin());  // it can become old again while it is read
    if (std::optional<std::string> text = ReadText(code)) {
      gTexts[code] = std::move(*text);
      gAll.isOld = true;
    } else {
      unread.insert(code);
    }
  }
  gOldTexts = std::move(unread);
}

void JoinTexts() {
  gAll.isOld = false;
  gAll.text.clear();
  gAll.begins.clear();
  for (const auto& [code, text] : gTexts) {
    // The map goes by code and the places only grow, so `begins` is sorted, as the binary search
    // in PlaceAt needs.
    gAll.begins.push_back({gAll.text.size(), code});
    gAll.text += FoldForSearch(text) + kMethodEnd;
  }
}

bool IsWholeName(std::string_view text, size_t begin, size_t end) {
  // `end` is the place behind the match, and the end of the text counts as a break. "ITEM" in
  // "ITEMS" is refused, as the S joins on.
  const auto joins = [&](size_t at) { return at < text.size() && !IsWordBreak(text, at); };
  return (begin == 0 || !joins(begin - 1)) && !joins(end);
}

CodePlace PlaceAt(size_t place) {
  // Finds the first method that begins behind the place; the one before it holds the hit. With
  // begins at 0, 40 and 95, place 50 gives the one at 40 and 10 as the place within its text. The
  // first begin is 0, so there is one before.
  const auto behind = std::ranges::upper_bound(gAll.begins, place, {},
                                               [](const auto& begin) { return begin.place; });
  const auto& [start, code] = behind[-1];
  // The text as it was written, not the folded one. Places agree because folding keeps the length.
  const std::string_view text = gTexts[code];
  const size_t inText = place - start;
  const size_t lineStart = text.rfind(kLineEnd, inText) + 1;  // the first line begins at 0
  const std::string_view line = text.substr(lineStart, text.find(kLineEnd, inText) - lineStart);
  const auto number = std::count(text.begin(), text.begin() + ptrdiff_t(inText), kLineEnd) + 1;
  return {code, static_cast<int32_t>(number),
          std::string(line.substr(std::min(line.find_first_not_of(' '), line.size())))};
}

}  // namespace

std::vector<CodePlace> FindInCode(std::string_view text, SearchFor what, size_t most) {
  std::vector<CodePlace> found;
  const std::string wanted = FoldForSearch(text);
  // An empty text would match at every place.
  if (wanted.empty()) return found;
  LoadTexts();
  if (gAll.isOld) JoinTexts();
  const std::string& all = gAll.text;
  for (size_t at = 0; found.size() < most;) {
    const void* next = memmem(all.data() + at, all.size() - at, wanted.data(), wanted.size());
    if (!next) break;
    const auto place = static_cast<size_t>(static_cast<const char*>(next) - all.data());
    at = place + wanted.size();
    // A refused hit is skipped as a whole: `at` is already behind it.
    if (what == SearchFor::kName && !IsWholeName(all, place, at)) continue;
    found.push_back(PlaceAt(place));
    at = std::min(all.find(kLineEnd, at - 1), all.size());  // the line stands there once
  }
  return found;
}

std::string FoldForSearch(std::string_view text) {
  static const auto kUpper = [] {  // thousands of names are folded with each key
    std::array<char, 256> upper;
    for (size_t c = 0; c < upper.size(); ++c)
      upper[c] = static_cast<char>(UpperChar(static_cast<uint8_t>(c)));
    return upper;
  }();
  std::string folded(text);
  // Without the cast, characters above 127 could become negative indexes.
  for (char& c : folded) c = kUpper[static_cast<uint8_t>(c)];
  return folded;
}

void FollowCode() {
  RegisterResourceListener(kCodeType, [](uint32_t, int16_t id, int16_t change) {
    // Before the first search there is nothing to keep up to date; LoadTexts will take every code
    // then.
    if (!gAreLoaded) return;
    if (change == kResourceRemoved) {
      gOldTexts.erase(id);
      // The joined text is out of date only if the removed method was part of it.
      gAll.isOld |= gTexts.erase(id) > 0;
    } else {
      gOldTexts.insert(id);
    }
  });
}

void ForgetCode() {
  gTexts.clear();
  gOldTexts.clear();
  // The fresh value has isOld set, so the next search joins the texts again.
  gAll = {};
  gAreLoaded = false;
}

}  // namespace zv
