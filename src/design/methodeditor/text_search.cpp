/*
 * Finds a pattern in the lines of a method and replaces it throughout. FindText and ReplaceAll
 * each build a Finder for the pattern and ask it line by line, so a match can't reach across two
 * lines. FindText goes from a place towards one end of the document and doesn't start again at the
 * other. ReplaceAll puts the changed lines into one TextEdit.
 */
#include "design/methodeditor/text_search.h"

#include <algorithm>
#include <array>

#include "data/structure/word_break.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// Looks for one pattern in many lines.
class Finder {
 public:
  explicit Finder(const SearchPattern& pattern) : fPattern(pattern) {
    // Each byte is folded once here, so that comparing two characters is two lookups. When case
    // matters the table maps every byte to itself.
    for (int c = 0; c <= UINT8_MAX; ++c) {
      const auto character = static_cast<uint8_t>(c);
      fSame[character] = pattern.matchesCase ? character : UpperCharKeepDiacritics(character);
    }
  }

  // The first one that begins at `from` or behind it; npos: none.
  size_t Find(std::string_view line, size_t from) const {
    // std::search finds an empty pattern everywhere, and ReplaceAll would then never get on.
    if (fPattern.text.empty()) return line.npos;
    // Added rather than subtracted: sizes are unsigned, and the difference would wrap for a line
    // shorter than the pattern. It also keeps `from` inside the line for the search below.
    while (from + fPattern.text.size() <= line.size()) {
      const auto found = std::search(line.begin() + static_cast<ptrdiff_t>(from), line.end(),
                                     fPattern.text.begin(), fPattern.text.end(),
                                     [this](char a, char b) { return Same(a) == Same(b); });
      if (found == line.end()) return line.npos;
      from = static_cast<size_t>(found - line.begin());
      if (!fPattern.isWholeWord || IsWord(line, from)) return from;
      // Part of a longer word. The next try starts one character on, not behind the match, so that
      // a whole word overlapping it isn't missed.
      ++from;
    }
    return line.npos;
  }
  // The last one that ends at `end` or in front of it.
  size_t FindLast(std::string_view line, size_t end) const {
    // Goes through the matches from the left and keeps the last that fits. Overlapping ones count:
    // "aa" in "aaa" is found at 1 when `end` is 3, and at 0 when it is 2.
    size_t last = line.npos;
    for (size_t at = Find(line, 0); at != line.npos && at + fPattern.text.size() <= end;
         at = Find(line, at + 1))
      last = at;
    return last;
  }

 private:
  uint8_t Same(char c) const { return fSame[static_cast<uint8_t>(c)]; }
  bool IsWord(std::string_view line, size_t start) const {
    const size_t end = start + fPattern.text.size();
    return (start == 0 || IsWordBreak(line, start - 1)) &&
           (end == line.size() || IsWordBreak(line, end));
  }

  const SearchPattern fPattern;
  std::array<uint8_t, UINT8_MAX + 1> fSame;
};

}  // namespace

std::optional<TextRange> FindText(const ME_Document& document, const SearchPattern& pattern,
                                  TextPlace from, CaretWay way) {
  const Finder finder(pattern);
  const bool isForward = way == CaretWay::kForward;
  const int32_t end = isForward ? document.CountLines() : -1;
  for (int32_t line = from.line; line != end; line += isForward ? 1 : -1) {
    const std::string_view text = document.TextOf(line);
    const auto column = static_cast<size_t>(from.column);
    // The column limits the search in the first line alone; the others are searched in full.
    const bool isFirst = line == from.line;
    const size_t found = isForward ? finder.Find(text, isFirst ? column : 0)
                                   : finder.FindLast(text, isFirst ? column : text.size());
    if (found == text.npos) continue;
    const TextPlace start{line, static_cast<int32_t>(found)};
    return TextRange{start, {line, start.column + static_cast<int32_t>(pattern.text.size())}};
  }
  return std::nullopt;
}

int32_t ReplaceAll(ME_Document& document, const SearchPattern& pattern, std::string_view by) {
  const Finder finder(pattern);
  TextEdit edit(document, "Replace All");
  if (!edit) return 0;
  int32_t count = 0;
  for (int32_t line = 0; line < document.CountLines(); ++line) {
    const std::string_view text = document.TextOf(line);
    std::string changed;
    size_t copied = 0;
    // The search goes on in the old text, behind the match, so what was put in isn't searched
    // again. Replacing "a" by "aa" in "banana" gives "baanaanaa" and a count of 3.
    for (size_t at = finder.Find(text, 0); at != text.npos; at = finder.Find(text, copied)) {
      changed += text.substr(copied, at - copied);
      changed += by;
      copied = at + pattern.text.size();
      ++count;
    }
    // No match: one would have moved `copied` on by the length of the pattern, which isn't 0 here.
    // The line stays untouched.
    if (copied == 0) continue;
    changed += text.substr(copied);
    const ZvFieldReference& home = document.Home();
    edit.ReplaceLine(line, FinishedLine(home, TypedLine(home, std::move(changed))));
  }
  // The caret's line may have become shorter than its column.
  edit.selection.SetCaret(document.Clamp(edit.selection.Caret()));
  return count;
}

}  // namespace zv
