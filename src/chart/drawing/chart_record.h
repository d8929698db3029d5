// A chart: its data, how it looks, and where everything lies.
//
//   ChartRecord chart;
//   if (const ChartError error = ChartRecord::Make(kColumnChart, data, {0, 0, 250, 400}, chart))
//     return error;
//   chart.settings.legend.shown = true;
//   chart.Layout();
//   chart.Draw({20, 20});
//
// A value: copies share their data, so undo, duplicates and previews are copies. All places are
// pixels from the top left of what the chart draws; the one that Draw puts at `topLeft`.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "chart/drawing/chart_data.h"
#include "chart/drawing/chart_settings.h"

namespace zv {

enum ChartKindNumber : uint8_t {
  kAreaChart = 1,
  kColumnChart = 2,
  kPictureChart = 3,
  kLineChart = 4,
  kPlainLineChart = 5,  // lines without depth
  kPieChart = 6,
  kPolarChart = 7,
  kPointChart = 8,
  kCategoryPointChart = 80,  // the categories are the X values
  kColumnsInSpace = 100,
  kLinesInSpace = 101,
  kAreasInSpace = 102,
  kSurfaceInSpace = 103,
  kTrianglesInSpace = 104,
  kSpikesInSpace = 105,
};
constexpr bool IsChartInSpace(uint8_t kind) { return kind >= kColumnsInSpace; }

enum ChartError : int16_t {
  kChartOk = 0,
  kTooFewCategories = 27,
  kTooManyCategories = 28,
  kTooFewSeries = 29,
  kTooManySeries = 30,
  kNotForThisChart = 55,
  kNoPieOfDates = 66,
  kNoMemoryForChart = -108,
  kDamagedChart = -39,
};

enum ChartPartCode : int16_t {
  kNoPart = 0,
  kPlotPart = 1,  // in space: wall 1 back, 2 left, 3 floor
  kLegendPart = 2,
  kAxisPart = 3,  // from here to 7 the index is a ChartAxisNumber
  kAxisLabelsPart = 4,
  kAxisTitlePart = 5,
  kMajorGridPart = 6,
  kMinorGridPart = 7,
  kSeriesPart = 8,       // the place in `styles`, from 1: a series, a slice, a face of a series
  kValueLabelsPart = 9,  // the same
};

struct ChartPart {
  int16_t code = kNoPart;
  int16_t index = 0;
  explicit operator bool() const { return code != kNoPart; }
  bool operator==(const ChartPart&) const = default;
};

// A mark under the mouse.
struct ChartPoint {
  int32_t category = 0, series = 0;  // from 1
  Rect box{};
  bool operator==(const ChartPoint&) const = default;
};

// Where the data came from, for bringing the chart up to date.
struct ChartSource {
  int16_t table = 0;
  int16_t fields[3] = {};  // categories; in space also series and values. Formulas: see ChartSeries
  bool groupCategories = false, groupSeries = false;  // equal ones are one
  uint8_t attachment = 1;                             // 1 free, 2 to the view, 3 to the page
};

struct ChartPlan;  // where everything lies
class ChartKind;

class ChartRecord {
 public:
  // Laid out. On an error `out` stays as it was.
  static ChartError Make(uint8_t kind, ChartData data, const Rect& frame, ChartRecord& out);
  // Of sample data, without labels.
  static ChartRecord Sample(uint8_t kind, const Rect& frame);

  ChartSettings settings;  // change it, then Layout
  ChartSource source;
  ChartPart selected;

  uint8_t Kind() const { return fKind == kCategoryPointChart ? uint8_t{kPointChart} : fKind; }
  uint8_t KindCode() const { return fKind; }  // as methods know it: also kCategoryPointChart
  bool IsInSpace() const { return IsChartInSpace(fKind); }
  const ChartData& Data() const { return *fData; }
  // The place that was asked for. Empty: the plot keeps its size, whatever stands around it.
  const Rect& Frame() const { return fFrame; }
  bool IsHorizontal() const;  // the categories stand one above the other

  // Styles of a part; null: it has none. The picture belongs to a series.
  LineStyle* LineOf(ChartPart part);
  FillRecord* FillOf(ChartPart part);
  FontRecord* FontOf(ChartPart part);
  std::shared_ptr<const std::string>* PictureOf(ChartPart part);

  // Methods name parts by other indexes: series by their hundreds, faces by the units. What names
  // several faces gives them all; what names nothing gives none.
  std::vector<ChartPart> PartsFromExternal(int16_t code, int32_t index) const;
  int32_t ExternalIndexOf(ChartPart part) const;

  // The options of the kind, as methods get and set them; values out of range are passed over.
  std::vector<int32_t> KindOptions() const;
  void SetKindOptions(const std::vector<int32_t>& values);

  // On an error nothing has changed. Both lay the chart out.
  ChartError SetKind(uint8_t kind);
  ChartError SetData(ChartData data);
  void SetFrame(const Rect& frame);
  void Layout();
  // A text in place of its values, when they would be those of other records. SetData ends it;
  // data, styles and what is stored stay.
  void ShowInstead(std::string text);
  const std::string& TextInstead() const { return fInstead; }  // empty: its values show

  Rect Bounds() const;  // of all that it draws; the top left is 0, 0

  // In the current port, be it screen, page or picture.
  void Draw(Point topLeft) const;
  void DrawHandles(Point topLeft) const;  // of the selected part

  ChartPart PartAt(Point at) const;
  std::optional<ChartPoint> PointAt(Point at) const;
  std::string TipText(const ChartPoint& point) const;
  // What a place between points means; empty: nothing.
  std::string PlaceText(Point at) const;

  // Moves the selected legend, or pulls the selected slice out. False: nothing to drag, or no
  // change. Start each step from the chart as it was when the drag began.
  bool DragTo(Point from, Point to);

 private:
  friend class ChartStorage;

  void BeginKind();
  ChartError TakeStoredData(ChartData data);
  void FitLists();  // after a change of kind or data
  std::vector<std::string> NamesOfData(const ChartKind& kind) const;  // in legends
  uint8_t UsualNames() const;
  void CheckLabels();
  bool PullSlice(Point from, Point to);

  uint8_t fKind = kColumnChart;
  std::shared_ptr<const ChartData> fData = std::make_shared<ChartData>();
  Rect fFrame{};
  int16_t fPlotWidth = 100, fPlotHeight = 100;
  uint8_t fUsualNames = 0;  // at the last layout
  std::string fInstead;
  std::shared_ptr<const ChartPlan> fPlan;
};

// What a kind doesn't have goes when a chart becomes one.
bool HasValueLabels(const ChartRecord& chart);
bool HasTips(const ChartRecord& chart);

}  // namespace zv
