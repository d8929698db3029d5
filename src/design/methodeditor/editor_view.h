// What shows the text of a method and takes the user's keys and clicks. Several views may show one
// document.
#pragma once

#include <optional>
#include <string>

#include "design/common/design_item.h"
#include "design/methodeditor/bracket_match.h"
#include "design/methodeditor/method_document.h"
#include "design/methodeditor/name_list.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/views/drag/data_drag.h"
#include "toolbox/views/frames/scrolled_view.h"
#include "toolbox/views/split/pane_splitter.h"

namespace zv {

// What the window around the editor does. All of it may be left out.
class EditorHost {
 public:
  virtual CommandTarget* Commands() { return nullptr; }  // of the menu under the mouse
  virtual void CheckMethod() {}                          // the user wants to know what is wrong
  virtual void OpenCalled() {}                           // he asks for the method at the caret
  virtual void ShowHelpOn(int16_t /*command*/) {}
  virtual void LeaveText() {}  // to what stands beside it
  virtual void InsertMacro(const TextRange&, int32_t /*macro*/) {}
  // `plainly`: a command without its arguments.
  virtual void InsertItem(TextPlace, const DesignItem&, bool /*plainly*/) {}
  // In the margin.
  virtual int32_t BreakPointAt(int32_t /*line*/) { return 0; }  // its id; 0: there is none
  virtual void ClickBreakPoint(int32_t /*line*/, const VClic&) {}

 protected:
  ~EditorHost() = default;
};

class MethodPanes;

class ME_EditorView final : public VScrolledView, public MethodView {
 public:
  ME_EditorView(ME_Document& document, VSplittedPane& pane, MethodPanes& panes, EditorHost* host);
  ~ME_EditorView() override;

  ME_Document& Document() const { return fDocument; }
  void ScrollToSelection();
  void SettingsChanged();    // see MethodPanes
  void UpdateContentSize();  // the panes have room for another width
  void CloseNames();         // that may be meant

  void TextChanged(int32_t first, int32_t end, bool moved) override;
  void SelectionChanged() override;

  void Draw(VPainter& painter) override;
  int32_t GetLineStepV() const override { return fLineHeight; }
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;

  KeyResult HandleKey(VKeySwitch& key) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override;
  int32_t GetCursorID(const VPoint& point) const override;
  void Idle(bool busy) override;
  void FocusIdle() override;
  void TakeFocus() override;
  void LoseFocus(VFrame* next) override;

  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  int32_t GetEditState() override;
  bool IsEditTarget() const override { return true; }
  void GetUndoText(VString& text) const override;
  void GetRedoText(VString& text) const override;

  // Texts from other programs and windows, and objects of lists.
  DropTarget* GetDropTarget(const DataDrag& drag) override;

 protected:
  // The margin stays where it is.
  void ContentScrolled(int64_t, int64_t, Redraw) override { Refresh(Redraw::kLater); }

 private:
  class TextDrops;
  class SelectionDragger;
  enum class ClickUnit : uint8_t { kCharacter, kWord, kLine };

  // --- Geometry, in the coordinates of the frame ---
  void UpdateMetrics(VPainter& painter);
  int32_t MarginWidth() const;
  int32_t TextLeft(int32_t line) const;
  int32_t TopOfRow(int32_t row) const;
  int32_t RowAt(int32_t y) const;
  TextPlace PlaceAt(const VPoint& point);
  VRect CaretRect(VPainter& painter, TextPlace place);

  void DrawRange(VPainter& painter, int32_t row, const TextRange& range);
  void DrawBlockMarks(VPainter& painter, int32_t row);
  void DrawMargin(VPainter& painter, int32_t firstRow, int32_t lastRow);
  void DrawCaret(VPainter& painter);
  void ShowCaret();

  // --- Keys ---
  KeyResult TakeKey(const VKeySwitch& key);
  bool MoveByKey(const VKeySwitch& key);
  bool MoveVertically(int32_t rows, bool extends);
  bool TakeTypedText(const VKeySwitch& key);
  void ShowOpening();
  void CompleteName();
  void ListNames();
  KeyResult HandleListKey(const VKeySwitch& key);  // of the names that may be meant
  void TakeSelectedName();
  void ShowCommandHelp();
  void ShowCompletionTip();
  void CopyToClipboard();
  void PasteFromClipboard();

  // --- Mouse ---
  bool IsOnArrow(const VPoint& point, int32_t line) const;
  bool ClickMargin(const VClic& click, TextPlace place);
  void SelectByMouse(VClic& click, TextPlace place);
  void ExtendTo(TextPlace place);
  TextRange UnitAt(TextPlace place) const;
  Rect OutlineOfSelection();
  bool DragSelection(VClic& click, TextPlace place);
  void TakeDrop();
  void ScrollForDrag(const VPoint& mouse);

  ME_Document& fDocument;
  VSplittedPane& fPane;
  MethodPanes& fPanes;
  EditorHost* const fHost;
  int32_t fLineHeight = 16, fAscent = 12, fDigitWidth = 8;
  int32_t fWidest = 0;  // of the lines that have been drawn
  NameList fNames;
  MatchFlash fFlash;
  std::optional<int32_t> fGoalX;  // of the caret while it goes up and down
  ClickUnit fClickUnit = ClickUnit::kCharacter;
  bool fCaretIsOn = true, fScrollsToSelection = false;
  uint32_t fNextBlink = 0;
  std::optional<uint32_t> fTipTime;  // ticks, after which the name that is meant shows

  struct Dropped {
    std::string text;
    std::optional<DesignItem> item;  // in place of the text
    Point mouse;                     // global
    bool isOwn, copies;              // the selection itself
  };
  std::optional<Dropped> fDropped;      // taken when this process has its turn
  std::optional<TextPlace> fDropPlace;  // where a drag would land
  std::unique_ptr<DropTarget> fDrops;
};

}  // namespace zv
