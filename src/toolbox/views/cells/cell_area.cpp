/*
 * Draws the panes of a cell view and passes their clicks to the owner. A pane holds the scrolled
 * area with the cells and three strips around it: column headers, footers and row headers. None of
 * them knows where cells are; they ask the owner, with an InPane set up for the whole of a drawing
 * and the pane made active before a click is turned into a row or column. When the area scrolls,
 * it tells its pane, which lets the owner place its frames and redraws the strips that moved
 * along.
 */
#include "toolbox/views/cells/cell_area.h"

#include <algorithm>

#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

// The part of a frame that the painter draws.
VRect DrawnPart(VPainter& painter, const VFrame& frame) {
  // The clip counts from the port, so the origin is taken off: a clip at 120 with the origin at
  // 100 begins at 20 in the frame.
  VRegion clip;
  painter.GetClipRegion(clip);
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  VRect part(clip.GetX() - h, clip.GetY() - v, clip.GetWidth(), clip.GetHeight());
  return part.Intersect({0, 0, frame.GetWidth(), frame.GetHeight()});
}

}  // namespace

// --- Cells ---

VCellView::Area::Area(Pane& pane) : VScrolledView(&pane), fPane(pane), fOwner(pane.GetOwner()) {}

void VCellView::Area::Draw(VPainter& painter) {
  const VRect part = DrawnPart(painter, *this);
  if (part.IsEmpty()) return;
  const InPane pane(fPane);
  fOwner.BeginDrawCells(painter, {0, 0, fWidth, fHeight});
  const int32_t firstRow = fOwner.GetRowAt(part.GetY());
  // The bottom edge lies just outside the part, hence the pixel before it.
  const int32_t lastRow = fOwner.GetRowAt(part.GetBottom() - 1);
  // 0 means that the part reaches below the last row, so everything down to that row is drawn. If
  // the first row is 0 as well, no cells are drawn, but DrawOnTop still runs.
  const int32_t end = lastRow > 0 ? lastRow : fOwner.fRowCount;
  int32_t column = firstRow > 0 ? fOwner.GetColumnAt(part.GetX()) : 0;
  for (; column > 0 && column <= fOwner.GetColumnCount(); ++column) {
    VRect cells = fOwner.GetCellRect(column, firstRow);
    if (cells.GetX() >= part.GetRight()) break;
    if (cells.GetWidth() == 0) continue;
    // One rectangle for all drawn rows of the column: rows 3 to 7 of height 18 make 90. This
    // relies on all rows having the same height.
    cells.SetSize(cells.GetWidth(), fOwner.GetRowHeight() * (end - firstRow + 1));
    painter.SaveClip();
    // Keeps the contents of a column from running into the next one. The clip is undone before
    // DrawOnTop, which may therefore draw across columns.
    painter.ClipToRect(cells, true);
    fOwner.DrawCells(painter, column, firstRow, end);
    painter.RestoreClip();
  }
  fOwner.DrawOnTop(painter);
}

bool VCellView::Area::HandleClick(VClic& click) {
  fOwner.SetActivePane(fPane);
  fOwner.CellsClicked(fOwner.GetColumnAt(click.GetX()), fOwner.GetRowAt(click.GetY()), click);
  return true;
}

int64_t VCellView::Area::SnapScrollV(int64_t position, bool backwards) const {
  const int64_t height = fOwner.GetRowHeight();
  // Rounds to whole rows, so that the top row is never cut. With rows of 18, position 40 becomes
  // 54 forwards and 36 backwards; 36 stays 36 either way.
  return (position + (backwards ? 0 : height - 1)) / height * height;
}

void VCellView::Area::ContentScrolled(int64_t dh, int64_t dv, Redraw redraw) {
  fPane.ContentScrolled(dh, dv, redraw);
}

// --- Strips ---

VCellView::Strip::Strip(Pane& pane, Kind kind)
    : VView(&pane), fPane(pane), fOwner(pane.GetOwner()), fKind(kind) {}

void VCellView::Strip::Draw(VPainter& painter) {
  const InPane pane(fPane);
  fKind == Kind::kRowHeaders ? DrawRows(painter) : DrawColumns(painter);
  // After all headers, so that it lies over them.
  if (fKind == Kind::kColumnHeaders) fOwner.DrawOnHeaders(painter);
}

void VCellView::Strip::DrawColumns(VPainter& painter) {
  const auto draw = [&](int32_t column, const VRect& place) {
    fKind == Kind::kFooters ? fOwner.DrawFooter(painter, column, place)
                            : fOwner.DrawColumnHeader(painter, column, place);
  };
  int32_t right = 0;
  for (int32_t column = 1; column <= fOwner.GetColumnCount(); ++column) {
    // Only the horizontal place is used, so row 1 stands for any. It fits the strip without
    // conversion because Layout gives headers and footers the same left edge as the area.
    const VRect cell = fOwner.GetCellRect(column, 1);
    if (cell.GetWidth() == 0) continue;
    right = cell.GetRight();
    const VRect place(cell.GetX(), 0, cell.GetWidth(), fHeight);
    // Goes on even past the right edge, since the loop also has to find where the last column
    // ends.
    if (right <= 0 || place.GetX() >= fWidth || !painter.IsRectVisible(place)) continue;
    painter.SaveClip();
    painter.ClipToRect(place, true);
    draw(column, place);
    painter.RestoreClip();
  }
  // Column 0 stands for the empty room after the last column: if that ends at 300 in a strip of
  // 340, the last 40 pixels are drawn so. Without columns it is the whole strip.
  if (right < fWidth) draw(0, {right, 0, fWidth - right, fHeight});
}

