#include "chart/dialogs/part_dialogs.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "chart/drawing/options/chart_dialog.h"
#include "chart/drawing/plot/chart_calendar.h"
#include "lang/interp/values/dialog_arrays.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

enum : int16_t {
  kTickMenu = 14543,
  kDateUnitMenu = 14545,
  kLabelOrientationMenu = 14546,
  kOrientationMenu = 14549,
  kContentMenu = 14551,
  kPositionMenu = 14552,
  kPiePositionMenu = 14553,
  kTitlePositionMenu = 14556,
  kPointPositionMenu = 14563,
  kPointContentMenu = 14564,
  kTipModeMenu = 14565,
  kTipContentMenu = 14566,
};

template <class Member>
DialogRow MenuRow(const char* variable, Member member, std::vector<int32_t> codes, int16_t menu) {
  DialogRow row = ChoiceRow(variable, member, std::move(codes));
  row.menu = menu;
  return row;
}
template <class Member>
DialogRow OrientationRow(Member member) {
  return MenuRow("vOrient", member, {0, 1, 3, 2}, kOrientationMenu);
}

// --- Titles ---

// Whoever writes one wants to see it.
class TitleDialog final : public ChartDialog {
 public:
  TitleDialog(std::span<const DialogRow> rows, ChartRecord& chart, ChartAxisNumber axis,
              const ShowChart& show)
      : ChartDialog("ct_Titles", rows, chart, show),
        fTitle(chart.settings.axes[axis].title),
        fWasEmpty(fTitle.text.empty()) {}

 private:
  void UpdateObjects() override {
    if (fTitle.text.empty() == fWasEmpty) return;
    fWasEmpty = fTitle.text.empty();
    fTitle.position = !fWasEmpty;
    SetDialogNumVariable(Context(), "vPos", fTitle.position + 1);
    Chart().Layout();
  }

  AxisTitle& fTitle;
  bool fWasEmpty;
};

// --- Formats of values ---

// A list of usual formats beside a field for others.
class FormatDialog : public ChartDialog {
 public:
  // `list` and `text`: the variables.
  FormatDialog(const char* form, std::span<const DialogRow> rows, ChartRecord& chart,
               ValueFormat& format, const ShowChart& show, const char* list = "vFormat",
               const char* text = "vName")
      : ChartDialog(form, rows, chart, show), fFormat(format), fList(list), fText(text) {}

 protected:
  static constexpr int16_t kFormats = 14511;

  void InitObjects() override {
    FillTextArrayFromStringList(*Context().variables, fList, kFormats);
    ChartDialog::InitObjects();
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (IsHitObject(fList))
      SetDialogTextVariable(Context(), fText, GetDialogTextVariable(Context(), fList));
    return ChartDialog::HandleHit(hit);
  }
  void UpdateObjects() override {
    const ValueFormat known = FormatFromText(fFormat.text);
    if (known == fFormat) return;
    fFormat = known;
    Chart().Layout();
  }

 private:
  ValueFormat& fFormat;
  const char* const fList;
  const char* const fText;
};

// --- Scales ---

ChartAxisScale& ScaleOf(ChartRecord& chart, ChartAxisNumber axis) {
  const bool isAcross = chart.Kind() == kPointChart && axis == kCategoryAxis;
  return isAcross ? chart.settings.xScale : chart.settings.scale;
}

// A value of the scale that is worked out until the user types one.
struct ScaleValue {
  const char *check, *entry;
  bool ChartAxisScale::*isAutomatic;
  double ChartAxisScale::*value;
  bool isLimit;  // of a logarithmic scale an exponent
};
constexpr ScaleValue kScaleValues[] = {
    {"vChMin", "vEdMin", &ChartAxisScale::autoMinimum, &ChartAxisScale::minimum, true},
    {"vChMax", "vEdMax", &ChartAxisScale::autoMaximum, &ChartAxisScale::maximum, true},
    {"vChMajor", "vEdMajor", &ChartAxisScale::autoMajorStep, &ChartAxisScale::majorStep, false},
    {"vChMinor", "vEdMinor", &ChartAxisScale::autoMinorStep, &ChartAxisScale::minorStep, false}};

