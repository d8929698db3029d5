// Reports as charts: a page with a chart of the records themselves. The column of the outermost
// group, or else the first one, names the categories, each column of numbers is a series; of a
// cross table its data by its rows.
#pragma once

#include <optional>

#include "chart/building/chart_source.h"
#include "report/outputs/output.h"

namespace zv {

// Sums of fields by a field of the table make a chart that follows its records. Other categories,
// formulas, averages and the like are read now. Of a list the categories stand in the order of the
// selection. Nothing: they didn't come, which has been reported.
std::optional<ChartChoice> ChartOfReport(const CQR_Document& report);

class CQR_ChartOutput final : public CQR_Output {
 public:
  // The records are in the order of the report only now.
  bool Begin(const QRTable& table) override;
  bool Write(const QRLine&) override { return false; }
  bool HasEnough() const override { return chart.has_value(); }
  int16_t End(bool isComplete) override;

  std::optional<ChartRecord> chart;

 private:
  int16_t fError = 0;
};

}  // namespace zv
