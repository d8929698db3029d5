/*
 * Inserts and deletes pages of a form, each in one edit that also chooses the page to show.
 */
#include "design/formeditor/edit/pages.h"

#include <algorithm>

namespace zv {

void InsertPage(LayoutEditor& editor) {
  const int32_t page = editor.GetPageNumber() + 1;
  FormEdit edit(editor, UndoKind::kInsertPage);
  PageTable& pages = edit.Pages();
  pages.insert(pages.begin() + page, PageObjects());
  edit.Show(page);
}

bool CanDeletePage(const LayoutEditor& editor) {
  return editor.GetPageNumber() > 0 && editor.GetForm().LastPage() > 1;
}

void DeletePage(LayoutEditor& editor) {
  if (!CanDeletePage(editor)) return;
  const int32_t page = editor.GetPageNumber();
  FormEdit edit(editor, UndoKind::kDeletePage);
  PageTable& pages = edit.Pages();
  pages.erase(pages.begin() + page);
  // After deleting page 3 of 3, page 2 shows; after page 1 of 3, the page that moved up to 1.
  edit.Show(std::min(page, editor.GetForm().LastPage()));
}

}  // namespace zv
