/*
 * Follows the mouse while objects are moved or sized, a selection frame is drawn or the page is
 * pushed about by hand. Moving and sizing work alike: the constructor notes the objects and the
 * modifier keys, each TrackMove builds fChange anew from the bounds at the start and shows it with
 * ShowDrag, and EndTracking clears that display before it hands the change to the model. The
 * points of the mouse are turned into page coordinates first, so zoom plays no part in the sums.
 * The band and the hand change no objects; they set the frame of the canvas or scroll it.
 */
#include "toolbox/views/canvas/canvas_drags.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr int32_t kHandle = 6, kTremor = 2;

// Control reverses the setting, whichever it is. The drags ask once, in their constructors, so
// pressing the key later changes nothing.
bool SnapsNow(const VCanvas& canvas) {
  return canvas.GetSettings().snaps != ((GetCurrentKeyModifiers() & kControlModifier) != 0);
}

VRect Moved(const VRect& rect, int32_t dh, int32_t dv) {
  VRect moved = rect;
  moved.SetPosition(rect.GetX() + dh, rect.GetY() + dv);
  return moved;
}

// The size is negative when `right` lies before `left` or `bottom` above `top`. Squared reads the
// direction of the drag from that sign.
VRect Spanned(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  VRect rect;
  rect.SetPosition(left, top);
  rect.SetSize(right - left, bottom - top);
  return rect;
}

VRect Ordered(const VRect& rect) {
  return {rect.GetX(), rect.GetY(), rect.GetWidth(), rect.GetHeight()};
}

// A single object comes back whole, with its key and baseline; of several only the common bounds
// are filled in. The first one sets these, so that the empty default rectangle doesn't get into
// the union.
CanvasObject Surrounding(const std::vector<CanvasObject>& objects) {
  if (objects.size() == 1) return objects.front();
  CanvasObject all;
  for (const CanvasObject& object : objects) {
    const VRect bounds = Ordered(object.bounds);
    if (&object == &objects.front())
      all.bounds = bounds;
    else
      all.bounds.Union(bounds);
  }
  return all;
}

}  // namespace

std::vector<CanvasHandle> HandlesOf(const VRect& inView, bool isLine) {
  const int32_t left = inView.GetX(), top = inView.GetY();
  const int32_t right = inView.GetRight(), bottom = inView.GetBottom();
  const auto at = [](int32_t h, int32_t v, int edges) {
    return CanvasHandle{{h - kHandle / 2, v - kHandle / 2, kHandle, kHandle}, edges};
  };
  // The ends are taken as the line runs, so each handle stays with its own end even when the line
  // goes up or to the left.
  if (isLine)
    return {at(left, top, kLeftEdge | kTopEdge), at(right, bottom, kRightEdge | kBottomEdge)};
  std::vector<CanvasHandle> handles = {
      at(left, top, kLeftEdge | kTopEdge), at(right, top, kRightEdge | kTopEdge),
      at(left, bottom, kLeftEdge | kBottomEdge), at(right, bottom, kRightEdge | kBottomEdge)};
  const int32_t h = (left + right) / 2, v = (top + bottom) / 2;
  // Handles in the middle of a side need more than 24 of the view, else they would crowd those at
  // the corners. Zooming in can bring them out.
  if (right - left > 4 * kHandle)
    handles.push_back(at(h, top, kTopEdge)), handles.push_back(at(h, bottom, kBottomEdge));
  if (bottom - top > 4 * kHandle)
    handles.push_back(at(left, v, kLeftEdge)), handles.push_back(at(right, v, kRightEdge));
  return handles;
}

// --- Moving ---

CanvasMove::CanvasMove(VCanvas& canvas, const VClic& click)
    : VDragger(canvas, click),
      fCanvas(canvas),
      fStraight(click.HasShiftKey()),
      fSnaps(SnapsNow(canvas)),
      fScrollH(canvas.GetScrollH()),
      fScrollV(canvas.GetScrollV()),
      fObjects(canvas.fModel.GetObjects()) {
  for (const CanvasObject& object : fObjects)
    if (object.isSelected && object.isMovable) fMoving.push_back(object);
  fAll = Surrounding(fMoving);
  SetListener(canvas.fScroller, true, true);
}

