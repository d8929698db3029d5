// Sessions: which printer, which document, which page is open.
#include <memory>
#include <utility>

#include "platform/dialogs/print_dialogs.h"
#include "platform/dialogs/print_objects.h"
#include "platform/dialogs/print_output.h"
#include "platform/dialogs/print_printers.h"
#include "platform/ui/ui_host.h"

namespace zv {

// The state between the calls of a print loop. `error` stays until the next document begins or
// someone sets it anew, and while it is set no page is added and nothing is delivered. `document`
// and `page` are null unless one is open.
struct PMSessionObject : CFObject {
  OSStatus error = kPMNoError;
  PMIdleProc idle = nullptr;
  bool dropsEarlyPages = false;
  CFOwned<PMPrinterObject> printer;

  std::unique_ptr<PrintOutput> document;
  PageLayout layout;
  uint32_t firstPage = 1;
  uint32_t pagesBegun = 0;
  std::unique_ptr<PrintPage> page;

  // Records the code and returns it, so that a failing call also spoils the rest of the document.
  OSStatus Fail(OSStatus code) { return error = code; }
  void Idle() const {
    if (idle) idle();
  }
};

namespace {

OSStatus Release(const CFObject* object) {
  if (!object) return kPMParamErr;
  CFRelease(object);
  return kPMNoError;
}

// The printer is looked up when it is first needed and then kept by the session; the pointer is
// only lent.
PMPrinter PrinterOf(PMPrintSession session) {
  if (!session->printer) session->printer = DefaultPrinter();
  return session->printer.get();
}

}  // namespace

OSStatus PMRelease(PMPrintSession session) { return Release(session); }
OSStatus PMRelease(PMPageFormat format) { return Release(format); }
OSStatus PMRelease(PMPrintSettings settings) { return Release(settings); }
OSStatus PMRelease(PMPrinter printer) { return Release(printer); }

OSStatus PMCreateSession(PMPrintSession* session) {
  *session = new PMSessionObject;
  return kPMNoError;
}

OSStatus PMSessionError(PMPrintSession session) { return session ? session->error : kPMParamErr; }

OSStatus PMSessionSetError(PMPrintSession session, OSStatus error) {
  if (!session) return kPMParamErr;
  session->error = error;
  return kPMNoError;
}

OSStatus PMSessionBeginDocument(PMPrintSession session, PMPrintSettings settings,
                                PMPageFormat format) {
  if (!session) return kPMParamErr;
  // A second document can't begin while one is open. The attempt sets the error, so the open one
  // won't be delivered either.
  if (!settings || !format || session->document) return session->Fail(kPMParamErr);
  // Errors of the last document end here, before the new one can have its own.
  session->error = kPMNoError;
  const PrintChoices& choices = settings->choices;
  if (choices.destination.type == kPMDestinationFax) return session->Fail(kPMPrintFailedErr);

  session->layout = format->layout;
  session->firstPage = choices.firstPage;
  session->pagesBegun = 0;
  session->document =
      std::make_unique<PrintOutput>(choices, ToUTF8(PMPrinterGetID(PrinterOf(session))->text));
  session->Idle();
  // The idle procedure may have set an error just before, for instance to cancel.
  return session->error;
}

OSStatus PMSessionEndDocument(PMPrintSession session) {
  if (!session) return kPMParamErr;
  if (session->page) PMSessionEndPage(session);
  // Taken out of the session first, so that it is destroyed on each way out and a new document can
  // begin afterwards.
  const std::unique_ptr<PrintOutput> document = std::move(session->document);
  if (!document) return session->Fail(session->error ? session->error : kPMParamErr);
  if (session->error) return session->error;
  const OSStatus result = document->Deliver([session] {
    session->Idle();
    return !session->error && !HostMustEnd();
  });
  // An error set while the document was being delivered goes before the result of Deliver, which
  // may only be its consequence.
  return result && !session->error ? session->Fail(result) : session->error;
}

OSStatus PMSessionBeginPage(PMPrintSession session, PMPageFormat format, const PMRect*) {
  if (!session) return kPMParamErr;
  // A page without a document is refused only if there is no error: after a failed begin, the
  // caller's loop still gets pages to draw on.
  if (session->page || (!session->document && !session->error)) return session->Fail(kPMParamErr);
  ++session->pagesBegun;
  // Counted from 1: with firstPage 3, pages 1 and 2 are dropped and the third is the first one
  // kept.
  const bool early = session->dropsEarlyPages && session->pagesBegun < session->firstPage;
  const bool drops = early || session->error || !session->document;
  const PageLayout& layout = format ? format->layout : session->layout;
  // A dropped page still has a port, so callers draw as usual and need not know.
  session->page = drops ? std::make_unique<PrintPage>(layout, PrintPage::kDropped)
                        : session->document->NewPage(layout);
  session->Idle();
  return session->error;
}

OSStatus PMSessionEndPage(PMPrintSession session) {
  if (!session) return kPMParamErr;
  if (!session->page) return session->Fail(session->error ? session->error : kPMParamErr);
  if (session->document && !session->error) session->document->Add(*session->page);
  // Closed before the idle procedure runs, which then finds no open page.
  session->page.reset();
  session->Idle();
  return session->error;
}

// The port is that of the open page, so it must be asked for again after each PMSessionBeginPage.
OSStatus PMSessionGetGraphicsContext(PMPrintSession session, const CFString*, CGrafPtr* port) {
  *port = session && session->page ? session->page->Port() : nullptr;
  return *port ? kPMNoError : kPMParamErr;
}

void PMSessionDropEarlyPages(PMPrintSession session, bool drop) {
  if (session) session->dropsEarlyPages = drop;
}

OSStatus PMSessionSetIdleProc(PMPrintSession session, PMIdleProc idle) {
  if (!session) return kPMParamErr;
  session->idle = idle;
  return kPMNoError;
}

OSStatus PMSessionGetCurrentPrinter(PMPrintSession session, PMPrinter* printer) {
  *printer = session ? PrinterOf(session) : nullptr;
  return *printer ? kPMNoError : kPMParamErr;
}

// A null id chooses the default printer. An unknown one leaves the session's printer as it was and
// sets no session error. An open document keeps the printer it began with.
OSStatus PMSessionSetCurrentPrinter(PMPrintSession session, const CFString* id) {
  if (!session) return kPMParamErr;
  CFOwned<PMPrinterObject> printer = id ? FindPrinter(*id) : DefaultPrinter();
  if (!printer) return kPMParamErr;
  session->printer = std::move(printer);
  return kPMNoError;
}

OSStatus PMSessionPageSetupDialog(PMPrintSession session, PMPageFormat format, Boolean* accepted) {
  *accepted = false;
  if (!session || !format) return kPMParamErr;
  // Called for its effect: it makes sure that session->printer is set before the dialog gets it.
  PrinterOf(session);
  *accepted = AskForPageLayout(format->layout, session->printer);
  return kPMNoError;
}

OSStatus PMSessionPrintDialog(PMPrintSession session, PMPrintSettings settings, PMPageFormat format,
                              Boolean* accepted) {
  *accepted = false;
  if (!session || !settings || !format) return kPMParamErr;
  PrinterOf(session);
  *accepted = AskForPrintChoices(settings->choices, session->printer);
  // Cancelling is no error; only `accepted` tells of it.
  return kPMNoError;
}

}  // namespace zv
