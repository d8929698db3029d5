/*
 * Builds a report from the form in which a table's records are listed, and changes it as a whole:
 * adds fields, groups by columns and switches between list and cross table. ColumnsOfList takes
 * fields, formats and paper from the form; FitToPaper then narrows what is too wide. Functions
 * that take a QRArea change its report in place and call Changed when they are done. Columns are
 * passed from 0, but the sort order holds them from 1, negative for descending, and selections
 * count them from 1 too.
 */
#include "report/builder/new_report.h"

#include <algorithm>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include "data/records/form_settings.h"
#include "data/records/table_state.h"
#include "data/structure/form_reference.h"
#include "data/structure/relation_paths.h"
#include "forms/model/records/form_record.h"
#include "forms/print/print_totals.h"
#include "forms/print/printing_context.h"
#include "lang/values/value_kinds.h"
#include "report/builder/builder_commands.h"
#include "report/outputs/page_output.h"
#include "report/run/column_fit.h"
#include "resources/report/reports.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/printing/stored_print_record.h"

namespace zv {
namespace {

// What the form shows of each record, from the left; also of those that it leads to.
std::vector<const FieldObjectRecord*> FieldsOfForm(VPrintingFormContext& form, int16_t table) {
  // The result points into the records of the form, so the form must stay loaded while it is used.
  std::vector<const FieldObjectRecord*> fields;
  for (FormObjectRecord& record : form.CurrentChain()) {
    const FieldObjectRecord* field = AsFieldRecord(&record);
    if (!field || field->isHidden || field->field <= 0) continue;
    // A table of 0 means the form's own. Fields of other tables count only if a path of relations
    // leads there.
    const bool isOwn = field->table == 0 || field->table == table;
    if (isOwn || !FindRelationPath(table, field->table).empty()) fields.push_back(field);
  }
  // Objects with the same left edge stay in the order that they have in the form.
  std::ranges::stable_sort(fields, {},
                           [](const FieldObjectRecord* one) { return one->bounds.left; });
  return fields;
}

// The settings of the form become those of the job; what others have set there stays.
std::string PaperOfForm(VPrintingFormContext& form) {
  // The job's print record is shared, so it is only borrowed here: saved, overwritten with the
  // form's settings, read and put back.
  const PrintRecord before = GetJobPrintRecord();
  FormRecord entry;
  form.GetFormProperties(entry);
  LoadFormPrintSettings(entry);
  const OwnedHandle stored = PrintRecordBuildStored(GetJobPrintRecord());
  // Must come after the stored record is built, which reads the job's record.
  GetJobPrintRecord() = before;
  return stored ? std::string(*stored.get(), static_cast<size_t>(GetHandleSize(stored.get())))
                : std::string();
}

// `isNumber`: what its values are. Those of formulas tell nothing else.
bool IsSummed(const QRColumn& column, bool isNumber) {
  if (!column.source || column.source->IsLost()) return false;
  const FieldPlace place = column.source->GetField();
  if (!place) return isNumber;
  const FieldRecord& field = place.definition.Field(place.field);
  // Numbers that lead to other records or are unique tell records apart, so a total of them would
  // mean nothing.
  return IsNumericField(field.type) && !field.HasRelation() && !(field.attributes & kFieldUnique);
}

// Needs a report that is a cross table already, as the cells are used without a check. Cells are
// given by column, then row. Index 0 holds the headings and 2 the totals, so (2, 1) is the total
// of a row and (1, 2) that of a column.
void BeginCrossTable(CQR_Document& report) {
  report.CellAt(2, 0)->text = report.CellAt(0, 2)->text = TextOf(kReportTotalText);
  for (const auto& [column, row] : {std::pair{1, 1}, {2, 1}, {1, 2}})
    report.CellAt(column, row)->statistics = kQRSum;
  for (const auto& [column, row] : {std::pair{1, 0}, {0, 1}, {2, 0}, {0, 2}})
    report.CellAt(column, row)->look.font.style = kFaceBold;
}

// Answers the first column that shows the field itself, or -1. Formulas don't count, even if they
// use the field.
int FindColumn(const CQR_Document& report, const FieldPlace& field) {
  for (int column = 0; column < report.CountColumns(); ++column) {
    const QRSource& source = report.ColumnAt(column)->source;
    const FieldPlace place = source ? source->GetField() : FieldPlace();
    if (place && place.definition == field.definition && place.field == field.field) return column;
  }
  return -1;
}

bool MakesGroup(const CQR_Document& report, int column) {
  return std::ranges::any_of(report.sortOrder,
                             [=](int16_t sorted) { return std::abs(sorted) == column + 1; });
}

void SelectColumn(QRArea& area, int column) {
  QRAreaSetSelection(area, {column + 1, 0, column + 1, QRCountGridRows(area.report) - 1});
}

// Automatic columns are as wide as their headings and values.
CQR_Document ColumnsOfList(int16_t table) {
  CQR_Document report(table);
  report.footer.texts[1] = "<Page>";
  const TableState* state = StateOfTable(table);
  VPrintingFormContext form(GetTable(table));
  // Without a usable output form the report has no columns, but it keeps its page number in the
  // footer.
  if (!state || !state->forms || !form.LoadForm(state->forms->outputForm)) return report;
  for (const FieldObjectRecord* field : FieldsOfForm(form, table)) {
    QRSource source =
        CQR_Data_Ref::FromField(table, field->table == 0 ? table : field->table, field->field);
    if (!source || source->IsLost()) continue;
    const bool isBoolean = source->GetValueType() == kZvBoolean;  // a check box there, a word here
    report.InsertColumn(report.CountColumns(), std::move(source));
    // Works on the last column, which is the one just inserted at the end.
    if (!isBoolean) report.columns.back().format = field->format.View();
  }
  report.print = PaperOfForm(form);
  return report;
}

int32_t SumOf(const std::vector<int32_t>& widths) {
  return std::accumulate(widths.begin(), widths.end(), 0);
}

std::vector<int32_t> WidthsOf(const CQR_Document& report, QRSamples& samples) {
  std::vector<int32_t> widths;
  for (const QRColumnFit& fit : FitColumns(report, samples)) widths.push_back(fit.width);
  return widths;
}

bool FitsPaper(const CQR_Document& report, QRSamples& samples) {
  return SumOf(WidthsOf(report, samples)) <= GetReportPageWidth(report);
}

// What columns can't do without. Texts and titles wrap; numbers and dates don't.
std::vector<int32_t> LeastWidthsOf(CQR_Document report, QRSamples& samples) {
  // The report is a copy, so hiding titles and making widths automatic doesn't touch the caller's.
  for (QRColumn& column : report.columns) {
    column.hidesTitle = true;
    column.width = 0;
  }
  std::vector<int32_t> widths = WidthsOf(report, samples);
  for (size_t i = 0; i < widths.size(); ++i) {
    const uint8_t type = samples.TypeOf(report.columns[i].source);
    // With 0 a column sets no limit of its own, and FitToPaper can narrow it down to kLeast.
    if (!IsAnyNumber(type) && type != kZvDate) widths[i] = 0;
  }
  return widths;
}

// The widest columns get narrower until all stand side by side. With too many of them the report
// goes on on further sheets.
void FitToPaper(CQR_Document& report, QRSamples& samples) {
  constexpr int32_t kLeast = 50;
  const std::vector<int32_t> widths = WidthsOf(report, samples),
                             least = LeastWidthsOf(report, samples);
  const int32_t room = GetReportPageWidth(report);
  std::vector<int32_t> narrower = widths;
  // Lowers a common limit by 1 until the sum fits. Widths of 300, 200 and 80 in a room of 500 end
  // at a limit of 220: 220 + 200 + 80. Columns below the limit keep their width, and none gets
  // narrower than its least.
  for (int32_t widest = std::max(room, kLeast); SumOf(narrower) > room; --widest) {
    // Leaves before a width is stored, so a report that can't fit stays as it was.
    if (widest < kLeast) return;
    for (size_t i = 0; i < widths.size(); ++i)
      narrower[i] = std::min(widths[i], std::max(widest, least[i]));
  }
  for (size_t i = 0; i < widths.size(); ++i)
    if (narrower[i] < widths[i]) report.columns[i].width = static_cast<int16_t>(narrower[i]);
}

}  // namespace

CQR_Document ReportOfList(int16_t table) {
  CQR_Document report = ColumnsOfList(table);
  QRSamples samples;
  FitToPaper(report, samples);
  return report;
}

void AddFieldToReport(QRArea& area, int column, const FieldPlace& field) {
  CQR_Document& report = area.report;
  const auto table = static_cast<int16_t>(field.definition->number);
  QRSource source = CQR_Data_Ref::FromField(report.table, table, field.field);
  if (!source) return;
  const bool isList = report.kind == CQR_Document::kList;
  // In a list the count itself is a valid place, behind the last column. A cross table has fixed
  // columns, so there the last one is the limit.
  column = std::clamp(column, 0, isList ? report.CountColumns() : report.CountColumns() - 1);
  if (isList)
    report.InsertColumn(column, std::move(source));
  else
    report.ColumnAt(column)->source = std::move(source);
  report.ColumnAt(column)->format = FormatInList(field);
  area.Changed();
  if (isList) SelectColumn(area, column);
}

std::string FormatInList(const FieldPlace& field) {
  if (!field) return {};
  // Loads the form and builds its whole list for one format, so this is costly in a loop.
  const CQR_Document list = ColumnsOfList(static_cast<int16_t>(field.definition->number));
  const int shown = FindColumn(list, field);
  return shown < 0 ? std::string() : list.ColumnAt(shown)->format;
}

void GroupReportBy(QRArea& area, const FieldPlace& field) {
  CQR_Document& report = area.report;
  const bool isPicture = field && field.definition.Field(field.field).type == kPictureField;
  // Pictures can't make groups, and cross tables have none; both leave the report unchanged.
  if (!field || isPicture || report.kind != CQR_Document::kList) return;
  const int groups = report.CountGroups();
  int column = FindColumn(report, field);
  if (column < 0) {
    // A new column goes right behind those that make groups already, which is where
    // GroupReportByColumn wants it.
    column = groups;
    const auto table = static_cast<int16_t>(field.definition->number);
    if (!report.InsertColumn(column, CQR_Data_Ref::FromField(report.table, table, field.field)))
      return;
  }
  GroupReportByColumn(area, column);
}

void GroupReportByColumn(QRArea& area, int column) {
  CQR_Document& report = area.report;
  if (!report.ColumnAt(column) || report.kind != CQR_Document::kList) return;
  const int groups = report.CountGroups();
  if (MakesGroup(report, column)) return;
  QRSamples samples;
  // Measured before anything moves. A report that was too wide already isn't squeezed at the end.
  const bool fitsPaper = FitsPaper(report, samples);
  // Columns that make groups stand first. With two of them, the new one goes to index 2.
  const int place = std::min(groups, report.CountColumns() - 1);
  report.MoveColumn(column, place);
  report.ColumnAt(place)->repeats = false;
  report.ColumnAt(place)->width = 0;  // wide enough for the name of a group, too
  // Read after the move, so that the numbers are those that hold with the column in its new place.
  // The new group is added at the end, as the innermost one, ascending.
  std::vector<int16_t> order = report.sortOrder;
  order.push_back(static_cast<int16_t>(place + 1));
  report.SetSortOrder(order);

  // Rows of totals go from the innermost group at 0 to the whole report in the last one.
  const int innermost = 0, total = report.CountRows() - 1;
  for (int row = innermost; row <= total; ++row) report.CellAt(place, row)->statistics &= ~kQRSum;
  report.CellAt(place, innermost)->text = "<Value>";
  if (QRCell& first = *report.CellAt(0, total); first.text.empty())
    first.text = TextOf(kReportTotalText);
  // Measured again, since the fits tell whether a formula gives numbers.
  const std::vector<QRColumnFit> fits = FitColumns(report, samples);
  std::vector<size_t> summed;
  for (int i = 0; i < report.CountColumns(); ++i) {
    const bool isNumber = fits[static_cast<size_t>(i)].isNumber;
    if (MakesGroup(report, i) || !IsSummed(*report.ColumnAt(i), isNumber)) continue;
    summed.push_back(static_cast<size_t>(i));
    for (const int row : {innermost, total})
      if (QRCell& cell = *report.CellAt(i, row); cell.text.empty()) cell.statistics |= kQRSum;
  }
  // Comes after the sums are set, as totals can need more room than the values. A fixed width
  // below that becomes automatic.
  const std::vector<int32_t> least = LeastWidthsOf(report, samples);
  for (const size_t i : summed)
    if (int16_t& width = report.columns[i].width; width < least[i]) width = 0;
  if (fitsPaper) FitToPaper(report, samples);
  area.Changed(TextOf(kReportGroupText));
  SelectColumn(area, place);
}

void UngroupReport(QRArea& area, int group) {
  std::vector<int16_t> order = area.report.sortOrder;
  if (group < 0 || group >= std::ssize(order)) return;
  // The column stays in the report, with its sums, and shows its value in each line again. For
  // group 1 of {1, -2} that is index 1.
  if (QRColumn* column = area.report.ColumnAt(std::abs(order[static_cast<size_t>(group)]) - 1))
    column->repeats = true;
  order.erase(order.begin() + group);
  area.report.SetSortOrder(order);
  area.Changed(TextOf(kReportGroupText));
}

std::string ReportKindName(CQR_Document::Kind kind) {
  return TextOf(kind == CQR_Document::kList ? kReportListText : kReportCrossTableText);
}

void SwitchReportKind(QRArea& area, CQR_Document::Kind kind) {
  CQR_Document& report = area.report;
  if (kind == report.kind) return;
  // Copied before SetKind, while the columns and the order are still there.
  CQR_Document left = report;
  report.SetKind(kind);
  // What was left at an earlier switch comes back, if it is of this kind and table. Only columns
  // and order are taken, so paper, header and footer stay those of the current report.
  if (area.otherKind && area.otherKind->kind == kind && area.otherKind->table == report.table) {
    report.columns = std::move(area.otherKind->columns);
    report.sortOrder = std::move(area.otherKind->sortOrder);
  } else if (kind == CQR_Document::kCrossTable) {
    BeginCrossTable(report);
  }
  // The report just left takes that place, so the next switch finds it.
  area.otherKind = std::move(left);
  // The old selection would point to columns of the other kind.
  area.selection = {};
  area.Changed(ReportKindName(kind));
}

}  // namespace zv
