/*
 * Prints a page by cutting its extent into sheets and drawing those that hold a visible object.
 * PrintPages copies the document, settles the print record, opens a PageJob and draws the copy
 * once, or once for each selected record of a table. PageJob replaces the shared print record and
 * progress option, and its End puts them back and gives the error. Dialogs and messages for the
 * user are wrapped around this; SetUpPage changes the stored sheet size instead.
 */
#include "chart/printing/page_printer.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "chart/dialogs/field_dialogs.h"
#include "chart/document/chart_change.h"
#include "chart/document/objects/object_drawing.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/page_extent.h"
#include "chart/document/text/reference_values.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/files/page_files.h"
#include "data/records/current_record.h"
#include "data/records/kept_records.h"
#include "data/records/lists_behind.h"
#include "data/records/named_selections.h"
#include "data/structure/tables.h"
#include "forms/print/form_printer.h"
#include "forms/print/windows_aside.h"
#include "forms/runtime/userenv/user_list.h"
#include "shell/printing/print_job.h"
#include "shell/printing/print_progress.h"
#include "toolbox/graphics/printing/print_session.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

// An empty string means that no record is stored, so a fresh one is validated. StoredRecord gives
// that same empty string when it gets no handle.
PrintRecord PrintRecordOf(const PageFormat& format) {
  PrintRecord record;
  if (!format.printRecord.empty()) UseOldPrintRecord(record, format.printRecord);
  ValidatePrintRecord(record);
  return record;
}

std::string StoredRecord(const PrintRecord& record) {
  const OwnedHandle stored = GetOldPrintRecord(record);
  return stored ? std::string(*stored, static_cast<size_t>(GetHandleSize(stored.get())))
                : std::string();
}

// A sheet that the paper has no room for is printed smaller.
void FitSheet(PrintRecord& record, const PageFormat& format) {
  const Rect page = GetPrintableRect(record);
  // The tighter direction decides: room for 500 of 1000 pixels across and 900 of 1000 down gives
  // 0.5, and a scale of 100 becomes 50. Rounding down keeps the result within the paper.
  const double factor = std::min(double(page.right) / PixelsOfUnits(format.width),
                                 double(page.bottom) / PixelsOfUnits(format.height));
  if (page.right <= 0 || page.bottom <= 0 || factor >= 1) return;
  double scale = 100;
  PMGetScale(record.Format(), &scale);
  PMSetScale(record.Format(), std::max(std::floor(scale * factor), 1.0));
  ValidatePrintRecord(record);
}

// --- Sheets ---

// What only touches the edge of a sheet isn't on it. Lines have no width.
bool IsBetween(int32_t from, int32_t to, int32_t begin, int32_t end) {
  // An object from 100 to 200 isn't on the sheet that begins at 200, as 200 > 200 fails. A line at
  // 200 has equal ends and counts for both sheets that meet there.
  return from == to ? begin <= from && from <= end : from < end && to > begin;
}

// That have something on them, in their order.
std::vector<DocRect> SheetsOf(const PageFormat& format, const ChartObjectList& objects,
                              bool acrossFirst) {
  const DocRect& extent = format.extent;
  const auto countOf = [](int64_t length, int32_t sheet) {
    // Rounds up: 2100 units on sheets of 1000 give 3099 / 1000 = 3. An empty extent still has one
    // sheet.
    return static_cast<int32_t>(std::max<int64_t>((length + sheet - 1) / sheet, 1));
  };
  const int32_t width = std::max(format.width, kUnitsPerPixel),
                height = std::max(format.height, kUnitsPerPixel);
  const int32_t across = countOf(extent.Width(), width), down = countOf(extent.Height(), height);
  std::vector<DocRect> sheets;
  for (int32_t i = 0; i < across * down; ++i) {
    // With 3 across and 2 down, i = 4 is column 1, row 1 when going across first, otherwise column
    // 2, row 0.
    const int32_t column = acrossFirst ? i % across : i / down,
                  row = acrossFirst ? i / across : i % down;
    DocRect sheet;
    sheet.left = AddUnits(extent.left, int64_t{column} * width);
    // Vertical units grow upwards, so each lower row has a smaller top. The last column and row
    // are cut off at the extent.
    sheet.top = AddUnits(extent.top, -int64_t{row} * height);
    sheet.right = std::min(AddUnits(sheet.left, width), extent.right);
    sheet.bottom = std::max(AddUnits(sheet.top, -int64_t{height}), extent.bottom);
    const bool hasObject = std::ranges::any_of(objects, [&](const ChartObjectRef& object) {
      const DocRect place = ExtentOf(*object);
      return !object->isHidden && IsBetween(place.left, place.right, sheet.left, sheet.right) &&
             IsBetween(place.bottom, place.top, sheet.bottom, sheet.top);
    });
    if (hasObject) sheets.push_back(sheet);
  }
  return sheets;
}

