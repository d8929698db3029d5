/*
 * Keeps the printer with one process at a time and takes its job through claim, document and pages
 * to the end. PrintPageBegin pulls in what is still missing, so the claim and the document come
 * with the first page and are passed over for later ones. A process that finds the printer or the
 * print dialogs taken waits in WaitForPrinter, behind a small window. GetJobPrintRecord decides
 * which record is printed with, while gOptions holds margins, names and whether settings were
 * chosen. The end goes the other way round, page before document before printer, and a stage that
 * isn't open is skipped.
 */
#include "shell/printing/print_job.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/theme_text.h"
#include "platform/ui/ui_modal.h"
#include "resources/shell/printing.h"
#include "shell/app_window.h"
#include "shell/environment.h"
#include "shell/printing/print_progress.h"
#include "shell/session.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/run_state.h"
#include "toolbox/graphics/printing/print_session.h"
#include "toolbox/graphics/printing/stored_print_record.h"
#include "toolbox/graphics/quickdraw/text_boxes.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

PerRequest<PrintOptions> gOptions;
PerRequest<PrintProgress> gProgress;
PerRequest<PrintRecord> gOwnRecord;
// PrintPageBegin sets it, and PrintPageEnd puts it back and empties it, so an old port isn't
// restored a second time.
PerProcess<CGrafPtr> gPortBefore;  // of the open page
PerProcess<bool> gRunsMethod;      // that the user has started, or whose process it is
// One for the whole program, not for each process. BeginDocument empties it after use and
// EndPrintJob in any case, so that a name doesn't pass to a later job.
PStr<255> gNextJobName;
std::u16string gChosenPrinter;  // by the user, who finds it again for all that has none of its own

// --- Who has the printer ---

// The windows of the process keep what they show: drawing them would load other records.
class PrinterHolder final : public ProcessClaim {
 public:
  static constexpr ProcessNumber kNobody = -1;

  ProcessNumber Owner() const { return fOwner; }
  bool IsMine() const { return fOwner == gProcesses.Current(); }

  // Doesn't look whether the printer is free: the caller has waited for that. The suspended
  // windows are remembered one by one, so that Give resumes these and not others that were opened
  // during the job.
  void Take() {
    fOwner = gProcesses.Current();
    NoteHeldBy(fOwner);
    PrintSessionCreate();
    ForEachWindowEntry([this](WindowEntry& entry) {
      if (entry.owner == fOwner) fSuspended.push_back(entry.window);
      return false;
    });
    for (const WindowRef window : fSuspended) AdjustWindowUpdateSuspension(window, false);
  }

  enum class Document { kPrinted, kDropped };  // what becomes of one that is still open
  // The order counts. The idle procedure goes first, so that ending the document doesn't call back
  // into the process. The cancel error must be set before the document ends, or it would be
  // printed. The owner is cleared last, so the others keep waiting until the session is released.
  void Give(Document document = Document::kDropped) {
    if (fOwner == kNobody) return;
    PrintSessionSetIdleProc(nullptr);
    if (document == Document::kDropped) PrintSessionSetError(kPMCancel);
    PrintSessionEndDocument();
    PrintSessionRelease();
    for (const WindowRef window : std::exchange(fSuspended, {}))
      AdjustWindowUpdateSuspension(window, true);
    NoteFreedBy(std::exchange(fOwner, kNobody));
  }

  // A method need not end what it has printed, unless it was stopped.
  void ReleaseAllOf(ProcessNumber process) override {
    if (fOwner != process) return;
    const TaskUserBasic* user = GetTaskUserBasic(process);
    const PrintProgress* progress = gProgress.Of(process);
    // Where the user's data or the progress is gone, nothing proves that the document is whole,
    // and it is dropped.
    const bool isWhole = user && !user->abortRequested && progress && !progress->isStopped &&
                         !progress->isUnfinished;
    Give(isWhole ? Document::kPrinted : Document::kDropped);
  }

 private:
  ProcessNumber fOwner = kNobody;
  std::vector<WindowRef> fSuspended;
};
PrinterHolder gPrinter;
ProcessLock gPrintDialogs;

