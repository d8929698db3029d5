/*
 * Draws and hit-tests scroll bars, sliders and progress bars, along with the arrows of scroll
 * bars. Helpers such as Slice and Core work along or across a bar, so that one piece of code
 * serves both orientations. Values become pixels through PartOf and TravelOf, and
 * GetThemeTrackLiveValue goes the other way for dragging. Painting and hit testing both take the
 * thumb from GetThemeTrackThumbRect and the arrows from ArrowBoxOf, which keeps what is seen and
 * what is hit the same.
 */
#include <cairo.h>

#include <algorithm>

#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_controls.h"

namespace zv {
namespace {

constexpr int kShortestThumb = 15;
constexpr int kSliderThumb = 18, kSmallSliderThumb = 12;
constexpr uint32_t kIdleGround = 0xF5F5F5;  // of a scroll bar

bool IsHorizontal(const ThemeTrackDrawInfo& info) { return info.attributes & kTrackHorizontal; }
int LengthOf(const Rect& r, bool horizontal) { return horizontal ? WidthOf(r) : HeightOf(r); }

// The piece of a bar from one distance to another along it.
Rect Slice(const Rect& bar, bool horizontal, int from, int to) {
  return horizontal ? RectOf(bar.left + from, bar.top, bar.left + to, bar.bottom)
                    : RectOf(bar.left, bar.top + from, bar.right, bar.top + to);
}

// The piece of a bar as thick as given, in its middle.
Rect Core(const Rect& bar, bool horizontal, int thickness) {
  // The thickness is measured across the bar, hence the negated direction. An odd pixel goes to
  // the right or bottom: a bar 16 thick with a core of 5 has 11 to spare, 5 before and 6 after.
  const int spare = LengthOf(bar, !horizontal) - thickness;
  return horizontal
             ? RectOf(bar.left, bar.top + spare / 2, bar.right, bar.top + spare / 2 + thickness)
             : RectOf(bar.left + spare / 2, bar.top, bar.left + spare / 2 + thickness, bar.bottom);
}

// Scroll bars count from the top; whatever shows an amount grows upwards.
bool CountsFromEnd(const ThemeTrackDrawInfo& info) {
  // Horizontal tracks of whatever kind are turned round by the right-to-left attribute alone.
  if (IsHorizontal(info)) return info.attributes & kTrackRightToLeft;
  return info.kind != kThemeScrollBarTrack;
}

int64_t RangeOf(const ThemeTrackDrawInfo& info) {
  // Widened before subtracting, since the difference of two 32-bit values may not fit in 32 bits.
  // A maximum below the minimum counts as an empty range.
  return std::max<int64_t>(0, int64_t{info.max} - info.min);
}
// How much of a length the value stands for.
int PartOf(int length, const ThemeTrackDrawInfo& info) {
  // An empty range would divide by zero below, and std::clamp needs min not above max; this rules
  // out both.
  if (!RangeOf(info)) return 0;
  const int64_t value = std::clamp(info.value, info.min, info.max) - int64_t{info.min};
  // Rounds down: a length of 200 with the value 10 in 0 to 50 gives 200 * 10 / 50 = 40.
  return static_cast<int>(length * value / RangeOf(info));
}

int ThumbLengthOf(const ThemeTrackDrawInfo& info) {
  if (info.kind == kThemeSliderTrack) return kSliderThumb;
  if (info.kind == kThemeSmallSliderTrack) return kSmallSliderThumb;
  if (info.viewSize <= 0) return kShortestThumb;
  // The thumb is to the track as the view is to the whole content. With a track of 200, a view of
  // 30 and a range of 70, it is 200 * 30 / 100 = 60 long; a view of 5 with a range of 995 would
  // give 1 and is raised to 15.
  const int64_t whole = info.viewSize + RangeOf(info);
  const int64_t length = LengthOf(info.bounds, IsHorizontal(info)) * int64_t{info.viewSize} / whole;
  return std::max(kShortestThumb, static_cast<int>(length));
}

int TravelOf(const ThemeTrackDrawInfo& info) {
  // Negative when the track is shorter than its thumb; HasThumb then says no.
  return LengthOf(info.bounds, IsHorizontal(info)) - ThumbLengthOf(info);
}

bool HasThumb(const ThemeTrackDrawInfo& info) {
  // The range and the enable state matter to scroll bars alone; a slider keeps its thumb when
  // disabled or when its range is empty.
  const bool scrolls = info.kind != kThemeScrollBarTrack ||
                       (info.max > info.min && info.enableState != kTrackDisabled &&
                        info.enableState != kTrackNothingToScroll);
  return info.attributes & kTrackShowThumb && scrolls && TravelOf(info) >= 0;
}

uint32_t StateOf(uint8_t enableState, bool pressed) {
  // Being pressed counts only for an active control, so an inactive or disabled one never looks
  // pressed.
  if (enableState == kTrackInactive) return kThemeStateInactive;
  if (enableState != kTrackActive) return kThemeStateUnavailable;
  return pressed ? kThemeStatePressed : kThemeStateActive;
}

FaceColors GrooveOf(uint8_t enableState) {
  if (enableState == kTrackActive) return {0xE4E4E4, 0xB8B8B8};
  return {0xF0F0F0, 0xD4D4D4};
}

void PaintScrollTrack(cairo_t* cr, const ThemeTrackDrawInfo& info) {
  const bool live = info.enableState == kTrackActive;
  FillBox(cr, info.bounds, live ? 0xEFEFEF : kIdleGround);
  // With nothing to scroll the bar is a plain ground, without frame or thumb.
  if (info.enableState == kTrackNothingToScroll) return;
  FrameBox(cr, info.bounds, live ? kLineColor : 0xD4D4D4);
  if (!HasThumb(info)) return;
  Rect thumb;
  GetThemeTrackThumbRect(&info, &thumb);
  const bool horizontal = IsHorizontal(info);
  // The painted thumb is thinner than the one that is hit by 2 pixels on either side, and a pixel
  // shorter at both ends: 16 by 60 is painted as 12 by 58.
  const Rect body = Core(thumb, horizontal, LengthOf(thumb, !horizontal) - 4);
  uint32_t color = live ? 0xB4B4B4 : 0xD8D8D8;
  if (live && info.pressState == kPressThumb) color = 0x8A8A8A;
  PaintBox(cr, Slice(body, horizontal, 1, LengthOf(body, horizontal) - 1), 4, {color, color});
}

void PaintProgress(cairo_t* cr, const ThemeTrackDrawInfo& info) {
  const bool horizontal = IsHorizontal(info);
  const int length = LengthOf(info.bounds, horizontal);
  const int filled = PartOf(length, info);
  // With 40 of 200 filled, the part is 0 to 40, or 160 to 200 when counting from the end.
  const Rect part = CountsFromEnd(info) ? Slice(info.bounds, horizontal, length - filled, length)
                                        : Slice(info.bounds, horizontal, 0, filled);
  PaintBox(cr, info.bounds, 4, GrooveOf(info.enableState));
  if (!filled) return;
  cairo_save(cr);
  cairo_rectangle(cr, part.left, part.top, WidthOf(part), HeightOf(part));
  // The whole bar is painted again in the filled colours, but clipped to the part. So the filled
  // end keeps the groove's rounded corners and the other end is cut straight, however short the
  // part is. The save and restore around it keep the clip from affecting later drawing.
  cairo_clip(cr);
  const bool live = info.enableState == kTrackActive;
  PaintBox(cr, info.bounds, 4,
           live ? FaceColors{kAccentColor, 0x2D60B5} : FaceColors{0xC8C8C8, 0xB4B4B4});
  cairo_restore(cr);
}

// A house whose roof points to the scale, or a knob.
void SliderThumbPath(cairo_t* cr, const Rect& thumb, bool horizontal, uint8_t direction) {
  constexpr double kRight = 1.5707963267948966;
  // Leaves a pixel free around the shape: a thumb 18 long gives 8.
  const double half = LengthOf(thumb, horizontal) / 2.0 - 1;
  cairo_save(cr);
  cairo_new_path(cr);
  cairo_translate(cr, (thumb.left + thumb.right) / 2.0, (thumb.top + thumb.bottom) / 2.0);
  if (!direction) {
    cairo_arc(cr, 0, 0, half, 0, 4 * kRight);
  } else {
    // The house is drawn pointing up around the origin and then turned. On a horizontal slider it
    // stays up, on a vertical one a quarter turn back points it left; direction 2 adds half a
    // turn, for down or right.
    cairo_rotate(cr, (horizontal ? 0 : -kRight) + (direction == 2 ? 2 * kRight : 0));
    const double side = half * 0.75, eaves = -half * 0.25;
    cairo_move_to(cr, 0, -half);
    cairo_line_to(cr, side, eaves);
    cairo_line_to(cr, side, half);
    cairo_line_to(cr, -side, half);
    cairo_line_to(cr, -side, eaves);
  }
  cairo_close_path(cr);
  // Brings back the coordinates but not the path, which cairo doesn't save with its state; the
  // caller can still paint it.
  cairo_restore(cr);
}

void PaintSlider(cairo_t* cr, const ThemeTrackDrawInfo& info) {
  constexpr int kGroove = 5;
  const bool horizontal = IsHorizontal(info);
  // Lets the groove end 2 pixels beyond the middle of a thumb at its extreme, so that the thumb
  // hides the groove's end: a thumb of 18 gives 7, while its middle is at 9.
  const int margin = ThumbLengthOf(info) / 2 - 2;
  const Rect groove = Slice(Core(info.bounds, horizontal, kGroove), horizontal, margin,
                            LengthOf(info.bounds, horizontal) - margin);
  PaintBox(cr, groove, 2, GrooveOf(info.enableState));
  if (!HasThumb(info)) return;
  Rect thumb;
  GetThemeTrackThumbRect(&info, &thumb);
  SliderThumbPath(cr, thumb, horizontal, info.thumbDirection);
  PaintPath(cr, FaceOf(StateOf(info.enableState, info.pressState == kPressThumb)));
}

int ArrowLengthOf(const Rect& bar, bool horizontal) {
  // Square arrows, unless the bar is too short for two: one 16 thick and 24 long gets 12 for
  // either arrow. At half the length at most, they can't overlap.
  return std::min(LengthOf(bar, !horizontal), LengthOf(bar, horizontal) / 2);
}

Rect ArrowBoxOf(const Rect& bar, bool horizontal, bool second) {
  const int arrow = ArrowLengthOf(bar, horizontal), length = LengthOf(bar, horizontal);
  return second ? Slice(bar, horizontal, length - arrow, length) : Slice(bar, horizontal, 0, arrow);
}

}  // namespace

OSStatus DrawThemeTrack(const ThemeTrackDrawInfo* info, RgnHandle, ThemeEraseUPP erase,
                        intptr_t userData) {
  const NormalDrawing normal;
  // The background is erased before the track is painted over it, with the drawing state already
  // normal for the callback.
  if (erase) erase(&info->bounds, userData, ThemeDepth(), true);
  return PaintTheme(info->bounds, [&](cairo_t* cr) {
    switch (info->kind) {
      case kThemeProgressTrack:
      case kThemeLargeProgressTrack: return PaintProgress(cr, *info);
      case kThemeSliderTrack:
      case kThemeSmallSliderTrack: return PaintSlider(cr, *info);
      default: return PaintScrollTrack(cr, *info);
    }
  });
}

Boolean HitTestThemeTrack(const ThemeTrackDrawInfo* info, Point point, int16_t* part) {
  *part = kNoPart;
  Rect thumb;
  // A track without a thumb has no parts to hit.
  if (!HasThumb(*info) || !PtInRect(point, &info->bounds)) return false;
  GetThemeTrackThumbRect(info, &thumb);
  // The right and bottom edges of a rectangle lie outside it, hence >= there. Page up is the side
  // towards the left or top, whichever way the track counts.
  if (IsHorizontal(*info))
    *part = point.h < thumb.left     ? kPageUpPart
            : point.h >= thumb.right ? kPageDownPart
                                     : kThumbPart;
  else
    *part = point.v < thumb.top       ? kPageUpPart
            : point.v >= thumb.bottom ? kPageDownPart
                                      : kThumbPart;
  return true;
}

OSStatus GetThemeTrackThumbRect(const ThemeTrackDrawInfo* info, Rect* thumb) {
  const bool horizontal = IsHorizontal(*info);
  const int travel = TravelOf(*info);
  int start = PartOf(travel, *info);
  // Mirrors the start within the travel: with a travel of 182, a start of 40 becomes 142, and the
  // lowest value puts the thumb at the far end.
  if (CountsFromEnd(*info)) start = travel - start;
  *thumb = Slice(info->bounds, horizontal, start, start + ThumbLengthOf(*info));
  // Makes a slider's thumb square and centres it across the track; a scroll bar's fills the
  // thickness.
  if (info->kind != kThemeScrollBarTrack) *thumb = Core(*thumb, horizontal, ThumbLengthOf(*info));
  return 0;
}

int32_t GetThemeTrackLiveValue(const ThemeTrackDrawInfo* info, int32_t moved) {
  const int travel = TravelOf(*info);
  // Where the thumb can't move, the value stays as it is; this also keeps the division below from
  // having a zero divisor.
  if (travel <= 0 || info->max <= info->min) return info->value;
  if (CountsFromEnd(*info)) moved = -moved;
  // Pixels become values: with a travel of 140 and a range of 70, moving by 10 adds 5. RangeOf
  // makes the product 64 bits wide, and the sum is brought back into the range before it is
  // narrowed.
  const int64_t value = info->value + moved * RangeOf(*info) / travel;
  return static_cast<int32_t>(std::clamp<int64_t>(value, info->min, info->max));
}

OSStatus DrawThemeScrollBarArrows(const Rect* bounds, uint8_t enableState, uint8_t pressState,
                                  Boolean horizontal, Rect* track) {
  // The track is worked out first and handed back even when no arrows are painted.
  GetThemeScrollBarTrackRect(bounds, horizontal, track);
  return PaintTheme(*bounds, [&](cairo_t* cr) {
    if (enableState == kTrackNothingToScroll) return FillBox(cr, *bounds, kIdleGround);
    const bool live = enableState == kTrackActive;
    for (const bool second : {false, true}) {
      const Rect box = ArrowBoxOf(*bounds, horizontal, second);
      const bool pressed = pressState == (second ? kPressSecondArrow : kPressFirstArrow);
      const uint32_t state = StateOf(enableState, pressed);
      const uint16_t pointing =
          horizontal ? (second ? kArrowRight : kArrowLeft) : (second ? kArrowDown : kArrowUp);
      PaintBox(cr, box, 0,
               {pressed ? 0xD2D2D2u
                : live  ? 0xEFEFEFu
                        : kIdleGround,
                live ? kLineColor : 0xD4D4D4u});
      // Both sizes are odd, as FillArrow expects, and the smaller is for bars up to 12 thick.
      FillArrow(cr, box, pointing, LengthOf(*bounds, !horizontal) > 12 ? 7 : 5,
                GlyphColorOf(state));
    }
  });
}

Boolean HitTestThemeScrollBarArrows(const Rect* bounds, uint8_t enableState, uint8_t,
                                    Boolean horizontal, Point point, Rect* track, int16_t* part) {
  // Set before the early return, so the caller gets the track even from a bar that isn't active.
  GetThemeScrollBarTrackRect(bounds, horizontal, track);
  *part = kNoPart;
  if (enableState != kTrackActive) return false;
  const Rect first = ArrowBoxOf(*bounds, horizontal, false);
  const Rect second = ArrowBoxOf(*bounds, horizontal, true);
  if (PtInRect(point, &first)) *part = kUpButtonPart;
  if (PtInRect(point, &second)) *part = kDownButtonPart;
  return *part != kNoPart;
}

OSStatus GetThemeScrollBarTrackRect(const Rect* bounds, Boolean horizontal, Rect* track) {
  // Track and arrows share the line between them.
  const int arrow = ArrowLengthOf(*bounds, horizontal);
  // A bar 16 thick and 200 long has arrows at 0 to 16 and 184 to 200, and a track from 15 to 185.
  const int length = LengthOf(*bounds, horizontal);
  *track = Slice(*bounds, horizontal, arrow - 1, std::max(arrow - 1, length - arrow + 1));
  return 0;
}

}  // namespace zv
