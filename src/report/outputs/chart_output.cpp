#include "report/outputs/chart_output.h"

#include <algorithm>

#include "chart/building/chart_source.h"
#include "chart/building/record_charts.h"

namespace zv {
namespace {

ChartColumn ChartColumnOf(const CQR_Document& report, const QRColumn& column) {
  if (!column.source || column.source->IsLost()) return {};
  const FieldPlace place = column.source->GetField();
  if (place && place.definition->number == report.table) return {.field = place.field};
  return {.formula = column.source->GetText()};
}

bool HasStatistics(const QRColumn& column) {
  return std::ranges::any_of(column.cells, [](const QRCell& cell) { return cell.statistics != 0; });
}

ChartChoice ChoiceOf(const CQR_Document& report) {
  ChartChoice choice{.table = report.table};
  if (report.kind == CQR_Document::kCrossTable) {
    constexpr int kRows = 1, kData = 2;
    choice.categories = ChartColumnOf(report, report.columns[kRows]);
    choice.values = {ChartColumnOf(report, report.columns[kData])};
    return choice;
  }
  choice.groupCategories = report.CountGroups() > 0;
  const bool isSummed = std::ranges::any_of(report.columns, HasStatistics);
  for (const QRColumn& column : report.columns) {
    if (column.isHidden) continue;
    const ChartColumn shown = ChartColumnOf(report, column);
    if (!choice.categories)
      choice.categories = shown;
    else if (shown && IsNumberType(column.source->GetValueType()) &&
             (!isSummed || HasStatistics(column)))
      choice.values.push_back(shown);
  }
  return choice;
}

}  // namespace

bool CQR_ChartOutput::Begin(const QRTable& table) {
  fReport = table.report;
  return false;
}

int16_t CQR_ChartOutput::End(bool isComplete) {
  return isComplete && fReport ? OpenChartOfRecords(ChoiceOf(*fReport)) : int16_t{0};
}

}  // namespace zv
