#include "toolbox/views/canvas/canvas_drags.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr int32_t kHandle = 6, kTremor = 2;

bool SnapsNow(const VCanvas& canvas) {
  return canvas.GetSettings().snaps != ((GetCurrentKeyModifiers() & kControlModifier) != 0);
}

VRect Moved(const VRect& rect, int32_t dh, int32_t dv) {
  VRect moved = rect;
  moved.SetPosition(rect.GetX() + dh, rect.GetY() + dv);
  return moved;
}

VRect Spanned(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  VRect rect;
  rect.SetPosition(left, top);
  rect.SetSize(right - left, bottom - top);
  return rect;
}

VRect Ordered(const VRect& rect) {
  return {rect.GetX(), rect.GetY(), rect.GetWidth(), rect.GetHeight()};
}

CanvasObject Surrounding(const std::vector<CanvasObject>& objects) {
  if (objects.size() == 1) return objects.front();
  CanvasObject all;
  for (const CanvasObject& object : objects) {
    VRect bounds = Ordered(object.bounds);
    if (all.bounds.IsEmpty())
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
  if (isLine)
    return {at(left, top, kLeftEdge | kTopEdge), at(right, bottom, kRightEdge | kBottomEdge)};
  std::vector<CanvasHandle> handles = {
      at(left, top, kLeftEdge | kTopEdge), at(right, top, kRightEdge | kTopEdge),
      at(left, bottom, kLeftEdge | kBottomEdge), at(right, bottom, kRightEdge | kBottomEdge)};
  const int32_t h = (left + right) / 2, v = (top + bottom) / 2;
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
  fHasMoved |= std::abs(dh) > kTremor || std::abs(dv) > kTremor;
  if (!fHasMoved || fMoving.empty()) return;
  if (fStraight) (std::abs(dh) < std::abs(dv) ? dh : dv) = 0;
  dh = std::max(dh, -fAll.bounds.GetX());
  dv = std::max(dv, -fAll.bounds.GetY());
  Snap snap;
  if (fSnaps) {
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
      fSnaps(SnapsNow(canvas)),
      fObjects(canvas.fModel.GetObjects()),
      fPlace(object.bounds) {
  SetListener(canvas.fScroller, true, true);
}

void CanvasResize::TrackMove(int32_t, int32_t) {
  const VPoint from = fCanvas.ToPage(StartPoint()), to = fCanvas.ToPage(CurrentPoint());
  const int32_t dh = to.GetX() - from.GetX(), dv = to.GetY() - from.GetY();
  fHasMoved |= std::abs(dh) > 0 || std::abs(dv) > 0;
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
  if (!fObject.isLine) fPlace = Ordered(fPlace);
  if (fObject.key != 0) fPlace = fCanvas.fModel.FitBounds(fObject.key, fPlace);
  fCanvas.ShowDrag(CanvasChange{CanvasAction::kResize, {{fObject.key, fPlace}}},
                   std::move(snap.guides));
}

void CanvasResize::EndTracking() {
  if (!fHasMoved) return;
  fCanvas.ShowDrag({}, {});
  if (!IsGivenUp() && fObject.key != 0)
    fCanvas.fModel.Apply({CanvasAction::kResize, {{fObject.key, fPlace}}});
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
  const VPoint to = fCanvas.ToPage(CurrentPoint());
  fOnPage = Ordered(Spanned(fFrom.GetX(), fFrom.GetY(), to.GetX(), to.GetY()));
  Show(fCanvas.ToView(fOnPage));
}

void CanvasHand::TrackMove(int32_t dh, int32_t dv) {
  fCanvas.fScroller.ScrollBy(-dh, -dv, Redraw::kNow);
}

}  // namespace zv
