/*
 * Keeps a chart's data, settings and kind together with a plan, the laid-out marks that drawing
 * and hit testing read. Changes are checked first, then the lists of styles and legend names are
 * fitted to the data, and Layout makes a new plan; a refused change leaves the record as it was.
 * What differs between kinds is asked of the ChartKind object. Code that alters settings directly
 * has to call Layout before the plan shows it.
 */
#include "chart/drawing/chart_record.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "chart/drawing/chart_palette.h"
#include "chart/drawing/chart_styles.h"
#include "chart/drawing/kinds/pie_chart.h"
#include "chart/drawing/options/kind_options.h"
#include "chart/drawing/plot/chart_pen.h"
#include "chart/drawing/plot/data_tips.h"
#include "chart/drawing/plot/plot_layout.h"
#include "platform/draw/draw_smooth.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

namespace {

constexpr size_t kMostValues = 32767;  // of categories, and of series

// Unknown kind numbers are treated as column charts, so callers get a usable kind without a check.
const ChartKind& KindIn(uint8_t kind) {
  const ChartKind* known = KindOf(kind);
  return known ? *known : *KindOf(kColumnChart);
}

// Both counts are checked before they are multiplied, which keeps the product from overflowing.
// 1000 categories with 300 series pass in a flat chart but are too many in space.
ChartError CheckSizes(const ChartData& data, bool inSpace) {
  // Blocks have three faces each.
  const size_t mostCells = inSpace ? 250'000 : 1'000'000;
  if (data.CategoryCount() > kMostValues) return kTooManyCategories;
  if (data.SeriesCount() > kMostValues) return kTooManySeries;
  return data.CategoryCount() * data.SeriesCount() > mostCells ? kNoMemoryForChart : kChartOk;
}

}  // namespace

// --- Making ---

ChartError ChartRecord::Make(uint8_t kind, ChartData data, const Rect& frame, ChartRecord& out) {
  // The chart is built in a local record and `out` is assigned last, so on an error the caller's
  // record is untouched. Sizes are checked before the kind goes through the data.
  const ChartKind* drawing = KindOf(kind);
  if (!drawing) return kNotForThisChart;
  if (const ChartError error = CheckSizes(data, IsChartInSpace(kind))) return error;
  const uint8_t scaleKind = drawing->ScaleOf(data);
  if (const ChartError error = drawing->Check(data, scaleKind)) return error;
  ChartRecord chart;
  chart.fKind = kind;
  chart.fFrame = frame;
  // The data are const behind a shared pointer: a change puts new data in place and doesn't alter
  // what another holder of the pointer sees.
  chart.fData = std::make_shared<const ChartData>(std::move(data));
  ChartSettings& settings = chart.settings;
  settings.scale.kind = scaleKind;
  const bool inSpace = IsChartInSpace(kind);
  // Flat charts begin with grid lines of the value axis alone, charts in space with those of each
  // axis.
  for (size_t i = 0; i < settings.axes.size(); ++i)
    settings.axes[i].majorGrid.shown = inSpace || i == kValueAxis;
  settings.axes[kValueAxis].title.orientation = kCounterClockwiseText;
  chart.BeginKind();
  chart.Layout();
  out = std::move(chart);
  return kChartOk;
}

// Options, styles and names as a new chart of the kind has them.
void ChartRecord::BeginKind() {
  const ChartKind& kind = KindIn(fKind);
  // Options get their initial values before Begin, so the kind can rely on them or change them.
  // FitLists comes afterwards and needs fKind and fData to be set.
  settings.options.clear();
  for (const KindOption& option : kind.Options()) settings.options.push_back(option.initial);
  kind.Begin(settings, *fData);
  FitLists();
  // With a single series its name tells nothing in a tip. Should no content be left, CheckLabels
  // puts the value back.
  if (fData->SeriesCount() < 2) settings.tips.contents &= static_cast<uint8_t>(~DataTips::kSeries);
}

