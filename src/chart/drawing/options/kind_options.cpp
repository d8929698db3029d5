/*
 * Describes the options dialog of each kind of chart as a form and a list of rows, and runs it.
 * Rows reach into settings.options by place, and what a place means depends on the kind: place 1
 * is the stacking of columns, but the lines of a point chart. FormOf is the one table of this.
 * KindOptionsDialog adds what rows can't do alone, where one object changes or disables another.
 * SetLying is shared by the rows and by callers from outside, so that the titles of axes turn with
 * the chart.
 */
#include "chart/drawing/options/kind_options.h"

#include <algorithm>
#include <utility>

#include "chart/drawing/kinds/chart_kind.h"
#include "chart/drawing/options/chart_dialog.h"

namespace zv {
namespace {

constexpr int16_t kSizeMenu = 14550, kAlignMenu = 14554;

auto Option(size_t place) {
  // Returns a reference, so that one function serves for reading and writing. A place that the
  // chart's options don't have throws, by at().
  return [place](ChartRecord& chart) -> int32_t& { return chart.settings.options.at(place); };
}

ChartRow NumberOption(const char* variable, size_t place, double most = 100) {
  return NumberRow(variable, Option(place), {0, most});
}
ChartRow FlagOption(const char* variable, size_t place) { return FlagRow(variable, Option(place)); }
// The buttons of a group share a place and differ in `value`.
ChartRow RadioOption(const char* variable, size_t place, int32_t value) {
  return RadioRow(variable, Option(place), value);
}
ChartRow MenuOption(const char* variable, size_t place, int16_t menu) {
  ChartRow row = ChoiceRow(variable, Option(place), {0, 1, 2});
  // ChartDialog::InitObjects fills the list from this menu.
  row.menu = menu;
  return row;
}

ChartRow LyingRow() {
  return {.variable = "vHoriz",
          .get = [](ChartRecord& chart) { return chart.settings.options.at(0) != 0; },
          .set = [](ChartRecord& chart, double isOn) { SetLying(chart.settings, isOn != 0); },
          .range = {0, 1}};
}

// Stacking is one option with two boxes: on one another, and then as shares.
std::vector<ChartRow> StackingRows() {
  // The order counts: the box for stacking uses std::max to keep shares when they are on.
  enum : int32_t { kBeside, kStacked, kShares };
  const auto mode = Option(1);
  // This row stands before vStack, which has the last word. With both boxes off, shares become
  // stacked here and then beside; with this one off and stacking on, they end as stacked.
  return {{.variable = "vProp",
           .get = [=](ChartRecord& chart) { return mode(chart) == kShares; },
           .set =
               [=](ChartRecord& chart, double isOn) {
                 if (isOn != 0) {
                   mode(chart) = kShares;
                 } else if (mode(chart) == kShares) {
                   mode(chart) = kStacked;
                 }
               },
           .range = {0, 1}},
          {.variable = "vStack",
           .get = [=](ChartRecord& chart) { return mode(chart) != kBeside; },
           .set =
               [=](ChartRecord& chart, double isOn) {
                 // Turning it on leaves shares as they are: the larger of 2 and 1 is 2.
                 mode(chart) = isOn != 0 ? std::max<int32_t>(mode(chart), kStacked) : kBeside;
               },
           .range = {0, 1}}};
}

// With lines, with lines and markers, or markers alone: that is another kind.
ChartRow LineForm(const char* variable, uint8_t kind, int32_t markers) {
  constexpr size_t kMarkers = 2;
  // The plain kind goes by its kind alone; its option for markers isn't looked at.
  const auto isSo = [=](const ChartRecord& chart) {
    return chart.Kind() == kind &&
           (kind == kPlainLineChart || chart.settings.options.at(kMarkers) == markers);
  };
  return {.variable = variable,
          .get = [=](ChartRecord& chart) { return isSo(chart); },
          .set =
              [=](ChartRecord& chart, double isOn) {
                // A button that goes off does nothing, as the one that comes on makes the change.
                // One that is on already must not set the kind again.
                if (isOn == 0 || isSo(chart)) return;
                // Kept aside, since setting the kind may replace the options.
                const std::vector<int32_t> options = chart.settings.options;
                chart.SetKind(kind);
                // Before the options come back: SetLying compares with the flag that SetKind has
                // left, and turns the titles if it differs. After the next line it would find no
                // difference and leave them.
                SetLying(chart.settings, options.at(0) != 0);
                chart.settings.options = options;
                chart.settings.options.at(kMarkers) = markers;
              },
          .range = {0, 1}};
}

struct OptionsForm {
  const char* form = nullptr;
  std::vector<ChartRow> rows;
};

// Both lists are taken by value, so the rows can be moved and the caller's list stays whole if it
// passes a copy, as with `columns`.
std::vector<ChartRow> Joined(std::vector<ChartRow> rows, std::vector<ChartRow> more) {
  rows.insert(rows.end(), std::make_move_iterator(more.begin()),
              std::make_move_iterator(more.end()));
  return rows;
}

// Two buttons for the way of measuring at `place`, and the number itself in the place after it.
std::vector<ChartRow> DepthRows(size_t place) {
  return {RadioOption("vSerGap", place, 1), RadioOption("vSerWidth", place, 0),
          NumberOption("vSerVal", place + 1)};
}

OptionsForm FormOf(uint8_t kind) {
  // Shared by columns and pictures; pictures add three lists of their own.
  const std::vector<ChartRow> columns =
      Joined(StackingRows(), {LyingRow(), NumberOption("vOver", 2), NumberOption("vGap", 3)});
  switch (kind) {
    case kAreaChart: return {"ct_AreaChartOptions", Joined(StackingRows(), {LyingRow()})};
    case kColumnChart: return {"ct_ColumnOptions", columns};
    case kPictureChart:
      return {"ct_PictureChartOptions", Joined(columns, {MenuOption("vLiAlign", 4, kAlignMenu),
                                                         MenuOption("vLiHoriz", 6, kSizeMenu),
                                                         MenuOption("vLiVert", 7, kSizeMenu)})};
    case kLineChart:
    // Both kinds share a form, because its buttons switch between them while it is open.
    case kPlainLineChart:
      // Stacking is a plain flag here, without shares.
      return {"ct_LineChartOptions",
              {LyingRow(), FlagOption("vStack", 1), LineForm("vRb1", kPlainLineChart, 1),
               LineForm("vRb2", kLineChart, 0), LineForm("vRb3", kLineChart, 1)}};
    case kPieChart: return {"ct_PieOptions", {NumberOption("vAngle", 0, 359)}};
    case kPointChart:
      return {"CT_XYOptions",
              {RadioOption("pRB1", 0, 0), RadioOption("pRB2", 0, 1), RadioOption("pRB3", 0, 2),
               RadioOption("pRB4", 0, 3), RadioOption("lRB1", 1, 0), RadioOption("lRB2", 1, 1),
               RadioOption("lRB3", 1, 2), FlagOption("vShowLine", 2)}};
    case kColumnsInSpace:
      return {"ct_3DColumnOptions",
              {RadioOption("CatGap", 0, 1), RadioOption("CatWidth", 0, 0),
               RadioOption("SerGap", 1, 1), RadioOption("SerWidth", 1, 0),
               NumberOption("vCatVal", 2), NumberOption("vSerVal", 3), FlagOption("vTops", 4)}};
    case kLinesInSpace: return {"ct_3DLineOptions", DepthRows(0)};
    case kAreasInSpace: return {"ct_3DAreaOptions", DepthRows(0)};
    case kSurfaceInSpace: return {"ct_3DSurfaceOptions", {FlagOption("vTops", 0)}};
    case kTrianglesInSpace:
      return {"ct_3DTriangleOptions",
              Joined(DepthRows(2), {FlagOption("vFlip", 0), FlagOption("vPlot", 1)})};
    case kSpikesInSpace:
      return {"ct_3DSpikeOptions", {RadioOption("vOval", 0, 0), RadioOption("vSquare", 0, 1)}};
    // No form: the kind has no options, and HasKindOptions and RunKindOptions both say false.
    default: return {};
  }
}

// What depends on other objects: dates don't pile up, stacked columns always overlap, and points
// need a marker or a line.
class KindOptionsDialog : public ChartDialog {
 public:
  using ChartDialog::ChartDialog;

