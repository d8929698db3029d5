#include "chart/drawing/options/chart_dialog.h"

#include <algorithm>
#include <cmath>

#include "lang/values/array_value.h"
#include "platform/ui/ui_menus.h"
#include "toolbox/core/number_format.h"

namespace zv {

ChartDialog::ChartDialog(const char* form, std::span<const DialogRow> rows, ChartRecord& chart,
                         std::function<void()> show)
    : ADialZv(form),
      fRows(rows.begin(), rows.end()),
      fChart(chart),
      fBefore(chart),
      fShow(std::move(show)) {}

bool ChartDialog::Run() {
  DoModal();
  return fAccepted && fChanged;
}

void ChartDialog::FillList(const DialogRow& row) {
  const MenuRef menu = GetMenu(row.menu);
  if (!menu) return;
  OwnedValue items;
  InitTextArrayValue(items);
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    Str255 text;
    GetMenuItemText(menu, item, text);
    AppendTextArrayElement(items, PView(text));
  }
  DisposeMenu(menu);
  DefineDialogVariable(Context(), row.variable, std::move(items), true);
}

void ChartDialog::ShowRow(const DialogRow& row) {
  if (row.text) {
    SetDialogTextVariable(Context(), row.variable, PView(*row.text(fChart)));
    return;
  }
  const double value = row.get(fChart);
  if (row.isReal) {
    SetDialogRealVariable(Context(), row.variable, value);
    return;
  }
  auto shown = static_cast<int32_t>(value);
  if (!row.codes.empty()) {
    const auto code = std::ranges::find(row.codes, shown);
    shown = code == row.codes.end() ? 0 : static_cast<int32_t>(code - row.codes.begin()) + 1;
  }
  SetDialogNumVariable(Context(), row.variable, shown);
}

void ChartDialog::InitObjects() {
  for (const DialogRow& row : fRows) {
    if (row.menu != 0) FillList(row);
    ShowRow(row);
  }
  UpdateObjects();
}

// What is being typed counts at once.
bool ChartDialog::TakeRow(const DialogRow& row) {
  PStr<255> typed;
  const bool isEdited = GetEditedText(row.variable, typed);
  if (row.text) {
    std::string& text = *row.text(fChart);
    if (text == typed.View()) return false;
    text = typed.View();
    return true;
  }
  double value = isEdited     ? ParseReal(typed)
                 : row.isReal ? GetDialogRealVariable(Context(), row.variable)
                              : static_cast<double>(GetDialogNumVariable(Context(), row.variable));
  if (!row.codes.empty()) {
    const auto item = static_cast<size_t>(value);
    if (value < 1 || item > row.codes.size()) return false;
    value = row.codes[item - 1];
  }
  value = std::clamp(std::isfinite(value) ? value : 0, row.range.least, row.range.most);
  if (value == row.get(fChart)) return false;
  row.set(fChart, value);
  return true;
}

void ChartDialog::TakeAll() {
  bool changed = false;
  for (const DialogRow& row : fRows) changed |= TakeRow(row);
  if (changed) ShowChange();
}

void ChartDialog::ShowChange() {
  fChanged = true;
  fChart.Layout();
  UpdateObjects();
  if (fShow) fShow();
}

int32_t ChartDialog::HandleHit(DialogHit& hit) {
  if (!hit.cancelled) TakeAll();
  return 1;
}

void ChartDialog::HandleDialogEvent(PView, int32_t) { TakeAll(); }

void ChartDialog::AfterClose(bool cancelled) {
  fAccepted = !cancelled;
  if (!cancelled || !fChanged) return;
  fChart = fBefore;
  if (fShow) fShow();
}

}  // namespace zv