// How the names of a new chart stand: what doesn't fit side by side is wrapped, or turned where a
// word is too long or there are many.
uint8_t ChartRecord::UsualNames() const {
  // More than ten names are turned without measuring. Otherwise each gets an equal share of the
  // width: a frame of 400 leaves 340, with ten names 34 each. A name 27 wide fits, one of 28 is
  // wrapped, and if a wrapped one is still wider than 34, all are turned.
  constexpr size_t kMany = 10;
  if (!KindIn(fKind).HasCategoryAxis() || IsHorizontal()) return kHorizontalText;
  const ChartData& data = *fData;
  const AxisLabels& labels = settings.axes[kCategoryAxis].labels;
  const size_t count = data.CategoryCount();
  if (count > kMany) return kCounterClockwiseText;
  const StMeasuring measuring;
  // An empty frame has no width to share out, so the plot's width from the last layout stands in.
  const int width = EmptyRect(&fFrame) ? fPlotWidth : fFrame.right - fFrame.left - 60;
  const int room = width / static_cast<int>(std::max<size_t>(count, 1));
  uint8_t usual = kHorizontalText;
  for (size_t i = 0; i < count; ++i) {
    const std::string name = ValueText(data.categories, i, labels.format);
    if (WidthOfText(name, labels.font) + 6 < room) continue;
    usual = kWrappedText;
    if (LayText(name, labels.font, kWrappedText, room).Width() > room) return kCounterClockwiseText;
  }
  return usual;
}

ChartRecord ChartRecord::Sample(uint8_t kind, const Rect& frame) {
  ChartRecord chart;
  Make(kind, SampleChartData(), frame, chart);
  // Make has laid out the chart already, so this change needs the second Layout.
  for (ChartAxis& axis : chart.settings.axes) axis.labels.position = 0;
  chart.Layout();
  return chart;
}

bool ChartRecord::IsHorizontal() const { return KindIn(fKind).IsHorizontal(settings); }

// --- Changes ---

ChartError ChartRecord::SetKind(uint8_t kind) {
  // Flat charts don't change into charts in space or back. The same kind returns early, which
  // keeps its options and the selection; BeginKind would reset the options.
  const ChartKind* drawing = KindOf(kind);
  if (!drawing || IsChartInSpace(kind) != IsInSpace()) return kNotForThisChart;
  if (kind == fKind) return kChartOk;
  if (const ChartError error = drawing->Check(*fData, settings.scale.kind)) return error;
  // Lines that nobody has chosen become those of the new kind.
  const ChartKind& before = KindIn(fKind);
  // To learn whether a line was chosen, the old kind's usual line is made on a copy and compared.
  // If they are equal, the line is still the default and is replaced by the new kind's; a
  // different one stays.
  for (SeriesStyle& style : settings.styles) {
    SeriesStyle usual = style;
    usual.line = LineStyle::Solid();
    before.BeginStyle(usual);
    if (usual.line != style.line) continue;
    style.line = LineStyle::Solid();
    drawing->BeginStyle(style);
  }
  // A slice isn't called what its series was.
  if (NamesOfData(before) != NamesOfData(*drawing))
    for (LegendEntry& entry : settings.legend.entries) entry.isOwnText = false;
  // This asks for the old kind, so it has to come before fKind changes.
  if (fKind <= kPlainLineChart) SetLying(settings, false);  // new ones stand
  fKind = kind;
  // Part numbers depend on the kind's faces and legend, so an old selection could point at
  // something else.
  selected = {};
  BeginKind();
  Layout();
  return kChartOk;
}

// The checks run before anything is changed. Names the user has given are then collected under the
// old data names, which must happen before fData is replaced.
ChartError ChartRecord::SetData(ChartData data) {
  if (const ChartError error = CheckSizes(data, IsInSpace())) return error;
  const uint8_t scaleKind = KindIn(fKind).ScaleOf(data);
  if (const ChartError error = KindIn(fKind).Check(data, scaleKind)) return error;
  // The user's scale settings are dropped only when the values turn into dates or cease to be
  // dates, since limits of one mean nothing for the other.
  if ((scaleKind == kDateScale) != (settings.scale.kind == kDateScale)) {
    settings.scale = {};
    settings.scale.kind = scaleKind;
  }
  const std::vector<std::string> before = NamesOfData(KindIn(fKind));
  // Where several old series share a name, the first one's entry is kept.
  std::map<std::string, LegendEntry> ownTexts;
  for (size_t i = 0; i < std::min(before.size(), settings.legend.entries.size()); ++i)
    if (const LegendEntry& entry = settings.legend.entries[i]; entry.isOwnText)
      ownTexts.try_emplace(before[i], entry);
  fData = std::make_shared<const ChartData>(std::move(data));
  // New data end the text shown in place of the chart.
  fInstead.clear();
  FitLists();
  // What the user has named otherwise keeps that name at its next place, and nothing else gets it.
  const std::vector<std::string> names = NamesOfData(KindIn(fKind));
  // With A and B, B renamed "Costs", and new data in the order B, A, place 0 finds the entry
  // "Costs" under B, and place 1 gets a plain entry "A". Where the name at a place is the same,
  // its entry isn't touched. FitLists has already given the entries as many places as there are
  // names.
  for (size_t i = 0; i < names.size(); ++i) {
    if (i < before.size() && before[i] == names[i]) continue;
    const auto own = ownTexts.find(names[i]);
    settings.legend.entries[i] = own != ownTexts.end() ? own->second : LegendEntry{names[i]};
  }
  Layout();
  return kChartOk;
}

