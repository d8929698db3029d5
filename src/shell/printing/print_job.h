// Print jobs. One process at a time has the printer; the others wait for it.
//
//   if (BeginPrintJob() != 0) return;   // another process still has the printer, or there is none
//   while (...) {
//     if (!PrintPageBegin()) break;     // the first one opens the document
//     ...                               // draws in the current port, below the job's position
//     PrintPageEnd();
//   }
//   EndPrintDocument();                 // writes or prints it, unless the job was stopped
//   EndPrintJob();
//
// A process that ends gives the printer back. What it has begun is printed, unless it was stopped.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "data/structure/table_definition.h"
#include "lang/interp/process/task_user.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {

// --- What a process has set for its printing ---

struct PrintMargins {
  static constexpr int16_t kOfPrinter = -1;
  int16_t left = kOfPrinter, top = kOfPrinter, right = kOfPrinter, bottom = kOfPrinter;
};

struct PrintOptions {
  PrintMargins margins;
  bool settingsAreChosen = false;   // for the next printing, which else takes those of its form
  bool settingsArePrinted = false;  // a document was: they end with the method that has printed it
  bool hidesProgress = false;
  bool wantsPreview = false;  // a PDF in the user's viewer
  PStr<255> jobName;          // in place of any other name; empty: none
};
PrintOptions& GetPrintOptions();

// Around a method that the user starts, by a menu or a button. The file that it has chosen for its
// document isn't meant for that of the next one. What is chosen before anything is printed stays.
// A button leaves their own choice to its form and to the method that has opened that.
class PrintingOfMethod {
 public:
  explicit PrintingOfMethod(bool isOfForm = false);
  ~PrintingOfMethod();
  PrintingOfMethod(const PrintingOfMethod&) = delete;
  PrintingOfMethod& operator=(const PrintingOfMethod&) = delete;

 private:
  const bool fIsWithinOther;                 // a method that goes on
  const bool fWasBefore;                     // printed by that one
  std::optional<PrintRecord> fChoiceAround;  // of that one, or of the form
};

// The program's own: all processes print with it, but for those of visitors, and those whose
// methods have changed it.
PrintRecord& GetJobPrintRecord();
// For a method that changes it or the options: the user prints with his own afterwards.
PrintRecord& PrintRecordForRun();
// Of the classic record and the stored settings of a form; what isn't there is as usual. False:
// there are none.
bool LoadPrintRecord(std::string_view classicRecord, int16_t storedId);
bool LoadFormPrintSettings(const FormRecord& form);

// Where a page can be drawn on, with the process's margins. Coordinates as in print_record.h.
Rect ComputePrintableRect(const PrintRecord& record);
Rect GetPrintableRect(const PrintRecord& record);  // the same at (0, 0)

// --- The job ---

bool HoldsPrintJob();
ProcessNumber GetPrintJobOwner();  // 0: the printer is free
int16_t BeginPrintJob();  // 0, also when the process has it already; else an error or kPMCancel
// Gives the printer back. A document that is still open is dropped.
void EndPrintJob();
// Ends what is open of it first; answers the document's error.
[[nodiscard]] int16_t ClosePrintJob();
// The same where nobody waits for the error: the user is told. False: there is no document.
bool FinishPrintJob();

void SetPrintJobName(PView name);  // of the next document
void SetPrintJobNameFromWindow(WindowRef window);

// Of the running process.
struct PrintProgress {
  int16_t position = 0;    // on the page, from the top of what can be printed
  int16_t page = 0;        // pages begun
  bool isStopped = false;  // by the user, an error, or the last page that was asked for
  bool hasDocument = false;
  bool isPageOpen = false;
  std::string note;           // shows in place of the page: "Record 12 / 120"
  bool isUnfinished = false;  // a process that ends now leaves half a document, which is dropped
};
PrintProgress& GetPrintProgress();
void StopPrinting();  // nothing is printed

bool PrintPageBegin();  // false: no page was begun; see PrintSessionError
void PrintPageEnd();
[[nodiscard]] int16_t EndPrintDocument();  // 0 or an error, also kPMCancel
bool IsLastPrintedPage();  // the page that is open is the last one that was asked for

// --- Dialogs. One process at a time asks; false: cancelled. ---

bool PageSetupDialog(PrintRecord& record);
bool PrintDialogAndBegin(PrintRecord& record);  // begins with all pages

}  // namespace zv
