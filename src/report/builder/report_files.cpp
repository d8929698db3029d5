/*
 * Connects the report of an area with the user's document. Opening and reverting share one reader,
 * while saving and beginning anew have their own way. Whichever succeeds sets documentPath and
 * documentBytes together, so the bytes are the report as it was when that path was set. A
 * cancelled or failed read or write returns before either is touched.
 */
#include "report/builder/report_files.h"

#include <utility>

#include "data/structure/tables.h"
#include "report/builder/builder_commands.h"
#include "report/model/report_stream.h"
#include "shell/save_question.h"
#include "toolbox/system/files/document_path.h"

namespace zv {
namespace {

// Without a path the user chooses it.
UserDocument DocumentOf(QRArea& area, PView path) {
  return {.type = kReportDocument,
          .readError = 75,
          .writeError = 76,
          .path = path,
          .version = &area.documentVersion};
}

bool Read(QRArea& area, PView path, int32_t command) {
  const auto take = [&area](std::string_view bytes) {
    return ReadReport(bytes, QROrigin::kDocument, area.report);
  };
  PStr<255> from;
  const UserDocument kind = DocumentOf(area, path);
  if (!ReadUserDocument(kind, take, &from)) return false;
  area.documentPath = from;
  // Written from the report, not kept from the file, so that they have the same form as those
  // SaveReport keeps.
  area.documentBytes = WriteReport(area.report);
  // The old selection names cells that the new report may not have.
  area.selection = {};
  area.Changed(ReportCommandName(command));
  return true;
}

}  // namespace

void NewReport(QRArea& area) {
  area.report = CQR_Document(area.report.table);
  area.documentPath = {};
  area.documentBytes = WriteReport(area.report);
  area.selection = {};
  area.Changed(ReportCommandName(kQRNew));
}

bool OpenReport(QRArea& area) { return Read(area, {}, kQROpen); }

bool RevertReport(QRArea& area) {
  // A copy, since Read sets area.documentPath while it still has the path it was given.
  const PStr<255> path = area.documentPath;
  return Read(area, path, kQRRevert);
}

bool SaveReport(QRArea& area, bool asksForPlace) {
  // A report without a document has an empty path, so the user is asked for a place even if
  // asksForPlace is false.
  const PStr<255> path = asksForPlace ? PStr<255>() : area.documentPath;
  PStr<63> name(area.documentPath.IsEmpty() ? PView(GetTableName(area.report.table))
                                            : PView(SplitPathAtLastColon(area.documentPath).name));
  std::string bytes = WriteReport(area.report);
  PStr<255> to;
  const UserDocument kind = DocumentOf(area, path);
  if (!WriteUserDocument(kind, name, bytes, &to)) return false;
  area.documentPath = to;
  area.documentBytes = std::move(bytes);
  return true;
}

bool MayLeaveReport(QRArea& area, WindowRef window) {
  if (area.documentPath.IsEmpty() || area.IsSaved()) return true;
  const SaveAnswer answer = AskSaveRecord(window, "NQR_Save");
  // Cancelling the question keeps the report, and so does a save that fails or is cancelled.
  return answer == SaveAnswer::kDontSave ||
         (answer == SaveAnswer::kSave && SaveReport(area, false));
}

}  // namespace zv