double ShownValue(const ChartAxisScale& scale, const ScaleValue& one) {
  const double value = scale.*one.value;
  return one.isLimit && scale.kind == kLogarithmicScale ? std::pow(10, value) : value;
}

DialogRow EntryOfScale(ChartAxisNumber axis, const ScaleValue& one) {
  return {.variable = one.entry,
          .get = [=](ChartRecord& chart) { return ShownValue(ScaleOf(chart, axis), one); },
          .set =
              [=](ChartRecord& chart, double value) {
                ChartAxisScale& scale = ScaleOf(chart, axis);
                const bool isExponent = one.isLimit && scale.kind == kLogarithmicScale;
                if ((isExponent || !one.isLimit) && value <= 0) return;
                scale.*one.value = isExponent ? std::log10(value) : value;
                scale.*one.isAutomatic = false;
              },
          .isReal = true};
}

DialogRow LogarithmRow(ChartAxisNumber axis) {
  return {.variable = "vLog",
          .get = [=](ChartRecord& chart) { return ScaleOf(chart, axis).kind == kLogarithmicScale; },
          .set =
              [=](ChartRecord& chart, double isOn) {
                ChartAxisScale& scale = ScaleOf(chart, axis);
                if (scale.kind == kDateScale) return;
                scale.kind = isOn != 0 ? kLogarithmicScale : kLinearScale;
                for (const ScaleValue& one : kScaleValues) scale.*one.isAutomatic = true;
              },
          .range = {0, 1}};
}

// Limits of scales with dates, which stand where the others have theirs.
constexpr struct {
  const char *date, *check;
  bool ChartAxisScale::*isAutomatic;
  double ChartAxisScale::*value;
} kDateLimits[] = {{"vDateMin", "vChMin", &ChartAxisScale::autoMinimum, &ChartAxisScale::minimum},
                   {"vDateMax", "vChMax", &ChartAxisScale::autoMaximum, &ChartAxisScale::maximum}};

// What is worked out shows in the fields.
class ScaleDialog final : public FormatDialog {
 public:
  ScaleDialog(std::span<const DialogRow> rows, ChartRecord& chart, ChartAxisNumber axis,
              const ShowChart& show)
      : FormatDialog("ct_2DAxisValues", rows, chart, chart.settings.axes[axis].labels.format, show,
                     "vLiFormat", "vMessage"),
        fAxis(axis) {}

 private:
  void InitObjects() override {
    FormatDialog::InitObjects();
    GotoDialogObject(Context(), ScaleOf(Chart(), fAxis).kind == kDateScale ? "vDateMin" : "vEdMin");
  }
  void UpdateObjects() override {
    FormatDialog::UpdateObjects();
    const ChartAxisScale& scale = ScaleOf(Chart(), fAxis);
    const PStr<31> edited = Context().form->GetEditedVariable();
    const bool hasDates = scale.kind == kDateScale;
    for (const ScaleValue& one : kScaleValues) {
      SetDialogNumVariable(Context(), one.check, scale.*one.isAutomatic);
      if (!DialogNameEquals(edited, one.entry))
        SetDialogRealVariable(Context(), one.entry, ShownValue(scale, one));
    }
    for (const auto& one : kDateLimits)
      if (hasDates && !DialogNameEquals(edited, one.date))
        SetDialogDateVariable(Context(), one.date,
                              DateOfChartDay(static_cast<int32_t>(scale.*one.value)));
    GotoDialogPage(Context(), hasDates ? kDatePage : kNumberPage);
    EnableVariable("vLog", !hasDates);
  }
  // A date counts when the user leaves it: half of one is another day.
  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.cancelled && ScaleOf(Chart(), fAxis).kind == kDateScale) TakeDates();
    return FormatDialog::HandleHit(hit);
  }
  void TakeDates() {
    ChartAxisScale& scale = ScaleOf(Chart(), fAxis);
    bool hasChanged = false;
    for (const auto& one : kDateLimits) {
      const DateRecord date = GetDialogDateVariable(Context(), one.date);
      const int32_t day = ChartDayOf(date);
      if (date.month == 0 || day == static_cast<int32_t>(scale.*one.value)) continue;
      scale.*one.value = day;
      scale.*one.isAutomatic = false;
      SetDialogNumVariable(Context(), one.check, 0);
      hasChanged = true;
    }
    if (hasChanged) ShowChange();
  }

  enum Page : int16_t { kNumberPage = 1, kDatePage = 2 };

  const ChartAxisNumber fAxis;
};