// Takes the kind as a parameter so that SetKind can compare what two kinds make of the same data.
std::vector<std::string> ChartRecord::NamesOfData(const ChartKind& kind) const {
  std::vector<std::string> names;
  for (size_t i = 0; i < kind.LegendCount(*fData); ++i) names.push_back(kind.LegendName(*fData, i));
  return names;
}

// Settings and styles are there already.
ChartError ChartRecord::TakeStoredData(ChartData data) {
  // Unlike SetData this checks against the scale kind already in the settings and leaves the scale
  // alone.
  if (const ChartError error = CheckSizes(data, IsInSpace())) return error;
  if (const ChartError error = KindIn(fKind).Check(data, settings.scale.kind)) return error;
  fData = std::make_shared<const ChartData>(std::move(data));
  FitLists();
  // Set before Layout so that it finds no change of the usual orientation. Otherwise a stored
  // orientation that equals the old fUsualNames would be taken for a default and replaced.
  fUsualNames = UsualNames();
  Layout();
  return kChartOk;
}

void ChartRecord::SetFrame(const Rect& frame) {
  fFrame = frame;
  Layout();
}

// Styles and names for what the data have; what is gone isn't selected.
void ChartRecord::FitLists() {
  // Styles lie face by face, and within a face series by series. With two series the second face
  // of series 2 is at 3; with three series it moves to 4, and `old` finds it at 1 * 2 + 1 = 3.
  // Without this, a new series would shift the styles of further faces.
  const ChartKind& kind = KindIn(fKind);
  const size_t series = std::max<size_t>(kind.LegendCount(*fData), 1);
  const size_t before = settings.styles.size(), count = kind.StyleCount(*fData);
  const size_t faces = std::max<size_t>(kind.FaceCodes().size(), 1);
  std::vector<SeriesStyle> styles(count);
  // The legend entries still have their old count here. They tell how the old styles were laid
  // out, so they may only be resized after the styles are done.
  const size_t seriesBefore = std::max<size_t>(settings.legend.entries.size(), 1);
  for (size_t i = 0; i < count; ++i) {
    const size_t one = i % series, face = i / series;
    const size_t old = face * seriesBefore + one;
    // A face that is new takes after the main one.
    if (one < seriesBefore && old < before) {
      styles[i] = settings.styles[old];
    } else if (face > 0 && faces > 1) {
      // The main faces come first in the loop, so styles[one] is already filled.
      styles[i] = styles[one];
    } else {
      styles[i].fill = FillRecord::Solid(SeriesColour(one));
      kind.BeginStyle(styles[i]);
    }
  }
  settings.styles = std::move(styles);

  std::vector<LegendEntry>& entries = settings.legend.entries;
  // Entries in front keep the user's own text; the others take the name from the data again.
  entries.resize(kind.LegendCount(*fData));
  for (size_t i = 0; i < entries.size(); ++i)
    if (!entries[i].isOwnText) entries[i].text = kind.LegendName(*fData, i);

  // Selected parts count from 1, so an index equal to count is still there.
  const bool isOfSeries = selected.code == kSeriesPart || selected.code == kValueLabelsPart;
  if (isOfSeries && static_cast<size_t>(selected.index) > count) selected = {};
}

