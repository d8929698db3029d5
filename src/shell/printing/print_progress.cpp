/*
 * Shows how far the running process has printed, and turns the user's wish to stop into
 * StopPrinting. The display is either the print hook or a dialog, whichever OpenPrintWindow could
 * start. PrintIdleStep drives both: loops that print and the printing system call it often, and it
 * looks for events and redraws at most once in six ticks. What it shows comes from
 * GetPrintProgress.
 */
#include "shell/printing/print_progress.h"

#include <algorithm>

#include "lang/interp/run/waiting_method.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_windows.h"
#include "resources/shell/printing.h"
#include "shell/dialogs.h"
#include "shell/printing/print_job.h"
#include "shell/progress.h"
#include "shell/work_hook.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

struct ProgressWindow {
  OwnedDialog dialog;
  WorkHookUse hook{gPrintHook};  // in place of the dialog
  uint32_t lastStep = 0;         // ticks
};
PerProcess<ProgressWindow> gWindow;

constexpr char kPageArea[] = "variable1", kPageNumber[] = "vPage";

// A page that fills from its top.
void DrawPageArea(DialogContext& dialog) {
  Rect area;
  const WindowRef window = dialog.form ? dialog.form->GetWindow() : nullptr;
  if (!window || !FindDialogObjectByName(dialog, kPageArea, area)) return;
  const Rect page = GetPrintableRect(GetJobPrintRecord());
  // The smaller scale keeps the whole page in view. A page of 500 by 800 in an area of 100 by 100
  // gets 0.125, so the sheet is 62 wide and 100 high, and position 400 fills 50 of it. An empty
  // page counts as 1, against a division by zero.
  const double scale = std::min(double(area.right - area.left) / std::max<int>(page.right, 1),
                                double(area.bottom - area.top) / std::max<int>(page.bottom, 1));
  const int width = static_cast<int>(page.right * scale);
  const int left = (area.left + area.right - width) / 2;
  Rect sheet, printed;
  SetRect(&sheet, left, area.top, left + width, area.top + static_cast<int>(page.bottom * scale));
  SetRect(&printed, left, area.top, left + width,
          area.top + static_cast<int>(GetPrintProgress().position * scale));
  const StPort inWindow(GetWindowPort(window));
  const StPortColors colours(LongToRGB(0x9DB7D9), kWhiteRGB);
  EraseRect(&sheet);
  PaintRect(&printed);
  RGBForeColor(&kBlackRGB);
  FrameRect(&sheet);
}

void ShowPage(DialogContext& dialog) {
  const PrintProgress& progress = GetPrintProgress();
  std::string text = TextOf(kPrintedPageText);
  // The window opens before the first page is counted, and then shows 1 instead of 0.
  text += std::to_string(std::max<int>(progress.page, 1));
  BeginDialogUpdate(dialog);
  SetDialogTextVariable(dialog, kPageNumber, progress.note.empty() ? text : progress.note);
  EndDialogUpdate(dialog);
}

bool IsStopKey(const EventRecord& event) {
  const auto key = static_cast<uint8_t>(event.message);
  return event.what == kKeyDown &&
         (key == kEscapeCharacter || (key == '.' && event.modifiers & kCommandModifier));
}

bool IsClickElsewhere(const EventRecord& event, DialogContext& dialog) {
  WindowRef window = nullptr;
  return event.what == kMouseDown &&
         (FindWindow(event.where, &window) != kInContent || window != dialog.form->GetWindow());
}

void HandleEvents(DialogContext& dialog) {
  // The stop key is looked for by itself, so it works even behind other keys, which stay in the
  // queue.
  if (WithdrawProcessEvent(IsStopKey)) return StopPrinting();
  constexpr uint16_t kMask = EventMaskOf(kMouseDown) | EventMaskOf(kUpdateEvent);
  EventRecord event;
  while (dialog.form && ProcGetNextEvent(kMask, event, 0)) {  // other keys wait for the end
    if (IsClickElsewhere(event, dialog)) continue;
    const DialogEventResult result = DialogHandleEvent(dialog, event);
    if (result.isHit || result.pass.ended) return StopPrinting();
    // An update for another window isn't drawn from here, so this round ends rather than fetching
    // it again.
    if (!result.isForDialog && event.what == kUpdateEvent) return;
  }
}

}  // namespace

void OpenPrintWindow() {
  constexpr int16_t kMovableModal = 5;
  if (gWindow->dialog || gWindow->hook.IsRunning()) return;
  if (gDisplaySettings[kHidesPrintProgress] || GetPrintOptions().hidesProgress) return;
  // A hook that takes over makes the dialog needless.
  if (gWindow->hook.Begin({.value = 1})) return;
  // ShowPrintedRecord can come here while a page is open. Its port must be current again
  // afterwards, or the next drawing would land in the dialog.
  CGrafPtr port;
  GetPort(&port);
  const DialogOptions inDialog{.mode = DialogMode::kModal, .windowType = kMovableModal};
  gWindow->dialog = OpenDialogByName(
      "Print_Progress",
      IsProcessInDialog() ? inDialog : DialogOptions{.mode = DialogMode::kFloating});
  if (gWindow->dialog) ShowPage(*gWindow->dialog);
  SetProcessMayBeStopped(gWindow->dialog != nullptr);
  SetPort(port);
}

void ClosePrintWindow() {
  gWindow->hook.End();
  if (!gWindow->dialog) return;
  gWindow->dialog.reset();
  SetProcessMayBeStopped(false);
}

void PrintIdleStep() {
  constexpr uint32_t kStepTicks = 6;
  // Stands before the tick test, so that a process that must stop is noticed at every call.
  if (gProcesses.MustStop()) StopPrinting();
  const uint32_t now = TickCount();
  // The unsigned difference stays right when the tick count wraps round.
  if (now - gWindow->lastStep < kStepTicks) return;
  gWindow->lastStep = now;
  if (MustWorkEnd()) {
    StopPrinting();
    EndRunningMethod();  // it would note all of it as printed
  }
  if (gWindow->hook.IsRunning()) {
    const PrintProgress& progress = GetPrintProgress();
    if (!gWindow->hook.GoOn(std::max<int>(progress.page, 1), progress.position)) StopPrinting();
    return;
  }
  if (!gWindow->dialog) return;
  CGrafPtr port;
  GetPort(&port);
  // Goes through LookForStop so that handling events here doesn't restart the patience with a wish
  // to quit.
  LookForStop([] { HandleEvents(*gWindow->dialog); });
  ShowPage(*gWindow->dialog);
  DrawPageArea(*gWindow->dialog);
  SetPort(port);
}

void ShowPrintedRecord(int32_t record, int32_t records) {
  std::string& note = GetPrintProgress().note;
  // An empty note means the first record, so the window is asked for once and not before each
  // record.
  if (note.empty()) OpenPrintWindow();
  note = TextOf(kPrintedRecordText) + std::to_string(record) + " / " + std::to_string(records);
  PrintIdleStep();
  gProcesses.YieldIfSliceElapsed();
}

}  // namespace zv
