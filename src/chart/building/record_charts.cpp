#include "chart/building/record_charts.h"

#include <functional>
#include <utility>
#include <vector>

#include "chart/building/chart_source.h"
#include "chart/building/creation_dialog.h"
#include "chart/building/kind_dialog.h"
#include "chart/dialogs/part_dialogs.h"
#include "chart/document/chart_change.h"
#include "chart/drawing/options/kind_options.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/files/page_files.h"
#include "forms/runtime/userenv/user_commands.h"
#include "forms/runtime/userenv/user_list.h"
#include "lang/interp/scheduler/front_windows.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int32_t kMargin = 20;  // pixels
constexpr int16_t kWidth = 560, kHeight = 360;

// Further charts of a page are half as large as the first one.
Rect FrameOfNewChart(const ChartDocument& page) {
  const int16_t part = page.GetObjects().empty() ? 1 : 2;
  return {0, 0, static_cast<int16_t>(kHeight / part), static_cast<int16_t>(kWidth / part)};
}

// Right of what is there, or below it where the sheet ends.
DocPoint PlaceBeside(const ChartDocument& page, const DocRect& chart) {
  const DocRect& extent = page.GetSize().extent;
  const int32_t gap = UnitsOfPixels(kMargin);
  const DocPoint first{AddUnits(extent.top, -gap), AddUnits(extent.left, gap)};
  if (page.GetObjects().empty()) return first;
  DocRect taken = page.GetObjects()[0]->bounds;
  for (const ChartObjectRef& object : page.GetObjects()) taken.Include(object->bounds);
  const bool fits = taken.right + gap + chart.Width() <= extent.left + page.GetSize().width;
  return fits ? DocPoint{taken.top, AddUnits(taken.right, gap)}
              : DocPoint{AddUnits(taken.bottom, -gap), first.h};
}

void PutOnPage(ChartDocument& page, ChartRecord chart) {
  const Rect frame = chart.Frame();
  const DocRect bounds{0, 0, UnitsOfPixels(-frame.bottom), UnitsOfPixels(frame.right)};
  const DocPoint place = PlaceBeside(page, bounds);
  page.Insert({std::make_shared<const ChartObject>(MakeChart(bounds, std::move(chart)))}, place);
}

void MakeChartOn(ChartArea& area, int16_t table) {
  const int32_t reference = area.GetReference();
  ChartRecord chart;
  if (!RunNewChartDialog(table, FrameOfNewChart(area.GetDocument()), chart)) return;
  if (ChartArea* open = ChartArea::Find(reference))
    PutOnPage(open->GetDocument(), std::move(chart));
}

}  // namespace

void MakeChartOfRecords(int16_t table) {
  if (ChartArea* front = FindChartArea(GetFrontDocumentWindow())) return MakeChartOn(*front, table);
  ChartRecord chart;
  if (!RunNewChartDialog(table, FrameOfNewChart(*ChartDocument::Make()), chart)) return;
  ChartArea* page = OpenChartWindow();
  if (!page) return;
  PutOnPage(page->GetDocument(), std::move(chart));
}

int16_t OpenChartOfRecords(const ChartChoice& choice) {
  ChartRecord chart;
  const Rect frame = FrameOfNewChart(*ChartDocument::Make());
  if (const ChartError error = BuildChart(choice, frame, chart)) {
    ShowPageError(error);
    return static_cast<int16_t>(error);
  }
  if (ChartArea* page = OpenChartWindow()) PutOnPage(page->GetDocument(), std::move(chart));
  return 0;
}

void PressChartButton(ChartArea& area) {
  ChartDocument& page = area.GetDocument();
  const ChartObjectRef selected = page.GetSingleSelection();
  const ChartRecord* chart = selected ? selected->GetChart() : nullptr;
  if (!chart) return MakeChartOn(area, area.GetTable() != 0 ? area.GetTable() : GetUserTable());
  const std::shared_ptr<ChartDocument> kept = area.ShareDocument();
  uint8_t kind = chart->Kind();
  if (!RunChartKindDialog(kind)) return;
  ChartChange change(*kept, ChartUndoKind::kChart);
  ChartObject* edited = change.Edit(ObjectId(selected->id));
  if (!edited) return;
  ChartRecord& changed = *edited->EditChart();
  if (const ChartError error = changed.SetKind(kind)) return ShowPageError(error);
  changed.settings.legend.shown |= kind == kPieChart;  // nothing else names the slices
  changed.Layout();
}

