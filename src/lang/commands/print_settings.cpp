/*
 * Lets methods ask for, change and read the print settings: paper, margins, pages, copies,
 * destination and printer. Setters of options and printer work on the record from RecordToChange
 * and, when they succeed, mark the settings as chosen so that the next printing keeps them.
 * Getters read the record of the job. The helpers for single options return whether they worked,
 * and their callers turn that into OK. Names pass between the Unicode of the record and the
 * system's encoding through InMacSet and FromMacSet.
 */
#include "lang/commands/print_settings.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "forms/print/print_totals.h"
#include "lang/commands/language_documents.h"
#include "lang/commands/page_sizes.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "platform/base/core_foundation.h"
#include "platform/base/text_encodings.h"
#include "platform/files/catalog.h"
#include "resources/lang/print_settings.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/run_state.h"
#include "toolbox/graphics/printing/print_record.h"
#include "toolbox/graphics/printing/print_session.h"

namespace zv {
namespace {

// The numbers that methods pass as argument 1. SetOption and GetOption each switch over them, so a
// new option needs a case in both. The gaps, such as 5 and 13, fall to the default and give OK 0.
enum PrintOption : int32_t {
  kPaperOption = 1,
  kOrientationOption = 2,
  kScaleOption = 3,
  kCopiesOption = 4,
  kFirstPageOption = 6,
  kLastPageOption = 7,
  kColourOption = 8,
  kDestinationOption = 9,
  kJobNameOption = 12,
  kHideProgressOption = 14,
};

constexpr int16_t kNumberExpectedError = 7, kTextExpectedError = 8;

// The colour mode of the printing system, by the language's number from 1.
constexpr uint16_t kColourModes[] = {1, 3, 4, 5, 2};

// For the next printing, of which nothing has been chosen yet: the file, pages and copies of the
// last document aren't meant for it.
PrintRecord& RecordToChange() {
  PrintRecord& record = PrintRecordForRun();
  // The first setter that succeeds marks the settings as chosen, so a second one, say for copies
  // after pages, doesn't wipe what the first has stored. An open job keeps its record too.
  if (!GetPrintOptions().settingsAreChosen && !HoldsPrintJob()) ForgetLastDocument(record);
  return record;
}

std::string InMacSet(std::u16string_view text) {
  std::string bytes;
  TextFromUnicode(text, CFStringGetSystemEncoding(), bytes);
  return bytes;
}

std::u16string FromMacSet(std::string_view text) {
  std::u16string characters;
  TextToUnicode(text, CFStringGetSystemEncoding(), characters);
  return characters;
}

// --- Dialogs, places and margins ---

void AskForSettings(CommandParams&) {
  SetOK(false);
  if (GetPrintState().isPrinting) return;  // the method is one of the printed form
  // An open job is finished first, because the dialogs need a session of their own.
  FinishPrintJob();
  if (BeginPrintJob() != 0) return;
  PrintRecord& record = PrintRecordForRun();
  // The print dialog appears only once the page setup has been accepted. EndPrintJob follows in
  // either case, to match the BeginPrintJob above. After a cancel, settings chosen earlier still
  // count as chosen.
  const bool accepted = PageSetupDialog(record) && PrintDialogAndBegin(record);
  EndPrintJob();
  if (accepted) GetPrintOptions().settingsAreChosen = true;
  SetOK(accepted);
}

void GetPosition(CommandParams& params) {
  SetOK(HoldsPrintJob());
  // Outside a job, and for a negative position, the answer is 0. OK tells the first case apart.
  SetResultLongint(params, HoldsPrintJob() ? std::max<int>(GetPrintProgress().position, 0) : 0);
}

void GetPrintableArea(CommandParams& params) {
  const Rect area = GetPrintableRect(GetJobPrintRecord());
  // The area's lower edge goes to argument 1 and its right edge to the optional argument 2.
  SetArgumentLongint(params, 1, area.bottom);
  if (HasArg(params, 2)) SetArgumentLongint(params, 2, area.right);
}

void SetMargins(CommandParams& params) {
  int16_t margins[4];
  for (int n = 0; n < 4; ++n) margins[n] = ArgInteger(params, n + 1);
  // All four are tested before one is stored, so a bad value leaves the former margins whole.
  // kOfPrinter is the lowest value accepted.
  const bool areValid = std::ranges::all_of(
      margins, [](int16_t margin) { return margin >= PrintMargins::kOfPrinter; });
  if (areValid)
    ForThisRun(GetPrintOptions()).margins = {margins[0], margins[1], margins[2], margins[3]};
  SetOK(areValid);
}

void GetMargins(CommandParams& params) {
  const Rect area = ComputePrintableRect(GetJobPrintRecord());
  Rect paper;
  GetPaperRect(GetJobPrintRecord(), paper);
  // Measured from the paper's edges to the printable area, in the order left, top, right, bottom
  // that SetMargins uses as well. A paper edge at -18 and an area edge at 0 give a margin of 18.
  const int margins[] = {area.left - paper.left, area.top - paper.top, paper.right - area.right,
                         paper.bottom - area.bottom};
  for (int n = 1; n <= 4; ++n)
    if (HasArg(params, n)) SetArgumentLongint(params, n, margins[n - 1]);
}

// --- Options ---

bool SetPaper(const CommandParams& params, PrintRecord& record) {
  // A PMRect runs top, left, bottom, right, so the height from argument 3 stands before the width
  // from argument 2. Without argument 3, argument 2 is the name of a paper size instead, and a
  // name that isn't in the printer's list is refused.
  PMRect paper{0, 0, ArgReal(params, 3), ArgReal(params, 2)};
  if (!HasArg(params, 3)) {
    const auto sizes = ReadPageSizes(record).value_or(std::vector<PageSize>());
    const auto found = std::ranges::find(sizes, ArgText(params, 2), &PageSize::name);
    if (found == sizes.end()) return false;
    paper = {0, 0, double(found->height), double(found->width)};
  }
  return PMSetUnadjustedPaperRect(record.Format(), &paper) == kPMNoError;
}

bool SetColour(PrintRecord& record, int32_t number) {
  // Numbers count from 1, the table from 0: number 2 picks the mode 3, and 0 and 6 are refused.
  if (number < 1 || number > std::ssize(kColourModes)) return false;
  return PMSetColorMode(record.Settings(), kColourModes[number - 1]) == kPMNoError;
}

// Of a document that need not exist, but its folder must. Empty: there is no such folder.
std::string PosixPathOf(PView path) {
  ItemPlace place;
  std::string folder, name;
  if (FindItemPlace(path, place) != 0 || place.name.empty() ||
      FSRefMakePath(place.folder, &folder) != 0)
    return {};
  TextFromUnicode(place.name, kTextEncodingUTF8, name);
  // A slash may be part of a name in a path with colons but separates folders in a POSIX path, so
  // "A/B" becomes "A:B". This is done before the folder is joined on, whose slashes must stay.
  std::ranges::replace(name, '/', ':');
  return folder + "/" + name;
}

bool SetDestination(const CommandParams& params, PrintRecord& record) {
  std::u16string path;
  if (HasArg(params, 3)) {
    TextToUnicode(PosixPathOf(ArgText(params, 3)), kTextEncodingUTF8, path);
    // Refused before the record is touched, so the former destination stays whole. Without
    // argument 3 the stored path becomes empty.
    if (path.empty()) return false;
  }
  record.destination = static_cast<PrintDestinationKind>(ArgLongint(params, 2));
  record.destinationPath = path;
  return true;
}

// With colons, as methods write paths.
std::string DestinationPathOf(const PrintRecord& record) {
  const std::u16string& path = record.destinationPath;
  const auto string = CFStringCreateWithCharacters(path.data(), static_cast<int32_t>(path.size()));
  const auto url = path.empty() ? CFOwned<CFURL>()
                                : CFURLCreateWithFileSystemPath(string.get(), kCFURLPOSIXPathStyle);
  // An empty path or a failed conversion leaves no URL, and the answer is then an empty text.
  const auto text = url ? CFURLCopyFileSystemPath(url.get(), kCFURLHFSPathStyle) : nullptr;
  return text ? InMacSet(text->text) : std::string();
}

bool SetOption(const CommandParams& params, PrintRecord& record) {
  // Read as a number for every option. The cases that expect a text or a paper size read argument
  // 2 again in their own way.
  const int32_t number = ArgLongint(params, 2);
  const auto works = [](OSStatus status) { return status == kPMNoError; };
  switch (ArgLongint(params, 1)) {
    case kPaperOption: return SetPaper(params, record);
    case kOrientationOption:
      return (number == kPMPortrait || number == kPMLandscape) &&
             works(PMSetOrientation(record.Format(), static_cast<uint16_t>(number)));
    case kScaleOption: return works(PMSetScale(record.Format(), number));
    case kCopiesOption: return number > 0 && works(PMSetCopies(record.Settings(), number));
    case kFirstPageOption: return number > 0 && works(PMSetFirstPage(record.Settings(), number));
    case kLastPageOption: return number > 0 && works(PMSetLastPage(record.Settings(), number));
    case kColourOption: return SetColour(record, number);
    case kDestinationOption: return SetDestination(params, record);
    case kJobNameOption: GetPrintOptions().jobName = ArgText(params, 2); return true;
    case kHideProgressOption: GetPrintOptions().hidesProgress = number != 0; return true;
    default: return false;
  }
}

void SetPrintOption(CommandParams& params) {
  PrintRecord& record = RecordToChange();
  const bool isSet = SetOption(params, record);
  // Validated only after a change. A refused option leaves the mark for chosen settings as it was.
  if (isSet) ValidatePrintRecord(record);
  if (isSet) GetPrintOptions().settingsAreChosen = true;
  SetOK(isSet);
}

// The variable must hold such a value already.
bool Expects(const CommandParams& params, int n, bool text) {
  // Strings, text and alpha count as text; reals, integers and longints as numbers. Another type
  // raises an error, and the caller must then not write to the variable.
  const uint8_t type = GetArgumentType(params, n);
  const bool isText = type == kZvAlpha || type == kZvText || type == kZvString;
  const bool isNumber = type == kZvReal || type == kZvInteger || type == kZvLongint;
  if (text ? isText : isNumber) return true;
  RaiseError(params, text ? kTextExpectedError : kNumberExpectedError);
  return false;
}

bool AnswerNumber(const CommandParams& params, int n, double number) {
  if (!Expects(params, n, false)) return false;
  // The fraction is cut off: a width of 595.28 is answered as 595.
  SetArgumentLongint(params, n, static_cast<int32_t>(number));
  return true;
}

bool AnswerText(const CommandParams& params, int n, std::string_view text) {
  if (!Expects(params, n, true)) return false;
  SetVariableArgumentString(params, n, text);
  return true;
}

bool GetPaper(const CommandParams& params, const PrintRecord& record) {
  PMRect paper{};
  if (PMGetUnadjustedPaperRect(record.Format(), &paper) != kPMNoError) return false;
  const double width = paper.right - paper.left, height = paper.bottom - paper.top;
  // With argument 3 the measures are wanted, width first. If the variable for the width is
  // refused, the height isn't written either.
  if (HasArg(params, 3)) return AnswerNumber(params, 2, width) && AnswerNumber(params, 3, height);
  for (const PageSize& size : ReadPageSizes(record).value_or(std::vector<PageSize>()))
    if (std::abs(size.width - width) <= 1 && std::abs(size.height - height) <= 1)
      return AnswerText(params, 2, size.name);
  return false;
}

bool GetOption(const CommandParams& params, const PrintRecord& record) {
  uint32_t number = 0;
  uint16_t word = 0;
  double real = 0;
  switch (ArgLongint(params, 1)) {
    case kPaperOption: return GetPaper(params, record);
    case kOrientationOption:
      PMGetOrientation(record.Format(), &word);
      // Methods know two directions, so reverse landscape is answered as 2 and anything that isn't
      // landscape as 1.
      return AnswerNumber(params, 2, word == kPMLandscape || word == kPMReverseLandscape ? 2 : 1);
    case kScaleOption: PMGetScale(record.Format(), &real); return AnswerNumber(params, 2, real);
    case kCopiesOption: PMGetCopies(record.Settings(), &number); break;
    case kFirstPageOption: PMGetFirstPage(record.Settings(), &number); break;
    case kLastPageOption: PMGetLastPage(record.Settings(), &number); break;
    case kColourOption: {
      PMGetColorMode(record.Settings(), &word);
      // The table read backwards: mode 2 is found at index 4 and answered as 5. An unlisted mode
      // leaves the variable alone and gives OK 0.
      const auto found = std::ranges::find(kColourModes, word);
      return found != std::end(kColourModes) &&
             AnswerNumber(params, 2, static_cast<double>(found - std::begin(kColourModes) + 1));
    }
    case kDestinationOption:
      if (HasArg(params, 3) && !AnswerText(params, 3, DestinationPathOf(record))) return false;
      // The number is written before it is tested, so a destination of 0 reaches the variable
      // although OK becomes 0.
      return AnswerNumber(params, 2, record.destination) && record.destination != 0;
    case kJobNameOption: return AnswerText(params, 2, GetPrintOptions().jobName.View());
    case kHideProgressOption: return AnswerNumber(params, 2, GetPrintOptions().hidesProgress);
    default: return false;
  }
  // Shared by copies, first page and last page. The unsigned number wraps when it is made signed:
  // 4294967295 is answered as -1.
  return AnswerNumber(params, 2, static_cast<int32_t>(number));
}

void GetPrintOption(CommandParams& params) { SetOK(GetOption(params, GetJobPrintRecord())); }

void GetOptionValues(CommandParams& params) {
  const auto sizes = ReadPageSizes(GetJobPrintRecord());
  // Only paper has a list of values. For another option, or if the sizes can't be read, the arrays
  // aren't touched.
  const bool isKnown = ArgLongint(params, 1) == kPaperOption && sizes;
  SetOK(isKnown);
  if (!isKnown) return;
  if (TypedValue* names = BeginResultTextArray(params, 2))
    for (const PageSize& size : *sizes) AppendResultArrayElement(*names, size.name);
  // The pointer to a member lets one loop serve both sides. Array elements count from 1, the list
  // from 0.
  const auto fill = [&](int n, int16_t PageSize::*side) {
    const auto count = static_cast<int32_t>(sizes->size());
    TypedValue* numbers =
        HasArg(params, n) ? PrepareNumericArrayArgument(params, n, count) : nullptr;
    for (int32_t i = 0; numbers && i < count; ++i)
      SetNumericArrayElement(*numbers, i + 1, (*sizes)[static_cast<size_t>(i)].*side);
  };
  // Height comes before width here, while SetPaper and GetPaper take the width first.
  fill(3, &PageSize::height);
  fill(4, &PageSize::width);
}

// --- Printers ---

void SetCurrentPrinter(CommandParams& params) {
  // RecordToChange runs before the name is tried, so even an unknown printer may clear what was
  // left of the last document.
  const bool isThere = SetPrintRecordPrinter(RecordToChange(), FromMacSet(ArgText(params, 1)));
  if (isThere) GetPrintOptions().settingsAreChosen = true;
  SetOK(isThere);
}

void GetCurrentPrinter(CommandParams& params) {
  const std::string name = InMacSet(GetPrintRecordPrinterName(GetJobPrintRecord()));
  SetResultText(params, name);
  SetOK(!name.empty());
}

void GetPrinters(CommandParams& params) {
  // Read once, so that equal positions in the arrays belong to the same printer.
  const std::vector<PrinterName> printers = ListPrinters();
  const auto fill = [&](int n, auto textOf) {
    TypedValue* texts = HasArg(params, n) ? BeginResultTextArray(params, n) : nullptr;
    if (!texts) return;
    for (const PrinterName& printer : printers) AppendResultArrayElement(*texts, textOf(printer));
  };
  fill(1, [](const PrinterName& printer) { return InMacSet(printer.id); });
  fill(2, [](const PrinterName& printer) { return InMacSet(printer.name); });
  // Argument 3 gets an empty text for each printer, which keeps it as long as the other two.
  fill(3, [](const PrinterName&) { return std::string(); });
  SetOK(!printers.empty());
}

}  // namespace

void InstallPrintSettings() {
  RegisterCommand(kPrintSettingsCommand, AskForSettings);
  RegisterCommand(kGetPrintPositionCommand, GetPosition);
  RegisterCommand(kGetPrintableAreaCommand, GetPrintableArea);
  RegisterCommand(kSetPrintMarginsCommand, SetMargins);
  RegisterCommand(kGetPrintMarginsCommand, GetMargins);
  RegisterCommand(kSetPrintOptionCommand, SetPrintOption);
  RegisterCommand(kGetPrintOptionCommand, GetPrintOption);
  RegisterCommand(kPrintOptionValuesCommand, GetOptionValues);
  RegisterCommand(kSetCurrentPrinterCommand, SetCurrentPrinter);
  RegisterCommand(kGetCurrentPrinterCommand, GetCurrentPrinter);
  RegisterCommand(kPrintersListCommand, GetPrinters);
}

}  // namespace zv
