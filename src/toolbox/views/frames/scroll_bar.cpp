/*
 * Keeps a value, a maximum and a page, and derives the thumb and the parts of the bar from them
 * for both drawing and mouse. A press goes through HitPart to DragThumb or Step, which follow the
 * mouse and call Ask. That only sends a message to the scroller; fValue changes in SetRange alone,
 * so the loops see a new value once the scroller has called it.
 */
#include "toolbox/views/frames/scroll_bar.h"

#include <algorithm>
#include <cstdlib>

#include "platform/base/clock.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/held_mouse.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {
namespace {

// 0 without a look handler.
int32_t MetricOf(const VFrame& frame, LookMetric metric) {
  VLookHandler* look = frame.GetLookHandler();
  return look ? look->GetMetric(metric) : 0;
}

}  // namespace

VScrollBar::VScrollBar(VViewScroller& scroller, bool horizontal)
    : VFrame(&scroller), fScroller(scroller), fHorizontal(horizontal) {}

int32_t VScrollBar::GetThickness() const { return MetricOf(*this, kScrollBarThicknessMetric); }

void VScrollBar::SetRange(int64_t value, int64_t maximum, int64_t page, Redraw redraw) {
  // Raised to 0 first, because std::clamp needs its limits in order.
  maximum = std::max<int64_t>(maximum, 0);
  value = std::clamp<int64_t>(value, 0, maximum);
  if (value == fValue && maximum == fMaximum && page == fPage) return;
  fValue = value;
  fMaximum = maximum;
  fPage = page;
  Refresh(redraw);
}

void VScrollBar::WindowActivated(bool active) {
  fWindowActive = active;
  Refresh(Redraw::kLater);
}

// --- Geometry. Arrows stand at both ends; each shares a line with the track. ---

int32_t VScrollBar::ThumbLength() const {
  const int32_t shortest = MetricOf(*this, kThumbLengthMetric);
  if (fPage <= 0 || !MetricOf(*this, kProportionalThumbMetric)) return shortest;
  // The track shares one line with each arrow, hence + 2. Length 200 and thickness 16 leave 170;
  // page 100 and maximum 300 make the thumb a quarter, 42, unless the look's shortest is longer.
  const double track = Length() - 2 * Thickness() + 2;
  const double share = static_cast<double>(fPage) / static_cast<double>(fPage + fMaximum);
  return std::max(shortest, static_cast<int32_t>(track * share));
}

// With those numbers 170 - 42 = 128. Negative when the thumb doesn't fit; then a press scrolls
// nothing.
int32_t VScrollBar::Travel() const { return Length() - 2 * Thickness() + 2 - ThumbLength(); }

VScrollBar::Span VScrollBar::Thumb() const {
  const double share =
      fMaximum > 0 ? static_cast<double>(fValue) / static_cast<double>(fMaximum) : 0;
  // Value 150 of 300 puts the thumb at 15 + 64 = 79, up to 121.
  const int32_t start = Thickness() - 1 + static_cast<int32_t>(Travel() * share);
  return {start, start + ThumbLength()};
}

VScrollBar::Part VScrollBar::HitPart(const VPoint& point) const {
  if (!ContainsLocalPoint(point)) return kNone;
  const int32_t at = Along(point);
  // Arrows are tested first, so the line shared with the track is theirs.
  if (at < Thickness()) return kLineBack;
  if (at >= Length() - Thickness()) return kLineOn;
  const Span thumb = Thumb();
  return at < thumb.start ? kPageBack : at >= thumb.end ? kPageOn : kThumb;
}

// --- Mouse ---

int32_t VScrollBar::StepOf(Part part) const {
  const VScrolledView* view = fScroller.GetScrolledView();
  // Ask sends nothing for 0.
  if (!view) return 0;
  const int32_t line = fHorizontal ? view->GetLineStepH() : view->GetLineStepV();
  const int32_t page = fHorizontal ? view->GetPageStepH() : view->GetPageStepV();
  switch (part) {
    case kLineBack: return -line;
    case kLineOn: return line;
    case kPageBack: return -page;
    case kPageOn: return page;
    default: return 0;
  }
}

bool VScrollBar::HandleClick(VClic& click) {
  const Part part = HitPart(click);
  if (!IsEnabled() || fMaximum <= 0 || Travel() < 0 || part == kNone) return true;
  // Other processes run while the mouse is followed, and the bar may be destroyed by then.
  const FrameRef self(this);
  if (part == kThumb) {
    DragThumb(click);
  } else {
    Step(part);
  }
  if (self) ShowPressed(kNone);
  return true;
}

