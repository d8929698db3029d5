/*
 * Searches for the plot size at which a chart, with all that stands around the plot, fits its
 * frame. LayOutChart builds the chart up to five times, compares its bounds with the frame and
 * corrects the plot by the difference until the size settles. From the fourth pass on, StepHolder
 * switches off the automatic steps so that they cannot keep changing with the size, and on leaving
 * it gives the settings their flags back.
 */
#include "chart/drawing/plot/plot_layout.h"

#include <algorithm>
#include <utility>

namespace zv {
namespace {

// Steps that stay while the last pixels are found: labels change with the size, and the size with
// the labels.
class StepHolder {
 public:
  explicit StepHolder(ChartSettings& settings) : fSettings(settings) {}
  void Hold() {
    // Only the first call may swap, since a second would switch the automatic steps on again.
    if (std::exchange(fHolds, true)) return;
    Swap();
  }
  ~StepHolder() {
    if (fHolds) Swap();
  }
  StepHolder(const StepHolder&) = delete;
  StepHolder& operator=(const StepHolder&) = delete;

 private:
  void Swap() {
    // The array starts out false, so the first swap clears the flags and saves them, and the
    // second restores them.
    std::swap(fSettings.scale.autoMajorStep, fIsAuto[3]);
    std::swap(fSettings.xScale.autoMajorStep, fIsAuto[4]);
    for (size_t i = 0; i < 3; ++i) std::swap(fSettings.axes[i].autoLabelStep, fIsAuto[i]);
  }

  ChartSettings& fSettings;
  bool fHolds = false;
  std::array<bool, 5> fIsAuto{};  // false while they are held
};

// What is smaller than its frame stands in the middle.
void PadToFrame(int frameWidth, int frameHeight, Rect& bounds) {
  const int freeH = std::max(frameWidth - (bounds.right - bounds.left), 0);
  const int freeV = std::max(frameHeight - (bounds.bottom - bounds.top), 0);
  // An odd pixel goes to the right or bottom: 5 free pixels become 2 and 3, so the sum stays
  // exact.
  SetRect(&bounds, bounds.left - freeH / 2, bounds.top - freeV / 2,
          bounds.right + freeH - freeH / 2, bounds.bottom + freeV - freeV / 2);
}

}  // namespace

std::shared_ptr<const ChartPlan> LayOutChart(const ChartKind& kind, const ChartData& data,
                                             const Rect& frame, ChartSettings& settings,
                                             bool inSpace, PlotSize& size) {
  constexpr int kPasses = 5, kHeldFrom = 3;
  const StMeasuring measuring;
  StepHolder steps(settings);
  const bool hasFrame = !EmptyRect(&frame);
  const int frameWidth = hasFrame ? frame.right - frame.left : 0;
  const int frameHeight = hasFrame ? frame.bottom - frame.top : 0;
  if (hasFrame) {
    // Most charts have about so much around them.
    size = {std::max(frameWidth - 50, kLeastPlot), std::max(frameHeight - 30, kLeastPlot)};
  }
  std::shared_ptr<ChartPlan> plan;
  for (int pass = 0; pass < kPasses; ++pass) {
    if (pass >= kHeldFrom) steps.Hold();
    plan = std::make_shared<ChartPlan>();
    ChartLayout layout{data, settings, *plan, size.width, size.height, frameWidth, frameHeight};
    kind.Build(layout);
    plan->bounds = BoundsOfMarks(*plan, settings, inSpace);
    if (!hasFrame) break;
    const int overWidth = plan->bounds.right - plan->bounds.left - frameWidth;
    const int overHeight = plan->bounds.bottom - plan->bounds.top - frameHeight;
    // What must be round is smaller than its room.
    const int width = overWidth > 0 ? plan->plot.right - plan->plot.left : size.width,
              height = overHeight > 0 ? plan->plot.bottom - plan->plot.top : size.height;
    // In a frame of 300, a plot of 250 whose chart takes 320 shrinks to 230; if it takes 290, the
    // plot grows to 260.
    const PlotSize next{std::max(std::min(size.width, width) - overWidth, kLeastPlot),
                        std::max(std::min(size.height, height) - overHeight, kLeastPlot)};
    if (next.width == size.width && next.height == size.height) break;
    // After the last pass the size stays as it was, so that it matches the plan returned.
    if (pass + 1 < kPasses) size = next;
  }
  if (hasFrame) PadToFrame(frameWidth, frameHeight, plan->bounds);
  return plan;
}

}  // namespace zv
