// The printing system: page formats, print settings, printers, and sessions that print documents.
//
// All objects are counted: what a Create or Copy call gives is the caller's, until PMRelease.
// Format and settings outlive the session that made them. Lengths are points. Results are 0 or an
// error; a missing object is kPMParamErr.
#pragma once

#include <string>

#include "platform/base/core_foundation.h"
#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

struct PMSessionObject;
struct PMPageFormatObject;
struct PMPrintSettingsObject;
struct PMPrinterObject;
using PMPrintSession = PMSessionObject*;
using PMPageFormat = PMPageFormatObject*;
using PMPrintSettings = PMPrintSettingsObject*;
using PMPrinter = PMPrinterObject*;

struct PMRect {
  double top, left, bottom, right;
};
struct PMResolution {
  double hRes, vRes;
};

enum PMResult : OSStatus {
  kPMNoError = 0,
  kPMParamErr = -50,
  kPMCancel = 128,
  kPMInvalidPrintSettingsErr = -30875,
  kPMInvalidPageFormatErr = -30876,
  kPMPrintFailedErr = -30879,  // no printer takes the document
  kPMNoPagesErr = -30880,      // it has none of those that were asked for
  kPMNoViewerErr = -30881,     // no program shows it
};

constexpr uint32_t kPMAllPages = 0xFFFFFFFF;

enum PMOrientation : uint16_t {
  kPMPortrait = 1,
  kPMLandscape = 2,
  kPMReversePortrait = 3,
  kPMReverseLandscape = 4,
};

// Other modes are kept as given.
enum PMColorMode : uint16_t { kPMBlackAndWhite = 1, kPMGray = 2, kPMColor = 3 };

enum PMDestinationType : uint16_t {
  kPMDestinationPrinter = 1,
  kPMDestinationFile = 2,
  kPMDestinationFax = 3,
  kPMDestinationPreview = 4,
};

OSStatus PMRelease(PMPrintSession session);
OSStatus PMRelease(PMPageFormat format);
OSStatus PMRelease(PMPrintSettings settings);
OSStatus PMRelease(PMPrinter printer);

OSStatus PMCreateSession(PMPrintSession* session);
// An error stays until it is set to 0 or the next document begins.
OSStatus PMSessionError(PMPrintSession session);
OSStatus PMSessionSetError(PMPrintSession session, OSStatus error);

OSStatus PMCreatePageFormat(PMPageFormat* format);
OSStatus PMCreatePrintSettings(PMPrintSettings* settings);
OSStatus PMSessionDefaultPageFormat(PMPrintSession session, PMPageFormat format);
OSStatus PMSessionDefaultPrintSettings(PMPrintSession session, PMPrintSettings settings);
// They mend what can't be printed. A missing object is kPMInvalid...Err.
OSStatus PMSessionValidatePageFormat(PMPrintSession session, PMPageFormat format, Boolean* changed);
OSStatus PMSessionValidatePrintSettings(PMPrintSession session, PMPrintSettings settings,
                                        Boolean* changed);
OSStatus PMCopyPageFormat(PMPageFormat from, PMPageFormat to);
OSStatus PMCopyPrintSettings(PMPrintSettings from, PMPrintSettings to);

// A UTF-8 property list that ends in ">" and a line end. The caller owns the handle. Unflattening
// refuses what other programs wrote.
OSStatus PMFlattenPageFormat(PMPageFormat format, Handle* flat);
OSStatus PMFlattenPrintSettings(PMPrintSettings settings, Handle* flat);
OSStatus PMUnflattenPageFormat(Handle flat, PMPageFormat* format);
OSStatus PMUnflattenPrintSettings(Handle flat, PMPrintSettings* settings);

// The classic print record of 120 bytes. Its rectangles are the adjusted ones; the same settings
// always give the same bytes.
OSStatus PMSessionMakeOldPrintRecord(PMPrintSession session, PMPrintSettings settings,
                                     PMPageFormat format, Handle* record);
OSStatus PMSessionConvertOldPrintRecord(PMPrintSession session, Handle record,
                                        PMPrintSettings* settings, PMPageFormat* format);

// The adjusted rectangles are turned and scaled as the page is drawn; the page, inside the margins,
// starts at (0, 0). The unadjusted one is the sheet of paper as it lies in the printer.
OSStatus PMGetAdjustedPageRect(PMPageFormat format, PMRect* page);
OSStatus PMGetAdjustedPaperRect(PMPageFormat format, PMRect* paper);
OSStatus PMGetUnadjustedPaperRect(PMPageFormat format, PMRect* paper);
OSStatus PMSetUnadjustedPaperRect(PMPageFormat format, const PMRect* paper);
OSStatus PMSetPhysicalPaperSize(PMPageFormat format, const PMRect* paper);
OSStatus PMGetResolution(PMPageFormat format, PMResolution* resolution);
OSStatus PMGetOrientation(PMPageFormat format, uint16_t* orientation);
OSStatus PMSetOrientation(PMPageFormat format, uint16_t orientation);
OSStatus PMGetScale(PMPageFormat format, double* percent);
OSStatus PMSetScale(PMPageFormat format, double percent);

