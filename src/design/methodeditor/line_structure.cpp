/*
 * Turns stored tokens into shown lines and typed text into tokens, and works out how lines are
 * indented and which are visible. A typed line keeps its text as written until FinishedLine puts
 * it through the parser and renders it anew. Indentation comes from the kind of a line's first
 * token, and folding reads the extent of a block from the indentation. So UpdateIndentation has to
 * run before EndOfBlock or LineRows::Update can be relied on.
 */
#include "design/methodeditor/line_structure.h"

#include <algorithm>
#include <ranges>

#include "lang/tokens/home_fields.h"
#include "lang/tokens/method_line.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

// Of a stored line: its header, its tokens and their end.
std::string CodeOf(Handle tokens) {
  // TokensOf leaves out the header and the two bytes at the end, so both are added to the length;
  // LineOfCode needs the complete stream.
  constexpr size_t kOverhead = sizeof(TokenStreamHeader) + 2;
  return {*tokens, TokensOf(tokens).size() + kOverhead};
}

}  // namespace

SharedLine LineOfCode(const ZvFieldReference& home, std::string_view code) {
  const OwnedHandle tokens(NewHandleOf(code.data(), code.size()));
  // Without memory for the handle the caller gets an empty line, not a null pointer.
  if (!tokens) return std::make_shared<LineContent>();
  CTokens2Text renderer;
  auto line = std::make_shared<LineContent>();
  line->text = renderer.ConvertAll(home, tokens.get());
  line->runs = std::move(renderer.runs);
  line->kind = FirstTokenKind(tokens.get());
  // The bytes are kept as they came, beside the text made from them.
  line->code = code;
  return line;
}

SharedLine LineOfTokens(const ZvFieldReference& home, Handle tokens) {
  return LineOfCode(home, CodeOf(tokens));
}

// Lexing here only supplies the runs and the kind. No code is set, and the text is moved only
// after the parser has read it.
SharedLine TypedLine(const ZvFieldReference& home, std::string text) {
  CParser parser;
  parser.Lex(home, text);
  auto line = std::make_shared<LineContent>();
  line->text = std::move(text);
  line->runs = std::move(parser.runs);
  if (parser.tokens) line->kind = FirstTokenKind(parser.tokens.get());
  return line;
}

SharedLine FinishedLine(const ZvFieldReference& home, const SharedLine& line) {
  if (line->IsFinished()) return line;
  CParser parser;
  parser.Lex(home, line->text);
  // Rendering from tokens gives the line its standard form. If the parser yields no tokens, the
  // typed line is kept, so no text is lost.
  return parser.tokens ? LineOfTokens(home, parser.tokens.get()) : line;
}

std::string WithoutHome(std::string_view text, const ZvFieldReference& home) {
  const TableDefinition table = DefinitionOfHome(home);
  if (!table) return std::string(text);
  std::string all;
  // The test includes the end of the text, so a final return survives: "a\r" is taken as "a" and
  // an empty line, and the return is written before the second.
  for (size_t at = 0; at <= text.size();) {
    const size_t end = std::min(text.find('\r', at), text.size());
    const std::string_view line = text.substr(at, end - at);
    CParser parser;
    parser.Lex(home, line);
    NameHomeTable(table, parser.tokens.get());
    if (at > 0) all += '\r';
    all += parser.tokens ? CTokens2Text().ConvertAll({}, parser.tokens.get()) : std::string(line);
    at = end + 1;
  }
  return all;
}

// The whole line is parsed, since a piece alone could be read differently. Unlike WithoutHome,
// this keeps the user's own spacing.
std::string PieceWithoutHome(std::string_view line, int32_t start, int32_t end,
                             const ZvFieldReference& home) {
  std::string piece(line.substr(size_t(start), size_t(end - start)));
  const std::string table = GetFieldNameText(DefinitionOfHome(home), 0);
  CParser parser;
  parser.Lex(home, line);
  // Going from the last run to the first keeps the earlier columns valid while text is inserted.
  // With a piece from column 5, a field at column 8 gets its table at position 3. Names cut by an
  // edge of the piece, or already starting with a bracket, stay as they are.
  for (const TextRun& run : std::views::reverse(parser.runs)) {
    const std::string_view name =
        TrimBlanks(line.substr(size_t(run.start), size_t(run.end - run.start)));
    const bool isWhole = run.start >= start && run.start + std::ssize(name) <= end;
    if (isWhole && run.display == DisplayClass::kField && !name.starts_with('['))
      piece.insert(size_t(run.start - start), table);
  }
  return piece;
}

// Keeps a place in a line whose blanks have changed by counting the other characters before it.
// Column 3 of "a:=b" has three, and in "a := b" the third ends at column 4. If the new text has
// fewer, its end is the answer.
int32_t MovedColumn(std::string_view before, std::string_view after, int32_t column) {
  const auto isBlank = [](char c) { return c == ' ' || c == '\t' || c == '\xCA'; };
  const std::string_view head = before.substr(0, static_cast<size_t>(column));
  auto left = std::ssize(head) - std::ranges::count_if(head, isBlank);
  size_t moved = 0;
  for (; left > 0 && moved < after.size(); ++moved) left -= !isBlank(after[moved]);
  return static_cast<int32_t>(moved);
}

int32_t UpdateIndentation(std::vector<MethodLine>& lines, int32_t first, int32_t end) {
  int32_t level = 0;
  if (first > 0) level = lines[first - 1].indent + IndentAfter(lines[first - 1].content->kind);
  for (int32_t i = first; i < std::ssize(lines); ++i) {
    MethodLine& line = lines[i];
    const uint8_t kind = line.content->kind;
    // Surplus closing lines stop at 0 instead of going negative.
    const int32_t indent = std::max(0, level + IndentBefore(kind));
    // Behind the changed lines, the first one whose indent is already right ends the work, since
    // those after it depend only on it. The answer is the end of the lines that may look
    // different.
    if (i >= end && line.indent == indent) return i;
    line.indent = indent;
    // A line that no longer opens a block cannot stay folded.
    line.isFolded = line.isFolded && OpensBlock(kind);
    level = indent + IndentAfter(kind);
  }
  return static_cast<int32_t>(lines.size());
}

int32_t EndOfBlock(const std::vector<MethodLine>& lines, int32_t opener) {
  const auto behind =
      std::find_if(lines.begin() + opener + 1, lines.end(),
                   [&](const MethodLine& line) { return line.indent <= lines[opener].indent; });
  return static_cast<int32_t>(behind - lines.begin());
}

void LineRows::Update(const std::vector<MethodLine>& lines) {
  fLines.clear();
  fCount = static_cast<int32_t>(lines.size());
  // With nothing folded, fLines stays empty, and rows and lines are the same numbers.
  if (std::ranges::none_of(lines, &MethodLine::isFolded)) return;
  for (int32_t i = 0; i < std::ssize(lines); i = lines[i].isFolded ? EndOfBlock(lines, i) : i + 1)
    fLines.push_back(i);
  fCount = static_cast<int32_t>(fLines.size());
}

int32_t LineRows::LineAt(int32_t row) const {
  // Rows outside the text give the nearest line, and an empty text gives 0.
  const int32_t known = std::clamp(row, 0, std::max(0, fCount - 1));
  return fLines.empty() ? known : fLines[known];
}

int32_t LineRows::RowOf(int32_t line) const {
  if (fLines.empty()) return line;
  const auto behind = std::ranges::upper_bound(fLines, line);
  return std::max(0, static_cast<int32_t>(behind - fLines.begin()) - 1);
}

}  // namespace zv