// One that is smaller than the paper stands in its middle.
void DrawSheet(const ChartDocument& page, const DocRect& sheet) {
  const PageFormat& format = page.GetSize();
  const auto margin = [](int64_t paper, int64_t drawn) {
    // Half of what is left over: 1000 units of paper and 600 drawn leave 200 before the page. A
    // larger page starts at 0.
    return drawn < paper ? PixelsOfUnits((paper - drawn) / 2) : int16_t{0};
  };
  const PagePlace place{
      {sheet.top, sheet.left},
      {margin(format.height, format.extent.Height()), margin(format.width, format.extent.Width())}};
  ClipSaver clip;
  clip.ClipTo(place.ToPort(sheet));
  DrawObjects(page.GetObjects(), {place, page.settings.showsValues}, sheet);
}

// --- The job. The program's own settings are there again afterwards. ---

class PageJob {
 public:
  // Members are set in the order of their declaration, so fBefore is taken after the job has begun
  // and before its record is replaced. isQuiet can only hide the progress; false doesn't show what
  // was hidden already.
  PageJob(const PrintRecord& record, bool isQuiet)
      : fError(BeginPrintJob()),
        fBefore(GetJobPrintRecord()),
        fWasHidden(std::exchange(GetPrintOptions().hidesProgress,
                                 isQuiet || GetPrintOptions().hidesProgress)) {
    if (fError != 0) return;
    GetJobPrintRecord() = record;
    GetPrintProgress().isUnfinished = true;
  }
  ~PageJob() { End(); }
  PageJob(const PageJob&) = delete;
  PageJob& operator=(const PageJob&) = delete;

  bool IsStopped() const { return fError != 0 || GetPrintProgress().isStopped; }

  void Print(const ChartDocument& page) {
    for (const DocRect& sheet :
         SheetsOf(page.GetSize(), page.GetObjects(), page.settings.printsAcrossFirst)) {
      if (IsStopped() || (GetPrintProgress().page > 0 && IsLastPrintedPage())) return;
      if (!PrintPageBegin()) {
        // An error kept here also ends the loop over records, through IsStopped, and makes End
        // stop the job instead of closing it normally.
        fError = PrintSessionError();
        return;
      }
      DrawSheet(page, sheet);
      PrintPageEnd();
      fHasPrinted = true;
    }
  }

  bool HasPrinted() const { return fHasPrinted; }

  int16_t End() {
    // The work is done once. PrintPages calls End for the result, and the destructor's later call
    // finds fIsOver set and changes nothing.
    if (std::exchange(fIsOver, true)) return fError;
    if (fError == 0) {
      GetPrintProgress().isUnfinished = false;
      GetPrintProgress().note = {};
      fError = ClosePrintJob();
    } else if (HoldsPrintJob()) {
      StopPrinting();
      FinishPrintJob();
    }
    GetJobPrintRecord() = fBefore;
    GetPrintOptions().hidesProgress = fWasHidden;
    return fError;
  }

 private:
  int16_t fError;
  const PrintRecord fBefore;
  const bool fWasHidden;
  bool fIsOver = false, fHasPrinted = false;
};

// With the values of each record. Those that others have deleted meanwhile are left out.
void PrintRecords(PageJob& job, ChartDocument& page, int16_t table) {
  page.settings.showsValues = true;
  // Declared first and so destroyed last, after windows, looksOnly and inHand.
  const KeptRecords kept;
  const RecordsInHand inHand(table);
  const TableState& state = *StateOfTable(table);
  const LoadsWithoutLock looksOnly(*StateOfTable(table));
  const FollowRelations follow{.manyToOne = true};
  const StWindowsAside windows(GetTable(table), follow);
  const std::optional<std::vector<int32_t>> records = GetSelectionRecordNumbers(table, {});
  if (!records) return LoadPrintedRecord({}, table, {});  // which ends the printing
  for (size_t i = 0; i < records->size() && !job.IsStopped(); ++i) {
    LoadPrintedRecord((*records)[i], table, follow);
    windows.ShowEntered();
    // state is a reference and shows the outcome of the load just done. A skipped record still
    // uses up its number: when the second of 3 is gone, the next is shown as 3 of 3.
    if (!state.isLoaded || job.IsStopped()) continue;
    RefreshReferences(page);
    StopUnlessRelatedAreRead(table);
    ShowPrintedRecord(static_cast<int32_t>(i) + 1, static_cast<int32_t>(records->size()));
    job.Print(page);
  }
}

