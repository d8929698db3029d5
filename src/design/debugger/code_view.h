// The code of a method that stands still: which line comes next, where it stops, and what a name in
// it is worth.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "design/methodeditor/line_structure.h"
#include "lang/interp/run/method_code.h"
#include "toolbox/views/frames/scrolled_view.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {

// The window around it.
class CodeHost {
 public:
  // "total = 12"; empty: there is nothing to say.
  virtual std::string DescribeValue(const std::string& expression) = 0;
  virtual void WatchExpression(const std::string& text) = 0;
  virtual void MoveArrow(int32_t line) = 0;  // the user wants to go on there
  virtual void MarkClicked(int32_t line, const VClic& click) = 0;

 protected:
  ~CodeHost() = default;
};

// Lines count from 1; the one behind the last stands for the method's end.
class ACodeView final : public VScrolledView {
 public:
  ACodeView(VView* parent, CodeHost& host);

  // The code may go while its text shows. `home`: the table whose fields need no brackets.
  void SetContext(const MethodCode* code, const ZvFieldReference& home, int32_t currentLine,
                  bool canMoveArrow);
  int32_t GetCurrentLine() const { return fCurrent; }
  int32_t GetSelectedLine() const { return fSelectedLine; }  // 0: nothing is selected
  std::string GetSelectedText() const;
  void MarksChanged() { Refresh(Redraw::kLater); }
  bool FindLine(int32_t line, Rect& inWindow);  // its margin, for scripts

  void Draw(VPainter& painter) override;
  int32_t GetLineStepV() const override { return fLineHeight; }
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override { return HandleClick(click); }
  KeyResult HandleKey(VKeySwitch& key) override;
  int32_t GetCursorID(const VPoint& point) const override;
  void Idle(bool busy) override;
  int32_t GetEditState() override;
  bool IsEditTarget() const override { return true; }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  void TakeFocus() override;
  void LoseFocus(VFrame* next) override;

 protected:
  void ContentScrolled(int64_t, int64_t, Redraw) override { Refresh(Redraw::kLater); }

 private:
  class ArrowDragger;
  class TextSelector;
  struct Piece {  // of a line, in characters
    int32_t start = 0, end = 0;
  };

  int32_t LineCount() const { return static_cast<int32_t>(fLines.size()) + 1; }
  int32_t TopOfLine(int32_t line) const;
  int32_t LineAt(int32_t y) const;  // cut to those that there are
  int32_t TextLeft(int32_t line) const;
  void UpdateContentSize();
  void DrawLine(VPainter& painter, int32_t line);
  void DrawMargin(VPainter& painter, const MethodCode& code, int32_t line);
  int32_t ColumnAtPoint(int32_t line, int32_t x);
  // The name at the place, with the brackets that belong to it. Empty: there is none.
  Piece NameAt(int32_t line, int32_t column) const;
  void ShowLine(int32_t line);
  void ShowValueAt(int32_t line, int32_t x);
  void Select(int32_t line, Piece piece);
  Rect PlaceOf(int32_t line, Piece piece);  // in the window
  void DragSelection(const VClic& click);

  CodeHost& fHost;
  std::weak_ptr<const PreparedMethod> fCode;  // later code may have the address of one that is gone
  std::vector<MethodLine> fLines;
  int32_t fCurrent = 0, fDragged = 0;  // 0: the arrow is where it belongs
  bool fCanMoveArrow = false;
  int32_t fLineHeight = 16, fAscent = 12, fWidest = 0;
  int32_t fSelectedLine = 0;
  Piece fSelection;
  VPoint fMouse;
  uint32_t fMouseCame = 0;  // ticks, at where it rests
  TextPlace fTold;          // the name whose value was shown
};

// With its scroll bars.
class CodePane final : public VViewScroller {
 public:
  CodePane(VView* parent, CodeHost& host);
  ACodeView& GetCode() const { return *static_cast<ACodeView*>(GetScrolledView()); }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
};

}  // namespace zv
