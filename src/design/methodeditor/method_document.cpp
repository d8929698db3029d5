/*
 * Holds the lines of a method while it is edited, with what is selected, which blocks are folded
 * and the steps to take back. Changes go through a TextEdit: it exchanges lines at once, and its
 * destructor brings indentation, rows and views up to date and adds one step for all of them. The
 * line that is being typed stays as it was typed until the selection leaves it or its code is
 * asked for; FinishLine then has the language write it. Exchange touches nothing but the lines, so
 * Show has to follow before anybody relies on rows or indentation.
 */
#include "design/methodeditor/method_document.h"

#include <algorithm>
#include <utility>

namespace zv {
namespace {

constexpr char kLineEnd = '\r';

// There is one piece more than there are returns, so an empty text gives one empty piece and the
// result is never empty.
std::vector<std::string_view> SplitLines(std::string_view text) {
  std::vector<std::string_view> lines;
  for (size_t start = 0; start != text.npos;) {
    const size_t end = text.find(kLineEnd, start);
    lines.push_back(text.substr(start, end - start));
    start = end == text.npos ? end : end + 1;
  }
  return lines;
}

}  // namespace

// --- Selection ---

TextPlace ME_Selection::Caret() const {
  // The anchor is what was selected first, which may be more than a place. The caret is at the
  // start only if the selection reaches out in front of it.
  return fRange.start < fAnchor.start ? fRange.start : fRange.end;
}

// The end that a key moves. With an anchor from column 3 to 6 and no more selected, forward moves
// 6 and backward moves 3. Once the selection reaches to 9, backward moves the 9, so that it
// shrinks before it grows to the other side.
TextPlace ME_Selection::MovingEnd(bool forward) const {
  if (forward) return fRange.start < fAnchor.start ? fRange.start : fRange.end;
  return fRange.end > fAnchor.end ? fRange.end : fRange.start;
}

void ME_Selection::Set(TextPlace a, TextPlace b) {
  fRange = fAnchor = {std::min(a, b), std::max(a, b)};
}

// The anchor stays selected in any case. If it is 3 to 6, place 9 gives 3 to 9, place 1 gives 1 to
// 6, and place 5 leaves 3 to 6.
void ME_Selection::ExtendTo(TextPlace place) {
  fRange = place > fAnchor.end ? TextRange{fAnchor.start, place}
                               : TextRange{std::min(place, fAnchor.start), fAnchor.end};
}

// --- What is stored ---

void ME_Document::Clear() {
  fLastNumber = 1;
  // One empty line: a document always has at least one, and other methods count on it.
  fLines = {MethodLine{.content = std::make_shared<LineContent>(), .number = fLastNumber}};
  fRows.Update(fLines);
  fSelection = {};
  fTypedLine.reset();
  fSteps.Clear();
  MarkSaved();
  Show(0, 1, true);
}

void ME_Document::MarkSaved() {
  fSteps.MarkSaved();
  // Indexed by the number of a line, it holds the line's place at the time of saving, from 1. 0
  // stands for numbers that no line had then.
  fStored.assign(static_cast<size_t>(fLastNumber) + 1, 0);
  for (int32_t i = 0; i < CountLines(); ++i) fStored[static_cast<size_t>(fLines[i].number)] = i + 1;
}

int32_t ME_Document::StoredLine(int32_t line) const {
  const auto number = static_cast<size_t>(Line(line).number);
  // A number beyond the table was given out after the last saving, so the line isn't stored yet.
  return number < fStored.size() ? fStored[number] : 0;
}

// For each stored line its place now, from 1, or 0 if it is gone. After the second of three lines
// has been deleted this is 1, 0, 2.
std::vector<int16_t> ME_Document::MovedLines() const {
  const auto last = std::ranges::max_element(fStored);
  std::vector<int16_t> moved(last == fStored.end() ? 0 : static_cast<size_t>(*last));
  for (int32_t i = 0; i < CountLines(); ++i)
    if (const int32_t stored = StoredLine(i); stored > 0)
      moved[static_cast<size_t>(stored - 1)] = static_cast<int16_t>(std::min(i + 1, INT16_MAX));
  return moved;
}

void ME_Document::SetCode(const StoredCode& code) {
  Clear();
  // The empty line from Clear stays then.
  if (code.lines.empty()) return;
  fLines.clear();
  fLines.reserve(code.lines.size());
  for (const OwnedHandle& line : code.lines)
    fLines.push_back(
        {.content = LineOfCode(fHome, {*line, static_cast<size_t>(GetHandleSize(line.get()))}),
         .number = ++fLastNumber});
  // Once more, as Clear has noted just its own empty line.
  MarkSaved();
  Show(0, CountLines(), true);
}

// Finishes the lines on the way, since what was typed last has no code yet. A line that has none
// even then, or gets no memory, is selected for the user to see, and nothing is returned. Too many
// lines also give nothing, but select none.
std::optional<std::vector<OwnedHandle>> ME_Document::GetCode() {
  std::vector<OwnedHandle> code;
  for (int32_t i = 0; i < CountLines(); ++i) {
    FinishLine(i);
    const std::string& bytes = fLines[i].content->code;
    if (!bytes.empty()) code.emplace_back(NewHandleOf(bytes.data(), bytes.size()));
    if (!bytes.empty() && code.back()) continue;
    SelectLine(i);
    return std::nullopt;
  }
  if (code.size() > kMostMethodLines) return std::nullopt;
  return code;
}

// --- The text ---

TextPlace ME_Document::Clamp(TextPlace place) const {
  if (place.line < 0) return {};
  if (place.line >= CountLines()) return End();
  return {place.line, std::clamp(place.column, 0, LengthOf(place.line))};
}

// Takes a range that lies within the text; Clamp is for others. A range that ends at column 0 of a
// line ends with a return.
std::string ME_Document::GetText(const TextRange& range) const {
  std::string text;
  for (int32_t line = range.start.line; line <= range.end.line; ++line) {
    const std::string_view whole = TextOf(line);
    const int32_t start = line == range.start.line ? range.start.column : 0;
    const int32_t end = line == range.end.line ? range.end.column : LengthOf(line);
    if (line > range.start.line) text += kLineEnd;
    text += whole.substr(static_cast<size_t>(start), static_cast<size_t>(end - start));
  }
  return text;
}

// Swaps the lines that both sides have in common and then moves the rest of the longer side. With
// 3 old lines and 1 new one, one is swapped and two are moved out. The old lines come back in
// their order, so a second call with them restores the state before.
std::vector<MethodLine> ME_Document::Exchange(int32_t first, int32_t count,
                                              std::vector<MethodLine> lines) {
  const auto start = fLines.begin() + first;
  const int32_t common = std::min(count, static_cast<int32_t>(lines.size()));
  std::swap_ranges(lines.begin(), lines.begin() + common, start);
  if (common < count) {
    lines.insert(lines.end(), std::make_move_iterator(start + common),
                 std::make_move_iterator(start + count));
    fLines.erase(start + common, start + count);
  } else {
    fLines.insert(start + common, std::make_move_iterator(lines.begin() + common),
                  std::make_move_iterator(lines.end()));
    lines.resize(static_cast<size_t>(common));
  }
  return lines;
}

void ME_Document::Show(int32_t first, int32_t end, bool moved) {
  // Indentation comes first, because the rows depend on it and the views on both. A changed block
  // may shift lines far behind `end`, so the views hear of those as well.
  const int32_t seen = UpdateIndentation(fLines, first, end);
  fRows.Update(fLines);
  for (MethodView* view : fViews) view->TextChanged(first, std::max(seen, end), moved);
}

// It stays what the last step has made of it: taking that back brings the older line.
bool ME_Document::FinishLine(int32_t line) {
  // Keeps the old line alive: its text is still needed to move the selection after it.
  const SharedLine typed = fLines[line].content;
  if (fTypedLine == line) fTypedLine.reset();
  if (typed->IsFinished()) return false;
  SharedLine finished = FinishedLine(fHome, typed);
  // It couldn't be stored and stays as it was typed.
  if (finished == typed) return false;
  const auto move = [&](TextPlace place) {
    if (place.line == line) place.column = MovedColumn(typed->text, finished->text, place.column);
    return place;
  };
  // Has to come before the next line, which moves `finished` away.
  fSelection.Move(move);
  fLines[line].content = std::move(finished);
  Show(line, line + 1, false);
  return true;
}

// --- What is selected ---

void ME_Document::TellSelection() {
  for (MethodView* view : fViews) view->SelectionChanged();
}

void ME_Document::Select(ME_Selection selection) {
  selection.Move([this](TextPlace place) { return Clamp(place); });
  // Setting the same selection again doesn't end the series.
  if (selection != fSelection) fSteps.EndSeries();
  fSelection = selection;
  const auto [start, end] = GetSelection();
  if (fTypedLine && (start.line != *fTypedLine || end.line != *fTypedLine)) FinishLine(*fTypedLine);
  // Asked for again, because finishing the line may have moved the columns.
  RevealLine(GetSelection().start.line);
  RevealLine(GetSelection().end.line);
  TellSelection();
}

void ME_Document::Select(TextPlace a, TextPlace b) {
  ME_Selection selection;
  selection.Set(a, b);
  Select(selection);
}

// With its line end, that is up to the start of the next line. The last line has none.
void ME_Document::SelectLine(int32_t line) {
  Select({line, 0}, line + 1 < CountLines() ? TextPlace{line + 1, 0} : End());
}

void ME_Document::LeaveLine() {
  if (fTypedLine && FinishLine(*fTypedLine)) TellSelection();
}

// --- Blocks ---

bool ME_Document::OpensBlock(int32_t line) const {
  return zv::OpensBlock(Line(line).content->kind);
}

void ME_Document::FoldsChanged(int32_t line) {
  Show(line, line + 1, true);
  // If the caret or the start of the selection is hidden now, the caret goes to the start of the
  // line that shows in place of the hidden one.
  if (!fRows.IsHidden(GetCaret().line) && !fRows.IsHidden(GetSelection().start.line)) return;
  fSelection.SetCaret({fRows.LineAt(fRows.RowOf(GetSelection().start.line)), 0});
  TellSelection();
}

void ME_Document::ToggleBlock(int32_t line, bool withInnerBlocks) {
  if (!OpensBlock(line)) return;
  const bool folds = !fLines[line].isFolded;
  const int32_t end = withInnerBlocks ? EndOfBlock(fLines, line) : line + 1;
  // The inner blocks all follow the state that the outer one gets, whatever their own was.
  for (int32_t i = line; i < end; ++i) fLines[i].isFolded = folds && OpensBlock(i);
  FoldsChanged(line);
}

void ME_Document::FoldAll(bool folds) {
  for (int32_t i = 0; i < CountLines(); ++i) fLines[i].isFolded = folds && OpensBlock(i);
  FoldsChanged(0);
}

// Goes up and unfolds the lines that are indented less than the last one it has found, until it
// reaches indent 0. From a line at indent 2 with 0, 1, 1 above it, it opens the nearer 1, passes
// over the other and opens the 0.
void ME_Document::RevealLine(int32_t line) {
  if (!fRows.IsHidden(line)) return;
  int32_t indent = fLines[line].indent;
  for (int32_t i = line - 1; i >= 0 && indent > 0; --i) {
    if (fLines[i].indent >= indent) continue;
    indent = fLines[i].indent;
    fLines[i].isFolded = false;
  }
  Show(line, line + 1, true);
}

// Goes through all lines even after a fault, since the block check has to see them in order. A
// fault within a line takes the place of a block fault in the same line. Blocks that are left open
// count only if no line had a fault.
LineFault ME_Document::CheckStructure() {
  BlockCheck blocks;
  LineFault first;
  for (int32_t i = 0; i < CountLines(); ++i) {
    FinishLine(i);
    const std::string& code = fLines[i].content->code;
    const OwnedHandle tokens(NewHandleOf(code.data(), code.size()));
    LineFault fault = blocks.Take(fLines[i].content->kind);
    if (LineFault own =
            tokens && !code.empty() ? CCurrentCommand::Locate(tokens.get()) : LineFault())
      fault = std::move(own);
    if (first || !fault) continue;
    first = std::move(fault);
    first.line = i;
  }
  if (!first) first = blocks.End();
  if (first) SelectLine(first.line);
  return first;
}

// --- Changes ---

// The lines that changes have replaced, and what was selected before the first one.
class LinesStep final : public UndoStep {
 public:
  LinesStep(ME_Document& document, std::vector<TextEdit::Change> changes, ME_Selection before)
      : fDocument(document), fChanges(std::move(changes)), fSelection(before) {}

