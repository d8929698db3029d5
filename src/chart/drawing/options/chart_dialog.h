// Dialogs that change a chart while it shows.
//
//   const ChartRow kRows[] = {
//       FlagRow("vHoriz", [](ChartRecord& chart) -> auto& { return chart.settings.options[0]; }),
//       …
//   };
//   return ChartDialog("ct_ColumnOptions", kRows, chart, [&] { page.Redraw(); }).Run();
//
// After each hit and each key all rows are read into the chart, which is laid out, and `show` is
// called if that changed anything. Cancel puts back the chart from before, and shows it.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "chart/drawing/chart_record.h"
#include "chart/drawing/options/shown_chart.h"
#include "shell/dialog_class.h"
#include "shell/dialog_rows.h"

namespace zv {

using ChartRow = DialogRow<ChartRecord>;

// While a dialog fills its objects: what is typed takes the place of what stands there.
void SelectEditedText(DialogContext& dialog);
// Where there is room: right of what it changes, below, left or above. Empty: it stays.
void MoveDialogBeside(DialogContext& dialog, const Rect& onScreen);

class ChartDialog : public ADialZv {
 public:
  // `chart` must live as long as the dialog.
  ChartDialog(const char* form, std::span<const ChartRow> rows, ChartRecord& chart,
              const ShowChart& show);

  // Whether the user accepted it and the chart is another one now.
  bool Run();

 protected:
  // For objects that depend on others; after each change, and when the dialog opens.
  virtual void UpdateObjects() {}
  ChartRecord& Chart() { return fChart; }
  void ShowChange();  // that a subclass has made

  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  void AfterClose(bool cancelled) override;

 private:
  void SelectFirstEntry();
  void FillList(const ChartRow& row);
  void TakeAll();

  const std::vector<ChartRow> fRows;
  ChartRecord& fChart;
  const ChartRecord fBefore;
  const ShowChart fShow;
  bool fChanged = false, fAccepted = false;
};

}  // namespace zv
