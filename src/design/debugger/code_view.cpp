#include "design/debugger/code_view.h"

#include <algorithm>

#include "design/debugger/aview/control_views.h"
#include "design/debugger/breaks/break_manager.h"
#include "design/methodeditor/text_geometry.h"
#include "lang/interp/run/prepared_code.h"
#include "lang/tokens/method_styles.h"
#include "platform/base/clock.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/views/drag/data_drag.h"
#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/frames/held_mouse.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kMarks = 14, kMargin = 28, kGap = 6, kRoomBehind = 100;
constexpr int16_t kArrowIcon = 852;
constexpr int32_t kMarginColor = 0xF4F4F4, kEdgeColor = 0xE0E0E0;
constexpr int32_t kCurrentColor = 0xC4F6FF;  // pale yellow

bool IsNameClass(DisplayClass display) {
  switch (display) {
    case DisplayClass::kField:
    case DisplayClass::kProcessVariable:
    case DisplayClass::kMethod:
    case DisplayClass::kCommand:
    case DisplayClass::kLocalVariable:
    case DisplayClass::kParameter:
    case DisplayClass::kInterprocessVariable:
    case DisplayClass::kConstant: return true;
    default: return false;
  }
}

// Behind the bracket that closes the one at the place; the place itself: none is opened there.
int32_t EndOfBrackets(std::string_view text, int32_t start) {
  constexpr std::string_view kOpening = "({[", kClosing = ")}]";
  const auto length = static_cast<int32_t>(text.size());
  if (start >= length || kOpening.find(text[size_t(start)]) == kOpening.npos) return start;
  int32_t depth = 0;
  for (int32_t i = start; i < length; ++i) {
    if (kOpening.find(text[size_t(i)]) != kOpening.npos) ++depth;
    if (kClosing.find(text[size_t(i)]) != kClosing.npos && --depth == 0) return i + 1;
  }
  return start;
}

}  // namespace

class ACodeView::ArrowDragger final : public VDragger {
 public:
  ArrowDragger(ACodeView& view, const VClic& click, VViewScroller& scroller)
      : VDragger(view, click), fView(view) {
    SetListener(scroller, false, true);
  }

 protected:
  void TrackMove(int32_t, int32_t) override {
    fView.fDragged = fView.LineAt(CurrentPoint().GetY());
    fView.Refresh(Redraw::kLater);
  }

 private:
  ACodeView& fView;
};

class ACodeView::TextSelector final : public VDragger {
 public:
  TextSelector(ACodeView& view, const VClic& click, int32_t line, int32_t column)
      : VDragger(view, click), fView(view), fLine(line), fColumn(column) {}
  bool hasMoved = false;

 protected:
  void TrackMove(int32_t, int32_t) override {
    const int32_t column = fView.ColumnAtPoint(fLine, CurrentPoint().GetX());
    hasMoved = hasMoved || column != fColumn;
    fView.Select(fLine, {std::min(column, fColumn), std::max(column, fColumn)});
  }

 private:
  ACodeView& fView;
  const int32_t fLine, fColumn;
};

ACodeView::ACodeView(VView* parent, CodeHost& host) : VScrolledView(parent), fHost(host) {
  SetActive(true);
}

void ACodeView::SetContext(const MethodCode* code, const ZvFieldReference& home,
                           int32_t currentLine, bool canMoveArrow) {
  const std::shared_ptr<const PreparedMethod> shown = fCode.lock();
  if (!code || !shown || shown != code->prepared) {
    fLines.clear();
    if (code)
      for (const OwnedHandle& line : code->lines)
        fLines.push_back({.content = LineOfTokens(home, line.get())});
    UpdateIndentation(fLines, 0, static_cast<int32_t>(fLines.size()));
    fWidest = 0;
  }
  fCode = code ? code->prepared : nullptr;
  fCurrent = currentLine;
  fDragged = 0;
  fCanMoveArrow = canMoveArrow;
  fSelectedLine = 0;
  UpdateContentSize();
  ShowLine(fCurrent);
  Refresh(Redraw::kLater);
}

