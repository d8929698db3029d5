/*
 * Turns a method line into stored tokens and back into text, and derives block indentation from
 * the first token. Both directions reduce the home to the same place before looking up its fields.
 * They also leave runs that tie stretches of text to how they are displayed.
 */
#include "lang/tokens/method_line.h"

#include <algorithm>
#include <utility>

#include "data/structure/tables.h"
#include "lang/tokens/line_tokenizer.h"

namespace zv {
namespace {

// Behind a name at the end of a line nothing needs to be kept apart.
void RemoveTrailingBlanks(std::string& text, std::vector<TextRun>& runs) {
  // For empty or all-blank text the search gives npos, and npos + 1 is 0, so everything is erased.
  text.erase(text.find_last_not_of(' ') + 1);
  const auto end = static_cast<int32_t>(text.size());
  while (!runs.empty() && runs.back().start >= end) runs.pop_back();
  if (!runs.empty()) runs.back().end = end;
}

// A subtable can be named by its field, or by field 0 within it, as tables are.
ZvFieldReference PlaceOfHome(ZvFieldReference home) {
  // Path {3, 0} with depth 2 becomes {3} with depth 1.
  if (home.depth > 0 && home.path[home.depth - 1] == 0) --home.depth;
  return home;
}

}  // namespace

TableDefinition DefinitionOfHome(const ZvFieldReference& home) {
  if (home.table == 0) return {};
  if (home.field == 0) return GetTable(home.table);
  const FieldPlace place = ResolveFieldToken(PlaceOfHome(home));
  return place ? place.definition.Subtable(place.field) : TableDefinition();
}

void CParser::Lex(const ZvFieldReference& home, std::string_view typed) {
  LexedLine line = ReadMethodLine(PlaceOfHome(home), typed);
  tokens = NewTokenStream();
  // Without tokens the runs and hasOpenText are still set below.
  if (tokens && !line.tokens.Store(tokens.get())) tokens.reset();
  runs = std::move(line.runs);
  hasOpenText = line.hasOpenText;
}

std::string CTokens2Text::ConvertAll(const ZvFieldReference& home, Handle tokens) {
  const TableDefinition table = DefinitionOfHome(home);
  const std::string_view stream = TokensOf(tokens);
  std::string text;
  ShownTokens last;
  runs.clear();
  for (int32_t at = 0; at < std::ssize(stream);) {
    ShownTokens shown = ReadShownTokens(table, stream, at, UnresolvedMarks::kNone);
    // Skipped before `last` changes, so the next gap is judged against the last token that showed
    // text.
    if (shown.text.text.empty()) continue;
    // Taken before the gap is added, so a gap belongs to the run behind it and the runs stay
    // contiguous.
    const auto start = static_cast<int32_t>(text.size());
    text += GapBefore(shown, text, last);
    text += shown.text.text;
    const auto end = static_cast<int32_t>(text.size());
    if (!runs.empty() && runs.back().display == shown.text.display)
      runs.back().end = end;
    else
      runs.push_back({start, end, shown.text.display});
    last = std::move(shown);
  }
  // Blanks at the end of a comment are part of what was typed and stay.
  if (runs.empty() || runs.back().display != DisplayClass::kComment)
    RemoveTrailingBlanks(text, runs);
  return text;
}

uint8_t FirstTokenKind(Handle tokens) {
  TokenRecord first;
  int32_t offset = 0;
  ReadNextToken(tokens, first, offset);
  return first.kind;
}

bool OpensBlock(uint8_t firstKind) { return IndentAfter(firstKind) > 0; }

// With "case of" at level 0, what follows is at 2, a case line at 1, its body at 2 again, and the
// closing line back at 0.
int32_t IndentBefore(uint8_t firstKind) {
  switch (firstKind) {
    case kEndWhile:
    case kElse:
    case kEndIf:
    case kCase:
    case kEndFor:
    case kUntil: return -1;
    case kEndCase: return -2;
    default: return 0;
  }
}

int32_t IndentAfter(uint8_t firstKind) {
  switch (firstKind) {
    case kWhile:
    case kIf:
    case kElse:
    case kCase:
    case kFor:
    case kRepeat: return 1;
    case kCaseOf: return 2;
    default: return 0;
  }
}

bool SwapAssignment(Handle tokens) {
  const std::string_view stream = TokensOf(tokens);
  std::vector<TokenRecord> line;
  for (int32_t at = 0; at < std::ssize(stream);) ReadNextToken(stream, line.emplace_back(), at);
  const auto sign = std::ranges::find(line, kAssignment, &TokenRecord::kind);
  if (sign == line.end()) return false;
  const auto comment = std::ranges::find(sign, line.end(), kComment, &TokenRecord::kind);
  // The target goes behind the value, and then the sign between them.
  const auto target = std::rotate(line.begin(), sign, comment);
  std::rotate(line.begin(), line.begin() + 1, target);
  TokenWriter swapped;
  for (const TokenRecord& token : line) swapped.Append(token);
  return swapped.Store(tokens);
}

}  // namespace zv
