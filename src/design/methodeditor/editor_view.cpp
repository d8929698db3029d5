/*
 * Draws a method's text in one pane, with line numbers, break points and fold marks, and turns
 * points in the view into places in the text. Each view registers with the document that the panes
 * share. News of a change mostly asks for a later redraw or sets a flag, and Idle then takes
 * drops, makes room and scrolls, in this order. Lines count in the document, rows count what shows
 * of it, and pixels start at the scroll position. Geometry rests on the measures that
 * UpdateMetrics takes, so Draw begins with it.
 */
#include "design/methodeditor/editor_view.h"

#include <algorithm>

#include "design/debugger/breaks/break_manager.h"
#include "design/methodeditor/method_panes.h"
#include "design/methodeditor/text_geometry.h"
#include "lang/tokens/method_styles.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_events.h"
#include "toolbox/graphics/geometry/color_icon.h"

namespace zv {
namespace {

constexpr int32_t kMarks = 14;      // of break points, beside the line numbers
constexpr int32_t kFoldMarks = 20;  // between them and the text
constexpr int32_t kRoomBehind = 100;
constexpr int32_t kGuideColor = 0xE0E0E0, kMarginColor = 0xF4F4F4, kNumberColor = 0x808080;

// Points down, or to the right.
void DrawFoldMark(VPainter& painter, int32_t x, int32_t y, bool isFolded) {
  constexpr int32_t kHalf = 4;
  painter.SetLineColor(kNumberColor);
  // Five strokes that shrink to a point. Folded, they are upright, from 9 pixels high at x - 2 to
  // the tip at x + 2; open, they lie flat, from y - 2 down to y + 2.
  for (int32_t i = 0; i <= kHalf; ++i) {
    if (isFolded)
      painter.DrawLine(x + i - 2, y - kHalf + i, x + i - 2, y + kHalf - i);
    else
      painter.DrawLine(x - kHalf + i, y - 2 + i, x + kHalf - i, y - 2 + i);
  }
}

void DrawBreakPoint(VPainter& painter, int32_t point, const VRect& place) {
  const VIcon icon(nullptr, GetBreakPointIcon(point));
  if (!icon.GetIcon()) return;
  painter.PushOrigin(place.GetX() + (place.GetWidth() - icon.GetWidth()) / 2,
                     place.GetY() + (place.GetHeight() - icon.GetHeight()) / 2);
  painter.DrawPixels(icon);
  painter.PopOrigin();
}

}  // namespace

ME_EditorView::ME_EditorView(ME_Document& document, VSplittedPane& pane, MethodPanes& panes,
                             EditorHost* host)
    : VScrolledView(&pane), fDocument(document), fPane(pane), fPanes(panes), fHost(host) {
  constexpr int32_t kTextCursor = 1;
  SetCursorID(kTextCursor);
  SetActive(true);
  // The document calls its views when it changes, so the destructor must take this one out again.
  document.AddView(*this);
}

ME_EditorView::~ME_EditorView() { fDocument.RemoveView(*this); }

// --- What has changed ---

void ME_EditorView::TextChanged(int32_t, int32_t, bool) {
  UpdateContentSize();
  Refresh(Redraw::kLater);
}

void ME_EditorView::SelectionChanged() {
  fTipTime.reset();
  ShowCaret();
  // Only the active pane follows the selection; the other one of a split window keeps its place.
  // The scrolling itself waits for Idle.
  fScrollsToSelection = &fPanes.GetActivePane() == &fPane;
  Refresh(Redraw::kLater);
}

void ME_EditorView::CloseNames() {
  if (!fNames.IsOpen()) return;
  fNames.Close();
  Refresh(Redraw::kLater);
}

void ME_EditorView::SettingsChanged() {
  // Widths measured in the former font no longer count; Draw collects them again.
  fWidest = 0;
  if (GetWindowRef()) UpdateMetrics(*TextMeasure(GetWindowRef()));
  TextChanged(0, fDocument.CountLines(), true);
}

// --- Geometry ---

void ME_EditorView::UpdateMetrics(VPainter& painter) {
  SetPainterMethodFont(painter);
  painter.ClearTextStyle();
  // At least 1, since RowAt divides by it.
  const int32_t height = std::max<int32_t>(painter.GetLineHeight(), 1);
  fAscent = painter.GetAscent();
  fDigitWidth = static_cast<int32_t>(painter.GetCharWidth('9'));
  // This runs at each drawing, so the content is sized again only when the height has really
  // changed.
  if (std::exchange(fLineHeight, height) != height) UpdateContentSize();
}

void ME_EditorView::UpdateContentSize() {
  SetContentSize(fPanes.GetWidest() + kRoomBehind, int64_t{fLineHeight} * fDocument.Rows().Count());
  HandleMessage(this, kLayOutScrollBars, static_cast<intptr_t>(Redraw::kLater));
}

void ME_EditorView::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == GetWidth() && height == GetHeight()) return;
  VScrolledView::SetSize(width, height, redraw);
  UpdateContentSize();
}

