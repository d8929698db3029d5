/*
 * Lays out, draws and tests the parts of a list box cell, and puts a text edit over the cell that
 * is open. The free functions hold the geometry, and VGridInputTextBox uses them on its own
 * bounds, with the cell starting at 0, 0. SetFont ends in SetSize, since the height of the text
 * decides where it stands. A click goes either to the callback that opens the list or to the text.
 */
#include "forms/grid/cell_editor.h"

#include <algorithm>
#include <utility>

#include "toolbox/graphics/painter/painter.h"

namespace zv {

VRect PlaceOfCellText(const VRect& cell, int32_t textHeight) {
  const int32_t room = cell.GetHeight() - 2 * kCellMargin;
  // With a cell at 0 of height 20 and text of 12, room is 16 and top is 2 + 4 = 6. Text taller
  // than the room starts at the upper margin and runs over at the bottom.
  const int32_t top = cell.GetY() + kCellMargin + std::max(room - textHeight, 0);
  return {cell.GetX() + kCellSideMargin, top, cell.GetWidth() - 2 * kCellSideMargin,
          cell.GetBottom() - top};
}

void DrawCellArrow(VPainter& painter, const VRect& cell, bool isEnabled) {
  constexpr int32_t kHalfWidth = 3, kBlack = 0, kGrey = 0xAAAAAA;
  const int32_t middle = cell.GetRight() - kCellArrowWidth / 2;
  const int32_t top = cell.GetY() + (cell.GetHeight() - kHalfWidth) / 2;
  painter.SetLineColor(isEnabled ? kBlack : kGrey);
  painter.SetLinePattern(kPatternSolid);
  // The lines are 3, 2, 1 and 0 pixels to each side of the middle, which gives a triangle pointing
  // down.
  for (int32_t line = 0; line <= kHalfWidth; ++line) {
    const int32_t half = kHalfWidth - line;
    painter.DrawLine(middle - half, top + line, middle + half, top + line);
  }
}

bool HitsCellArrow(const VRect& cell, const VPoint& point) {
  // Only the horizontal position counts, so the caller must already know that the point is in this
  // row.
  return point.GetX() >= cell.GetRight() - kCellArrowWidth && point.GetX() < cell.GetRight();
}

VGridInputTextBox::VGridInputTextBox(VView& cells, std::function<void()> openList,
                                     std::function<void(VPainter&, const VRect&)> drawLines)
    : VView(&cells), fOpenList(std::move(openList)), fDrawLines(std::move(drawLines)) {
  const VRect nowhere(0, 0, 0, 0);
  fText = new VFilteredTextEdit(this,
                                kTextEnterable | kTextVisible | kTextHorizontalAutoScroll |
                                    kTextDragAndDrop | kTextSelectionWhenInactive,
                                &nowhere);
}

void VGridInputTextBox::SetFont(const GridFont& font, TextAlignment alignment) {
  constexpr int32_t kWhite = 0xFFFFFF;
  const VNoDrawFrameTextEdit quiet(fText);
  fText->SetFont(font.font);
  fText->SetFontSize(font.size);
  fText->SetBold(font.face & kFaceBold);
  fText->SetItalic(font.face & kFaceItalic);
  fText->SetUnderline(font.face & kFaceUnderline);
  // A negative colour becomes 0, which is black.
  fText->SetTextColorRGB(std::max(font.colour, 0));
  fText->SetBackgroundColor(kWhite);
  fText->SetAlignment(alignment);
  // The size is the same, but the new font may have another height, so the text has to be placed
  // again.
  SetSize(fWidth, fHeight, Redraw::kNone);
}

void VGridInputTextBox::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VView::SetSize(width, height, redraw);
  // A fixed sample with an ascender and a descender gives the same height whatever the cell
  // contains, even nothing.
  const VText sample(u"Ag");
  int32_t textWidth, textHeight;
  fText->MeasureText(textWidth, textHeight, &sample);
  const VRect cell(0, 0, width - (fOpenList ? kCellArrowWidth : 0), height);
  const VRect place = PlaceOfCellText(cell, textHeight);
  fText->SetPosition(place.GetX(), place.GetY(), Redraw::kNone);
  // A column narrower than its margins would give a negative width, hence the 0. The height stops
  // at the lower edge of the cell.
  fText->SetSize(std::max(place.GetWidth(), 0), std::min(textHeight, height - place.GetY()),
                 Redraw::kNone);
}

void VGridInputTextBox::Draw(VPainter& painter) {
  const VRect own(0, 0, fWidth, fHeight);
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kLookWhiteRole);
  painter.FillRect(own);
  if (fOpenList) DrawCellArrow(painter, own, true);
  fDrawLines(painter, own);
}

bool VGridInputTextBox::HandleClick(VClic& click) {
  if (fOpenList && HitsCellArrow({0, 0, fWidth, fHeight}, click)) {
    const auto open = fOpenList;  // the cell may be closed meanwhile
    open();
  } else {
    fText->Click(click);
  }
  return true;
}

}  // namespace zv