// The page as it is now: whatever becomes of it while others work, and nothing changes it.
std::shared_ptr<ChartDocument> CopyOf(const ChartDocument& document) {
  const auto copy = ChartDocument::Make();
  copy->Replace({document.GetObjects(), document.GetSize(), {}}, document.settings,
                document.GetLastId());
  return copy;
}

void Print(ChartArea& area, int16_t table) {
  area.EndDrawing();
  // Shared, so that the page outlives an area that is closed during the dialog; area isn't used
  // once its title is taken.
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  SetPrintJobName(area.GetTitle());
  const int16_t error = PrintPages(*page, {.table = table, .asks = true});
  if (error != 0 && error != kPageCancelled) ShowPageError(error);
}

}  // namespace

int16_t PrintPages(ChartDocument& document, const PagePrinting& how) {
  constexpr int16_t kNoRecords = 15, kEmptyPage = 16;
  // The document must be owned by a shared_ptr, or shared_from_this throws. Printing by records
  // switches on values and refreshes references, hence the work on a copy.
  const std::shared_ptr<ChartDocument> kept = document.shared_from_this(), page = CopyOf(document);
  PrintRecord record = PrintRecordOf(page->GetSize());
  if (how.asks && !PrintDialogAndBegin(record)) return kPageCancelled;
  FitSheet(record, page->GetSize());
  PageJob job(record, how.isQuiet);
  if (how.table > 0 && StateOfTable(how.table)) {
    PrintRecords(job, *page, how.table);
  } else {
    FollowRecords(*page);
    job.Print(*page);
  }
  // Asked before End, which can overwrite fError with the result of closing.
  const bool isStopped = job.IsStopped();
  const int16_t error = job.End();
  if (error == 0 && !isStopped && !job.HasPrinted()) return how.table > 0 ? kNoRecords : kEmptyPage;
  return error == kPMCancel ? kPageCancelled : error;
}

void PrintPage(ChartArea& area) { Print(area, 0); }

// Whose fields the page shows; 0: none.
static int16_t TableOnPage(const ChartDocument& page) {
  // The first positive number wins: references to tables -1, 0, 3 and 5 give 3.
  int16_t table = 0;
  ForEachObject(page.GetObjects(), [&](const ChartObject& object) {
    const auto* text = object.As<ChartObject::Text>();
    for (size_t i = 0; text && i < text->references.size() && table == 0; ++i)
      table = std::max(text->references[i].table, int16_t{0});
    return table == 0;
  });
  return table;
}

void PrintPageForRecords(ChartArea& area) {
  // The area can be gone once the dialog returns, so it is looked up again by this number instead
  // of being used directly.
  const int32_t reference = area.GetReference();
  int16_t first = TableOnPage(area.GetDocument());
  if (first == 0) first = area.GetTable() != 0 ? area.GetTable() : GetUserTable();
  const KeptRecords kept;  // he may search and sort in the dialog
  const int16_t table = RunRecordsDialog(first);
  ChartArea* open = ChartArea::Find(reference);
  if (table != 0 && open) Print(*open, table);
}

// The number of sheets stays, and with it everything that stands on them.
void SetUpPage(ChartArea& area) {
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  PrintRecord record = PrintRecordOf(page->GetSize());
  if (!PageSetupDialog(record) || !page->IsEditable()) return;
  ChartChange change(*page, ChartUndoKind::kPageSize);
  PageFormat& format = change.EditSize();
  const Rect sheet = GetPrintableRect(record);
  Rect paper;
  GetPaperRect(record, paper);
  // Counted with the old size, before that is overwritten. An extent of 2500 on sheets 1000 wide
  // has 3 across; at a new width of 800 it becomes 2400.
  const int64_t across =
                    std::max<int64_t>((format.extent.Width() + format.width - 1) / format.width, 1),
                down = std::max<int64_t>(
                    (format.extent.Height() + format.height - 1) / format.height, 1);
  format.printRecord = StoredRecord(record);
  if (sheet.right <= 0 || sheet.bottom <= 0) return;
  // The printable area starts at 0, so the paper's left and top edges lie below zero: paper from
  // -18 to 594 with 576 printable gives 18 on either side.
  format.marginLeft = static_cast<int16_t>(-paper.left);
  format.marginTop = static_cast<int16_t>(-paper.top);
  format.marginRight = static_cast<int16_t>(paper.right - sheet.right);
  format.marginBottom = static_cast<int16_t>(paper.bottom - sheet.bottom);
  const int32_t width = UnitsOfPixels(sheet.right), height = UnitsOfPixels(sheet.bottom);
  if (width == format.width && height == format.height) return;
  format.width = width;
  format.height = height;
  SetExtent(format, across * width, down * height, page->GetObjects());
}

}  // namespace zv