// --- Places ---

int32_t ACodeView::TopOfLine(int32_t line) const {
  return static_cast<int32_t>(int64_t{line - 1} * fLineHeight - GetScrollV());
}

int32_t ACodeView::LineAt(int32_t y) const {
  return std::clamp(static_cast<int32_t>((y + GetScrollV()) / fLineHeight) + 1, 1, LineCount());
}

int32_t ACodeView::TextLeft(int32_t line) const {
  return kMargin + kGap + fLines[size_t(line - 1)].indent * GetMethodEditorSettings().indentStep -
         static_cast<int32_t>(GetScrollH());
}

void ACodeView::UpdateContentSize() {
  SetContentSize(fWidest + kRoomBehind, int64_t{fLineHeight} * LineCount());
  HandleMessage(this, kLayOutScrollBars, static_cast<intptr_t>(Redraw::kLater));
}

void ACodeView::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == GetWidth() && height == GetHeight()) return;
  VScrolledView::SetSize(width, height, redraw);
  UpdateContentSize();
}

// Nothing moves as long as the line is in view, with one more below it.
void ACodeView::ShowLine(int32_t line) {
  if (GetHeight() < fLineHeight) return;
  const int32_t top = TopOfLine(line);
  if (top >= 0 && top + 2 * fLineHeight <= GetHeight()) return;
  HandleMessage(this, kScrollV, top - (GetHeight() / fLineHeight / 2) * fLineHeight);
}

bool ACodeView::FindLine(int32_t line, Rect& inWindow) {
  if (line < 1 || line > LineCount()) return false;
  ShowLine(line);
  const FramePlace place = GetPlace();
  VRect(place.originH, place.originV + TopOfLine(line), kMarks, fLineHeight).ToQDRect(inWindow);
  return true;
}

int32_t ACodeView::ColumnAtPoint(int32_t line, int32_t x) {
  if (line > static_cast<int32_t>(fLines.size()) || !GetWindowRef()) return 0;
  TextMeasure painter(GetWindowRef());
  return ColumnAt(*painter, *fLines[size_t(line - 1)].content, x - TextLeft(line));
}

ACodeView::Piece ACodeView::NameAt(int32_t line, int32_t column) const {
  if (line > static_cast<int32_t>(fLines.size())) return {};
  const LineContent& content = *fLines[size_t(line - 1)].content;
  for (const TextRun& run : content.runs) {
    if (column < run.start || column >= run.end || !IsNameClass(run.display)) continue;
    Piece name{run.start, run.end};
    while (name.end > name.start && content.text[size_t(name.end - 1)] == ' ') --name.end;
    while (name.start < name.end && content.text[size_t(name.start)] == ' ') ++name.start;
    for (int32_t end; (end = EndOfBrackets(content.text, name.end)) > name.end;) name.end = end;
    return name;
  }
  return {};
}

// --- Drawing ---

void ACodeView::Draw(VPainter& painter) {
  SetPainterMethodFont(painter);
  painter.ClearTextStyle();
  const int32_t height = std::max<int32_t>(painter.GetLineHeight() + 1, 1);
  fAscent = painter.GetAscent();
  if (std::exchange(fLineHeight, height) != height) {
    UpdateContentSize();
    ShowLine(fCurrent);
  }
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kLookWhiteRole);
  painter.PaintRectCoords(0, 0, GetWidth(), GetHeight());
  const int32_t first = LineAt(0), last = LineAt(GetHeight());
  for (int32_t line = first; line <= last; ++line) DrawLine(painter, line);
  painter.SetFillColor(kMarginColor);
  painter.PaintRectCoords(0, 0, kMargin, GetHeight());
  painter.SetLineColor(kEdgeColor);
  painter.DrawLine(kMargin - 1, 0, kMargin - 1, GetHeight());
  if (const auto code = fCode.lock())
    for (int32_t line = first; line <= last; ++line) DrawMargin(painter, code->Code(), line);
  if (HasFocus()) DrawFocusLine(painter, *this, {0, 0, GetWidth(), kFocusLine});
}

