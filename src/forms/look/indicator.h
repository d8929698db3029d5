// Where the parts of thermometers, rulers and dials stand.
#pragma once

#include <cstdint>

#include "forms/look/look_context.h"

namespace zv {

enum IndicatorOption : int16_t {
  kScaleBefore = 0x01,  // at the top or left
  kScaleLabels = 0x02,
  kScaleTicks = 0x10,
  kDrawNothing = 63,
};

// "minimum;maximum;step;mouse step;options;format", with the user's list separator. What is missing
// is 0.
IndicatorScale ParseNumberList(PView text);

// Takes the room for labels off the track; answers the width of a label. In the port's font. 0:
// there are none, or there is no room for them.
int32_t AdjustGaugeTrackRect(Rect& whole, int16_t options, PView format);

struct VI_ThermoRulerInfo {
  explicit VI_ThermoRulerInfo(const VIObj& object);

  // After a change of the thumb's size.
  void ComputeThumb();
  void ComputeGraduation();

  double Fraction() const;  // of the range, 0 to 1; 0 when there is none

  bool HasScale() const { return ticks || labels; }
  int32_t TrackLength() const;

  Rect frame, track;  // the track leaves room for the labels
  IndicatorScale scale;
  double value;  // within the range
  bool ticks, labels, leading;
  bool vertical;
  int16_t thumbWidth = 0, thumbHeight = 0;
  int32_t thumbPos = 0;  // of its middle, from the start of the track
  bool graduationOK = false;
  int32_t stepCount = 0;
  double pixelsPerStep = 0;

 private:
  double Span() const;  // what the thumb can travel
};

}  // namespace zv
