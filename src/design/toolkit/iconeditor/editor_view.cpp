#include "design/toolkit/iconeditor/editor_view.h"

#include <algorithm>
#include <array>

#include "platform/base/clock.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/sound.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/frames/frame_messages.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int kSmallestGridZoom = 3;
constexpr uint32_t kAntsInterval = 8;  // ticks

// 'STR#' 552: behind "Undo".
enum StepName : int16_t {
  kDrawStep = 1,
  kEraseStep = 2,
  kFillStep = 3,
  kSelectStep = 4,
  kMoveStep = 5,
  kCutStep = 6,
  kPasteStep = 7,
  kClearStep = 8,
  kStampStep = 9,
  kTextStep = 10,
};
std::string NameOf(StepName step) { return std::string(GetIndexedString(552, step).View()); }

bool IsSelecting(PictureTool tool) {
  return tool >= PictureTool::kSelectRectangle && tool <= PictureTool::kLasso;
}
DotShape ShapeOf(PictureTool tool) {
  const bool isOval = tool == PictureTool::kOval || tool == PictureTool::kFilledOval ||
                      tool == PictureTool::kSelectOval;
  return isOval ? DotShape::kOval : DotShape::kRectangle;
}

// Between dots that belong to the mask and those that don't, as runs of one row or column.
std::vector<DotRect> EdgesOf(const DotMask& mask) {
  std::vector<DotRect> edges;
  const auto isIn = [&](int x, int y) {
    return x >= 0 && y >= 0 && x < mask.width && y < mask.height && mask.At(x, y) != 0;
  };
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
  while (fPicture && zoom < kLargest && (area.right - area.left) * zoom * 2 <= GetWidth() &&
         (area.bottom - area.top) * zoom * 2 <= GetHeight())
    zoom *= 2;
  return zoom;
}

void PictureEditorView::PictureHasChanged() {
  fEdges =
      fPicture && fPicture->selection ? EdgesOf(fPicture->selection->mask) : std::vector<DotRect>();
  UpdateContentSize(Redraw::kLater);
  Refresh(Redraw::kLater);
}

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

void PictureEditorView::SetTool(PictureTool tool) {
  ink.tool = tool;
  if (!IsSelecting(tool) && tool != PictureTool::kZoom) PutDownSelection();
}

void PictureEditorView::PutDownSelection() {
  if (!fPicture || !fPicture->selection) return;
  {
    PictureEdit edit(*fPicture, NameOf(kMoveStep));
    fPicture->DropSelection();
  }
  EndChange();
}

void PictureEditorView::UpdateContentSize(Redraw redraw) {
  const DotRect area = fPicture ? fPicture->GetArea() : DotRect();
  SetContentSize(int64_t{area.right - area.left} * fZoom, int64_t{area.bottom - area.top} * fZoom);
  HandleMessage(this, kLayOutScrollBars, static_cast<intptr_t>(redraw));
}

void PictureEditorView::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == GetWidth() && height == GetHeight()) return;
  VScrolledView::SetSize(width, height, redraw);
  UpdateContentSize(redraw);
}

// A small picture stands in the middle.
VPoint PictureEditorView::Corner() const {
  const DotRect area = fPicture->GetArea();
  const int width = (area.right - area.left) * fZoom, height = (area.bottom - area.top) * fZoom;
  return {width < GetWidth() ? (GetWidth() - width) / 2 : -static_cast<int32_t>(GetScrollH()),
          height < GetHeight() ? (GetHeight() - height) / 2 : -static_cast<int32_t>(GetScrollV())};
}

DotPoint PictureEditorView::DotAt(const VPoint& point) const {
  const auto divided = [this](int32_t distance) {
    return distance < 0 ? (distance + 1) / fZoom - 1 : distance / fZoom;
  };
  const DotRect area = fPicture->GetArea();
  const VPoint corner = Corner();
  return {area.left + divided(point.GetX() - corner.GetX()),
          area.top + divided(point.GetY() - corner.GetY())};
}

Rect PictureEditorView::InPort(const DotRect& rect) const {
  VRect place = Shown(rect);
  place.SetPosition(place.GetX() + fOriginInPort.h, place.GetY() + fOriginInPort.v);
  Rect box;
  place.ToQDRect(box);
  return box;
}

