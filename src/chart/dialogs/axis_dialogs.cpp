/*
 * Runs the dialogs in which a user changes an axis of a chart: its scale or categories, its title
 * and its grid lines. Rows tie a dialog variable to a member of the ChartRecord, so an entry goes
 * straight into the record, and the dialog classes then put back what the chart has worked out
 * from it. RunAxisDialog takes the scale dialog where the axis has values and the category dialog
 * otherwise; AxisDialog holds what both share, above all dates, which bypass the rows. Values that
 * the chart works out carry an automatic flag that a typed value clears. On logarithmic scales the
 * limits and the crossing are kept as exponents and converted at the dialog's edge.
 */
#include "chart/dialogs/axis_dialogs.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "chart/dialogs/format_dialog.h"
#include "chart/drawing/plot/chart_calendar.h"
#include "resources/charts/pages.h"
#include "shell/app_window.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/number_format.h"

namespace zv {
namespace {

enum : int16_t {
  kTickMenu = 14543,
  kDateUnitMenu = 14545,
  kLabelOrientationMenu = 14546,
  kPositionMenu = 14556,
  kPositionInSpaceMenu = 14558,
};
// Added to isSetByHand with |=, so bits already set there are kept. SetLogarithmic puts the whole
// member back to 0 when the place can't be carried over.
constexpr uint8_t kStays = 5;  // where an axis crosses, when the scale changes

ChartAxis& AxisOf(ChartRecord& chart, ChartAxisNumber axis) { return chart.settings.axes[axis]; }

// In space texts have one place beside each axis.
template <class Member>
ChartRow PositionRow(const char* variable, Member member, bool isInSpace) {
  return isInSpace ? MenuRow(variable, member, {0, 1}, kPositionInSpaceMenu)
                   : MenuRow(variable, member, {0, 1, 2}, kPositionMenu);
}

// What the dialogs of all axes have. `names`: of the variables.
struct LabelNames {
  // The flat form and the one in space use different variables for the same settings, which is why
  // the callers pass the names.
  const char *position, *direction, *format;
};
void AddLabelRows(std::vector<ChartRow>& rows, const LabelNames& names, ChartAxisNumber axis,
                  bool isInSpace) {
  // Takes the record as a parameter and captures the axis by value, so the rows can be used after
  // this function has returned.
  const auto labels = [axis](ChartRecord& one) -> AxisLabels& { return AxisOf(one, axis).labels; };
  rows.push_back(PositionRow(
      names.position, [=](ChartRecord & one) -> auto& { return labels(one).position; }, isInSpace));
  // Menu items stand for the values in this list by their place: the third item stores 3 and the
  // fourth stores 2, so the menu's order isn't that of the numbers.
  rows.push_back(MenuRow(
      names.direction, [=](ChartRecord & one) -> auto& { return labels(one).orientation; },
      {0, 1, 3, 2, 4, 5}, kLabelOrientationMenu));
  rows.push_back(TextRow(
      names.format, [=](ChartRecord & one) -> auto& { return labels(one).format.text; }));
}

PStr<255> NameOfAxis(const ChartRecord& chart, ChartAxisNumber axis) {
  const bool hasPoints = chart.Kind() == kPointChart;
  // The names are found by adding the axis number to the first text, so both groups of texts must
  // follow the order of ChartAxisNumber.
  return GetIndexedString((hasPoints ? kFirstPointAxisNameText : kFirstAxisNameText) + axis);
}

// Behind the name that the window has from its form, unless that is the one of an axis, too.
void NameWindow(DialogContext& dialog, const PStr<255>& axis, bool isOfAxis) {
  const WindowRef window = dialog.form ? dialog.form->GetWindow() : nullptr;
  if (!window) return;
  // An empty Pascal string. It stays empty when the axis name replaces the title, and then no
  // colon is put before the name. Otherwise a window called "Lines" for an axis called "Values"
  // becomes "Lines: Values".
  Str255 title = {0};
  if (!isOfAxis) GetWTitle(window, title);
  std::string name = std::string(PView(title));
  if (!name.empty()) name += ": ";
  SetWindowTitleText(window, name + std::string(axis.View()));
}

// --- Dates. One counts when the user leaves it: half of one is another day. ---

struct DateEntry {
  const char* variable;
  // Gives a reference into the record, so the same function serves for reading the day and for
  // storing it.
  std::function<double&(ChartRecord&)> day;
  // Marks the day as the user's own. It runs after the day is stored, so that the chart doesn't
  // work the value out again.
  std::function<void(ChartRecord&)> setByHand;
  int32_t shown = 0;  // the day that the dialog has put there
};

class AxisDialog : public FormatDialog {
 public:
  AxisDialog(const char* form, std::span<const ChartRow> rows, ChartRecord& chart,
             ChartAxisNumber axis, const FormatEntry& format, const ShowChart& show)
      : FormatDialog(form, rows, chart, {format}, show), fAxis(axis) {}