  // Swaps the lines of the document with those kept here, so the same call takes the step back and
  // brings it again. For that the changes are turned round at each call: the last one made must be
  // undone first, as the places of each hold just for the state that it left.
  Outcome Exchange() override {
    int32_t first = INT32_MAX, end = 0;
    std::ranges::reverse(fChanges);
    for (TextEdit::Change& change : fChanges) {
      const auto count = static_cast<int32_t>(change.lines.size());
      if (end > change.first + change.count) end += count - change.count;
      change.lines = fDocument.Exchange(change.first, change.count, std::move(change.lines));
      change.count = count;
      first = std::min(first, change.first);
      end = std::max(end, change.first + count);
    }
    fDocument.fTypedLine.reset();
    fDocument.Show(first, end, true);
    const ME_Selection now = fDocument.GetWholeSelection();
    // Needs the rows that Show has just made. The selection of now is kept for the way back.
    fDocument.Select(std::exchange(fSelection, now));
    return kDone;
  }

  size_t GetSize() const override {
    size_t size = sizeof *this;
    for (const TextEdit::Change& change : fChanges)
      for (const MethodLine& line : change.lines)
        size += sizeof line + line.content->text.size() + line.content->code.size();
    return size;
  }

  // What is typed within lines that were typed already leads back to the same state before.
  bool Join(UndoStep& next) override {
    for (TextEdit::Change& change : static_cast<LinesStep&>(next).fChanges) {
      TextEdit::Change& last = fChanges.back();
      const auto replaced = static_cast<int32_t>(change.lines.size());
      const bool isWithin =
          change.first >= last.first && change.first + replaced <= last.first + last.count;
      // The lines that `next` has replaced were made by this step and are needed no more. If this
      // step put 1 line at 4 and the next made 2 of it, the count becomes 2, and taking it back
      // swaps both for the older lines.
      if (isWithin)
        last.count += change.count - replaced;
      else
        fChanges.push_back(std::move(change));
    }
    return true;
  }

