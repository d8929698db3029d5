/*
 * Lays a report out as a table of cells, finds places in it, and reads or stores the text that can
 * be edited in a cell. Build has the list or the cross table append widths and cells column by
 * column, with equally many cells in each column, because Measure works out the number of rows
 * from that. CellRect and HitTest then add up widths and heights, so they tell of the report as it
 * was at the last Build. The two functions at the end use the same column and row numbers but go
 * to the report itself, where columns count from 0.
 */
#include "report/builder/column_grid.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "report/builder/builder_commands.h"
#include "report/outputs/report_text.h"
#include "report/run/report_values.h"
#include "resources/report/reports.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

enum LineName : int16_t { kHeadingName = 1, kRecordsName = 2, kTotalName = 4, kGroupName = 5 };
constexpr int32_t kNameRoom = 12, kNameHeight = 20, kAround = 3, kIconHeight = 16;
constexpr int32_t kNarrowestInCrossTable = 90, kNarrowestNames = 70;

std::string NameOfLine(const CQR_Document& report, int32_t row) {
  const int line = QRLineOfRow(report, row);
  const auto name = [](int16_t item) { return TextOf(kReportLineTexts[item]); };
  switch (line) {
    case 0: return {};
    case kQRTitles: return name(kHeadingName);
    case kQRRecords: return name(kRecordsName);
    case kQRTotal: return name(kTotalName);
    default: break;
  }
  const int16_t sorted = report.sortOrder[report.sortOrder.size() - static_cast<size_t>(line)];
  const QRColumn& column = *report.ColumnAt(std::abs(sorted) - 1);
  std::string text = name(kGroupName);
  const size_t place = text.find("%1");
  if (place != text.npos)
    text.replace(place, 2, column.source ? column.source->GetDisplayText() : "?");
  return text;
}

// An empty text takes no room when there are statistics, but counts as one line otherwise. With a
// line height of 12, two statistics without text need 2 * 16 + 3 = 35, and a text with one '\r'
// needs 2 * 12 + 3 = 27.
int32_t HeightOf(const QRGridCell& cell) {
  if (!cell.look) return kNameHeight;
  const int32_t line = QRFont::Of(cell.look->font).LineHeight();
  int32_t lines = 0;
  for (int bit = 0; bit < kQRStatistics; ++bit) lines += cell.statistics >> bit & 1;
  const int32_t texts = static_cast<int32_t>(std::ranges::count(cell.text, '\r')) + 1;
  const int32_t ofText = cell.text.empty() && lines > 0 ? 0 : line * texts;
  return ofText + lines * std::max(line, kIconHeight) + kAround;
}

// What the first record shows there; without records the format.
std::string RecordText(const QRColumn& column, const std::vector<OwnedValue>& samples) {
  return samples.empty() ? column.format : ReportValueText(samples.front(), column.format);
}

}  // namespace

void QRGrid::Build(const QRArea& area, QRSamples& samples) {
  fCells.clear();
  fWidths.clear();
  if (area.report.kind == CQR_Document::kList)
    BuildList(area, samples);
  else
    BuildCrossTable(area);
  Measure();
}