 protected:
  enum Page : int16_t { kNumberPage = 1, kDatePage = 2 };

  void InitObjects() override {
    FormatDialog::InitObjects();
    NameWindow(Context(), NameOfAxis(Chart(), fAxis), true);
  }
  // The date being edited is left alone, or the user would lose what is half typed. For the others
  // `shown` is renewed together with the entry, so TakeDates doesn't mistake a date that the
  // dialog has put there for one that was typed.
  void UpdateObjects() override {
    FormatDialog::UpdateObjects();
    for (DateEntry& one : dates) {
      if (IsEdited(one.variable)) continue;
      one.shown = static_cast<int32_t>(one.day(Chart()));
      SetDialogDateVariable(Context(), one.variable, DateOfChartDay(one.shown));
    }
  }
  int32_t HandleHit(DialogHit& hit) override {
    // Dates are stored before the base class handles the hit, so it finds them in the record.
    // After a cancel they are left out, and nothing more is written.
    if (!hit.cancelled) TakeDates();
    return FormatDialog::HandleHit(hit);
  }
  bool IsEdited(const char* variable) {
    return DialogNameEquals(Context().form->GetEditedVariable(), variable);
  }
  // Another number than the dialog has shown there. What it has worked out may be another one by
  // now, and doesn't count as typed.
  bool HasTyped(const char* entry, double shown) {
    PStr<255> typed, before;
    // The number shown goes through text and back, as the typed one does. FormatReal may drop
    // digits, and a comparison with the unrounded number would then find a change where nobody has
    // typed.
    FormatReal(shown, before);
    return GetEditedText(entry, typed) && ParseReal(typed) != ParseReal(before);
  }

  std::vector<DateEntry> dates;

 private:
  void TakeDates() {
    bool hasChanged = false;
    for (DateEntry& one : dates) {
      const DateRecord date = GetDialogDateVariable(Context(), one.variable);
      const int32_t day = ChartDayOf(date);
      // A date without a month is no date and is passed over with `shown` unchanged. Otherwise
      // `shown` takes the new day at once, so the same date isn't stored again at the next hit.
      if (date.month == 0 || std::exchange(one.shown, day) == day) continue;
      one.day(Chart()) = day;
      one.setByHand(Chart());
      hasChanged = true;
    }
    // Once, after the loop, so that two dates changed together are drawn together.
    if (hasChanged) ShowChange();
  }

