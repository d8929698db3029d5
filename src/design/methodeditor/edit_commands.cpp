#include "design/methodeditor/edit_commands.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "design/common/stored_methods.h"
#include "lang/tokens/method_line.h"

namespace zv {
namespace {

constexpr UndoSeries kDeleting = kFirstOwnSeries;
constexpr std::string_view kBlanks = " \t\xCA";

// Only line ends, tabs and what can be seen.
std::string PlainText(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '\n' && i > 0 && text[i - 1] == '\r') continue;
    if (c == '\n' || c == '\r')
      plain += '\r';
    else if (c == '\t' || static_cast<uint8_t>(c) >= ' ')
      plain += c;
  }
  return plain;
}

// One that ends where a line begins doesn't touch that line.
std::pair<int32_t, int32_t> SelectedLines(const ME_Document& document) {
  const auto [start, end] = document.GetSelection();
  const bool endsBefore = end.column == 0 && end.line > start.line;
  return {start.line, end.line - endsBefore};
}

// One for each line.
std::vector<TextRange> SelectedPieces(const ME_Document& document) {
  const auto [start, end] = document.GetSelection();
  std::vector<TextRange> pieces;
  for (int32_t line = start.line; line <= end.line; ++line)
    pieces.push_back({line == start.line ? start : TextPlace{line, 0},
                      line == end.line ? end : TextPlace{line, document.LengthOf(line)}});
  return pieces;
}

bool ChangeSelectedLines(ME_Document& document, std::string_view name,
                         SharedLine (*changed)(const ZvFieldReference& home,
                                               const LineContent& line)) {
  TextEdit edit(document, name);
  if (!edit) return false;
  const auto [first, last] = SelectedLines(document);
  for (int32_t line = first; line <= last; ++line)
    if (SharedLine content = changed(document.Home(), *document.Line(line).content))
      edit.ReplaceLine(line, std::move(content));
  const TextRange range = document.GetSelection();
  if (range.IsEmpty()) {
    edit.selection.SetCaret(document.Clamp(range.start));
  } else {
    const bool hasNext = last + 1 < document.CountLines();
    edit.selection.Set({first, 0}, hasNext ? TextPlace{last + 1, 0} : document.End());
  }
  return true;
}

bool IsCommentOrEmpty(const LineContent& line) {
  const size_t first = line.text.find_first_not_of(kBlanks);
  return first == line.text.npos || line.text[first] == '`';
}

}  // namespace

bool TypeText(ME_Document& document, std::string_view text) {
  const bool endsLine = text.find('\r') != text.npos;
  {
    TextEdit edit(document, "Typing", kTyping);
    if (!edit) return false;
    edit.Replace(document.GetSelection(), text);
  }
  if (endsLine) document.Steps().EndSeries();
  return true;
}

bool PasteText(ME_Document& document, std::string_view text, std::string_view name) {
  return InsertText(document, document.GetSelection(), text, name);
}

bool InsertText(ME_Document& document, const TextRange& range, std::string_view text,
                std::string_view name, size_t caret) {
  TextEdit edit(document, name);
  if (!edit) return false;
  const TextPlace start = document.Clamp(range.start);
  const bool hasCaret = caret < text.size();
  const std::string head = PlainText(text.substr(0, hasCaret ? caret : text.size())),
                    tail = hasCaret ? PlainText(text.substr(caret)) : std::string();
  const std::string before = document.GetText({{start.line, 0}, start}) + head;
  edit.Replace(range, head + tail);
  if (!hasCaret) return true;
  // The language has written the lines in its own way.
  const std::string_view typed = std::string_view(before).substr(before.rfind('\r') + 1);
  const int32_t line = start.line + static_cast<int32_t>(std::ranges::count(before, '\r'));
  edit.selection.SetCaret(
      {line, MovedColumn(typed, document.TextOf(line), static_cast<int32_t>(typed.size()))});
  return true;
}

bool DeleteText(ME_Document& document, CaretWay way, CaretUnit unit) {
  TextRange range = document.GetSelection();
  if (!range.IsEmpty()) return ClearSelection(document);
  (way == CaretWay::kBack ? range.start : range.end) =
      PlaceBeside(document, range.start, way, unit);
  if (range.IsEmpty()) return false;
  TextEdit edit(document, "Delete", kDeleting);
  if (edit) edit.Replace(range, "");
  return static_cast<bool>(edit);
}

