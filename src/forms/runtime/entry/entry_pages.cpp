#include "forms/runtime/entry/entry_pages.h"

#include <tuple>
#include <utility>

#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/still_picture.h"
#include "lang/interp/scheduler/window_table.h"

namespace zv {

void EntryPages::TurnToPage(int32_t page) {
  if (page < 1 || page > fEntry.GetForm()->PageCount() || page == fEntry.GetCurrentPage()) return;
  if (fEntry.focus.ValidateFocus(true)) GoToPage(page);
}

void EntryPages::GoToPage(int32_t page) {
  std::ignore = fEntry.focus.ValidateFocus(true);
  const StillPicture still(fEntry.GetEntryWindow());
  const int32_t before = fEntry.GetCurrentPage();
  fEntry.window.DetachObjects(page);
  fEntry.focus.SetObject(nullptr);
  fEntry.idle.ForgetMouse();
  fEntry.SetCurrentPage(page);
  ScrollToOrigin();
  fEntry.UpdateScrollBars(true);
  fEntry.window.AttachObjects(before);
  BeginInput();
}

void EntryPages::ScrollToOrigin() {
  fEntry.ScrollToH(0, true, VFormContext::ScrollDrawing::kLater);
  fEntry.ScrollToV(0, true, VFormContext::ScrollDrawing::kLater);
}

void EntryPages::BeginInput() {
  // Objects follow the data before one of them is edited: later that would undo what was typed.
  fEntry.RefreshObjects();
  // Keys are for the windows below a tool bar until the user clicks into it.
  const bool isBar = GetWindowEntryKind(fEntry.GetEntryWindow()) == kToolBarKind;
  if (fRequested == 0 && !isBar) fEntry.focus.ActivateFirstObject();
  fEntry.menus.UpdateButtons();
  fEntry.window.UpdateEntryState();
  fEntry.FocusChanged();
}

void EntryPages::ShowRequestedPage() { TurnToPage(std::exchange(fRequested, 0)); }

}  // namespace zv