  const ChartAxisNumber fAxis;
};

// --- Axes with names ---

// Every so many have a label, unless the chart finds out how many have room.
void AddFrequencyRows(std::vector<ChartRow>& rows, ChartAxisNumber axis) {
  rows.push_back(FlagRow(
      "vChFreq", [=](ChartRecord & one) -> auto& { return AxisOf(one, axis).autoLabelStep; }));
  rows.push_back({.variable = "vFreq",
                  .get = [=](ChartRecord& one) { return double(AxisOf(one, axis).labelStep); },
                  .set =
                      [=](ChartRecord& one, double value) {
                        // The row's range of 1 to 255 makes the value fit into the byte. A typed
                        // step also turns the automatic one off, or the chart would replace it.
                        AxisOf(one, axis).labelStep = static_cast<uint8_t>(value);
                        AxisOf(one, axis).autoLabelStep = false;
                      },
                  .range = {1, 255}});
}

// The value at which the categories stand. Logarithmic scales keep exponents.
double CrossingOf(ChartRecord& chart) {
  const double crossing = AxisOf(chart, kCategoryAxis).crossing;
  const ChartAxisScale& scale = chart.settings.scale;
  if (scale.kind != kLogarithmicScale) return crossing;
  // Until the crossing is set by hand, the categories stand at the lower end of the scale. An
  // exponent of 2 set by hand shows as 100; without one, a minimum of 0 shows as 1.
  return std::pow(10, AxisOf(chart, kCategoryAxis).isSetByHand ? crossing : scale.minimum);
}
void SetCrossing(ChartRecord& chart, double value) {
  const bool isExponent = chart.settings.scale.kind == kLogarithmicScale;
  // Zero and negative numbers have no logarithm, so they are ignored and the old crossing stays.
  // 1000 is stored as 3.
  if (isExponent && value <= 0) return;
  ChartAxis& axis = AxisOf(chart, kCategoryAxis);
  axis.crossing = isExponent ? std::log10(value) : value;
  axis.isSetByHand |= kStays;
}

class CategoryDialog final : public AxisDialog {
 public:
  CategoryDialog(const char* form, std::span<const ChartRow> rows, ChartRecord& chart,
                 ChartAxisNumber axis, const char* format, const ShowChart& show)
      : AxisDialog(form, rows, chart, axis, {"vFormat", format, &AxisOf(chart, axis).labels.format},
                   show),
        fSettings(AxisOf(chart, axis)),
        fHasDates(!chart.IsInSpace() && chart.settings.scale.kind == kDateScale) {
    // Must agree with RunCategoryDialog, which adds the number row "vCross" to flat charts in just
    // those cases where this date entry is missing. `dates` is filled in the constructor, before
    // the dialog's objects are first updated.
    if (fHasDates)
      dates = {{"vDateCross",
                [](ChartRecord& one) -> double& { return AxisOf(one, kCategoryAxis).crossing; },
                [](ChartRecord& one) { AxisOf(one, kCategoryAxis).isSetByHand |= kStays; }}};
  }

 private:
  void UpdateObjects() override {
    AxisDialog::UpdateObjects();
    SetDialogNumVariable(Context(), "vChFreq", fSettings.autoLabelStep);
    // A step that the chart works out may replace the text even while the cursor is in the field,
    // provided the box was just clicked or the user hasn't typed another number. If 5 was shown
    // and the chart now finds 7, the field changes to 7; a typed 3 stays.
    const bool isWorkedOut =
        fSettings.autoLabelStep && (IsHitObject("vChFreq") || !HasTyped("vFreq", fShownStep));
    if (isWorkedOut || !IsEdited("vFreq"))
      SetDialogNumVariable(Context(), "vFreq", fSettings.labelStep);
    // After the test above, which needs the step as it was shown before.
    fShownStep = fSettings.labelStep;
    GotoDialogPage(Context(), fHasDates ? kDatePage : kNumberPage);
  }

