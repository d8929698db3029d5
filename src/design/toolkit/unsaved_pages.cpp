/*
 * Holds what toolkit pages couldn't store when they closed, until their database is open again.
 * KeepUnsavedPage takes a page's ShowAgain function into gKept; ShowUnsavedPages opens the page
 * once more and hands the new window to that function. InstallUnsavedPages registers both this and
 * the question before the work is lost.
 */
#include "design/toolkit/unsaved_pages.h"

#include <utility>

#include "design/common/design_process.h"
#include "design/toolkit/named_objects_page.h"
#include "net/link/kept_work.h"
#include "net/link/unsaved_work.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/toolkit.h"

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
    // The page may not have opened, as when it is open in another process. Then the work goes back
    // into gKept.
    if (ToolKitWindow* window = FindToolKitWindow(unsaved.page))
      unsaved.show(*window);
    else
      gKept.Keep(std::move(unsaved), true);
  }
}

bool MayLoseUnsavedPages() {
  return gKept.MayBeLost(
      kAskQuitUnsavedPagesText, [](const UnsavedPage& unsaved) { return unsaved.title.View(); },
      OpenDesign);
}

}  // namespace

void KeepUnsavedPage(ToolKitWindow& window) {
  ToolKitWindow::ShowAgain show = window.TakeUnsaved();
  if (!show) return;
  // Copied now, as the window will be gone when the title is asked for.
  PStr<255> title;
  GetWTitle(window.GetWindow(), title.bytes);
  gKept.Keep({window.page, title, std::move(show)}, false);
}

void InstallUnsavedPages() {
  RegisterUnsavedWork({.whose = WorkOf::kDesigner,
                       .isThere = [] { return !gKept.IsEmpty(); },
                       .mayLeave = MayLoseUnsavedPages,
                       .keep = [](ProcessNumber) { gKept.OfferAgain(); },
                       .showAgain = ShowUnsavedPages});
}

}  // namespace zv
