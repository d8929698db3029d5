#include "design/toolkit/unsaved_pages.h"

#include <string>
#include <utility>

#include "design/common/design_process.h"
#include "design/common/kept_work.h"
#include "design/toolkit/named_objects_page.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_table.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

struct UnsavedPage {
  int16_t page;
  PStr<255> title;
  ToolKitWindow::ShowAgain show;
};
KeptWork<UnsavedPage> gKept;

void ShowUnsavedPages() {
  for (UnsavedPage& unsaved : gKept.TakeThoseOfOpenDatabase()) {
    if (unsaved.page == kListEditor)
      OpenChoiceListEditor(0);
    else
      OpenToolKitPage(unsaved.page);
    if (ToolKitWindow* window = FindToolKitWindow(unsaved.page))
      unsaved.show(*window);
    else
      gKept.Keep(std::move(unsaved), true);
  }
}

// Before their windows close.
void KeepUnsavedPages(ProcessNumber process) {
  if (GetProcessKind(process) != kDesignProcess) return;
  gKept.OfferAgain();
  for (int16_t page = kUsersPage; page <= kListEditor; ++page) {
    ToolKitWindow* window = FindToolKitWindow(page);
    ToolKitWindow::ShowAgain show = window ? window->TakeUnsaved() : nullptr;
    if (!show) continue;
    PStr<255> title;
    GetWTitle(window->GetWindow(), title.bytes);
    gKept.Keep({page, title, std::move(show)}, false);
  }
}

bool MayLoseUnsavedPages() {
  constexpr int16_t kQuitText = 67;
  return gKept.MayBeLost(kToolKitTexts, kQuitText,
                         [](const UnsavedPage& unsaved) { return unsaved.title.View(); });
}

}  // namespace

void InstallUnsavedPages() {
  AtDesignIdle(ShowUnsavedPages);
  AtProcessEnd(kEndPrintJobStep, KeepUnsavedPages);
  RegisterWaitingWork({[] { return std::string(); }, MayLoseUnsavedPages});
}

}  // namespace zv