void ACodeView::DrawLine(VPainter& painter, int32_t line) {
  const int32_t top = TopOfLine(line);
  if (line == fCurrent) {
    painter.SetFillColor(kCurrentColor);
    painter.PaintRectCoords(0, top, GetWidth(), fLineHeight);
  }
  if (line > static_cast<int32_t>(fLines.size())) return;
  const LineContent& content = *fLines[size_t(line - 1)].content;
  const int32_t left = TextLeft(line);
  const int32_t width = DrawLineText(painter, content, left, top + fAscent);
  fWidest = std::max(fWidest, left + width + static_cast<int32_t>(GetScrollH()));
  if (line != fSelectedLine) return;
  const int32_t from = left + WidthTo(painter, content, fSelection.start);
  const int32_t to = left + WidthTo(painter, content, fSelection.end);
  painter.HiliteRect(from, top, to - from, fLineHeight);
}

void ACodeView::DrawMargin(VPainter& painter, const MethodCode& code, int32_t line) {
  const int32_t top = TopOfLine(line);
  const int16_t mark = GetBreakPointIcon(BreakManager().MarkOfLine(code, line));
  PlotDebuggerIcon(painter, {0, top, kMarks, fLineHeight}, mark);
  if (line == (fDragged ? fDragged : fCurrent))
    PlotDebuggerIcon(painter, {kMarks, top, kMargin - kMarks - 1, fLineHeight}, kArrowIcon);
}

void ACodeView::TakeFocus() {
  VScrolledView::TakeFocus();
  Refresh(Redraw::kLater);
}

void ACodeView::LoseFocus(VFrame* next) {
  VScrolledView::LoseFocus(next);
  Refresh(Redraw::kLater);
}

// --- Mouse ---

int32_t ACodeView::GetCursorID(const VPoint& point) const {
  constexpr int32_t kArrow = 0, kTextCursor = 1, kBreakPointCursor = 851;
  if (point.GetX() < kMarks) return kBreakPointCursor;
  return point.GetX() < kMargin ? kArrow : kTextCursor;
}

bool ACodeView::HandleClick(VClic& click) {
  if (click.IsReleased() || fCode.expired()) return true;
  const FrameRef self(this);
  RequestFocus();
  if (!self) return true;
  const int32_t line = LineAt(click.GetY());
  if (click.GetX() < kMarks) {
    fHost.MarkClicked(line, click);
    return true;
  }
  if (click.GetX() < kMargin) {
    if (line != fCurrent || !fCanMoveArrow) return true;
    fDragged = line;
    const bool isDone = ArrowDragger(*this, click, *static_cast<VViewScroller*>(GetParent())).Run();
    if (!self) return true;
    const int32_t wanted = std::exchange(fDragged, 0);
    if (isDone && wanted != 0 && wanted != fCurrent) {
      fCurrent = wanted;
      fHost.MoveArrow(wanted);
    }
    Refresh(Redraw::kLater);
    return true;
  }
  const int32_t column = ColumnAtPoint(line, click.GetX());
  if (click.IsSecondary()) return true;
  if (line == fSelectedLine && column >= fSelection.start && column < fSelection.end) {
    if (click.HasCommandKey())
      fHost.WatchExpression(GetSelectedText());
    else if (HasMovedAway(*this, click))
      DragSelection(click);
    return true;
  }
  TextSelector selector(*this, click, line, column);
  selector.Run();
  if (self && !selector.hasMoved) Select(line, NameAt(line, column));
  return true;
}

Rect ACodeView::PlaceOf(int32_t line, Piece piece) {
  const LineContent& content = *fLines[size_t(line - 1)].content;
  TextMeasure painter(GetWindowRef());
  const int32_t left = TextLeft(line) + WidthTo(*painter, content, piece.start);
  const int32_t right = TextLeft(line) + WidthTo(*painter, content, piece.end);
  const FramePlace place = GetPlace();
  Rect area;
  VRect(place.originH + left, place.originV + TopOfLine(line), right - left, fLineHeight)
      .ToQDRect(area);
  return area;
}