// --- Waiting ---

std::string NameOf(ProcessNumber process) {
  const TaskUserBasic* user = GetTaskUserBasic(process);
  return user ? std::string(user->name.View()) : std::string();
}

// Says who waits, and for whom.
class WaitingWindow {
 public:
  WaitingWindow() {
    constexpr int16_t kWidth = 300, kHeight = 40, kFromBottom = 10, kPlainPalette = 722;
    const Rect screen = GetMainScreenBounds();
    // On a screen from 0 to 1440, left is (0 + 1440 - 300) / 2 = 570 and the right edge 870.
    const int left = (screen.left + screen.right - kWidth) / 2,
              bottom = screen.bottom - kFromBottom;
    Rect content;
    SetRect(&content, left, bottom - kHeight, left + kWidth, bottom);
    fWindow = CreateAppWindow({.content = content,
                               .title = GetIndexedString(kPrinterTitleText),
                               .type = kPlainPalette,
                               .show = true});
  }
  ~WaitingWindow() {
    if (fWindow) CloseProcessWindow(fWindow);
  }
  WaitingWindow(const WaitingWindow&) = delete;
  WaitingWindow& operator=(const WaitingWindow&) = delete;

  void Show(ProcessNumber owner) {
    if (!fWindow) return;
    const StPort inWindow(GetWindowPort(fWindow));
    const std::string text = TextOf(kWaitsForPrinterText) + NameOf(gProcesses.Current()) +
                             TextOf(kPrintsNowText) + NameOf(owner);
    Rect box;
    GetPortBounds(GetWindowPort(fWindow), &box);
    EraseRect(&box);
    InsetRect(&box, 4, 4);
    DrawTextInBox(text, box, kJustifyLeft);
  }

 private:
  WindowRef fWindow = nullptr;
};

// `owner` answers who is waited for. False: in vain, as the process is to stop.
bool WaitForPrinter(ProcessNumber (*owner)()) {
  const auto isFree = [owner] { return owner() < 0 || owner() == gProcesses.Current(); };
  if (isFree()) return true;
  WaitingWindow window;
  while (!isFree()) {
    const ProcessNumber current = owner();
    window.Show(current);
    if (!WaitYielding([=] { return owner() != current; })) return false;
  }
  return true;
}

// The printing system asks, and nobody else runs until it has its answer.
class StBlockingCall {
 public:
  StBlockingCall() {
    constexpr int32_t kHalfADay = 12 * 60 * 60;
    gDialogHost.ExpectPause(kHalfADay);
    DisposeUpdateRegions();
  }
  ~StBlockingCall() { EnableProcessSwitchAfterUpdate(); }
  StBlockingCall(const StBlockingCall&) = delete;
  StBlockingCall& operator=(const StBlockingCall&) = delete;
};

// Looks at the whole program: a quit message for one process is enough, whichever it is.
bool WantsToQuit() {
  if (gSession.quitRequested || gLeavesDatabase.Value() > 0 || UiQuitIsWaiting()) return true;
  for (ProcessNumber process = 1; process <= LastProcessSlot(); ++process)
    if (HasProcessMessage(kQuitMessage, process)) return true;
  return false;
}

// Those in whose windows the user works. The others end when these agree.
bool IsAskedWhetherToQuit() {
  const ProcessNumber process = gProcesses.Current();
  bool isAsked = process == kApplicationProcessNumber;
  ForEachWindowEntry([&](const WindowEntry& entry) {
    // An earlier yes is kept by the |=, and the first one ends the walk. Windows with neither an
    // object nor a design kind don't count.
    return isAsked |= entry.owner == process && (entry.object || entry.designKind != 0);
  });
  return isAsked;
}

