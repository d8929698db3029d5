/*
 * Shows a picture enlarged by a whole zoom factor, with a grid, the selection's marching lines and
 * a tool's outline on top. Corner, Shown and DotAt turn dots into view places and back, so drawing
 * and clicks agree. Draw notes the port's origin first, because InPort adds it to each place it
 * hands to QuickDraw. Changes to picture, zoom or size pass through UpdateContentSize, which keeps
 * the scroll bars in step. Idle moves the lines and plays the cells from one shared timer.
 */
#include "design/toolkit/iconeditor/editor_view.h"

#include <algorithm>
#include <utility>

#include "design/toolkit/iconeditor/editor_steps.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/frames/frame_messages.h"

namespace zv {
namespace {

constexpr int kSmallestGridZoom = 3;
constexpr int kHandle = 5, kCorners = 4;  // of a text: their size on the screen
// A tick is a sixtieth of a second, so a step comes about every 133 ms at the soonest.
constexpr uint32_t kAntsInterval = 8;     // ticks

// Between dots that belong to the mask and those that don't, as runs of one row or column.
std::vector<DotRect> EdgesOf(const DotMask& mask) {
  std::vector<DotRect> edges;
  // Dots outside the mask count as not in it, so the loops below can go one past the last row and
  // column and close the outline at the border.
  const auto isIn = [&](int x, int y) {
    return x >= 0 && y >= 0 && x < mask.width && y < mask.height && mask.At(x, y) != 0;
  };
  // Joins an edge only to the one added just before, which suffices because each row and column is
  // scanned in order. A full mask of 2 by 1 gives {0,0,1,0}, then {1,0,2,0}, which become
  // {0,0,2,0}; four lines remain in all.
  const auto add = [&](DotRect edge) {
    if (!edges.empty()) {
      DotRect& last = edges.back();
      const bool goesOn =
          edge.top == edge.bottom
              ? last.top == edge.top && last.bottom == edge.top && last.right == edge.left
              : last.left == edge.left && last.right == edge.left && last.bottom == edge.top;
      if (goesOn) {
        last.right = edge.right;
        last.bottom = edge.bottom;
        return;
      }
    }
    edges.push_back(edge);
  };
  for (int y = 0; y <= mask.height; ++y)
    for (int x = 0; x < mask.width; ++x)
      if (isIn(x, y) != isIn(x, y - 1)) add({x, y, x + 1, y});
  for (int x = 0; x <= mask.width; ++x)
    for (int y = 0; y < mask.height; ++y)
      if (isIn(x, y) != isIn(x - 1, y)) add({x, y, x, y + 1});
  return edges;
}

// Diagonal stripes, moved on by the phase.
Pattern AntsPattern(int phase) {
  Pattern ants;
  for (int row = 0; row < 8; ++row) {
    const int turn = (row + phase) & 7;
    // Turns the byte 0xF0 right by `turn` bits; the cast drops what went beyond eight. For turn 5,
    // 0x07 and 0x80 make 0x87.
    ants.pat[row] = static_cast<uint8_t>(0xF0 >> turn | 0xF0 << (8 - turn));
  }
  return ants;
}

}  // namespace

PictureEditorView::PictureEditorView(VView* parent, PictureHost& host)
    : VScrolledView(parent), fHost(host) {
  SetActive(true);
}

// --- What it shows ---

void PictureEditorView::SetPicture(EditedPicture* picture) {
  // The same picture again keeps its zoom and goes on playing; it is only measured and drawn anew.
  if (picture != fPicture) {
    fPicture = picture;
    fPlays = false;
    fZoom = ZoomToBegin();
  }
  PictureHasChanged();
}

// Small pictures show large.
int PictureEditorView::ZoomToBegin() const {
  constexpr int kLargest = 8;
  const DotRect area = fPicture ? fPicture->GetArea() : DotRect();
  int zoom = 1;
  // Doubles as long as the doubled picture still fits both ways. In a view of 300 by 300, a
  // picture 100 wide and 50 high gets zoom 2, since 400 would be too wide.
  while (fPicture && zoom < kLargest && (area.right - area.left) * zoom * 2 <= GetWidth() &&
         (area.bottom - area.top) * zoom * 2 <= GetHeight())
    zoom *= 2;
  return zoom;
}

// The edges count from the selection's own top left, and DrawOutline adds its place, so a mere
// move leaves them valid. A text is outlined as a full rectangle, whatever its mask.
void PictureEditorView::UpdateEdges() {
  fEdges.clear();
  if (!fPicture || !fPicture->selection) return;
  const PictureSelection& selection = *fPicture->selection;
  const int width = selection.dots.width, height = selection.dots.height;
  fEdges =
      EdgesOf(selection.text ? MaskOfShape(DotShape::kRectangle, width, height) : selection.mask);
}

void PictureEditorView::PictureHasChanged() {
  UpdateEdges();
  UpdateContentSize(Redraw::kLater);
  Refresh(Redraw::kLater);
}

// A zoom out of range is ignored, not brought into it.
void PictureEditorView::SetZoom(int zoom) {
  if (zoom < 1 || zoom > kLargestZoom || zoom == fZoom) return;
  fZoom = zoom;
  UpdateContentSize(Redraw::kLater);
  Refresh(Redraw::kLater);
}

void PictureEditorView::ShowGrid(bool shows) {
  fShowsGrid = shows;
  Refresh(Redraw::kLater);
}

// Selecting tools and the zoom leave the selection floating; with every other tool it is put down
// first, the colour pickers included.
void PictureEditorView::SetTool(PictureTool tool) {
  ink.tool = tool;
  if (!IsSelecting(tool) && tool != PictureTool::kZoom) PutDownSelection();
}

void PictureEditorView::PutDownSelection() {
  if (!fPicture || !fPicture->selection) return;
  {
    // The block ends the edit before EndChange runs.
    PictureEdit edit(*fPicture, TextOf(kMoveStepText));
    fPicture->DropSelection();
  }
  EndChange();
}

void PictureEditorView::UpdateContentSize(Redraw redraw) {
  const DotRect area = fPicture ? fPicture->GetArea() : DotRect();
  // Widened before multiplying, so a large picture at a high zoom doesn't overflow an int.
  SetContentSize(int64_t{area.right - area.left} * fZoom, int64_t{area.bottom - area.top} * fZoom);
  HandleMessage(this, kLayOutScrollBars, static_cast<intptr_t>(redraw));
}

void PictureEditorView::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == GetWidth() && height == GetHeight()) return;
  VScrolledView::SetSize(width, height, redraw);
  // The scroll bars are laid out again after the base class has taken the new size, as they depend
  // on it.
  UpdateContentSize(redraw);
}

