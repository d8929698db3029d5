/*
 * Keeps a tree as a flat list in the order it shows, where the depth of a row tells what it
 * belongs to. The rows inside another one follow it directly and are deeper, so parents and ends
 * are found by walking along the list, and a whole branch is inserted or erased as one run.
 */
#include "design/debugger/aview/tree_items.h"

#include <algorithm>
#include <iterator>
#include <tuple>

namespace zv {

bool TreeItem::LooksLike(const TreeItem& other) const {
  const auto look = [](const TreeItem& item) {
    return std::tie(item.name, item.value, item.icon, item.isTitle, item.isDimmed, item.canOpen,
                    item.isOpen, item.depth);
  };
  return look(*this) == look(other);
}

bool ATreeView::SetAll(std::vector<TreeItem> items) {
  const bool isSame = std::ranges::equal(
      fItems, items, [](const TreeItem& a, const TreeItem& b) { return a.LooksLike(b); });
  // Taken over even when they look the same, since id and data, which LooksLike leaves out, may
  // differ.
  fItems = std::move(items);
  return !isSame;
}

int32_t ATreeView::GetParent(int32_t row) const {
  const int32_t depth = At(row).depth;
  int32_t parent = row - 1;
  while (parent >= 0 && At(parent).depth >= depth) --parent;
  return parent;
}

int32_t ATreeView::GetEnd(int32_t row) const {
  // With depths 0, 1, 2, 1, 0 the end of row 1 is 3, and that of row 0 is 4.
  int32_t end = row + 1;
  while (end < GetCount() && At(end).depth > At(row).depth) ++end;
  return end;
}

int32_t ATreeView::FindById(int32_t id) const {
  const auto found = std::ranges::find(fItems, id, &TreeItem::id);
  return found == fItems.end() ? -1 : static_cast<int32_t>(found - fItems.begin());
}

bool ATreeView::HasOpeners() const { return std::ranges::any_of(fItems, &TreeItem::canOpen); }

int32_t ATreeView::InsertItem(int32_t parent, TreeItem item) {
  const int32_t row = parent < 0 ? GetCount() : GetEnd(parent);
  item.depth = parent < 0 ? 0 : At(parent).depth + 1;
  fItems.insert(fItems.begin() + row, std::move(item));
  return row;
}

void ATreeView::SetChildren(int32_t row, std::vector<TreeItem> children) {
  for (TreeItem& child : children) child.depth = At(row).depth + 1;
  // GetEnd takes in deeper descendants too, so the whole branch goes. Whether the row counts as
  // open is left to the caller.
  fItems.erase(fItems.begin() + row + 1, fItems.begin() + GetEnd(row));
  fItems.insert(fItems.begin() + row + 1, std::make_move_iterator(children.begin()),
                std::make_move_iterator(children.end()));
}

void ATreeView::DeleteItem(int32_t row) {
  fItems.erase(fItems.begin() + row, fItems.begin() + GetEnd(row));
}

}  // namespace zv
