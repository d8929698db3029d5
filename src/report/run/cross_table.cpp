/*
 * Groups the records of a table by two of their values at once and writes statistics of a third as
 * a grid. One walk through the records fills the heads, cells and totals, which stay in maps
 * sorted by key. The lines are built from these and measured as a whole, so the output gets
 * nothing until reading is complete. The report's own cells serve as patterns for looks, headings
 * and the choice of statistics.
 */
#include <algorithm>
#include <bit>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/base/bytes.h"
#include "report/outputs/report_text.h"
#include "report/run/report_lines.h"
#include "report/run/report_rows.h"
#include "report/run/report_values.h"
#include "resources/report/reports.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_keys.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// A limit for column heads times row heads, whether or not a pair has records, because every line
// gets a cell for every column head: 500 by 500 still passes, 501 by 500 does not.
constexpr int64_t kMostCells = 250'000;
constexpr int32_t kNarrowest = 40, kWidest = 240, kAround = 14;

// Columns of the report, and rows of their cells. The sources are those of the columns.
enum Place : uint8_t { kColumnHeads = 0, kRowHeads = 1, kData = 2 };

// Keys that are equal where the values are, and compare byte by byte as these do.
std::string KeyOf(const TypedValue& value) {
  // The keys also set the order of the heads. An empty text goes on to the default below and gets
  // the empty key, which sorts before the others.
  if (const std::string_view text = ValueText(value); !text.empty()) return TextGroupKey(text);
  double number = 0;
  int64_t rest = 0;  // of a whole number that no real can hold
  switch (value.type) {
    case kZvDate:
      // 15 March 2024 becomes 20240315, which compares by year, month and day.
      number = (value.date.year * 100.0 + value.date.month) * 100 + value.date.day;
      break;
    case kZvTime: number = value.time; break;
    case kZvBoolean: number = value.boolean != 0; break;
    case kZvReal: number = MeantNumber(value.real); break;
    case kZvInteger:
    case kZvLongint: number = ValueToReal(value); break;
    case kZvInteger64:
      number = ValueToReal(value);
      // Beyond 2^53 neighbours can share a real: 2^53 + 1 becomes 2^53 with a rest of 1. Without
      // the rest both would fall under one head.
      rest = value.integer64 - int64::FromReal(number);
      break;
    default: return {};
  }
  constexpr uint64_t kSign = uint64_t{1} << 63;
  const auto bits = std::bit_cast<uint64_t>(number + 0.0);  // one zero
  ByteWriter bytes;
  // Unchanged, the bits of negative reals would sort behind the positive ones, and backwards.
  // After this step -2 starts with 3FFF, -1 with 400F and 1 with BFF0. The order holds only with
  // the high byte first.
  bytes.U64(bits & kSign ? ~bits : bits | kSign);
  bytes.U16(static_cast<uint16_t>(rest + 0x8000));
  return std::string(bytes.View());
}

struct Head {
  std::string text;
  QRStatisticsOf totals;  // of its whole row or column
};
using Heads = std::map<std::string, Head>;

class CrossTable {
 public:
  explicit CrossTable(const ReportJob& job) : fJob(job), fReport(job.report) {}

  ReportOutcome Write();

 private:
  ReportOutcome Read();
  Head& HeadOf(Heads& heads, const std::string& key, const TypedValue& value, Place place) const;

  const QRCell& CellOf(int column, int row) const { return *fReport.CellAt(column, row); }
  // Without a statistic in this cell the column of row totals is left out of titles, rows and
  // total line alike, which keeps the lines equally long.
  bool HasRowTotals() const { return CellOf(2, 1).statistics != 0; }
  bool HasColumnTotals() const { return CellOf(1, 2).statistics != 0; }
  QRLineCell TextCell(std::string text, const QRCell& cell, bool isNumber = false) const;
  QRLineCell ValueCell(const QRStatisticsOf& values, const QRCell& cell) const;

  QRLine TitleLine() const;
  QRLine RowLine(const std::string& key, const Head& head) const;
  QRLine TotalLine() const;
  std::vector<int16_t> Widths(const std::vector<QRLine>& lines) const;

  const ReportJob& fJob;
  const CQR_Document& fReport;
  Heads fColumns, fRows;
  std::map<std::pair<std::string, std::string>, QRStatisticsOf> fCells;  // by row and column
  QRStatisticsOf fAll;
};

// The text comes from the first record with this key; later values with an equal key don't change
// it. The reference stays good while heads are added, since a map doesn't move its entries.
Head& CrossTable::HeadOf(Heads& heads, const std::string& key, const TypedValue& value,
                         Place place) const {
  const auto [entry, isNew] = heads.try_emplace(key);
  if (isNew) entry->second.text = fJob.TextOf(value, fReport.ColumnAt(place)->format);
  return entry->second;
}