// Far beside the bar the thumb stays where it is.
void VScrollBar::DragThumb(const VPoint& start) {
  constexpr int32_t kNear = 32;
  const int64_t value = fValue;
  ShowPressed(kThumb);
  for (HeldMouse mouse(*this); mouse.Next();) {
    const int32_t across = fHorizontal ? mouse.Place().GetY() : mouse.Place().GetX();
    // A Travel of 0 would also divide by zero below.
    if (across < -kNear || across > Thickness() + kNear || Travel() <= 0) continue;
    const double moved = Along(mouse.Place()) - Along(start);
    const auto way = static_cast<int64_t>(moved * static_cast<double>(fMaximum) / Travel());
    // Counted from the value at the press, so rounding doesn't add up over the steps. With maximum
    // 300 and travel 128, 32 pixels are 75; what fValue has already covered is taken off.
    Ask(std::clamp<int64_t>(value + way, 0, fMaximum) - fValue);
  }
}

// The first step comes at once, the next ones after a pause.
void VScrollBar::Step(Part part) {
  constexpr uint32_t kPause = 9;  // ticks
  const uint32_t start = TickCount();
  ShowPressed(part);
  Ask(StepOf(part));
  for (HeldMouse mouse(*this); mouse.Next();) {
    // The thumb moves as the view scrolls: paging stops once it lies under the mouse, since
    // HitPart then answers kThumb.
    const bool isOver = HitPart(mouse.Place()) == part;
    ShowPressed(isOver ? part : kNone);
    // 9 ticks are 0.15 seconds.
    if (isOver && TickCount() - start > kPause) Ask(StepOf(part));
  }
}

void VScrollBar::ShowPressed(Part part) {
  // Step calls this at every turn; without the test each would redraw the bar.
  if (part == fPressed) return;
  fPressed = part;
  Refresh(Redraw::kNow);
}

void VScrollBar::Ask(int64_t way) {
  if (way != 0) fScroller.HandleMessage(this, fHorizontal ? kScrollH : kScrollV, way);
}

// --- Drawing ---

void VScrollBar::DrawPart(VPainter& painter, int32_t element, Span span, int32_t state) const {
  const int32_t length = span.end - span.start;
  // The span runs along the bar; across, the part fills it.
  painter.DrawLabelBox(element, state, fHorizontal ? span.start : 0, fHorizontal ? 0 : span.start,
                       fHorizontal ? length : fWidth, fHorizontal ? fHeight : length, nullptr,
                       nullptr);
}

void VScrollBar::Draw(VPainter& painter) {
  const bool isLive = IsEnabled() && fMaximum > 0 && Travel() >= 0;
  VLookHandler* look = zv::GetLookHandler(painter.GetColorTableKind());
  // Such a look draws the bar in one piece from its numbers. A pressed page part has no state of
  // its own there.
  if (look && look->GetMetric(kWholeScrollBarMetric)) {
    const auto pressed = fPressed == kLineBack ? ScrollBarState::Pressed::kFirstArrow
                         : fPressed == kLineOn ? ScrollBarState::Pressed::kSecondArrow
                         : fPressed == kThumb  ? ScrollBarState::Pressed::kThumb
                                               : ScrollBarState::Pressed::kNothing;
    const ScrollBarState bar{fValue, fMaximum, fPage, pressed};
    const int32_t state = !IsEnabled()     ? int32_t{kElementDisabled}
                          : !fWindowActive ? int32_t{kElementInactive}
                                           : int32_t{kElementNormal};
    painter.DrawLabelBox(kScrollBarElement, state, 0, 0, fWidth, fHeight, nullptr, &bar);
    return;
  }
  const auto stateOf = [&](Part part) -> int32_t {
    return !isLive                             ? kElementDisabled
           : fWindowActive && part == fPressed ? kElementPushed
                                               : kElementNormal;
  };
  // Each end reaches one line under its arrow: 15 to 185 of 200 at thickness 16.
  const int32_t first = Thickness() - 1, last = Length() - Thickness() + 1;
  const int32_t track = fHorizontal ? kTrackElement : kPageTrackElement;
  if (isLive) {
    const Span thumb = Thumb();
    DrawPart(painter, track, {first, thumb.start}, stateOf(kPageBack));
    DrawPart(painter, track, {thumb.end, last}, stateOf(kPageOn));
    DrawPart(painter, fHorizontal ? kRaisedBoxElement : kThumbElement, thumb, stateOf(kThumb));
  } else {
    DrawPart(painter, track, {first, last}, kElementDisabled);
  }
  // Drawn last, so that the arrows cover the shared lines, as HitPart has them.
  DrawPart(painter, fHorizontal ? kLeftArrowElement : kUpArrowElement, {0, Thickness()},
           stateOf(kLineBack));
  DrawPart(painter, fHorizontal ? kRightArrowElement : kDownArrowElement,
           {Length() - Thickness(), Length()}, stateOf(kLineOn));
}

}  // namespace zv
