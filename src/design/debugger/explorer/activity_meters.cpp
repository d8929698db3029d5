#include "design/debugger/explorer/activity_meters.h"

#include <algorithm>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

constexpr int32_t kStrip = 6;  // of states, below the curve
constexpr int32_t kGrid = 0x004600, kCurve = 0x40DC50, kDark = 0x101810;  // 0x00BBGGRR
constexpr int16_t kProcessStates = 205, kDebuggerTexts = 852, kUsageText = 33;

int32_t ColourOfState(ProcessState state) {
  switch (state) {
    case kProcessRuns: return 0x40DC50;
    case kProcessIsDelayed: return 0x40C8E6;
    case kProcessWaitsForIO: return 0x4678F0;
    case kProcessIsPaused: return 0x4040DC;
    case kProcessWaitsForFlag: return 0xC850A0;
    default: return 0x808080;
  }
}

void DrawGround(VPainter& painter, int32_t width, int32_t height) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(kDark);
  painter.PaintRectCoords(0, 0, width, height);
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
}

}  // namespace

void TROscilloscope::SetProcess(ProcessNumber process) {
  fProcess = process;
  Refresh(Redraw::kLater);
}

// The newest measurement at the right, two pixels for each.
void TROscilloscope::Draw(VPainter& painter) {
  constexpr int32_t kStep = 2, kCell = 12;
  const int32_t width = GetWidth(), height = GetHeight() - kStrip - 2;
  DrawGround(painter, width, GetHeight());
  painter.SetLineColor(kGrid);
  for (int32_t h = width % kCell; h < width; h += kCell) painter.DrawLine(h, 0, h, height);
  for (int32_t v = height; v > 0; v -= kCell) painter.DrawLine(0, v, width, v);
  const std::deque<ActivitySample>& samples = fActivity.Of(fProcess);
  int32_t h = width - 1, before = -1;
  for (auto sample = samples.rbegin(); sample != samples.rend() && h >= 0; ++sample, h -= kStep) {
    const int32_t v = height - 1 - sample->percent * (height - 3) / 100;
    painter.SetLineColor(kCurve);
    if (before >= 0) painter.DrawLine(h, v, h + kStep, before);
    before = v;
    painter.SetFillColor(ColourOfState(sample->state));
    painter.PaintRectCoords(h - kStep + 1, GetHeight() - kStrip, kStep, kStrip - 1);
  }
}

bool TROscilloscope::GetTip(VString& text) {
  constexpr int32_t kStep = 2;
  int32_t h, v;
  GetMouseLocal(h, v);
  const std::deque<ActivitySample>& samples = fActivity.Of(fProcess);
  const int32_t back = (GetWidth() - 1 - h) / kStep;
  if (back < 0 || back >= std::ssize(samples)) return false;
  const ActivitySample& sample = samples[samples.size() - 1 - size_t(back)];
  const auto item = static_cast<int16_t>(sample.state + 1);
  text.FromPString(std::to_string(sample.percent) + " %, " +
                   std::string(GetIndexedString(kProcessStates, item).View()));
  return true;
}

void TRLed::Draw(VPainter& painter) {
  constexpr int32_t kSegment = 4, kText = 14, kUnlit = 0x003C00, kMargin = 6;
  DrawGround(painter, GetWidth(), GetHeight());
  const std::deque<ActivitySample>& samples = fActivity.Of(fProcess);
  const int32_t percent = samples.empty() ? 0 : samples.back().percent;
  const int32_t count = std::max((GetHeight() - kText - kSegment) / kSegment, 1);
  for (int32_t i = 0; i < count; ++i) {
    painter.SetFillColor(i * 100 < percent * count ? kCurve : kUnlit);
    painter.PaintRectCoords(kMargin, GetHeight() - kText - (i + 1) * kSegment,
                            std::max(GetWidth() - 2 * kMargin, 1), kSegment - 1);
  }
  painter.SetFontByIndex(kSmallFont);
  painter.SetTextColorRGB(kCurve);
  const VRect place(0, GetHeight() - kText, GetWidth(), kText);
  painter.DrawTextInRect(VText(PView(std::to_string(percent) + " %")), kAlignCenter, kAlignCenter,
                         place, true);
}

bool TRLed::GetTip(VString& text) {
  text.FromPString(GetIndexedString(kDebuggerTexts, kUsageText));
  return true;
}

}  // namespace zv
