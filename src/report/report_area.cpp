/*
 * Keeps the list of open areas and carries out the changes asked of them. An area enters gAreas
 * when it is constructed and leaves it when it is destroyed; gOwnAreas also owns those made by
 * NewReportArea. The functions for changes look up the column, cell or look, bring the new value
 * into its range, store it and then call Changed. QR_GetAreaDocument leads from a number to its
 * area, but only within the process that made it.
 */
#include "report/report_area.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <utility>

#include "data/structure/tables.h"
#include "report/model/report_stream.h"
#include "report/run/column_fit.h"
#include "report/run/report_run.h"
#include "toolbox/core/run_state.h"
#include "zvplugin.h"

namespace zv {
namespace {

std::vector<QRArea*> gAreas;  // of all processes
bool gWereLeftOpen = false;

// Nobody at the screen can do anything about those of web visitors.
struct OwnAreas : std::vector<std::unique_ptr<QRArea>> {
  // Runs before the vector destroys its areas, so empty() still tells whether any are left. The
  // flag is only raised here; TakeReportsLeftOpen lowers it.
  ~OwnAreas() { gWereLeftOpen |= !empty() && !gServesVisitor(); }
};
PerRequest<OwnAreas> gOwnAreas;

// Changed comes after `change`, so that the area sees the finished column. For a column that isn't
// there neither is called.
template <class Change>
void ChangeColumn(QRArea& area, int column, const Change& change) {
  QRColumn* found = area.report.ColumnAt(column);
  if (!found) return;
  change(*found);
  area.Changed();
}

template <class Change>
void ChangeCell(QRArea& area, int column, int row, const Change& change) {
  QRCell* found = area.report.CellAt(column, row);
  if (!found) return;
  change(*found);
  area.Changed();
}

int16_t ToWidth(int32_t width) {
  constexpr int32_t kWidest = 30000;
  // Clamped before it is narrowed: 40000 gives 30000 instead of a negative number, and -5 gives 0,
  // which for a column means automatic.
  return static_cast<int16_t>(std::clamp(width, 0, kWidest));
}

void MakeSoundFont(CQR_FontInfo& font) {
  font.size = std::clamp(font.size, kQRLeastSize, kQRLargestSize);
  font.secondBackground = std::max(font.secondBackground, kQRNoColor);
}

}  // namespace

// --- Areas ---

bool QRSelection::Contains(int32_t column, int32_t row) const {
  if (IsEmpty()) return false;
  // A range that begins at 0 spans everything in its direction: with firstColumn 0 and rows 2 to
  // 2, column 7 of row 2 is inside, and row 3 is not.
  const bool hasColumn = firstColumn == 0 || (column >= firstColumn && column <= lastColumn);
  return hasColumn && (firstRow == 0 || (row >= firstRow && row <= lastRow));
}

QRArea::QRArea(int16_t table)
    : report(table), fReference(ZvRefMake(this)), fProcess(gProcesses.Current()) {
  gAreas.push_back(this);
}

QRArea::~QRArea() {
  // Without this, gAreas would keep a pointer to a destroyed area, and the next search would read
  // it.
  std::erase(gAreas, this);
  ZvRefFree(fReference);
}

// Compares the bytes instead of keeping a flag, so a report counts as saved again once a change is
// taken back. Whoever stores the report has to set documentBytes. Each call writes the whole
// report into memory.
bool QRArea::IsSaved() const { return WriteReport(report) == documentBytes; }

QRArea* QR_GetAreaDocument(int32_t reference) {
  const auto found = std::ranges::find_if(gAreas, [&](const QRArea* area) {
    return area->fReference == reference && area->fProcess == gProcesses.Current();
  });
  return found == gAreas.end() ? nullptr : *found;
}

QRArea& NewReportArea(int16_t table) {
  // The vector holds pointers, so the reference stays good when more areas are added. It ends with
  // CloseReportArea or with gOwnAreas.
  return *gOwnAreas->emplace_back(std::make_unique<QRArea>(table));
}

bool CloseReportArea(int32_t reference) {
  // Erasing destroys the area, so pointers and references to it can't be used afterwards. Areas
  // outside gOwnAreas are never touched.
  return std::erase_if(*gOwnAreas, [&](const std::unique_ptr<QRArea>& area) {
           return area->Reference() == reference;
         }) != 0;
}

// The flag is lowered at every call, whatever gAreas holds. Areas that are still open make the
// answer true each time.
bool TakeReportsLeftOpen() { return std::exchange(gWereLeftOpen, false) || !gAreas.empty(); }

PStr<63>& DefaultReportCommandMethod() {
  static PStr<63> name;
  return name;
}

// --- Columns ---

void QRAreaInsertColumn(QRArea& area, int place, std::string_view source) {
  QRSource made = CQR_Data_Ref::FromText(area.report.table, source);
  // A source that can't be made or is lost adds no column, and the area isn't told unless
  // InsertColumn succeeds.
  if (made && !made->IsLost() && area.report.InsertColumn(place, std::move(made))) area.Changed();
}

void QRAreaInsertField(QRArea& area, int place, int16_t table, int16_t field) {
  if (area.report.InsertColumn(place, CQR_Data_Ref::FromField(area.report.table, table, field)))
    area.Changed();
}

void QRAreaDeleteColumn(QRArea& area, int column) {
  if (!area.report.HasColumn(column)) return;
  area.report.DeleteColumn(column);
  area.Changed();
}

void QRAreaSetColumnTitle(QRArea& area, int column, std::string_view title) {
  ChangeColumn(area, column, [&](QRColumn& one) { one.title = title; });
}

void QRAreaSetColumnSource(QRArea& area, int column, std::string_view source) {
  // Made before the column is looked up; a text that gives no source leaves the old one in place.
  if (QRSource made = CQR_Data_Ref::FromText(area.report.table, source))
    ChangeColumn(area, column, [&](QRColumn& one) { one.source = std::move(made); });
}

std::string QRAreaGetColumnSource(const QRArea& area, int column) {
  const QRColumn* found = area.report.ColumnAt(column);
  return found && found->source ? found->source->GetText() : std::string();
}

void QRAreaSetColumnFormat(QRArea& area, int column, std::string_view format) {
  ChangeColumn(area, column, [&](QRColumn& one) { one.format = format; });
}

void QRAreaSetColumnHidden(QRArea& area, int column, bool hides) {
  ChangeColumn(area, column, [&](QRColumn& one) { one.isHidden = hides; });
}

void QRAreaSetColumnRepeated(QRArea& area, int column, bool repeats) {
  ChangeColumn(area, column, [&](QRColumn& one) { one.repeats = repeats; });
}

void QRAreaSetColumnWidth(QRArea& area, int column, int32_t width) {
  ChangeColumn(area, column, [&](QRColumn& one) { one.width = ToWidth(width); });
}

int32_t QRAreaGetColumnWidth(const QRArea& area, int column) {
  const QRColumn* found = area.report.ColumnAt(column);
  if (!found) return 0;
  if (found->width > 0) return found->width;
  // An automatic width has to be measured, and these samples start empty, so each such call may
  // read records. A fit of 87 is returned as -87, a stored width of 87 as 87.
  QRSamples samples;
  return -FitColumns(area.report, samples)[static_cast<size_t>(column)].width;
}

// --- Cells and lines ---

void QRAreaSetCellText(QRArea& area, int column, int row, std::string_view text) {
  ChangeCell(area, column, row, [&](QRCell& cell) { cell.text = text; });
}

void QRAreaSetCellStatistics(QRArea& area, int column, int row, int32_t statistics) {
  ChangeCell(area, column, row, [&](QRCell& cell) {
    // Unknown bits are dropped before the number is narrowed to 8 bits.
    cell.statistics = static_cast<uint8_t>(statistics & kQRAllStatistics);
  });
}

void QRAreaSetLineHidden(QRArea& area, int line, bool hides) {
  area.report.HideLine(line, hides);
  area.Changed();
}

const CQR_FontInfo* QRAreaGetLineFont(const QRArea& area, int column, int line) {
  if (line == kQRHeader || line == kQRFooter) return &area.report.PageText(line == kQRHeader).font;
  const QRLook* look = area.report.LookAt(column, line == 0 ? int{kQRRecords} : line);
  return look ? &look->font : nullptr;
}

void QRAreaSetLineFont(QRArea& area, int column, int line, const CQR_FontInfo& font) {
  // The lookup is shared with readers and adds the const; `area` can be changed here, so it may be
  // cast away.
  auto* found = const_cast<CQR_FontInfo*>(QRAreaGetLineFont(area, column, line));
  if (!found) return;
  *found = font;
  MakeSoundFont(*found);
  area.Changed();
}

void QRAreaSetBreakSpacing(QRArea& area, int group, int32_t spacing) {
  constexpr int32_t kMostPerCent = 30000;
  const int row = group >= kQRFirstGroup ? group - kQRFirstGroup : -1;
  // More than kQRMostPoints means a page break. Negative numbers are percentages and end at
  // -30000, so that they fit into 16 bits: -40000 is stored as -30000.
  const auto stored = static_cast<int16_t>(
      spacing > kQRMostPoints ? int32_t{kQRPageBreak} : std::max(spacing, -kMostPerCent));
  // Stored in each column's cell of the row, while QRAreaGetBreakSpacing reads that of column 0
  // alone. A column inserted later has to get the same value to agree with the others.
  for (int column = 0; column < area.report.CountColumns(); ++column)
    if (QRCell* cell = area.report.CellAt(column, row)) cell->spacing = stored;
  area.Changed();
}

int16_t QRAreaGetBreakSpacing(const QRArea& area, int group) {
  const QRCell* cell = area.report.CellAt(0, group - kQRFirstGroup);
  return cell ? cell->spacing : int16_t{kQRNoSpace};
}

void QRAreaSetBorders(QRArea& area, int column, int line, int32_t places, uint8_t kind,
                      int32_t color) {
  QRLook* look = area.report.LookAt(column, line);
  if (!look || kind > kQRThickLine) return;
  // The six bits from 1 to 32 can be combined: 5 changes the places of bits 1 and 4. Higher bits
  // are passed over.
  for (int32_t bit = 1; bit <= 32; bit <<= 1) {
    if (!(places & bit)) continue;
    QRBorderLine& border = look->borders[QRBorderPlaceOfBit(bit)];
    border.kind = kind;
    if (color != kQRDefaultColor) border.color = color & 0xFFFFFF;
  }
  area.Changed();
}

QRBorderLine QRAreaGetBorder(const QRArea& area, int column, int line, int32_t place) {
  const QRLook* look = area.report.LookAt(column, line);
  const int found = QRBorderPlaceOfBit(place);
  return look && found >= 0 ? look->borders[found] : QRBorderLine{.kind = kQRHairline, .color = 0};
}

// --- The report ---

void QRAreaSetReportKind(QRArea& area, CQR_Document::Kind kind) {
  // The same kind again is no change: the selection stays, and the area isn't told.
  if (kind == area.report.kind) return;
  area.report.SetKind(kind);
  area.selection = {};
  area.Changed();
}

void QRAreaSetSortOrder(QRArea& area, const std::vector<int16_t>& order) {
  area.report.SetSortOrder(order);
  area.Changed();
}

void QRAreaSetMasterTable(QRArea& area, int16_t table) {
  if (table < 1 || table > CountTables()) return;
  area.report.table = table;
  area.Changed();
}

void QRAreaSetHeaderText(QRArea& area, bool isHeader, int part, std::string_view text) {
  std::array<std::string, 3>& texts = area.report.PageText(isHeader).texts;
  // Checked while it is signed, as a negative part would turn into a huge index below.
  if (part < 0 || part >= std::ssize(texts)) return;
  texts[static_cast<size_t>(part)] = text;
  area.Changed();
}

void QRAreaSetHeaderHeight(QRArea& area, bool isHeader, int32_t height) {
  area.report.PageText(isHeader).height = ToWidth(height);
  area.Changed();
}

void QRAreaSetHeaderPicture(QRArea& area, bool isHeader, int32_t alignment,
                            std::string_view picture) {
  QRPageText& page = area.report.PageText(isHeader);
  page.picture = picture;
  page.pictureAlignment = static_cast<int16_t>(std::clamp(alignment, 0, 2));
  area.Changed();
}

bool QRAreaLoadDocument(QRArea& area, std::string_view bytes) {
  if (!ReadReport(bytes, QROrigin::kDocument, area.report)) return false;
  // The report kept for the other kind belongs to the one just replaced, and so does the
  // selection.
  area.otherKind.reset();
  area.selection = {};
  area.Changed();
  return true;
}

void QRAreaSetOutput(QRArea& area, QROutputChoice output) {
  area.report.output = std::move(output);
  area.Changed();
}

int16_t QRAreaRunReport(QRArea& area) {
  // Comes before the copy, so that what is still being typed is in the report that runs.
  area.EndEditing();
  // A method may close the area, or change it, while it runs.
  const CQR_Document report = area.report;
  return RunReport(report);
}

int32_t QRAreaGetOption(const QRArea& area, int32_t option) {
  if (option == 1) return area.report.asksForSettings;
  return option == 2 ? area.report.rulerUnit : -1;
}

void QRAreaSetOption(QRArea& area, int32_t option, int32_t value) {
  if (option == 1) area.report.asksForSettings = value != 0;
  if (option == 2 && value >= kQRPoints && value <= kQRInches)
    area.report.rulerUnit = static_cast<int16_t>(value);
  // An unknown option or unit changes nothing, but the area is told all the same.
  area.Changed();
}

// Cross tables have nine cells. The first one stands for all, the last two are one.
void QRAreaSetSelection(QRArea& area, QRSelection selection) {
  const bool isCrossTable = area.report.kind == CQR_Document::kCrossTable;
  if (isCrossTable && selection.firstColumn >= 1 && selection.firstRow >= 1) {
    // Cell 1,1 grows to columns and rows 1 to 3. In row 3, a selection that begins right of column
    // 1 becomes columns 2 to 3.
    if (selection.firstColumn == 1 && selection.firstRow == 1) selection = {1, 1, 3, 3};
    if (selection.firstRow == 3 && selection.firstColumn > 1) selection = {2, 3, 3, 3};
  }
  // The grid has column 0 and rows 0 to 2 besides the report's own: with 5 columns and 2 rows,
  // column 5 and row 4 are the last that can be selected.
  const int32_t columns = isCrossTable ? 4 : area.report.CountColumns() + 1,
                rows = isCrossTable ? 4 : area.report.CountRows() + 3;
  // -1 in all four passes, so that a selection can be cleared.
  const bool isSound = selection.firstColumn >= -1 && selection.firstRow >= -1 &&
                       selection.lastColumn >= selection.firstColumn &&
                       selection.lastRow >= selection.firstRow && selection.lastColumn < columns &&
                       selection.lastRow < rows;
  if (isSound) area.selection = selection;
  // Called even when the new selection was refused and the old one stays.
  area.SelectionChanged();
}

}  // namespace zv
