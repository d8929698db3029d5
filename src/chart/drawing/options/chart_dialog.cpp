/*
 * Ties the objects of a dialog to a chart through a list of rows, and keeps the chart in step
 * while the dialog is open. InitObjects shows the chart in the objects; hits and events go the
 * other way through TakeAll, which reads the rows and passes a change on to ShowChange. The
 * constructor keeps a copy of the whole chart, from which AfterClose undoes everything at once.
 * Run depends on the flags that ShowChange and AfterClose leave behind.
 */
#include "chart/drawing/options/chart_dialog.h"

#include <algorithm>

#include "lang/values/array_value.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/screen/window_help.h"

namespace zv {

// Its new text comes with the end of the update.
void SelectEditedText(DialogContext& dialog) {
  // Call it between the begin and the end of an update: it ends the caller's update, selects all
  // of the text, and begins another one for the caller to end.
  EndDialogUpdate(dialog);
  SetDialogTextSelection(dialog, 0, INT16_MAX);
  BeginDialogUpdate(dialog);
}

void MoveDialogBeside(DialogContext& dialog, const Rect& onScreen) {
  constexpr int16_t kGap = 12, kTitleBar = 22;
  const WindowRef window = dialog.form ? dialog.form->GetWindow() : nullptr;
  if (!window || EmptyRect(&onScreen)) return;
  const Rect screen = GetMainScreenBounds(), own = GetWindowGlobalBounds(window);
  const int width = own.right - own.left, height = own.bottom - own.top;
  const int across = std::clamp<int>(onScreen.left, screen.left, std::max(screen.right - width, 0)),
            down = std::clamp<int>(onScreen.top, screen.top + 2 * kTitleBar,
                                   std::max(screen.bottom - height, 0));
  // In order of preference, and the first that fits is taken. For a chart whose right edge is at
  // 400, the dialog starts at 412. Below the chart it also leaves room for its own title bar,
  // which lies above `top`.
  const struct {
    int left, top;
  } kPlaces[] = {{onScreen.right + kGap, down},
                 {across, onScreen.bottom + kGap + kTitleBar},
                 {onScreen.left - kGap - width, down},
                 {across, onScreen.top - kGap - height}};
  for (const auto& [left, top] : kPlaces) {
    // The whole window must be on the screen, and its top at least 44 below the screen's. If no
    // place fits, the window isn't moved.
    const bool fits = left >= screen.left && left + width <= screen.right &&
                      top >= screen.top + 2 * kTitleBar && top + height <= screen.bottom;
    if (!fits) continue;
    MoveWindow(window, static_cast<int16_t>(left), static_cast<int16_t>(top), false);
    return;
  }
}

// The rows are copied, so the caller's array may go; the chart is kept by reference and copied
// once, before any row can change it.
ChartDialog::ChartDialog(const char* form, std::span<const ChartRow> rows, ChartRecord& chart,
                         const ShowChart& show)
    : ADialZv(form), fRows(rows.begin(), rows.end()), fChart(chart), fBefore(chart), fShow(show) {}

bool ChartDialog::Run() {
  DoModal();
  return fAccepted && fChanged;
}

// So that he can type at once.
void ChartDialog::SelectFirstEntry() {
  // The first row that takes text or a number: choices have codes, and a range of exactly 0 to 1
  // is taken for a check box or radio button.
  const auto entry = std::ranges::find_if(fRows, [](const ChartRow& row) {
    const bool isFlag = row.range.least == 0 && row.range.most == 1;
    return row.getText || (row.codes.empty() && !isFlag);
  });
  if (entry == fRows.end()) return;
  GotoDialogObject(Context(), entry->variable);
  SelectEditedText(Context());
}

void ChartDialog::FillList(const ChartRow& row) {
  const MenuRef menu = GetMenu(row.menu);
  // Without its menu the list stays as it is.
  if (!menu) return;
  OwnedValue items;
  InitTextArrayValue(items);
  // Menu items count from 1.
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    Str255 text;
    GetMenuItemText(menu, item, text);
    AppendTextArrayElement(items, PView(text));
  }
  DisposeMenu(menu);
  DefineDialogVariable(Context(), row.variable, std::move(items), true);
}

void ChartDialog::InitObjects() {
  for (const ChartRow& row : fRows) {
    if (row.menu != 0) FillList(row);
    ShowRow(Context(), row, fChart);
  }
  UpdateObjects();
  MoveDialogBeside(Context(), fShow.place);
  SelectFirstEntry();
}

// What is being typed counts at once.
void ChartDialog::TakeAll() {
  bool changed = false;
  for (const ChartRow& row : fRows) {
    PStr<255> typed;
    const bool isEdited = GetEditedText(row.variable, typed);
    // With |= each row is read, even when one before it has changed something; || would stop at
    // the first.
    changed |= TakeRow(Context(), row, fChart, isEdited ? &typed : nullptr);
  }
  if (changed) ShowChange();
}

void ChartDialog::ShowChange() {
  fChanged = true;
  // Laid out first, so that both UpdateObjects and the caller's function find the chart up to
  // date.
  fChart.Layout();
  UpdateObjects();
  fShow();
}

int32_t ChartDialog::HandleHit(DialogHit& hit) {
  if (!hit.cancelled) TakeAll();
  return 1;
}

void ChartDialog::HandleDialogEvent(PView, int32_t) { TakeAll(); }

void ChartDialog::AfterClose(bool cancelled) {
  fAccepted = !cancelled;
  // A cancelled dialog that changed nothing spares the drawing.
  if (!cancelled || !fChanged) return;
  fChart = fBefore;
  fShow();
}

}  // namespace zv
