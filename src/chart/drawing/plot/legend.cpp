/*
 * Lays out the legend of a chart and adds it to the plan as marks, behind which the chart's own
 * marks already stand in the list. AddLegend measures those marks, lets LegendRoom give the
 * entries their places, puts the box beside the chart with PlaceBox, and then turns the places
 * into samples and names. LegendRoom counts from the inner corner of the legend, so the margins
 * and the corner of the box are added at the end. The samples have the look of a series but belong
 * to the legend, so a press on them selects the legend.
 */
#include "chart/drawing/plot/legend.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace zv {
namespace {

constexpr int kBesideSample = 6, kBetweenRows = 5, kBetweenColumns = 14, kAwayFromChart = 8;
constexpr ChartPart kLegend{kLegendPart, 0};

// Not an index: the sample of such an entry must not be asked for.
constexpr size_t kMoreEntries = SIZE_MAX;  // "...", in place of all that have no room

struct PlacedEntry {
  size_t entry;
  ChartText text;
  int left, top, width;  // in the legend
};

// Entries one under the other, or side by side; in more columns or rows where the chart has no room
// for one. Half of the frame is left for the chart, whatever the legend lists: beside it, long
// texts are wrapped, or cut where they would need another column then; and what has no room is left
// out.
class LegendRoom {
 public:
  // A frame without a size counts as 32000. In a frame 400 wide with margins of 4, a legend beside
  // the chart must end further columns by 200 - 8 - 8 = 184; a sample of 14 then leaves 184 - 14 -
  // 6 = 164 for the text.
  LegendRoom(const ChartLayout& layout, int sample)
      : fLegend(layout.settings.legend), fSample(sample) {
    const int mostWidth = layout.frameWidth > 0 ? layout.frameWidth : 32000;
    const int mostHeight = layout.frameHeight > 0 ? layout.frameHeight : 32000;
    fMostWidth = std::max(mostWidth - 2 * fLegend.marginH - 2, 1);
    fMostHeight = std::max(mostHeight - 2 * fLegend.marginV - 2, 1);
    const bool isBeside = fLegend.across != 2 && fLegend.down != 1 && fLegend.down != 5;
    fLastRight = isBeside ? mostWidth / 2 - 2 * fLegend.marginH - kAwayFromChart : fMostWidth;
    fLastBottom = isBeside ? fMostHeight : mostHeight / 2 - 2 * fLegend.marginV;
    fMostText = std::max(fLastRight - fSample - kBesideSample, 1);
  }

  void PlaceAll() {
    const size_t count = fLegend.entries.size();
    // The first pass wraps long texts. When a column overflows, `fLeft` is no longer 0, and the
    // second pass starts afresh with texts cut to a single line. Rows are done after the first
    // pass.
    for (const bool cuts : {false, true}) {
      fEntries.clear();
      fLeft = fTop = fWidth = fHeight = 0;
      // Place does the work inside the condition; its false ends the pass.
      for (size_t i = 0; i < count && Place(fLegend.reversed ? count - 1 - i : i, cuts); ++i) {
      }
      if (fLeft == 0 || !fLegend.isColumn) break;
    }
    if (fLegend.isColumn) WidenToColumns();
  }

  std::vector<PlacedEntry>& Entries() { return fEntries; }
  int Width() const { return fWidth; }
  int Height() const { return fHeight; }

 private:
  ChartText TextOf(size_t entry, bool cuts) const {
    std::string text = fLegend.entries[entry].text;
    if (!cuts) {
      ChartText wrapped = LayText(std::move(text), fLegend.font, kWrappedText, fMostText);
      wrapped.side = Side::kLeft;
      return wrapped;
    }
    return LayText(CutText(std::move(text), fLegend.font, fMostText), fLegend.font,
                   kHorizontalText);
  }

  // False: it has no room, nor have those behind it.
  bool Place(size_t entry, bool cuts) {
    ChartText text = TextOf(entry, cuts);
    const int width = fSample + (text.text.empty() ? 0 : kBesideSample + text.Width());
    const int height = std::max(fSample, text.Height());
    // The first entry of a column stays even if it is too high, so no column is left empty.
    // Entries 14 high stand at 0, 19 and 38; where 50 is the most, the third would end at 52 and
    // opens a column.
    if (fLegend.isColumn && fTop > 0 && fTop + height > fMostHeight) {
      // The wrapping pass may open columns without end, as its result is thrown away then.
      if (cuts && fWidth + kBetweenColumns + width > fLastRight) return EndWithMore();
      fLeft = fWidth + kBetweenColumns;
      fTop = 0;
    } else if (!fLegend.isColumn && fLeft > 0 && fLeft + width > fMostWidth) {
      if (fHeight + kBetweenRows + height > fLastBottom) return EndWithMore();
      fTop = fHeight + kBetweenRows;
      fLeft = 0;
    }
    fEntries.push_back({entry, std::move(text), fLeft, fTop, width});
    fWidth = std::max(fWidth, fLeft + width);
    fHeight = std::max(fHeight, fTop + height);
    fLegend.isColumn ? fTop += height + kBetweenRows : fLeft += width + kBetweenColumns;
    return true;
  }

  // Samples behind the names stand below each other.
  void WidenToColumns() {
    // Needed where the sample stands behind the text: it is placed from the right end of the
    // entry's width.
    std::map<int, int> widths;  // by the left edge
    for (const PlacedEntry& entry : fEntries)
      widths[entry.left] = std::max(widths[entry.left], entry.width);
    for (PlacedEntry& entry : fEntries) entry.width = widths[entry.left];
  }