// A small picture stands in the middle.
VPoint PictureEditorView::Corner() const {
  const DotRect area = fPicture->GetArea();
  // Each direction is decided on its own. A picture 32 wide at zoom 8 takes 256, so in a view 300
  // wide it begins at 22; a wider one begins at minus the scrolled distance. Needs a picture.
  const int width = (area.right - area.left) * fZoom, height = (area.bottom - area.top) * fZoom;
  return {width < GetWidth() ? (GetWidth() - width) / 2 : -static_cast<int32_t>(GetScrollH()),
          height < GetHeight() ? (GetHeight() - height) / 2 : -static_cast<int32_t>(GetScrollV())};
}

DotPoint PictureEditorView::DotAt(const VPoint& point) const {
  // Rounds down below zero too, where plain division would round towards zero and give the dots on
  // both sides of the corner the same number. At zoom 8, -1 and -8 give -1, and -9 gives -2. The
  // answer may lie outside the picture.
  const auto divided = [this](int32_t distance) {
    return distance < 0 ? (distance + 1) / fZoom - 1 : distance / fZoom;
  };
  const DotRect area = fPicture->GetArea();
  const VPoint corner = Corner();
  return {area.left + divided(point.GetX() - corner.GetX()),
          area.top + divided(point.GetY() - corner.GetY())};
}

// Valid only once Draw has set fOriginInPort for the current port.
Rect PictureEditorView::InPort(const DotRect& rect) const {
  VRect place = Shown(rect);
  place.SetPosition(place.GetX() + fOriginInPort.h, place.GetY() + fOriginInPort.v);
  Rect box;
  place.ToQDRect(box);
  return box;
}

