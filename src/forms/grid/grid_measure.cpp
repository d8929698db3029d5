/*
 * Works out how much room a column's cells, its header or the whole list box need, using the fonts
 * and texts that would be drawn. MeasureColumn picks the way by the kind of cell: box and title,
 * possible choices, or the text of the rows. MeasureGrid adds up the widths of the visible
 * columns, and its height is that of the tallest cell, not of all rows together.
 */
#include "forms/grid/grid_measure.h"

#include <algorithm>

#include "forms/grid/cell_kind.h"
#include "forms/grid/form_grid_view.h"
#include "toolbox/controls/text/styled_text_box.h"

namespace zv {
namespace {

constexpr int32_t kArrow = 9, kBoxWidth = 14, kBoxHeight = 16, kMargins = 4;

class TextMeasure {
 public:
  explicit TextMeasure(const GridFont& font) : fBox{.style = StyleOf(font, 0)} {}

  GridSize Of(const VString& text) const {
    GridSize size;
    // The huge area keeps the text from wrapping; an empty text takes no room, not even the height
    // of a line.
    if (!text.IsEmpty())
      fBox.Measure(UniView(text), {0, 0, INT16_MAX, INT16_MAX}, size.width, size.height);
    return size;
  }
  GridSize Of(PView text) const { return Of(VText(text)); }

 private:
  StyledTextBox fBox;
};

GridSize Greater(GridSize a, GridSize b) {
  return {std::max(a.width, b.width), std::max(a.height, b.height)};
}

GridSize SizeOfBoxes(const GridColumn& column, const TextMeasure& measure) {
  if (column.format.checkBoxTitle.IsEmpty()) return {kBoxWidth, kBoxHeight};
  const GridSize title = measure.Of(column.format.checkBoxTitle.View());
  // A title 40 wide and 12 high gives 14 + 40 + 2 = 56 by 16.
  return {kBoxWidth + title.width + 2, std::max(title.height, kBoxHeight)};
}

// All times are as wide as the first one.
GridSize SizeOfTexts(VFormGrid& grid, int32_t column, const TextMeasure& measure) {
  const GridColumn& settings = *grid.Column(column);
  const TypedValue& array = *grid.Rows().Column(column);
  const Counted<VIntlMgr> converter = grid.RetainTextConverter();
  GridSize size;
  VText text;
  for (int32_t row = 1; row <= grid.Rows().Count(); ++row) {
    const TypedValue value = CellValue(settings, array, row);
    WriteCellText(settings, value, *converter, text);
    size = Greater(size, measure.Of(text));
    if (value.type == kZvTime) break;
  }
  return size;
}

}  // namespace

GridSize MeasureColumn(VFormGrid& grid, int32_t column) {
  const GridColumn* settings = grid.Column(column);
  const TypedValue* array = grid.Rows().Column(column);
  if (!settings || !array) return {};
  const CellKind kind = KindOfCells(*settings, array);
  const TextMeasure measure(settings->font);
  GridSize size;
  if (kind == CellKind::kCheckBox) {
    size = SizeOfBoxes(*settings, measure);
  } else if (array->type == kZvBooleanArray) {
    // Cells of a Boolean array show one of a few choices, so measuring those replaces reading the
    // rows.
    for (const PStr<255>& text : ChoicesOfCells(*settings, array))
      size = Greater(size, measure.Of(text.View()));
  } else if (kind != CellKind::kPicture && kind != CellKind::kNothing) {
    size = SizeOfTexts(grid, column, measure);
  }
  // The arrow comes before the margins, so a list without any text still gets 9 + 4 = 13. A text
  // of 50 by 12 with a list ends at 63 by 16.
  if (HasList(kind)) size.width += kArrow;
  if (size.width > 0) size.width += kMargins;
  if (size.height > 0) size.height += kMargins;
  return size;
}

GridSize MeasureHeader(VFormGrid& grid, int32_t column) {
  const GridColumn* settings = grid.Column(column);
  if (!settings) return {};
  const GridHeader& header = settings->header;
  int32_t width = TextMeasure(header.font).Of(HeaderTitle(header).View()).width;
  // Title and picture stand side by side: 40 and 16 with the margins make 60. The height is the
  // view's, even for an empty header.
  width += LoadHeaderPicture(header).width;
  return {width > 0 ? width + kMargins : 0, grid.GridView().GetHeaderHeight()};
}

GridSize MeasureGrid(VFormGrid& grid) {
  const VFormGridView& view = grid.GridView();
  GridSize all;
  for (int32_t column = 1; column <= grid.CountColumns(); ++column) {
    if (!grid.Column(column)->isVisible) continue;
    GridSize size = MeasureColumn(grid, column);
    // Cells 30 wide under a header of 60 make the column count as 60, but not while headers are
    // hidden.
    if (view.AreHeadersVisible())
      size.width = std::max(size.width, MeasureHeader(grid, column).width);
    all.width += size.width;
    all.height = std::max(all.height, size.height);
  }
  all.width += view.GetWidth() - view.GetCellArea().GetWidth();  // the scroll bar
  return all;
}

}  // namespace zv
