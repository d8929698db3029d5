/*
 * Writes a list of records with lines of totals for its groups. The columns are measured first,
 * then the table is sorted, and a single walk compares each record with the groups that are open.
 * Where a value differs, the totals of the groups that end are written from the inside out, and
 * these groups begin again with the new record. The record is then added to the statistics and
 * written, and the overall total closes the list. Shown columns, their statistics and their last
 * texts share one index, that of fShown.
 */
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

#include "data/records/sorted_meanwhile.h"
#include "forms/print/printed_groups.h"
#include "lang/interp/process/error_dialogs.h"
#include "report/outputs/report_text.h"
#include "report/run/column_fit.h"
#include "report/run/report_lines.h"
#include "report/run/report_rows.h"
#include "report/run/report_values.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// The number gives the column plus one, and its sign the direction: 3 sorts the column with index
// 2 upwards, -3 sorts it downwards. A column that is missing or whose source is lost gives no
// criterion.
std::optional<SortCriterion> CriterionOf(const CQR_Document& report, int16_t sorted) {
  const QRColumn* column = report.ColumnAt(std::abs(sorted) - 1);
  if (!column || !column->source || column->source->IsLost()) return {};
  SortCriterion criterion{.ascending = sorted > 0};
  const FieldPlace place = column->source->GetField();
  // The server has no order for long texts.
  if (place && !IsHandleField(place.definition.Field(place.field).type)) {
    const auto table = static_cast<int16_t>(place.definition->number);
    criterion.field = place.field;
    criterion.fieldTable = table == report.table ? int16_t{0} : table;
  } else {
    criterion.formula = CopyHandleErr(column->source->GetTokens());
    if (!criterion.formula) return {};
  }
  return criterion;
}

std::vector<SortCriterion> CriteriaOf(const CQR_Document& report) {
  std::vector<SortCriterion> criteria;
  for (const int16_t sorted : report.sortOrder)
    if (auto criterion = CriterionOf(report, sorted)) criteria.push_back(std::move(*criterion));
  return criteria;
}

// One walk through the records. Group 0 is the outermost one; the total counts as one behind the
// innermost, whose line comes last.
class ListLines {
 public:
  explicit ListLines(const ReportJob& job);

  ReportOutcome Write();

 private:
  struct Group {
    int column = 0;
    OwnedValue value;
    std::string text;
    std::vector<QRStatisticsOf> statistics;  // of the columns that show
  };

  std::vector<QRSource> Sources() const;
  QRLine TitleLine() const;
  size_t FirstChangedGroup(const ReportRows& rows) const;
  void BeginGroups(size_t first, const ReportRows& rows);
  bool EndGroups(size_t first);
  bool HasTotals(int row) const;
  bool WriteTotals(const Group& group, int row, int16_t code);
  void Count(const ReportRows& rows);
  bool WriteRecord(const ReportRows& rows, size_t changedGroup);
  size_t GroupOf(int column) const;

  const ReportJob& fJob;
  const CQR_Document& fReport;
  // Its initializer uses fJob, so it must stay declared behind it. The constructor already shows
  // progress through it while measuring.
  const ReportProgress fProgress{fJob};
  std::vector<QRColumnFit> fFits;
  bool fIsStopped;          // while they were measured
  int16_t fError;           // then, of the server
  std::vector<int> fShown;  // columns
  std::vector<Group> fGroups;
  Group fTotal;
  std::vector<std::string> fLastTexts;  // of the columns that show
  int32_t fRecords = 0;
};

// The samples end with the constructor, which can't answer with an outcome, so a stop or an error
// met while measuring is kept for Write.
ListLines::ListLines(const ReportJob& job) : fJob(job), fReport(job.report) {
  QRSamples samples(
      [this](int32_t record, int32_t records) { return fProgress.Update(record, records); });
  fFits = FitColumns(fReport, samples);
  fIsStopped = samples.IsStopped();
  fError = samples.GetError();
  for (int column = 0; column < fReport.CountColumns(); ++column)
    if (!fReport.ColumnAt(column)->isHidden) fShown.push_back(column);
  fGroups.resize(static_cast<size_t>(fReport.CountGroups()));
  // Groups are the first entries of sortOrder, so sorting by that order brings the records of a
  // group together, outermost group first.
  for (size_t i = 0; i < fGroups.size(); ++i)
    fGroups[i].column = std::abs(fReport.sortOrder[i]) - 1;
  for (const int column : fShown)
    fTotal.statistics.emplace_back(fFits[static_cast<size_t>(column)].isNumber);
  fLastTexts.resize(fShown.size());
}