// A rectangle without width or height stays so, which lets the selection's edges pass through as
// lines.
VRect PictureEditorView::Shown(const DotRect& rect) const {
  const DotRect area = fPicture->GetArea();
  const VPoint corner = Corner();
  return VRect(corner.GetX() + (rect.left - area.left) * fZoom,
               corner.GetY() + (rect.top - area.top) * fZoom, (rect.right - rect.left) * fZoom,
               (rect.bottom - rect.top) * fZoom);
}

DotRect PictureEditorView::VisibleDots() const {
  const DotPoint first = DotAt(VPoint(0, 0)), last = DotAt(VPoint(GetWidth(), GetHeight()));
  // One is added because right and bottom are exclusive and a dot that shows only in part must be
  // drawn as well. The overlap removes places beside the picture.
  return Overlap({first.x, first.y, last.x + 1, last.y + 1}, fPicture->GetArea());
}

void PictureEditorView::Draw(VPainter& painter) {
  constexpr int32_t kDesk = 0xDDDDDD;  // or a white picture would have no edges
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(kDesk);
  painter.PaintRectCoords(0, 0, GetWidth(), GetHeight());
  if (!fPicture) return;
  const DotRect part = VisibleDots();
  if (part.IsEmpty()) return;
  painter.PrepareText();  // makes the port the current one
  painter.GetPortOrigin(fOriginInPort.h, fOriginInPort.v);
  // Drawn in strips, so that no offscreen world gets wider than kWidestWorld.
  for (int left = part.left; left < part.right; left += kWidestWorld)
    DrawDots({left, part.top, std::min(left + kWidestWorld, part.right), part.bottom});
  if (fShowsGrid && fZoom >= kSmallestGridZoom) DrawGrid(part);
  DrawOutline();
}

void PictureEditorView::DrawDots(const DotRect& part) {
  // Works on a copy of the dots, so a floating selection can be laid over them without changing
  // the picture. The selection is copied too, as its place has to count from the strip's corner.
  Dots shown = CutDots(fPicture->dots, ToRect(part));
  if (fPicture->selection) {
    PictureSelection selection = *fPicture->selection;
    selection.left -= part.left;
    selection.top -= part.top;
    PutSelection(selection, shown, ToDots(shown.Frame()));
  }
  const OwnedWorld world = WorldOfDots(shown);
  // Without a world this strip is left out and the others are still tried.
  if (!world) return;
  const Rect from = shown.Frame();
  const Rect to = InPort(part);
  CGrafPtr port;
  GetPort(&port);
  // CopyBits tints with the port's colours, so they must be black and white for the dots to keep
  // their own.
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  CopyBits(GetPortBitMapForCopyBits(world.get()), GetPortBitMapForCopyBits(port), &from, &to,
           kSrcCopy, nullptr);
}

void PictureEditorView::DrawGrid(const DotRect& part) {
  const StPortColors grey({0xC0C0, 0xC0C0, 0xC0C0}, kWhiteRGB);
  const Rect frame = InPort(part);
  for (int x = frame.left + fZoom; x < frame.right; x += fZoom) {
    MoveTo(x, frame.top);
    LineTo(x, frame.bottom - 1);
  }
  for (int y = frame.top + fZoom; y < frame.bottom; y += fZoom) {
    MoveTo(frame.left, y);
    LineTo(frame.right - 1, y);
  }
}

