// Reports on paper. A page is composed first, then drawn: once for each sheet that its width needs.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "report/outputs/output.h"
#include "report/outputs/report_text.h"

namespace zv {

// The width of what can be printed with the report's settings, in points.
int16_t GetReportPageWidth(const CQR_Document& report);
// Paper and printer of the report. False: cancelled.
bool EditReportPrintSettings(CQR_Document& report);

class CQR_Printer_Output final : public CQR_Output {
 public:
  ~CQR_Printer_Output() override;

  bool ShowsProgress() const override { return true; }
  bool GoesOn(int32_t record, int32_t records) override;
  bool Prepare(const CQR_Document& report) override;
  bool Begin(const QRTable& table) override;
  bool Write(const QRLine& line) override;
  bool HasEnough() const override { return fHasLastPage; }
  int16_t End(bool isComplete) override;

 private:
  // A line with its texts broken for the columns.
  struct Composed {
    QRLine line;
    std::vector<std::vector<std::string_view>> rows;  // of each cell
    int32_t height = 0, inside = 0;                   // with and without what is around the texts
    int32_t step = 1;                                 // where it can be cut
  };
  struct Placed {
    std::shared_ptr<const Composed> line;
    int32_t top;
    int32_t skipped, shown;  // of what is inside; the page before has the beginning
  };
  struct Sheet {
    size_t first, end;  // columns
  };

  std::shared_ptr<Composed> Compose(const QRLine& line, bool showsRepeated) const;
  int32_t HeightOfPicture(const QRLineCell& cell, int32_t width) const;
  int32_t HeightOfPageText(const QRPageText& text) const;
  void DivideIntoSheets();

  bool PlacePending();
  bool Place(const QRLine& line);
  void BeginPage();
  bool PrintPage();
  bool DrawSheet(const Sheet& sheet);
  // `draw` gets the line, the column and the box of each cell on the page.
  template <class Draw>
  void ForCells(const Sheet& sheet, const Draw& draw) const;
  void DrawCells(VPainter& painter, const Sheet& sheet) const;
  void DrawRows(VPainter& painter, const Placed& placed, size_t column, const VRect& box) const;
  void DrawCellPicture(VPainter& painter, const QRLineCell& cell, const VRect& box) const;
  void DrawPagePicture(VPainter& painter, const QRPageText& text, int32_t top,
                       int32_t height) const;
  void DrawPageText(VPainter& painter, const QRPageText& text, int32_t top, int32_t height) const;
  bool CheckSession();

  const CQR_Document* fReport = nullptr;
  QRTable fTable;
  std::vector<Sheet> fSheets;
  int32_t fLeft = 0, fTop = 0, fWidth = 0;  // of what can be printed
  int32_t fHeaderHeight = 0, fFooterHeight = 0, fBottom = 0;
  std::shared_ptr<const Composed> fTitles;  // null: none

  // A group's line stands on the page of its last record.
  std::vector<QRLine> fPending;
  std::vector<Placed> fPage;
  int32_t fPosition = 0;
  int32_t fPages = 0;
  bool fBreaksPage = false;  // before the next line
  bool fIsBegun = false, fHasLastPage = false;
};

}  // namespace zv