  const ChartAxis& fSettings;
  const bool fHasDates;
  // Initialized from fSettings, so it must stay declared after it.
  uint8_t fShownStep = fSettings.labelStep;
};

bool RunCategoryDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show) {
  const bool isInSpace = chart.IsInSpace();
  std::vector<ChartRow> rows;
  AddFrequencyRows(rows, axis);
  if (isInSpace) {
    // The last of these names is passed to the dialog again as the variable of its format entry,
    // so both must be the same. In space it is "vName", on the flat form "vMessage".
    AddLabelRows(rows, {"vPosition", "vOrient", "vName"}, axis, true);
    return CategoryDialog("ct_3DAxisCatSeries", rows, chart, axis, "vName", show).Run();
  }
  AddLabelRows(rows, {"vPosition", "vOrientation", "vMessage"}, axis, false);
  rows.push_back(MenuRow(
      "vMarks", [=](ChartRecord & one) -> auto& { return AxisOf(one, axis).majorTicks; },
      {0, 1, 2, 3}, kTickMenu));
  rows.push_back(FlagRow(
      "vReverse", [=](ChartRecord & one) -> auto& { return AxisOf(one, axis).reversed; }));
  // With dates the crossing is entered as a date, through the DateEntry that CategoryDialog makes.
  if (chart.settings.scale.kind != kDateScale)
    rows.push_back({.variable = "vCross", .get = CrossingOf, .set = SetCrossing, .isReal = true});
  return CategoryDialog("ct_2DAxisCategory", rows, chart, axis, "vMessage", show).Run();
}

// --- Axes with values ---

ChartAxisScale& ScaleOf(ChartRecord& chart, ChartAxisNumber axis) {
  // The horizontal axis of a point chart has a scale of its own. Other cases share settings.scale,
  // so a change made through one axis shows in the others that use it.
  const bool isAcross = chart.Kind() == kPointChart && axis == kCategoryAxis;
  return isAcross ? chart.settings.xScale : chart.settings.scale;
}

// A value of the scale that is worked out until the user types one.
struct ScaleValue {
  const char *check, *entry;
  bool ChartAxisScale::*isAutomatic;
  double ChartAxisScale::*value;
  const char* date;  // a limit: the entry of scales with dates. Of logarithmic ones an exponent
};
// The first two are limits and the last two steps. The code tells them apart by `date`: only
// entries that have one are turned into exponents or entered as dates, and only those without one
// must be above zero on a linear scale.
constexpr ScaleValue kScaleValues[] = {
    {"vChMin", "vEdMin", &ChartAxisScale::autoMinimum, &ChartAxisScale::minimum, "vDateMin"},
    {"vChMax", "vEdMax", &ChartAxisScale::autoMaximum, &ChartAxisScale::maximum, "vDateMax"},
    {"vChMajor", "vEdMajor", &ChartAxisScale::autoMajorStep, &ChartAxisScale::majorStep, nullptr},
    {"vChMinor", "vEdMinor", &ChartAxisScale::autoMinorStep, &ChartAxisScale::minorStep, nullptr}};

double ShownValue(const ChartAxisScale& scale, const ScaleValue& one) {
  const double value = scale.*one.value;
  // A limit of 2 on a logarithmic scale shows as 100. Steps aren't exponents and show as they are.
  return one.date && scale.kind == kLogarithmicScale ? std::pow(10, value) : value;
}

ChartRow EntryOfScale(ChartAxisNumber axis, const ScaleValue& one) {
  return {.variable = one.entry,
          .get = [=](ChartRecord& chart) { return ShownValue(ScaleOf(chart, axis), one); },
          .set =
              [=](ChartRecord& chart, double value) {
                ChartAxisScale& scale = ScaleOf(chart, axis);
                const bool isExponent = one.date && scale.kind == kLogarithmicScale;
                // Steps, and limits of logarithmic scales, must be above zero; a linear limit may
                // be zero or negative. A refused number changes neither the value nor its
                // automatic flag.
                if ((isExponent || !one.date) && value <= 0) return;
                scale.*one.value = isExponent ? std::log10(value) : value;
                scale.*one.isAutomatic = false;
              },
          .isReal = true};
}

// The user's own limits and the place of the categories stay where the other scale can have them.
void SetLogarithmic(ChartRecord& chart, ChartAxisNumber axis, bool isOn) {
  ChartAxisScale& scale = ScaleOf(chart, axis);
  if (scale.kind == kDateScale) return;
  // Changes the value only if the result is a finite number. The logarithm of 0 or of -5 isn't
  // one, nor is 10 to the power of 400, which overflows; the value then stays and the caller goes
  // back to an automatic one.
  const auto isConverted = [isOn](double& value) {
    const double converted = isOn ? std::log10(value) : std::pow(10, value);
    if (!std::isfinite(converted)) return false;
    value = converted;
    return true;
  };
  for (const ScaleValue& one : kScaleValues) {
    bool& isAutomatic = scale.*one.isAutomatic;
    // The order of the tests matters, as isConverted changes the value: it is reached only for
    // limits set by hand. Steps become automatic in either direction. With 0 and 1000 set by hand,
    // switching to logarithms makes the minimum automatic and keeps the maximum as 3.
    isAutomatic = isAutomatic || !one.date || !isConverted(scale.*one.value);
  }
  ChartAxis& categories = AxisOf(chart, kCategoryAxis);
  // A crossing that wasn't set by hand isn't converted. One that can't be converted gives up its
  // mark and goes back to 0.
  if (categories.isSetByHand && !isConverted(categories.crossing)) {
    categories.isSetByHand = 0;
    categories.crossing = 0;
  }
  scale.kind = isOn ? kLogarithmicScale : kLinearScale;
}

ChartRow LogarithmRow(ChartAxisNumber axis) {
  return {.variable = "vLog",
          .get = [=](ChartRecord& chart) { return ScaleOf(chart, axis).kind == kLogarithmicScale; },
          .set = [=](ChartRecord& chart, double isOn) { SetLogarithmic(chart, axis, isOn != 0); },
          .range = {0, 1}};
}

// What is worked out shows in the fields.
class ScaleDialog final : public AxisDialog {
 public:
  ScaleDialog(const char* form, std::span<const ChartRow> rows, ChartRecord& chart,
              ChartAxisNumber axis, const char* format, const ShowChart& show)
      : AxisDialog(form, rows, chart, axis,
                   {"vLiFormat", format, &AxisOf(chart, axis).labels.format}, show),
        fScale(ScaleOf(chart, axis)) {
    // Only limits have a date entry, and only while the scale has dates; for other scales `dates`
    // stays empty and AxisDialog has none to take or show.
    for (const ScaleValue& one : kScaleValues) {
      if (!one.date || fScale.kind != kDateScale) continue;
      dates.push_back({one.date,
                       [=](ChartRecord& of) -> double& { return ScaleOf(of, axis).*one.value; },
                       [=](ChartRecord& of) { ScaleOf(of, axis).*one.isAutomatic = false; }});
    }
  }