// Whoever ends this process couldn't while it has a dialog. But one of them may wait for it.
bool WaitWhileUserQuits() {
  constexpr int32_t kPatience = 60 * kTicksPerSecond;
  const bool wasAsked = HasProcessMessage(kQuitMessage);  // and its method finishes its work
  if (wasAsked || IsAskedWhetherToQuit() || gProcesses.Current() == gSession.exitProcess)
    return true;
  // The result is ignored on purpose. When the minute is over while the user still quits, the
  // process goes on and may ask; only a process that must stop itself is refused.
  WaitYielding(
      [] {
        gProcesses.Delay(gProcesses.Current(), 1);  // it isn't at work
        return !WantsToQuit();
      },
      kPatience);
  return !gProcesses.MustStop();
}

// Take comes last and can still fail, since others run during both waits and one of them may have
// claimed the dialogs meanwhile. That counts as cancelled, like a wait in vain.
template <class Ask>
bool AskAlone(Ask ask) {
  if (!WaitForPrinter([] { return gPrintDialogs.Owner(); }) || !WaitWhileUserQuits() ||
      !gPrintDialogs.Take())
    return false;
  const StBlockingCall blocking;
  const bool accepted = ask();
  gPrintDialogs.Give();
  return accepted;
}

// The process's own name goes before the one set for the next document. That one isn't used up
// here, so the print dialog and the document after it can both have it.
void NameDocument(PrintRecord& record) {
  const PStr<255>& own = gOptions->jobName;
  PMSetJobName(record.Settings(), own.IsEmpty() ? gNextJobName : own);
}

// The user may stop it, and others go on.
void WaitForPrintingSystem() {
  PrintIdleStep();
  gProcesses.YieldIfSliceElapsed();
}

bool BeginDocument() {
  PrintRecord record = GetJobPrintRecord();
  const Rect printable = ComputePrintableRect(record);
  // Margins that overlap leave nothing: 300 on both sides of a sheet from 0 to 595 put the left
  // edge at 300 and the right one at 295.
  if (EmptyRect(&printable)) {
    PrintSessionSetError(kPMParamErr);
    return false;
  }
  NameDocument(record);
  gNextJobName = {};
  // Set in the local record, so the job's own keeps its destination.
  if (gOptions->wantsPreview) record.destination = kPrintToPreview;
  LastError = PrintSessionBeginDocument(record);
  gProgress->hasDocument = LastError == 0;
  // EndPrintDocument passes over a document that hasDocument doesn't know, so one that failed to
  // begin is ended here.
  if (LastError) PrintSessionEndDocument();
  return gProgress->hasDocument;
}

}  // namespace

PrintOptions& GetPrintOptions() { return *gOptions; }

// Opens a level and keeps the flags of the one around it. settingsArePrinted starts at false, so
// that the destructor learns what this method has printed. The record is copied only where a
// choice around it has to survive.
PrintingOfMethod::PrintingOfMethod(bool isOfForm)
    : fIsWithinOther(std::exchange(*gRunsMethod, true)),
      fWasBefore(std::exchange(gOptions->settingsArePrinted, false)) {
  if ((fIsWithinOther || isOfForm) && gOptions->settingsAreChosen)
    fChoiceAround = GetJobPrintRecord();
}

PrintingOfMethod::~PrintingOfMethod() {
  *gRunsMethod = fIsWithinOther;
  PrintOptions& options = *gOptions;
  const bool arePrinted = std::exchange(options.settingsArePrinted, fWasBefore);
  if (options.settingsAreChosen && !arePrinted) return;  // for the next document
  // Reached when the choice was used for a document, or when there was none. With a choice around,
  // its record comes back and both flags are set, so that the outer level ends it in turn; without
  // one, both are cleared.
  options.settingsAreChosen = options.settingsArePrinted = fChoiceAround.has_value();
  if (fChoiceAround) GetJobPrintRecord() = *fChoiceAround;
}

PrintRecord& GetJobPrintRecord() {
  static PrintRecord record;
  // A visitor has a record of his own in any case. Another process has one only after
  // PrintRecordForRun; until then Of answers null and it gets the shared one, where a change
  // reaches all who print with it.
  if (gServesVisitor()) return *gOwnRecord;
  PrintRecord* const own = gOwnRecord.Of(gProcesses.Current());
  return own ? *own : record;
}