// Lines over the dots: the ants around the selection, and what a tool draws out.
void PictureEditorView::DrawOutline() {
  const Pattern ants = AntsPattern(fPhase);
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  PenPat(&ants);
  const auto drawLine = [&](const DotRect& edge) {
    const Rect line = InPort(edge);
    MoveTo(line.left, line.top);
    LineTo(line.right, line.bottom);
  };
  if (const auto& selection = fPicture->selection) {
    for (const DotRect& edge : fEdges)
      drawLine({selection->left + edge.left, selection->top + edge.top,
                selection->left + edge.right, selection->top + edge.bottom});
    // Only a text has handles. They are drawn with a plain pen, so the ants' pattern is set again
    // afterwards for the band and the path.
    for (int corner = 0; selection->text && corner < kCorners; ++corner) {
      const VRect handle = HandleOf(corner);
      Rect box;
      VRect(handle.GetX() + fOriginInPort.h, handle.GetY() + fOriginInPort.v, kHandle, kHandle)
          .ToQDRect(box);
      PenNormal();
      EraseRect(&box);
      FrameRect(&box);
    }
    PenPat(&ants);
  }
  if (fBand) {
    const Rect band = InPort(*fBand);
    fBandShape == DotShape::kOval ? FrameOval(&band) : FrameRect(&band);
  }
  // Joins the centres of the dots passed; a path of one dot draws nothing.
  for (size_t i = 1; i < fPath.size(); ++i) {
    const Rect from =
        InPort({fPath[i - 1].x, fPath[i - 1].y, fPath[i - 1].x + 1, fPath[i - 1].y + 1});
    const Rect to = InPort({fPath[i].x, fPath[i].y, fPath[i].x + 1, fPath[i].y + 1});
    MoveTo((from.left + from.right) / 2, (from.top + from.bottom) / 2);
    LineTo((to.left + to.right) / 2, (to.top + to.bottom) / 2);
  }
  PenNormal();
}

void PictureEditorView::SetPlaying(bool plays) {
  if (!fPicture || plays == fPlays || (plays && !fPicture->HasCells())) return;
  // Put down while the old cell is still set. Playing then begins at cell 0, and stopping brings
  // back the cell that showed before.
  PutDownSelection();
  fPlays = plays;
  if (plays) fCellBefore = std::exchange(fPicture->cell, 0);
  if (!plays) fPicture->cell = fCellBefore;
  PictureHasChanged();
}

void PictureEditorView::Idle(bool busy) {
  if (fPlays && !busy && TickCount() >= fNextStep) {
    fNextStep = TickCount() + kAntsInterval;
    // Begins again after the last: of 4 cells, 3 is followed by 0.
    fPicture->cell = (fPicture->cell + 1) % fPicture->grid.Count();
    Refresh(Redraw::kNow);
  }
  if (busy || !fPicture || !fPicture->selection || TickCount() < fNextStep) return;
  fNextStep = TickCount() + kAntsInterval;
  // The pattern repeats after eight steps.
  fPhase = (fPhase + 1) & 7;
  ShowChange(fPicture->selection->Frame());
}

// Handles lie outside the corners and share one pixel with the outline. A frame from 100 to 180
// has them at 96 to 100 and 180 to 184.
VRect PictureEditorView::HandleOf(int corner) const {
  const VRect frame = Shown(fPicture->selection->Frame());
  const bool isRight = corner == 1 || corner == 2, isBelow = corner >= 2;
  return VRect(isRight ? frame.GetRight() : frame.GetX() - kHandle + 1,
               isBelow ? frame.GetBottom() : frame.GetY() - kHandle + 1, kHandle, kHandle);
}

std::optional<int> PictureEditorView::CornerAt(const VPoint& point) const {
  if (!fPicture->selection || !fPicture->selection->text) return {};
  for (int corner = 0; corner < kCorners; ++corner)
    if (HandleOf(corner).Contains(point)) return corner;
  return {};
}

// The border takes in the handles and the lines at the right and bottom, which lie outside the
// dots themselves.
void PictureEditorView::ShowChange(const DotRect& changed) {
  constexpr int kBorder = kHandle;
  const VRect shown = Shown(changed);
  RefreshRect(shown.GetX() - kBorder, shown.GetY() - kBorder, shown.GetWidth() + 2 * kBorder + 1,
              shown.GetHeight() + 2 * kBorder + 1, Redraw::kNow);
}

// --- The pane ---

PictureEditorPane::PictureEditorPane(VView* parent, PictureHost& host) : VViewScroller(parent) {
  // GetEditor casts the scrolled view to this type unchecked, so no other kind may be set.
  SetScrolledView(new PictureEditorView(this, host));
  ShowScrollBars(true, true);
  VViewScroller::Layout(Redraw::kNone);
}

void PictureEditorPane::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == GetWidth() && height == GetHeight()) return;
  VViewScroller::SetSize(width, height, redraw);
  // The parts are laid out only after the new size is known.
  Layout(redraw);
}

}  // namespace zv
