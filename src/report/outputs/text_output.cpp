/*
 * Turns the lines of a report into one text and writes it when the report is complete.
 * QRTextInMemory makes lines with tabs, which CQR_FileOutput takes for its document, while
 * CQR_HTML_Output collects table rows in a buffer. For documents, Prepare fixes the path, Begin
 * and Write gather the content, and End asks the virtual TakeText for the whole of it. Until then
 * the content stays in memory in the application's encoding; ReportTextAsUtf8 converts it at the
 * end.
 */
#include "report/outputs/text_output.h"

#include <utility>

#include "data/structure/tables.h"
#include "lang/interp/process/document_choice.h"
#include "net/link/language_host.h"
#include "platform/base/text_encodings.h"
#include "report/outputs/report_text.h"
#include "shell/base/locations.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/document_path.h"
#include "toolbox/system/files/fork_replacer.h"

namespace zv {
namespace {

constexpr int16_t kNotWritten = 76;  // message
constexpr std::string_view kPlaceInPage = "<!--Report-->";

constexpr std::string_view kPlainPage =
    "<!DOCTYPE html>\n<html>\n<head>\n<meta charset=\"utf-8\">\n<title></title>\n<style>\n"
    "table { border-collapse: collapse; font-family: sans-serif; font-size: 10pt }\n"
    "th, td { padding: 2px 8px; text-align: left; vertical-align: top; white-space: pre-line }\n"
    "thead th { border-bottom: 1px solid #444 }\n"
    "tr.total td { border-top: 1px solid #444 }\n"
    "tr.group td, tr.total td { font-weight: bold }\n"
    ".right { text-align: right }\n.center { text-align: center }\n"
    "</style>\n</head>\n<body>\n<!--Report-->\n</body>\n</html>\n";

std::string Escaped(std::string_view text) {
  HBuf buffer;
  HBufInit(buffer, false);
  HBufAppendEscaped(buffer, text);
  // Copied before the buffer is disposed of, since the locked data belongs to the buffer.
  std::string escaped(HBufLockedData(buffer), static_cast<size_t>(HBufLength(buffer)));
  HBufDispose(buffer);
  return escaped;
}

// With the report's place, and its table as title.
std::string PlainPage(int16_t table) {
  constexpr std::string_view kTitle = "<title>";
  std::string page(kPlainPage);
  // Goes in right behind the 7 characters of the tag. The name is escaped first, so that a
  // less-than sign in it can't begin a tag or look like kPlaceInPage.
  return page.insert(page.find(kTitle) + kTitle.size(),
                     ReportTextAsUtf8(Escaped(GetTableName(table).View())));
}

// Pictures and repeated cells give an empty text, but the callers still write their cell, so that
// those after it stay in their columns. The page mark is replaced by nothing, as there are no
// pages here.
std::string ShownText(const QRLineCell& cell) {
  return cell.picture || cell.isRepeated ? std::string() : QRReplacePageMark(cell.text, {});
}

}  // namespace

std::string ReportTextAsUtf8(std::string_view text) {
  std::u16string unicode;
  std::string utf8;
  TextToUnicode(text, GetApplicationTextEncoding(), unicode);
  TextFromUnicode(unicode, kTextEncodingUTF8, utf8);
  return utf8;
}

// --- In memory ---

bool QRTextInMemory::Begin(const QRTable& table) {
  // Without titles the text begins with the first record rather than with an empty line.
  return table.titles.cells.empty() || Write(table.titles);
}

bool QRTextInMemory::Write(const QRLine& line) {
  bool isFirst = true;
  for (const QRLineCell& cell : line.cells) {
    if (!std::exchange(isFirst, false)) text += '\t';
    const std::string shown = ShownText(cell);
    // Quotes are needed if a cell begins with one or has a comma or semicolon: a;b"c becomes
    // "a;b""c", while b"c stays as it is.
    const bool isQuoted = isForSpreadsheets &&
                          (shown.starts_with('"') || shown.find_first_of(",;") != shown.npos);
    if (isQuoted) text += '"';
    for (const char character : shown) {
      // Inside a cell these would pass for the end of a cell or line, so each becomes a blank.
      const bool endsCell = character == '\t' || character == '\r' || character == '\n';
      text += endsCell ? ' ' : character;
      if (isQuoted && character == '"') text += character;
    }
    if (isQuoted) text += '"';
  }
  text += '\r';
  return true;
}

int16_t QRTextInMemory::End(bool isComplete) {
  if (!isComplete) text.clear();
  return 0;
}

// --- Documents ---

bool QRDocumentOutput::Prepare(const CQR_Document& report) {
  const std::string name = std::string(GetTableName(report.table).View()) + std::string(fExtension);
  const std::optional<ChosenDocument> chosen =
      SelectDocumentToSave({.path = PView(report.output.path),
                            .defaultName = PView(name),
                            .type = fType,
                            .setDocument = false});
  // Without a choice fPath stays as it was, and the caller learns of it by false.
  if (chosen) fPath = chosen->path;
  return chosen.has_value();
}

int16_t QRDocumentOutput::End(bool isComplete) {
  if (!isComplete) return 0;
  WrittenFork fork{.path = fPath, .type = fType, .creator = gSettings.applicationCreator};
  FindLastPathColon(fPath, fork.volume, fork.folder);
  const OSErr error = ReplaceFork(fork, TakeText());
  if (error != 0)
    gLanguageHost.ShowErrorTextWithDetail(kNotWritten, error, SplitPathAtLastColon(fPath).name);
  return error;
}

std::string CQR_FileOutput::TakeText() {
  std::string text = ReportTextAsUtf8(std::exchange(fText.text, {}));
  // Write has turned the returns inside cells into blanks, so each one found here ends a line.
  for (char& character : text)
    if (character == '\r') character = '\n';
  return text;
}

// --- Web pages ---

CQR_HTML_Output::CQR_HTML_Output(std::string page)
    : QRDocumentOutput("HTML"_4, ".html"), fPage(std::move(page)) {
  HBufInit(fBody, false);
}
CQR_HTML_Output::~CQR_HTML_Output() { HBufDispose(fBody); }

void CQR_HTML_Output::AppendRow(const QRLine& line) {
  // Indexed by the placement, which has to be 0 to 2.
  constexpr std::string_view kClasses[] = {"", " class=\"center\"", " class=\"right\""};
  const bool isTitle = line.code == kQRTitles;
  Append(line.code == kQRTotal        ? "<tr class=\"total\">"
         : line.code >= kQRFirstGroup ? "<tr class=\"group\">"
                                      : "<tr>");
  for (const QRLineCell& cell : line.cells) {
    Append(isTitle ? "<th scope=\"col\"" : "<td");
    Append(kClasses[cell.placement]);
    Append(">");
    HBufAppendEscaped(fBody, ShownText(cell));
    Append(isTitle ? "</th>" : "</td>");
  }
  Append("</tr>\n");
}

bool CQR_HTML_Output::Begin(const QRTable& table) {
  // Kept for TakeText, which may need the table's name as a title.
  fTable = table.report->table;
  Append("<table>\n");
  if (!table.titles.cells.empty()) {
    Append("<thead>\n");
    AppendRow(table.titles);
    Append("</thead>\n");
  }
  return Append("<tbody>\n");
}

bool CQR_HTML_Output::Write(const QRLine& line) {
  AppendRow(line);
  // AppendRow passes over the results of its appends, so a failure is seen here, in the buffer's
  // own error.
  return fBody.error == 0;
}

std::string CQR_HTML_Output::TakeText() {
  // Closes what Begin has opened, so the text can be taken once only.
  Append("</tbody>\n</table>");
  const std::string table =
      ReportTextAsUtf8({HBufLockedData(fBody), static_cast<size_t>(HBufLength(fBody))});
  // A page without the place, or an empty one, gives way to the plain page, which has it; thus the
  // search below finds one in either case. Only the first place is filled.
  const bool hasPlace = fPage.find(kPlaceInPage) != std::string::npos;
  std::string page = hasPlace ? ReportTextAsUtf8(fPage) : PlainPage(fTable);
  return page.replace(page.find(kPlaceInPage), kPlaceInPage.size(), table);
}

}  // namespace zv
