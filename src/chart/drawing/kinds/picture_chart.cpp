/*
 * Puts a picture mark in each box that ColumnsOf works out, so the arrangement of the columns is
 * shared with the column code. What is added here is the shape, the numbers that tie a mark to its
 * value, and the choice of an outline. The legend sample is an ordinary box whose shape is changed
 * afterwards.
 */
#include "chart/drawing/kinds/picture_chart.h"

#include "chart/drawing/kinds/column_chart.h"
#include "chart/drawing/plot/legend.h"

namespace zv {

std::span<const KindOption> PictureChart::Options() const {
  // Static, because the span that is returned points into this table after the call has ended.
  static constexpr KindOption kOptions[] = {
      {"vHoriz", 4, 1, 0, 0, 1},    {"vStack", 5, 1, 0, 0, 2},    {"vOver", 6, 2, 0, 0, 100},
      {"vGap", 8, 2, 25, 0, 100},   {"vLiAlign", 10, 1, 1, 0, 2}, {"", 11, 1, 2, 0, 2},
      {"vLiHoriz", 12, 1, 0, 0, 2}, {"vLiVert", 13, 1, 1, 0, 2},
  };
  return kOptions;
}

void PictureChart::AddMarks(const CategoryPlot& plot) const {
  constexpr double kTooThin = 4;
  for (const ColumnBox& column : ColumnsOf(plot)) {
    const auto number = static_cast<int16_t>(column.series + 1);
    ChartMark& mark =
        plot.layout.plan.Add(MarkShape::kPicture, {kSeriesPart, number}, {column.from, column.to});
    mark.category = static_cast<int32_t>(column.category + 1);
    mark.series = number;
    // Only the width counts: a column 3.5 wide goes without a frame however tall it is, as the
    // outline would take up much of it.
    mark.frames = column.to.h - column.from.h >= kTooThin;
  }
}

void PictureChart::AddSample(const ChartLayout&, ChartPlan& plan, size_t entry,
                             const Rect& square) const {
  AddBoxSample(plan, entry, square);
  // Changes the mark that AddBoxSample has just added, so nothing may be added to the plan between
  // the two lines.
  plan.marks.back().shape = MarkShape::kPicture;
}

}  // namespace zv
