/*
 * Flattens the tree of items into rows and keeps expansion, colours, marks and the selection in
 * step with it. Row numbers start at 1, with 0 for no row, and hold only until the next rebuild,
 * so code that must survive one keeps the item and looks its row up again. Changes to the tree set
 * isDirty, and the rows are stale until a rebuild. A display keeps expansion and colour in its own
 * states, while another list writes them to the items.
 */
#include "toolbox/views/lists/list_rows.h"

#include <algorithm>
#include <set>
#include <utility>

#include "toolbox/core/text_compare.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

// Walks the items depth first and appends a row for each one that shows, parents before their
// children. It also records the states of a display and uses up the news flags of sublists on the
// way.
class RowBuilder {
 public:
  explicit RowBuilder(HList& list) : fList(list) {}

  // `previous` is the row of the neighbour before the chain, and then that of its last item.
  void Add(HListItem* first, int32_t level, int32_t parent, int32_t& previous) {
    for (HListItem* item = first; item; item = item->next) {
      HListItem* children = HListGetChildren(*item);
      if (item->isTransparent) {
        // A transparent item gets no row. Its children take its level and parent, and sharing
        // `previous` links them with the neighbours on both sides.
        Add(children, level, parent, previous);
        continue;
      }
      fList.rows.push_back({Counted<HListItem>::Share(item), level, parent, 0});
      const int32_t row = HListGetRowCount(fList);
      // With A holding an open child A1 and followed by B, the rows are 1, 2 and 3, and A's
      // nextSibling becomes 3. The last of a chain keeps 0.
      if (previous) fList.rows[previous - 1].nextSibling = row;
      previous = row;
      // An entry that is already there stays as it is, so the item's own values count only the
      // first time it shows here.
      if (fList.isDisplay) {
        fList.states.try_emplace(item, Counted<HListItem>::Share(item), item->isExpanded,
                                 item->color);
      }
      if (!children) continue;
      fList.isTree = true;
      int32_t lastBelow = 0;
      // A pop-up has rows for all levels, whether its items are expanded or not.
      if (fList.view.isPopUp || HListGetItemExpanded(item, fList)) {
        Add(children, level + 1, row, lastBelow);
        // Uses up the flag although the branch is open. Otherwise closing it later would pass for
        // a change and close what is inside.
        TakeNews(*item);
      } else if (TakeNews(*item)) {
        Close(children);
      }
    }
  }

 private:
  // Whether the item has a sublist that changed since it was last looked at.
  static bool TakeNews(const HListItem& item) {
    // Reading clears the flag, so each change is acted on once.
    return HListIsValid(item.sublist) && std::exchange(item.sublist->isNews, false);
  }

  // What changed inside a closed branch comes back closed.
  void Close(HListItem* first) {
    for (HListItem* item = first; item; item = item->next) {
      HListItem* children = HListGetChildren(*item);
      if (children) HListSetItemExpanded(*item, fList, false);
      // Goes deeper only where a sublist changed too; branches inside an unchanged one keep their
      // state.
      if (TakeNews(*item)) Close(children);
    }
  }

  HList& fList;
};

// Includes the items of closed branches, which have no rows but whose states must last until the
// branch opens again.
void CollectItems(HListItem* first, std::set<const HListItem*>& items) {
  for (; first; first = first->next) {
    items.insert(first);
    CollectItems(HListGetChildren(*first), items);
  }
}

// Of items that the list shows no more.
void ForgetOldStates(HList& list) {
  if (list.states.empty()) return;
  std::set<const HListItem*> items;
  CollectItems(list.items.first, items);
  std::erase_if(list.states, [&](const auto& state) { return !items.contains(state.first); });
}

HList::ItemState* HListFindStateEntry(const HListItem* item, HList& list) {
  const auto state = list.states.find(item);
  return state == list.states.end() ? nullptr : &state->second;
}

// Opens all items on the way down to the wanted one. False: it is not there.
bool OpenPathTo(HList& list, HListItem* first, const HListItem& wanted) {
  for (HListItem* item = first; item; item = item->next) {
    if (item == &wanted) return true;
    // The search comes first and the opening on the way back, so branches that don't lead to the
    // item stay closed. The wanted item itself is not opened.
    if (!OpenPathTo(list, HListGetChildren(*item), wanted)) continue;
    if (!HListGetItemExpanded(item, list)) {
      HListSetItemExpanded(*item, list, true);
      list.isDirty = true;
    }
    return true;
  }
  return false;
}