VRect PictureEditorView::Shown(const DotRect& rect) const {
  const DotRect area = fPicture->GetArea();
  const VPoint corner = Corner();
  return VRect(corner.GetX() + (rect.left - area.left) * fZoom,
               corner.GetY() + (rect.top - area.top) * fZoom, (rect.right - rect.left) * fZoom,
               (rect.bottom - rect.top) * fZoom);
}

DotRect PictureEditorView::VisibleDots() const {
  const DotPoint first = DotAt(VPoint(0, 0)), last = DotAt(VPoint(GetWidth(), GetHeight()));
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
  DrawDots(painter, part);
  if (fShowsGrid && fZoom >= kSmallestGridZoom) DrawGrid(part);
  DrawOutline();
}

void PictureEditorView::DrawDots(VPainter&, const DotRect& part) {
  Dots shown = CutDots(fPicture->dots, ToRect(part));
  if (fPicture->selection) {
    PictureSelection selection = *fPicture->selection;
    selection.left -= part.left;
    selection.top -= part.top;
    PutSelection(selection, shown, ToDots(shown.Frame()));
  }
  const OwnedWorld world = WorldOfDots(shown);
  if (!world) return;
  const Rect from = shown.Frame();
  const Rect to = InPort(part);
  CGrafPtr port;
  GetPort(&port);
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
  }
  if (fBand) {
    const Rect band = InPort(*fBand);
    fBandShape == DotShape::kOval ? FrameOval(&band) : FrameRect(&band);
  }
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
  if (!fPicture || plays == fPlays || !fPicture->HasCells()) return;
  PutDownSelection();
  fPlays = plays;
  if (plays) fCellBefore = std::exchange(fPicture->cell, 0);
  if (!plays) fPicture->cell = fCellBefore;
  PictureHasChanged();
}

void PictureEditorView::Idle(bool busy) {
  if (fPlays && !busy && TickCount() >= fNextStep) {
    fNextStep = TickCount() + kAntsInterval;
    fPicture->cell = (fPicture->cell + 1) % fPicture->grid.Count();
    Refresh(Redraw::kNow);
  }
  if (busy || !fPicture || !fPicture->selection || TickCount() < fNextStep) return;
  fNextStep = TickCount() + kAntsInterval;
  fPhase = (fPhase + 1) & 7;
  ShowChange(fPicture->selection->Frame());
}

void PictureEditorView::ShowChange(const DotRect& changed) {
  constexpr int kBorder = 1;
  const VRect shown = Shown(changed);
  RefreshRect(shown.GetX() - kBorder, shown.GetY() - kBorder, shown.GetWidth() + 2 * kBorder + 1,
              shown.GetHeight() + 2 * kBorder + 1, Redraw::kNow);
}

// --- The mouse ---

// Everything that a tool does from the press to the release is one step.
class PictureEditorView::ToolDragger final : public VDragger {
 public:
  ToolDragger(PictureEditorView& view, const VClic& click, DotPoint start)
      : VDragger(view, click),
        fView(view),
        fPicture(*view.fPicture),
        fInk(view.ink),
        fStart(start),
        fLast(start),
        fBase(fPicture.dots) {
    if (auto* scroller = dynamic_cast<VViewScroller*>(view.GetParent()))
      SetListener(*scroller, true, true);
  }

  DotRect Band() const { return fView.fBand.value_or(DotRect()); }

 protected:
  void BeginTracking() override { TrackMove(0, 0); }

