// Dialogs that change a chart while it shows.
//
//   const DialogRow kRows[] = {
//       FlagRow("vHoriz", [](ChartRecord& chart) -> auto& { return chart.settings.options[0]; }),
//       NumberRow("vGap", [](ChartRecord& chart) -> auto& { return chart.settings.options[3]; },
//                 {0, 100}),
//   };
//   return ChartDialog("ct_ColumnOptions", kRows, chart, [&] { page.Redraw(); }).Run();
//
// After each hit and each key all rows are read into the chart, which is laid out, and `show` is
// called if that changed anything. Cancel puts back the chart from before, and shows it.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "chart/drawing/chart_record.h"
#include "chart/drawing/options/shown_chart.h"
#include "shell/dialog_class.h"

namespace zv {

struct DialogRange {
  double least, most;
};
constexpr DialogRange kAnyNumber{-1e300, 1e300};

// What one variable of a dialog shows. Either the two functions, or the text.
struct DialogRow {
  const char* variable = "";
  std::function<double(ChartRecord&)> get{};
  std::function<void(ChartRecord&, double)> set{};
  std::function<std::string*(ChartRecord&)> text{};
  bool isReal = false;
  DialogRange range = kAnyNumber;  // what lies outside counts as the nearer end
  std::vector<int32_t> codes{};    // of lists: what each item means, the first one first
  int16_t menu = 0;                // whose items the list has; 0: the dialog fills it
};

// `member` gives a reference to what the row shows.
template <class Member>
DialogRow NumberRow(const char* variable, Member member, DialogRange range) {
  return {.variable = variable,
          .get = [member](ChartRecord& chart) { return static_cast<double>(member(chart)); },
          .set =
              [member](ChartRecord& chart, double value) {
                auto& field = member(chart);
                field = static_cast<std::decay_t<decltype(field)>>(value);
              },
          .range = range};
}
template <class Member>
DialogRow FlagRow(const char* variable, Member member) {
  return NumberRow(variable, member, {0, 1});
}
template <class Member>
DialogRow RealRow(const char* variable, Member member, DialogRange range = kAnyNumber) {
  DialogRow row = NumberRow(variable, member, range);
  row.isReal = true;
  return row;
}
// A list. An unknown code shows no choice, and stays.
template <class Member>
DialogRow ChoiceRow(const char* variable, Member member, std::vector<int32_t> codes) {
  DialogRow row = NumberRow(variable, member, kAnyNumber);
  row.codes = std::move(codes);
  return row;
}
template <class Member>
DialogRow TextRow(const char* variable, Member member) {
  return {.variable = variable, .text = [member](ChartRecord& chart) { return &member(chart); }};
}

// While a dialog fills its objects: what is typed takes the place of what stands there.
void SelectEditedText(DialogContext& dialog);
// Where there is room: right of what it changes, below, left or above. Empty: it stays.
void MoveDialogBeside(DialogContext& dialog, const Rect& onScreen);

class ChartDialog : public ADialZv {
 public:
  // `chart` must live as long as the dialog.
  ChartDialog(const char* form, std::span<const DialogRow> rows, ChartRecord& chart,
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
  void FillList(const DialogRow& row);
  void ShowRow(const DialogRow& row);
  bool TakeRow(const DialogRow& row);
  void TakeAll();

  const std::vector<DialogRow> fRows;
  ChartRecord& fChart;
  const ChartRecord fBefore;
  const ShowChart fShow;
  bool fChanged = false, fAccepted = false;
};

}  // namespace zv
