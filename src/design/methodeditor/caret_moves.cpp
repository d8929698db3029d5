#include "design/methodeditor/caret_moves.h"

#include <algorithm>

#include "data/structure/word_break.h"
#include "lang/tokens/method_line.h"
#include "lang/tokens/token_check.h"

namespace zv {
namespace {

// Steps through the text. The end of a line is a character that stands between words.
class Walker {
 public:
  Walker(const ME_Document& document, TextPlace place) : fDocument(document), fPlace(place) {}

  TextPlace Place() const { return fPlace; }
  bool Step(CaretWay way) {
    const TextPlace before = fPlace;
    way == CaretWay::kForward ? Advance() : GoBack();
    return fPlace != before;
  }
  // The character in this direction.
  bool IsAtBreak(CaretWay way) const {
    const int32_t column = fPlace.column - (way == CaretWay::kBack);
    return column < 0 || column >= fDocument.LengthOf(fPlace.line) ||
           IsWordBreak(fDocument.TextOf(fPlace.line), static_cast<size_t>(column));
  }

 private:
  void Advance() {
    if (fPlace.column < fDocument.LengthOf(fPlace.line)) {
      ++fPlace.column;
    } else if (fPlace.line + 1 < fDocument.CountLines()) {
      fPlace = {fPlace.line + 1, 0};
    }
  }
  void GoBack() {
    if (fPlace.column > 0) {
      --fPlace.column;
    } else if (fPlace.line > 0) {
      fPlace = {fPlace.line - 1, fDocument.LengthOf(fPlace.line - 1)};
    }
  }

