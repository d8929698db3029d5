// Presses: tools that draw, and the selection, which is moved, sized or put down.
#include <algorithm>
#include <utility>

#include "design/common/design_commands.h"
#include "design/toolkit/iconeditor/editor_steps.h"
#include "platform/ui/ui_events.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/frames/frame_messages.h"

namespace zv {

// Everything that a tool does from the press to the release is one step.
class PictureEditorView::ToolDragger final : public VDragger {
 public:
  // The ink is copied, so the drag keeps the tool and colours it began with. The image is copied
  // too, as lines and shapes are drawn afresh from it at each move.
  ToolDragger(PictureEditorView& view, const VClic& click, DotPoint start)
      : VDragger(view, click),
        fView(view),
        fPicture(*view.fPicture),
        fInk(view.ink),
        fStart(start),
        fLast(start),
        fBase(fPicture.dots) {
    // A parent that scrolls listens to the drag; without one the drag works all the same.
    if (auto* scroller = dynamic_cast<VViewScroller*>(view.GetParent()))
      SetListener(*scroller, true, true);
  }

  DotRect Band() const { return fView.fBand.value_or(DotRect()); }

 protected:
  // Makes the press itself count as a move, so a pencil that is pressed and released at once
  // leaves a dot.
  void BeginTracking() override { TrackMove(0, 0); }

  void TrackMove(int32_t, int32_t) override {
    // Made anew at each move for the keys, so Shift or Command can be pressed or released during
    // the drag.
    const VClic now;
    DotPoint point = fView.DotAt(CurrentPoint());
    DotRect changed;
    switch (fInk.tool) {
      case PictureTool::kPencil:
        point = OnAxis(point, now.HasShiftKey());
        // Joined to the last dot by a line, as a quick mouse skips dots between two moves.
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
        // Only the path grows; the picture is not touched until the release. The rectangle below
        // covers the new piece of the outline.
        fView.fPath.push_back(point);
        changed = Around({fLast.x, fLast.y, fLast.x + 1, fLast.y + 1},
                         {point.x, point.y, point.x + 1, point.y + 1});
        break;
      case PictureTool::kPenColour:
      case PictureTool::kFillColour:
        fView.PickColour(point, fInk.tool == PictureTool::kFillColour);
        break;
      default: {
        // Rectangles, ovals, the selecting tools and text come here. Shift makes the box a square,
        // and Command centres it on the first dot.
        const DotRect box = BoxBetween(fStart, point, now.HasShiftKey(), now.HasCommandKey());
        changed = IsShape() ? Anew([&] { return DrawShape(box); }) : StretchBand(box);
        fView.fHost.ShowPlace(box);
      }
    }
    // For the pencil this is the dot held to its axis, so the next piece starts from there.
    fLast = point;
    if (!changed.IsEmpty()) fView.ShowChange(changed);
  }

 private:
  bool IsShape() const {
    // Needs the plain and filled rectangles and ovals to stand together in PictureTool.
    return fInk.tool >= PictureTool::kRectangle && fInk.tool <= PictureTool::kFilledOval;
  }
  Brush Pen() const { return {fInk.penColour, fInk.penSize}; }

  // With Shift the pencil stays on the axis on which it began to move.
  DotPoint OnAxis(DotPoint point, bool begins) {
    // A move of equal width and height decides nothing yet. From (5, 5) to (8, 6) the wider way
    // wins and y stays 5. Once chosen, the axis holds to the end of the drag, even without Shift.
    const int dx = std::abs(point.x - fLast.x), dy = std::abs(point.y - fLast.y);
    if (begins && fAxis == Axis::kNone && dx != dy)
      fAxis = dx < dy ? Axis::kVertical : Axis::kHorizontal;
    if (fAxis == Axis::kVertical) point.x = fLast.x;
    if (fAxis == Axis::kHorizontal) point.y = fLast.y;
    return point;
  }

  // What the last move has drawn goes first.
  template <class Draw>
  DotRect Anew(const Draw& draw) {
    // Only the rectangle drawn last is brought back from the copy, not the whole image. The answer
    // covers the old and the new one, so that the old drawing also goes from the screen.
    CopyDots(fBase, ToRect(fDrawn), fPicture.dots, fDrawn.left, fDrawn.top);
    const DotRect before = std::exchange(fDrawn, draw());
    return Around(before, fDrawn);
  }

