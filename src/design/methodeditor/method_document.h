// One method as it is edited: its lines, what is selected in them, and what can be taken back.
// Several views may show it; there is no window in here.
//
// Every change of the text is a TextEdit. It may replace lines several times; when it is over, the
// indentation is right, the views know, and all of it is one step of Undo:
//
//   if (TextEdit edit(document, "Paste"); edit) edit.Replace(document.GetSelection(), text);
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "design/methodeditor/line_structure.h"
#include "lang/tokens/code_bytes.h"
#include "lang/tokens/line_check.h"
#include "platform/base/undo_steps.h"

namespace zv {

// The caret is a selection without text. A selection grows from its anchor, which may be a word or
// a line.
class ME_Selection {
 public:
  TextRange Get() const { return fRange; }
  TextPlace Caret() const;  // the end that was moved last
  // The end that grows or shrinks when the selection is extended in this direction.
  TextPlace MovingEnd(bool forward) const;
  void Set(TextPlace a, TextPlace b);
  void SetCaret(TextPlace place) { Set(place, place); }
  void ExtendTo(TextPlace place);
  template <class Function>
  void Move(Function moved) {  // of each place
    for (TextRange* range : {&fRange, &fAnchor}) *range = {moved(range->start), moved(range->end)};
  }
  bool operator==(const ME_Selection&) const = default;

 private:
  TextRange fRange, fAnchor;
};

// What shows a method. Both calls come once for each command of the user.
class MethodView {
 public:
  // Lines in [first, end) look different; those behind `end` may have moved when `moved`.
  virtual void TextChanged(int32_t first, int32_t end, bool moved) = 0;
  virtual void SelectionChanged() = 0;

 protected:
  ~MethodView() = default;
};

class TextEdit;

class ME_Document {
 public:
  explicit ME_Document(const ZvFieldReference& home = {}) : fHome(home) { Clear(); }

  // --- What is stored ---

  void SetCode(const StoredCode& code);  // forgets all steps
  // Before that: the table of another method, whose fields need no brackets.
  void SetHome(const ZvFieldReference& home) { fHome = home; }
  // Finishes all lines. Nothing: one of them is too long, and is selected then; or there are more
  // than can be stored.
  std::optional<std::vector<OwnedHandle>> GetCode();
  void Clear();

  bool isEditable = true;
  bool IsChanged() const { return !fSteps.IsSaved(); }
  void MarkSaved();
  // Where a line was when the method was last stored, from 1; 0: it is new.
  int32_t StoredLine(int32_t line) const;
  // Where each stored line is now, from 1; 0: it is gone.
  std::vector<int16_t> MovedLines() const;

  // --- The text ---

  int32_t CountLines() const { return static_cast<int32_t>(fLines.size()); }
  const MethodLine& Line(int32_t line) const { return fLines[line]; }
  const std::string& TextOf(int32_t line) const { return fLines[line].content->text; }
  int32_t LengthOf(int32_t line) const { return static_cast<int32_t>(TextOf(line).size()); }
  TextPlace End() const { return {CountLines() - 1, LengthOf(CountLines() - 1)}; }
  TextRange All() const { return {{}, End()}; }
  TextPlace Clamp(TextPlace place) const;
  std::string GetText(const TextRange& range) const;  // with '\r' between lines
  std::string GetSelectedText() const { return GetText(GetSelection()); }
  const ZvFieldReference& Home() const { return fHome; }

  // --- What is selected ---

  TextRange GetSelection() const { return fSelection.Get(); }
  TextPlace GetCaret() const { return fSelection.Caret(); }
  const ME_Selection& GetWholeSelection() const { return fSelection; }
  // A line that was typed in and is left now gets the form that the language gives it. What a
  // folded block hides of the selection shows.
  void Select(ME_Selection selection);
  void Select(TextPlace a, TextPlace b);
  void SetCaret(TextPlace place) { Select(place, place); }
  void SelectLine(int32_t line);
  void LeaveLine();  // the same for the caret's own line: another window comes to the front
  std::optional<int32_t> GetTypedLine() const { return fTypedLine; }  // that he has not left yet

  // --- Blocks ---

  const LineRows& Rows() const { return fRows; }
  bool OpensBlock(int32_t line) const;
  void ToggleBlock(int32_t line, bool withInnerBlocks = false);
  void FoldAll(bool folds);
  void RevealLine(int32_t line);

  // Finishes all lines. The first fault of the method, whose line is selected.
  LineFault CheckStructure();

  // --- What can be taken back ---

  UndoSteps& Steps() { return fSteps; }
  bool Undo() { return fSteps.Undo(); }
  bool Redo() { return fSteps.Redo(); }

  // --- Views ---

  void AddView(MethodView& view) { fViews.push_back(&view); }
  void RemoveView(MethodView& view) { std::erase(fViews, &view); }

 private:
  friend class TextEdit;
  friend class LinesStep;

  std::vector<MethodLine> Exchange(int32_t first, int32_t count, std::vector<MethodLine> lines);
  void Show(int32_t first, int32_t end, bool moved);
  void FoldsChanged(int32_t line);
  bool FinishLine(int32_t line);
  void TellSelection();

  ZvFieldReference fHome;
  std::vector<MethodLine> fLines;
  LineRows fRows;
  ME_Selection fSelection;
  std::optional<int32_t> fTypedLine;  // that the user hasn't left since he typed there
  int32_t fLastNumber = 0;            // of lines
  std::vector<int32_t> fStored;       // by the numbers of the lines: where they were, from 1
  UndoSteps fSteps;
  std::vector<MethodView*> fViews;
};

class TextEdit {
 public:
  // The name stands behind "Undo". Nothing happens to a method that can only be read.
  TextEdit(ME_Document& document, std::string_view name, UndoSeries series = kNoSeries);
  ~TextEdit();
  TextEdit(const TextEdit&) = delete;
  TextEdit& operator=(const TextEdit&) = delete;
  explicit operator bool() const { return fDocument.isEditable; }

  // The text may hold several lines, with '\r' between them. The caret goes behind it, and its line
  // counts as typed; answers the place.
  TextPlace Replace(const TextRange& range, std::string_view text);
  // Whole lines, which stay in their place.
  void ReplaceLine(int32_t line, SharedLine content);

  ME_Selection selection;  // afterwards

 private:
  struct Change {
    int32_t first, count;           // lines that are there now
    std::vector<MethodLine> lines;  // that were there in their place
  };
  friend class LinesStep;
  void Exchange(int32_t first, int32_t count, std::vector<MethodLine> lines);

  ME_Document& fDocument;
  const std::string fName;
  const UndoSeries fSeries;
  const ME_Selection fBefore;
  std::vector<Change> fChanges;
  int32_t fFirst = INT32_MAX, fEnd = 0;  // lines that look different
  bool fMoved = false;
};

}  // namespace zv
