/*
 * Shows a menu bar of the database on trial, and prints its menus as a list. The trial opens a
 * dialog with the bar's picture, puts the bar in place and hands events to UseTrial until one ends
 * it or the process must stop; then a bar for normal work is set again. Printing first collects
 * the stored titles and items as lines, and then sets them out one by one, opening a page when a
 * line needs it. Page, printing and job are nested, so they are ended from the inside out.
 */
#include "design/toolkit/menu_trial.h"

#include <string>
#include <tuple>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_pages.h"
#include "design/toolkit/menu_edits.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/values/string_list_reference.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "shell/application_menus.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/menu_bar.h"
#include "shell/menus/database_menus.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/processes.h"
#include "toolbox/graphics/printing/print_session.h"

namespace zv {
namespace {

// A menu that is chosen closes again, and that is all. False: the event ends the trial.
bool UseTrial(DialogContext& dialog, const EventRecord& event) {
  const bool isKey = event.what == kKeyDown || event.what == kAutoKey;
  WindowRef window = nullptr;
  if (event.what == kMouseDown) {
    if (FindWindow(event.where, &window) != kInMenuBar) return false;
    DoMenuSelect(event);
  } else if (isKey) {
    if (!(event.modifiers & kCommandModifier)) return false;
    MenuEvent(&event);
  } else if (event.what == kProcessMessage) {
    // Not for the trial: the message is posted again to the current process and the trial ends, so
    // that the code that goes on afterwards can take it.
    PostProcessMessage(gProcesses.Current(), static_cast<uint32_t>(event.message));
    return false;
  } else {
    // For the remaining events the message is taken as the window. Those of the trial's dialog go
    // to the dialog, the others to their own window, and the trial goes on.
    window = reinterpret_cast<WindowRef>(event.message);
    FindDialogOfWindow(window) == &dialog ? void(DialogHandleEvent(dialog, event))
                                          : SendWindowEvent(window, event);
  }
  ProcHiliteMenu(0);
  return true;
}

// --- On paper ---

struct PrintedLine {
  std::string text, method;
  bool isTitle = false;
};

// The bar is picked by its number but read by its id. A menu that can't be read gives an empty
// title without items, and an unknown number gives no lines.
std::vector<PrintedLine> LinesOf(int16_t bar) {
  std::vector<PrintedLine> lines;
  const StPseudoResFile structure(StructurePseudoResFile());
  for (const DesignedBar& each : ListDesignedBars()) {
    if (each.number != bar) continue;
    for (const int16_t id : ReadMenuBar(each.id).value_or(StoredMenuBar()).menus) {
      const StoredMenu menu = ReadMenu(id).value_or(StoredMenu());
      lines.push_back({.text = std::string(ResolveStringListReference(menu.title).View()),
                       .method = {},
                       .isTitle = true});
      for (const MenuItemRecord& item : menu.items)
        lines.push_back({.text = item.IsSeparator() ? "-" : std::string(item.text.View()),
                         .method = std::string(item.method.View())});
    }
  }
  return lines;
}

// Has one page open at most, and opens the first with the first line, so that a bar without lines
// prints no page. Finish has to follow even a Print that gave false, because the page may still be
// open then.
class BarPrinter {
 public:
  explicit BarPrinter(PView name) : fName(name) {}

  // False: nothing more is printed.
  bool Print(const PrintedLine& line) {
    constexpr int kItem = 30, kMethod = 260, kTitleSize = 14, kItemSize = 11;
    // A title takes 14 * 3 / 2 = 21 below a gap of 14, an item 16. With fTop at 100 a title starts
    // at 114, has its baseline at 128, and the next line starts at 135. At the top of a page the
    // gap is left out.
    const int size = line.isTitle ? kTitleSize : kItemSize, height = size * 3 / 2;
    const int gap = line.isTitle ? size : 0;
    if (!fIsOpen || fTop + gap + height > fPage.bottom) {
      if (!NextPage()) return false;
    } else {
      fTop += gap;
    }
    // Set again for each line, and after NextPage: font, size and face belong to the port, and a
    // new page sets another one.
    TextFont(kApplicationFont);
    TextSize(static_cast<int16_t>(size));
    TextFace(line.isTitle ? kFaceBold : kFacePlain);
    DrawAt(line.isTitle ? 0 : kItem, size, line.text);
    DrawAt(kMethod, size, line.method);
    fTop += height;
    return true;
  }
  void Finish() {
    if (fIsOpen) EndPage();
  }