  DotRect DrawShape(const DotRect& box) {
    const DotShape shape = ShapeOf(fInk.tool);
    const bool isFilled =
        fInk.tool == PictureTool::kFilledRectangle || fInk.tool == PictureTool::kFilledOval;
    // Filled first, so the frame lies on top. The frame's rectangle is enough as the answer, since
    // both clip the same box to the same area.
    if (isFilled) FillShape(fPicture.dots, fPicture.GetArea(), shape, box, {fInk.fillColour});
    return FrameShape(fPicture.dots, fPicture.GetArea(), shape, box, Pen());
  }

  DotRect StretchBand(const DotRect& box) {
    // The first move has no band before it and takes the new box for both.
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
  enum class Axis : uint8_t { kNone, kVertical, kHorizontal } fAxis = Axis::kNone;
};

class PictureEditorView::SelectionDragger final : public VDragger {
 public:
  // The place is noted at the start, and each move is counted from there and not from the last
  // one. So the selection comes back under the mouse when Shift is released.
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
    // From (10, 10) a move by (5, 2) with Shift leads to (15, 10). When both ways are equal, it
    // moves sideways.
    selection.left = fPlace.x + (isHeld && std::abs(dx) < std::abs(dy) ? 0 : dx);
    selection.top = fPlace.y + (isHeld && std::abs(dx) >= std::abs(dy) ? 0 : dy);
    fView.ShowChange(Around(before, selection.Frame()));
    fView.fHost.ShowPlace(selection.Frame());
  }

 private:
  PictureEditorView& fView;
  const DotPoint fStart, fPlace;
};

// The corner on the other side stays.
class PictureEditorView::TextSizer final : public VDragger {
 public:
  // Corners count clockwise from the top left, 0 to 3. The text is copied because the selection
  // that holds it is replaced at each move.
  TextSizer(PictureEditorView& view, const VClic& click, int corner)
      : VDragger(view, click), fView(view), fText(*view.fPicture->selection->text) {
    const DotRect frame = view.fPicture->selection->Frame();
    const bool isRight = corner == 1 || corner == 2, isBelow = corner >= 2;
    fFixed = {isRight ? frame.left : frame.right, isBelow ? frame.top : frame.bottom};
    const DotPoint start = view.DotAt(click);
    // How far the corner lies from the pressed dot. Without it the corner would jump to the mouse
    // at the first move.
    fGrip = {(isRight ? frame.right : frame.left) - start.x,
             (isBelow ? frame.bottom : frame.top) - start.y};
  }

 protected:
  void TrackMove(int32_t, int32_t) override {
    const DotPoint mouse = fView.DotAt(CurrentPoint());
    const DotPoint point{mouse.x + fGrip.x, mouse.y + fGrip.y};
    // The corner may cross the fixed one, so the sides are sorted. If both are at 10, the box runs
    // from 10 to 11 and keeps one dot.
    const DotRect box{std::min(fFixed.x, point.x), std::min(fFixed.y, point.y),
                      std::max({fFixed.x, point.x, std::min(fFixed.x, point.x) + 1}),
                      std::max({fFixed.y, point.y, std::min(fFixed.y, point.y) + 1})};
    std::optional<PictureSelection>& selection = fView.fPicture->selection;
    const DotRect before = selection->Frame();
    // A size that is not possible leaves the text as the last move drew it.
    if (!AreDotsPossible(box.right - box.left, box.bottom - box.top)) return;
    // The text is drawn anew for the box from what was typed, not stretched from its dots.
    selection = DrawnText(fText, box);
    fView.UpdateEdges();
    fView.ShowChange(Around(before, box));
    fView.fHost.ShowPlace(box);
  }

 private:
  PictureEditorView& fView;
  const EditedText fText;
  DotPoint fFixed, fGrip;
};

bool PictureEditorView::Begin() { return fPicture && fHost.MayChange(); }

// Who has answered a question meanwhile presses again.
bool PictureEditorView::BeginPress() {
  // Read before Begin, which may put the question; both must run, whatever the first answers.
  const bool isAsked = fHost.AsksFirst();
  return Begin() && !isAsked;
}

// To be called when the PictureEdit has ended, so that its step is there already when the host
// hears of the change.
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
  // Comes before the selection, so zooming leaves a floating part where it is.
  if (ink.tool == PictureTool::kZoom) {
    if (isInside) ZoomWith(click, dot);
    return true;
  }
  const FrameRef self(this);
  // The selection is asked before the area, so a press outside the picture still puts it down. The
  // view is tested between them, as handling the selection may have done away with it.
  if (ClickSelection(click, dot) || !self || !isInside) return true;
  UseTool(click, dot);
  return true;
}

