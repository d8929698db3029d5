#include "design/toolkit/unsaved_pages.h"

#include <ranges>
#include <string>
#include <utility>
#include <vector>

#include "design/common/design_process.h"
#include "design/common/kept_work.h"
#include "design/toolkit/named_objects_page.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/unsaved_work.h"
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

// Before their windows close. The one in front comes last, and is in front again.
void KeepUnsavedPages(ProcessNumber process) {
  if (GetProcessKind(process) != kDesignProcess) return;
  gKept.OfferAgain();
  std::vector<ToolKitWindow*> frontToBack;
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window))
    for (int16_t page = kUsersPage; page <= kListEditor; ++page)
      if (ToolKitWindow* open = FindToolKitWindow(page); open && open->GetWindow() == window)
        frontToBack.push_back(open);
  for (ToolKitWindow* window : std::views::reverse(frontToBack)) {
    ToolKitWindow::ShowAgain show = window->TakeUnsaved();
    if (!show) continue;
    PStr<255> title;
    GetWTitle(window->GetWindow(), title.bytes);
    gKept.Keep({window->page, title, std::move(show)}, false);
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
  RegisterUnsavedWork([] { return !gKept.IsEmpty(); });
}

}  // namespace zv