// What the kind can't show becomes what comes nearest.
void ChartRecord::CheckLabels() {
  // Runs at the start of each Layout, so stored or carried-over settings are brought into range
  // before the kind reads them.
  ValueLabels& labels = settings.valueLabels;
  const bool isPie = fKind == kPieChart, isPoints = Kind() == kPointChart;
  if (isPoints && labels.content != kValueContent) labels.content = kCategoryContent;
  const uint8_t position = labels.position;
  // These four positions aren't for points and pies, 7 is for pies alone, and 8 to 10 for points
  // alone. What doesn't suit goes to 4.
  const bool isBeside = position == 2 || position == 3 || position == 5 || position == 6;
  if ((isBeside && (isPoints || isPie)) || (position == 7 && !isPie) ||
      (position >= 8 && position <= 10 && !isPoints))
    labels.position = 4;
  if (!HasValueLabels(*this)) labels.position = 0;
  DataTips& tips = settings.tips;
  if (!HasTips(*this)) tips.mode = DataTips::kNever;
  if (tips.display > 2 || IsInSpace() || fKind == kPolarChart || isPoints) tips.display = 0;
  if (tips.mode > DataTips::kWithCommandKey) tips.mode = DataTips::kNever;
  // The contents are flags in three bits: 0 would give an empty tip, and more than 7 has unknown
  // bits, so both become the value alone.
  if (tips.contents < 1 || tips.contents > 7) tips.contents = DataTips::kValue;
}

bool HasValueLabels(const ChartRecord& chart) {
  return !chart.IsInSpace() && chart.Kind() != kAreaChart && chart.Kind() != kPolarChart;
}
bool HasTips(const ChartRecord& chart) { return chart.Kind() != kAreaChart; }

std::vector<int32_t> ChartRecord::KindOptions() const { return settings.options; }

void ChartRecord::SetKindOptions(const std::vector<int32_t>& values) {
  const std::span<const KindOption> options = KindIn(fKind).Options();
  // For these kinds the first option also tells whether the chart lies, so SetLying has to follow
  // it; values other than 0 and 1 don't reach it.
  const bool canLie = fKind <= kPlainLineChart && !values.empty();
  if (canLie && (values[0] == 0 || values[0] == 1)) SetLying(settings, values[0] != 0);
  // A value out of range is skipped and the option keeps its old one. Surplus values are ignored.
  for (size_t i = 0; i < std::min(values.size(), options.size()); ++i)
    if (values[i] >= options[i].least && values[i] <= options[i].most)
      settings.options[i] = values[i];
  Layout();
}

namespace {

// As large as the chart.
std::shared_ptr<const ChartPlan> PlanOfText(std::string text, const FontRecord& font,
                                            const ChartPlan& chart) {
  const StMeasuring measuring;
  const Rect& bounds = chart.bounds;
  auto plan = std::make_shared<ChartPlan>();
  // Plot and bounds come from the chart's own plan, so the text takes up the same space. A text
  // 100 wide in bounds from 0 to 400 starts at 150.
  plan->plot = chart.plot;
  plan->bounds = bounds;
  ChartText shown = LayText(std::move(text), font, kWrappedText, bounds.right - bounds.left);
  shown.MoveTo((bounds.left + bounds.right - shown.Width()) / 2.0,
               (bounds.top + bounds.bottom - shown.Height()) / 2.0);
  plan->AddText({}, std::move(shown));
  return plan;
}

}  // namespace

void ChartRecord::Layout() {
  CheckLabels();
  const ChartKind& kind = KindIn(fKind);
  const std::span<const KindOption> options = kind.Options();
  // Missing options are added as 0 and then clamped, so the kind finds each of its options within
  // its range.
  settings.options.resize(options.size());
  for (size_t i = 0; i < options.size(); ++i)
    settings.options[i] =
        std::clamp<int32_t>(settings.options[i], options[i].least, options[i].most);
  // Names that nobody has turned otherwise keep standing as in a new chart.
  uint8_t& names = settings.axes[kCategoryAxis].labels.orientation;
  const uint8_t usual = UsualNames();
  // If the orientation equals the last usual one, it follows the new usual one: with 12 categories
  // instead of 3, horizontal names are turned. One that differs is the user's choice and stays.
  // The exchange stores the new usual value in either case.
  if (names == std::exchange(fUsualNames, usual)) names = usual;
  // The plot size is kept from layout to layout; UsualNames falls back on its width when the frame
  // is empty.
  PlotSize size{fPlotWidth, fPlotHeight};
  fPlan = LayOutChart(kind, *fData, fFrame, settings, IsInSpace(), size);
  fPlotWidth = static_cast<int16_t>(size.width);
  fPlotHeight = static_cast<int16_t>(size.height);
  // The chart is laid out even if a text hides it, because the text's plan takes its bounds from
  // that plan.
  if (!fInstead.empty())
    fPlan = PlanOfText(fInstead, settings.axes[kCategoryAxis].labels.font, *fPlan);
}