bool PictureEditorView::HandleContextClick(VClic&) {
  constexpr int16_t kMenu = 601;
  RequestFocus();
  const OwnedMenu menu = LoadCommandMenu(kMenu);
  if (!menu || !fPicture || fPlays) return true;
  Point mouse;
  GetGlobalMouse(&mouse);
  PopUpCommandMenu(menu.get(), mouse, *this);
  return true;
}

std::optional<CommandState> PictureEditorView::GetCommandState(int32_t command) {
  // The same bits as for the Edit menu decide here, so the two cannot differ.
  return CommandState{(GetEditState() & EditBit(EditCommandOf(command))) != 0};
}
bool PictureEditorView::DoCommand(int32_t command) {
  return HandleMessage(this, EditCommandOf(command), 0) != 0;
}

// Beside it the selection is put down, and the press means nothing else.
bool PictureEditorView::ClickSelection(VClic& click, DotPoint dot) {
  // False leaves the press to the tool. True means that it is used up, even if the host does not
  // allow a change.
  if (!fPicture->selection) return false;
  if (!BeginPress()) return true;
  const FrameRef self(this);
  const bool isHit = CornerAt(click) || fPicture->selection->Contains(dot);
  // Before the edit below begins, since TypeTextAnew opens its own after the question.
  if (isHit && fPicture->selection->text && click.IsDoubleClick()) return TypeTextAnew(), true;
  {
    // A press that moves nothing leaves the state equal, and then no step is added.
    PictureEdit edit(*fPicture, TextOf(kMoveStepText));
    isHit ? DragSelection(click, dot, edit) : fPicture->DropSelection();
  }
  if (self) EndChange();
  return true;
}

// With Shift and the option key a copy of it stays.
void PictureEditorView::DragSelection(VClic& click, DotPoint dot, PictureEdit& edit) {
  const std::optional<int> corner = CornerAt(click);
  // A corner is for sizing, so no copy is made there.
  const bool stamps = !corner && click.HasShiftKey() && click.HasOptionKey();
  // Inside the same edit as the move: one undo takes back both, and a drag that is broken off
  // removes the copy too.
  if (stamps) PutSelection(*fPicture->selection, fPicture->dots, fPicture->GetArea());
  const bool isDone =
      corner ? TextSizer(*this, click, *corner).Run() : SelectionDragger(*this, click, dot).Run();
  if (!isDone) edit.Cancel();
}

void PictureEditorView::TypeTextAnew() {
  // A copy, so the old text stays if the question is declined.
  EditedText text = *fPicture->selection->text;
  const FrameRef self(this);
  // Much can happen while the question is open, so the view, the picture and the selection are all
  // tested again.
  if (!fHost.AskForText(text) || !self || !fPicture || !fPicture->selection) return;
  ink.text = text;
  {
    PictureEdit edit(*fPicture, TextOf(kTextStepText));
    // The new text goes into the frame of the old one.
    fPicture->selection = DrawnText(text, fPicture->selection->Frame());
  }
  EndChange();
}

void PictureEditorView::UseTool(VClic& click, DotPoint dot) {
  const PictureTool chosen = ink.tool;
  // With the option key a press picks a colour for this once: the bucket and the pen colour tool
  // take the fill colour, the others the pen colour. The chosen tool is put back afterwards.
  if (click.HasOptionKey())
    ink.tool = chosen == PictureTool::kBucket || chosen == PictureTool::kPenColour
                   ? PictureTool::kFillColour
                   : PictureTool::kPenColour;
  const bool picks = ink.tool == PictureTool::kPenColour || ink.tool == PictureTool::kFillColour;
  // Picking changes no dots, so the host need not allow it.
  if (!picks && !BeginPress()) {
    ink.tool = chosen;
    return;
  }
  const FrameRef self(this);
  if (ink.tool == PictureTool::kBucket) {
    FillFrom(dot);
  } else {
    const bool selects = IsSelecting(ink.tool) || ink.tool == PictureTool::kText;
    // Open from the press until the part is lifted, so the drag and what follows it make one step.
    PictureEdit edit(*fPicture, TextOf(selects                            ? kSelectStepText
                                       : ink.tool == PictureTool::kEraser ? kEraseStepText
                                                                          : kDrawStepText));
    fPath.clear();
    ToolDragger dragger(*this, click, dot);
    const bool isDone = dragger.Run();
    if (!self) return;
    // Noted before the band is cleared, and cut to the area, as the mouse may have gone beyond it.
    const DotRect band = Overlap(fBand.value_or(DotRect()), fPicture->GetArea());
    const std::vector<DotPoint> path = std::exchange(fPath, {});
    fBand.reset();
    if (!isDone) {
      // Brings back the dots that the tool has already drawn.
      edit.Cancel();
    } else if (ink.tool == PictureTool::kLasso) {
      LiftPath(path);
    } else if (selects && !band.IsEmpty()) {
      LiftBand(band);
    }
  }
  // Tested again before the view is used, since lifting may have asked for a text.
  if (!self) return;
  ink.tool = chosen;
  fHost.ShowPlace({});
  // A picked colour leaves the picture as it was, so the host is told of no change.
  picks ? Refresh(Redraw::kLater) : EndChange();
}

