#include "chart/drawing/chart_record.h"

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

struct ChartPlan {
  Rect bounds{};
};

ChartError ChartRecord::Make(uint8_t kind, ChartData data, const Rect& frame, ChartRecord& out) {
  ChartRecord chart;
  chart.fKind = kind;
  chart.fFrame = frame;
  if (const ChartError error = chart.SetData(std::move(data))) return error;
  out = std::move(chart);
  return kChartOk;
}

ChartRecord ChartRecord::Sample(uint8_t kind, const Rect& frame) {
  ChartRecord chart;
  Make(kind, SampleChartData(), frame, chart);
  return chart;
}

bool ChartRecord::IsHorizontal() const { return false; }

LineStyle* ChartRecord::LineOf(ChartPart part) {
  const auto index = static_cast<size_t>(part.index);
  if (part.code == kLegendPart) return &settings.legend.frame;
  if (part.code == kPlotPart) return &settings.plotLine;
  if (part.code != kSeriesPart || index < 1 || index > settings.styles.size()) return nullptr;
  return &settings.styles[index - 1].line;
}

FillRecord* ChartRecord::FillOf(ChartPart part) {
  const auto index = static_cast<size_t>(part.index);
  if (part.code == kLegendPart) return &settings.legend.fill;
  if (part.code == kPlotPart) return &settings.plotFill;
  if (part.code != kSeriesPart || index < 1 || index > settings.styles.size()) return nullptr;
  return &settings.styles[index - 1].fill;
}

FontRecord* ChartRecord::FontOf(ChartPart part) {
  return part.code == kLegendPart ? &settings.legend.font : nullptr;
}

std::shared_ptr<const std::string>* ChartRecord::PictureOf(ChartPart) { return nullptr; }
ChartCapabilities ChartRecord::Capabilities() const { return {}; }

std::vector<ChartPart> ChartRecord::PartsFromExternal(int16_t, int32_t) const { return {}; }
int32_t ChartRecord::ExternalIndexOf(ChartPart part) const { return part.index; }

std::vector<int32_t> ChartRecord::KindOptions() const { return settings.options; }
void ChartRecord::SetKindOptions(const std::vector<int32_t>&) {}

ChartError ChartRecord::SetKind(uint8_t kind) {
  if (IsChartInSpace(kind) != IsInSpace()) return kNotForThisChart;
  fKind = kind;
  Layout();
  return kChartOk;
}

ChartError ChartRecord::SetData(ChartData data) {
  if (data.CategoryCount() < 1) return kTooFewCategories;
  fData = std::make_shared<ChartData>(std::move(data));
  FitLists();
  Layout();
  return kChartOk;
}

void ChartRecord::SetFrame(const Rect& frame) {
  fFrame = frame;
  Layout();
}

void ChartRecord::FitLists() { settings.styles.resize(fData->SeriesCount()); }

void ChartRecord::Layout() {
  Rect bounds = fFrame;
  OffsetRect(&bounds, -bounds.left, -bounds.top);
  fPlan = std::make_shared<ChartPlan>(ChartPlan{bounds});
}

Rect ChartRecord::Bounds() const { return fPlan ? fPlan->bounds : Rect{}; }

void ChartRecord::Draw(Point topLeft) const {
  const StNormalizeDrawingState normal;
  Rect box = Bounds();
  OffsetRect(&box, topLeft.h, topLeft.v);
  FrameRect(&box);
  MoveTo(box.left + 8, box.top + 20);
  DrawString("Chart"_p);
}

void ChartRecord::DrawHandles(Point) const {}

ChartPart ChartRecord::PartAt(Point at) const {
  const Rect bounds = Bounds();
  return PtInRect(at, &bounds) ? ChartPart{kPlotPart, 0} : ChartPart{};
}

std::optional<ChartPoint> ChartRecord::PointAt(Point) const { return {}; }
std::string ChartRecord::TipText(const ChartPoint&) const { return {}; }
bool ChartRecord::DragTo(Point, Point) { return false; }

}  // namespace zv