void ACodeView::DragSelection(const VClic& click) {
  Rect outline = PlaceOf(fSelectedLine, fSelection);
  const Rect content = GetWindowGlobalBounds(GetWindowRef());
  OffsetRect(&outline, content.left, content.top);
  DataDrag(VText(PView(GetSelectedText()))).Run(click, nullptr, {}, outline);
}

void ACodeView::Select(int32_t line, Piece piece) {
  fSelectedLine = piece.start < piece.end ? line : 0;
  fSelection = piece;
  Refresh(Redraw::kLater);
}

std::string ACodeView::GetSelectedText() const {
  if (fSelectedLine == 0) return {};
  return fLines[size_t(fSelectedLine - 1)].content->text.substr(
      size_t(fSelection.start), size_t(fSelection.end - fSelection.start));
}

// Beside the name, once the mouse rests on it.
void ACodeView::Idle(bool busy) {
  constexpr uint32_t kDelay = 30;  // ticks
  VScrolledView::Idle(busy);
  int32_t h, v;
  GetMouseLocal(h, v);
  const bool hasMoved = fMouse.GetX() != h || fMouse.GetY() != v;
  fMouse.Set(h, v);
  if (busy || hasMoved) fMouseCame = TickCount();
  if (busy) fTold = {};
  const bool isInText = h >= kMargin && v >= 0 && h < GetWidth() && v < GetHeight() &&
                        v + GetScrollV() < int64_t{fLineHeight} * LineCount();
  if (busy || !isInText || !IsWindowHilited() || TickCount() - fMouseCame < kDelay) return;
  ShowValueAt(LineAt(v), h);
}

void ACodeView::ShowValueAt(int32_t line, int32_t x) {
  const int32_t column = ColumnAtPoint(line, x);
  const bool isSelected =
      line == fSelectedLine && column >= fSelection.start && column <= fSelection.end;
  const Piece piece = isSelected ? fSelection : NameAt(line, column);
  const TextPlace told{line, piece.start};
  if (piece.start >= piece.end || fTold == told) return;
  fTold = told;
  const LineContent& content = *fLines[size_t(line - 1)].content;
  const std::string value = fHost.DescribeValue(
      content.text.substr(size_t(piece.start), size_t(piece.end - piece.start)));
  if (value.empty()) return;
  VEngine::ShowTip(VText(PView(PView(value).substr(0, 255))), PlaceOf(line, piece));
}

// --- Keys ---

KeyResult ACodeView::HandleKey(VKeySwitch& key) {
  if (key.HasCommandKey()) return kKeyNotUsed;
  return HandleScrollKey(key) ? kKeyUsed : kKeyNotUsed;
}

int32_t ACodeView::GetEditState() { return fSelectedLine ? EditBit(kEditCopy) : 0; }

intptr_t ACodeView::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  if (message != kEditCopy) return VScrolledView::HandleMessage(sender, message, parameter);
  if (fSelectedLine != 0) PutClipboardText(VText(PView(GetSelectedText())));
  return 1;
}

// --- The pane around it ---

CodePane::CodePane(VView* parent, CodeHost& host) : VViewScroller(parent) {
  SetScrolledView(new ACodeView(this, host));
  ShowScrollBars(true, true);
  VViewScroller::Layout(Redraw::kNone);
}

intptr_t CodePane::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kScrollH: return ScrollBy(parameter, 0, Redraw::kLater);
    case kScrollV: return ScrollBy(0, parameter, Redraw::kLater);
    case kLayOutScrollBars: Layout(static_cast<Redraw>(parameter)); return 1;
    default: return VViewScroller::HandleMessage(sender, message, parameter);
  }
}

void CodePane::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == GetWidth() && height == GetHeight()) return;
  VViewScroller::SetSize(width, height, redraw);
  Layout(redraw);
}

}  // namespace zv
