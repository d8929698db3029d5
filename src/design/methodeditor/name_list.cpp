/*
 * Keeps suggestions with one selected row and a window of at most ten visible ones, and draws them
 * beside the caret. Move keeps the selection inside that window. Draw stores the place and the row
 * height, by which Click turns a point into a row, so a click is judged by what was drawn last.
 */
#include "design/methodeditor/name_list.h"

#include <algorithm>

#include "lang/tokens/method_styles.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int32_t kEdge = 6, kFrameColor = 0xA0A0A0;

}  // namespace

void NameList::Open(CTipInfoArray tips) {
  fTips = std::move(tips);
  fSelected = fFirst = 0;
}

void NameList::Move(int32_t rows) {
  const auto last = std::ssize(fTips) - 1;
  // Stops at both ends instead of going round. The list has to be open, since without tips the
  // upper bound would be -1.
  auto row = std::clamp<ptrdiff_t>(static_cast<ptrdiff_t>(fSelected) + rows, 0, last);
  if (fTips[static_cast<size_t>(row)].IsSeparator()) row += rows < 0 ? -1 : 1;  // never at an end
  fSelected = static_cast<size_t>(row);
  fFirst = std::min(fFirst, fSelected);
  // Scrolls just far enough: with row 12 selected and 0 on top, the top becomes 3 and rows 3 to 12
  // show.
  if (fSelected >= fFirst + kMostRows) fFirst = fSelected - kMostRows + 1;
}

void NameList::Draw(VPainter& painter, const VRect& caret, int32_t width, int32_t height) {
  SetPainterMethodFont(painter);
  fRowHeight = painter.GetLineHeight() + 2;
  const size_t end = std::min(fTips.size(), fFirst + kMostRows);
  int32_t widest = 0;
  for (size_t i = fFirst; i < end; ++i) {
    SetPainterMethodStyle(painter, fTips[i].display);
    widest = std::max(widest, static_cast<int32_t>(painter.GetTextWidth(fTips[i].text)));
  }
  const int32_t listWidth = widest + 2 * kEdge;
  const int32_t listHeight = static_cast<int32_t>(end - fFirst) * fRowHeight + 2;
  const int32_t below = caret.GetY() + caret.GetHeight() + 2;
  // In the upper half it stays below even if it doesn't fit. In a height of 300, a list of 150
  // that would begin at 202 goes above the caret.
  const bool fitsBelow = below + listHeight <= height || below < height / 2;
  // Moved left by the inner edge, so the names begin exactly at the caret unless the area's sides
  // push the list away.
  fPlace = VRect(std::max(0, std::min(caret.GetX() - kEdge, width - listWidth)),
                 fitsBelow ? below : caret.GetY() - listHeight - 2, listWidth, listHeight);

  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kLookWhiteRole);
  painter.FillRect(fPlace);
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColor(kFrameColor);
  const RowColours selected = GetRowColours(RowState::kSelected);
  int32_t top = fPlace.GetY() + 1;
  for (size_t i = fFirst; i < end; ++i, top += fRowHeight) {
    if (fTips[i].IsSeparator()) {
      const int32_t middle = top + fRowHeight / 2;
      painter.DrawLine(fPlace.GetX(), middle, fPlace.GetX() + listWidth - 1, middle);
      continue;
    }
    if (i == fSelected) {
      painter.SetFillColor(LongFromRGB(selected.ground));
      painter.PaintRectCoords(fPlace.GetX() + 1, top, listWidth - 2, fRowHeight);
    }
    SetPainterMethodStyle(painter, fTips[i].display);
    // Comes after the style, which brings its own colour.
    if (i == fSelected) painter.SetTextColorRGB(LongFromRGB(selected.text));
    painter.SetTextPosition(fPlace.GetX() + kEdge, top + 1 + painter.GetAscent());
    painter.DrawText(fTips[i].text);
  }
  painter.FrameRect(fPlace);
}

bool NameList::Click(const VPoint& point) {
  if (!IsOpen() || !fPlace.Contains(point)) return false;
  const auto row = fFirst + static_cast<size_t>((point.GetY() - fPlace.GetY()) / fRowHeight);
  // A separator or the rim below the last name keeps the selection, but the click still counts as
  // inside.
  if (row < fTips.size() && !fTips[row].IsSeparator()) fSelected = row;
  return true;
}

}  // namespace zv
