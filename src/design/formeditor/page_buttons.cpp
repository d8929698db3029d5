/*
 * Keeps the page text and the two page buttons of a dialog in line with the editor, and turns hits
 * on the buttons into moves between pages or, behind the last page, into a new one.
 */
#include "design/formeditor/page_buttons.h"

#include <string>

#include "design/formeditor/edit/pages.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr char kPage[] = "vPage", kPrevious[] = "T40", kNext[] = "T41";

}  // namespace

void PageButtons::Show() {
  const int32_t page = fEditor.GetPageNumber(), last = fEditor.GetForm().LastPage();
  SetDialogTextVariable(fDialog, kPage, std::to_string(page) + "/" + std::to_string(last));
  EnableDialogVariableObjects(fDialog, kPrevious, page > 0);
  // On the last page this button stays enabled if a page may be added, for GotoNext to offer.
  EnableDialogVariableObjects(fDialog, kNext, page < last || MayAddPage());
}

void PageButtons::TakeHit(PView object) {
  // Relies on Show having disabled this button on page 0.
  if (DialogNameEquals(object, kPrevious)) fEditor.GotoPage(fEditor.GetPageNumber() - 1);
  if (DialogNameEquals(object, kNext)) GotoNext();
}

// Behind the last one a new page may follow.
void PageButtons::GotoNext() {
  if (fEditor.GetPageNumber() < fEditor.GetForm().LastPage())
    fEditor.GotoPage(fEditor.GetPageNumber() + 1);
  else if (MayAddPage() && AlertOK(fDialog.form->GetWindow(), GetIndexedString(kAskAddPageText)))
    InsertPage(fEditor);
}

}  // namespace zv