void VCellView::Strip::DrawRows(VPainter& painter) {
  // Row headers share their top edge with the area, so row places fit here too. Starting at the
  // row at the top edge skips all that are scrolled away.
  for (int32_t row = fOwner.GetRowAt(0); row > 0 && row <= fOwner.GetRowCount(); ++row) {
    const VRect cell = fOwner.GetCellRect(1, row);
    if (cell.GetY() >= fHeight) return;
    const VRect place(0, cell.GetY(), fWidth, cell.GetHeight());
    if (painter.IsRectVisible(place)) fOwner.DrawRowHeader(painter, row, place);
  }
}

bool VCellView::Strip::HandleClick(VClic& click) {
  fOwner.SetActivePane(fPane);
  switch (fKind) {
    case Kind::kColumnHeaders:
      fOwner.ColumnHeaderClicked(fOwner.GetColumnAt(click.GetX()), click);
      break;
    case Kind::kFooters: fOwner.FooterClicked(fOwner.GetColumnAt(click.GetX()), click); break;
    case Kind::kRowHeaders: fOwner.RowHeaderClicked(fOwner.GetRowAt(click.GetY()), click); break;
  }
  return true;
}

int32_t VCellView::Strip::GetCursorID(const VPoint& point) const {
  if (fKind != Kind::kColumnHeaders) return VView::GetCursorID(point);
  const InPane pane(fPane);
  return fOwner.GetColumnHeaderCursor(point);
}

// --- A pane ---

VCellView::Pane::Pane(VCellView& owner) : VSplittedPane(owner), fOwner(owner) {
  // The area becomes the scrolled view; the strips are plain children, which Layout has to place
  // itself.
  fArea = new Area(*this);
  fHeaders = new Strip(*this, Strip::Kind::kColumnHeaders);
  fFooters = new Strip(*this, Strip::Kind::kFooters);
  fRowHeaders = new Strip(*this, Strip::Kind::kRowHeaders);
  SetScrolledView(fArea);
}

// Headers stand above and left of the first panes only, footers below the last ones.
VViewScroller::Edges VCellView::Pane::GetEdges() const {
  // With two panes one above the other, the first has the headers and the second the footers; a
  // single one has both.
  const int32_t row = GetNumber(Split::kRows);
  return {.left = GetNumber(Split::kColumns) == 1 ? fOwner.Zoomed(fOwner.fRowHeaderWidth) : 0,
          .top = row == 1 ? fOwner.GetHeaderHeight() : 0,
          .bottom = row == fOwner.CountPanes(Split::kRows) ? fOwner.fFooterHeight : 0};
}

void VCellView::Pane::Layout(Redraw redraw) {
  // The content size comes first, as the base class lays out by it. The start of the row after the
  // last one is the height of all rows.
  fArea->SetContentSize(fOwner.fColumns.TotalWidth(),
                        fOwner.GetRowPosition(fOwner.GetRowCount() + 1));
  VSplittedPane::Layout(redraw);
  // Read after the base class has laid out the pane; before that, the area still has its old
  // place.
  int32_t left, top;
  fArea->GetPosition(left, top);
  const int32_t width = fArea->GetWidth(), height = fArea->GetHeight();
  const auto place = [](Strip& strip, int32_t h, int32_t v, int32_t stripWidth,
                        int32_t stripHeight) {
    strip.SetVisible(stripWidth > 0 && stripHeight > 0);
    strip.SetPosition(h, v, Redraw::kNone);
    strip.SetSize(stripWidth, stripHeight, Redraw::kNone);
  };
  const Edges edges = GetEdges();
  // Without a corner the headers go on to the right edge of the pane, beyond the area; with one
  // they end where the area does.
  place(*fHeaders, left, 0, fOwner.fCorner ? width : fWidth - left, edges.top);
  place(*fFooters, left, top + height, width, edges.bottom);
  place(*fRowHeaders, 0, top, edges.left, height);
}

void VCellView::Pane::ContentScrolled(int64_t dh, int64_t dv, Redraw redraw) {
  fOwner.PlaceFrames();
  // Headers and footers move only sideways and row headers only up and down, so each is redrawn
  // for its own direction alone.
  if (dh != 0) fHeaders->Refresh(redraw);
  if (dh != 0) fFooters->Refresh(redraw);
  if (dv != 0) fRowHeaders->Refresh(redraw);
}

}  // namespace zv
