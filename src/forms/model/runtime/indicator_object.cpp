/*
 * Turns a mouse position over a thermometer, ruler or dial into a number and stores it while the
 * mouse is dragged. Track reads the scale from the object's format and then loops: ValueAt maps
 * the mouse to a value within the scale, StoreNumber writes it in the variable's own type, and the
 * form is redrawn if the variable really changed. Scale and track are worked out once before the
 * loop, so they stay fixed for the whole drag.
 */
#include "forms/model/runtime/indicator_object.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "forms/look/indicator.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/form_window.h"
#include "platform/base/numbers.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr double kHalfTurn = 180;

// From 0 at the left over the top to 180 at the right. Below that it stays at the nearer end.
double AngleAt(Point mouse, const Rect& dial) {
  // The centre is the middle of the bottom edge, and v counts upwards. On a dial 100 wide, a mouse
  // straight above the centre has h = 0, so atan2 gives 90 degrees and the result is 180 - 90 =
  // 90.
  const double h = mouse.h - (dial.left + dial.right) / 2.0, v = dial.bottom - mouse.v;
  if (v <= 0) return h > 0 ? kHalfTurn : 0;
  return kHalfTurn - std::atan2(v, h) * kHalfTurn / std::numbers::pi;
}

}  // namespace

void VFormObject_Indicator::DescribeLook(VIObj& context) {
  VFormObject_Control::DescribeLook(context);
  context.real = GetRealValue();
  context.enterable = GetValueType() != kZvUndefined;
}

// A track without length has no places to choose from: the value stays.
double VFormObject_Indicator::ValueAt(Point mouse, const IndicatorScale& scale, const Rect& track) {
  const bool isDial = Active()->displayType == kDialDisplay;
  const bool isHorizontal = track.right - track.left > track.bottom - track.top;
  const double length = isDial         ? kHalfTurn
                        : isHorizontal ? track.right - track.left
                                       : track.bottom - track.top;
  const double place = isDial         ? AngleAt(mouse, track)
                       : isHorizontal ? mouse.h - track.left
                                      : track.bottom - mouse.v;
  const double range = scale.maximum - scale.minimum;
  // The comparisons are negated so that a NaN in the scale ends here too.
  if (!(length > 0) || !(range > 0) || !std::isfinite(range)) return GetRealValue();
  // A scale from 0 to 100 on a track of 200: place 54 gives 27, which steps of 10 round to 30.
  // Steps count from zero, not from the minimum.
  double value = scale.minimum + std::max(place, 0.0) * range / length;
  if (scale.extra > 0) value = std::nearbyint(value / scale.extra) * scale.extra;
  // Clamped after rounding, which can leave the scale: from 0 to 95 in steps of 10, 95 becomes 100
  // and comes back to 95.
  return std::clamp(value, scale.minimum, scale.maximum);
}

void VFormObject_Indicator::StoreNumber(double number) {
  TypedValue value{};
  value.type = GetValueType();
  if (value.type == kZvLongint) {
    value.longint = rinttol(number);
  } else if (value.type == kZvInteger64) {
    value.integer64 = std::llrint(number);
  } else {
    // A variable of another type, or with none yet, becomes a real.
    value.type = kZvReal;
    value.real = number;
  }
  SetValue(value, false);
}

bool VFormObject_Indicator::Track(VClic& click) {
  constexpr int16_t kLiveEvents = 32;
  const WindowRef window = FindFormWindowRef(GetContext());
  const bool isFixed = Settings().entry && !Settings().entry->isEnterable;
  if (IsDisabled() || isFixed || !window) return false;
  const IndicatorScale scale = ParseNumberList(Settings().format);
  Rect track = GetWindowRect();
  if (Active()->displayType != kDialDisplay) {
    const FontSaver font;
    UseFontOf(Settings().text);
    AdjustGaugeTrackRect(track, scale.options, scale.format);
  }
  const ObjectGuard guard(this);
  Point mouse = PointOf(click);
  double last = GetRealValue();
  do {
    const double value = ValueAt(mouse, scale, track), before = GetRealValue();
    // The first comparison is with the present value, so a click on it changes nothing. In this
    // loop continue still goes through the condition below, so tracking goes on.
    if (value == std::exchange(last, value)) continue;
    StoreNumber(value);
    if (GetRealValue() == before) continue;  // which may hold whole numbers alone
    if (scale.options != kDrawNothing) {
      InvalidateVisible(false);
      DrawFormFrameNow(GetContext());
    }
    // The method may delete the object, so the guard is asked again before anything of the object
    // is used.
    if (guard && scale.options >= kLiveEvents) CallObjectMethod(kEventDataChange);
  } while (guard && TrackMouseInWindow(window, mouse) && guard && !gProcesses.MustStop());
  return static_cast<bool>(guard);
}

}  // namespace zv
