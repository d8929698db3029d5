#include "design/debugger/explorer/activity_meters.h"

#include <algorithm>

#include "toolbox/controls/look/look_roles.h"

namespace zv {
namespace {

constexpr int32_t kStep = 2;   // pixels for a measurement
constexpr int32_t kStrip = 6;  // of states, below the curve
constexpr int32_t kGrid = 0x004600, kCurve = 0x40DC50, kDark = 0x101810,
                  kPeak = 0x40C8E6;  // 0x00BBGGRR

int32_t ColourOfState(ProcessState state) {
  switch (state) {
    case kProcessRuns: return kCurve;
    case kProcessIsDelayed: return 0x40C8E6;
    case kProcessWaitsForIO: return 0x4678F0;
    case kProcessIsPaused: return 0x4040DC;
    case kProcessWaitsForFlag: return 0xC850A0;
    default: return 0x808080;
  }
}

void DrawGround(VPainter& painter, const VRect& place) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(kDark);
  painter.FillRect(place);
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
}

}  // namespace

void DrawActivityCurve(VPainter& painter, const VRect& place, const ActivitySamples& samples) {
  constexpr int32_t kCell = 12;
  const int32_t left = place.GetX(), right = place.GetRight(), top = place.GetY();
  const int32_t height = place.GetHeight() - kStrip - 2;
  DrawGround(painter, place);
  painter.SetLineColor(kGrid);
  for (int32_t h = right - 1; h > left; h -= kCell) painter.DrawLine(h, top, h, top + height);
  for (int32_t v = height; v > 0; v -= kCell) painter.DrawLine(left, top + v, right - 1, top + v);
  int32_t h = right - 1, before = -1;
  for (auto sample = samples.rbegin(); sample != samples.rend() && h - kStep >= left;
       ++sample, h -= kStep) {
    const int32_t v = top + height - 1 - sample->percent * (height - 3) / 100;
    painter.SetLineColor(kCurve);
    if (before >= 0) painter.DrawLine(h, v, h + kStep, before);
    before = v;
    painter.SetFillColor(ColourOfState(sample->state));
    painter.PaintRectCoords(h - kStep + 1, place.GetBottom() - kStrip, kStep, kStrip - 1);
  }
}

const ActivitySample* SampleAt(const VRect& place, const ActivitySamples& samples, int32_t h) {
  const int32_t back = (place.GetRight() - 1 - h) / kStep;
  if (h < place.GetX() || h >= place.GetRight() || back >= std::ssize(samples)) return nullptr;
  return &samples[samples.size() - 1 - static_cast<size_t>(back)];
}

void DrawActivityMeter(VPainter& painter, const VRect& place, const ActivitySamples& samples) {
  constexpr int32_t kSegment = 4, kText = 14, kUnlit = 0x003C00, kMargin = 8;
  constexpr size_t kRemembered = 10;
  DrawGround(painter, place);
  const int32_t percent = samples.empty() ? 0 : samples.back().percent;
  int32_t peak = 0;
  for (size_t i = samples.size() - std::min(samples.size(), kRemembered); i < samples.size(); ++i)
    peak = std::max(peak, samples[i].percent);
  const int32_t count = std::max((place.GetHeight() - kText - kSegment) / kSegment, 1);
  const int32_t highest = (peak * count - 1) / 100;
  for (int32_t i = 0; i < count; ++i) {
    const bool isLit = i * 100 < percent * count;
    painter.SetFillColor(peak > 0 && i == highest ? kPeak : isLit ? kCurve : kUnlit);
    painter.PaintRectCoords(place.GetX() + kMargin, place.GetBottom() - kText - (i + 1) * kSegment,
                            std::max(place.GetWidth() - 2 * kMargin, 1), kSegment - 1);
  }
  painter.SetFontByIndex(kSmallFont);
  painter.SetTextColorRGB(kCurve);
  const VRect text(place.GetX(), place.GetBottom() - kText, place.GetWidth(), kText);
  painter.DrawTextInRect(VText(PView(std::to_string(percent) + " %")), kAlignCenter, kAlignCenter,
                         text, true);
}

}  // namespace zv