 private:
  ME_Document& fDocument;
  std::vector<TextEdit::Change> fChanges;
  ME_Selection fSelection;
};

// Copies the selection twice: `selection` is for the edit to change, `fBefore` is what taking the
// step back restores.
TextEdit::TextEdit(ME_Document& document, std::string_view name, UndoSeries series)
    : selection(document.fSelection),
      fDocument(document),
      fName(name),
      fSeries(series),
      fBefore(document.fSelection) {}

// Here the edit takes effect for everybody else. The selection is set before Show, so that views
// don't find one that fits the old lines. Without changes nothing happens, and `selection` is
// dropped.
TextEdit::~TextEdit() {
  if (fChanges.empty()) return;
  fDocument.fSelection = selection;
  fDocument.Show(fFirst, fEnd, fMoved);
  fDocument.fSteps.Add(fName, std::make_unique<LinesStep>(fDocument, std::move(fChanges), fBefore),
                       fSeries);
  fDocument.RevealLine(selection.Get().start.line);
  fDocument.RevealLine(selection.Get().end.line);
  fDocument.TellSelection();
}

void TextEdit::Exchange(int32_t first, int32_t count, std::vector<MethodLine> lines) {
  const auto added = static_cast<int32_t>(lines.size());
  // The end of earlier changes shifts with this one, as in LinesStep.
  if (fEnd > first + count) fEnd += added - count;
  fFirst = std::min(fFirst, first);
  fEnd = std::max(fEnd, first + added);
  fMoved |= added != count;
  // Notes how many lines are there now and keeps those that were there before; both are needed to
  // swap them back.
  fChanges.push_back({first, added, fDocument.Exchange(first, count, std::move(lines))});
}

// Builds whole lines from the part in front of the range, the new text and the part behind it, and
// answers the place behind the new text. In "abcdef", putting "X\rY" for columns 2 to 4 gives
// "abX" and "Yef", and the place is column 3 - 2 = 1 of the second line.
TextPlace TextEdit::Replace(const TextRange& range, std::string_view text) {
  if (!fDocument.isEditable) return range.start;
  const TextPlace start = fDocument.Clamp(range.start), end = fDocument.Clamp(range.end);
  const MethodLine& first = fDocument.Line(start.line);
  // Shared pointers and not references, because `head` and `tail` are views into these texts and
  // must last until the end.
  const SharedLine firstLine = first.content, lastLine = fDocument.Line(end.line).content;
  const std::string_view head = std::string_view(firstLine->text).substr(0, size_t(start.column));
  const std::string_view tail = std::string_view(lastLine->text).substr(size_t(end.column));
  const std::vector<std::string_view> pieces = SplitLines(text);

  std::vector<MethodLine> lines;
  for (size_t i = 0; i < pieces.size(); ++i) {
    const bool isLast = i + 1 == pieces.size();
    std::string whole(i == 0 ? head : std::string_view());
    whole += pieces[i];
    if (isLast) whole += tail;
    // Lines that only move are still what they were.
    SharedLine content = i == 0 && whole == firstLine->text ? firstLine
                         : isLast && whole == lastLine->text
                             ? lastLine
                             : TypedLine(fDocument.fHome, std::move(whole));
    // The caret ends up in the last line, so the ones before it are already left and get their
    // final form now.
    if (!isLast) content = FinishedLine(fDocument.fHome, content);
    // The indentation is provisional; Show works it out again.
    lines.push_back({std::move(content), first.indent, i == 0 && first.isFolded,
                     i == 0 ? first.number : ++fDocument.fLastNumber});
  }
  // A line that only moves down takes its number along.
  if (lines.size() > 1 && lines.back().content == lastLine) {
    lines.back().number = fDocument.Line(end.line).number;
    // Both lines come from the same one, and a number must not occur twice.
    if (start.line == end.line) lines.front().number = ++fDocument.fLastNumber;
  }
  const TextPlace behind{start.line + static_cast<int32_t>(pieces.size()) - 1,
                         static_cast<int32_t>(lines.back().content->text.size() - tail.size())};
  const std::optional<int32_t> typed = fDocument.fTypedLine;
  // Before the exchange, while the place of that line still holds. Lines within the range are
  // replaced anyway.
  if (typed && (*typed < start.line || *typed > end.line)) fDocument.LeaveLine();
  fDocument.fTypedLine = behind.line;
  Exchange(start.line, end.line - start.line + 1, std::move(lines));
  selection.SetCaret(behind);
  return behind;
}

// The number stays, so it still counts as the same stored line, and so does its fold. `selection`
// is left as it is.
void TextEdit::ReplaceLine(int32_t line, SharedLine content) {
  if (!fDocument.isEditable) return;
  const MethodLine& before = fDocument.Line(line);
  Exchange(line, 1, {{std::move(content), before.indent, before.isFolded, before.number}});
}

}  // namespace zv