  const ME_Document& fDocument;
  TextPlace fPlace;
};

// From a hidden line to the nearest one that shows. There may be none behind it.
TextPlace PastFolds(const ME_Document& document, TextPlace place, CaretWay way, TextPlace from) {
  const LineRows& rows = document.Rows();
  if (!rows.IsHidden(place.line)) return place;
  const int32_t row = rows.RowOf(place.line);
  if (way == CaretWay::kForward)
    return row + 1 < rows.Count() ? TextPlace{rows.LineAt(row + 1), 0} : from;
  const int32_t line = rows.LineAt(row);
  return {line, document.LengthOf(line)};
}

}  // namespace

TextPlace PlaceBeside(const ME_Document& document, TextPlace place, CaretWay way, CaretUnit unit) {
  Walker walker(document, place);
  if (unit == CaretUnit::kCharacter) {
    walker.Step(way);
  } else {
    while (walker.IsAtBreak(way) && walker.Step(way)) continue;
    while (!walker.IsAtBreak(way) && walker.Step(way)) continue;
  }
  return walker.Place();
}

TextRange WordAt(const ME_Document& document, TextPlace place) {
  Walker start(document, place), end(document, place);
  while (!start.IsAtBreak(CaretWay::kBack) && start.Step(CaretWay::kBack)) continue;
  while (!end.IsAtBreak(CaretWay::kForward) && end.Step(CaretWay::kForward)) continue;
  return {start.Place(), end.Place()};
}

TextRange ShownLineAt(const ME_Document& document, TextPlace place) {
  const LineRows& rows = document.Rows();
  const int32_t row = rows.RowOf(place.line);
  const TextPlace end =
      row + 1 < rows.Count() ? TextPlace{rows.LineAt(row + 1), 0} : document.End();
  return {{rows.LineAt(row), 0}, end};
}

namespace {

// In one line. The tokens have the runs as their places.
std::optional<TextRange> EnclosingInLine(const ME_Document& document, const TextRange& range) {
  const int32_t line = range.start.line;
  CParser parser;
  parser.Lex(document.Home(), document.TextOf(line));
  const std::vector<TokenRecord> tokens =
      parser.tokens ? ReadTokens(parser.tokens.get()) : std::vector<TokenRecord>();
  const std::vector<TextRun>& runs = parser.runs;
  const auto placeOf = [&](size_t first, size_t last) {
    return TextRange{{line, runs[first].start}, {line, runs[last].end}};
  };
  std::optional<size_t> open;
  int depth = 0;
  for (size_t i = std::min(tokens.size(), runs.size()); i > 0 && !open; --i) {
    const TextRun& run = runs[i - 1];
    if (run.start >= range.start.column) continue;
    const bool isInside = range.start.column < run.end && range.end.column < run.end;
    if (tokens[i - 1].kind == kLiteralToken && isInside) return placeOf(i - 1, i - 1);
    depth += (tokens[i - 1].kind == kCloseParenthesis && run.end <= range.start.column) -
             (tokens[i - 1].kind == kOpenParenthesis);
    if (depth < 0) open = i - 1;
  }
  if (!open) return std::nullopt;
  depth = 0;
  for (size_t i = *open; i < tokens.size(); ++i) {
    depth += (tokens[i].kind == kOpenParenthesis) - (tokens[i].kind == kCloseParenthesis);
    if (depth == 0) return placeOf(*open, i);
  }
  return std::nullopt;
}

}  // namespace

std::optional<TextRange> EnclosingRange(const ME_Document& document) {
  const TextRange range = document.GetSelection();
  if (range.start.line == range.end.line)
    if (const auto inLine = EnclosingInLine(document, range); inLine && *inLine != range)
      return inLine;
  const int32_t indent = document.Line(range.start.line).indent;
  if (indent == 0) return std::nullopt;
  int32_t first = range.start.line, last = range.end.line;
  while (first > 0 && document.Line(first).indent >= indent) --first;
  while (last + 1 < document.CountLines() && document.Line(last).indent >= indent) ++last;
  const bool isCloser = document.Line(last).indent == indent - 1 && !document.OpensBlock(last);
  const bool hasNoEnd = last + 1 == document.CountLines() && document.Line(last).indent >= indent;
  const int32_t behind = last + (isCloser || hasNoEnd);
  return TextRange{{first, 0},
                   behind < document.CountLines() ? TextPlace{behind, 0} : document.End()};
}

TextRange WithoutLineEnd(const ME_Document& document, const TextRange& range) {
  const int32_t line = range.end.line - 1;
  if (range.end.column > 0 || line < range.start.line) return range;
  return {range.start, {line, document.LengthOf(line)}};
}

TextPlace StartOfMove(const ME_Document& document, CaretWay way, bool extends) {
  const bool isForward = way == CaretWay::kForward;
  if (extends) return document.GetWholeSelection().MovingEnd(isForward);
  const TextRange range = document.GetSelection();
  if (!isForward || range.IsEmpty()) return isForward ? range.end : range.start;
  return WithoutLineEnd(document, range).end;
}

bool MoveTo(ME_Document& document, TextPlace place, bool extends) {
  ME_Selection selection = document.GetWholeSelection();
  extends ? selection.ExtendTo(place) : selection.SetCaret(place);
  if (selection == document.GetWholeSelection()) return false;
  document.Select(selection);
  return true;
}

bool MoveCaret(ME_Document& document, CaretWay way, CaretUnit unit, bool extends) {
  const TextRange range = document.GetSelection();
  const bool isForward = way == CaretWay::kForward;
  if (!extends && !range.IsEmpty())
    return MoveTo(document, isForward ? range.end : range.start, false);
  const TextPlace from = StartOfMove(document, way, extends);
  const TextPlace beside = PlaceBeside(document, from, way, unit);
  return MoveTo(document, PastFolds(document, beside, way, from), extends);
}

bool MoveToEdge(ME_Document& document, CaretWay way, bool ofText, bool extends) {
  const bool isForward = way == CaretWay::kForward;
  const LineRows& rows = document.Rows();
  const int32_t row = ofText ? (isForward ? rows.Count() - 1 : 0)
                             : rows.RowOf(StartOfMove(document, way, extends).line);
  const int32_t line = rows.LineAt(row);
  return MoveTo(document, {line, isForward ? document.LengthOf(line) : 0}, extends);
}

}  // namespace zv