// --- What else can be done with a chart ---

namespace {

using ChangeChart = std::function<bool(ChartRecord& chart, const std::function<void()>& show)>;

// Each change shows on the page at once, and Cancel takes it back.
void ChangeOnPage(ChartArea& area, const ChartObject& object, const ChangeChart& run) {
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  const ObjectId id(object.id);
  ChartRecord chart = *object.GetChart();
  ChartChange change(*page, ChartUndoKind::kChart);
  const auto show = [&] {
    change.Begin();
    if (ChartObject* edited = change.Edit(id)) *edited->EditChart() = chart;
    change.Show();
  };
  if (!run(chart, show)) change.GiveUp();
}

template <auto kRun>
void RunDialog(ChartArea& area, const ChartObject& chart) {
  ChangeOnPage(area, chart, kRun);
}
template <auto kRun, ChartAxisNumber kAxis>
void RunForAxis(ChartArea& area, const ChartObject& chart) {
  ChangeOnPage(area, chart,
               [](ChartRecord& one, const ShowChart& show) { return kRun(one, kAxis, show); });
}

void Update(ChartArea& area, const ChartObject& object) {
  ChangeOnPage(area, object, [](ChartRecord& chart, const ShowChart& show) {
    const ChartError error = UpdateFromRecords(chart);
    if (error != kChartOk) ShowPageError(error);
    if (error == kChartOk) show();
    return error == kChartOk;
  });
}

bool Always(const ChartRecord&) { return true; }
bool HasAxes(const ChartRecord& chart) {
  return chart.Kind() != kPieChart && chart.Kind() != kPolarChart;
}
bool IsInSpace(const ChartRecord& chart) { return chart.IsInSpace(); }
bool HasSource(const ChartRecord& chart) { return chart.source.table != 0; }

std::vector<ChartItem> ItemsOfCharts() {
  constexpr int16_t kTitles = 14518;
  std::vector<ChartItem> items = {{{}, HasKindOptions, RunDialog<RunKindOptions>},
                                  {{}, Always, RunDialog<RunLegendDialog>},
                                  {{}, Always, RunDialog<RunValueLabelsDialog>},
                                  {{}, Always, RunDialog<RunTipsDialog>},
                                  {{}, HasAxes, RunForAxis<RunAxisDialog, kCategoryAxis>},
                                  {{}, HasAxes, RunForAxis<RunAxisDialog, kValueAxis>},
                                  {{}, HasAxes, RunForAxis<RunAxisTitleDialog, kCategoryAxis>},
                                  {{}, HasAxes, RunForAxis<RunAxisTitleDialog, kValueAxis>},
                                  {{}, IsInSpace, RunForAxis<RunAxisTitleDialog, kSeriesAxis>},
                                  {{}, HasAxes, RunForAxis<RunGridLinesDialog, kCategoryAxis>},
                                  {{}, HasAxes, RunForAxis<RunGridLinesDialog, kValueAxis>},
                                  {{}, HasAxes, RunDialog<RunDepthDialog>},
                                  {{}, HasSource, Update}};
  for (size_t i = 0; i < items.size(); ++i)
    items[i].title = GetIndexedString(kTitles, static_cast<int16_t>(i + 1));
  return items;
}

// Of the part that was clicked.
void OpenPartDialog(ChartArea& area, const ChartObject& object) {
  const ChartRecord* chart = object.GetChart();
  if (!chart) return;
  switch (chart->selected.code) {
    case kLegendPart: return RunDialog<RunLegendDialog>(area, object);
    case kAxisPart:
    case kAxisLabelsPart:
      return chart->selected.index == kValueAxis
                 ? RunForAxis<RunAxisDialog, kValueAxis>(area, object)
                 : RunForAxis<RunAxisDialog, kCategoryAxis>(area, object);
    case kValueLabelsPart: return RunDialog<RunValueLabelsDialog>(area, object);
    default:
      if (HasKindOptions(*chart)) RunDialog<RunKindOptions>(area, object);
  }
}

}  // namespace

void InstallChartBuilding() {
  gChartMenus.openDialog = OpenPartDialog;
  gChartMenus.chartItems = ItemsOfCharts;
  RegisterUserCommand(kChartsCommand, MakeChartOfRecords);
  gChartMenus.pressChartButton = PressChartButton;
}

}  // namespace zv
