// A quick report: the columns of a list with groups and totals, or a cross table. It is data that
// can be copied; who changes it tells its area afterwards, see report_area.h.
//
// Below the heading and the records a list has a line for each group and one for the total. Lines
// and columns that don't exist are passed over by all setters.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "report/model/border_set.h"
#include "report/model/data_reference.h"

namespace zv {

// --- Lines ---

enum QRLineCode : int16_t {
  kQRTitles = -1,
  kQRRecords = -2,
  kQRTotal = -3,
  kQRHeader = -4,  // of pages, here and below
  kQRFooter = -5,
  kQRFirstGroup = 1,  // the innermost one, which ends with the last sort column
};

enum QRStatistic : uint8_t {
  kQRSum = 1,
  kQRAverage = 2,
  kQRMinimum = 4,
  kQRMaximum = 8,
  kQRCount = 16,
  kQRDeviation = 32,
  kQRAllStatistics = 63,
};
constexpr int kQRStatistics = 6;

// What follows a group's line, beside points (1 to 29999) and per cent of its height (below 0).
enum QRSpacing : int16_t { kQRNoSpace = 0, kQRMostPoints = 29999, kQRPageBreak = 32000 };
constexpr bool IsPageBreak(int16_t spacing) { return spacing > kQRMostPoints; }

// --- Looks ---

enum QRAlignment : int16_t {
  kQRAlignByValue = 0,  // numbers to the right
  kQRAlignRight = 9,
  kQRAlignLeft = 10,
  kQRAlignCenter = 11,
};
enum QRPlacement : uint8_t { kQRPlaceLeft, kQRPlaceCenter, kQRPlaceRight };
QRPlacement QRAlignmentToPlacement(int16_t alignment, bool isNumber = false);

constexpr int32_t kQRNoColor = -1;
constexpr int16_t kQRLeastSize = 1, kQRLargestSize = 99;

struct CQR_FontInfo {
  std::string name;  // empty: that of the program
  int16_t size = 10;
  uint8_t style = 0;  // FontFace bits
  int16_t alignment = kQRAlignByValue;
  int32_t color = 0, background = 0xFFFFFF;
  int32_t secondBackground = kQRNoColor;  // of every other record
  bool operator==(const CQR_FontInfo&) const = default;
};

struct QRLook {
  CQR_FontInfo font;
  QRBorderSet borders;
  bool operator==(const QRLook&) const = default;
};

// --- The parts of a report ---

// Of a group's line or of the total; in a cross table of the part around the data.
struct QRCell {
  std::string text;        // stands in place of the statistics
  uint8_t statistics = 0;  // QRStatistic bits
  int16_t spacing = kQRNoSpace;
  bool isHidden = false;
  QRLook look;

  // Else it stands as the values of its column do.
  bool HasWords() const { return !text.empty() && text != "<Value>"; }
};

struct QRColumn {
  QRSource source;
  std::string title, format;
  int16_t width = 0;  // in points; 0: it fits what stands in it
  bool isHidden = false;
  bool repeats = true;  // else a value that is equal to the one above it is left blank
  bool hidesTitle = false, hidesRecords = false;
  QRLook titleLook, recordLook;
  std::vector<QRCell> cells;  // the innermost group first, then the total
};

struct QRPageText {
  std::array<std::string, 3> texts;  // left, in the centre, right
  int16_t height = 0;                // 0: as the texts need it
  std::string picture;               // its bytes; empty: none
  int16_t pictureAlignment = 1;      // 0 left, 1 centre, 2 right
  CQR_FontInfo font;
};

enum QROutputKind : int16_t {
  kQRToPrinter = 2500,
  kQRToTextFile = 2501,
  kQRToChart = 2502,
  kQRToTabulon = 2503,
  kQRToWebPage = 2504,
};

struct QROutputChoice {
  // Spreadsheets read such texts, and take "35" for 1935.
  bool HasWholeYears() const { return kind == kQRToTextFile; }

  int16_t kind = kQRToPrinter;
  std::string path;     // of the document that is written; empty: the user is asked. Never stored
  std::string webPage;  // the report takes the place of "<!--Report-->" in it; empty: a plain one
};

enum QRRulerUnit : int16_t { kQRPoints, kQRCentimetres, kQRInches };

struct CQR_Document {
  enum Kind : int32_t { kList, kCrossTable };

  explicit CQR_Document(int16_t master = 0) : table(master) {}

  int16_t table;  // whose selection is reported
  Kind kind = kList;
  std::vector<QRColumn> columns;
  std::vector<int16_t> sortOrder;  // columns from 1; below 0: descending
  QRPageText header, footer;
  QROutputChoice output;
  std::string print;            // settings, see stored_print_record.h; empty: as usual
  bool asksForSettings = true;  // before it is printed
  int16_t rulerUnit = kQRPoints;

  // --- Structure ---

  int16_t CountColumns() const { return static_cast<int16_t>(columns.size()); }
  bool HasColumn(int column) const { return column >= 0 && column < CountColumns(); }
  // Rows of cells in each column: those of the groups and that of the total.
  int16_t CountRows() const;
  int16_t CountGroups() const {
    return kind == kList ? static_cast<int16_t>(sortOrder.size()) : int16_t{0};
  }
  // -1: the line has none. Methods count the rows of cross tables as groups.
  int RowOfLine(int line) const;

  // Of lists only. The place is moved to an existing one; a column without source is none.
  bool InsertColumn(int place, QRSource source);
  void DeleteColumn(int column);
  void MoveColumn(int from, int to);
  // Lines of groups stay with the columns that they belong to. Columns that don't exist, or come
  // twice, are left out.
  void SetSortOrder(const std::vector<int16_t>& order);
  void SetKind(Kind newKind);  // another one begins empty

  // --- What lines and columns have; null: there is none ---

  QRColumn* ColumnAt(int column) {
    return HasColumn(column) ? &columns[static_cast<size_t>(column)] : nullptr;
  }
  const QRColumn* ColumnAt(int column) const {
    return const_cast<CQR_Document*>(this)->ColumnAt(column);
  }
  QRCell* CellAt(int column, int row);
  const QRCell* CellAt(int column, int row) const {
    return const_cast<CQR_Document*>(this)->CellAt(column, row);
  }
  QRLook* LookAt(int column, int line);
  const QRLook* LookAt(int column, int line) const {
    return const_cast<CQR_Document*>(this)->LookAt(column, line);
  }

  bool IsLineHidden(int line) const;
  void HideLine(int line, bool hides);
  QRPageText& PageText(bool isHeader) { return isHeader ? header : footer; }
  const QRPageText& PageText(bool isHeader) const { return isHeader ? header : footer; }

  // Whether anything would be printed.
  bool CanRun() const;
};

}  // namespace zv