  void TrackMove(int32_t, int32_t) override {
    const VClic now;
    DotPoint point = fView.DotAt(CurrentPoint());
    DotRect changed;
    switch (fInk.tool) {
      case PictureTool::kPencil:
        if (now.HasShiftKey()) point = Aligned(fStart, point);
        changed = DrawBrushLine(fPicture.dots, fPicture.GetArea(), fLast, point, Pen());
        break;
      case PictureTool::kEraser:
        changed = DrawBrushLine(fPicture.dots, fPicture.GetArea(), fLast, point,
                                {fInk.fillColour, fInk.penSize});
        break;
      case PictureTool::kLine:
        if (now.HasShiftKey()) point = Aligned(fStart, point);
        changed = Anew(
            [&] { return DrawBrushLine(fPicture.dots, fPicture.GetArea(), fStart, point, Pen()); });
        break;
      case PictureTool::kLasso:
        fView.fPath.push_back(point);
        changed = Around({fLast.x, fLast.y, fLast.x + 1, fLast.y + 1},
                         {point.x, point.y, point.x + 1, point.y + 1});
        break;
      case PictureTool::kPenColour:
      case PictureTool::kFillColour:
        fView.PickColour(point, fInk.tool == PictureTool::kFillColour);
        break;
      default: {
        const DotRect box = BoxBetween(fStart, point, now.HasShiftKey(), now.HasCommandKey());
        changed = IsShape() ? Anew([&] { return DrawShape(box); }) : StretchBand(box);
        fView.fHost.ShowPlace(box);
      }
    }
    fLast = point;
    if (!changed.IsEmpty()) fView.ShowChange(changed);
  }

 private:
  bool IsShape() const {
    return fInk.tool >= PictureTool::kRectangle && fInk.tool <= PictureTool::kFilledOval;
  }
  Brush Pen() const { return {fInk.penColour, fInk.penSize}; }

  // What the last move has drawn goes first.
  template <class Draw>
  DotRect Anew(const Draw& draw) {
    CopyDots(fBase, ToRect(fDrawn), fPicture.dots, fDrawn.left, fDrawn.top);
    const DotRect before = std::exchange(fDrawn, draw());
    return Around(before, fDrawn);
  }

  DotRect DrawShape(const DotRect& box) {
    const DotShape shape = ShapeOf(fInk.tool);
    const bool isFilled =
        fInk.tool == PictureTool::kFilledRectangle || fInk.tool == PictureTool::kFilledOval;
    if (isFilled)
      FillShape(fPicture.dots, fPicture.GetArea(), shape, box,
                {fInk.fillColour, kWhiteDot, fInk.pattern});
    return FrameShape(fPicture.dots, fPicture.GetArea(), shape, box, Pen());
  }

  DotRect StretchBand(const DotRect& box) {
    const DotRect before = fView.fBand.value_or(box);
    fView.fBand = box;
    fView.fBandShape = ShapeOf(fInk.tool);
    return Around(before, box);
  }

  PictureEditorView& fView;
  EditedPicture& fPicture;
  const PictureInk fInk;
  const DotPoint fStart;
  DotPoint fLast;
  const Dots fBase;
  DotRect fDrawn;
};

class PictureEditorView::SelectionDragger final : public VDragger {
 public:
  SelectionDragger(PictureEditorView& view, const VClic& click, DotPoint start)
      : VDragger(view, click),
        fView(view),
        fStart(start),
        fPlace{view.fPicture->selection->left, view.fPicture->selection->top} {
    if (auto* scroller = dynamic_cast<VViewScroller*>(view.GetParent()))
      SetListener(*scroller, true, true);
  }

 protected:
  void TrackMove(int32_t, int32_t) override {
    PictureSelection& selection = *fView.fPicture->selection;
    const VClic now;
    const DotPoint point = fView.DotAt(CurrentPoint());
    const int dx = point.x - fStart.x, dy = point.y - fStart.y;
    const bool isHeld = now.HasShiftKey();  // to the axis that it has moved along more
    const DotRect before = selection.Frame();
    selection.left = fPlace.x + (isHeld && std::abs(dx) < std::abs(dy) ? 0 : dx);
    selection.top = fPlace.y + (isHeld && std::abs(dx) >= std::abs(dy) ? 0 : dy);
    fView.ShowChange(Around(before, selection.Frame()));
    fView.fHost.ShowPlace(selection.Frame());
  }

 private:
  PictureEditorView& fView;
  const DotPoint fStart, fPlace;
};

bool PictureEditorView::Begin() { return fPicture && fHost.MayChange(); }

void PictureEditorView::EndChange() {
  PictureHasChanged();
  fHost.PictureChanged();
}

