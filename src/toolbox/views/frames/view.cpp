/*
 * Keeps a list of child frames, back to front, and passes drawing, clicks, the wheel, activation
 * and idle calls down the tree. Drawing goes from back to front, the search for what is under the
 * mouse the other way, with points shifted into the child's coordinates. Where a call may destroy
 * frames, the loop runs over a copy made of references, and a view tests a reference to itself
 * before it uses its members again.
 */
#include "toolbox/views/frames/view.h"

#include <algorithm>

#include "toolbox/graphics/painter/painter.h"

namespace zv {

VView::~VView() { VView::MarkDestroying(); }

// Each turn must take the front child off the list, or the loop would not end. A second run, as
// from the destructor, finds the list empty.
void VView::MarkDestroying() {
  while (!fChildren.empty()) {
    VFrame* child = fChildren.front();
    if (child->IsDestroying()) {
      child->VFrame::AttachTo(nullptr);  // its end has caused ours, and goes on without us
    } else {
      DestroyFrame(child);
    }
  }
  VFrame::MarkDestroying();
}

// A child that is already listed keeps its place, so it is not drawn twice.
void VView::AddChild(VFrame* child) {
  if (std::find(fChildren.begin(), fChildren.end(), child) == fChildren.end()) {
    fChildren.push_back(child);
  }
}

void VView::RemoveChild(VFrame* child) { std::erase(fChildren, child); }

std::vector<FrameRef> VView::BackToFront() const { return {fChildren.begin(), fChildren.end()}; }
std::vector<FrameRef> VView::FrontToBack() const { return {fChildren.rbegin(), fChildren.rend()}; }

VFrame* VView::Clone(VView* parent, VPainter* measure) const {
  auto* copy = new VView(parent);
  copy->CopyFrom(parent, *this, measure);
  return copy;
}

void VView::CopyFrom(VView* parent, const VFrame& source, VPainter* measure) {
  VFrame::CopyFrom(parent, source, measure);
  if (!source.IsView()) return;
  for (const VFrame* child : static_cast<const VView&>(source).fChildren) {
    child->Clone(this, measure);
  }
}

void VView::UpdateOrigin(bool parentScrolls) {
  VFrame::UpdateOrigin(parentScrolls);
  for (VFrame* child : fChildren) child->UpdateOrigin(HasScrollOffset());
}

// What stands in a hidden view stays suspended when an outer one is shown.
void VView::SetSuspended(bool suspended) {
  VFrame::SetSuspended(suspended);
  for (VFrame* child : fChildren) child->SetSuspended(!IsVisible());
}

void VView::SetEnabled(bool enabled) {
  VFrame::SetEnabled(enabled);
  Refresh(Redraw::kLater);
  for (const FrameRef& child : BackToFront()) {
    if (child) child->SetEnabled(enabled);
  }
}

void VView::DrawAll(VPainter& painter) {
  const VRect area(0, 0, fWidth, fHeight);
  if (!IsVisible() || !painter.IsRectVisible(area)) return;
  const int16_t look = GetLookID() == kParentsLook ? painter.GetColorTableKind() : GetLookID();
  painter.SaveClip();
  painter.ClipToRect(area, true);
  painter.SetColorTableKind(look);
  Draw(painter);
  for (VFrame* child : fChildren) {
    if (!child->IsVisible()) continue;
    int32_t h, v;
    child->GetPosition(h, v);
    painter.PushOrigin(h, v);
    // A child leaves its own look set in the painter, and the next sibling would take it over if
    // it has kParentsLook.
    painter.SetColorTableKind(look);
    child->DrawAll(painter);
    painter.PopOrigin();
  }
  painter.SetColorTableKind(look);
  painter.RestoreClip();
}

// What comes later in the list can cover the child: of A, B and C, B loses the area of C. For a
// frame that is not in the list the region stays as it is.
void VView::SubtractFrontSiblings(const VFrame& child, VRegion& region) const {
  auto sibling = std::find(fChildren.begin(), fChildren.end(), &child);
  if (sibling == fChildren.end()) return;
  while (++sibling != fChildren.end() && !region.IsEmpty()) {
    if (!(*sibling)->IsVisible()) continue;
    const FramePlace place = (*sibling)->GetPlace();
    region.DiffRect(place.originH, place.originV, place.width, place.height);
  }
}

// A child that declines has the click shifted back for the next one: with a child at 10, 20, a
// click at 15, 25 goes in as 5, 5 and comes back as 15, 25. Once it is taken, or this view is
// gone, it stays in the child's coordinates.
bool VView::DispatchClick(VClic& click) {
  const FrameRef self(this);
  for (const FrameRef& child : FrontToBack()) {
    if (!child || !child->IsFocusable() || !child->IsVisible()) continue;
    if (!child->ContainsPoint(click)) continue;
    int32_t h, v;
    child->GetPosition(h, v);
    click.Offset(-h, -v);
    if (child->DispatchClick(click) || !self) return true;
    click.Offset(h, v);
  }
  return VFrame::DispatchClick(click);
}

// The front-most visible child under the mouse gets the wheel for good. Siblings behind it are not
// asked, and this view acts itself only where there is no such child.
void VView::DispatchWheel(VClic& click) {
  for (const FrameRef& child : FrontToBack()) {
    if (!child || !child->IsVisible() || !child->ContainsPoint(click)) continue;
    int32_t h, v;
    child->GetPosition(h, v);
    click.Offset(-h, -v);
    child->DispatchWheel(click);
    return;
  }
  HandleWheel(click);
}

VFrame* VView::HitTest(const VPoint& point) {
  if (!IsVisible()) return nullptr;
  for (const FrameRef& child : FrontToBack()) {
    if (!child || !child->IsVisible()) continue;
    int32_t h, v;
    child->GetPosition(h, v);
    if (VFrame* hit = child->HitTest({point.GetX() - h, point.GetY() - v})) return hit;
  }
  return ContainsLocalPoint(point) ? this : nullptr;
}

// The caller must know that the point is inside, as this view answers with itself without testing.
// A child that finds no target lets the ones behind it be tried.
VFrame* VView::FindTarget(const VPoint& point, bool focusableOnly) {
  if (!IsVisible()) return nullptr;
  for (const FrameRef& child : FrontToBack()) {
    if (!child || !child->IsVisible() || !child->ContainsPoint(point)) continue;
    int32_t h, v;
    child->GetPosition(h, v);
    const VPoint inChild(point.GetX() - h, point.GetY() - v);
    if (VFrame* target = child->GetFocusTarget(inChild, focusableOnly)) return target;
  }
  return IsFocusable() || !focusableOnly ? this : nullptr;
}

void VView::PropagateWindowActivated(bool active) {
  const FrameRef self(this);
  WindowActivated(active);
  if (!self) return;
  for (const FrameRef& child : BackToFront()) {
    if (child) child->PropagateWindowActivated(active);
  }
}

// A hidden view gets no idle call, and neither does what is in it.
void VView::PropagateState(bool busy) {
  if (!IsVisible()) return;
  const FrameRef self(this);
  Idle(busy);
  if (!self) return;
  for (const FrameRef& child : BackToFront()) {
    if (child) child->PropagateState(busy);
  }
}

}  // namespace zv