int32_t ME_EditorView::MarginWidth() const {
  if (!GetMethodEditorSettings().showsLineNumbers) return kMarks;
  const auto digits = static_cast<int32_t>(std::to_string(fDocument.CountLines()).size());
  // With 250 lines and digits 7 wide this is 3 * 7 + 4 + 14 = 39. The margin widens when the count
  // reaches 10, 100 and so on, and the text moves with it.
  return digits * fDigitWidth + 4 + kMarks;
}

int32_t ME_EditorView::TextLeft(int32_t line) const {
  const MethodEditorSettings& settings = GetMethodEditorSettings();
  // A margin of 39 with fold marks and an indent of 2 steps of 16 gives 39 + 20 + 32 = 91, less
  // what is scrolled. The margin itself doesn't scroll sideways.
  return MarginWidth() + (settings.foldsBlocks ? kFoldMarks : 2) +
         fDocument.Line(line).indent * settings.indentStep - static_cast<int32_t>(GetScrollH());
}

int32_t ME_EditorView::TopOfRow(int32_t row) const {
  return static_cast<int32_t>(int64_t{row} * fLineHeight - GetScrollV());
}

int32_t ME_EditorView::RowAt(int32_t y) const {
  return static_cast<int32_t>((y + GetScrollV()) / fLineHeight);
}

TextPlace ME_EditorView::PlaceAt(const VPoint& point) {
  const LineRows& rows = fDocument.Rows();
  // Division rounds toward zero, so RowAt would take a point just above the text for one in row 0.
  if (point.GetY() + GetScrollV() < 0) return {};
  const int32_t row = RowAt(point.GetY()), line = rows.LineAt(row);
  // Below the last row the place is the end of the line, wherever the point is sideways.
  if (row >= rows.Count()) return {line, fDocument.LengthOf(line)};
  if (!GetWindowRef()) return {line, 0};
  TextMeasure painter(GetWindowRef());
  return {line, ColumnAt(*painter, *fDocument.Line(line).content, point.GetX() - TextLeft(line))};
}

VRect ME_EditorView::CaretRect(VPainter& painter, TextPlace place) {
  SetPainterMethodFont(painter);
  const int32_t x =
      TextLeft(place.line) + WidthTo(painter, *fDocument.Line(place.line).content, place.column);
  return {x, TopOfRow(fDocument.Rows().RowOf(place.line)), 1, fLineHeight};
}