 protected:
  int32_t HandleHit(DialogHit& hit) override {
    // Before the rows are read, so that the overlap and shares it sets reach the chart in the same
    // round.
    if (!hit.cancelled) FollowStacking();
    return ChartDialog::HandleHit(hit);
  }
  void HandleDialogEvent(PView object, int32_t event) override {
    FollowStacking();
    ChartDialog::HandleDialogEvent(object, event);
  }
  void UpdateObjects() override {
    const std::vector<int32_t>& options = Chart().settings.options;
    const uint8_t kind = Chart().Kind();
    const bool canStack = Chart().settings.scale.kind != kDateScale;
    EnableObject("vStack", canStack);
    // Goes by the order of the kind numbers: those up to kPictureChart keep their stacking in
    // place 1.
    if (kind <= kPictureChart) {
      const bool isStacked = options.at(1) != 0;
      EnableObject("vProp", canStack && isStacked);
      EnableObject("vOver", !isStacked);
    }
    // With neither markers nor lines the chart would be empty, so it can't be accepted.
    if (kind == kPointChart) EnableObject("vOK", options.at(0) != 0 || options.at(1) != 0);
  }

 private:
  // What is on one another overlaps. Side by side nothing does, and there are no shares.
  void FollowStacking() {
    if (Chart().Kind() > kPictureChart) return;
    const bool isStacked = GetDialogNumVariable(Context(), "vStack") != 0;
    // The chart still has the old state here, so a difference means that the box was just
    // switched. Ticking it sets the overlap to 100 once; without this test each event would set it
    // again and overwrite what the user types.
    if (isStacked == (Chart().settings.options.at(1) != 0)) return;
    SetDialogNumVariable(Context(), "vOver", isStacked ? 100 : 0);
    if (!isStacked) SetDialogNumVariable(Context(), "vProp", 0);
  }
};

}  // namespace

void SetLying(ChartSettings& settings, bool isLying) {
  // Setting the same state twice must not swap the titles back.
  if ((settings.options.at(0) != 0) == isLying) return;
  settings.options[0] = isLying;
  std::swap(settings.axes[kCategoryAxis].title.orientation,
            settings.axes[kValueAxis].title.orientation);
}

bool HasKindOptions(const ChartRecord& chart) { return FormOf(chart.Kind()).form != nullptr; }

bool RunKindOptions(ChartRecord& chart, const ShowChart& show) {
  // Worked out from the kind at the start; a line chart may change its kind while the dialog runs,
  // but both kinds have the same rows.
  const OptionsForm options = FormOf(chart.Kind());
  // Without a form no dialog is made.
  return options.form && KindOptionsDialog(options.form, options.rows, chart, show).Run();
}

}  // namespace zv
