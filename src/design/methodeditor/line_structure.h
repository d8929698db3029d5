// The lines of a method that is being edited: their text, the code that they stand for, their
// indentation, and which of them are folded away.
#pragma once

#include <compare>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "lang/tokens/token_stream.h"
#include "lang/tokens/token_text.h"

namespace zv {

// In the characters that are stored, both from 0. No text of a line holds its end.
struct TextPlace {
  int32_t line = 0, column = 0;
  auto operator<=>(const TextPlace&) const = default;
};
struct TextRange {
  TextPlace start, end;
  bool IsEmpty() const { return start == end; }
  bool operator==(const TextRange&) const = default;
};

// Shared by the method and the steps that can be taken back, so nobody changes one.
struct LineContent {
  std::string text;
  std::vector<TextRun> runs;
  uint8_t kind = kEndOfLine;  // of its first token
  // As it is stored. Empty: somebody has typed here, and it is read when he leaves the line.
  std::string code;

  bool IsFinished() const { return !code.empty(); }
};
using SharedLine = std::shared_ptr<const LineContent>;

// `home`: the table or subtable whose fields need no brackets.
SharedLine LineOfCode(const ZvFieldReference& home, std::string_view code);
SharedLine LineOfTokens(const ZvFieldReference& home, Handle tokens);
SharedLine TypedLine(const ZvFieldReference& home, std::string text);
// As the language writes what was typed. A line that is too long to be stored stays unfinished.
SharedLine FinishedLine(const ZvFieldReference& home, const SharedLine& line);

// For a method that has no such table: its fields get their table in front.
std::string WithoutHome(std::string_view text, const ZvFieldReference& home);
// The same for a piece of a line, which stays as it was written: a name in a text means no field.
std::string PieceWithoutHome(std::string_view line, int32_t start, int32_t end,
                             const ZvFieldReference& home);

// The same place of a line once the language has written it: only blanks come and go.
int32_t MovedColumn(std::string_view before, std::string_view after, int32_t column);

struct MethodLine {
  SharedLine content;
  int32_t indent = 0;
  bool isFolded = false;  // the block that it opens
  int32_t number = 0;     // stays the same wherever the line goes, and however it changes
};

// After the lines from `first` up to `end` have changed. Answers the first line behind them that is
// indented as before: those in front of it may have moved.
int32_t UpdateIndentation(std::vector<MethodLine>& lines, int32_t first, int32_t end);

// The first line behind the block that a line opens.
int32_t EndOfBlock(const std::vector<MethodLine>& lines, int32_t opener);

// The lines that show, one below the other. Hidden are those below a folded one.
class LineRows {
 public:
  void Update(const std::vector<MethodLine>& lines);

  int32_t Count() const { return fCount; }
  int32_t LineAt(int32_t row) const;  // the last one for rows beyond it
  int32_t RowOf(int32_t line) const;  // of a hidden line: that of the one that hides it
  bool IsHidden(int32_t line) const { return LineAt(RowOf(line)) != line; }

 private:
  int32_t fCount = 0;
  std::vector<int32_t> fLines;  // empty: all of them show
};

}  // namespace zv