void QRGrid::BuildList(const QRArea& area, QRSamples& samples) {
  const CQR_Document& report = area.report;
  const int32_t rows = QRCountGridRows(report);
  int32_t names = kNarrowestNames;
  for (int32_t row = 0; row < rows; ++row) {
    fCells.push_back({.text = NameOfLine(report, row)});
    names = std::max(names, QRFont::Of({}).WidthOf(fCells.back().text) + kNameRoom);
  }
  fWidths.push_back(names);

  const std::vector<QRColumnFit> fits = FitColumns(report, samples);
  for (int column = 0; column < report.CountColumns(); ++column) {
    const QRColumn& one = *report.ColumnAt(column);
    const QRColumnFit& fit = fits[static_cast<size_t>(column)];
    const std::string source = one.source ? one.source->GetDisplayText() : "?";
    constexpr int32_t kHiddenWidth = 60;
    // A column whose fit has no width still gets 60, so that it can be seen and selected in the
    // grid.
    fWidths.push_back(fit.width > 0 ? fit.width : kHiddenWidth);
    // The source is row 0 and the loop starts at 1, so each column adds exactly as many cells as
    // there are rows.
    fCells.push_back({.text = source});
    for (int32_t row = 1; row < rows; ++row) {
      const int line = QRLineOfRow(report, row);
      QRGridCell cell{.look = report.LookAt(column, line),
                      .isHidden = one.isHidden || report.IsLineHidden(line)};
      bool isNumber = fit.isNumber;
      if (line == kQRTitles) {
        cell.text = one.title;
      } else if (line == kQRRecords) {
        cell.text = RecordText(one, samples.Of(one.source).values);
      } else {
        const QRCell& stored = *report.CellAt(column, report.RowOfLine(line));
        cell.text = stored.text;
        // A text takes the place of the statistics: they are passed on only while it is empty.
        cell.statistics = stored.text.empty() ? stored.statistics : uint8_t{0};
        // In a column of numbers, a cell with words is placed like text.
        isNumber = isNumber && !stored.HasWords();
      }
      cell.placement = QRAlignmentToPlacement(cell.look->font.alignment, isNumber);
      fCells.push_back(std::move(cell));
    }
  }
}

void QRGrid::BuildCrossTable(const QRArea& area) {
  const CQR_Document& report = area.report;
  // The first three entries have to exist, even if they have no source: they stand for the
  // columns, the rows and the data, in this order.
  const auto source = [&](int column) {
    const QRSource& found = report.columns[static_cast<size_t>(column)].source;
    return found ? found->GetDisplayText() : std::string();
  };
  // Column 0 has no width and four empty cells, and each later column starts with an empty cell
  // too. That makes 4 * 4 cells, and the report's cell (0, 0) lies at (1, 1) in the grid.
  fWidths.push_back(0);
  fCells.resize(4);
  for (int column = 0; column < 3; ++column) {
    int32_t width = kNarrowestInCrossTable;
    fCells.push_back({});
    for (int row = 0; row < 3; ++row) {
      const bool isCorner = column == 0 && row == 0, isLast = column == 2 && row == 2;
      // The last cell shows what is stored for column 1, row 2, the cell below the data.
      const QRCell& stored = *report.CellAt(isLast ? 1 : column, row);
      // The look is borrowed from the stored cell, so the grid must be built again once the
      // report's cells have moved or gone.
      QRGridCell cell{.look = isCorner ? nullptr : &stored.look};
      if (column == 1 && row == 0) cell.text = source(0);
      if (column == 0 && row == 1) cell.text = source(1);
      if (column == 1 && row == 1) cell.text = source(2);
      if ((column == 2 && row == 0) || (column == 0 && row == 2)) cell.text = stored.text;
      // The bottom right corner shows statistics only if the cell right of the data and the one
      // below it both have some.
      const bool hasTotals = !isLast || report.CellAt(2, 1)->statistics != 0;
      if (column > 0 && row > 0 && hasTotals) cell.statistics = stored.statistics;
      cell.placement = QRAlignmentToPlacement(stored.look.font.alignment);
      width = std::max(width, QRFont::Of(stored.look.font).WidthOfLines(cell.text) + kNameRoom);
      fCells.push_back(std::move(cell));
    }
    // A width stored with the column goes before the measured one.
    const int16_t own = report.columns[static_cast<size_t>(column)].width;
    fWidths.push_back(own > 0 ? own : width);
  }
}

// Cell i lies in row i % rows: 15 cells and 3 widths make 5 rows, and cell 7 is row 2 of column 1.
// Without cells rows is 0, but then the loop doesn't run and nothing is divided by it.
void QRGrid::Measure() {
  const size_t rows = fCells.size() / std::max<size_t>(fWidths.size(), 1);
  fHeights.assign(rows, 0);
  for (size_t i = 0; i < fCells.size(); ++i)
    fHeights[i % rows] = std::max(fHeights[i % rows], HeightOf(fCells[i]));
  // A first column without width tells a cross table, as the names of a list are at least 70 wide.
  // Its row 0 would otherwise keep the height of its empty cells, 20.
  if (!fWidths.empty() && fWidths[0] == 0 && rows > 0) fHeights[0] = 0;
}