// --- Legend ---

// Where it stands, by the buttons around a picture of the chart.
constexpr struct {
  uint8_t across, down;
} kLegendPlaces[] = {{0, 0}, {2, 1}, {1, 2}, {1, 3}, {1, 4}, {2, 5}, {3, 4}, {3, 3}, {3, 2}};

DialogRow LegendPlaceRow(const std::string& variable, size_t place) {
  const auto at = kLegendPlaces[place];
  return {.variable = variable.c_str(),
          .get =
              [=](ChartRecord& chart) {
                const ChartLegend& legend = chart.settings.legend;
                return legend.across == at.across && (at.across == 0 || legend.down == at.down);
              },
          .set =
              [=](ChartRecord& chart, double isOn) {
                if (isOn == 0) return;
                chart.settings.legend.across = at.across;
                chart.settings.legend.down = at.down;
                chart.settings.legend.isColumn = at.across != 2;
              },
          .range = {0, 1}};
}

// A name counts as it is typed.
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
  void TakeName() {
    PStr<255> typed;
    GetEditedText("vTitle", typed);
    if (fShown < 1 || fShown > Entries().size() || Entries()[fShown - 1].text == typed.View())
      return;
    Entries()[fShown - 1] = {std::string(typed.View()), true};
    AppendToNamedTextArray(*Context().variables, "vList", static_cast<int32_t>(fShown), typed);
    ShowChange();
  }
  int32_t HandleHit(DialogHit& hit) override {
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

bool RunAxisTitleDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show) {
  const auto title = [axis](ChartRecord& one) -> AxisTitle& {
    return one.settings.axes[axis].title;
  };
  const DialogRow rows[] = {
      TextRow(
          "vName", [=](ChartRecord & one) -> auto& { return title(one).text; }),
      MenuRow(
          "vPos", [=](ChartRecord & one) -> auto& { return title(one).position; }, {0, 1, 2},
          kTitlePositionMenu),
      OrientationRow([=](ChartRecord & one) -> auto& { return title(one).orientation; })};
  return TitleDialog(rows, chart, axis, show).Run();
}

