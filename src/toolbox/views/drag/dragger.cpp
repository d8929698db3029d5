/*
 * Follows a press in a loop: HeldMouse gives the next place, AutoScroll moves the view when the
 * mouse is outside it, and TrackMove hears of the step. fSource may become null while the loop
 * runs, hence the repeated checks.
 */
#include "toolbox/views/drag/dragger.h"

#include "toolbox/core/processes.h"
#include "toolbox/views/frames/held_mouse.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {
namespace {

// By a line when the mouse is near the edge that it has left, else by a page.
int32_t WayBeyond(int32_t at, int32_t length, int32_t line, int32_t page) {
  constexpr int32_t kNear = 32;
  // With a length of 300, places 300 to 332 scroll by a line and 333 by a page; -32 still gives a
  // line, -33 a page.
  if (at < 0) return at < -kNear ? -page : -line;
  if (at >= length) return at - length > kNear ? page : line;
  return 0;
}

}  // namespace

void VDragger::SetListener(VViewScroller& scroller, bool horizontally, bool vertically) {
  fListener = &scroller;
  fHorizontally = horizontally;
  fVertically = vertically;
}

// True: something has moved under the mouse.
bool VDragger::AutoScroll() {
  auto* scroller = static_cast<VViewScroller*>(fListener.get());
  VScrolledView* view = scroller ? scroller->GetScrolledView() : nullptr;
  if (!view) return false;
  VPoint mouse = fPlace;
  VFrame::ConvertPoint(*fSource.get(), view, mouse);
  const int32_t dh =
      WayBeyond(mouse.GetX(), view->GetWidth(), view->GetLineStepH(), view->GetPageStepH());
  const int32_t dv =
      WayBeyond(mouse.GetY(), view->GetHeight(), view->GetLineStepV(), view->GetPageStepV());
  return scroller->ScrollBy(fHorizontally ? dh : 0, fVertically ? dv : 0, Redraw::kNow);
}

bool VDragger::Run() {
  if (!fSource) return false;
  BeginTracking();
  HeldMouse mouse(*fSource.get());
  while (mouse.Next()) {
    const VPoint before = fPlace;
    fPlace = mouse.Place();
    const bool hasScrolled = AutoScroll();
    // After scrolling alone the step is 0, 0, as the mouse stood still while the contents moved.
    if (hasScrolled || !(fPlace == before))
      TrackMove(fPlace.GetX() - before.GetX(), fPlace.GetY() - before.GetY());
    if (!fSource) return false;
    if (IsHandedOver()) break;
  }
  if (!fSource || gProcesses.MustStop()) return false;
  // Handing over is asked first, so that it does not count as giving up.
  fIsGivenUp = !IsHandedOver() && mouse.IsGivenUp();
  EndTracking();
  return !fIsGivenUp;
}

}  // namespace zv
