/*
 * Draws the bars and boxes and turns clicks on them into drags. A bar starts a dragger for its own
 * line, a box one for a line still to come; the dragger calls SplitPanes until that succeeds and
 * MoveLine from then on. It works in the splitter's coordinates, so both convert the click first.
 */
#include "toolbox/views/split/split_bars.h"

#include <algorithm>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

enum SplitCursor : int32_t { kMoveSidewaysCursor = 9010, kMoveUpAndDownCursor = 9011 };

int32_t CursorOf(Split split) {
  return split == Split::kRows ? kMoveUpAndDownCursor : kMoveSidewaysCursor;
}

void DrawRaised(VPainter& painter, int32_t width, int32_t height) {
  for (const int32_t element : {kPanelElement, kRaisedFrameElement})
    painter.DrawLabelBox(element, kElementNormal, 0, 0, width, height, nullptr, nullptr);
}

}  // namespace

// --- Lines ---

VSplitBar::VSplitBar(VPaneSplitter& splitter, Split split)
    : VFrame(&splitter), fSplitter(splitter), fSplit(split) {
  SetCursorID(CursorOf(split));
}

void VSplitBar::MoveTo(int32_t start) {
  const bool isFlat = fSplit == Split::kRows;
  SetPosition(isFlat ? 0 : start, isFlat ? start : 0, Redraw::kNone);
  SetSize(isFlat ? fSplitter.GetWidth() : kSplitThickness,
          isFlat ? kSplitThickness : fSplitter.GetHeight(), Redraw::kNone);
}

void VSplitBar::Fix() {
  fIsFixed = true;
  SetCursorID(0);
}

void VSplitBar::Draw(VPainter& painter) { DrawRaised(painter, fWidth, fHeight); }

bool VSplitBar::HandleClick(VClic& click) {
  if (fIsFixed) return true;
  const std::vector<VSplitBar*>& lines = fSplitter.Lines(fSplit);
  // The number is looked up at each click, as it changes when lines before it come or go.
  const auto line = static_cast<int32_t>(std::ranges::find(lines, this) - lines.begin()) + 1;
  if (click.IsDoubleClick()) {
    // This destroys the bar, so nothing of it is used afterwards.
    fSplitter.RemoveLine(fSplit, line);
  } else {
    click.Offset(fPositionH, fPositionV);
    VSplitDragger(fSplitter, click, fSplit, line, false).Run();
  }
  return true;
}

// --- Boxes ---

VSplitArea::VSplitArea(VSplittedPane& pane, VPaneSplitter& splitter, Split split)
    : VFrame(&pane), fPane(pane), fSplitter(splitter), fSplit(split) {
  SetCursorID(CursorOf(split));
}

// Flat as the scroll bar that it belongs to, with a groove to take hold of.
void VSplitArea::Draw(VPainter& painter) {
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
  const bool isFlat = fSplit == Split::kRows;
  // The groove is half as long as the box and centred: a width of 16 gives 8, from 4 to 12.
  const int32_t length = (isFlat ? fWidth : fHeight) / 2, middle = kSplitThickness / 2;
  const int32_t start = length / 2;
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kShadowEdgeRole);
  isFlat ? painter.PaintRectCoords(start, middle - 1, length, 2)
         : painter.PaintRectCoords(middle - 1, start, 2, length);
}

bool VSplitArea::HandleClick(VClic& click) {
  VFrame::ConvertPoint(*this, &fSplitter, click);
  VSplitDragger(fSplitter, click, fSplit, fPane.GetNumber(fSplit), true).Run();
  return true;
}

// --- The mouse ---

void VSplitDragger::TrackMove(int32_t, int32_t) {
  const VPoint& mouse = CurrentPoint();
  // Half the thickness centres the bar on the mouse: 100 gives 98, so it covers 98 to 103.
  const int32_t place =
      (fSplit == Split::kRows ? mouse.GetY() : mouse.GetX()) - kSplitThickness / 2;
  if (fIsComing) {
    // SplitPanes puts the new line behind pane fLine, which makes its number fLine too, so
    // MoveLine can go on with it.
    fIsComing = !fSplitter.SplitPanes(fSplit, fLine, place);
  } else {
    fHasRoom = fSplitter.MoveLine(fSplit, fLine, place);
  }
}

void VSplitDragger::EndTracking() {
  // The last move decides. fHasRoom is still true if no line ever came, so nothing is removed
  // then.
  if (!fHasRoom) fSplitter.RemoveLine(fSplit, fLine);
}

}  // namespace zv