bool ClearSelection(ME_Document& document, std::string_view name) {
  if (document.GetSelection().IsEmpty()) return document.isEditable;
  TextEdit edit(document, name);
  if (edit) edit.Replace(document.GetSelection(), "");
  return static_cast<bool>(edit);
}

CopiedCode CopySelection(const ME_Document& document) {
  CopiedCode code{.text = document.GetSelectedText(), .home = document.Home()};
  if (!DefinitionOfHome(code.home)) return code;
  std::string named;
  for (const auto& [start, end] : SelectedPieces(document)) {
    if (start.line > document.GetSelection().start.line) named += '\r';
    named += PieceWithoutHome(document.TextOf(start.line), start.column, end.column, code.home);
  }
  if (named != code.text) code.named = std::move(named);
  return code;
}

std::string CopyForOtherPrograms(const ME_Document& document) {
  const std::vector<TextRange> pieces = SelectedPieces(document);
  if (pieces.size() == 1) return document.GetSelectedText();
  std::string text;
  for (const TextRange& piece : pieces) {
    const int32_t line = piece.start.line;
    if (line > pieces.front().start.line) text += '\r';
    if (piece.start.column == 0 && !piece.IsEmpty())
      text.append(static_cast<size_t>(document.Line(line).indent), '\t');
    text += document.GetText(piece);
  }
  return text;
}

bool MoveSelection(ME_Document& document, TextPlace to, bool copies) {
  if (to.line != document.GetCaret().line) document.LeaveLine();  // which writes it anew
  const TextRange from = document.GetSelection();
  const std::string text = document.GetSelectedText();
  if (!copies && to >= from.start && to <= from.end) return true;
  TextEdit edit(document, copies ? "Copy" : "Move");
  if (!edit) return false;
  // What lies further down goes first, so that the other place stays where it is.
  const bool goesUp = to <= from.start;
  if (!copies && goesUp) edit.Replace(from, "");
  TextPlace end = edit.Replace({to, to}, text);
  if (!copies && !goesUp) {
    edit.Replace(from, "");
    if (end.line == from.end.line) end.column += from.start.column - from.end.column;
    end.line -= from.end.line - from.start.line;
  }
  edit.selection.SetCaret(document.Clamp(end));
  return true;
}

bool ToggleComment(ME_Document& document) {
  const auto [first, last] = SelectedLines(document);
  bool areComments = true;
  for (int32_t line = first; line <= last; ++line)
    areComments &= IsCommentOrEmpty(*document.Line(line).content);
  if (!areComments) {
    return ChangeSelectedLines(document, "Comment", [](const auto& home, const LineContent& line) {
      return FinishedLine(home, TypedLine(home, "`" + line.text));
    });
  }
  return ChangeSelectedLines(document, "Uncomment", [](const auto& home, const LineContent& line) {
    const size_t mark = line.text.find('`');
    if (mark == line.text.npos) return SharedLine();
    return FinishedLine(home, TypedLine(home, line.text.substr(mark + 1)));
  });
}

bool RenameCalls(ME_Document& document, std::string_view before, std::string_view now) {
  TextEdit edit(document, "Rename");
  bool calls = false;
  for (int32_t line = 0; edit && line < document.CountLines(); ++line) {
    const std::string& code = document.Line(line).content->code;
    const OwnedHandle tokens(NewHandleOf(code.data(), code.size()));
    if (code.empty() || !tokens || !RenameCallsInLine(tokens.get(), before, now)) continue;
    edit.ReplaceLine(line, LineOfTokens(document.Home(), tokens.get()));
    calls = true;
  }
  if (calls) edit.selection.SetCaret(document.Clamp(edit.selection.Caret()));
  return calls;
}

bool SwapAssignments(ME_Document& document) {
  return ChangeSelectedLines(document, "Swap Assignment",
                             [](const auto& home, const LineContent& line) {
                               CParser parser;
                               parser.Lex(home, line.text);
                               if (!parser.tokens || !SwapAssignment(parser.tokens.get()))
                                 return SharedLine();
                               return LineOfTokens(home, parser.tokens.get());
                             });
}

}  // namespace zv
