/*
 * Keeps the scroll position of a view onto larger content and brings the window in line with it.
 * Keys turn into scroll messages; whoever acts on them cuts the way with ClampScrollH and
 * ClampScrollV, then calls ScrollBy, which does no cutting of its own. ScrollBy changes the
 * position, calls ContentScrolled, and then moves pixels or refreshes.
 */
#include "toolbox/views/frames/scrolled_view.h"

#include <algorithm>
#include <cstdlib>

#include "platform/ui/ui_windows.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kOverlap = 10;  // of two pages

}  // namespace

int64_t VScrolledView::GetMaximumH() const { return std::max<int64_t>(fContentWidth - fWidth, 0); }
int64_t VScrolledView::GetMaximumV() const {
  return std::max<int64_t>(fContentHeight - fHeight, 0);
}

// A view 300 wide pages by 290. One 25 wide would get 15, so a line step of 20 counts instead.
int32_t VScrolledView::GetPageStepH() const { return std::max(fWidth - kOverlap, GetLineStepH()); }
int32_t VScrolledView::GetPageStepV() const { return std::max(fHeight - kOverlap, GetLineStepV()); }

int64_t VScrolledView::ClampScrollH(int64_t way) const {
  return std::clamp<int64_t>(fScrollH + way, 0, GetMaximumH()) - fScrollH;
}

int64_t VScrolledView::ClampScrollV(int64_t way) const {
  // Snapping comes before clamping, so the end can be reached though it is not at a whole line.
  // With 1000 of content in a height of 300, position 650 and a way of 100 give 750, cut to 700:
  // the answer is 50. A way of 0 just corrects a position past the end.
  const int64_t wanted = way == 0 ? fScrollV : SnapScrollV(fScrollV + way, way < 0);
  return std::clamp<int64_t>(wanted, 0, GetMaximumV()) - fScrollV;
}

void VScrolledView::ScrollBy(int64_t dh, int64_t dv, Redraw redraw) {
  if (dh == 0 && dv == 0) return;
  fScrollH += dh;
  fScrollV += dv;
  ContentScrolled(dh, dv, redraw);
  if (redraw != Redraw::kNow || !MovePixels(dh, dv)) Refresh(redraw);
}

// False: what is in the window is no good, or nobody may draw there now.
bool VScrolledView::MovePixels(int64_t dh, int64_t dv) {
  const WindowRef window = GetWindowRef();
  if (!window || !IsVisible() || IsWindowUpdatePending(window)) return false;
  VRegion visible;
  GetVisibleRegion(visible);
  if (visible.IsEmpty()) return true;
  VPainter* painter = GetPainter();
  if (!painter) return false;
  VRegion exposed;
  // Beyond the view's own size nothing is left to move, so the way is cut to that, which also
  // makes it fit 32 bits.
  Scroll(static_cast<int32_t>(std::clamp<int64_t>(-dh, -fWidth, fWidth)),
         static_cast<int32_t>(std::clamp<int64_t>(-dv, -fHeight, fHeight)), exposed);
  exposed.SetPosition(exposed.GetX() + fOriginH, exposed.GetY() + fOriginV);
  painter->SaveClip();
  painter->ClipToRegionUnscaled(visible, true);
  painter->ClipToRegionUnscaled(exposed, true);
  DrawAll(*painter);
  painter->RestoreClip();
  ReleasePainter();
  return true;
}

// Home and End ask for the whole content height and leave the cutting to the scroller. A scroll
// key counts as handled even if nothing moves.
bool VScrolledView::HandleScrollKey(const VKeySwitch& key) {
  const auto ask = [this](FrameMessage message, int64_t way) {
    HandleMessage(this, message, way);
    return true;
  };
  switch (key.GetKey()) {
    case kHomeKey: return ask(kScrollV, -fContentHeight);
    case kEndKey: return ask(kScrollV, fContentHeight);
    case kPageUpKey: return ask(kScrollV, -GetPageStepV());
    case kPageDownKey: return ask(kScrollV, GetPageStepV());
    case kLeftKey: return ask(kScrollH, -GetLineStepH());
    case kRightKey: return ask(kScrollH, GetLineStepH());
    case kUpKey: return ask(kScrollV, -GetLineStepV());
    case kDownKey: return ask(kScrollV, GetLineStepV());
    default: return false;
  }
}

}  // namespace zv