// Totals are those of the records: an average of averages would be wrong.
ReportOutcome CrossTable::Read() {
  const ReportProgress progress(fJob);
  ReportRows rows(fJob.state, {fReport.columns[kColumnHeads].source,
                               fReport.columns[kRowHeads].source, fReport.columns[kData].source});
  while (rows.Next()) {
    const TypedValue &column = rows.Value(kColumnHeads), &row = rows.Value(kRowHeads),
                     &data = rows.Value(kData);
    const std::string columnKey = KeyOf(column), rowKey = KeyOf(row);
    // Each record is added four times, as averages can't be put together from cells: with 1, 2 and
    // 3 in one cell and 9 in another, the averages 2 and 9 would give 5.5, the records 15 / 4 =
    // 3.75.
    HeadOf(fColumns, columnKey, column, kColumnHeads).totals.Add(data);
    HeadOf(fRows, rowKey, row, kRowHeads).totals.Add(data);
    fCells[{rowKey, columnKey}].Add(data);
    fAll.Add(data);
    if (std::ssize(fColumns) * std::ssize(fRows) > kMostCells) {
      Alert(kTooManyCellsText);
      return ReportOutcome::kFailed;
    }
    if (!progress.Update(rows.Position(), rows.Count())) return ReportOutcome::kStopped;
  }
  return rows.HasFailed() ? ReportOutcome::kFailed : ReportOutcome::kComplete;
}

QRLineCell CrossTable::TextCell(std::string text, const QRCell& cell, bool isNumber) const {
  return {.text = std::move(text),
          .look = &cell.look,
          .placement = QRAlignmentToPlacement(cell.look.font.alignment, isNumber)};
}

QRLineCell CrossTable::ValueCell(const QRStatisticsOf& values, const QRCell& cell) const {
  QRLineCell value =
      TextCell(fJob.TextOf(values, cell.statistics, fReport.columns[kData].format), cell, true);
  // Several statistics in one cell make a text that can't pass for one number, though it is still
  // placed like one.
  value.isNumber = std::popcount(cell.statistics) < 2;
  return value;
}

QRLine CrossTable::TitleLine() const {
  QRLine line{.code = kQRTitles};
  line.cells.push_back(TextCell({}, CellOf(0, 1)));
  for (const auto& [key, head] : fColumns)
    line.cells.push_back(TextCell(head.text, CellOf(1, 0), true));
  if (HasRowTotals())
    line.cells.push_back(TextCell(QRReplaceMarks(CellOf(2, 0).text), CellOf(2, 0), true));
  return line;
}

QRLine CrossTable::RowLine(const std::string& key, const Head& head) const {
  QRLine line;
  line.cells.push_back(TextCell(head.text, CellOf(0, 1)));
  for (const auto& [column, unused] : fColumns) {
    const auto cell = fCells.find({key, column});
    line.cells.push_back(cell == fCells.end() ? TextCell({}, CellOf(1, 1))
                                              : ValueCell(cell->second, CellOf(1, 1)));
  }
  if (HasRowTotals()) line.cells.push_back(ValueCell(head.totals, CellOf(2, 1)));
  return line;
}

QRLine CrossTable::TotalLine() const {
  QRLine line{.code = kQRTotal};
  line.cells.push_back(TextCell(QRReplaceMarks(CellOf(0, 2).text), CellOf(0, 2)));
  for (const auto& [key, head] : fColumns)
    line.cells.push_back(ValueCell(head.totals, CellOf(1, 2)));
  if (HasRowTotals()) line.cells.push_back(ValueCell(fAll, CellOf(1, 2)));
  return line;
}

// The report has three: of the heads, of the data and of the totals.
std::vector<int16_t> CrossTable::Widths(const std::vector<QRLine>& lines) const {
  const size_t count = lines.front().cells.size();
  std::vector<int32_t> fitting(fReport.columns.size(), kNarrowest);
  // With five column heads and row totals there are seven cells: cell 0 is part 0, cells 1 to 5
  // share part 1 and cell 6 is part 2. Sharing gives the data columns one width, that of the
  // widest.
  const auto partOf = [&](size_t column) -> size_t {
    if (column == 0) return 0;
    return HasRowTotals() && column == count - 1 ? 2 : 1;
  };
  for (const QRLine& line : lines) {
    for (size_t column = 0; column < count; ++column) {
      const QRLineCell& cell = line.cells[column];
      int32_t& width = fitting[partOf(column)];
      width = std::max(width, QRFont::Of(cell.look->font).WidthOfLines(cell.text) + kAround);
    }
  }
  std::vector<int16_t> widths;
  for (size_t column = 0; column < count; ++column) {
    const size_t part = partOf(column);
    const int16_t own = fReport.columns[part].width;
    // A width set in the report is taken as it is. An automatic one keeps to the limits: a text 10
    // wide needs 24 and gets 40, one 300 wide needs 314 and gets 240.
    widths.push_back(own > 0 ? own : static_cast<int16_t>(std::min(fitting[part], kWidest)));
  }
  return widths;
}

// The titles go to the output with the table, so the loop starts behind them. Without records the
// table still begins, and the total line follows where it is chosen.
ReportOutcome CrossTable::Write() {
  if (const ReportOutcome read = Read(); read != ReportOutcome::kComplete) return read;
  std::vector<QRLine> lines{TitleLine()};
  for (const auto& [key, head] : fRows) lines.push_back(RowLine(key, head));
  if (HasColumnTotals()) lines.push_back(TotalLine());
  bool isOdd = false;
  const QRTable table{.report = &fReport, .widths = Widths(lines), .titles = lines.front()};
  if (!fJob.output.Begin(table)) return ReportOutcome::kStopped;
  for (size_t i = 1; i < lines.size(); ++i) {
    if (lines[i].code == kQRRecords) lines[i].isOdd = std::exchange(isOdd, !isOdd);
    if (!fJob.output.Write(lines[i])) return ReportOutcome::kStopped;
  }
  return ReportOutcome::kComplete;
}

}  // namespace

ReportOutcome WriteCrossTable(const ReportJob& job) { return CrossTable(job).Write(); }

}  // namespace zv