void CanvasMove::TrackMove(int32_t, int32_t) {
  const VPoint from = fCanvas.ToPage(StartPoint()), to = fCanvas.ToPage(CurrentPoint());
  int32_t dh = to.GetX() - from.GetX(), dv = to.GetY() - from.GetY();
  // Stays true once set, so a drag that comes back to its start is still a drag. A way of 2 on the
  // page is tremor, 3 is a move.
  fHasMoved |= std::abs(dh) > kTremor || std::abs(dv) > kTremor;
  if (!fHasMoved || fMoving.empty()) return;
  // The shorter way is dropped; when both are equal, the move goes across.
  if (fStraight) (std::abs(dh) < std::abs(dv) ? dh : dv) = 0;
  // Before any snapping, the whole group is held at the left and top of the page: with its edge at
  // 30, a way of -50 becomes -30. Using fAll keeps the distances between the objects.
  dh = std::max(dh, -fAll.bounds.GetX());
  dv = std::max(dv, -fAll.bounds.GetY());
  Snap snap;
  if (fSnaps) {
    // Guides are sought for the group as one, at the place it would have now, and the baseline has
    // to go down with it.
    CanvasObject moving = fAll;
    moving.bounds = Moved(fAll.bounds, dh, dv);
    if (moving.baseline) *moving.baseline += dv;
    snap = FindSnap(moving, fObjects);
    dh += snap.dh, dv += snap.dv;
  }
  fChange = {};
  for (const CanvasObject& object : fMoving)
    fChange.places.emplace_back(object.key,
                                Moved(object.bounds, object.staysInColumn ? 0 : dh, dv));
  fCanvas.ShowDrag(fChange, std::move(snap.guides));
}

// True when the button came up over another window and the model lets its objects leave.
bool CanvasMove::IsHandedOver() const {
  if (!fHasMoved || !fCanvas.fModel.MayLeave()) return false;
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef under = nullptr;
  FindWindow(mouse, &under);
  return under && under != fCanvas.GetWindowRef();
}

void CanvasMove::EndTracking() {
  if (!fHasMoved) return;
  fCanvas.ShowDrag({}, {});
  // The objects then stay as they are on this page, and the canvas goes back to where it was
  // scrolled at the start: from 0 to 40 means a scroll by -40.
  if (IsHandedOver()) {  // on its way out the mouse may have scrolled
    fCanvas.fScroller.ScrollBy(fScrollH - fCanvas.GetScrollH(), fScrollV - fCanvas.GetScrollV(),
                               Redraw::kNow);
  } else if (!IsGivenUp() && !fChange.places.empty()) {
    fCanvas.fModel.Apply(fChange);
  }
}

// --- Sizing ---

CanvasResize::CanvasResize(VCanvas& canvas, const VClic& click, const CanvasObject& object,
                           int edges)
    : VDragger(canvas, click),
      fCanvas(canvas),
      fObject(object),
      fEdges(edges),
      fSquare(click.HasShiftKey()),
      fSnaps(SnapsNow(canvas)),
      fObjects(canvas.fModel.GetObjects()),
      fPlace(object.bounds) {
  SetListener(canvas.fScroller, true, true);
}

// As high as it is wide; lines run level, upright or halfway between. The edges that don't follow
// the mouse stay.
VRect CanvasResize::Squared(const VRect& place) const {
  int32_t width = place.GetWidth(), height = place.GetHeight();
  const int32_t across = std::abs(width), down = std::abs(height);
  const bool isLevel = fObject.isLine && down < across / 4 * 3;
  const bool isUpright = fObject.isLine && !isLevel && across < down / 4 * 3;
  const int32_t side = fObject.isLine ? std::min(across, down) : std::max(across, down);
  width = isUpright ? 0 : isLevel ? width : width < 0 ? -side : side;
  height = isLevel ? 0 : isUpright ? height : height < 0 ? -side : side;
  const int32_t left = fEdges & kLeftEdge ? place.GetRight() - width : place.GetX();
  const int32_t top = fEdges & kTopEdge ? place.GetBottom() - height : place.GetY();
  return Spanned(left, top, left + width, top + height);
}

// What lies behind the edges that moved goes along, what they cross grows.
void CanvasResize::PushOthers() {
  const VRect old = Ordered(fObject.bounds);
  const int32_t dh = fPlace.GetRight() - old.GetRight(), dv = fPlace.GetBottom() - old.GetBottom();
  // Works on one direction, with `first` and `last` as the old edges of the sized object. For 10
  // to 50 and a way of 8, an object at 60-90 goes to 68-98, one at 20-70 grows to 20-78, and one
  // at 20-40 stays. One with the very same edges grows along.
  const auto push = [](int32_t& from, int32_t& to, int32_t first, int32_t last, int32_t way) {
    if (to < first || (from > first && to < last)) return;
    if (from > last) from += way;
    to += way;
  };
  for (const CanvasObject& object : fObjects) {
    if (!object.isSelected || !object.isSizable || object.key == fObject.key) continue;
    const VRect& bounds = object.bounds;
    int32_t left = bounds.GetX(), top = bounds.GetY(), right = bounds.GetRight(),
            bottom = bounds.GetBottom();
    push(left, right, old.GetX(), old.GetRight(), dh);
    push(top, bottom, old.GetY(), old.GetBottom(), dv);
    VRect place = Spanned(left, top, right, bottom);
    if (place == bounds) continue;
    fChange.places.emplace_back(object.key, fCanvas.fModel.FitBounds(object.key, place));
  }
}

