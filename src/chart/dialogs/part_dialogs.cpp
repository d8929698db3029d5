/*
 * Runs the dialogs for the value labels, tips, legend and depth of one chart record. Each function
 * makes a table of rows that tie a dialog variable to a field of the record, then hands it with
 * the record to ChartDialog or a class derived from it, whose Run gives the result. The kind of
 * chart decides which rows, menus and form are used, and these have to agree. The rows pass as a
 * span, which owns nothing, so they stay in the calling function until Run returns.
 */
#include "chart/dialogs/part_dialogs.h"

#include <algorithm>
#include <string>
#include <vector>

#include "chart/dialogs/format_dialog.h"
#include "chart/drawing/kinds/chart_kind.h"
#include "lang/interp/values/dialog_arrays.h"

namespace zv {
namespace {

enum : int16_t {
  kContentMenu = 14551,
  kPositionMenu = 14552,
  kPiePositionMenu = 14553,
  kPointPositionMenu = 14563,
  kPointContentMenu = 14564,
  kTipModeMenu = 14565,
  kTipContentMenu = 14566,
};

// --- Tips ---

// What stands below "Value" counts only with it.
class TipsDialog final : public FormatDialog {
 public:
  TipsDialog(std::span<const ChartRow> rows, ChartRecord& chart, bool hasPoints,
             const ShowChart& show)
      : FormatDialog(hasPoints ? "ct_TipsXY" : "ct_Tips", rows, chart,
                     FormatsOf(chart.settings.tips, hasPoints), show) {}

 private:
  // Static, since it runs before the base class is constructed. The entries point into the chart's
  // own settings, so the chart has to outlive the dialog.
  static std::vector<FormatEntry> FormatsOf(DataTips& tips, bool hasPoints) {
    std::vector<FormatEntry> formats = {{"vFormat", "vName", &tips.format}};
    if (hasPoints) formats.push_back({"vXFormat", "vXName", &tips.xFormat});
    return formats;
  }
  void UpdateObjects() override {
    FormatDialog::UpdateObjects();
    const bool showsValue = (Chart().settings.tips.contents & DataTips::kValue) != 0;
    for (const char* one : {"vFormat", "vName", "vXFormat", "vXName"})
      EnableObject(one, showsValue);
    // The choice of vDisplay needs both: a value that is shown, and a chart in a plane that isn't
    // polar.
    const bool hasShares = !Chart().IsInSpace() && Chart().Kind() != kPolarChart;
    EnableObject("vDisplay", showsValue && hasShares);
    ShowObject("vSer", ObjectsBy::kVariable, Chart().Kind() != kPieChart);  // a slice has them all
  }
};

// --- Legend ---

// Where it stands, by the buttons around a picture of the chart.
constexpr struct {
  uint8_t across, down;
} kLegendPlaces[] = {{0, 0}, {2, 1}, {1, 2}, {1, 3}, {1, 4}, {2, 5}, {3, 4}, {3, 3}, {3, 2}};

// Ties one button to one entry of kLegendPlaces: vrb4 stands for across 1 and down 4. That table
// and kPlaceButtons must keep the same order and length.
ChartRow LegendPlaceRow(const char* variable, size_t place) {
  const auto at = kLegendPlaces[place];
  return {.variable = variable,
          .get =
              [=](ChartRecord& chart) {
                const ChartLegend& legend = chart.settings.legend;
                // With across 0, down has no meaning and isn't compared; a value left there from
                // another place would otherwise leave every button off.
                return legend.across == at.across && (at.across == 0 || legend.down == at.down);
              },
          .set =
              [=](ChartRecord& chart, double isOn) {
                // A button that goes off writes nothing, or it could overwrite the place of the
                // one that went on.
                if (isOn == 0) return;
                chart.settings.legend.across = at.across;
                chart.settings.legend.down = at.down;
                // Choosing a place also sets isColumn anew: false for the two places with across
                // 2, true for the other seven.
                chart.settings.legend.isColumn = at.across != 2;
              },
          .range = {0, 1}};
}

constexpr const char* kPlaceButtons[] = {"vrb0", "vrb1", "vrb2", "vrb3", "vrb4",
                                         "vrb5", "vrb6", "vrb7", "vrb8"};

// A name counts as it is typed. The place stays chosen while the legend is hidden.
class LegendDialog final : public ChartDialog {
 public:
  using ChartDialog::ChartDialog;