// An empty text brings the chart back.
void ChartRecord::ShowInstead(std::string text) {
  fInstead = std::move(text);
  Layout();
}

// --- Styles ---

LineStyle* ChartRecord::LineOf(ChartPart part) { return LineOfPart(settings, IsInSpace(), part); }
FillRecord* ChartRecord::FillOf(ChartPart part) { return FillOfPart(settings, IsInSpace(), part); }
FontRecord* ChartRecord::FontOf(ChartPart part) { return FontOfPart(settings, part); }

// Gives a pointer into the settings, which holds only until the styles are refitted. Null for
// other kinds and parts; series count from 1.
std::shared_ptr<const std::string>* ChartRecord::PictureOf(ChartPart part) {
  const auto index = static_cast<size_t>(part.index);
  const bool isSeries = part.code == kSeriesPart && part.index >= 1;
  return fKind == kPictureChart && isSeries && index <= settings.styles.size()
             ? &settings.styles[index - 1].picture
             : nullptr;
}

namespace {

// Outside, a series and its face are one number: 203 is face 3 of series 2.
constexpr int32_t kPerSeries = 100;

// Methods count the axes of a chart in space otherwise.
int32_t AxisFromExternal(int32_t index, bool inSpace) {
  switch (index) {
    case 0: return kCategoryAxis;
    case 1: return inSpace ? int32_t{kSeriesAxis} : -1;
    case 2: return kValueAxis;
    default: return -1;
  }
}

}  // namespace

// One outer index can mean several parts. Face 0 stands for each face: with three series and two
// faces, 200 gives parts 2 and 5, as the second face begins after all main ones. An unknown code,
// axis or series gives an empty list.
std::vector<ChartPart> ChartRecord::PartsFromExternal(int16_t code, int32_t index) const {
  const auto part = [code](int32_t place) { return ChartPart{code, static_cast<int16_t>(place)}; };
  if (code == kLegendPart || (code == kPlotPart && !IsInSpace())) return {part(0)};
  if (code == kPlotPart && index >= 1 && index <= 3) return {part(index)};
  if (code >= kAxisPart && code <= kMinorGridPart) {
    const int32_t axis = AxisFromExternal(index, IsInSpace());
    return axis < 0 ? std::vector<ChartPart>() : std::vector{part(axis)};
  }
  if (code != kSeriesPart && code != kValueLabelsPart) return {};
  const int32_t series = index / kPerSeries, face = index % kPerSeries;
  const ChartKind& kind = KindIn(fKind);
  const auto count = static_cast<int32_t>(kind.LegendCount(*fData));
  if (index < 0 || series < 1 || series > count) return {};
  const std::span<const int8_t> codes = kind.FaceCodes();
  if (codes.empty() || code == kValueLabelsPart) return {part(series)};
  const int32_t wanted = kind.FaceNamedBy(face);
  std::vector<ChartPart> parts;
  for (size_t group = 0; group < codes.size(); ++group)
    if (face == 0 || codes[group] == wanted)
      parts.push_back(part(series + static_cast<int32_t>(group) * count));
  return parts;
}

// Goes the other way for a single part: with three series, part 5 is (5 - 1) / 3 = 1, the second
// face, and (5 - 1) % 3 + 1 = 2, so 200 plus that face's code.
int32_t ChartRecord::ExternalIndexOf(ChartPart part) const {
  if (part.code >= kAxisPart && part.code <= kMinorGridPart) {
    if (part.index == kCategoryAxis) return 0;
    return part.index == kSeriesAxis ? 1 : 2;
  }
  if (part.code != kSeriesPart) return part.index;
  const ChartKind& kind = KindIn(fKind);
  // At least 1, as it divides below.
  const auto count = std::max(static_cast<int32_t>(kind.LegendCount(*fData)), 1);
  const std::span<const int8_t> codes = kind.FaceCodes();
  const auto group = static_cast<size_t>((part.index - 1) / count);
  const int32_t series = (part.index - 1) % count + 1;
  return series * kPerSeries + (group < codes.size() ? codes[group] : 0);
}

// --- Drawing ---

namespace {

// From what the chart draws to its plot.
Point Shifted(Point at, const Rect& bounds, int sign) {
  return {static_cast<int16_t>(at.v + sign * bounds.top),
          static_cast<int16_t>(at.h + sign * bounds.left)};
}

}  // namespace

