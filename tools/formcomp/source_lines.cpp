/*
 * Splits source text into lines of words and hands the words out as numbers, texts or names, with
 * errors that carry the place of the line. LineReader joins physical lines, passes over those
 * without words and holds one parsed SourceLine ahead. A caller then takes the words from left to
 * right, and what it takes moves fNext on. Words stay UTF-8 until TakeText or TakeName turns them
 * into Mac Roman. TakeBlock reads on in the raw text, so it belongs right after Take, while no
 * line is held ahead.
 */
#include "tools/formcomp/source_lines.h"

#include <algorithm>
#include <charconv>

#include "platform/base/text_encodings.h"

namespace zv {
namespace {

constexpr char kBlanks[] = " \t\r";

// Peek asks this before it joins lines, so that a backslash at the end of a comment doesn't
// swallow the line below.
bool IsComment(std::string_view line) {
  const size_t start = line.find_first_not_of(kBlanks);
  return start != line.npos && line[start] == '#';
}

}  // namespace

// Goes by way of UTF-16. A failure in either step throws, so no half-converted text gets out.
std::string ToProgramText(std::string_view utf8, const SourcePlace& place) {
  std::u16string unicode;
  std::string text;
  if (!TextToUnicode(utf8, kTextEncodingUTF8, unicode) ||
      !TextFromUnicode(unicode, kTextEncodingMacRoman, text))
    throw SourceError(place, "a character of \"" + std::string(utf8) + "\" has no Mac Roman code");
  return text;
}

std::string FromProgramText(std::string_view text) {
  std::u16string unicode;
  std::string utf8;
  TextToUnicode(text, kTextEncodingMacRoman, unicode);
  TextFromUnicode(unicode, kTextEncodingUTF8, utf8);
  return utf8;
}

std::string_view WithoutByteOrderMark(std::string_view text) {
  constexpr std::string_view kMark = "\xEF\xBB\xBF";
  return text.substr(text.starts_with(kMark) ? kMark.size() : 0);
}

int NumberOf(std::string_view text, int lowest, int highest, const SourcePlace& place) {
  int number = 0;
  const char* const end = text.data() + text.size();
  const auto result = std::from_chars(text.data(), end, number);
  // The check of ptr refuses a rest, as in "12a". from_chars takes no leading plus or blank, and a
  // number too large for an int fails here too.
  if (result.ec != std::errc() || result.ptr != end)
    throw SourceError(place, "\"" + std::string(text) + "\" is no whole number");
  if (number < lowest || number > highest)
    throw SourceError(place, "the number must lie between " + std::to_string(lowest) + " and " +
                                 std::to_string(highest));
  return number;
}

// Goes from left to right, so the later of two changes to one bit wins. With only bit 3 set,
// "+24,-3" leaves only bit 24; an empty list changes nothing.
uint64_t ChangedBits(uint64_t bits, std::string_view changes, const SourcePlace& place) {
  while (!changes.empty()) {
    const std::string_view change = changes.substr(0, changes.find(','));
    changes.remove_prefix(std::min(change.size() + 1, changes.size()));
    if (change.empty() || (change[0] != '+' && change[0] != '-'))
      throw SourceError(place, "expected + or -");
    // The range keeps the shift defined, as 64 bits can't be shifted by 64 or more.
    const uint64_t bit = uint64_t{1} << NumberOf(change.substr(1), 0, 63, place);
    bits = change[0] == '+' ? bits | bit : bits & ~bit;
  }
  return bits;
}

// The way back from ChangedBits, lower bits first: from bit 3 alone to bit 24 alone is "-3,+24".
// Equal values give an empty text.
std::string ChangesOfBits(uint64_t usual, uint64_t bits) {
  std::string changes;
  for (int number = 0; number < 64; ++number) {
    const uint64_t bit = uint64_t{1} << number;
    if ((bits & bit) == (usual & bit)) continue;
    changes += changes.empty() ? "" : ",";
    changes += (bits & bit ? '+' : '-') + std::to_string(number);
  }
  return changes;
}

// Splits at the first separator. In "1,2,3" the right half is "2,3", which NumberOf refuses.
std::pair<int, int> PairOf(std::string_view text, std::string_view separator, int lowest,
                           int highest, const SourcePlace& place) {
  const size_t middle = text.find(separator);
  if (middle == text.npos)
    throw SourceError(place, "\"" + std::string(text) + "\" should be two numbers with \"" +
                                 std::string(separator) + "\" between them");
  return {NumberOf(text.substr(0, middle), lowest, highest, place),
          NumberOf(text.substr(middle + separator.size()), lowest, highest, place)};
}

SourceLine::SourceLine(SourcePlace place, std::string_view text) : fPlace(std::move(place)) {
  // In a blank line the search gives npos. As the length instead, it skips the loop and leaves the
  // line without words.
  size_t at = std::min(text.find_first_not_of(kBlanks), text.size());
  fIndent = static_cast<int>(at);
  while (at < text.size() && text[at] != '#') {
    // Only a quote at the very start makes a text. style="small" stays a word, without its quotes
    // but with any blanks between them.
    Word word{.isText = text[at] == '"'};
    while (at < text.size() && !std::isspace(static_cast<unsigned char>(text[at]))) {
      if (text[at] == '"')
        at = ReadQuoted(text, at + 1, word.text);
      else
        word.text += text[at++];
    }
    fWords.push_back(std::move(word));
    at = std::min(text.find_first_not_of(kBlanks, at), text.size());
  }
}

size_t SourceLine::ReadQuoted(std::string_view text, size_t at, std::string& word) const {
  for (; at < text.size(); ++at) {
    if (text[at] == '"') return at + 1;
    if (text[at] != '\\') {
      word += text[at];
      continue;
    }
    // A backslash that ends the line counts as a blank here, which the check below refuses.
    const char escaped = ++at < text.size() ? text[at] : ' ';
    if (escaped != 'n' && escaped != '"' && escaped != '\\')
      Fail("unknown character after a backslash");
    word += escaped == 'n' ? '\r' : escaped;
  }
  Fail("the text doesn't end on its line");
}

bool SourceLine::At(std::string_view word) const {
  return !AtEnd() && !AtText() && fWords[fNext].text == word;
}

std::string SourceLine::TakeWord() {
  if (AtEnd()) Fail("the line ends too early");
  if (AtText()) Fail("no text in quotes belongs here");
  return fWords[fNext++].text;
}

// AtText is false at the end of the line as well, so a missing text fails here too.
std::string SourceLine::TakeText() {
  if (!AtText()) Fail("expected a text in quotes");
  return ToProgramText(fWords[fNext++].text, fPlace);
}

std::string SourceLine::TakeName() {
  return AtText() ? TakeText() : ToProgramText(TakeWord(), fPlace);
}

bool SourceLine::TakeIf(std::string_view word) {
  if (!At(word)) return false;
  ++fNext;
  return true;
}

void SourceLine::Expect(std::string_view word) {
  if (!TakeIf(word)) Fail("expected " + std::string(word));
}

int SourceLine::TakeNumber(int lowest, int highest) {
  return NumberOf(TakeWord(), lowest, highest, fPlace);
}

std::pair<int, int> SourceLine::TakePair(std::string_view separator, int lowest, int highest) {
  return PairOf(TakeWord(), separator, lowest, highest, fPlace);
}

void SourceLine::ExpectEnd() const {
  if (!AtEnd()) Fail("nothing was expected at \"" + fWords[fNext].text + "\"");
}

// Gives the same line until Take empties fNext, and the pointer is good only until then.
const SourceLine* LineReader::Peek() {
  while (!fNext && fAt < fText.size()) {
    std::string text(ReadPhysicalLine());
    // Made before lines are joined, so errors name the line where the joined one begins.
    const SourcePlace place{fFile, fLine};
    while (text.ends_with('\\') && !IsComment(text) && fAt < fText.size()) {
      text.pop_back();
      text += ReadPhysicalLine();
    }
    SourceLine line(place, text);
    if (!line.AtEnd()) fNext = std::move(line);
  }
  return fNext ? &*fNext : nullptr;
}

SourceLine LineReader::Take() {
  if (!Peek()) throw SourceError({fFile, fLine}, "the file ends too early");
  SourceLine taken = std::move(*fNext);
  fNext.reset();
  return taken;
}

// Comments, blank lines and backslashes come through as they stand; only line ends are dropped.
std::vector<std::string> LineReader::TakeBlock() {
  const SourcePlace start{fFile, fLine};
  std::vector<std::string> lines;
  while (fAt < fText.size()) {
    const std::string_view line = ReadPhysicalLine();
    if (line.substr(std::min(line.find_first_not_of(kBlanks), line.size())) == ">>") return lines;
    lines.emplace_back(line);
  }
  throw SourceError(start, "the block doesn't end with >>");
}

std::string_view LineReader::ReadPhysicalLine() {
  const size_t end = std::min(fText.find('\n', fAt), fText.size());
  std::string_view line(fText.data() + fAt, end - fAt);
  if (line.ends_with('\r')) line.remove_suffix(1);
  fAt = std::min(end + 1, fText.size());
  ++fLine;
  return line;
}

}  // namespace zv
