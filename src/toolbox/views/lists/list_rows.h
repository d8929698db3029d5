// What a hierarchical list shows: its open items, row by row, and which of them are selected.
#pragma once

#include "toolbox/views/lists/list_model.h"

namespace zv {

inline void HListSetDirty(HList& list) { list.isDirty = true; }
bool HListRebuildIfNeeded(HList& list);  // answers whether it did
void HListRebuildRows(HList& list);      // closes an editor
inline int32_t HListGetRowCount(const HList& list) {
  return static_cast<int32_t>(list.rows.size());
}
HListItem* HListGetRowItem(const HList* list, int32_t row);         // null: there is none
int32_t HListGetItemRow(const HListItem* item, const HList* list);  // 0: not shown

// As this list shows the item.
bool HListGetItemExpanded(const HListItem* item, const HList& list);
int32_t HListGetItemLevel(const HListItem* item, const HList& list);  // from 0
int32_t HListGetItemColor(const HListItem* item, const HList& list);
void HListSetItemExpanded(HListItem& item, HList& list, bool expanded);
void HListSetItemColor(HListItem& item, HList& list, int32_t color);
void HListCollapseAll(HListItem& item, HList& list);  // and all below it

HListItem* HListGetSelectedItem(const HList& list);
int32_t HListGetSelectedRow(const HList& list);     // 0 also when several could be and none is
int32_t HListGetFirstMarkedRow(const HList& list);  // of several
HListItem* HListGetSelectionNeighbour(const HList& list);  // for when the selected one goes away
bool HListIsItemSelected(const HListItem& item, const HList& list);

// Opens all branches down to the item and shows it. With the token of the last call the list stays
// scrolled as it is. False: it has no such item.
constexpr const void* kAlwaysScroll = nullptr;
bool HListSelectItem(HList& list, HListItem& item, bool expands = false,
                     const void* scrollToken = kAlwaysScroll);
bool HListSelectItemByRef(HList& list, intptr_t reference, int16_t kind, HListItem* item = nullptr,
                          bool expands = false);
bool HListSelectItemByText(HList& list, std::string_view text, bool expands = false);

inline void HListSetMultiSelect(HList& list, bool on) { list.options.allowsSeveral = on; }
inline bool HListGetMultiSelect(const HList* list) { return list && list->options.allowsSeveral; }
inline bool HListIsExtending(const HList* list) { return list && list->isExtending; }
// From now on several rows can be selected, or only the current one.
void HListDeselectOthers(HList& list, bool extending);
void HListSelectAll(HList& list);
void HListSelectNothing(HList& list);
void HListMoveMark(HList& list, int32_t fromRow, int32_t toRow);

}  // namespace zv
