/*
 * Turns the number list of an indicator, or the scale it carries, into geometry: the track, the
 * middle of the thumb and the distance between marks. The constructor of VI_ThermoRulerInfo goes
 * through it in order: scale, value, room for labels, thumb, graduation. The thumb's size is still
 * 0 then, so whoever sets it calls ComputeThumb and ComputeGraduation again, as both depend on
 * Span.
 */
#include "forms/look/indicator.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// Cuts the text up to the next separator off.
std::string_view TakePart(std::string_view& text) {
  const size_t end = text.find(gSettings.listSeparator);
  const std::string_view part = text.substr(0, end);
  // The last part uses up the text, so further calls get empty parts.
  text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  return part;
}

// The form has the signs of its designer.
double TakeNumber(std::string_view& text) { return ParseReal(StoredNumberForUser(TakePart(text))); }

}  // namespace

IndicatorScale ParseNumberList(PView text) {
  std::string_view rest = text;
  IndicatorScale scale;
  scale.minimum = TakeNumber(rest);
  scale.maximum = TakeNumber(rest);
  scale.step = TakeNumber(rest);
  scale.extra = TakeNumber(rest);
  scale.options = static_cast<int16_t>(TruncToLong(TakeNumber(rest)));
  // The format takes all that is left, separators included.
  scale.format = rest;
  return scale;
}

int32_t AdjustGaugeTrackRect(Rect& whole, int16_t options, PView format) {
  constexpr int16_t kGap = 5, kLeastTrack = 4;
  if (!(options & (kScaleTicks | kScaleLabels))) return 0;
  const std::string_view label = format.empty() ? "99999" : std::string_view(format);
  const int16_t width = TextWidth(label.data(), 0, static_cast<int>(label.size()));
  FontInfo font;
  GetFontInfo(&font);
  const int lineHeight = font.ascent + font.descent + font.leading;
  const bool before = options & kScaleBefore;
  Rect track = whole;
  if (track.right - track.left > track.bottom - track.top) {
    (before ? track.top : track.bottom) +=
        static_cast<int16_t>(before ? lineHeight + kGap : -lineHeight - kGap);
    // Leaves room for half a label at each end. A track 200 wide and 40 high, with labels 30 wide
    // and 12 high below it, keeps 20 to 180 across and 0 to 23 down.
    track.left += static_cast<int16_t>(width / 2 + kGap);
    track.right -= static_cast<int16_t>(width / 2 + kGap);
  } else {
    (before ? track.left : track.right) +=
        static_cast<int16_t>(before ? width + kGap : -width - kGap);
    track.top += static_cast<int16_t>(lineHeight / 2);
    track.bottom -= static_cast<int16_t>(lineHeight / 2);
  }
  if (track.right - track.left < kLeastTrack || track.bottom - track.top < kLeastTrack) return 0;
  whole = track;
  return width;
}

VI_ThermoRulerInfo::VI_ThermoRulerInfo(const VIObj& object)
    : frame(object.bounds),
      track(object.bounds),
      scale(object.scale ? *object.scale : ParseNumberList(object.title)),
      ticks(scale.options & kScaleTicks),
      labels(scale.options & kScaleLabels),
      leading(scale.options & kScaleBefore),
      vertical(object.Height() > object.Width()) {
  value = object.enterable ? object.real : scale.minimum + (scale.maximum - scale.minimum) * 0.5;
  // The maximum may be below the minimum, which std::clamp doesn't allow; this order then gives
  // the maximum.
  value =
      std::isnan(value) ? scale.minimum : std::min(std::max(value, scale.minimum), scale.maximum);
  if (AdjustGaugeTrackRect(track, scale.options, scale.format) == 0) ticks = labels = false;
  ComputeThumb();
  ComputeGraduation();
}

int32_t VI_ThermoRulerInfo::TrackLength() const {
  return vertical ? track.bottom - track.top : track.right - track.left;
}

double VI_ThermoRulerInfo::Span() const {
  return TrackLength() - (vertical ? thumbHeight : thumbWidth);
}

double VI_ThermoRulerInfo::Fraction() const {
  const double range = scale.maximum - scale.minimum;
  // Written so that a NaN range ends here too.
  if (!(range > 0) || !std::isfinite(range)) return 0;
  return std::clamp((value - scale.minimum) / range, 0.0, 1.0);
}

void VI_ThermoRulerInfo::ComputeThumb() {
  const int32_t thumb = vertical ? thumbHeight : thumbWidth;
  // A track of 200 with a thumb of 20 leaves a span of 180; at half the range the middle is at 90
  // + 10 = 100.
  thumbPos = TruncToLong(Span() * Fraction()) + thumb / 2;
}

void VI_ThermoRulerInfo::ComputeGraduation() {
  constexpr double kClosest = 5, kMost = 30000;
  graduationOK = false;
  if (!HasScale() || scale.step == 0) return;
  const double steps = (scale.maximum - scale.minimum) / scale.step;
  // Uses the unrounded steps, so marks keep their true distance: a range of 100 by 30 on a span of
  // 200 gives 3.33 steps, 60 pixels each and a count of 3.
  pixelsPerStep = Span() / steps;
  graduationOK = steps >= 1 && steps <= kMost && pixelsPerStep >= kClosest;
  stepCount = graduationOK ? static_cast<int32_t>(std::lround(steps)) : 0;
}

}  // namespace zv