PrintRecord& PrintRecordForRun() {
  // The right side is evaluated before the left, so the copy is taken from the record in force,
  // which is the shared one if the process had none yet.
  if (!IsApplicationProcess()) *gOwnRecord = PrintRecord(GetJobPrintRecord());
  PrintOptions& options = ForThisRun(GetPrintOptions());
  if (!options.settingsAreChosen) options.settingsArePrinted = false;  // these are others
  return ForThisRun(GetJobPrintRecord());
}

// Starts from a fresh record, applies the classic one if any of its bytes is set, and lays the
// stored settings over that. The job's record is replaced even when the answer is false, so the
// settings of an earlier form don't linger.
bool LoadPrintRecord(std::string_view classicRecord, int16_t storedId) {
  PrintRecord record;
  const bool isSet = std::ranges::any_of(classicRecord, [](char byte) { return byte != 0; });
  if (isSet) UseOldPrintRecord(record, classicRecord);
  const Handle stored = storedId ? GetPseudoResource("PSZv"_4, storedId) : nullptr;
  if (stored &&
      PrintRecordApplyStored(record, {*stored, static_cast<size_t>(GetHandleSize(stored))}))
    record.storedId = storedId;
  GetJobPrintRecord() = record;
  return isSet || record.storedId != 0;
}

bool LoadFormPrintSettings(const FormRecord& form) {
  // Counted in bytes from the start of FormRecord, whose layout must therefore stay as it is.
  constexpr size_t kClassicRecordAt = 50;
  return LoadPrintRecord({reinterpret_cast<const char*>(&form) + kClassicRecordAt,
                          static_cast<size_t>(kClassicPrintRecordSize)},
                         form.id);
}

// Margins count from the edge of the paper, not of the page. If the paper begins at 0 and the page
// at 18, a left margin of 50 gives 50, kOfPrinter gives 18, and 10 gives 18 too, unless the record
// prints on the whole paper: then it stays 10.
Rect ComputePrintableRect(const PrintRecord& record) {
  Rect page, paper;
  GetPageRect(record, page);
  GetPaperRect(record, paper);
  const PrintMargins& margins = gOptions->margins;
  const auto place = [](int16_t margin, int edge, int usual) {
    return static_cast<int16_t>(margin == PrintMargins::kOfPrinter ? usual : edge);
  };
  const Rect wanted{place(margins.top, paper.top + margins.top, page.top),
                    place(margins.left, paper.left + margins.left, page.left),
                    place(margins.bottom, paper.bottom - margins.bottom, page.bottom),
                    place(margins.right, paper.right - margins.right, page.right)};
  Rect printed;
  SectRect(&wanted, &page, &printed);
  return EqualRect(&wanted, &printed) || PrintsOnWholePaper(record) ? wanted : printed;
}

Rect GetPrintableRect(const PrintRecord& record) {
  Rect printable = ComputePrintableRect(record);
  OffsetRect(&printable, -printable.left, -printable.top);
  return printable;
}

bool HoldsPrintJob() { return gPrinter.IsMine(); }
// Nobody is -1 inside the holder, but 0 for callers.
ProcessNumber GetPrintJobOwner() { return std::max(gPrinter.Owner(), 0); }

int16_t BeginPrintJob() {
  if (gPrinter.IsMine()) return 0;
  if (!WaitForPrinter([] { return gPrinter.Owner(); })) return kPMCancel;
  gPrinter.Take();
  *gProgress = {};
  return LastError = PrintSessionError();
}

void EndPrintJob() {
  if (!gPrinter.IsMine()) return;
  ClosePrintWindow();
  gPrinter.Give();
  gNextJobName = {};
  // The page count and the note stay readable until the next job begins.
  gProgress->hasDocument = gProgress->isPageOpen = false;
}

int16_t ClosePrintJob() {
  if (!gPrinter.IsMine()) return 0;
  PrintPageEnd();
  // Must come before EndPrintJob, which would drop a document that is still open.
  const int16_t error = EndPrintDocument();
  EndPrintJob();
  return error;
}

