// Where a report goes. Outputs get finished lines, whatever they come from: lists and cross tables
// look alike to them, and none of them knows of records.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "lang/values/value_ops.h"
#include "report/model/report_document.h"

namespace zv {

struct QRLineCell {
  std::string text;              // returns end its lines
  const QRLook* look = nullptr;  // the report's
  QRPlacement placement = kQRPlaceLeft;
  bool isNumber = false;  // which isn't divided into lines
  // The one above has the same value, and the column shows it once: pages repeat it at their top.
  bool isRepeated = false;
  std::shared_ptr<const OwnedValue> picture;  // in place of the text, which is its format
};

struct QRLine {
  int16_t code = kQRRecords;      // QRLineCode; from 1: of a group
  std::vector<QRLineCell> cells;  // one for each column that shows
  int16_t spacing = kQRNoSpace;   // what follows it
  bool isOdd = false;             // every other record has the second background
};

// What holds for all lines.
struct QRTable {
  const CQR_Document* report = nullptr;
  std::vector<int16_t> widths;  // of the columns that show, in points
  QRLine titles;                // without cells: they are hidden
};

class CQR_Output {
 public:
  virtual ~CQR_Output() = default;

  // It has a window of its own that tells how far it is.
  virtual bool ShowsProgress() const { return false; }
  // That window hears of each record. False: the user wants to stop.
  virtual bool GoesOn(int32_t /*record*/, int32_t /*records*/) { return true; }
  // What the user has to choose, before anything is read. False: he cancelled, or it can't be done,
  // which he was told.
  virtual bool Prepare(const CQR_Document&) { return true; }
  // False, here and below: no more lines are wanted.
  virtual bool Begin(const QRTable& table) = 0;
  virtual bool Write(const QRLine& line) = 0;
  // It wanted no more lines because it has all that was asked for.
  virtual bool HasEnough() const { return false; }
  // 0 or an error, of which the user has been told. An incomplete report leaves all as it was.
  virtual int16_t End(bool isComplete) = 0;
};

// The report outlives it. Null: this kind can't be had now.
std::unique_ptr<CQR_Output> MakeReportOutput(const CQR_Document& report);
bool IsOutputAvailable(int16_t kind);
// Pages alone have heads, feet and settings.
constexpr bool HasPages(int16_t kind) { return kind == kQRToPrinter; }

// In memory, with tabs between the cells and a return behind each line.
class QRTextInMemory final : public CQR_Output {
 public:
  bool Begin(const QRTable& table) override;
  bool Write(const QRLine& line) override;
  int16_t End(bool isComplete) override;

  std::string text;
  // Some cells stand between quotation marks, and have their own ones twice. Of one that begins with
  // such a mark spreadsheets would make one cell with what follows, up to the next mark; and they
  // offer to part cells at commas and semicolons, too: "1.234,50" would become two numbers.
  bool isForSpreadsheets = false;
};

}  // namespace zv