void ME_EditorView::ScrollToSelection() {
  // Cleared before the returns below, so that Idle asks once for each change.
  fScrollsToSelection = false;
  if (!GetWindowRef()) return;
  TextMeasure painter(GetWindowRef());
  const VRect caret = CaretRect(*painter, fDocument.GetCaret());
  const TextRange selection = fDocument.GetSelection();
  const int32_t left = MarginWidth() + kFoldMarks, height = GetHeight();
  // All of what is selected, if there is room; and what is far away comes with what stands above
  // it.
  int32_t top = CaretRect(*painter, selection.start).GetY();
  int32_t bottom = CaretRect(*painter, selection.end).GetY() + fLineHeight;
  if (bottom - top > height) {
    top = caret.GetY();
    bottom = top + fLineHeight;
  }
  // In a height of 300 with rows of 16, a row at 310 scrolls by 26, just enough to show it. One at
  // 700 is more than a height away and scrolls by 700 - 100, which leaves a third of the view
  // above it.
  int32_t dh = 0, dv = 0;
  if (bottom > height) dv = bottom - height;
  if (top < 0) dv = top;
  if (top < -height || bottom > 2 * height) dv = top - height / 3;
  if (caret.GetX() < left) dh = caret.GetX() - left - fLineHeight;
  if (caret.GetX() > GetWidth() - fLineHeight) dh = caret.GetX() - GetWidth() + 3 * fLineHeight;
  if (dh == 0 && dv == 0) return;
  // fWidest knows only lines that were drawn, so the caret may stand beyond the width known so
  // far, where scrolling couldn't reach.
  fPanes.MakeRoomFor(caret.GetX() + static_cast<int32_t>(GetScrollH()));
  // The first scroll may do away with this view, so the reference is asked before the second.
  const FrameRef self(this);
  if (dv != 0) HandleMessage(this, kScrollV, dv);
  if (self && dh != 0) HandleMessage(this, kScrollH, dh);
}

// --- Drawing ---

void ME_EditorView::Draw(VPainter& painter) {
  UpdateMetrics(painter);
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kLookWhiteRole);
  painter.PaintRectCoords(0, 0, GetWidth(), GetHeight());

  const int32_t count = fDocument.Rows().Count();
  // Without rows last is -1, and the loops don't run.
  const int32_t first = RowAt(0), last = std::min(RowAt(GetHeight()), count - 1);
  for (int32_t row = first; row <= last; ++row) {
    const int32_t line = fDocument.Rows().LineAt(row), left = TextLeft(line);
    DrawRange(painter, row, fFlash.IsShown() ? fFlash.Range() : fDocument.GetSelection());
    DrawBlockMarks(painter, row);
    const int32_t width =
        DrawLineText(painter, *fDocument.Line(line).content, left, TopOfRow(row) + fAscent);
    // left has the scroll position taken off, so it is added again. Idle hands the result to the
    // panes.
    fWidest = std::max(fWidest, left + width + static_cast<int32_t>(GetScrollH()));
  }
  DrawCaret(painter);
  // The margin comes after the text, to cover what is scrolled sideways beneath it; the list of
  // names lies above both.
  DrawMargin(painter, first, last);
  if (fNames.IsOpen())
    fNames.Draw(painter, CaretRect(painter, fDocument.GetCaret()), GetWidth(), GetHeight());
}

// Whole lines reach to the edge.
void ME_EditorView::DrawRange(VPainter& painter, int32_t row, const TextRange& range) {
  const auto [start, end] = range;
  const int32_t line = fDocument.Rows().LineAt(row);
  if (start == end || line < start.line || line > end.line) return;
  const int32_t left = line == start.line ? CaretRect(painter, start).GetX() : TextLeft(line);
  const int32_t right = line == end.line ? CaretRect(painter, end).GetX() : GetWidth();
  if (fPanes.GetScrolledView()->HasFocus())
    painter.HiliteRect(left, TopOfRow(row), right - left, fLineHeight);
  else
    painter.HiliteFrameRect(left, TopOfRow(row), right - left, fLineHeight);
}