bool RunAxisDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show) {
  const auto at = [axis](ChartRecord& one) -> ChartAxis& { return one.settings.axes[axis]; };
  const auto position = [=](ChartRecord & one) -> auto& { return at(one).labels.position; };
  const auto orientation = [=](ChartRecord & one) -> auto& { return at(one).labels.orientation; };
  const auto reversed = [=](ChartRecord & one) -> auto& { return at(one).reversed; };
  const auto ticks = [=](ChartRecord & one) -> auto& { return at(one).majorTicks; };
  const auto format = [=](ChartRecord & one) -> auto& { return at(one).labels.format.text; };
  const std::vector<int32_t> kTicks = {0, 1, 2, 3}, kDirections = {0, 1, 3, 2, 4, 5};
  if (axis != kValueAxis && chart.Kind() != kPointChart) {
    const DialogRow rows[] = {
        FlagRow(
            "vChFreq", [=](ChartRecord & one) -> auto& { return at(one).autoLabelStep; }),
        NumberRow("vFreq", [=](ChartRecord & one) -> auto& { return at(one).labelStep; }, {1, 255}),
        MenuRow("vMarks", ticks, kTicks, kTickMenu),
        MenuRow("vPosition", position, {0, 1, 2}, kTitlePositionMenu),
        MenuRow("vOrientation", orientation, kDirections, kLabelOrientationMenu),
        FlagRow("vReverse", reversed),
        TextRow("vMessage", format)};
    return FormatDialog("ct_2DAxisCategory", rows, chart, at(chart).labels.format, show, "vFormat",
                        "vMessage")
        .Run();
  }
  std::vector<DialogRow> rows = {
      LogarithmRow(axis),
      MenuRow("vLiMajor", ticks, kTicks, kTickMenu),
      MenuRow(
          "vLiMinor", [=](ChartRecord & one) -> auto& { return at(one).minorTicks; }, kTicks,
          kTickMenu),
      MenuRow("vLiPos", position, {0, 1, 2}, kTitlePositionMenu),
      MenuRow("vLiOrient", orientation, kDirections, kLabelOrientationMenu),
      FlagRow("vReverse", reversed),
      TextRow("vMessage", format)};
  // The boxes first: a value that is typed clears its own.
  for (const ScaleValue& one : kScaleValues)
    rows.push_back(FlagRow(
        one.check, [=](ChartRecord & of) -> auto& { return ScaleOf(of, axis).*one.isAutomatic; }));
  for (const ScaleValue& one : kScaleValues) {
    const bool isDateLimit = one.isLimit && ScaleOf(chart, axis).kind == kDateScale;
    if (!isDateLimit) rows.push_back(EntryOfScale(axis, one));
  }
  rows.push_back(MenuRow(
      "vLiMajU", [=](ChartRecord & of) -> auto& { return ScaleOf(of, axis).majorUnit; },
      {kDayUnit, kWeekUnit, kMonthUnit, kYearUnit}, kDateUnitMenu));
  rows.push_back(MenuRow(
      "vLiMinU", [=](ChartRecord & of) -> auto& { return ScaleOf(of, axis).minorUnit; },
      {kDayUnit, kWeekUnit, kMonthUnit, kYearUnit}, kDateUnitMenu));
  return ScaleDialog(rows, chart, axis, show).Run();
}

bool RunGridLinesDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show) {
  const DialogRow rows[] = {
      FlagRow(
          "vMajor",
          [=](ChartRecord & one) -> auto& { return one.settings.axes[axis].majorGrid.shown; }),
      FlagRow(
          "vMinor", [=](ChartRecord & one) -> auto& {
            return one.settings.axes[axis].minorGrid.shown;
          })};
  return ChartDialog("ct_GridLines", rows, chart, show).Run();
}

bool RunValueLabelsDialog(ChartRecord& chart, const ShowChart& show) {
  const bool isPie = chart.Kind() == kPieChart, hasPoints = chart.Kind() == kPointChart;
  const auto labels = [](ChartRecord& one) -> ValueLabels& { return one.settings.valueLabels; };
  const auto position = [=](ChartRecord & one) -> auto& { return labels(one).position; };
  const auto content = [=](ChartRecord & one) -> auto& { return labels(one).content; };
  const DialogRow rows[] = {
      isPie       ? MenuRow("vPosition", position, {0, 4, 7, 1}, kPiePositionMenu)
      : hasPoints ? MenuRow("vPosition", position, {0, 1, 4, 10, 9, 8}, kPointPositionMenu)
                  : MenuRow("vPosition", position, {0, 1, 2, 3, 4, 5, 6}, kPositionMenu),
      hasPoints ? MenuRow("vDisplay", content, {0, 2}, kPointContentMenu)
                : MenuRow("vDisplay", content, {0, 1, 2, 3, 4}, kContentMenu),
      OrientationRow([=](ChartRecord & one) -> auto& { return labels(one).orientation; }),
      TextRow(
          "vName", [=](ChartRecord & one) -> auto& { return labels(one).format.text; })};
  return FormatDialog("ct_Values", rows, chart, chart.settings.valueLabels.format, show).Run();
}