 private:
  std::vector<LegendEntry>& Entries() { return Chart().settings.legend.entries; }
  size_t Selected() { return static_cast<size_t>(GetDialogNumVariable(Context(), "vList")); }

  void InitObjects() override {
    VZvVariables& variables = *Context().variables;
    NewNamedTextArray(variables, "vList");
    int32_t row = 0;
    for (const LegendEntry& entry : Entries())
      AppendToNamedTextArray(variables, "vList", ++row, entry.text);
    // The first entry is chosen at once, so that its name can be edited. Without entries the field
    // stays empty and disabled.
    if (row > 0) SetDialogNumVariable(Context(), "vList", 1);
    ShowName();
    ShowObject("vChange", ObjectsBy::kVariable, false);
    ChartDialog::InitObjects();
  }
  void ShowName() {
    const size_t row = Selected();
    fShown = row;
    SetDialogTextVariable(
        Context(), "vTitle",
        row >= 1 && row <= Entries().size() ? PView(Entries()[row - 1].text) : PView());
    EnableVariable("vTitle", row >= 1 && row <= Entries().size());
  }
  // Stores under fShown, not under the chosen item: at a click in the list the choice has already
  // moved on, but the typed text still belongs to the row shown.
  void TakeName() {
    PStr<255> typed;
    GetEditedText("vTitle", typed);
    if (fShown < 1 || fShown > Entries().size() || Entries()[fShown - 1].text == typed.View())
      return;
    Entries()[fShown - 1] = {std::string(typed.View()), true};
    AppendToNamedTextArray(*Context().variables, "vList", static_cast<int32_t>(fShown), typed);
    ShowChange();
  }
  void UpdateObjects() override {
    for (const char* button : kPlaceButtons) EnableVariable(button, Chart().settings.legend.shown);
  }
  int32_t HandleHit(DialogHit& hit) override {
    // First the name, then the list: ShowName puts another row's name into the field, and what was
    // typed would be lost.
    if (!hit.cancelled) TakeName();
    if (IsHitObject("vList")) ShowName();
    return ChartDialog::HandleHit(hit);
  }
  void HandleDialogEvent(PView object, int32_t event) override {
    if (DialogNameEquals(object, "vTitle")) TakeName();
    ChartDialog::HandleDialogEvent(object, event);
  }

