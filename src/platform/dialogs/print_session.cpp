// Sessions: which printer, which document, which page is open.
#include <memory>
#include <utility>

#include "platform/dialogs/print_dialogs.h"
#include "platform/dialogs/print_objects.h"
#include "platform/dialogs/print_output.h"
#include "platform/dialogs/print_printers.h"
#include "platform/ui/ui_host.h"

namespace zv {

struct PMSessionObject : CFObject {
  OSStatus error = kPMNoError;
  PMIdleProc idle = nullptr;
  bool dropsEarlyPages = false;
  CFOwned<PMPrinterObject> printer;
  WindowRef sheetWindow = nullptr;
  PMSheetDoneProc sheetDone = nullptr;

  std::unique_ptr<PrintOutput> document;
  PageLayout layout;
  uint32_t firstPage = 1;
  uint32_t pagesBegun = 0;
  std::unique_ptr<PrintPage> page;

  OSStatus Fail(OSStatus code) { return error = code; }
  void Idle() const {
    if (idle) idle();
  }
};

namespace {

PMPrintSession implicitSession = nullptr;

OSStatus Retain(const CFObject* object) {
  if (!object) return kPMParamErr;
  ++object->count;
  return kPMNoError;
}

OSStatus Release(const CFObject* object) {
  if (!object) return kPMParamErr;
  CFRelease(object);
  return kPMNoError;
}

PMPrinter PrinterOf(PMPrintSession session) {
  if (!session->printer) session->printer = DefaultPrinter();
  return session->printer.get();
}

OSStatus TellSheet(PMPrintSession session, Boolean accepted) {
  if (session->sheetDone) session->sheetDone(session, session->sheetWindow, accepted);
  return kPMNoError;
}

}  // namespace

OSStatus PMRetain(PMPrintSession session) { return Retain(session); }
OSStatus PMRetain(PMPageFormat format) { return Retain(format); }
OSStatus PMRetain(PMPrintSettings settings) { return Retain(settings); }
OSStatus PMRetain(PMPrinter printer) { return Retain(printer); }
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

OSStatus PMSessionGetDocumentFormatGeneration(PMPrintSession session, CFOwned<CFArray>* formats) {
  if (!session) return kPMParamErr;
  *formats = CFOwned<CFArray>(new CFArray);
  (*formats)->values.push_back(CFStringCreateWithCString("application/pdf", kTextEncodingASCII));
  return kPMNoError;
}

OSStatus PMSessionSetDocumentFormatGeneration(PMPrintSession session, const CFString*,
                                              const CFArray*, const void*) {
  return session ? kPMNoError : kPMParamErr;
}

OSStatus PMSessionBeginDocument(PMPrintSession session, PMPrintSettings settings,
                                PMPageFormat format) {
  if (!session) return kPMParamErr;
  if (!settings || !format || session->document) return session->Fail(kPMParamErr);
  session->error = kPMNoError;
  const PrintChoices& choices = settings->choices;
  if (choices.destination.type == kPMDestinationFax) return session->Fail(kPMPrintFailedErr);

  session->layout = format->layout;
  session->firstPage = choices.firstPage;
  session->pagesBegun = 0;
  session->document =
      std::make_unique<PrintOutput>(choices, ToUTF8(PMPrinterGetID(PrinterOf(session))->text));
  session->Idle();
  return session->error;
}

OSStatus PMSessionEndDocument(PMPrintSession session) {
  if (!session) return kPMParamErr;
  if (session->page) PMSessionEndPage(session);
  const std::unique_ptr<PrintOutput> document = std::move(session->document);
  if (!document) return session->Fail(session->error ? session->error : kPMParamErr);
  if (session->error) return session->error;
  const OSStatus result = document->Deliver([session] {
    session->Idle();
    return !session->error && !HostMustEnd();
  });
  return result && !session->error ? session->Fail(result) : session->error;
}

OSStatus PMSessionBeginPage(PMPrintSession session, PMPageFormat format, const PMRect*) {
  if (!session) return kPMParamErr;
  if (session->page || (!session->document && !session->error)) return session->Fail(kPMParamErr);
  ++session->pagesBegun;
  const bool early = session->dropsEarlyPages && session->pagesBegun < session->firstPage;
  const bool drops = early || session->error || !session->document;
  const PageLayout& layout = format ? format->layout : session->layout;
  session->page = drops ? std::make_unique<PrintPage>(layout, PrintPage::kDropped)
                        : session->document->NewPage(layout);
  session->Idle();
  return session->error;
}

OSStatus PMSessionEndPage(PMPrintSession session) {
  if (!session) return kPMParamErr;
  if (!session->page) return session->Fail(session->error ? session->error : kPMParamErr);
  if (session->document && !session->error) session->document->Add(*session->page);
  session->page.reset();
  session->Idle();
  return session->error;
}

OSStatus PMSessionBeginDocumentNoDialog(PMPrintSession session, PMPrintSettings settings,
                                        PMPageFormat format) {
  return PMSessionBeginDocument(session, settings, format);
}
OSStatus PMSessionEndDocumentNoDialog(PMPrintSession session) {
  return PMSessionEndDocument(session);
}
OSStatus PMSessionBeginPageNoDialog(PMPrintSession session, PMPageFormat format,
                                    const PMRect* frame) {
  return PMSessionBeginPage(session, format, frame);
}
OSStatus PMSessionEndPageNoDialog(PMPrintSession session) { return PMSessionEndPage(session); }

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

OSStatus PMSessionSetCurrentPrinter(PMPrintSession session, const CFString* id) {
  if (!session || !id) return kPMParamErr;
  CFOwned<PMPrinterObject> printer = FindPrinter(*id);
  if (!printer) return kPMParamErr;
  session->printer = std::move(printer);
  return kPMNoError;
}

OSStatus PMSessionPageSetupDialog(PMPrintSession session, PMPageFormat format, Boolean* accepted) {
  *accepted = false;
  if (!session || !format) return kPMParamErr;
  PrinterOf(session);
  *accepted = AskForPageLayout(format->layout, session->printer);
  return TellSheet(session, *accepted);
}

OSStatus PMSessionPrintDialog(PMPrintSession session, PMPrintSettings settings, PMPageFormat format,
                              Boolean* accepted) {
  *accepted = false;
  if (!session || !settings || !format) return kPMParamErr;
  PrinterOf(session);
  *accepted = AskForPrintChoices(settings->choices, session->printer);
  return TellSheet(session, *accepted);
}

OSStatus PMSessionUseSheets(PMPrintSession session, WindowRef window, PMSheetDoneProc done) {
  if (!session) return kPMParamErr;
  session->sheetWindow = window;
  session->sheetDone = window ? done : nullptr;
  return kPMNoError;
}

OSStatus PMSessionPrintDialogInit(PMPrintSession, PMPrintSettings, PMPageFormat, PMDialog* dialog) {
  *dialog = nullptr;
  return kPMParamErr;
}

OSStatus PMGetDialogPtr(PMDialog, DialogRef* out) {
  *out = nullptr;
  return kPMParamErr;
}

OSStatus PMGetItemProc(PMDialog, PMItemUPP* function) {
  *function = nullptr;
  return kPMParamErr;
}

OSStatus PMSetItemProc(PMDialog, PMItemUPP) { return kPMParamErr; }

OSStatus PMSessionPrintDialogMain(PMPrintSession session, PMPrintSettings settings,
                                  PMPageFormat format, Boolean* accepted, PMPrintDialogInitUPP) {
  return PMSessionPrintDialog(session, settings, format, accepted);
}

OSStatus PMBegin() {
  if (implicitSession) return implicitSession->Fail(kPMParamErr);
  return PMCreateSession(&implicitSession);
}

OSStatus PMEnd() { return PMRelease(std::exchange(implicitSession, nullptr)); }

OSStatus PMError() { return PMSessionError(implicitSession); }

OSStatus PMGetPrinterResolution(uint32_t tag, PMResolution* resolution) {
  PMPrinter printer;
  if (const OSStatus error = PMSessionGetCurrentPrinter(implicitSession, &printer)) return error;
  return PMPrinterGetPrinterResolution(printer, tag, resolution);
}

}  // namespace zv