bool PictureEditorView::HandleClick(VClic& click) {
  RequestFocus();
  if (!fPicture || fPlays) return true;
  const DotPoint dot = DotAt(click);
  const DotRect area = fPicture->GetArea();
  const bool isInside = !Overlap({dot.x, dot.y, dot.x + 1, dot.y + 1}, area).IsEmpty();
  if (ink.tool == PictureTool::kZoom) {
    if (isInside) ZoomWith(click, dot);
    return true;
  }
  const FrameRef self(this);
  if (ClickSelection(click, dot) || !self || !isInside) return true;
  UseTool(click, dot);
  return true;
}

// Beside it the selection is put down, and the press means nothing else.
bool PictureEditorView::ClickSelection(VClic& click, DotPoint dot) {
  if (!fPicture->selection) return false;
  const FrameRef self(this);
  {
    PictureEdit edit(*fPicture, NameOf(kMoveStep));
    if (!fPicture->selection->Contains(dot)) {
      fPicture->DropSelection();
    } else {
      SelectionDragger dragger(*this, click, dot);
      const bool isMoved = dragger.Run();
      if (!self) return true;
      if (!isMoved) edit.Cancel();
    }
  }
  EndChange();
  return true;
}

void PictureEditorView::UseTool(VClic& click, DotPoint dot) {
  const PictureTool chosen = ink.tool;
  if (click.HasOptionKey())
    ink.tool = chosen == PictureTool::kBucket || chosen == PictureTool::kPenColour
                   ? PictureTool::kFillColour
                   : PictureTool::kPenColour;
  const bool picks = ink.tool == PictureTool::kPenColour || ink.tool == PictureTool::kFillColour;
  if (!picks && !Begin()) return;
  const FrameRef self(this);
  if (ink.tool == PictureTool::kBucket) {
    FillFrom(dot);
  } else {
    const bool selects = IsSelecting(ink.tool) || ink.tool == PictureTool::kText;
    PictureEdit edit(*fPicture, NameOf(selects                            ? kSelectStep
                                       : ink.tool == PictureTool::kEraser ? kEraseStep
                                                                          : kDrawStep));
    fPath.clear();
    ToolDragger dragger(*this, click, dot);
    const bool isDone = dragger.Run();
    if (!self) return;
    const DotRect band = Overlap(fBand.value_or(DotRect()), fPicture->GetArea());
    const std::vector<DotPoint> path = std::exchange(fPath, {});
    fBand.reset();
    if (!isDone) {
      edit.Cancel();
    } else if (ink.tool == PictureTool::kLasso) {
      LiftPath(path);
    } else if (selects && !band.IsEmpty()) {
      LiftBand(band);
    }
  }
  if (!self) return;
  ink.tool = chosen;
  fHost.ShowPlace({});
  picks ? Refresh(Redraw::kLater) : EndChange();
}

void PictureEditorView::LiftBand(const DotRect& band) {
  if (ink.tool == PictureTool::kText) {
    if (const std::optional<EditedText> text = fHost.AskForText())
      fPicture->selection = DrawnText(*text, band);
    return;
  }
  fPicture->selection =
      LiftSelection(fPicture->dots, band.left, band.top,
                    MaskOfShape(ShapeOf(ink.tool), band.right - band.left, band.bottom - band.top));
}

void PictureEditorView::LiftPath(const std::vector<DotPoint>& path) {
  constexpr size_t kFewest = 3;
  DotRect box;
  for (const DotPoint& point : path)
    box = Around(box, {point.x, point.y, point.x + 1, point.y + 1});
  box = Overlap(box, fPicture->GetArea());
  if (path.size() < kFewest || box.IsEmpty()) return;
  std::vector<DotPoint> inside;
  for (const DotPoint& point : path) inside.push_back({point.x - box.left, point.y - box.top});
  fPicture->selection =
      LiftSelection(fPicture->dots, box.left, box.top,
                    MaskOfPath(inside, box.right - box.left, box.bottom - box.top));
}

void PictureEditorView::PickColour(DotPoint dot, bool isFill) {
  if (Overlap({dot.x, dot.y, dot.x + 1, dot.y + 1}, fPicture->GetArea()).IsEmpty()) return;
  (isFill ? ink.fillColour : ink.penColour) = fPicture->dots.At(dot.x, dot.y);
  fHost.InkChanged();
}

void PictureEditorView::FillFrom(DotPoint dot) {
  PictureEdit edit(*fPicture, NameOf(kFillStep));
  FloodFill(fPicture->dots, fPicture->GetArea(), dot, {ink.fillColour, ink.penColour, ink.pattern});
}

