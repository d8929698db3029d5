/*
 * Connects the dialogs for charts with pages and windows. A new chart goes to the chart page in
 * front, or else to a newly opened one; the chart button changes the kind of a single selected
 * chart or, without one, makes a new chart. The area may be gone when a dialog returns, so it is
 * looked up again by its reference before the result is used.
 */
#include "chart/building/record_charts.h"

#include <utility>

#include "chart/building/chart_places.h"
#include "chart/building/chart_source.h"
#include "chart/building/creation_dialog.h"
#include "chart/building/kind_dialog.h"
#include "chart/dialogs/page_dialogs.h"
#include "chart/document/chart_change.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/files/page_files.h"
#include "forms/runtime/userenv/user_commands.h"
#include "forms/runtime/userenv/user_list.h"
#include "lang/interp/scheduler/front_windows.h"
#include "resources/charts/pages.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

void PutOnPage(ChartDocument& page, ChartRecord chart) {
  const Rect frame = chart.Frame();
  // Heights on the page count upwards, so a frame whose bottom is at 200 pixels gets the units of
  // -200.
  const DocRect bounds{0, 0, UnitsOfPixels(-frame.bottom), UnitsOfPixels(frame.right)};
  const DocPoint place = PlaceBeside(page, bounds);
  page.Insert({std::make_shared<const ChartObject>(MakeChart(bounds, std::move(chart)))}, place);
}

void MakeChartOn(ChartArea& area, int16_t table) {
  const int32_t reference = area.GetReference();
  ChartRecord chart;
  if (!RunNewChartDialog(table, area.GetDocument(), chart)) return;
  if (ChartArea* open = ChartArea::Find(reference))
    PutOnPage(open->GetDocument(), std::move(chart));
}

}  // namespace

void MakeChartOfRecords(int16_t table) {
  if (ChartArea* front = FindChartArea(GetFrontDocumentWindow())) return MakeChartOn(*front, table);
  ChartRecord chart;
  // A passing page lends the dialog its frame and first kind; it lasts until the dialog has
  // returned. The window opens only once there is a chart.
  if (RunNewChartDialog(table, *ChartDocument::Make(), chart)) OpenPageWithChart(std::move(chart));
}

int16_t BuildChartForNewPage(const ChartChoice& choice, ChartRecord& chart) {
  const ChartError error = BuildChart(choice, FrameOfNewChart(*ChartDocument::Make()), chart);
  if (error != kChartOk) Alert(TextOfChartError(error));
  return static_cast<int16_t>(error);
}

void OpenPageWithChart(ChartRecord chart) {
  if (ChartArea* page = OpenChartWindow()) PutOnPage(page->GetDocument(), std::move(chart));
}

void PressChartButton(ChartArea& area) {
  ChartDocument& page = area.GetDocument();
  const ChartObjectRef selected = page.GetSingleSelection();
  const ChartRecord* chart = selected ? selected->GetChart() : nullptr;
  if (!chart) return MakeChartOn(area, area.GetTable() != 0 ? area.GetTable() : GetUserTable());
  uint8_t kind = chart->Kind();
  const int32_t reference = area.GetReference();
  if (!RunChartKindDialog(kind, PlaceOnScreen(area, selected->bounds))) return;
  if (ChartArea* open = ChartArea::Find(reference)) ChangeKindOfSelectedChart(*open, kind);
}

void ChangeKindOfSelectedChart(ChartArea& area, uint8_t kind) {
  // Holds the document while the question is open, even if the area lets go of it.
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  ChartObjectRef selected = page->GetSingleSelection();
  const ChartRecord* before = selected ? selected->GetChart() : nullptr;
  if (!before) return;
  // The kind dialog shows a plain line chart as a line chart, so picking that button changes
  // nothing.
  const uint8_t now = before->Kind() == kPlainLineChart ? uint8_t{kLineChart} : before->Kind();
  if (now == kind) return;
  const bool asks = page->settings.alerts && !before->IsInSpace();
  if (asks && !AlertFormat(area.GetWindowRef(), kAskChangeChartKindText)) return;
  selected = page->Find(selected->id);  // as it is after the question
  if (!selected || !selected->GetChart()) return;
  // SetKind works on a copy, so an error leaves the chart on the page as it was.
  ChartRecord chart = *selected->GetChart();
  if (const ChartError error = chart.SetKind(kind)) return ShowPageError(error);
  chart.settings.legend.shown |= kind == kPieChart;  // nothing else names the slices
  chart.Layout();
  // Begun after the last early return, so that a refusal or an error starts no change that could
  // be undone.
  ChartChange change(*page, ChartUndoKind::kChart);
  if (ChartObject* edited = change.Edit(ObjectId(selected->id)))
    *edited->EditChart() = std::move(chart);
}

// Ties the command to MakeChartOfRecords, so this has to run before the command is used.
void InstallChartBuilding() { RegisterUserCommand(kChartsCommand, MakeChartOfRecords); }

}  // namespace zv