  size_t fShown = 0;  // the row whose name is edited
};

}  // namespace

bool HasDepth(const ChartRecord& chart) { return KindOf(chart.KindCode())->HasDepth(); }

bool RunValueLabelsDialog(ChartRecord& chart, const ShowChart& show) {
  const bool isPie = chart.Kind() == kPieChart, hasPoints = chart.Kind() == kPointChart;
  // The accessors have to return references: with a plain auto they would give a copy, and the
  // rows couldn't write to the record.
  const auto labels = [](ChartRecord& one) -> ValueLabels& { return one.settings.valueLabels; };
  const auto position = [=](ChartRecord & one) -> auto& { return labels(one).position; };
  const auto content = [=](ChartRecord & one) -> auto& { return labels(one).content; };
  // The same code can stand at another place in each list: position 4 is second for a pie, third
  // for points and fifth for the others.
  const ChartRow rows[] = {
      isPie       ? MenuRow("vPosition", position, {0, 4, 7, 1}, kPiePositionMenu)
      : hasPoints ? MenuRow("vPosition", position, {0, 1, 4, 10, 9, 8}, kPointPositionMenu)
                  : MenuRow("vPosition", position, {0, 1, 2, 3, 4, 5, 6}, kPositionMenu),
      hasPoints ? MenuRow("vDisplay", content, {0, 2}, kPointContentMenu)
                : MenuRow("vDisplay", content, {0, 1, 2, 3, 4}, kContentMenu),
      OrientationRow([=](ChartRecord & one) -> auto& { return labels(one).orientation; }),
      TextRow(
          "vName", [=](ChartRecord & one) -> auto& { return labels(one).format.text; })};
  return FormatDialog("ct_Values", rows, chart,
                      {{"vFormat", "vName", &chart.settings.valueLabels.format}}, show)
      .Run();
}

bool RunTipsDialog(ChartRecord& chart, const ShowChart& show) {
  const auto tips = [](ChartRecord& one) -> DataTips& { return one.settings.tips; };
  // The three boxes share one field, contents, and each row has a bit of its own in it.
  const auto part = [=](const char* variable, uint8_t bit) {
    return BitRow(
        variable, [=](ChartRecord & one) -> auto& { return tips(one).contents; }, bit);
  };
  std::vector<ChartRow> rows = {
      MenuRow(
          "vMode", [=](ChartRecord & one) -> auto& { return tips(one).mode; }, {0, 1, 2},
          kTipModeMenu),
      part("vCat", DataTips::kCategory), part("vSer", DataTips::kSeries),
      part("vVal", DataTips::kValue),
      TextRow(
          "vName", [=](ChartRecord & one) -> auto& { return tips(one).format.text; })};
  // For points this adds the row of the X text; in TipsDialog the same flag picks the form and the
  // X format list that go with it, so both must get the same value. Other kinds have the choice of
  // vDisplay instead.
  const bool hasPoints = chart.Kind() == kPointChart;
  if (hasPoints)
    rows.insert(rows.begin(),
                TextRow(
                    "vXName", [=](ChartRecord & one) -> auto& { return tips(one).xFormat.text; }));
  else
    rows.push_back(MenuRow(
        "vDisplay", [=](ChartRecord & one) -> auto& { return tips(one).display; }, {0, 1, 2},
        kTipContentMenu));
  return TipsDialog(rows, chart, hasPoints, show).Run();
}

bool RunLegendDialog(ChartRecord& chart, const ShowChart& show) {
  const auto legend = [](ChartRecord& one) -> ChartLegend& { return one.settings.legend; };
  std::vector<ChartRow> rows = {
      FlagRow(
          "vDisplay", [=](ChartRecord & one) -> auto& { return legend(one).shown; }),
      FlagRow(
          "vOrder", [=](ChartRecord & one) -> auto& { return legend(one).reversed; }),
      FlagRow(
          "vKey", [=](ChartRecord & one) -> auto& { return legend(one).sampleAfterText; })};
  for (size_t place = 0; place < std::size(kPlaceButtons); ++place)
    rows.push_back(LegendPlaceRow(kPlaceButtons[place], place));
  return LegendDialog("ct_Legend", rows, chart, show).Run();
}

bool RunDepthDialog(ChartRecord& chart, const ShowChart& show) {
  // Angles are stored as Fixed, 65536 to a degree, and shown as plain degrees. A typed 30.7 loses
  // its fraction and is stored as 30 * 65536 = 1966080.
  const auto degrees = [](const char* variable, Fixed ChartSettings::*angle, DialogRange range) {
    return ChartRow{
        .variable = variable,
        .get = [=](ChartRecord& one) { return (one.settings.*angle) / 65536.0; },
        .set = [=](ChartRecord& one,
                   double value) { one.settings.*angle = static_cast<Fixed>(value) * 65536; },
        .range = range};
  };
  // The same two variables serve both dialogs: angles of view in space, depthH and depthV from
  // -100 to 100 in a plane.
  if (chart.IsInSpace()) {
    const ChartRow rows[] = {degrees("vHoriz", &ChartSettings::rotation, {-90, 90}),
                             degrees("vVert", &ChartSettings::elevation, {0, 90})};
    return ChartDialog("ct_3DView", rows, chart, show).Run();
  }
  const ChartRow rows[] = {
      NumberRow("vHoriz", [](ChartRecord & one) -> auto& { return one.settings.depthH; },
                {-100, 100}),
      NumberRow("vVert", [](ChartRecord & one) -> auto& { return one.settings.depthV; },
                {-100, 100})};
  return ChartDialog("ct_Depth", rows, chart, show).Run();
}

}  // namespace zv
