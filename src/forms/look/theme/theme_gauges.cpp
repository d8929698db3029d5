// Thermometers, rulers and scroll bars.

#include "forms/look/edges.h"
#include "forms/look/indicator.h"
#include "forms/look/theme/theme_look.h"

namespace zv {
namespace {

// The system counts in whole numbers.
constexpr int32_t kFineness = 30000;

// The fraction becomes a whole number out of 30000, cut off and not rounded, so a quarter is 7500.
// Thermometers and rulers get their final kind later, from SetThickness.
ThemeTrackDrawInfo TrackOf(const VI_ThermoRulerInfo& info, uint16_t kind) {
  return {.kind = kind,
          .bounds = info.track,
          .max = kFineness,
          .value = static_cast<int32_t>(info.Fraction() * kFineness),
          .attributes = static_cast<uint16_t>(info.vertical ? 0 : kTrackHorizontal)};
}

uint8_t EnableStateOf(VIObj& object) {
  // Disabled goes first, so a disabled gauge looks the same in active and inactive windows.
  if (!object.enabled) return kTrackDisabled;
  return IsDrawnActive(object) ? kTrackActive : kTrackInactive;
}

// How thick a gauge is: the larger size where there is room for it.
struct GaugeSizes {
  // From this thickness on the large size is taken.
  int enough;
  int16_t large, small;
  uint16_t largeKind, smallKind;
};
constexpr GaugeSizes kProgress{20, 20, 14, kThemeLargeProgressTrack, kThemeProgressTrack};
constexpr GaugeSizes kSlider{18, 18, 12, kThemeSliderTrack, kThemeSmallSliderTrack};

// Sets the kind and the thickness together, so that they always match. The left or top edge stays
// and the opposite one moves: a horizontal ruler with 15 pixels of room gets 12 and the small
// kind, one with 18 gets the large.
int16_t SetThickness(ThemeTrackDrawInfo& track, bool vertical, const GaugeSizes& sizes) {
  Rect& box = track.bounds;
  const int available = vertical ? box.right - box.left : box.bottom - box.top;
  const bool isLarge = available >= sizes.enough;
  const int16_t thickness = isLarge ? sizes.large : sizes.small;
  track.kind = isLarge ? sizes.largeKind : sizes.smallKind;
  if (vertical) {
    box.right = static_cast<int16_t>(box.left + thickness);
  } else {
    box.bottom = static_cast<int16_t>(box.top + thickness);
  }
  return thickness;
}

// The marks need room on their side.
void PlaceProgressBar(Rect& box, const VI_ThermoRulerInfo& info) {
  constexpr int16_t kBehindMarks = 8, kBeforeMarks = 3;
  if (info.HasScale()) {
    (info.vertical ? box.left : box.top) += info.leading ? kBehindMarks : kBeforeMarks;
    return;
  }
  // Without marks a horizontal bar from 0 to 100 goes from 1 to 97.
  ++box.top;
  ++box.left;
  (info.vertical ? box.bottom : box.right) -= 3;
}

}  // namespace

void VI_Handler_MacTheme::DrawThermometer(VIObj& object) {
  VI_ThermoRulerInfo info(object);
  if (info.scale.options == kDrawNothing) return;
  const bool isRuler = object.style == kStyleRuler;
  ThemeTrackDrawInfo track = TrackOf(info, kThemeProgressTrack);
  track.enableState = EnableStateOf(object);
  if (isRuler) {
    constexpr int kMargin = 2;
    // The track shrinks on all sides, but the copy in info only along its length, since the marks
    // are worked out from that one.
    track.bounds = InsetBy(track.bounds, kMargin);
    // The marks stand where the thumb does.
    InsetRect(&info.track, info.vertical ? 0 : kMargin, info.vertical ? kMargin : 0);
    track.attributes |= kTrackShowThumb;
    track.thumbDirection = !info.HasScale() ? 0 : info.leading ? 1 : 2;
    // The thumb is a square as thick as the track. This has to come before ComputeThumb, which
    // needs the size, and ComputeGraduation follows once the thumb is known.
    info.thumbWidth = info.thumbHeight = SetThickness(track, info.vertical, kSlider);
    info.ComputeThumb();
    info.ComputeGraduation();
  } else {
    PlaceProgressBar(track.bounds, info);
    SetThickness(track, info.vertical, kProgress);
  }
  DrawThemeTrack(&track, nullptr, nullptr, 0);
  DrawGraduation(info, isRuler);
}

void VI_Handler_MacTheme::DrawScrollBar(VIObj& object) {
  const VI_ThermoRulerInfo info(object);
  // The direction comes from the bounds here, so the attributes of TrackOf are replaced. A square
  // counts as vertical.
  const bool isHorizontal = object.Width() > object.Height();
  ThemeTrackDrawInfo track = TrackOf(info, kThemeScrollBarTrack);
  track.attributes = kTrackShowThumb | (isHorizontal ? kTrackHorizontal : 0);
  // Draws the arrows and puts what they leave into the track's bounds, so the track can only be
  // drawn afterwards.
  DrawThemeScrollBarArrows(&object.bounds, kTrackActive, 0, isHorizontal, &track.bounds);
  DrawThemeTrack(&track, nullptr, nullptr, 0);
}

}  // namespace zv