OSStatus PMGetCopies(PMPrintSettings settings, uint32_t* copies);
OSStatus PMSetCopies(PMPrintSettings settings, uint32_t copies);
OSStatus PMGetFirstPage(PMPrintSettings settings, uint32_t* page);
OSStatus PMSetFirstPage(PMPrintSettings settings, uint32_t page);
OSStatus PMGetLastPage(PMPrintSettings settings, uint32_t* page);
OSStatus PMSetLastPage(PMPrintSettings settings, uint32_t page);
OSStatus PMSetPageRange(PMPrintSettings settings, uint32_t first, uint32_t last);  // to choose from
OSStatus PMGetColorMode(PMPrintSettings settings, uint16_t* mode);
OSStatus PMSetColorMode(PMPrintSettings settings, uint16_t mode);
OSStatus PMSetJobName(PMPrintSettings settings, ConstStr255Param name);
OSStatus PMSetJobNameCFString(PMPrintSettings settings, const CFString* name);

// Files need a format ("application/pdf", "application/postscript" or
// "application/vnd.apple.printing-pict"); without a place they go to the documents folder.
OSStatus PMSessionSetDestination(PMPrintSession session, PMPrintSettings settings, uint16_t type,
                                 const CFString* format, const CFURL* place);
OSStatus PMSessionGetDestinationType(PMPrintSession session, PMPrintSettings settings,
                                     uint16_t* type);
OSStatus PMSessionCopyDestinationFormat(PMPrintSession session, PMPrintSettings settings,
                                        CFOwned<CFString>* format);  // null: none
OSStatus PMSessionCopyDestinationLocation(PMPrintSession session, PMPrintSettings settings,
                                          CFOwned<CFURL>* place);  // null: none

// A document takes its settings when it begins. After a cancel pages still begin, but what is drawn
// on them is dropped and so is the document in the end.
OSStatus PMSessionBeginDocument(PMPrintSession session, PMPrintSettings settings,
                                PMPageFormat format);
OSStatus PMSessionEndDocument(PMPrintSession session);
// Null: the document's format. The frame changes nothing.
OSStatus PMSessionBeginPage(PMPrintSession session, PMPageFormat format, const PMRect* frame);
OSStatus PMSessionEndPage(PMPrintSession session);
// The port of the page that is open. It dies with the page.
OSStatus PMSessionGetGraphicsContext(PMPrintSession session, const CFString* type, CGrafPtr* port);

// For programs that begin every page from the first one: pages before the requested ones are drawn
// and thrown away.
void PMSessionDropEarlyPages(PMPrintSession session, bool drop);

// Called when documents and pages begin and end, and while a printer program runs. It may yield.
using PMIdleProc = void (*)();
inline PMIdleProc NewPMIdleUPP(PMIdleProc function) { return function; }
OSStatus PMSessionSetIdleProc(PMPrintSession session, PMIdleProc idle);

// Printers go by their id; kPMFilePrinter makes PDF files in the documents folder.
constexpr const char* kPMFilePrinter = "ZvPDF";
OSStatus PMSessionGetCurrentPrinter(PMPrintSession session, PMPrinter* printer);  // borrowed
OSStatus PMSessionSetCurrentPrinter(PMPrintSession session,
                                    const CFString* id);  // null: the user's
OSStatus PMServerCreatePrinterList(const void* server, CFOwned<CFArray>* printers);
PMPrinter PMPrinterInList(const CFArray* printers, size_t index);  // borrowed; null: no such entry
const CFString* PMPrinterGetID(PMPrinter printer);
const CFString* PMPrinterGetName(PMPrinter printer);
// The only type is "PMPPDDescriptionType": a text with the paper sizes.
OSStatus PMPrinterGetDescriptionURL(PMPrinter printer, const CFString* type, CFOwned<CFURL>* file);

// They answer 0 and `accepted` false when the user cancels.
OSStatus PMSessionPageSetupDialog(PMPrintSession session, PMPageFormat format, Boolean* accepted);
OSStatus PMSessionPrintDialog(PMPrintSession session, PMPrintSettings settings, PMPageFormat format,
                              Boolean* accepted);

// Documents, whatever their destination, go into the folder as "job-001.pdf", with each page as
// "job-001-p1.png" and what was asked for as "job-001.txt". Empty: no longer. ZV_PRINT_DIR does the
// same for a whole run.
void PMTestSink(const std::string& folder);

}  // namespace zv
