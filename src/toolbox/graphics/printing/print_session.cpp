/*
 * Counts the holders of the single printing session and passes the steps of a print job on to it.
 * The first holder creates the session, the last release ends it. A job holds it throughout,
 * begins the document, puts each page between begin and end, and ends the document. Each of these
 * steps answers with the error kept in the session.
 */
#include "toolbox/graphics/printing/print_session.h"

#include <utility>

#include "toolbox/graphics/printing/print_record.h"

namespace zv {
namespace {

struct {
  PMPrintSession session = nullptr;
  int32_t holders = 0;
} gSession;

// It was switched off or removed since it was chosen.
bool IsPrinterGone(const PrintRecord& record) {
  // ApplyPrintRecordPrinter falls back to the user's own printer when an id is refused. An id read
  // back that differs from the recorded one therefore means that the printer is gone. Files,
  // previews and faxes don't count.
  uint16_t destination = kPMDestinationPrinter;
  PMSessionGetDestinationType(gSession.session, record.Settings(), &destination);
  return destination == kPMDestinationPrinter && !record.printer.empty() &&
         GetPrintRecordPrinterID(record) != record.printer;
}

}  // namespace

void PrintSessionCreate() {
  // Only the step from 0 to 1 creates a session; nested holders share it.
  if (gSession.holders++ == 0) PMCreateSession(&gSession.session);
}

void PrintSessionRelease() {
  // The pointer is cleared before PMRelease runs, so GetPrintSession answers null from then on. A
  // surplus release does nothing.
  if (gSession.holders > 0 && --gSession.holders == 0)
    PMRelease(std::exchange(gSession.session, nullptr));
}

PMPrintSession GetPrintSession() { return gSession.session; }

int16_t PrintSessionError() { return static_cast<int16_t>(PMSessionError(gSession.session)); }

void PrintSessionSetError(int32_t code) { PMSessionSetError(gSession.session, code); }

int16_t PrintSessionBeginDocument(PrintRecord& record) {
  // Both come before the check, which reads the destination from the settings and the printer from
  // the session.
  ApplyPrintRecordPrinter(record);
  ApplyPrintRecordDestination(record);
  // Nobody would look for the document on another one, or in a file.
  if (IsPrinterGone(record)) {
    // Kept in the session, so that a later PrintSessionError reports it as well. No document has
    // begun.
    PrintSessionSetError(kPMPrintFailedErr);
    return PrintSessionError();
  }
  PMSessionDropEarlyPages(gSession.session, true);  // forms print from their first record on
  PMSessionBeginDocument(gSession.session, record.Settings(), record.Format());
  return PrintSessionError();
}

int16_t PrintSessionEndDocument() {
  PMSessionEndDocument(gSession.session);
  return PrintSessionError();
}

int16_t PrintSessionBeginPage() {
  PMSessionBeginPage(gSession.session, nullptr, nullptr);
  return PrintSessionError();
}

int16_t PrintSessionEndPage() {
  PMSessionEndPage(gSession.session);
  return PrintSessionError();
}

CGrafPtr PrintSessionGetGraphicsContext() {
  CGrafPtr port = nullptr;
  PMSessionGetGraphicsContext(gSession.session, nullptr, &port);
  return port;
}

void PrintSessionSetIdleProc(PMIdleProc idle) { PMSessionSetIdleProc(gSession.session, idle); }

}  // namespace zv
