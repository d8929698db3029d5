// How one document is printed: paper, range and copies, printer and destination. Print jobs, forms,
// labels and reports keep their settings in print records.
//
// Rectangles are points and turned as the page is drawn; the printable page begins at (0, 0), the
// paper lies around it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/dialogs/printing.h"
#include "toolbox/core/memory.h"

namespace zv {

struct PrintObjectReleaser {
  template <class Object>
  void operator()(Object* object) const {
    PMRelease(object);
  }
};
template <class Object>
using OwnedPrintObject = std::unique_ptr<Object, PrintObjectReleaser>;

enum PrintDestinationKind : int32_t {
  kNoPrintDestination = 0,  // what the settings say
  kPrintToPrinter = 1,
  kPrintToPostScriptFile = 2,
  kPrintToPdfFile = 3,
  kPrintToPictureFile = 4,
  kPrintToPreview = 5,  // a PDF, opened in the user's viewer
  kPrintToFax = 6,
};

class PrintRecord {
 public:
  PrintRecord();  // as the printing system proposes
  PrintRecord(const PrintRecord& other);
  PrintRecord& operator=(const PrintRecord& other);

  PMPrintSettings Settings() const { return fSettings.get(); }
  PMPageFormat Format() const { return fFormat.get(); }
  void SetSettings(PMPrintSettings settings) { fSettings.reset(settings); }  // takes them over
  void SetFormat(PMPageFormat format) { fFormat.reset(format); }

  std::u16string printer;  // its id; empty: the user's own
  PrintDestinationKind destination = kNoPrintDestination;
  std::u16string destinationPath;  // with slashes; empty: the documents folder
  int16_t storedId = 0;            // of the form whose settings these are; 0: none

 private:
  OwnedPrintObject<PMPrintSettingsObject> fSettings;
  OwnedPrintObject<PMPageFormatObject> fFormat;
};

// Mends what can't be printed. True: there was such a thing.
bool ValidatePrintRecord(PrintRecord& record);
void ResetPrintRange(PrintRecord& record);  // all pages, once
// The same on paper: who has chosen pages, copies or a file meant that document alone.
void ForgetLastDocument(PrintRecord& record);
// For a document that knows its paper: where it goes, and which pages how often, say others.
void TakeDestination(PrintRecord& record, const PrintRecord& chosen);

void GetPageRect(const PrintRecord& record, Rect& page);
void GetPaperRect(const PrintRecord& record, Rect& paper);
bool PrintsOnWholePaper(const PrintRecord& record);  // as into a PDF; printers leave an edge free

// The user may change the record. False: cancelled.
bool PrintRecordPageSetupDialog(PrintRecord& record);
bool PrintRecordPrintDialog(PrintRecord& record);

// --- Printers and destinations ---

struct PrinterName {
  std::u16string id, name;
};
std::vector<PrinterName> ListPrinters();
// False: there is none of that id, and the record has no printer of its own any more.
bool SetPrintRecordPrinter(PrintRecord& record, std::u16string_view id);
std::u16string GetPrintRecordPrinterID(const PrintRecord& record);  // or the user's own
std::u16string GetPrintRecordPrinterName(const PrintRecord& record);
void ApplyPrintRecordPrinter(const PrintRecord& record);  // to the session
void ApplyPrintRecordDestination(PrintRecord& record);
void ReadPrintRecordDestination(PrintRecord& record);  // as the user has chosen it

// --- The classic record of 120 bytes, which old files and plug-ins have ---

constexpr Size kClassicPrintRecordSize = 120;
OwnedHandle GetOldPrintRecord(const PrintRecord& record);  // null: memory is short
// False: the record stays as it is.
bool UseOldPrintRecord(PrintRecord& record, std::string_view image);

}  // namespace zv