bool RunTipsDialog(ChartRecord& chart, const ShowChart& show) {
  const auto tips = [](ChartRecord& one) -> DataTips& { return one.settings.tips; };
  const auto part = [=](const char* variable, uint8_t bit) {
    return DialogRow{.variable = variable,
                     .get = [=](ChartRecord& one) { return (tips(one).contents & bit) != 0; },
                     .set =
                         [=](ChartRecord& one, double isOn) {
                           uint8_t& contents = tips(one).contents;
                           contents =
                               static_cast<uint8_t>(isOn != 0 ? contents | bit : contents & ~bit);
                         },
                     .range = {0, 1}};
  };
  const DialogRow rows[] = {
      MenuRow(
          "vMode", [=](ChartRecord & one) -> auto& { return tips(one).mode; }, {0, 1, 2},
          kTipModeMenu),
      MenuRow(
          "vDisplay", [=](ChartRecord & one) -> auto& { return tips(one).display; }, {0, 1, 2},
          kTipContentMenu),
      part("vCat", DataTips::kCategory),
      part("vSer", DataTips::kSeries),
      part("vVal", DataTips::kValue),
      TextRow(
          "vName", [=](ChartRecord & one) -> auto& { return tips(one).format.text; })};
  return FormatDialog("ct_Tips", rows, chart, chart.settings.tips.format, show).Run();
}

bool RunLegendDialog(ChartRecord& chart, const ShowChart& show) {
  const auto legend = [](ChartRecord& one) -> ChartLegend& { return one.settings.legend; };
  std::vector<DialogRow> rows = {
      FlagRow(
          "vDisplay", [=](ChartRecord & one) -> auto& { return legend(one).shown; }),
      FlagRow(
          "vOrder", [=](ChartRecord & one) -> auto& { return legend(one).reversed; }),
      FlagRow(
          "vKey", [=](ChartRecord & one) -> auto& { return legend(one).sampleAfterText; })};
  static const std::string kButtons[] = {"vrb0", "vrb1", "vrb2", "vrb3", "vrb4",
                                         "vrb5", "vrb6", "vrb7", "vrb8"};
  for (size_t place = 0; place < std::size(kButtons); ++place)
    rows.push_back(LegendPlaceRow(kButtons[place], place));
  return LegendDialog("ct_Legend", rows, chart, show).Run();
}

bool RunDepthDialog(ChartRecord& chart, const ShowChart& show) {
  const auto degrees = [](const char* variable, Fixed ChartSettings::*angle, DialogRange range) {
    return DialogRow{
        .variable = variable,
        .get = [=](ChartRecord& one) { return (one.settings.*angle) / 65536.0; },
        .set = [=](ChartRecord& one,
                   double value) { one.settings.*angle = static_cast<Fixed>(value) * 65536; },
        .range = range};
  };
  if (chart.IsInSpace()) {
    const DialogRow rows[] = {degrees("vHoriz", &ChartSettings::rotation, {-90, 90}),
                              degrees("vVert", &ChartSettings::elevation, {0, 90})};
    return ChartDialog("ct_3DView", rows, chart, show).Run();
  }
  const DialogRow rows[] = {
      NumberRow("vHoriz", [](ChartRecord & one) -> auto& { return one.settings.depthH; },
                {-100, 100}),
      NumberRow("vVert", [](ChartRecord & one) -> auto& { return one.settings.depthV; },
                {-100, 100})};
  return ChartDialog("ct_Depth", rows, chart, show).Run();
}

}  // namespace zv