// What was pressed stays under the mouse.
void PictureEditorView::ZoomWith(const VClic& click, DotPoint dot) {
  const VPoint mouse = click;
  SetZoom(click.HasCommandKey() || click.HasOptionKey() ? fZoom - 1 : fZoom + 1);
  const VRect now = Shown({dot.x, dot.y, dot.x + 1, dot.y + 1});
  const int32_t dh = now.GetX() - mouse.GetX(), dv = now.GetY() - mouse.GetY();
  const FrameRef self(this);
  if (dv != 0) HandleMessage(this, kScrollV, dv);
  if (self && dh != 0) HandleMessage(this, kScrollH, dh);
}

void PictureEditorView::MouseWithin(VClic& click) {
  VScrolledView::MouseWithin(click);
  if (!fPicture) return;
  const DotPoint dot = DotAt(click);
  const DotRect place{dot.x, dot.y, dot.x + 1, dot.y + 1};
  const bool isInside = !Overlap(place, fPicture->GetArea()).IsEmpty();
  fHost.ShowPlace(isInside ? std::optional(place) : std::nullopt);
}

// --- Keys ---

KeyResult PictureEditorView::HandleKey(VKeySwitch& key) {
  if (!fPicture) return kKeyNotUsed;
  switch (key.GetKey()) {
    case kLeftKey: MoveSelection(-1, 0); break;
    case kRightKey: MoveSelection(1, 0); break;
    case kUpKey: MoveSelection(0, -1); break;
    case kDownKey: MoveSelection(0, 1); break;
    case kDeleteKey:
    case kForwardDeleteKey: Clear(); break;
    case kReturnKey:
    case kEnterKey: key.HasShiftKey() ? StampSelection() : PutDownSelection(); break;
    default: return !key.HasCommandKey() && ChooseByKey(key) ? kKeyUsed : kKeyNotUsed;
  }
  return kKeyUsed;
}

bool PictureEditorView::ChooseByKey(const VKeySwitch& key) {
  static constexpr struct {
    char16_t character;
    PictureTool tool, withShift;
  } kKeys[] = {{u'p', PictureTool::kPencil, PictureTool::kPencil},
               {u'e', PictureTool::kEraser, PictureTool::kEraser},
               {u'l', PictureTool::kLine, PictureTool::kLine},
               {u'r', PictureTool::kRectangle, PictureTool::kFilledRectangle},
               {u'o', PictureTool::kOval, PictureTool::kFilledOval},
               {u'b', PictureTool::kBucket, PictureTool::kBucket},
               {u't', PictureTool::kText, PictureTool::kText},
               {u'm', PictureTool::kSelectRectangle, PictureTool::kSelectOval},
               {u'k', PictureTool::kLasso, PictureTool::kLasso},
               {u'i', PictureTool::kPenColour, PictureTool::kFillColour},
               {u'z', PictureTool::kZoom, PictureTool::kZoom}};
  const char16_t typed = key.GetCharacter();
  if (typed == u'+' || typed == u'-') {
    SetZoom(fZoom + (typed == u'+' ? 1 : -1));
  } else if (typed == u'g' || typed == u'G') {
    ShowGrid(!fShowsGrid);
  } else {
    const char16_t small = typed >= u'A' && typed <= u'Z' ? char16_t(typed + 32) : typed;
    const auto* found =
        std::ranges::find(kKeys, small, [](const auto& each) { return each.character; });
    if (found == std::end(kKeys)) return false;
    SetTool(typed != small || key.HasShiftKey() ? found->withShift : found->tool);
  }
  fHost.InkChanged();
  return true;
}

void PictureEditorView::MoveSelection(int dx, int dy) {
  if (!fPicture->selection) return;
  const DotRect moved{fPicture->selection->left + dx, fPicture->selection->top + dy,
                      fPicture->selection->left + dx + 1, fPicture->selection->top + dy + 1};
  if (Overlap(moved, fPicture->GetArea()).IsEmpty()) return;
  {
    PictureEdit edit(*fPicture, NameOf(kMoveStep));
    fPicture->selection->left += dx;
    fPicture->selection->top += dy;
  }
  EndChange();
}

