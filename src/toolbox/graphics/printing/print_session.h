// The session with the printing system. All of the program shares one, which exists as long as
// somebody holds it. Which process may print on it at a time is decided by print_job.h.
#pragma once

#include <cstdint>

#include "platform/dialogs/printing.h"

namespace zv {

class PrintRecord;

// Each create is balanced by a release.
void PrintSessionCreate();
void PrintSessionRelease();
PMPrintSession GetPrintSession();  // null: nobody holds it

// Holds it for a question. Nobody yields meanwhile.
class StPrintSession {
 public:
  StPrintSession() { PrintSessionCreate(); }
  ~StPrintSession() { PrintSessionRelease(); }
  StPrintSession(const StPrintSession&) = delete;
  StPrintSession& operator=(const StPrintSession&) = delete;

  operator PMPrintSession() const { return GetPrintSession(); }
};

// 0, kPMCancel or what went wrong. It stays until the next document.
int16_t PrintSessionError();
void PrintSessionSetError(int32_t code);

// A document takes the settings of the record when it begins, and is written, printed or shown when
// it ends without an error. Each answers the error.
int16_t PrintSessionBeginDocument(PrintRecord& record);
int16_t PrintSessionEndDocument();
int16_t PrintSessionBeginPage();
int16_t PrintSessionEndPage();
CGrafPtr PrintSessionGetGraphicsContext();  // of the open page, with which it dies; null: none

// Called while the printing system works; it may yield. Null: nothing.
void PrintSessionSetIdleProc(PMIdleProc idle);

}  // namespace zv