  // An entry has been placed before this is called, since `fTop` or `fLeft` is above 0 by then;
  // `back()` relies on it. That entry gives up its place to the dots, but keeps its width.
  bool EndWithMore() {
    PlacedEntry& last = fEntries.back();
    last.entry = kMoreEntries;
    last.text = LayText(std::string(kMoreText), fLegend.font, kHorizontalText);
    return false;
  }

  const ChartLegend& fLegend;
  const int fSample;
  int fMostWidth, fMostHeight, fMostText;
  int fLastRight, fLastBottom;  // of further columns and rows
  // Where the next entry goes, and how far the placed ones reach.
  int fLeft = 0, fTop = 0, fWidth = 0, fHeight = 0;
  std::vector<PlacedEntry> fEntries;
};

// With `across` 0 the box keeps its corner and only takes the new size.
void PlaceBox(ChartLegend& legend, const Rect& chart, int width, int height) {
  int left = legend.box.left, top = legend.box.top;
  if (legend.across != 0) {
    // Negative where the legend is larger than the chart; the shift then still rounds down, -5 to
    // -3, and the legend juts out on both sides.
    const int freeH = chart.right - chart.left - width, freeV = chart.bottom - chart.top - height;
    switch (legend.across) {
      case 1: left = chart.left - width - kAwayFromChart; break;
      case 2: left = chart.left + (freeH >> 1); break;
      default: left = chart.right + kAwayFromChart; break;
    }
    switch (legend.down) {
      case 1: top = chart.top - height - kAwayFromChart; break;
      case 3: top = chart.top + (freeV >> 1); break;
      case 4: top = chart.bottom - height; break;
      case 5: top = chart.bottom + kAwayFromChart; break;
      default: top = chart.top; break;
    }
  }
  SetRect(&legend.box, left, top, left + width, top + height);
}

}  // namespace

void AddBoxSample(ChartPlan& plan, size_t entry, const Rect& square) {
  // A Rect ends behind its last pixel, a mark on the middle of it: a square from 10 to 22 gives
  // the corners 10 and 21.
  ChartMark& mark = plan.Add(MarkShape::kBox, kLegend,
                             {{double(square.left), double(square.top)},
                              {double(square.right) - 1, double(square.bottom) - 1}});
  mark.look = {kSeriesPart, static_cast<int16_t>(entry + 1)};
}

void AddLineSample(ChartPlan& plan, size_t entry, const Rect& square, bool hasLine, bool hasMarker,
                   DotShape marker) {
  const ChartPart series{kSeriesPart, static_cast<int16_t>(entry + 1)};
  const double left = square.left, right = square.right - 1;
  // A whole number, so that the line is drawn along one row of pixels: 11 and 23 give 17.
  const double middle = std::floor((square.top + square.bottom) / 2.0);
  if (hasLine) {
    ChartMark& line = plan.Add(MarkShape::kLines, kLegend, {{left, middle}, {right, middle}});
    line.look = series;
    line.fills = false;
    line.isData = true;
  }
  if (!hasMarker) return;
  ChartMark& dot = plan.Add(MarkShape::kDots, kLegend, {{std::floor((left + right) / 2), middle}});
  dot.look = series;
  dot.frames = false;
  dot.dot = marker;
}

void AddLegend(ChartLayout& layout, const LegendSample& sample) {
  ChartLegend& legend = layout.settings.legend;
  if (!legend.shown || legend.entries.empty()) return;
  ChartPlan& plan = layout.plan;
  // Measured before the legend adds its own marks, or it would be placed beside itself.
  const Rect chart = BoundsOfMarks(plan, layout.settings, false);
  const int lineHeight = LineHeight(legend.font);
  legend.sampleSize = static_cast<int16_t>(lineHeight - 2);
  LegendRoom room(layout, lineHeight);
  room.PlaceAll();

  const int width = room.Width() + 2 * legend.marginH, height = room.Height() + 2 * legend.marginV;
  PlaceBox(legend, chart, width, height);
  const Rect& box = legend.box;
  plan.legend = box;
  // Added ahead of samples and names, which would be covered otherwise.
  plan.Add(MarkShape::kBox, kLegend,
           {{double(box.left), double(box.top)}, {double(box.right) - 1, double(box.bottom) - 1}});
  for (PlacedEntry& entry : room.Entries()) {
    const int left = box.left + legend.marginH + entry.left;
    const int top = box.top + legend.marginV + entry.top;
    // For a line height of 14 the sample is 12 wide. In front, it ends at left + 12 and the text
    // starts at left + 18. Behind a text 50 wide the entry is 70 wide, the sample starts at left +
    // 57 and the text at left + 1: a gap of 6 either way.
    const int sampleLeft = legend.sampleAfterText ? left + entry.width - lineHeight + 1 : left;
    Rect square;
    SetRect(&square, sampleLeft, top + 1, sampleLeft + legend.sampleSize,
            top + 1 + legend.sampleSize);
    if (entry.entry != kMoreEntries) sample(plan, entry.entry, square);
    entry.text.MoveTo(legend.sampleAfterText ? sampleLeft - kBesideSample - entry.text.Width()
                                             : left + lineHeight + kBesideSample - 2,
                      top);
    plan.AddText(kLegend, std::move(entry.text)).fills = false;
  }
}

}  // namespace zv