Rect ChartRecord::Bounds() const {
  if (!fPlan) return {};
  // The same size as in the plan, but moved to begin at 0, 0.
  Rect bounds = fPlan->bounds;
  OffsetRect(&bounds, -bounds.left, -bounds.top);
  return bounds;
}

void ChartRecord::Draw(Point topLeft) const {
  if (!fPlan) return;
  const StChartPen pen;
  const FontSaver font;
  // The old clipping is saved before ClipTo narrows it, and comes back when the scope ends.
  ClipSaver clip;
  Rect bounds = Bounds();
  OffsetRect(&bounds, topLeft.h, topLeft.v);
  clip.ClipTo(bounds);
  const StSmoothShapes smooth;
  DrawMarks(*fPlan, settings, IsInSpace(), Shifted(topLeft, fPlan->bounds, -1));
}

// Doesn't clip to the bounds as Draw does, so they don't cut off handles at the edge.
void ChartRecord::DrawHandles(Point topLeft) const {
  if (!fPlan) return;
  const StChartPen pen;
  DrawMarkHandles(*fPlan, selected, Shifted(topLeft, fPlan->bounds, -1));
}

ChartPart ChartRecord::PartAt(Point at) const {
  if (!fPlan) return {};
  const Point place = Shifted(at, fPlan->bounds, 1);
  return PartAtPoint(*fPlan, {double(place.h), double(place.v)});
}

std::optional<ChartPoint> ChartRecord::PointAt(Point at) const {
  if (!fPlan) return {};
  const Point place = Shifted(at, fPlan->bounds, 1);
  std::optional<ChartPoint> point = ValueAtPoint(*fPlan, {double(place.h), double(place.v)});
  // The box goes back to the coordinates of `at`, which count from the chart's top left and not
  // from the plan's origin.
  if (point) OffsetRect(&point->box, -fPlan->bounds.left, -fPlan->bounds.top);
  return point;
}

std::string ChartRecord::TipText(const ChartPoint& point) const {
  return DataTipText(fKind, *fData, settings, point);
}

std::string ChartRecord::PlaceText(Point at) const {
  if (!fPlan || Kind() != kPointChart) return {};
  const Point place = Shifted(at, fPlan->bounds, 1);
  return PtInRect(place, &fPlan->plot) ? PlaceTipText(settings, fPlan->plot, place) : std::string();
}

// Moves what is selected, the legend or a slice, and answers whether anything has changed. Points
// count from the chart's top left, though only their difference matters.
bool ChartRecord::DragTo(Point from, Point to) {
  if (!fPlan || from == to) return false;
  if (selected.code == kLegendPart && settings.legend.shown) {
    ChartLegend& legend = settings.legend;
    legend.across = legend.down = 0;
    OffsetRect(&legend.box, to.h - from.h, to.v - from.v);
    // From now on the chart reaches as far as the legend does.
    fFrame = {};
    source.attachment = 1;
    Layout();
    return true;
  }
  return fKind == kPieChart && selected.code == kSeriesPart && PullSlice(from, to);
}

// As far as the drag goes the slice's way.
bool ChartRecord::PullSlice(Point from, Point to) {
  // An index of 0 wraps to a huge number here, and the range check below refuses it.
  const auto index = static_cast<size_t>(selected.index - 1);
  const double radius = (fPlan->plot.right - fPlan->plot.left) / 2.0;
  if (index >= settings.styles.size() || radius <= 0) return false;
  const double angle = PieChart::SlicesOf(*fData, settings.options[0])[index].Middle() * M_PI / 180;
  // The part of the drag that runs along the slice's middle line, with angles clockwise from the
  // top. For a middle at 90 degrees, 30 to the right counts 30 and up or down nothing; with a
  // radius of 100 the slice comes out by 30 percent.
  const double way = (to.h - from.h) * std::sin(angle) - (to.v - from.v) * std::cos(angle);
  constexpr double kMost = 200;
  int16_t& out = settings.styles[index].pulledOut;
  // Clamped, so a slice can't go inwards past its place or farther out than twice the radius.
  const auto pulled = static_cast<int16_t>(std::clamp(out + way / radius * 100, 0.0, kMost));
  if (pulled == out) return false;
  out = pulled;
  Layout();
  return true;
}

}  // namespace zv
