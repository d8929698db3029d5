#include "toolbox/views/cells/cell_area.h"

#include <algorithm>

#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

// The part of a frame that the painter draws.
VRect DrawnPart(VPainter& painter, const VFrame& frame) {
  VRegion clip;
  painter.GetClipRegion(clip);
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  VRect part(clip.GetX() - h, clip.GetY() - v, clip.GetWidth(), clip.GetHeight());
  return part.Intersect({0, 0, frame.GetWidth(), frame.GetHeight()});
}

}  // namespace

// --- Cells ---

void VCellView::Area::Draw(VPainter& painter) {
  const VRect part = DrawnPart(painter, *this);
  if (part.IsEmpty()) return;
  fOwner.BeginDrawCells(painter, {0, 0, fWidth, fHeight});
  const int32_t firstRow = fOwner.GetRowAt(part.GetY());
  const int32_t lastRow = fOwner.GetRowAt(part.GetBottom() - 1);
  const int32_t end = lastRow > 0 ? lastRow : fOwner.fRowCount;
  int32_t column = firstRow > 0 ? fOwner.GetColumnAt(part.GetX()) : 0;
  for (; column > 0 && column <= fOwner.GetColumnCount(); ++column) {
    VRect cells = fOwner.GetCellRect(column, firstRow);
    if (cells.GetX() >= part.GetRight()) break;
    if (cells.GetWidth() == 0) continue;
    cells.SetSize(cells.GetWidth(), fOwner.fRowHeight * (end - firstRow + 1));
    painter.SaveClip();
    painter.ClipToRect(cells, true);
    fOwner.DrawCells(painter, column, firstRow, end);
    painter.RestoreClip();
  }
  fOwner.DrawOnTop(painter);
}

bool VCellView::Area::HandleClick(VClic& click) {
  fOwner.CellsClicked(fOwner.GetColumnAt(click.GetX()), fOwner.GetRowAt(click.GetY()), click);
  return true;
}

int64_t VCellView::Area::SnapScrollV(int64_t position, bool backwards) const {
  const int64_t height = fOwner.fRowHeight;
  return (position + (backwards ? 0 : height - 1)) / height * height;
}

void VCellView::Area::ContentScrolled(int64_t dh, Redraw redraw) {
  fOwner.PlaceFrames();
  if (dh != 0) fOwner.fHeaders->Refresh(redraw);
}

// --- Headers ---

void VCellView::Headers::Draw(VPainter& painter) {
  int32_t right = 0;
  for (int32_t column = 1; column <= fOwner.GetColumnCount(); ++column) {
    const VRect cell = fOwner.GetCellRect(column, 1);
    if (cell.GetWidth() == 0) continue;
    right = cell.GetRight();
    const VRect header(cell.GetX(), 0, cell.GetWidth(), fHeight);
    if (right <= 0 || header.GetX() >= fWidth || !painter.IsRectVisible(header)) continue;
    painter.SaveClip();
    painter.ClipToRect(header, true);
    fOwner.DrawColumnHeader(painter, column, header);
    painter.RestoreClip();
  }
  if (right < fWidth) fOwner.DrawColumnHeader(painter, 0, {right, 0, fWidth - right, fHeight});
  fOwner.DrawOnHeaders(painter);
}

bool VCellView::Headers::HandleClick(VClic& click) {
  fOwner.ColumnHeaderClicked(fOwner.GetColumnAt(click.GetX()), click);
  return true;
}

}  // namespace zv
