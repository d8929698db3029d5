// Reports as charts: a page with a chart of the records themselves. The first column names the
// categories, each column of numbers is a series; of a cross table its data by its rows.
#pragma once

#include "chart/building/chart_source.h"
#include "report/outputs/output.h"

namespace zv {

// Sums by a field of the table make a chart that follows its records. Other categories, averages
// and the like are read now.
ChartChoice ChartOfReport(const CQR_Document& report);

class CQR_ChartOutput final : public CQR_Output {
 public:
  bool Begin(const QRTable& table) override;
  bool Write(const QRLine&) override { return false; }
  bool HasEnough() const override { return true; }
  int16_t End(bool isComplete) override;

 private:
  const CQR_Document* fReport = nullptr;
};

}  // namespace zv