// Looks at an item before those below it, and into closed branches too.
template <class Test>
HListItem* FindItem(HListItem* first, const Test& isWanted) {
  for (HListItem* item = first; item; item = item->next) {
    if (isWanted(*item)) return item;
    if (HListItem* below = FindItem(HListGetChildren(*item), isWanted)) return below;
  }
  return nullptr;
}

// Does nothing for a row that doesn't exist, so callers may pass 0 for none.
void SetMark(HList& list, int32_t row, bool isSelected) {
  if (HListItem* item = HListGetRowItem(&list, row)) item->isSelected = isSelected;
}

// Who chooses another row doesn't see them, and they would be back with their branch.
void ForgetHiddenMarks(const std::vector<HListRow>& before, const HList& list) {
  std::vector<HListItem*> marked;
  // Takes the marks off all the old rows first, then gives them back only to items that still have
  // a row. `before` still holds the items at this point.
  for (const HListRow& row : before)
    if (std::exchange(row.item->isSelected, false)) marked.push_back(row.item.get());
  if (marked.empty()) return;
  // Sorted by address, only for the binary search below.
  std::ranges::sort(marked);
  for (const HListRow& row : list.rows)
    row.item->isSelected |= std::ranges::binary_search(marked, row.item.get());
}

// Names that are encoded as numbers come first, in their order.
bool ComesBefore(const std::string& a, const std::string& b) {
  const auto isNumber = [](const std::string& text) {
    constexpr size_t kEncodedLength = 5;
    constexpr uint8_t kLastTag = 7;
    return text.size() == kEncodedLength && static_cast<uint8_t>(text[0]) <= kLastTag;
  };
  // In a mixed pair the number wins, whatever the texts are. Equal names give false both ways, as
  // the sort requires.
  if (isNumber(a) != isNumber(b)) return isNumber(a);
  const TextOrder order =
      isNumber(a) ? CompareKeyStringsNumeric(a, b) : CompareTextsWithFlag(a, b, false);
  return order == kFirstTextBefore;
}

void SortChain(HListChain& chain, bool ascending) {
  std::vector<HListItem*> items;
  for (HListItem* item = chain.first; item; item = item->next) {
    items.push_back(item);
    const bool hasSublist = HListIsValid(item->sublist);
    // An item with a valid sublist has its children there, otherwise in its own chain.
    SortChain(hasSublist ? item->sublist->items : item->items, ascending);
    if (hasSublist) item->sublist->isDirty = true;
  }
  if (items.empty()) return;
  std::stable_sort(items.begin(), items.end(), [&](const HListItem* a, const HListItem* b) {
    // Descending swaps the two arguments rather than negating the answer, so equal names keep
    // their order both ways.
    return ascending ? ComesBefore(a->text, b->text) : ComesBefore(b->text, a->text);
  });
  // The links are rewritten from the sorted vector, and the last item must end the chain with
  // null.
  chain = {items.front(), items.back()};
  for (size_t i = 0; i < items.size(); ++i) {
    items[i]->next = i + 1 < items.size() ? items[i + 1] : nullptr;
  }
}

}  // namespace

bool HListRebuildIfNeeded(HList& list) {
  if (!list.isDirty) return false;
  HListRebuildRows(list);
  return true;
}

void HListRebuildRows(HList& list) {
  // Has to come while the old rows are still there, since it takes over what was typed.
  HListEndEditing(list);
  list.editing.isPending = false;
  list.isTree = false;
  // Held by count, so that the item can still be looked up after the old rows are replaced.
  const Counted<HListItem> selected = Counted<HListItem>::Share(HListGetSelectedItem(list));
  const std::vector<HListRow> before = std::exchange(list.rows, {});
  int32_t previous = 0;
  RowBuilder(list).Add(list.items.first, 0, 0, previous);
  ForgetOldStates(list);
  ForgetHiddenMarks(before, list);
  // Others may have come or gone above it, or its branch has closed.
  const int32_t row = HListGetItemRow(selected.get(), &list);
  // An item hidden in a closed branch still has a parent, and the selection becomes 0. Without row
  // or parent the number stays: if row 4 of 6 was removed, the item that moved up into row 4 is
  // now selected. The number may then lie past the end, which HListGetSelectedItem answers with
  // null.
  if (row != 0 || (selected && HListGetParent(list, *selected))) list.selectedRow = row;
  list.isDirty = false;
  HListMarkDisplaysDirty(list);
  HListUpdateScrollBar(list);
}

