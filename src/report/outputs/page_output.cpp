/*
 * Prints the finished lines of a report. Prepare opens the print job and settles its record, from
 * which the room between head and foot follows; Begin divides the columns into sheets and starts a
 * page. Write holds a line back with the group lines after it, PlacePending and Place put them on
 * the page, and PrintPage draws it once for each sheet. End places what still waits, prints the
 * last page and closes the job. Positions count from the corner of the printable area.
 */
#include "report/outputs/page_output.h"

#include <algorithm>
#include <utility>

#include "data/structure/tables.h"
#include "forms/model/runtime/picture_value.h"
#include "net/link/language_host.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_picture.h"
#include "shell/printing/print_job.h"
#include "shell/printing/print_progress.h"
#include "toolbox/graphics/painter/printer_painter.h"
#include "toolbox/graphics/printing/print_record.h"
#include "toolbox/graphics/printing/print_session.h"
#include "toolbox/graphics/printing/stored_print_record.h"

namespace zv {
namespace {

constexpr int16_t kNotPrinted = 45;  // message
// Around the texts of a cell, and between head or foot and the report.
constexpr char kScaledPicture[] = "\5";  // the format
constexpr int32_t kBeside = 5, kAbove = 2, kBelow = 1, kPageTextGap = 8;

// The report's own settings win. Without them the job's record serves, less what belonged to the
// last document, unless the user has chosen settings.
PrintRecord SettingsOf(const CQR_Document& report) {
  PrintRecord record;
  if (!report.print.empty()) {
    PrintRecordApplyStored(record, report.print);
  } else {
    record = GetJobPrintRecord();
    if (!GetPrintOptions().settingsAreChosen) ForgetLastDocument(record);
  }
  ValidatePrintRecord(record);
  return record;
}

std::string StoredSettings(const PrintRecord& record) {
  const OwnedHandle stored = PrintRecordBuildStored(record);
  return stored ? std::string(*stored.get(), static_cast<size_t>(GetHandleSize(stored.get())))
                : std::string();
}

std::shared_ptr<const OwnedValue> PictureValueOf(std::string_view bytes) {
  auto picture = std::make_shared<OwnedValue>();
  const auto size = static_cast<Size>(bytes.size());
  picture->type = kZvPicture;
  picture->bytes = {size, gMemoryMgr.NewHandleFromData(bytes.data(), size).release()};
  return picture;
}

// As large as the picture is, or as it fits. Height 0: it may be as high as it likes.
struct PictureSize {
  int32_t width = 0, height = 0;
};
// Keeps the proportions, fitting the width first, then the height: 400 by 200 with at most 300 by
// 100 becomes 300 by 150, then 200 by 100. Empty bounds give 0 by 0.
PictureSize SizeOfPicture(const OwnedValue& picture, int32_t mostWidth, int32_t mostHeight) {
  Rect frame{};
  if (picture.bytes.data)
    QDGetPictureBounds(reinterpret_cast<PicHandle>(picture.bytes.data), &frame);
  PictureSize size{frame.right - frame.left, frame.bottom - frame.top};
  if (size.width <= 0 || size.height <= 0) return {};
  if (size.width > mostWidth) size = {mostWidth, size.height * mostWidth / size.width};
  if (mostHeight > 0 && size.height > mostHeight)
    size = {size.width * mostHeight / size.height, mostHeight};
  return size;
}

// A part of it would be another number.
std::string NumberWithoutRoom(const QRFont& font, int32_t width) {
  // 40 points at 6 points a sign give 6 signs; at least one stands in the narrowest column.
  constexpr std::string_view kSign = "<";
  return std::string(static_cast<size_t>(std::max(width / font.WidthOf(kSign), 1)), kSign[0]);
}

int32_t Room(const Rect& area, bool isWidth) {
  return isWidth ? area.right - area.left : area.bottom - area.top;
}

}  // namespace

int16_t GetReportPageWidth(const CQR_Document& report) {
  return static_cast<int16_t>(std::max(Room(ComputePrintableRect(SettingsOf(report)), true), 0));
}

bool EditReportPrintSettings(CQR_Document& report) {
  PrintRecord record = SettingsOf(report);
  if (!PageSetupDialog(record)) return false;
  report.print = StoredSettings(record);
  return true;
}

// Closes a job that was begun but not ended, for instance when Prepare gave up after
// BeginPrintJob.
CQR_Printer_Output::~CQR_Printer_Output() {
  if (fIsBegun) End(false);
}

bool CQR_Printer_Output::Prepare(const CQR_Document& report) {
  fReport = &report;
  if (BeginPrintJob() != 0) return false;
  // Set at once, since the failures below leave a job open that End has to close.
  fIsBegun = true;
  SetPrintJobName(GetTableName(report.table));
  PrintRecord record = SettingsOf(report);
  if (GetPrintOptions().settingsAreChosen) TakeDestination(record, GetJobPrintRecord());
  ValidatePrintRecord(record);
  if (report.asksForSettings && !PrintDialogAndBegin(record)) return false;
  GetJobPrintRecord() = record;
  const Rect area = ComputePrintableRect(record);
  fLeft = area.left;
  fTop = area.top;
  fWidth = Room(area, true);
  fHeaderHeight = HeightOfPageText(report.header);
  fFooterHeight = HeightOfPageText(report.footer);
  // Counted from fTop: 780 points with a foot of 20 leave the lines the room down to 760.
  fBottom = Room(area, false) - fFooterHeight;
  constexpr int32_t kLeastHeight = 40;
  if (fWidth > 0 && fBottom - fHeaderHeight >= kLeastHeight) return true;
  gLanguageHost.ShowErrorText(kNotPrinted, kPMParamErr);
  return false;
}

bool CQR_Printer_Output::GoesOn(int32_t record, int32_t records) {
  ShowPrintedRecord(record, records);
  return !GetPrintProgress().isStopped;
}

// A height that is set counts as it is. Otherwise the highest of the texts, each wrapped to the
// full width, or the picture decides, as they share one box. The gap is added only if there is
// something to draw, and DrawSheet takes it off again.
int32_t CQR_Printer_Output::HeightOfPageText(const QRPageText& text) const {
  int32_t height = text.height;
  if (height == 0) {
    const QRFont& font = QRFont::Of(text.font);
    for (const std::string& part : text.texts)
      height = std::max(
          height,
          font.LineHeight() * static_cast<int32_t>(font.Wrap(QRReplaceMarks(part), fWidth).size()));
    constexpr int32_t kHighestLogo = 144;
    if (!text.picture.empty())
      height = std::max(height,
                        SizeOfPicture(*PictureValueOf(text.picture), fWidth, kHighestLogo).height);
  }
  return height > 0 ? height + kPageTextGap : 0;
}

// Columns that don't fit go on a sheet beside. One that is wider than a sheet is cut.
void CQR_Printer_Output::DivideIntoSheets() {
  int32_t width = 0;
  fSheets = {{0, 0}};
  for (size_t column = 0; column < fTable.widths.size(); ++column) {
    width += fTable.widths[column];
    // The second test keeps a column that is too wide by itself from leaving an empty sheet before
    // it. On 500 points, columns of 200, 200, 200 and 600 give three sheets: the first two, the
    // third, the fourth.
    if (width > fWidth && fSheets.back().end > fSheets.back().first) {
      fSheets.push_back({column, column});
      width = fTable.widths[column];
    }
    fSheets.back().end = column + 1;
  }
}

bool CQR_Printer_Output::Begin(const QRTable& table) {
  // Comes first, as DivideIntoSheets and Compose read the widths from it.
  fTable = table;
  DivideIntoSheets();
  if (!fTable.titles.cells.empty()) fTitles = Compose(fTable.titles, true);
  BeginPage();
  return true;
}

// --- Composing ---

int32_t CQR_Printer_Output::HeightOfPicture(const QRLineCell& cell, int32_t width) const {
  constexpr int32_t kTallest = 120;
  Rect frame{};
  if (cell.picture->bytes.size > 0)
    QDGetPictureBounds(reinterpret_cast<PicHandle>(cell.picture->bytes.data), &frame);
  // A picture 240 wide and 180 high gets a height of 90 in a width of 120.
  const int32_t across = std::max(Room(frame, true), 1), down = Room(frame, false);
  return std::min(across > width ? down * width / across : down, kTallest);
}

// The rows are views of the texts in composed->line, so the line is copied first and a Composed is
// passed on by pointer. A cell that is empty, or whose repeated value isn't shown, still keeps the
// height of one text line.
std::shared_ptr<CQR_Printer_Output::Composed> CQR_Printer_Output::Compose(
    const QRLine& line, bool showsRepeated) const {
  auto composed = std::make_shared<Composed>();
  composed->line = line;
  int32_t height = 0;
  for (size_t i = 0; i < composed->line.cells.size(); ++i) {
    QRLineCell& cell = composed->line.cells[i];
    const int32_t width = fTable.widths[i] - 2 * kBeside;
    const QRFont& font = QRFont::Of(cell.look->font);
    auto& rows = composed->rows.emplace_back();
    int32_t needed = font.LineHeight();
    if (cell.picture) {
      needed = HeightOfPicture(cell, width);
    } else if (showsRepeated || !cell.isRepeated) {
      if (cell.isNumber && font.WidthOf(cell.text) > width)
        cell.text = NumberWithoutRoom(font, width);
      rows = font.Wrap(cell.text, width);
      needed = std::max(needed, font.LineHeight() * static_cast<int32_t>(rows.size()));
      composed->step = std::max<int32_t>(composed->step, font.LineHeight());
    }
    height = std::max(height, needed);
  }
  composed->inside = height;
  composed->height = height + kAbove + kBelow;
  return composed;
}

void CQR_Printer_Output::BeginPage() {
  fPage.clear();
  fPosition = fHeaderHeight;
  if (!fTitles) return;
  fPage.push_back({fTitles, fPosition, 0, fTitles->inside});
  fPosition += fTitles->height;
}

// A group line joins what waits; a record has that placed first, then waits itself. Of two records
// and a total, the first record is placed when the second comes, and the total stays with the
// second until the next record or End.
bool CQR_Printer_Output::Write(const QRLine& line) {
  const bool joins = line.code != kQRRecords && !fPending.empty();
  if (!joins && !PlacePending()) return false;
  fPending.push_back(line);
  return true;
}

bool CQR_Printer_Output::PlacePending() {
  int32_t height = 0;
  for (const QRLine& line : fPending) {
    height += Compose(line, false)->height;
    if (IsPageBreak(line.spacing)) break;
  }
  const int32_t top = fHeaderHeight + (fTitles ? fTitles->height : 0);
  const bool fitsPage = height <= fBottom - top;
  // Changes the page only if that helps: something besides the titles stands on it, and the lines
  // don't fit below but would fit an empty page.
  if (fPosition > top && fPosition + height > fBottom && fitsPage && !PrintPage()) return false;
  for (const QRLine& line : std::exchange(fPending, {}))
    if (!Place(line)) return false;
  return true;
}

bool CQR_Printer_Output::Place(const QRLine& line) {
  // The break waits for a following line, so that one behind the last line makes no empty page.
  if (std::exchange(fBreaksPage, false) && !PrintPage()) return false;
  const size_t atTop = fTitles ? 1 : 0;
  // Only here is it known whether the line comes first under the titles, where repeated values
  // show. After a change of page it is composed anew for that reason.
  std::shared_ptr<const Composed> composed = Compose(line, fPage.size() == atTop);
  if (fPosition + composed->height > fBottom && fPage.size() > atTop) {
    if (!PrintPage()) return false;
    composed = Compose(line, true);
  }
  // One that is higher than a page goes on on the next one.
  for (int32_t done = 0; done < composed->inside;) {
    const int32_t room = fBottom - fPosition - kAbove - kBelow, left = composed->inside - done;
    // With 300 points left, room for 100 and a step of 12, 96 are shown and 204 go on. At least
    // one step is placed, so that the loop gets on even without room.
    const int32_t shown = left <= room ? left : std::max(room / composed->step, 1) * composed->step;
    fPage.push_back({composed, fPosition, done, shown});
    fPosition += shown + kAbove + kBelow;
    done += shown;
    if (done < composed->inside && !PrintPage()) return false;
  }
  if (IsPageBreak(line.spacing)) {
    fBreaksPage = true;
  } else {
    // Negative spacing is a percentage of the line's height: -50 behind a line of 27 points leaves
    // 13.
    fPosition += line.spacing >= 0 ? line.spacing : composed->height * -line.spacing / 100;
  }
  return true;
}

// --- Drawing ---

bool CQR_Printer_Output::CheckSession() {
  const int16_t error = PrintSessionError();
  if (error == 0) return !GetPrintProgress().isStopped;
  // Marking the job as stopped lets only the first error be shown; a cancellation isn't reported.
  const bool isKnown = std::exchange(GetPrintProgress().isStopped, true);
  if (!isKnown && error != kPMCancel) gLanguageHost.ShowErrorText(kNotPrinted, error);
  return false;
}

// All sheets are drawn from the same fPage, so it is cleared only after the last one. If a sheet
// returns false, no new page is begun.
bool CQR_Printer_Output::PrintPage() {
  for (const Sheet& sheet : fSheets)
    if (!DrawSheet(sheet)) return false;
  BeginPage();
  return true;
}

bool CQR_Printer_Output::DrawSheet(const Sheet& sheet) {
  GetPrintProgress().isUnfinished = true;
  if (!PrintPageBegin()) {
    CheckSession();
    return false;
  }
  ++fPages;
  {
    // In a block of its own, so that the painter is gone before PrintPageEnd.
    VPrinterPainter painter(PrintSessionGetGraphicsContext());
    painter.PushOrigin(fLeft, fTop);
    DrawPageText(painter, fReport->header, 0, fHeaderHeight - kPageTextGap);
    DrawCells(painter, sheet);
    DrawPageText(painter, fReport->footer, fBottom + kPageTextGap, fFooterHeight - kPageTextGap);
  }
  fHasLastPage = IsLastPrintedPage();
  PrintPageEnd();
  PrintIdleStep();
  // False without an error after the last page that was asked for; HasEnough tells the difference.
  return CheckSession() && !fHasLastPage;
}

void CQR_Printer_Output::DrawPageText(VPainter& painter, const QRPageText& text, int32_t top,
                                      int32_t height) const {
  // Without a head or foot the height is 0 less the gap, so -8.
  if (height <= 0) return;
  if (!text.picture.empty()) DrawPagePicture(painter, text, top, height);
  // Chosen by the position in text.texts, which may hold at most three.
  constexpr QRPlacement kPlacements[] = {kQRPlaceLeft, kQRPlaceCenter, kQRPlaceRight};
  const std::string page = std::to_string(fPages);
  for (size_t i = 0; i < text.texts.size(); ++i)
    QRDrawTextInBox(painter, text.font, QRReplacePageMark(QRReplaceMarks(text.texts[i]), page),
                    kPlacements[i], {0, top, fWidth, height});
}

void CQR_Printer_Output::DrawPagePicture(VPainter& painter, const QRPageText& text, int32_t top,
                                         int32_t height) const {
  const std::shared_ptr<const OwnedValue> picture = PictureValueOf(text.picture);
  const PictureSize size = SizeOfPicture(*picture, fWidth, height);
  // Alignment 0 is left, 1 the middle, 2 right: a picture of 100 in 500 points gets 400 * 1 / 2 =
  // 200. fLeft and fTop are added here because DrawPictureValue doesn't go through the painter and
  // its origin.
  const int32_t left = fLeft + (fWidth - size.width) * text.pictureAlignment / 2;
  Rect area;
  SetRect(&area, left, fTop + top, left + size.width, fTop + top + size.height);
  painter.PrepareText();  // in its port
  DrawPictureValue(*picture, area, kScaledPicture, false);
}

template <class Draw>
void CQR_Printer_Output::ForCells(const Sheet& sheet, const Draw& draw) const {
  for (const Placed& placed : fPage) {
    int32_t left = 0;
    for (size_t column = sheet.first; column < sheet.end; ++column) {
      const int32_t width = std::min<int32_t>(fTable.widths[column], fWidth - left);
      draw(placed, column, VRect(left, placed.top, width, placed.shown + kAbove + kBelow));
      left += width;
    }
  }
}

void CQR_Printer_Output::DrawCells(VPainter& painter, const Sheet& sheet) const {
  ForCells(sheet, [&](const Placed& placed, size_t column, const VRect& box) {
    const QRLineCell& cell = placed.line->line.cells[column];
    QRDrawBackground(painter, cell.look->font, placed.line->line.isOdd, box);
    if (cell.picture)
      DrawCellPicture(painter, cell, box);
    else
      DrawRows(painter, placed, column, box);
  });
  // They lie between cells, whose grounds would cover half of them.
  ForCells(sheet, [&](const Placed& placed, size_t column, const VRect& box) {
    QRDrawBorders(painter, placed.line->line.cells[column].look->borders, box);
  });
}

void CQR_Printer_Output::DrawCellPicture(VPainter& painter, const QRLineCell& cell,
                                         const VRect& box) const {
  Rect area;
  SetRect(&area, fLeft + box.GetX() + kBeside, fTop + box.GetY() + kAbove,
          fLeft + box.GetRight() - kBeside, fTop + box.GetBottom() - kBelow);
  painter.PrepareText();  // in its port
  DrawPictureValue(*cell.picture, area,
                   cell.text.empty() ? PView(kScaledPicture) : PView(cell.text), false);
}

void CQR_Printer_Output::DrawRows(VPainter& painter, const Placed& placed, size_t column,
                                  const VRect& box) const {
  const Composed& composed = *placed.line;
  const auto& rows = composed.rows[column];
  if (rows.empty()) return;
  const QRLineCell& cell = composed.line.cells[column];
  const QRFont& font = QRFont::Of(cell.look->font);
  const int32_t left = box.GetX() + kBeside, width = box.GetWidth() - 2 * kBeside;
  const bool isCut =
      std::ranges::any_of(rows, [&](std::string_view row) { return font.WidthOf(row) > width; });
  if (isCut) painter.SaveClip();
  if (isCut) painter.ClipToRect(box, true);
  QRSetFont(painter, cell.look->font);
  // Page marks are filled in outside the records only, whose texts are drawn as they came.
  const bool isOfRecord = composed.line.code == kQRRecords;
  // Rows that an earlier page has shown get a negative top: with 96 points skipped and rows of 12,
  // the ninth begins at 0.
  int32_t top = -placed.skipped;
  for (const std::string_view row : rows) {
    if (top >= 0 && top < placed.shown) {
      const int32_t baseline = box.GetY() + kAbove + top + font.Ascent();
      const std::string text =
          isOfRecord ? std::string() : QRReplacePageMark(row, std::to_string(fPages));
      QRDrawTextLine(painter, font, isOfRecord ? row : text, cell.placement, left, width, baseline);
    }
    top += font.LineHeight();
  }
  if (isCut) painter.RestoreClip();
}

int16_t CQR_Printer_Output::End(bool isComplete) {
  if (!std::exchange(fIsBegun, false)) return 0;
  // Even a report without lines gets a page. PrintPage is also false after the last page wanted,
  // so fHasLastPage is asked again below.
  if (isComplete && !fHasLastPage) isComplete = PlacePending() && PrintPage();
  isComplete = isComplete || fHasLastPage;
  if (!isComplete && GetPrintProgress().hasDocument) StopPrinting();
  GetPrintProgress().isUnfinished = false;
  const int16_t error = ClosePrintJob();
  // The file that was chosen for this report, say, isn't meant for the next document.
  PrintRecord& record = GetJobPrintRecord();
  if (fReport->asksForSettings || !record.destinationPath.empty()) ForgetLastDocument(record);
  if (error != 0 && error != kPMCancel) gLanguageHost.ShowErrorText(kNotPrinted, error);
  return isComplete ? error : int16_t{kPMCancel};
}

}  // namespace zv
