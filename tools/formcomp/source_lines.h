#pragma once

// Sources that are read line by line: forms, styles, ranges of ids, contracts.
//
// A line is words between blanks. "#" at the start of a word begins a comment; a backslash at the
// end of a line joins the next one to it.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "tools/rescomp/source.h"

namespace zv {

// UTF-8 as the program's 8-bit text; fails at a character that it lacks.
std::string ToProgramText(std::string_view utf8, const SourcePlace& place);
std::string FromProgramText(std::string_view text);

// Some editors put a mark in front, which says that UTF-8 follows.
std::string_view WithoutByteOrderMark(std::string_view text);

class SourceLine {
 public:
  SourceLine(SourcePlace place, std::string_view text);

  const SourcePlace& Place() const { return fPlace; }
  int Indent() const { return fIndent; }

  bool AtEnd() const { return fNext == fWords.size(); }
  bool AtText() const { return !AtEnd() && fWords[fNext].isText; }
  bool At(std::string_view word) const;

  std::string TakeWord();  // such as 20,30 or key=esc or style="small"
  std::string TakeText();  // in quotes, as the program's text
  std::string TakeName();  // the same, or a word
  bool TakeIf(std::string_view word);
  void Expect(std::string_view word);
  int TakeNumber(int lowest, int highest);
  // Two numbers and what stands between them: 20,30 100x20 380..32767
  std::pair<int, int> TakePair(std::string_view separator, int lowest, int highest);
  void ExpectEnd() const;

  [[noreturn]] void Fail(std::string_view message) const { throw SourceError(fPlace, message); }

 private:
  struct Word {
    std::string text;
    bool isText = false;
  };
  size_t ReadQuoted(std::string_view text, size_t at, std::string& word) const;

  SourcePlace fPlace;
  int fIndent = 0;
  std::vector<Word> fWords;
  size_t fNext = 0;
};

int NumberOf(std::string_view text, int lowest, int highest, const SourcePlace& place);
std::pair<int, int> PairOf(std::string_view text, std::string_view separator, int lowest,
                           int highest, const SourcePlace& place);

// The bits with changes such as "+24,-3".
uint64_t ChangedBits(uint64_t bits, std::string_view changes, const SourcePlace& place);
std::string ChangesOfBits(uint64_t usual, uint64_t bits);

// The lines that say anything, read as they are asked for.
class LineReader {
 public:
  LineReader(std::string file, std::string_view text)
      : fFile(std::move(file)), fText(WithoutByteOrderMark(text)) {}

  const SourceLine* Peek();  // null at the end
  SourceLine Take();
  // What follows the line taken last, up to a line of ">>": text in another language.
  std::vector<std::string> TakeBlock();

 private:
  std::string_view ReadPhysicalLine();

  std::string fFile;
  std::string fText;
  size_t fAt = 0;
  int fLine = 0;
  std::optional<SourceLine> fNext;
};

}  // namespace zv