VRect QRGrid::CellRect(int32_t column, int32_t row) const {
  // Places outside the grid give an empty rectangle, also the -1 with which HitTest says nothing.
  if (column < 0 || column >= CountColumns() || row < 0 || row >= CountRows()) return {};
  return {std::accumulate(fWidths.begin(), fWidths.begin() + column, 0),
          std::accumulate(fHeights.begin(), fHeights.begin() + row, 0),
          fWidths[static_cast<size_t>(column)], fHeights[static_cast<size_t>(row)]};
}

int32_t QRGrid::Width() const { return std::accumulate(fWidths.begin(), fWidths.end(), 0); }
int32_t QRGrid::Height() const { return std::accumulate(fHeights.begin(), fHeights.end(), 0); }

QRGrid::Hit QRGrid::HitTest(int32_t x, int32_t y) const {
  constexpr int32_t kEdge = 3;
  Hit hit;
  if (x < 0 || y < 0) return hit;
  int32_t left = 0;
  for (int32_t column = 0; column < CountColumns(); ++column) {
    const int32_t right = left + fWidths[static_cast<size_t>(column)];
    // An edge reaches 3 to both sides, so the last one can be hit where there is no column any
    // more. The edge of column 0 can't be moved. If two are in reach the later one wins: with
    // edges at 100 and 104, x = 102 gives the one at 104.
    if (column > 0 && std::abs(x - right) <= kEdge && y < Height()) hit.edge = column;
    // The right end belongs to the next column, so a column of width 0 is never hit.
    if (x >= left && x < right) hit.column = column;
    left = right;
  }
  int32_t top = 0;
  for (int32_t row = 0; row < CountRows(); ++row) {
    const int32_t bottom = top + fHeights[static_cast<size_t>(row)];
    if (y >= top && y < bottom) hit.row = row;
    top = bottom;
  }
  return hit;
}

// --- Texts ---

bool QRGetCellText(const QRArea& area, int32_t column, int32_t row, std::string& text) {
  const CQR_Document& report = area.report;
  if (column < 1 || row < 1) return false;
  if (report.kind == CQR_Document::kCrossTable) {
    // These are the two cells whose stored text BuildCrossTable shows, counted from 1 here.
    const bool isTitle = (column == 3 && row == 1) || (column == 1 && row == 3);
    if (isTitle) text = report.CellAt(column - 1, row - 1)->text;
    return isTitle;
  }
  const QRColumn* found = report.ColumnAt(column - 1);
  if (!found) return false;
  const int line = QRLineOfRow(report, row);
  if (line == kQRTitles) {
    text = found->title;
  } else if (line == kQRRecords) {
    // Formats that have numbers are chosen from the menu, also for formulas, whose type is unknown.
    const uint8_t type = found->source ? found->source->GetValueType() : uint8_t{kZvUndefined};
    const bool isNumbered =
        found->format.size() == 1 && static_cast<uint8_t>(found->format.front()) < ' ';
    // Numbered formats and those of dates, times and pictures can't be typed. The cell then has
    // nothing to edit, and the caller's text stays as it was.
    const bool isTyped = !isNumbered && type != kZvDate && type != kZvTime && !IsPictureType(type);
    if (isTyped) text = found->format;
    return isTyped;
  } else {
    text = report.CellAt(column - 1, report.RowOfLine(line))->text;
  }
  return true;
}

// Chooses by line just as QRGetCellText does. The place isn't tested here, so it should be one for
// which that function returned true.
void QRSetCellText(QRArea& area, int32_t column, int32_t row, std::string_view text) {
  const CQR_Document& report = area.report;
  if (report.kind == CQR_Document::kCrossTable)
    return QRAreaSetCellText(area, column - 1, row - 1, text);
  const int line = QRLineOfRow(report, row);
  if (line == kQRTitles)
    QRAreaSetColumnTitle(area, column - 1, text);
  else if (line == kQRRecords)
    QRAreaSetColumnFormat(area, column - 1, text);
  else
    QRAreaSetCellText(area, column - 1, report.RowOfLine(line), text);
}

}  // namespace zv