// Text is asked for with the settings of the last one, but empty and in the pen colour. It lifts
// no dots, so what lies beneath stays; if the question is declined, nothing is selected.
void PictureEditorView::LiftBand(const DotRect& band) {
  if (ink.tool == PictureTool::kText) {
    EditedText text = ink.text;
    text.text.clear();
    text.colour = ink.penColour;
    if (!fHost.AskForText(text)) return;
    ink.text = text;
    fPicture->selection = DrawnText(text, band);
    return;
  }
  fPicture->selection =
      LiftSelection(fPicture->dots, band.left, band.top,
                    MaskOfShape(ShapeOf(ink.tool), band.right - band.left, band.bottom - band.top));
}

// The mask counts from the corner of the box: with the box at (10, 5) the dot (12, 9) becomes (2,
// 4). Fewer than three dots, or a path wholly outside the area, select nothing.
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
  // A drag may leave the area, and the dot there must not be read.
  if (Overlap({dot.x, dot.y, dot.x + 1, dot.y + 1}, fPicture->GetArea()).IsEmpty()) return;
  (isFill ? ink.fillColour : ink.penColour) = fPicture->dots.At(dot.x, dot.y);
  fHost.InkChanged();
}

// Makes its own step, as no drag follows. Clear bits of the pattern become white.
void PictureEditorView::FillFrom(DotPoint dot) {
  PictureEdit edit(*fPicture, TextOf(kFillStepText));
  FloodFill(fPicture->dots, fPicture->GetArea(), dot, {ink.fillColour, kWhiteDot, ink.pattern});
}

// What was pressed stays under the mouse.
void PictureEditorView::ZoomWith(const VClic& click, DotPoint dot) {
  const VPoint mouse = click;
  SetZoom(click.HasCommandKey() || click.HasOptionKey() ? fZoom - 1 : fZoom + 1);
  const VRect now = Shown({dot.x, dot.y, dot.x + 1, dot.y + 1});
  // How far the dot has moved away from the mouse is how far to scroll. If it is at 300 now and
  // the mouse at 200, the view scrolls by 100.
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
  // Outside the area the host gets no place, so an old one does not stay on show.
  fHost.ShowPlace(isInside ? std::optional(place) : std::nullopt);
}

int32_t PictureEditorView::GetCursorID(const VPoint& point) const {
  enum : int32_t {
    kArrow = 0,
    kPencil = 551,
    kCross,
    kEraser,
    kBucket,
    kHand,
    kPicker = 557,
    kSmaller = 559,
    kLarger,
    kFalling = 9005,
    kRising
  };
  if (!fPicture || fPlays) return kArrow;
  const DotPoint dot = DotAt(point);
  // Corners 0 and 2 lie on the falling diagonal, 1 and 3 on the rising one. They come before the
  // area, as a corner can be gripped outside it.
  if (const auto corner = CornerAt(point)) return *corner % 2 == 0 ? kFalling : kRising;
  if (Overlap({dot.x, dot.y, dot.x + 1, dot.y + 1}, fPicture->GetArea()).IsEmpty()) return kArrow;
  const uint32_t keys = GetCurrentKeyModifiers();
  if (ink.tool == PictureTool::kZoom)
    return keys & (kCommandModifier | kOptionModifier) ? kSmaller : kLarger;
  // Beside the selection a press only puts it down, so the cursor of the tool would mislead there.
  if (fPicture->selection) return fPicture->selection->Contains(dot) ? kHand : kArrow;
  // After the selection, because a press on that does not pick a colour even with the option key.
  if (keys & kOptionModifier) return kPicker;
  switch (ink.tool) {
    case PictureTool::kPencil: return kPencil;
    case PictureTool::kEraser: return kEraser;
    case PictureTool::kBucket: return kBucket;
    case PictureTool::kPenColour:
    case PictureTool::kFillColour: return kPicker;
    default: return kCross;
  }
}

}  // namespace zv