bool FinishPrintJob() {
  constexpr int16_t kNotPrinted = 45;
  const int16_t error = ClosePrintJob();
  // A cancelled job shows no error, as the user knows of it, but the answer is still false.
  if (error != 0 && error != kPMCancel) ShowErrorText(kNotPrinted, error);
  return error == 0;
}

void SetPrintJobName(PView name) { gNextJobName = name; }

void SetPrintJobNameFromWindow(WindowRef window) {
  if (!window) return;
  Str255 title;
  GetWTitle(window, title);
  gNextJobName = TextOf(title);
}

PrintProgress& GetPrintProgress() { return *gProgress; }

void StopPrinting() {
  gProgress->isStopped = true;
  // The session may be serving another process, whose job must not be cancelled.
  if (gPrinter.IsMine()) PrintSessionSetError(kPMCancel);
}

bool PrintPageBegin() {
  if (BeginPrintJob() != 0) return false;
  PrintProgress& progress = *gProgress;
  if (!progress.hasDocument && !BeginDocument()) return false;
  if (progress.page == 0) OpenPrintWindow();
  if (PrintSessionBeginPage() != 0) return false;
  const CGrafPtr port = PrintSessionGetGraphicsContext();
  if (!port) return false;
  progress.isPageOpen = true;
  progress.position = 0;
  // Counted only once the page has a port, so a page that failed isn't among those begun.
  ++progress.page;
  PrintIdleStep();
  GetPort(&*gPortBefore);
  SetPort(port);
  Rect sheet;
  GetPortBounds(port, &sheet);
  // A positive offset moves the drawing left and up: with 10 on a sheet that begins at 0, what is
  // drawn at 10 falls on its edge.
  SetOrigin(static_cast<int16_t>(sheet.left + gDisplaySettings[kPrintOffsetH]),
            static_cast<int16_t>(sheet.top + gDisplaySettings[kPrintOffsetV]));
  ClipRect(GetPortBounds(port, &sheet));
  return true;
}

void PrintPageEnd() {
  // The flag is cleared before the work, so a second call, as from ClosePrintJob, does nothing.
  if (!gPrinter.IsMine() || !std::exchange(gProgress->isPageOpen, false)) return;
  PrintSessionEndPage();
  SetPort(nullptr);
  SetPort(std::exchange(*gPortBefore, nullptr));  // unless it has gone
  gProgress->position = 0;
}

int16_t EndPrintDocument() {
  if (!gPrinter.IsMine() || !std::exchange(gProgress->hasDocument, false)) return 0;
  // Marks the chosen settings as used, so that the end of PrintingOfMethod lets go of them.
  gOptions->settingsArePrinted = gOptions->settingsAreChosen;
  PrintSessionSetIdleProc(WaitForPrintingSystem);
  LastError = PrintSessionEndDocument();
  PrintSessionSetIdleProc(nullptr);
  return LastError;
}

// If 3 is the last page asked for, this is true from the third page begun. The start value stands
// for no limit, should the query leave it untouched.
bool IsLastPrintedPage() {
  uint32_t last = kPMAllPages;
  PMGetLastPage(GetJobPrintRecord().Settings(), &last);
  return static_cast<uint32_t>(gProgress->page) >= last;
}

bool PageSetupDialog(PrintRecord& record) {
  return AskAlone([&record] {
    ValidatePrintRecord(record);
    return PrintRecordPageSetupDialog(record);
  });
}

bool PrintDialogAndBegin(PrintRecord& record) {
  return AskAlone([&record] {
    // The range of an earlier printing would otherwise limit this one too.
    PMSetPageRange(record.Settings(), 1, kPMAllPages);
    NameDocument(record);  // "Save as PDF" proposes it
    // Only a record without a printer is filled in. The choice is remembered when the dialog is
    // accepted, not when it is cancelled.
    if (record.printer.empty()) record.printer = gChosenPrinter;
    const bool isAccepted = PrintRecordPrintDialog(record);
    if (isAccepted) gChosenPrinter = record.printer;
    return isAccepted;
  });
}

}  // namespace zv