void CanvasResize::TrackMove(int32_t, int32_t) {
  const VPoint from = fCanvas.ToPage(StartPoint()), to = fCanvas.ToPage(CurrentPoint());
  const int32_t dh = to.GetX() - from.GetX(), dv = to.GetY() - from.GetY();
  const int32_t tremor = fObject.key == 0 ? kTremor : 0;  // a click begins no new object
  fHasMoved |= std::abs(dh) > tremor || std::abs(dv) > tremor;
  if (!fHasMoved) return;
  const VRect& old = fObject.bounds;
  int32_t left = old.GetX(), top = old.GetY(), right = old.GetRight(), bottom = old.GetBottom();
  if (fEdges & kLeftEdge) left += dh;
  if (fEdges & kTopEdge) top += dv;
  if (fEdges & kRightEdge) right += dh;
  if (fEdges & kBottomEdge) bottom += dv;

  Snap snap;
  if (fSnaps) {
    CanvasObject moving{.key = fObject.key, .bounds = Ordered(Spanned(left, top, right, bottom))};
    // Only the dragged edges may snap. Once an edge has been pulled past its opposite, it is the
    // other side of the ordered rectangle: a left edge at 80 with the right one at 50 counts as
    // the right anchor of 50 to 80.
    int anchors = 0;
    if (fEdges & (kLeftEdge | kRightEdge))
      anchors |= ((fEdges & kLeftEdge) != 0) == (left < right) ? kLeftAnchor : kRightAnchor;
    if (fEdges & (kTopEdge | kBottomEdge))
      anchors |= ((fEdges & kTopEdge) != 0) == (top < bottom) ? kTopAnchor : kBottomAnchor;
    snap = FindSnap(moving, fObjects, static_cast<uint8_t>(anchors));
    (fEdges & kLeftEdge ? left : right) += snap.dh;
    (fEdges & kTopEdge ? top : bottom) += snap.dv;
  }
  fPlace = Spanned(left, top, right, bottom);
  // Squared comes before Ordered, as it needs the signs, and the model has its say last, on the
  // final shape. An object with key 0 isn't in the model yet, so there is nothing to ask.
  if (fSquare) fPlace = Squared(fPlace);
  if (!fObject.isLine) fPlace = Ordered(fPlace);
  if (fObject.key != 0) fPlace = fCanvas.fModel.FitBounds(fObject.key, fPlace);
  // Replaces what the last call left there, and must come before PushOthers, which appends to it.
  fChange.places = {{fObject.key, fPlace}};
  if (fObject.key != 0 && fCanvas.GetSettings().pushesOthers) PushOthers();
  fCanvas.ShowDrag(fChange, std::move(snap.guides));
}

void CanvasResize::EndTracking() {
  if (!fHasMoved) return;
  fCanvas.ShowDrag({}, {});
  // A new object, with key 0, is not applied here.
  if (!IsGivenUp() && fObject.key != 0) fCanvas.fModel.Apply(fChange);
}

// --- Frames and the hand ---

CanvasBand::CanvasBand(VCanvas& canvas, const VClic& click)
    : VDragger(canvas, click),
      fCanvas(canvas),
      fFrom(canvas.ToPage(click)),
      fOnPage(fFrom.GetX(), fFrom.GetY(), 0, 0) {
  SetListener(canvas.fScroller, true, true);
}

void CanvasBand::Show(std::optional<VRect> band) {
  // The old frame and the new one are redrawn together, so that no trace of the old one remains.
  // Passing nothing takes the frame away.
  const auto old = std::exchange(fCanvas.fBand, std::move(band));
  VRect area = old.value_or(VRect());
  if (fCanvas.fBand && old)
    area.Union(*fCanvas.fBand);
  else if (fCanvas.fBand)
    area = *fCanvas.fBand;
  area.Inset(-1, -1);
  fCanvas.RedrawNow(area);
}

void CanvasBand::TrackMove(int32_t, int32_t) {
  // fFrom is kept on the page and not in the view, so that corner stays on its spot when the
  // canvas scrolls during the drag.
  const VPoint to = fCanvas.ToPage(CurrentPoint());
  fOnPage = Ordered(Spanned(fFrom.GetX(), fFrom.GetY(), to.GetX(), to.GetY()));
  Show(fCanvas.ToView(fOnPage));
}

void CanvasHand::TrackMove(int32_t dh, int32_t dv) {
  // Scrolls against the mouse, so the page goes with it: 5 to the right is a scroll by -5.
  fCanvas.fScroller.ScrollBy(-dh, -dv, Redraw::kNow);
}

}  // namespace zv