 private:
  void InitObjects() override {
    AxisDialog::InitObjects();
    // The cursor goes to the lower limit on the page that UpdateObjects opens: a date or a number.
    GotoDialogObject(Context(), fScale.kind == kDateScale ? "vDateMin" : "vEdMin");
    // RunScaleDialog adds no row for the crossing in point charts, so its entry and caption are
    // hidden there.
    const bool hasCategories = Chart().Kind() != kPointChart;
    ShowObject("vCross", ObjectsBy::kVariable, hasCategories);
    ShowObject("crossing", ObjectsBy::kName, hasCategories);
  }
  void UpdateObjects() override {
    AxisDialog::UpdateObjects();
    const bool hasDates = fScale.kind == kDateScale;
    // On flat charts a logarithmic scale leaves no choice of steps, so their boxes and entries are
    // disabled. In space they stay enabled.
    const bool hasOwnSteps = fScale.kind != kLogarithmicScale || Chart().IsInSpace();
    for (const ScaleValue& one : kScaleValues) {
      for (const char* step : {one.check, one.entry})
        if (!one.date) EnableVariable(step, hasOwnSteps);
      SetDialogNumVariable(Context(), one.check, fScale.*one.isAutomatic);
      // The beginning of a number may be no limit yet: then one is worked out, and he types on.
      const bool isChosen = IsHitObject(one.check) || fScale.kind != fBefore.kind;
      // What was typed is compared with the value as last shown, taken from fBefore on its own
      // kind of scale. The box of the value, or a switch between linear and logarithmic, overrides
      // this, since the old text then no longer fits.
      const bool isWorkedOut =
          fScale.*one.isAutomatic && (isChosen || !HasTyped(one.entry, ShownValue(fBefore, one)));
      if (isWorkedOut || !IsEdited(one.entry))
        SetDialogRealVariable(Context(), one.entry, ShownValue(fScale, one));
    }
    // After the loop, as each value in it is compared with the former state.
    fBefore = fScale;
    if (hasDates) {
      // Turns a unit into its menu item: kDayUnit gives 1. This holds only while the units are
      // numbered without gaps in the order of kUnits in AddScaleRows.
      SetDialogNumVariable(Context(), "vLiMajU", fScale.majorUnit - kDayUnit + 1);
      SetDialogNumVariable(Context(), "vLiMinU", fScale.minorUnit - kDayUnit + 1);
    }
    GotoDialogPage(Context(), hasDates ? kDatePage : kNumberPage);
    // SetLogarithmic leaves scales with dates alone, so the box is disabled for them.
    EnableVariable("vLog", !hasDates);
  }