void ME_EditorView::DrawBlockMarks(VPainter& painter, int32_t row) {
  constexpr int32_t kGuide = 11, kArrow = 11;
  const MethodEditorSettings& settings = GetMethodEditorSettings();
  if (!settings.foldsBlocks) return;
  const int32_t line = fDocument.Rows().LineAt(row), top = TopOfRow(row), left = TextLeft(line);
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColor(kGuideColor);
  for (int32_t level = 1; level <= fDocument.Line(line).indent; ++level) {
    // With left at 91 and steps of 16, an indent of 2 draws guides at 64 and 48. Each is as high
    // as its row, so those of neighbouring rows join.
    const int32_t x = left - level * settings.indentStep - kGuide;
    painter.DrawLine(x, top, x, top + fLineHeight - 1);
  }
  if (!fDocument.OpensBlock(line)) return;
  DrawFoldMark(painter, left - kArrow, top + fLineHeight / 2, fDocument.Line(line).isFolded);
}

void ME_EditorView::DrawMargin(VPainter& painter, int32_t firstRow, int32_t lastRow) {
  const int32_t width = MarginWidth();
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(kMarginColor);
  painter.PaintRectCoords(0, 0, width, GetHeight());
  painter.SetLineColor(kGuideColor);
  painter.DrawLine(width - 1, 0, width - 1, GetHeight());
  for (int32_t row = firstRow; row <= lastRow; ++row) {
    const int32_t point = fHost ? fHost->BreakPointAt(fDocument.Rows().LineAt(row)) : 0;
    if (point != 0)
      DrawBreakPoint(painter, point, {width - kMarks, TopOfRow(row), kMarks - 1, fLineHeight});
  }
  // Break points are drawn before this return, since they show without line numbers, too.
  if (!GetMethodEditorSettings().showsLineNumbers) return;
  painter.ClearTextStyle();
  painter.SetTextColorRGB(kNumberColor);
  for (int32_t row = firstRow; row <= lastRow; ++row) {
    const std::string number = std::to_string(fDocument.Rows().LineAt(row) + 1);
    const auto length = static_cast<int32_t>(painter.GetTextWidth(number));
    painter.SetTextPosition(width - kMarks - length, TopOfRow(row) + fAscent);
    painter.DrawText(number);
  }
}

void ME_EditorView::DrawCaret(VPainter& painter) {
  const bool isTyping = HasFocus() && fCaretIsOn && fDocument.isEditable;
  const bool shows = isTyping && fDocument.GetSelection().IsEmpty();
  // A drop place shows its caret without focus or blinking, and goes before the real one.
  if (!shows && !fDropPlace) return;
  const VRect caret = CaretRect(painter, fDropPlace ? *fDropPlace : fDocument.GetCaret());
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kLookBlackRole);
  painter.FillRect(caret);
}

void ME_EditorView::ShowCaret() {
  fCaretIsOn = true;
  fNextBlink = TickCount() + GetCaretTime();
}

void ME_EditorView::FocusIdle() {
  if (fTipTime && TickCount() > *fTipTime && !fNames.IsOpen()) ShowCompletionTip();
  if (TickCount() < fNextBlink) return;
  // ShowCaret switches the caret on and sets the time of the next blink, so the old state is kept
  // to be turned round.
  const bool isOn = fCaretIsOn;
  ShowCaret();
  fCaretIsOn = !isOn;
  const int32_t row = fDocument.Rows().RowOf(fDocument.GetCaret().line);
  RefreshRect(0, TopOfRow(row), GetWidth(), fLineHeight, Redraw::kLater);
}

void ME_EditorView::Idle(bool busy) {
  VScrolledView::Idle(busy);
  if (busy) fFlash.End();
  if (fDropped) TakeDrop();
  fPanes.MakeRoomFor(fWidest);
  if (fFlash.Advance()) Refresh(Redraw::kLater);
  if (fScrollsToSelection) ScrollToSelection();
}

void ME_EditorView::TakeFocus() {
  VScrolledView::TakeFocus();
  fPanes.SetActivePane(fPane);
  ShowCaret();
  Refresh(Redraw::kLater);
}

void ME_EditorView::LoseFocus(VFrame* next) {
  VScrolledView::LoseFocus(next);
  fNames.Close();
  // Leaving the text also ends the typing in the current line.
  fDocument.LeaveLine();
  Refresh(Redraw::kLater);
}

}  // namespace zv
