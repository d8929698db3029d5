/*
 * Puts errors into words, shows them and leaves their codes where the interpreter finds them. Most
 * reporting functions build a Message and hand it to Report, which shows it through Show and
 * ShowErrorDialog, sets the variable ERROR for an error method and then sets PendingRuntimeError.
 * When the process has an error method that can run, Show stays silent and the method is left to
 * deal with the error. The ShowErrorText functions only show a dialog and leave no code behind.
 */
#include "lang/interp/process/error_dialogs.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <initializer_list>
#include <string>
#include <utility>

#include "data/structure/tables.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/modal_scope.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/task_user.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "resources/design/toolkit.h"
#include "resources/lang/errors.h"
#include "resources/lang/query_commands.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/name_list.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/interrupted_work.h"

namespace zv {
namespace {

// Both switches hold for all processes at once, unlike gOpenReports.
bool gShowsErrors = true;
bool gTransfersRecords = false;

// Each kind of report shows one dialog at a time in a process; what it meets meanwhile is only
// kept.
enum Reporter : uint16_t {
  // No bit at all, so the test in Show never finds it open and such dialogs may nest. The other
  // values must stay single, distinct bits.
  kAnyNumber = 0,  // of dialogs
  kError = 1,
  kErrorWithText = 2,
  kErrorCodeWithText = 4,
  kPluginError = 8,
  kOdbcError = 16,
  kXsltError = 32,
  kSoapError = 64,
  kErrorWithMessage = 128,
};
// The bits of the reporters whose dialogs are open now in this process.
PerProcess<uint16_t> gOpenReports;

// Given back while a dialog opens, so that it opens even after memory ran out.
constexpr Size kReserve = 10000;
// Released by ShowErrorDialog before it opens its dialog, and allocated again after the dialog has
// closed.
OwnedHandle gReserve;

struct Message {
  PStr<255> first, second, third;
};

void Show(Reporter reporter, const Message& message, int16_t code) {
  // Only the dialog is left out here. Report goes on to store the code, so an error that comes
  // while a dialog of its kind is open still counts.
  if (HasErrorMethod() || !gShowsErrors || (*gOpenReports & reporter)) return;
  *gOpenReports |= reporter;
  ShowErrorDialog(message.first, message.second, message.third, code);
  *gOpenReports &= ~reporter;
}

// What the language's variable ERROR becomes, for the error method.
void StoreError(int16_t code) {
  // Without an error method that can run, ERROR keeps its former value.
  if (HasErrorMethod()) SetERRORVariable(code);
}

// The user knows that, but the method may need what he has stopped.
void ReportStop() {
  // An error that is already pending stops the method anyway, so the user isn't asked and that
  // code isn't replaced.
  if (PendingRuntimeError() != 0) return;
  const ModalScope alone;
  // Where no dialog may appear, the stop takes effect without a question.
  if (!MayShowErrors() || !AskToGoOn(kAskStopMethodText)) PendingRuntimeError() = kStoppedByUser;
}

void Report(Reporter reporter, const Message& message, int16_t code) {
  // A stop by the user counts only while a method runs. Without an error method ReportStop asks
  // him; with one, the stop goes on like any other error.
  if (code == kStoppedByUser && !gLanguageHost.IsRunningMethod()) return;
  if (code == kStoppedByUser && !HasErrorMethod()) return ReportStop();
  Show(reporter, message, code);
  StoreError(code);
  // Set whether or not a dialog appeared, and last, so that this code stands over one that was
  // left pending while the dialog was open.
  PendingRuntimeError() = code;
}

PStr<255> Join(PView first, PView second, PView third = {}, PView fourth = {}) {
  PStr<255> joined;
  ConcatPascalStrings(joined, {first, second, third, fourth});
  return joined;
}

PStr<255> JoinLines(std::initializer_list<PView> lines) {
  std::string joined;
  // Empty lines leave no gap: "a", "" and "b" give "a b".
  for (const PView line : lines)
    if (!line.empty()) joined += (joined.empty() ? "" : " ") + std::string(line);
  return PStr<255>(joined);
}

constexpr int16_t kFileDetail = 1, kNumberDetail = 6, kTableDetail = 7, kRecordDetail = 8,
                  kFieldDetail = 9;
PStr<255> Detail(int16_t kind, PView text) {
  return Join(GetIndexedString(kErrorDetailTexts[kind]), text);
}
PStr<255> Detail(int16_t kind, int32_t number) { return Detail(kind, std::to_string(number)); }

// The dialog has two lines for it: of a long path the end shows, which names the document.
PStr<255> FileDetail(PView path) {
  constexpr size_t kLongestShown = 76;
  if (path.size() <= kLongestShown) return Detail(kFileDetail, path);
  // Of 100 characters the last 76 are taken, then cut to begin at the first separator among them,
  // so that no folder name shows in part. Without a separator all 76 stay.
  const PView end = path.substr(path.size() - kLongestShown);
  const size_t folder = end.find_first_of(":/");
  constexpr char kMore[] = "\xC9";
  return Detail(kFileDetail, Join(kMore, end.substr(folder == end.npos ? 0 : folder)));
}

// A record could not be loaded or saved; with a document, it could not be received or sent.
int16_t MessageOfRecords(int16_t message) {
  // Only message 22 changes, and only while SetRecordTransfer has the switch on; it then becomes
  // 78.
  constexpr int16_t kRecord = 22, kTransferredRecord = 78;
  return message == kRecord && gTransfersRecords ? kTransferredRecord : message;
}

Message RecordMessage(int16_t message, int16_t table, int32_t record) {
  Message made{.first = GetIndexedString(kErrorMessageTexts[MessageOfRecords(message)]),
               .second = Detail(kTableDetail, gStructure.TableName(table))};
  // A negative record leaves the line with the table alone; record 0 is shown.
  if (record >= 0) made.second = Join(made.second, Detail(kRecordDetail, record));
  return made;
}

// One of them has the value that isn't free. The form may not show it.
constexpr int16_t kValueIsTaken = 10602;
PStr<255> NamesOfUniqueFields(int16_t table) {
  std::string names;
  const TableDefinition definition = GetTable(table);
  // Fields count from 1. A table without a definition ends the loop at once and gives empty text,
  // as does one without unique fields.
  for (int16_t i = 1; definition && i <= definition.FieldCount(); ++i)
    if (definition.Field(i).attributes & kFieldUnique)
      AddName(names, gStructure.FieldName(table, i));
  return names.empty() ? PStr<255>() : Detail(kFieldDetail, names);
}

// A run of codes shares one row: for 10602 the row {10600, 10608, 120} gives item 120 + 10602 -
// 10600 = 122. Codes and texts of a run must therefore stay in the same order.
struct CodeTexts {
  int16_t first, last;  // codes
  int16_t item;         // the text of the first one
};
// Of one item each, and of runs whose texts follow one another.
constexpr CodeTexts kCodeTexts[] = {
    {17, 17, 21},        {27, 27, 22},        {33, 34, 2},         {35, 35, 49},
    {36, 37, 4},         {38, 38, 50},        {39, 40, 6},         {42, 45, 8},
    {46, 46, 10},        {47, 48, 12},        {49, 49, 12},        {50, 50, 130},
    {51, 51, 51},        {54, 54, 52},        {108, 108, 23},      {120, 120, 53},
    {124, 124, 54},      {128, 128, 24},      {200, 201, 47},      {4100, 4101, 25},
    {8150, 8151, 27},    {9910, 9914, 94},    {9915, 9921, 101},   {9922, 9923, 109},
    {9924, 9924, 114},   {9925, 9935, 83},    {9938, 9938, 59},    {9948, 9948, 58},
    {9949, 9949, 57},    {9950, 9950, 56},    {9955, 9955, 55},    {9956, 9956, 46},
    {9958, 9958, 45},    {9976, 9976, 44},    {9977, 9977, 43},    {9983, 9983, 42},
    {9984, 9984, 41},    {9985, 9985, 40},    {9986, 9986, 124},   {9987, 9987, 39},
    {9989, 9989, 33},    {9990, 9990, 32},    {9991, 9991, 31},    {9992, 9992, 30},
    {9993, 9993, 29},    {9994, 9994, 19},    {9995, 9995, 18},    {9996, 9996, 17},
    {9997, 9997, 16},    {9998, 9998, 14},    {9999, 9999, 15},    {10500, 10504, 34},
    {10505, 10507, 111}, {10600, 10608, 120}, {10609, 10609, 137}, {30879, 30879, 129},
    {30880, 30880, 132}, {30881, 30881, 138}, {10011, 10011, 131}, {1303, 1303, 133},
    {194, 194, 134},     {61, 61, 135},       {100, 100, 23},      {202, 202, 12},
    {203, 203, 3},       {204, 204, 136},     {208, 208, 9},       {210, 210, 136},
    {211, 211, 136},     {213, 213, 135},     {217, 217, 13},      {219, 219, 5},
    {600, 600, 55},      {5000, 5000, 136},   {10610, 10612, 139}};

// The number in place of the first mark.
PStr<255> FillNumber(PView pattern, int32_t number) {
  std::string text(pattern);
  // npos is the largest size_t, so min picks the mark that is there, or the earlier of two. Both
  // are two characters long, which the replacement counts on.
  const size_t mark = std::min(text.find("%i"), text.find("%S"));
  if (mark != std::string::npos) text.replace(mark, 2, std::to_string(number));
  return text;
}

// Empty: the code has no words of its own.
PStr<255> TextOfCode(int32_t number) {
  // 9750 gives item 1 and 9758 item 9.
  if (number >= 9750 && number <= 9758) return GetIndexedString(kUserFormErrorTexts[number - 9749]);
  if (number == 9759) return GetIndexedString(kLibraryNotOpenedText);
  if (number == 9760) return GetIndexedString(kUserFormErrorTexts[12]);
  if (number == 9850) return GetIndexedString(kNoReportAreaText);
  // The distance from 9850 is the number of the argument: 9853 puts 3 into the text.
  if (number > 9850 && number <= 9869)
    return FillNumber(GetIndexedString(kInvalidArgumentText), number - 9850);

  // The first row that holds the code wins.
  for (const CodeTexts& texts : kCodeTexts) {
    if (number >= texts.first && number <= texts.last)
      return GetIndexedString(kErrorCodeTexts[texts.item + number - texts.first]);
  }
  return {};
}

void PutInHandle(Handle handle, std::string_view text) {
  // Without a handle, or when it can't be resized, the text is dropped without an error.
  if (!handle || SetHandleSizeErr(handle, static_cast<Size>(text.size())) != 0) return;
  std::memcpy(*handle, text.data(), text.size());
}

}  // namespace

bool HasErrorMethod() {
  const TaskUser* user = CurrentTaskUser();
  if (!user || !user->hasErrorMethod) return false;
  // Looked up by name at each call, so a method that no longer exists or may not run counts as
  // none, and the dialogs come back.
  const int16_t method = gLanguageHost.FindProjectMethod(user->errorMethod);
  return method != 0 && gLanguageHost.MayRunMethod(method);
}

bool RunsErrorMethod() {
  const TaskUser* user = CurrentTaskUser();
  // The name is still there but the flag is off. HasErrorMethod is false in this state, so an
  // error met now gets a dialog and isn't left to the error method again.
  return user && !user->hasErrorMethod && !user->errorMethod.IsEmpty();
}

bool MayShowErrors() {
  const TaskUser* user = CurrentTaskUser();
  // Without a process user nothing speaks against a dialog.
  if (!user) return true;
  return !(user->editsMethod && !user->editsMethodAnyway) && !user->abortRequested &&
         !user->evaluatesQuietly;
}

// False when the user cancelled, and also when no dialog could be shown; the error is then noted
// with the running statement instead.
bool ShowErrorDialog(PView first, PView second, PView third, int16_t code) {
  const PStr<255> codeText = ErrorCodeToText(code);
  if (!MayShowErrors()) {
    NoteUnseenError(JoinLines({first, codeText, third, second}), gRunningCode.CurrentStatement());
    return false;
  }
  const ModalScope alone;
  // Must come before Open, which may need this memory.
  gReserve.reset();
  // A third text needs the dialog with room for it; callers choose between the two by leaving
  // `third` empty.
  const std::unique_ptr<Dialog> dialog =
      gDialogHost.Open(third.empty() ? "ErrorAction" : "ErrorRuntime", nullptr);
  dialog->SetText("Mess0", first);
  dialog->SetText("Mess1", second);
  dialog->SetText("Mess2", codeText);
  dialog->SetText("Mess3", third);
  PStr<31> hit;
  // The button "bAdd" ends the dialog as well, though Step would go on.
  while (dialog->Step(hit) && hit != "bAdd") {
  }
  // A reserve that is there already is kept, so that none is allocated twice.
  if (!gReserve) gReserve = OwnedHandle(NewHandle(kReserve));
  return !dialog->WasCancelled();
}

PStr<255> ErrorCodeToText(int16_t code) {
  // The sign doesn't matter for the words: -9999 and 9999 read the same. int32_t also holds the
  // amount of -32768, which int16_t can't.
  const int32_t number = std::abs(code);
  const PStr<255> text = TextOfCode(number);
  return text.IsEmpty() ? Join(GetIndexedString(kNumberedErrorText), std::to_string(number)) : text;
}

// Turns off dialogs only; Report still stores the code and makes it pending.
void SetErrorDisplay(bool on) { gShowsErrors = on; }
void SetRecordTransfer(bool running) { gTransfersRecords = running; }

void ShowErrorText(int16_t message, int16_t code) { ShowErrorTextWithDetail(message, code, {}); }
// Like its neighbours it goes past Show, so an error method doesn't keep the dialog away;
// MayShowErrors still can.
void ShowErrorTextWithNumber(int16_t message, int16_t code, int32_t number) {
  if (gShowsErrors)
    ShowErrorDialog(GetIndexedString(kErrorMessageTexts[message]), Detail(kNumberDetail, number),
                    {}, code);
}
void ShowErrorTextWithDetail(int16_t message, int16_t code, PView detail) {
  if (!gShowsErrors) return;
  const PStr<255> second = detail.empty() ? PStr<255>() : Detail(kFileDetail, PStr<80>(detail));
  ShowErrorDialog(GetIndexedString(kErrorMessageTexts[message]), second, {}, code);
}

void ReportError(int16_t message, int16_t code) {
  Report(kError, {GetIndexedString(kErrorMessageTexts[message])}, code);
}

void ReportErrorWithText(int16_t message, int16_t code, PView text) {
  // Show and StoreError without Report: PendingRuntimeError stays as it was, so this error reaches
  // a method through ERROR alone.
  Show(kErrorWithText, {GetIndexedString(kXmlErrorTexts[message]), text}, code);
  StoreError(code);
}

// With no message of its own, the dialog has only the words for the code.
void ReportErrorCode(int16_t code) { Report(kAnyNumber, {}, code); }

void ReportErrorWithMessage(int16_t code, PView text) {
  Report(kErrorWithMessage, {text}, code);
  // Report has stored the code as it is; this replaces it by its negative. For code 5 ERROR ends
  // as -5, while PendingRuntimeError keeps 5. SetErrorAndReport does the same under its own
  // reporter bit.
  StoreError(static_cast<int16_t>(-code));
}

void SetErrorAndReport(int16_t code, PView text) {
  Report(kErrorCodeWithText, {text}, code);
  StoreError(static_cast<int16_t>(-code));
}

void ReportFileError(int16_t message, int16_t code, PView file) {
  Report(kAnyNumber, {GetIndexedString(kErrorMessageTexts[message]), FileDetail(file)}, code);
}

void ReportVariableMemoryError(int16_t message, int16_t code) {
  constexpr int16_t kVariableMemory = 10001;
  if (gShowsErrors) ShowErrorDialog(GetIndexedString(kErrorMessageTexts[message]), {}, {}, code);
  // Always 10001, whatever `code` the dialog showed, and also when no dialog was allowed.
  PendingRuntimeError() = kVariableMemory;
}

void ReportPluginError(int16_t message, int16_t code, PView text) {
  Report(kPluginError, {GetIndexedString(kErrorMessageTexts[message]), text}, code);
}

void ReportDatabaseError(int16_t message, int16_t code, int16_t table, int32_t record) {
  constexpr int16_t kDiskFull = 9999;  // reported by its amount
  Message made = RecordMessage(message, table, record);
  // Both signs of the code count. The names go into the third text, which also brings up the
  // larger dialog.
  if (std::abs(code) == kValueIsTaken) made.third = NamesOfUniqueFields(table);
  // Only the positive code is turned round: 9999 is passed on as -9999, for which ErrorCodeToText
  // finds the same words.
  Report(kAnyNumber, made, code == kDiskFull ? static_cast<int16_t>(-kDiskFull) : code);
}

void ReportRecordAccessError(int16_t message, int16_t code, int16_t table, int32_t record) {
  // Looking up names and running a dialog may change LastError, which the caller may still want;
  // it is put back at the end.
  const OSErr lastError = LastError;
  // True when the message was exchanged for the one about transferred records. The record number
  // is then left out by passing -1.
  const bool namesTableOnly = MessageOfRecords(message) != message;
  Message made = RecordMessage(message, table, namesTableOnly ? -1 : record);
  made.third = GetIndexedString(kRecordMayBeInUseText);
  Report(kAnyNumber, made, code);
  LastError = lastError;
}

void FormatOdbcError(int16_t code, Handle message, const char* sqlState, int32_t nativeError) {
  constexpr int16_t kDriverError = 9900;
  constexpr TextList kOdbcMessages{49};
  Message made{.first = "Zv ODBC error"};
  // `message` works both ways: for 9900 it brings the driver's text, for 9902 to 9911 it receives
  // ours. The text index is code - 9901, so 9902 takes the first text and 9911 the tenth.
  if (code == kDriverError) {
    made.first = "ODBC error";
    if (message) made.second = std::string_view(*message, GetHandleSize(message));
    made.third = Join("SQLState : ", sqlState, "\r\nNative Error : ", std::to_string(nativeError));
  } else if (code > kDriverError + 1 && code <= kDriverError + 11) {
    made.second = GetIndexedString(kOdbcMessages[code - kDriverError - 1]);
    PutInHandle(message, made.second.View());
  }
  Report(kOdbcError, made, code);
}

void FormatXsltError(bool failed, Handle message, int32_t line, int32_t column) {
  constexpr int16_t kXsltFailed = 9980;
  // Without a failure nothing is touched, neither ERROR nor PendingRuntimeError.
  if (!failed) return;
  Message made{.first = "XSLT Error"};
  if (message) made.second = PStr<80>(std::string_view(*message, GetHandleSize(message)));
  if (line != 0)
    made.third = Join("Line : ", std::to_string(line), ", Column : ", std::to_string(column));
  Report(kXsltError, made, kXsltFailed);
}

void ReportSoapError(int16_t message, int16_t code, std::string_view text, Handle result) {
  const PStr<255> title = GetIndexedString(kWebServiceErrorTexts[message]);
  const std::string whole = std::string(title.View()) + " : " + std::string(text);
  // Filled before the report, so the caller has the text even when no dialog appears. It comes
  // from the std::string and isn't held to the 255 characters of a dialog line.
  PutInHandle(result, whole);
  Report(kSoapError, {title, whole}, code);
}

void ShowMessageDialog(int16_t code, PView text, int32_t number) {
  constexpr int16_t kCompiledMessage = -20000;
  // Code 3 leaves -20003 pending. A negative code only shows its message and leaves
  // PendingRuntimeError alone. This comes before the test for an abort, so that the error is kept
  // even when the dialog is not shown.
  if (code >= 0) PendingRuntimeError() = static_cast<int16_t>(kCompiledMessage - code);
  const TaskUser* user = CurrentTaskUser();
  if (user && user->abortRequested) return;

  const ModalScope alone;
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("MessageComp", nullptr);
  dialog->SetText("mess0",
                  text.empty() ? GetIndexedString(kCompiledMethodStoppedText) : PStr<255>(text));
  dialog->SetText("mess1", GetIndexedString(kCompiledFaultTexts[std::abs(code)]));
  // The line number means something only together with the text, and 0 stands for none.
  if (!text.empty() && number > 0)
    dialog->SetText("mess2", TextOf(kLineOfCompiledMethodText) + std::to_string(number));
  PStr<31> hit;
  while (dialog->Step(hit)) {
  }
}

}  // namespace zv