// --- The Edit menu ---

void PictureEditorView::Undo() {
  if (fPicture && fPicture->steps.Undo()) EndChange();
}
void PictureEditorView::Redo() {
  if (fPicture && fPicture->steps.Redo()) EndChange();
}

void PictureEditorView::Copy() {
  if (fPicture && fPicture->selection) CopySelection(*fPicture->selection);
}

void PictureEditorView::Cut() {
  if (!fPicture || !fPicture->selection) return;
  Copy();
  {
    PictureEdit edit(*fPicture, NameOf(kCutStep));
    fPicture->selection.reset();
  }
  EndChange();
}

void PictureEditorView::Paste() {
  if (!Begin()) return;
  std::optional<PictureSelection> pasted = PastedSelection();
  if (!pasted) return SysBeep(1);
  {
    PictureEdit edit(*fPicture, NameOf(kPasteStep));
    fPicture->DropSelection();
    pasted->left = fPicture->GetArea().left;
    pasted->top = fPicture->GetArea().top;
    fPicture->selection = std::move(pasted);
  }
  ink.tool = PictureTool::kSelectRectangle;
  fHost.InkChanged();
  EndChange();
}

void PictureEditorView::Clear() {
  if (!Begin()) return;
  {
    PictureEdit edit(*fPicture, NameOf(kClearStep));
    if (fPicture->selection)
      fPicture->selection.reset();
    else
      FillShape(fPicture->dots, fPicture->GetArea(), DotShape::kRectangle, fPicture->GetArea(), {});
  }
  EndChange();
}

void PictureEditorView::SelectAll() {
  if (!Begin()) return;
  {
    PictureEdit edit(*fPicture, NameOf(kSelectStep));
    fPicture->DropSelection();
    const DotRect area = fPicture->GetArea();
    fPicture->selection = LiftSelection(
        fPicture->dots, area.left, area.top,
        MaskOfShape(DotShape::kRectangle, area.right - area.left, area.bottom - area.top));
  }
  ink.tool = PictureTool::kSelectRectangle;
  fHost.InkChanged();
  EndChange();
}

void PictureEditorView::StampSelection() {
  if (!fPicture || !fPicture->selection) return;
  {
    PictureEdit edit(*fPicture, NameOf(kStampStep));
    PutSelection(*fPicture->selection, fPicture->dots, fPicture->GetArea());
  }
  EndChange();
}

void PictureEditorView::FillSelectionWithInk() {
  if (!fPicture || !fPicture->selection) return;
  {
    PictureEdit edit(*fPicture, NameOf(kFillStep));
    FillSelection(*fPicture->selection, {ink.fillColour, ink.penColour, ink.pattern});
  }
  EndChange();
}

intptr_t PictureEditorView::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kEditUndo: Undo(); return 1;
    case kEditRedo: Redo(); return 1;
    case kEditCut: Cut(); return 1;
    case kEditCopy: Copy(); return 1;
    case kEditPaste: Paste(); return 1;
    case kEditClear: Clear(); return 1;
    case kEditSelectAll: SelectAll(); return 1;
    default: return VScrolledView::HandleMessage(sender, message, parameter);
  }
}

int32_t PictureEditorView::GetEditState() {
  if (!fPicture) return 0;
  int32_t state = EditBit(kEditClear) | EditBit(kEditSelectAll);
  if (fPicture->steps.CanUndo()) state |= EditBit(kEditUndo);
  if (fPicture->steps.CanRedo()) state |= EditBit(kEditRedo);
  if (fPicture->selection) state |= EditBit(kEditCut) | EditBit(kEditCopy);
  if (ClipboardHasFlavor("PICT"_4)) state |= EditBit(kEditPaste);
  return state;
}

// --- The pane ---

PictureEditorPane::PictureEditorPane(VView* parent, PictureHost& host) : VViewScroller(parent) {
  SetScrolledView(new PictureEditorView(this, host));
  ShowScrollBars(true, true);
  VViewScroller::Layout(Redraw::kNone);
}

void PictureEditorPane::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == GetWidth() && height == GetHeight()) return;
  VViewScroller::SetSize(width, height, redraw);
  Layout(redraw);
}

}  // namespace zv