HListItem* HListGetRowItem(const HList* list, int32_t row) {
  if (!list || row < 1 || row > HListGetRowCount(*list)) return nullptr;
  return list->rows[row - 1].item.get();
}

int32_t HListGetItemRow(const HListItem* item, const HList* list) {
  if (!item || !list) return 0;
  const auto found = std::find_if(list->rows.begin(), list->rows.end(),
                                  [&](const HListRow& row) { return row.item.get() == item; });
  return found == list->rows.end() ? 0 : static_cast<int32_t>(found - list->rows.begin()) + 1;
}

bool HListGetItemExpanded(const HListItem* item, const HList& list) {
  if (!item) return false;
  const auto* state = HListFindStateEntry(item, const_cast<HList&>(list));
  return state ? state->isExpanded : item->isExpanded;
}

// An item that isn't shown also gives 0, like one at the top level.
int32_t HListGetItemLevel(const HListItem* item, const HList& list) {
  const int32_t row = HListGetItemRow(item, &list);
  return row ? list.rows[row - 1].level : 0;
}

int32_t HListGetItemColor(const HListItem* item, const HList& list) {
  if (!item) return kListTextColor;
  const auto* state = HListFindStateEntry(item, const_cast<HList&>(list));
  return state ? state->color : item->color;
}

void HListSetItemExpanded(HListItem& item, HList& list, bool expanded) {
  // Called only when the item goes from closed to open, and before the new state is stored.
  if (expanded && list.fillBelow && !HListGetItemExpanded(&item, list)) list.fillBelow(item);
  if (!list.isDisplay) {
    item.isExpanded = expanded;
  } else {
    // A missing entry is made with the item's own colour, so that setting one value doesn't lose
    // the other.
    list.states.try_emplace(&item, Counted<HListItem>::Share(&item), false, item.color)
        .first->second.isExpanded = expanded;
  }
}

void HListSetItemColor(HListItem& item, HList& list, int32_t color) {
  if (!list.isDisplay) {
    item.color = color;
  } else {
    list.states.try_emplace(&item, Counted<HListItem>::Share(&item), item.isExpanded, color)
        .first->second.color = color;
  }
}

// Changes the states alone. The rows stay as they are until the list is marked dirty and rebuilt.
void HListCollapseAll(HListItem& item, HList& list) {
  HListSetItemExpanded(item, list, false);
  for (HListItem* below = item.items.first; below; below = below->next) {
    HListCollapseAll(*below, list);
  }
}

HListItem* HListGetSelectedItem(const HList& list) {
  return HListGetRowItem(&list, list.selectedRow);
}

int32_t HListGetFirstMarkedRow(const HList& list) {
  if (!list.options.allowsSeveral || !list.isExtending)
    return HListGetSelectedItem(list) ? list.selectedRow : 0;  // its rows may have gone
  const auto found = std::find_if(list.rows.begin(), list.rows.end(),
                                  [](const HListRow& row) { return row.item->isSelected; });
  return found == list.rows.end() ? 0 : static_cast<int32_t>(found - list.rows.begin()) + 1;
}

// The current row counts as soon as any row is marked; it need not be marked itself.
int32_t HListGetSelectedRow(const HList& list) {
  return HListGetFirstMarkedRow(list) ? list.selectedRow : 0;
}

HListItem* HListGetSelectionNeighbour(const HList& list) {
  if (!HListGetSelectedItem(list)) return nullptr;
  // The row below is preferred, and the one above serves for the last row. A list with a single
  // row gives null.
  HListItem* below = HListGetRowItem(&list, list.selectedRow + 1);
  return below ? below : HListGetRowItem(&list, list.selectedRow - 1);
}

bool HListIsItemSelected(const HListItem& item, const HList& list) {
  if (list.options.allowsSeveral && list.isExtending) return item.isSelected;
  return HListGetSelectedItem(list) == &item;
}