// Hidden columns count only where records are grouped by them.
std::vector<QRSource> ListLines::Sources() const {
  std::vector<QRSource> sources;
  for (int column = 0; column < fReport.CountColumns(); ++column) {
    const bool isRead =
        !fReport.ColumnAt(column)->isHidden ||
        std::ranges::any_of(fGroups, [&](const Group& group) { return group.column == column; });
    // Values are fetched by the column's index later, so a column that isn't read must keep its
    // place; its null source gives an undefined value.
    sources.push_back(isRead ? fReport.ColumnAt(column)->source : nullptr);
  }
  return sources;
}

QRLine ListLines::TitleLine() const {
  QRLine line{.code = kQRTitles};
  if (fReport.IsLineHidden(kQRTitles)) return line;
  for (const int shown : fShown) {
    const QRColumn& column = *fReport.ColumnAt(shown);
    const bool isLost = !column.source || column.source->IsLost();
    line.cells.push_back(
        {.text = isLost ? "?" : QRReplaceMarks(column.title),
         .look = &column.titleLook,
         .placement = QRAlignmentToPlacement(column.titleLook.font.alignment,
                                             fFits[static_cast<size_t>(shown)].isNumber)});
  }
  return line;
}

// With groups by country and city, a new country gives 0, a new city in the same country 1, and no
// change 2. Groups inside the first changed one aren't compared: the same city name under another
// country begins anew.
size_t ListLines::FirstChangedGroup(const ReportRows& rows) const {
  size_t group = 0;
  while (group < fGroups.size() &&
         IsSameGroup(fGroups[group].value, rows.Value(static_cast<size_t>(fGroups[group].column))))
    ++group;
  return group;
}

void ListLines::BeginGroups(size_t first, const ReportRows& rows) {
  for (size_t i = first; i < fGroups.size(); ++i) {
    Group& group = fGroups[i];
    const TypedValue& value = rows.Value(static_cast<size_t>(group.column));
    // A copy, because the row's value is replaced when the walk goes on, while the next record
    // must be compared with this one.
    group.value = OwnedValue::CopyOf(value);
    group.text = fJob.TextOf(value, fReport.ColumnAt(group.column)->format);
    group.statistics.assign(fShown.size(), QRStatisticsOf());
  }
}

bool ListLines::EndGroups(size_t first) {
  // The rows of totals count from the inside: of three groups, group 2 has row 0 and group 0 has
  // row 2. When first equals the number of groups, none has ended and nothing is written.
  for (size_t i = fGroups.size(); i-- > first;) {
    const auto row = static_cast<int>(fGroups.size() - 1 - i);
    if (!WriteTotals(fGroups[i], row, static_cast<int16_t>(row + kQRFirstGroup))) return false;
  }
  return true;
}

// One in which nothing could stand is no line.
bool ListLines::HasTotals(int row) const {
  return std::ranges::any_of(fShown, [&](int column) {
    const QRCell& cell = *fReport.CellAt(column, row);
    return !cell.text.empty() || cell.statistics != 0 || cell.spacing != kQRNoSpace;
  });
}

bool ListLines::WriteTotals(const Group& group, int row, int16_t code) {
  if (fReport.IsLineHidden(code) || !HasTotals(row)) return true;
  QRLine line{.code = code};
  // The spacing is taken from column 0 even when that column is hidden.
  if (const QRCell* first = fReport.CellAt(0, row)) line.spacing = first->spacing;
  for (size_t i = 0; i < fShown.size(); ++i) {
    const QRColumn& column = *fReport.ColumnAt(fShown[i]);
    const QRCell& cell = *fReport.CellAt(fShown[i], row);
    const bool hasText = !cell.text.empty();
    const bool isNumber = !cell.HasWords() && fFits[static_cast<size_t>(fShown[i])].isNumber;
    line.cells.push_back(
        {.text = hasText ? QRReplaceMarks(cell.text, group.text)
                         : fJob.TextOf(group.statistics[i], cell.statistics, column.format),
         .look = &cell.look,
         .placement = QRAlignmentToPlacement(cell.look.font.alignment, isNumber),
         .isNumber = isNumber && std::popcount(cell.statistics) < 2});
  }
  return fJob.output.Write(line);
}

