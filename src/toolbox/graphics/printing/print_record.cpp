/*
 * Keeps how one document prints and carries it to and from the one session that the whole program
 * shares. Range, copies and paper live in two objects of the printing system, while printer,
 * destination and path are plain fields that the session learns only through the Apply functions.
 * So a question or a dialog holds the session, applies the record, and only then asks. After an
 * accepted dialog the choice is read back from the session into the fields.
 */
#include "toolbox/graphics/printing/print_record.h"

#include "platform/base/core_foundation.h"
#include "toolbox/graphics/printing/print_session.h"

namespace zv {
namespace {

// Type and format together name a kind: three entries share the file type and differ only in
// format. Where the format is null, the type alone decides.
struct DestinationKind {
  PrintDestinationKind kind;
  PMDestinationType type;
  const char* format = nullptr;
};
constexpr DestinationKind kDestinations[] = {
    {kPrintToPrinter, kPMDestinationPrinter},
    {kPrintToPostScriptFile, kPMDestinationFile, "application/postscript"},
    {kPrintToPdfFile, kPMDestinationFile, "application/pdf"},
    {kPrintToPictureFile, kPMDestinationFile, "application/vnd.apple.printing-pict"},
    {kPrintToPreview, kPMDestinationPreview},
    {kPrintToFax, kPMDestinationFax},
};

CFOwned<CFString> StringOf(std::u16string_view text) {
  return CFStringCreateWithCharacters(text.data(), static_cast<int32_t>(text.size()));
}

Rect RectOf(const PMRect& rect) {
  Rect rounded;
  SetRect(&rounded, static_cast<int>(rect.left), static_cast<int>(rect.top),
          static_cast<int>(rect.right), static_cast<int>(rect.bottom));
  return rounded;
}

// Borrowed from the session; null: there is none.
PMPrinter PrinterOf(const PrintRecord& record) {
  // Callers hold the session while they use the answer, as the printer is only borrowed from it.
  ApplyPrintRecordPrinter(record);
  PMPrinter printer = nullptr;
  PMSessionGetCurrentPrinter(GetPrintSession(), &printer);
  return printer;
}

std::u16string TextOf(const CFString* string) { return string ? string->text : std::u16string(); }

void ReadChosenPrinter(PrintRecord& record) {
  PMPrinter printer = nullptr;
  PMSessionGetCurrentPrinter(GetPrintSession(), &printer);
  record.printer = TextOf(PMPrinterGetID(printer));
}

}  // namespace

PrintRecord::PrintRecord() {
  PMPrintSettings settings;
  PMCreatePrintSettings(&settings);
  // The record owns both objects from here on. The local pointers still lead to the same objects,
  // and the defaults are written through them below.
  SetSettings(settings);
  PMPageFormat format;
  PMCreatePageFormat(&format);
  SetFormat(format);
  const StPrintSession session;
  PMSessionDefaultPrintSettings(session, settings);
  PMSessionDefaultPageFormat(session, format);
}

// The default constructor runs first, so that the assignment finds objects of this record's own to
// copy into.
PrintRecord::PrintRecord(const PrintRecord& other) : PrintRecord() { *this = other; }

PrintRecord& PrintRecord::operator=(const PrintRecord& other) {
  // Contents are copied, not pointers: each record releases its own two objects, and a shared one
  // would be released twice.
  PMCopyPrintSettings(other.Settings(), Settings());
  PMCopyPageFormat(other.Format(), Format());
  printer = other.printer;
  destination = other.destination;
  destinationPath = other.destinationPath;
  storedId = other.storedId;
  return *this;
}

bool ValidatePrintRecord(PrintRecord& record) {
  const StPrintSession session;
  // Validation measures against the session's current printer, so the record's printer has to be
  // there first.
  ApplyPrintRecordPrinter(record);
  Boolean changedSettings = false, changedFormat = false;
  PMSessionValidatePrintSettings(session, record.Settings(), &changedSettings);
  PMSessionValidatePageFormat(session, record.Format(), &changedFormat);
  // Both checks have run by now. Joining the calls themselves with || would leave the format
  // unchecked whenever the settings had changed.
  return changedSettings || changedFormat;
}

void ResetPrintRange(PrintRecord& record) {
  // The permitted range is opened first, then first and last page are set within it.
  PMSetPageRange(record.Settings(), 1, kPMAllPages);
  PMSetFirstPage(record.Settings(), 1);
  PMSetLastPage(record.Settings(), kPMAllPages);
  PMSetCopies(record.Settings(), 1);
}

void ForgetLastDocument(PrintRecord& record) {
  const StPrintSession session;
  ResetPrintRange(record);
  // Only for a moment: ApplyPrintRecordDestination finds no entry for kNoPrintDestination and
  // would leave the old file in the settings. Once they say printer, the field goes back to "what
  // the settings say".
  record.destination = kPrintToPrinter;
  record.destinationPath.clear();
  ApplyPrintRecordDestination(record);  // the settings know the file, too
  record.destination = kNoPrintDestination;
}

void TakeDestination(PrintRecord& record, const PrintRecord& chosen) {
  record.destination = chosen.destination;
  record.destinationPath = chosen.destinationPath;
  // An empty printer means the user's own and doesn't displace one that the record names. The page
  // format of the record isn't touched at all.
  if (!chosen.printer.empty()) record.printer = chosen.printer;
  // These values stand if a getter fills nothing in: all pages, once.
  uint32_t first = 1, last = kPMAllPages, copies = 1;
  PMGetFirstPage(chosen.Settings(), &first);
  PMGetLastPage(chosen.Settings(), &last);
  PMGetCopies(chosen.Settings(), &copies);
  PMSetFirstPage(record.Settings(), first);
  PMSetLastPage(record.Settings(), last);
  PMSetCopies(record.Settings(), copies);
}

void GetPageRect(const PrintRecord& record, Rect& page) {
  PMRect rect{};
  // The adjusted rectangles already take orientation and scaling into account, so nothing is
  // turned or scaled here.
  PMGetAdjustedPageRect(record.Format(), &rect);
  page = RectOf(rect);
}

void GetPaperRect(const PrintRecord& record, Rect& paper) {
  PMRect rect{};
  PMGetAdjustedPaperRect(record.Format(), &rect);
  paper = RectOf(rect);
}

bool PrintsOnWholePaper(const PrintRecord& record) {
  switch (record.destination) {
    case kPrintToPdfFile:
    case kPrintToPostScriptFile: return true;
    case kPrintToPictureFile: return false;
    // Printer, preview, fax and kNoPrintDestination all end here, where the id of the printer in
    // effect decides.
    default: return GetPrintRecordPrinterID(record) == CFSTR(kPMFilePrinter)->text;
  }
}

bool PrintRecordPageSetupDialog(PrintRecord& record) {
  const StPrintSession session;
  ApplyPrintRecordPrinter(record);
  Boolean accepted = false;
  PMSessionPageSetupDialog(session, record.Format(), &accepted);
  // The dialog may have changed the session's printer. After a cancel the field keeps its value,
  // even if the session had fallen back to another printer.
  if (accepted) ReadChosenPrinter(record);
  return accepted;
}

bool PrintRecordPrintDialog(PrintRecord& record) {
  const StPrintSession session;
  ApplyPrintRecordPrinter(record);
  ApplyPrintRecordDestination(record);
  Boolean accepted = false;
  PMSessionPrintDialog(session, record.Settings(), record.Format(), &accepted);
  if (!accepted) return false;
  ReadChosenPrinter(record);
  ReadPrintRecordDestination(record);
  return true;
}

std::vector<PrinterName> ListPrinters() {
  CFOwned<CFArray> list;
  std::vector<PrinterName> printers;
  // A failure looks to the caller like a system without printers: the list is empty.
  if (PMServerCreatePrinterList(nullptr, &list) != kPMNoError) return printers;
  for (size_t n = 0; n < list->values.size(); ++n) {
    const PMPrinter printer = PMPrinterInList(list.get(), n);
    printers.push_back({TextOf(PMPrinterGetID(printer)), TextOf(PMPrinterGetName(printer))});
  }
  return printers;
}

bool SetPrintRecordPrinter(PrintRecord& record, std::u16string_view id) {
  const StPrintSession session;
  // Choosing the printer in the session is itself the test whether the id exists. An empty id
  // isn't tried and counts as not there.
  const bool isThere =
      !id.empty() && PMSessionSetCurrentPrinter(session, StringOf(id).get()) == kPMNoError;
  record.printer = isThere ? id : std::u16string_view();
  return isThere;
}

std::u16string GetPrintRecordPrinterID(const PrintRecord& record) {
  const StPrintSession session;
  return TextOf(PMPrinterGetID(PrinterOf(record)));
}

std::u16string GetPrintRecordPrinterName(const PrintRecord& record) {
  const StPrintSession session;
  return TextOf(PMPrinterGetName(PrinterOf(record)));
}

// All of the program shares the session: another document may have left its printer there.
void ApplyPrintRecordPrinter(const PrintRecord& record) {
  // A null printer puts the session back to the user's own, both for a record without a printer
  // and for an id that is refused. The record keeps the refused id, and a difference between the
  // two shows later that the printer is gone. The caller must hold the session.
  const PMPrintSession session = GetPrintSession();
  if (record.printer.empty() ||
      PMSessionSetCurrentPrinter(session, StringOf(record.printer).get()) != kPMNoError)
    PMSessionSetCurrentPrinter(session, nullptr);
}

// With kNoPrintDestination no entry fits and the settings stay as they are. An empty path is
// passed as a null location.
void ApplyPrintRecordDestination(PrintRecord& record) {
  for (const DestinationKind& entry : kDestinations) {
    if (entry.kind != record.destination) continue;
    const auto place = record.destinationPath.empty()
                           ? CFOwned<CFURL>()
                           : CFURLCreateWithFileSystemPath(StringOf(record.destinationPath).get(),
                                                           kCFURLPOSIXPathStyle);
    PMSessionSetDestination(GetPrintSession(), record.Settings(), entry.type,
                            entry.format ? CFSTR(entry.format) : nullptr, place.get());
  }
}

void ReadPrintRecordDestination(PrintRecord& record) {
  const PMPrintSession session = GetPrintSession();
  record.destination = kNoPrintDestination;
  record.destinationPath.clear();
  uint16_t type = 0;
  if (PMSessionGetDestinationType(session, record.Settings(), &type) != kPMNoError) return;
  CFOwned<CFString> format;
  PMSessionCopyDestinationFormat(session, record.Settings(), &format);
  // For a file with the format "application/pdf" the PostScript entry has the right type but the
  // wrong format, so kPrintToPdfFile is taken. A file of a format outside the table leaves
  // kNoPrintDestination, yet its path is still read below.
  for (const DestinationKind& entry : kDestinations) {
    if (entry.type != type) continue;
    if (!entry.format || (format && format->text == CFSTR(entry.format)->text))
      record.destination = entry.kind;
  }
  CFOwned<CFURL> place;
  PMSessionCopyDestinationLocation(session, record.Settings(), &place);
  if (place)
    record.destinationPath =
        TextOf(CFURLCopyFileSystemPath(place.get(), kCFURLPOSIXPathStyle).get());
}

OwnedHandle GetOldPrintRecord(const PrintRecord& record) {
  const StPrintSession session;
  Handle image = nullptr;
  PMSessionMakeOldPrintRecord(session, record.Settings(), record.Format(), &image);
  return OwnedHandle(image);
}

bool UseOldPrintRecord(PrintRecord& record, std::string_view image) {
  if (image.size() < kClassicPrintRecordSize) return false;
  // The conversion wants a handle. Just the first 120 bytes go into it, so a longer image does no
  // harm.
  const OwnedHandle copy = gMemoryMgr.NewHandleFromData(image.data(), kClassicPrintRecordSize);
  const StPrintSession session;
  PMPrintSettings settings = nullptr;
  PMPageFormat format = nullptr;
  if (!copy || PMSessionConvertOldPrintRecord(session, copy.get(), &settings, &format))
    return false;
  // Both objects are replaced only after the conversion has succeeded, which keeps the promise
  // that a failure leaves the record as it was.
  record.SetSettings(settings);
  record.SetFormat(format);
  return true;
}

}  // namespace zv