 private:
  void DrawAt(int left, int size, const std::string& text) {
    MoveTo(static_cast<int16_t>(fPage.left + left), static_cast<int16_t>(fTop + size));
    DrawString(PStr<255>(text));
  }
  void EndPage() {
    DrawPrintFooter(fPage);
    PrintPageEnd();
    fIsOpen = false;
  }
  bool NextPage() {
    if (fIsOpen) {
      // The open page was the last one wanted. It stays open here, and Finish ends it.
      if (IsLastPrintedPage()) return false;
      EndPage();
    }
    // When no page begins, fIsOpen stays false, so Finish doesn't end a page that was not begun.
    if (GetPrintProgress().isStopped || !PrintPageBegin()) return false;
    fIsOpen = true;
    SetPort(PrintSessionGetGraphicsContext());
    fPage = ComputePrintableRect(GetJobPrintRecord());
    fTop = fPage.top + DrawPrintHeader(fPage, ++fNumber, fName);
    return true;
  }

  const PView fName;
  Rect fPage{};
  int fTop = 0, fNumber = 0;
  bool fIsOpen = false;
};

}  // namespace

void TryMenuBar(int16_t bar) {
  constexpr int32_t kSleepTicks = 5;
  constexpr int16_t kFirstPicture = 500, kUsualPicture = 5002;
  // A method may show the toolkit as a dialog, and has menus of its own.
  const bool isDesign = IsDesignProcess();
  const OwnedDialog dialog =
      OpenDialogByName("MenuTrial", {.mode = isDesign ? DialogMode::kPlain : DialogMode::kModal});
  if (!dialog) return;
  // Taken before ChangeMenuBar, and shared, so that the bar still exists when it is set again at
  // the end.
  const auto before = Counted<VZvMenuBar>::Share(GetCurrentMenuBar());
  {
    const StPseudoResFile structure(StructurePseudoResFile());
    Handle stored =
        GetPseudoResource(kMenuBarPictureType, static_cast<int16_t>(kFirstPicture + bar));
    if (!stored) stored = GetResource("PICT"_4, kUsualPicture);
    BeginDialogUpdate(*dialog);
    SetDialogPictureVariable(*dialog, "vPicture", stored ? CopyHandleErr(stored) : OwnedHandle());
    EndDialogUpdate(*dialog);
  }
  std::ignore = ChangeMenuBar(bar, true, gProcesses.Current());  // the bar shows as it is
  for (bool goesOn = true; goesOn && !gProcesses.MustStop();) {
    EventRecord event;
    if (ProcGetNextEvent(kEveryEvent, event, kSleepTicks)) goesOn = UseTrial(*dialog, event);
  }
  isDesign ? SwitchMenuBar(kDesignBar) : SetCurrentProcessMenuBar(before);
}

void PrintMenuBar(int16_t bar, PView name) {
  if (BeginPrintJob() != 0) return;
  // Who cancels the dialog gets no pages, but the job has been begun and still needs its
  // EndPrintJob.
  if (PrintDialogAndBegin(GetJobPrintRecord())) {
    const StPort before;
    SetPrintJobName(name);
    BarPrinter printer(name);
    for (const PrintedLine& line : LinesOf(bar))
      if (!printer.Print(line)) break;
    printer.Finish();
    FinishPrintJob();
  }
  EndPrintJob();
}

}  // namespace zv
