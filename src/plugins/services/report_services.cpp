/*
 * Lets plug-ins build, fill, run and close reports through call blocks. Making or opening a report
 * leaves the number of its area in the handle of the call, and later services find the area again
 * by that number. Designing stands apart: it opens the dialog and hands back bytes, not an area.
 * Results and errors travel back in the same call block, so several fields change their meaning
 * between entry and return.
 */
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "data/structure/tables.h"
#include "lang/interp/process/task_user.h"
#include "plugins/services/services.h"
#include "plugins/services/table_service.h"
#include "report/builder/report_dialog.h"
#include "report/model/report_stream.h"
#include "report/report_area.h"
#include "report/run/report_run.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// Both are -1, so the number alone does not tell a refused property from a cancelled dialog; the
// service that was called does.
constexpr int16_t kNotSet = -1, kCancelled = -1;

// Numbers start at 1: with 3 tables, 1 to 3 pass, while 0 and 4 do not.
bool IsTable(int16_t table) { return table >= 1 && table <= CountTables(); }

// A report is known by the number of its area.
QRArea* ReportOfCall(const Call& call) {
  return QR_GetAreaDocument(static_cast<int32_t>(call.handle));
}

intptr_t HandleOfBytes(std::string_view bytes) {
  return GiveAway(gMemoryMgr.NewHandleFromData(bytes.data(), static_cast<Size>(bytes.size())));
}

// The table is checked before an area is made, so a wrong number leaves 0 in the handle and
// nothing to close.
void MakeReport(Call& call, int16_t) {
  call.error = IsTable(call.shortArg1) ? int16_t{0} : int16_t{kZvNoSuchTable};
  call.handle = call.error == 0 ? NewReportArea(call.shortArg1).Reference() : 0;
}

void OpenReport(Call& call, int16_t selector) {
  // The handle comes in as the address of the stored report and goes out as the area's number, so
  // the bytes must be read before MakeReport overwrites it.
  const auto* bytes = AtAddress<const char>(call.handle);
  // A null address gives an empty view whatever the length says. A negative length counts as 0;
  // cast directly, -1 would become a huge size.
  const std::string_view stored(bytes,
                                bytes ? static_cast<size_t>(std::max<intptr_t>(call.long1, 0)) : 0);
  CQR_Document report(call.shortArg1);
  const bool isRead = ReadReport(stored, QROrigin::kDocument, report);
  // Runs even when the reading failed, so a wrong table is reported ahead of unreadable bytes.
  MakeReport(call, selector);
  if (isRead && call.error == 0) {
    // Set after the reading, so the table of the call holds, whatever the reading left there.
    report.table = call.shortArg1;
    ReportOfCall(call)->report = std::move(report);
  } else if (call.error == 0) {
    // An area without its contents is not handed out. Clearing the handle keeps the caller from
    // using the number of a closed area.
    CloseReportArea(static_cast<int32_t>(call.handle));
    call.handle = 0;
    call.error = kNotSet;
  }
}

void DisposeOfReport(Call& call, int16_t) { CloseReportArea(static_cast<int32_t>(call.handle)); }

void DesignReport(Call& call, int16_t) {
  // Table 0 asks for the default table of the current task.
  const int16_t table = call.shortArg1 != 0 ? call.shortArg1 : CurrentTaskUser()->defaultTable;
  const QuickReportResult result = OpenQuickReportForTable(table);
  call.handle = result.bytes.empty() ? 0 : HandleOfBytes(result.bytes);
  // Cancelling is tested first. An accepted result without a handle counts as lack of memory.
  call.error = !result.isAccepted ? kCancelled
               : call.handle == 0 ? int16_t{kZvNoMemory}
                                  : int16_t{0};
}

void RunReportAsText(Call& call, int16_t) {
  call.long1 = 0;
  const QRArea* area = ReportOfCall(call);
  if (!area || !IsTable(call.shortArg1)) {
    call.error = kZvNoSuchTable;
    return;
  }
  CurrentTaskUser()->defaultTable = call.shortArg1;
  QRTextInMemory output;
  // The run gets its own copy, so a change to the area meanwhile does not reach it.
  const CQR_Document report = area->report;
  call.error = RunReport(report, output);
  if (call.error == 0) call.long1 = HandleOfBytes(output.text);
}

void AddReportColumn(Call& call, int16_t) {
  QRArea* area = ReportOfCall(call);
  if (!area) return;
  // The count is both the place after the last column and the test of success: from 3 columns, the
  // new one goes to index 3, and a count still at 3 means that nothing was inserted.
  const int16_t before = area->report.CountColumns();
  QRAreaInsertField(*area, before, call.shortArg1, call.shortArg2);
  if (area->report.CountColumns() == before || !call.flag1) return;
  std::vector<int16_t> order = area->report.sortOrder;
  // The sort order counts columns from 1, so index 3 is entered as 4.
  order.push_back(static_cast<int16_t>(before + 1));
  QRAreaSetSortOrder(*area, order);
}

// False: there is no such property, column or line.
bool SetProperty(QRArea& area, uint32_t property, const Call& call) {
  const auto first = static_cast<int32_t>(call.long2), second = static_cast<int32_t>(call.long3);
  const CQR_Document& report = area.report;
  const bool isRow = second >= 1 && second <= report.CountRows();
  switch (property) {
    case "HIDE"_4:
    case "SHOW"_4:
      if (first < kQRTotal || first == 0 || first > report.CountRows()) return false;
      QRAreaSetLineHidden(area, first == report.CountRows() ? int32_t{kQRTotal} : first,
                          property == "HIDE"_4);
      return true;
    case "REPT"_4:
      if (!report.HasColumn(first - 1)) return false;
      QRAreaSetColumnRepeated(area, first - 1, second != 0);
      return true;
    case "STAT"_4:
      if (!report.HasColumn(first - 1) || !isRow || call.long4 < 0 || call.long4 >= kQRDeviation)
        return false;
      QRAreaSetCellStatistics(area, first - 1, second - 1, static_cast<int32_t>(call.long4));
      return true;
    case "TITL"_4: {
      if (!report.HasColumn(first - 1)) return false;
      const PView text(call.text);
      // The row number decides what the text becomes: a column title, a column format or the text
      // of one cell. Other numbers set nothing and return false.
      if (second == kQRTitles) QRAreaSetColumnTitle(area, first - 1, text);
      if (second == kQRRecords) QRAreaSetColumnFormat(area, first - 1, text);
      if (isRow) QRAreaSetCellText(area, first - 1, second - 1, text);
      return isRow || second == kQRTitles || second == kQRRecords;
    }
    default: return false;
  }
}

void SetReportProperty(Call& call, int16_t) {
  QRArea* area = ReportOfCall(call);
  const bool isSet = area && SetProperty(*area, static_cast<uint32_t>(call.long1), call);
  call.error = isSet ? int16_t{0} : kNotSet;
}

constexpr HostService kServices[] = {
    {kZvMakeReport, MakeReport},
    {kZvOpenReport, OpenReport},
    {kZvDisposeOfReport, DisposeOfReport},
    {kZvDesignReport, DesignReport},
    {kZvRunReport, RunReportAsText},
    {kZvAddReportColumn, AddReportColumn},
    {kZvSetReportProperty, SetReportProperty},
};

}  // namespace

void InstallReportServices() { RegisterHostServices(kServices); }

}  // namespace zv
