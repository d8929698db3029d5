// Areas: reports that methods, plug-ins and the designer work on, known by numbers. Some show in a
// form, others are only there to be run. All changes go through the functions below, which pass
// over lines and columns that don't exist, and tell the area once.
//
// Columns count from 0 here. Lines are those of report_document.h.
#pragma once

#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "report/model/report_document.h"
#include "shell/user_documents.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// In the grid of the designer: column 0 has the names of the lines, row 0 the sources, row 1 the
// headings, row 2 the records. -1 in all four: nothing is selected.
struct QRSelection {
  int32_t firstColumn = -1, firstRow = -1, lastColumn = -1, lastRow = -1;
  bool operator==(const QRSelection&) const = default;
  bool IsEmpty() const { return firstColumn < 0 || firstRow < 0; }
  bool Contains(int32_t column, int32_t row) const;  // column or row 0 stand for all of them
};

constexpr int32_t kQRCommands = 3007;  // that can be switched off

class QRArea {
 public:
  explicit QRArea(int16_t table);
  virtual ~QRArea();
  QRArea(const QRArea&) = delete;
  QRArea& operator=(const QRArea&) = delete;

  int32_t Reference() const { return fReference; }
  // After each change of the report. `name`: of the step that takes it back.
  virtual void Changed(std::string_view /*name*/ = {}) {}
  virtual void EndEditing() {}  // what is being typed in a cell is stored
  virtual void SelectionChanged() {}
  virtual int32_t TakeDropTarget() { return 0; }
  // Tool bars: 1 to 6; 7: the menus under the mouse. -1: there is none of that number.
  virtual int32_t IsBarVisible(int32_t bar) const {
    return bar == 7 ? hasContextMenu : bar >= 1 && bar <= 6 ? 0 : -1;
  }
  virtual void ShowBar(int32_t bar, bool shows) {
    if (bar == 7) hasContextMenu = shows;
  }

  CQR_Document report;
  // What the user sees again when he goes back from a cross table to the list, or the reverse.
  std::optional<CQR_Document> otherKind;
  PStr<255> documentPath;           // where it was stored last; empty: nowhere
  DocumentVersion documentVersion;  // of what lies there
  std::string documentBytes;        // the report as it was stored, or as it began
  bool IsSaved() const;
  QRSelection selection;
  PStr<63> commandMethod;  // asked before commands; "_" is that of the area's object
  std::bitset<kQRCommands> disabledCommands;
  bool hasContextMenu = true;

 private:
  friend QRArea* QR_GetAreaDocument(int32_t reference);
  const int32_t fReference;
  const ProcessNumber fProcess;
};

// Null: it is none, or that of another process.
QRArea* QR_GetAreaDocument(int32_t reference);
// Areas that no form shows belong to the process, and end with it.
QRArea& NewReportArea(int16_t table);
bool CloseReportArea(int32_t reference);  // false: there is none, or a form shows it
bool TakeReportsLeftOpen();               // whether there were any since it was asked last
PStr<63>& DefaultReportCommandMethod();

// --- Columns ---

void QRAreaInsertColumn(QRArea& area, int place, std::string_view source);
void QRAreaInsertField(QRArea& area, int place, int16_t table, int16_t field);
void QRAreaDeleteColumn(QRArea& area, int column);
void QRAreaSetColumnTitle(QRArea& area, int column, std::string_view title);
void QRAreaSetColumnSource(QRArea& area, int column, std::string_view source);
std::string QRAreaGetColumnSource(const QRArea& area, int column);
void QRAreaSetColumnFormat(QRArea& area, int column, std::string_view format);
void QRAreaSetColumnHidden(QRArea& area, int column, bool hides);
void QRAreaSetColumnRepeated(QRArea& area, int column, bool repeats);
void QRAreaSetColumnWidth(QRArea& area, int column, int32_t width);  // 0 and below: automatic
int32_t QRAreaGetColumnWidth(const QRArea& area, int column);        // negated when it is automatic

// --- Cells and lines ---

void QRAreaSetCellText(QRArea& area, int column, int row, std::string_view text);
void QRAreaSetCellStatistics(QRArea& area, int column, int row, int32_t statistics);
void QRAreaSetLineHidden(QRArea& area, int line, bool hides);
// Also of heads and feet, which have no column. Null: there is none.
const CQR_FontInfo* QRAreaGetLineFont(const QRArea& area, int column, int line);
void QRAreaSetLineFont(QRArea& area, int column, int line, const CQR_FontInfo& font);
void QRAreaSetBreakSpacing(QRArea& area, int group, int32_t spacing);  // of QRSpacing
int16_t QRAreaGetBreakSpacing(const QRArea& area, int group);
// `places`: bits, see QRBorderPlaceOfBit. Without a colour the lines keep theirs.
void QRAreaSetBorders(QRArea& area, int column, int line, int32_t places, uint8_t kind,
                      int32_t color);
QRBorderLine QRAreaGetBorder(const QRArea& area, int column, int line, int32_t place);

// --- The report ---

void QRAreaSetReportKind(QRArea& area, CQR_Document::Kind kind);
void QRAreaSetSortOrder(QRArea& area, const std::vector<int16_t>& order);
void QRAreaSetMasterTable(QRArea& area, int16_t table);
void QRAreaSetHeaderText(QRArea& area, bool isHeader, int part, std::string_view text);
void QRAreaSetHeaderHeight(QRArea& area, bool isHeader, int32_t height);
void QRAreaSetHeaderPicture(QRArea& area, bool isHeader, int32_t alignment,
                            std::string_view picture);
bool QRAreaLoadDocument(QRArea& area, std::string_view bytes);  // false: it is no report
void QRAreaSetOutput(QRArea& area, QROutputChoice output);
int16_t QRAreaRunReport(QRArea& area);  // 0 or an error, of which the user was told

// Option 1: asks for settings before it prints; 2: the unit of the ruler. -1: there is no such one.
int32_t QRAreaGetOption(const QRArea& area, int32_t option);
void QRAreaSetOption(QRArea& area, int32_t option, int32_t value);
void QRAreaSetSelection(QRArea& area, QRSelection selection);

}  // namespace zv
