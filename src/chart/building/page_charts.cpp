/*
 * Brings a page's charts of records up to date. Objects are changed as copies, which go to the
 * page together at the end through Refresh. As formulas may change the page meanwhile, a copy is
 * dropped if its original is no longer the one on the page.
 */
#include "chart/building/page_charts.h"

#include <memory>
#include <utility>
#include <vector>

#include "chart/building/chart_source.h"
#include "chart/building/creation_dialog.h"
#include "data/records/selection.h"
#include "resources/charts/building.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {

void UpdateCharts(ChartDocument& page) {
  const std::shared_ptr<ChartDocument> open = page.shared_from_this();  // formulas run
  // Without a table number above 0 there are no records to read again, so such a part stays as it
  // is.
  const auto isFixed = [](const ChartObject& object) {
    return !object.GetChart() || object.GetChart()->source.table <= 0;
  };
  const ChartObjectList objects = page.GetObjects();
  std::vector<ChartObjectRef> changed;
  for (const ChartObjectRef& object : objects) {
    if (ForEachObject(*object, isFixed)) continue;
    auto copy = std::make_shared<ChartObject>(*object);
    const bool isNew = ChangeObject(*copy, [&](ChartObject& part) {
      if (isFixed(part)) return false;
      // A copy, so that the saved chart remains whole if the part is left alone after an error.
      ChartRecord chart = *part.GetChart();
      const ChartError error = UpdateFromRecords(chart);
      // A chart of all records is as good as it was saved.
      if (error == kNoRecordsForChart && !HasMadeSelection(chart.source.table)) return false;
      if (error == kNoRecordsForChart)
        chart.ShowInstead(TextOf(kNothingInChartText));
      else if (error != kChartOk)
        chart.ShowInstead(std::string(TextOfChartError(error).View()));
      *part.EditChart() = std::move(chart);
      return true;
    });
    // Others may have changed it meanwhile.
    if (isNew && page.Find(object->id, false) == object) changed.push_back(std::move(copy));
  }
  page.Refresh(changed);
}

}  // namespace zv
