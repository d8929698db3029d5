/*
 * Lists and changes the order in which a page's objects are entered. The order is simply that of
 * the objects in the page, and it counts only while the form's keepsEntryOrder is set; until then
 * InEntryOrder sorts a copy by place. EnterNext and OrderByPlace rearrange such a copy and hand it
 * to KeepOrder, the one place here that writes to the form.
 */
#include "design/formeditor/edit/entry_order_edit.h"

#include <algorithm>
#include <utility>

#include "forms/model/layout/entry_order.h"

namespace zv {
namespace {

PageObjects InEntryOrder(const LayoutEditor& editor) {
  PageObjects page = editor.GetPageObjects();
  if (!editor.GetForm().properties.keepsEntryOrder)
    SortEntryOrder(page, [](const LayoutObject&) { return true; });
  return page;
}

// All pages: those that nobody has ordered keep what they had so far.
void KeepOrder(LayoutEditor& editor, PageObjects page) {
  FormEdit edit(editor, UndoKind::kEntryOrder);
  PageTable& pages = edit.Pages();
  // The flag counts for the whole form. Before it is set, each page must be brought into the order
  // that was shown for it, or the other pages would jump to their stored one. The page that was
  // rearranged goes in after this loop, which would otherwise sort it again.
  if (!edit.GetForm().properties.keepsEntryOrder) {
    for (PageObjects& other : pages)
      SortEntryOrder(other, [](const LayoutObject&) { return true; });
  }
  pages[static_cast<size_t>(editor.GetPageNumber())] = std::move(page);
  edit.Properties().keepsEntryOrder = true;
}

}  // namespace

std::vector<ObjectRef> ListEntryOrder(const LayoutEditor& editor) {
  PageObjects page = InEntryOrder(editor);
  std::erase_if(page, [](const ObjectRef& object) { return !IsEntryOrderObject(*object); });
  return page;
}

// With A B C D, entering D next after A gives A D B C. Equal keys, or one that isn't on the page,
// change nothing.
void EnterNext(LayoutEditor& editor, ObjectKey first, ObjectKey next) {
  PageObjects page = InEntryOrder(editor);
  const auto moved = std::ranges::find(page, next, &LayoutObject::key);
  if (first == next || moved == page.end()) return;
  ObjectRef object = *moved;
  page.erase(moved);
  // Looked up only now, because erasing has moved the places behind `moved`.
  const auto before = std::ranges::find(page, first, &LayoutObject::key);
  if (before == page.end()) return;
  page.insert(before + 1, std::move(object));
  KeepOrder(editor, std::move(page));
}

void OrderByPlace(LayoutEditor& editor, const std::vector<ObjectKey>& keys) {
  PageObjects page = InEntryOrder(editor);
  SortEntryOrder(page, [&](const LayoutObject& object) {
    return std::ranges::find(keys, object.key) != keys.end();
  });
  // Compared with the stored page, so that no undo step is made when nothing moves.
  if (page != editor.GetPageObjects()) KeepOrder(editor, std::move(page));
}

}  // namespace zv