bool HListSelectItem(HList& list, HListItem& item, bool expands, const void* scrollToken) {
  // Comes before anything else, so that an item from elsewhere leaves the editor and the selection
  // alone.
  if (!OpenPathTo(list, list.items.first, item)) return false;
  HListEndEditing(list);
  if (expands && HListGetChildren(item) && !HListGetItemExpanded(&item, list)) {
    HListSetItemExpanded(item, list, true);
    list.isDirty = true;
  }
  // Opening branches has shifted the rows, so the item's row can be looked up only after this.
  HListRebuildIfNeeded(list);
  const int32_t row = HListGetItemRow(&item, &list);
  // A list that was filled anew has another item in that row, without a mark.
  if (row && (row != list.selectedRow || !item.isSelected)) {
    // Leaves the mark of the current row, which the next line takes away by its old number. Hence
    // selectedRow changes last.
    HListDeselectOthers(list, false);
    HListMoveMark(list, list.selectedRow, row);
    list.selectedRow = row;
  }
  if (scrollToken == kAlwaysScroll || scrollToken != list.scrollToken) {
    HListScrollToSelection(list, false);
  }
  list.scrollToken = scrollToken;
  return true;
}

bool HListSelectItemByRef(HList& list, intptr_t reference, int16_t kind, HListItem* item,
                          bool expands) {
  // The given item is tried first, as it may save the search. If it doesn't match and the search
  // finds nothing, it stays selected and the answer is still true.
  const bool isSelected = item && HListSelectItem(list, *item, expands);
  if (isSelected && item->reference == reference && item->kind == kind) return true;
  HListItem* found = HListFindItemByRef(list, reference, kind);
  return (found && HListSelectItem(list, *found, expands)) || isSelected;
}

bool HListSelectItemByText(HList& list, std::string_view text, bool expands) {
  // An exact match anywhere in the list goes before a looser one, even if the looser one comes
  // earlier.
  HListItem* found =
      FindItem(list.items.first, [&](const HListItem& item) { return item.text == text; });
  if (!found)
    found = FindItem(list.items.first,
                     [&](const HListItem& item) { return AreTextsEqual(item.text, text); });
  return found && HListSelectItem(list, *found, expands);
}

void HListDeselectOthers(HList& list, bool extending) {
  // When the mode stays the same, no marks change. Going either way leaves at most the current row
  // marked.
  if (extending == list.isExtending) return;
  for (int32_t row = 1; row <= HListGetRowCount(list); ++row) {
    if (row != list.selectedRow) SetMark(list, row, false);
  }
  list.isExtending = extending;
  if (!extending && list.owner) HListDraw(list);
}

void HListSelectAll(HList& list) {
  if (!list.options.allowsSeveral || !list.isExtending) return;
  for (int32_t row = 1; row <= HListGetRowCount(list); ++row) {
    if (row != list.selectedRow) SetMark(list, row, true);
  }
  HListDraw(list);
}

// selectedRow is already 0 when the mark of the old row is taken off.
void HListSelectNothing(HList& list) { HListMoveMark(list, std::exchange(list.selectedRow, 0), 0); }

void HListMoveMark(HList& list, int32_t fromRow, int32_t toRow) {
  // Unmarking comes first, so that a row moved onto itself ends up marked. HListSelectItem needs
  // this when a refilled list has another item in the same row.
  SetMark(list, fromRow, false);
  SetMark(list, toRow, true);
}

void HListSort(HList& list, bool ascending) {
  HListEndEditing(list);
  std::vector<std::pair<HList*, Counted<HListItem>>> selections;
  const auto remember = [&](HList& shown) {
    // The list and its displays each have a selection of their own. Those without rows yet have
    // nothing to restore.
    if (!shown.rows.empty()) {
      selections.emplace_back(&shown, Counted<HListItem>::Share(HListGetSelectedItem(shown)));
    }
  };
  remember(list);
  for (HList* display : list.displays) remember(*display);
  SortChain(list.items, ascending);
  for (const auto& [shown, selected] : selections) {
    HListRebuildRows(*shown);
    // The rebuild has already followed the item to its new row; this also scrolls it into view.
    if (selected) HListSelectItem(*shown, *selected);
  }
  if (selections.empty()) list.isDirty = true;
}

}  // namespace zv