  const ChartAxisScale& fScale;
  // A copy, unlike fScale, which refers to the record and changes with it. It is initialized from
  // fScale and must stay declared after it.
  ChartAxisScale fBefore = fScale;  // as the dialog showed it last
};

void AddScaleRows(std::vector<ChartRow>& rows, ChartRecord& chart, ChartAxisNumber axis,
                  const char* majorUnit, const char* minorUnit) {
  const auto scale = [axis](ChartRecord& of) -> ChartAxisScale& { return ScaleOf(of, axis); };
  // Decided once, when the rows are built. The kind can't change to or from dates while the dialog
  // runs, since the logarithm row refuses scales with dates.
  const bool hasDates = scale(chart).kind == kDateScale;
  // The boxes first: a value that is typed clears its own.
  for (const ScaleValue& one : kScaleValues)
    rows.push_back(FlagRow(
        one.check, [=](ChartRecord & of) -> auto& { return scale(of).*one.isAutomatic; }));
  // Limits of a scale with dates get no number row; ScaleDialog enters them as dates.
  for (const ScaleValue& one : kScaleValues)
    if (!one.date || !hasDates) rows.push_back(EntryOfScale(axis, one));
  const std::vector<int32_t> kUnits = {kDayUnit, kWeekUnit, kMonthUnit, kYearUnit};
  const auto addUnit = [&](const char* list, int16_t ChartAxisScale::*unit,
                           bool ChartAxisScale::*isAutomatic) {
    ChartRow row = MenuRow(
        list, [=](ChartRecord & of) -> auto& { return scale(of).*unit; }, kUnits, kDateUnitMenu);
    // Replaces the setter that MenuRow made, because choosing a unit must also stop the chart from
    // working out the step that goes with it.
    row.set = [=](ChartRecord& of, double value) {
      scale(of).*unit = static_cast<int16_t>(value);
      scale(of).*isAutomatic = false;
    };
    rows.push_back(std::move(row));
  };
  addUnit(majorUnit, &ChartAxisScale::majorUnit, &ChartAxisScale::autoMajorStep);
  addUnit(minorUnit, &ChartAxisScale::minorUnit, &ChartAxisScale::autoMinorStep);
  rows.push_back(LogarithmRow(axis));  // last: what the others show is still that of the old scale
}

bool RunScaleDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show) {
  std::vector<ChartRow> rows;
  if (chart.IsInSpace()) {
    AddScaleRows(rows, chart, axis, "vLiMajor", "vLiMinor");
    AddLabelRows(rows, {"vLiPos", "vLiOrient", "vEdLabels"}, axis, true);
    return ScaleDialog("ct_3DAxisValues", rows, chart, axis, "vEdLabels", show).Run();
  }
  // The names differ from those in space on purpose: here "vLiMajor" and "vLiMinor" are the menus
  // for tick marks, added below, while in space they choose the date units.
  AddScaleRows(rows, chart, axis, "vLiMajU", "vLiMinU");
  AddLabelRows(rows, {"vLiPos", "vLiOrient", "vMessage"}, axis, false);
  const auto at = [axis](ChartRecord& one) -> ChartAxis& { return AxisOf(one, axis); };
  const std::vector<int32_t> kTicks = {0, 1, 2, 3};
  rows.push_back(MenuRow(
      "vLiMajor", [=](ChartRecord & one) -> auto& { return at(one).majorTicks; }, kTicks,
      kTickMenu));
  rows.push_back(MenuRow(
      "vLiMinor", [=](ChartRecord & one) -> auto& { return at(one).minorTicks; }, kTicks,
      kTickMenu));
  rows.push_back(FlagRow(
      "vReverse", [=](ChartRecord & one) -> auto& { return at(one).reversed; }));
  // The value axis crosses at a category, counted from 1. A stored crossing below 1 shows as 1,
  // and the record keeps its number until the user enters another.
  if (chart.Kind() != kPointChart)
    rows.push_back({.variable = "vCross",
                    .get = [=](ChartRecord& one) { return std::max(at(one).crossing, 1.0); },
                    .set = [=](ChartRecord& one, double value) { at(one).crossing = value; },
                    .range = {1, INT16_MAX}});
  return ScaleDialog("ct_2DAxisValues", rows, chart, axis, "vMessage", show).Run();
}