void ListLines::Count(const ReportRows& rows) {
  for (size_t i = 0; i < fShown.size(); ++i) {
    const TypedValue& value = rows.Value(static_cast<size_t>(fShown[i]));
    const QRColumn& column = *fReport.ColumnAt(fShown[i]);
    // With two groups, group 1 looks at row 0, group 0 at row 1 and the total at row 2. Where the
    // cell has no statistic, the value isn't added.
    const auto isWanted = [&](size_t row) { return column.cells[row].statistics != 0; };
    for (size_t group = 0; group < fGroups.size(); ++group)
      if (isWanted(fGroups.size() - 1 - group)) fGroups[group].statistics[i].Add(value);
    if (isWanted(fGroups.size())) fTotal.statistics[i].Add(value);
  }
}

// Behind the innermost one: it is none's.
size_t ListLines::GroupOf(int column) const {
  return static_cast<size_t>(std::ranges::find(fGroups, column, &Group::column) - fGroups.begin());
}

bool ListLines::WriteRecord(const ReportRows& rows, size_t changedGroup) {
  if (fReport.IsLineHidden(kQRRecords)) return true;
  QRLine line{.isOdd = fRecords++ % 2 != 0};
  line.cells.reserve(fShown.size());
  for (size_t i = 0; i < fShown.size(); ++i) {
    const QRColumn& column = *fReport.ColumnAt(fShown[i]);
    const TypedValue& value = rows.Value(static_cast<size_t>(fShown[i]));
    QRLineCell& cell = line.cells.emplace_back();
    cell.look = &column.recordLook;
    cell.isNumber = fFits[static_cast<size_t>(fShown[i])].isNumber;
    cell.placement = QRAlignmentToPlacement(column.recordLook.font.alignment,
                                            fFits[static_cast<size_t>(fShown[i])].isNumber);
    // A picture travels as a copy of its own, with the format in place of a text, and isn't
    // compared with the one before.
    if (IsPictureType(value.type)) {
      cell.picture = std::make_shared<OwnedValue>(OwnedValue::CopyOf(value));
      cell.text = column.format;
      continue;
    }
    cell.text = fJob.TextOf(value, column.format);
    // Take two groups and an ungrouped column, for which GroupOf gives 2. When group 1 changes,
    // the column of group 0 is marked as repeated and the other two show. When no group changes,
    // both group columns are marked, and the ungrouped one only if its text equals the last.
    if (column.repeats) continue;
    // A new group shows it again, unless that lies inside the column's own.
    cell.isRepeated = changedGroup > GroupOf(fShown[i]) ||
                      (changedGroup == fGroups.size() && cell.text == fLastTexts[i]);
    fLastTexts[i] = cell.text;
  }
  return fJob.output.Write(line);
}

ReportOutcome ListLines::Write() {
  if (fIsStopped) return ReportOutcome::kStopped;
  if (fError != 0) {
    ReportError(kReportNotWritten, fError);
    return ReportOutcome::kFailed;
  }
  QRTable table{.report = &fReport, .titles = TitleLine()};
  for (const int shown : fShown) table.widths.push_back(fFits[static_cast<size_t>(shown)].width);
  // Must come before the walk, as groups are found by comparing neighbours: unsorted, the same
  // group could end and begin several times. Declared before the rows, it also outlives them.
  const SortedMeanwhile sorted(fJob.state, CriteriaOf(fReport));
  if (!sorted.IsSorted()) return ReportOutcome::kStopped;
  if (!fJob.output.Begin(table)) return ReportOutcome::kStopped;

  ReportRows rows(fJob.state, Sources());
  bool hasBegun = false;  // records that others have deleted are passed over
  for (; rows.Next(); hasBegun = true) {
    const size_t changed = hasBegun ? FirstChangedGroup(rows) : 0;
    // The order of these steps matters. BeginGroups overwrites the texts and statistics that
    // EndGroups still has to write, and it would wipe this record from the new groups if Count
    // came first.
    if (hasBegun && !EndGroups(changed)) return ReportOutcome::kStopped;
    BeginGroups(changed, rows);
    Count(rows);
    if (!WriteRecord(rows, changed) || !fProgress.Update(rows.Position(), rows.Count()))
      return ReportOutcome::kStopped;
  }
  // Next answers false at the end and after an error alike; totals of a broken walk would lack
  // records, so none are written.
  if (rows.HasFailed()) return ReportOutcome::kFailed;
  // Without records there are no groups to end, but the overall total still gets its line unless
  // that is hidden or empty.
  const bool isWritten =
      (!hasBegun || EndGroups(0)) && WriteTotals(fTotal, fReport.CountRows() - 1, kQRTotal);
  return isWritten ? ReportOutcome::kComplete : ReportOutcome::kStopped;
}

}  // namespace

ReportOutcome WriteListReport(const ReportJob& job) { return ListLines(job).Write(); }

}  // namespace zv
