// Chart dialogs in which the user chooses how values are written: a list of the usual formats
// beside a field for others.
#pragma once

#include <span>
#include <vector>

#include "chart/drawing/options/chart_dialog.h"
#include "chart/drawing/options/kind_options.h"

namespace zv {

// A list with the items of a menu.
template <class Member>
ChartRow MenuRow(const char* variable, Member member, std::vector<int32_t> codes, int16_t menu) {
  ChartRow row = ChoiceRow(variable, member, std::move(codes));
  row.menu = menu;
  return row;
}
// The four directions that all texts beside the labels of axes have.
template <class Member>
ChartRow OrientationRow(Member member) {
  constexpr int16_t kOrientationMenu = 14549;
  return MenuRow("vOrient", member, {0, 1, 3, 2}, kOrientationMenu);
}

// The variables, and what they show. The text needs a row of its own, too.
struct FormatEntry {
  const char *list, *text;
  ValueFormat* format;
};

class FormatDialog : public ChartDialog {
 public:
  FormatDialog(const char* form, std::span<const ChartRow> rows, ChartRecord& chart,
               std::vector<FormatEntry> formats, const ShowChart& show)
      : ChartDialog(form, rows, chart, show), fFormats(std::move(formats)) {}

 protected:
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void UpdateObjects() override;

 private:
  const std::vector<FormatEntry> fFormats;
};

}  // namespace zv