// --- Titles and lines ---

// Whoever writes a title wants to see it.
class TitleDialog final : public ChartDialog {
 public:
  TitleDialog(std::span<const ChartRow> rows, ChartRecord& chart, ChartAxisNumber axis,
              const ShowChart& show)
      : ChartDialog("ct_Titles", rows, chart, show),
        fAxis(axis),
        fTitle(AxisOf(chart, axis).title),
        fWasEmpty(fTitle.text.empty()) {}

 private:
  void InitObjects() override {
    ChartDialog::InitObjects();
    NameWindow(Context(), NameOfAxis(Chart(), fAxis), false);
  }
  void UpdateObjects() override {
    // Acts only when the title turns from empty to written or back. The first letter sets position
    // 1, the second menu item, and deleting the last one sets 0, the first item. While the text
    // stays written, a position that the user picks is left alone.
    if (fTitle.text.empty() == fWasEmpty) return;
    fWasEmpty = fTitle.text.empty();
    fTitle.position = !fWasEmpty;
    SetDialogNumVariable(Context(), "vPos", fTitle.position + 1);
    // The position was changed here and not through a row, so the chart is laid out again to make
    // room for the title or to give the room back.
    Chart().Layout();
  }

  const ChartAxisNumber fAxis;
  // Refers to the title in the record, so it follows the rows' changes. fWasEmpty is initialized
  // from it and must stay declared after it.
  AxisTitle& fTitle;
  bool fWasEmpty;
};

class GridLinesDialog final : public ChartDialog {
 public:
  GridLinesDialog(std::span<const ChartRow> rows, ChartRecord& chart, ChartAxisNumber axis,
                  const ShowChart& show)
      : ChartDialog("ct_GridLines", rows, chart, show), fAxis(axis) {}

 private:
  void InitObjects() override {
    ChartDialog::InitObjects();
    NameWindow(Context(), NameOfAxis(Chart(), fAxis), false);
    // Between categories that stand on the steps themselves there is nothing.
    const bool hasNames = fAxis != kValueAxis && Chart().Kind() != kPointChart;
    // The minor lines can be chosen on value axes, on both axes of point charts, and on named axes
    // of flat charts other than area charts.
    EnableVariable("vMinor", !hasNames || !(Chart().IsInSpace() || Chart().Kind() == kAreaChart));
  }

  const ChartAxisNumber fAxis;
};

}  // namespace

bool RunAxisDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show) {
  // Point charts have values on both axes, so their horizontal axis gets the scale dialog, too.
  const bool hasValues = axis == kValueAxis || chart.Kind() == kPointChart;
  return (hasValues ? RunScaleDialog : RunCategoryDialog)(chart, axis, show);
}

bool RunAxisTitleDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show) {
  const auto title = [axis](ChartRecord& one) -> AxisTitle& { return AxisOf(one, axis).title; };
  // The dialog gets the rows as a span, so this array has to live until Run returns.
  const ChartRow rows[] = {
      TextRow(
          "vName", [=](ChartRecord & one) -> auto& { return title(one).text; }),
      PositionRow(
          "vPos", [=](ChartRecord & one) -> auto& { return title(one).position; },
          chart.IsInSpace()),
      OrientationRow([=](ChartRecord & one) -> auto& { return title(one).orientation; })};
  return TitleDialog(rows, chart, axis, show).Run();
}

bool RunGridLinesDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show) {
  const ChartRow rows[] = {
      FlagRow(
          "vMajor", [=](ChartRecord & one) -> auto& { return AxisOf(one, axis).majorGrid.shown; }),
      FlagRow(
          "vMinor", [=](ChartRecord & one) -> auto& { return AxisOf(one, axis).minorGrid.shown; })};
  return GridLinesDialog(rows, chart, axis, show).Run();
}

}  // namespace zv
