/*
 * Keeps the trees of items behind the lists: making, linking, finding, copying and freeing them.
 * An item's children are those of its sublist if that is a live list, else its own chain, and
 * searches and changes follow the same rule. Each chain holds one reference to each of its items,
 * which passes to the caller when an item is taken out. Changes to the chains mark the list and
 * its displays as dirty, so that the rows are built anew later. Constructor and destructor keep
 * the set of live lists, by which HListIsValid judges an address.
 */
#include "toolbox/views/lists/list_model.h"

#include <algorithm>
#include <new>
#include <unordered_set>
#include <utility>

#include "platform/base/memory.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/views/frames/window.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_services.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

std::unordered_set<const void*>& LiveLists() {
  static std::unordered_set<const void*> lists;
  return lists;
}

// The text passes through a Pascal string, so 255 bytes are the ceiling even if
// `maximumTextLength` is larger.
std::string Cut(const HList& list, std::string_view text) {
  PStr<255> cut = PView(text);
  TruncatePString(cut, list.options.maximumTextLength);
  return std::string(cut.View());
}

// Where an item stands.
struct Place {
  HListChain* chain = nullptr;  // null: not in the list
  HListItem* previous = nullptr;
  HListItem* parent = nullptr;
  HList* list = nullptr;  // whose chain it is, or that of an item in it
};

// Searches depth first. On the way into a sublist `list` changes to that sublist, while `parent`
// is the item that carries it, so an item at the top of a sublist still has a parent here.
Place HListFindItemLinks(HList& list, HListChain& chain, HListItem* parent,
                         const HListItem& wanted) {
  HListItem* previous = nullptr;
  for (HListItem* item = chain.first; item; previous = item, item = item->next) {
    if (item == &wanted) return {&chain, previous, parent, &list};
    const bool hasSublist = HListIsValid(item->sublist);
    HList& below = hasSublist ? *item->sublist : list;
    const Place place =
        HListFindItemLinks(below, hasSublist ? below.items : item->items, item, wanted);
    if (place.chain) return place;
  }
  return {};
}

void Append(HListChain& chain, Counted<HListItem> item) {
  HListItem* added = item.get();
  // This reference is the chain's; the one in the parameter is released on return.
  added->Retain();
  added->next = nullptr;
  (chain.last ? chain.last->next : chain.first) = added;
  chain.last = added;
}

void MarkChanged(HList& list) {
  list.isDirty = list.isNews = true;
  HListMarkDisplaysDirty(list);
}

// The chain's reference goes to the caller.
Counted<HListItem> Take(const Place& place, HListItem& item) {
  (place.previous ? place.previous->next : place.chain->first) = item.next;
  // Without this the next Append would link behind an item that has left. When the only item goes,
  // `previous` is null and the chain ends up empty.
  if (place.chain->last == &item) place.chain->last = place.previous;
  item.next = nullptr;
  MarkChanged(*place.list);
  // Takes over the chain's reference without adding one, unlike Share.
  return Counted<HListItem>(&item);
}

enum class Sublists { kStay, kGo };

// Empties the chain before freeing, so it never shows items that are half gone. A sublist that
// goes frees its items by its own options; one that stays is only detached.
void HListFreeItems(HListChain& chain, Sublists sublists) {
  for (HListItem* item = std::exchange(chain, {}).first; item;) {
    HList* sublist = std::exchange(item->sublist, nullptr);
    if (sublists == Sublists::kGo && HListIsValid(sublist)) delete sublist;
    HListFreeItems(item->items, sublists);
    // Takes over the chain's reference and drops it at the end of the turn, after `next` has been
    // read. An item that somebody else holds survives without neighbours, children or sublist.
    const Counted<HListItem> released(item);
    item = std::exchange(item->next, nullptr);
  }
}

// The sublist of a display's item is the source list, which the display must not delete even if
// `ownsSublists` is set.
Sublists FateOfSublists(const HList& list) {
  return list.options.ownsSublists && !list.isDisplay ? Sublists::kGo : Sublists::kStay;
}

template <class Matches>
HListItem* FindItem(HListItem* first, const Matches& matches) {
  for (HListItem* item = first; item; item = item->next) {
    if (matches(*item)) return item;
    if (HListItem* below = FindItem(HListGetChildren(*item), matches)) return below;
  }
  return nullptr;
}

// Children count too: an item with two children and a childless neighbour make 1 + 2 + 1 = 4.
int32_t CountItems(const HListItem* first) {
  int32_t count = 0;
  for (; first; first = first->next) count += 1 + CountItems(HListGetChildren(*first));
  return count;
}

void CopyItems(const HListItem* first, HListChain& chain) {
  for (; first; first = first->next) {
    Counted<HListItem> copy(new HListItem(
        {first->text, first->kind, first->mark, first->reference, first->draw, first->style}));
    copy->id = first->id;
    copy->icon = first->icon;
    copy->isEditable = first->isEditable;
    copy->isExpanded = first->isExpanded;
    copy->color = first->color;
    // Children of a sublist land in the copy's own chain, so the copy refers to no other list.
    // Selection is not copied.
    CopyItems(HListGetChildren(*first), copy->items);
    Append(chain, std::move(copy));
  }
}

void RemoveFrom(HList& list, HListItem& item, Sublists sublists) {
  // Typed text goes to the item while it still stands in the list.
  HListEndEditing(list);
  const Place place = HListFindItemLinks(list, list.items, nullptr, item);
  if (!place.chain) return;
  HListChain alone{&item, &item};
  // Take hands over a reference that ends with this statement. The extra one replaces it, and
  // HListFreeItems then releases that as if `alone` were a normal chain.
  Take(place, item).get()->Retain();  // for the chain that is freed
  HListFreeItems(alone, sublists);
  MarkChanged(list);
}

}  // namespace

HListItem::HListItem(const HListItemInfo& info)
    : text(info.text),
      kind(info.kind),
      mark(info.mark),
      reference(info.reference),
      draw(info.draw),
      style(info.style) {}

void* HList::operator new(size_t size) {
  if (void* record = LowNew(size)) return record;
  // An operator new that may throw must not return null, since the constructor would run on it.
  throw std::bad_alloc();
}

void HList::operator delete(void* list) { LowFree(list); }

HList::HList(int16_t maximumTextLength) {
  options.maximumTextLength = maximumTextLength;
  options.font = gListServices.Font();
  options.size = gListServices.FontSize();
  LiveLists().insert(this);
}

HList::~HList() {
  // Typed text is dropped, not taken. This comes first, while the owner and the items are still
  // there.
  HListCancelEditing(*this);
  // Clears the link to the source before the items are freed. Unlinking also resets `isDisplay`,
  // so FateOfSublists could otherwise give the source away for deletion.
  if (isDisplay) HListUnlinkDisplay(*this);
  for (HList* display : std::exchange(displays, {})) display->isDirty = true;
  HListFreeItems(items, FateOfSublists(*this));
  LiveLists().erase(this);
}

// Only compares the address and never reads through it, so a number from outside can be asked
// about.
bool HListIsValid(const void* list) { return list && LiveLists().contains(list); }

void HListClear(HList& list) {
  HListEndEditing(list);
  HListFreeItems(list.items, FateOfSublists(list));
  list.rows.clear();
  list.states.clear();
  list.scrollToken = nullptr;
  MarkChanged(list);
}

void HListCopy(HList& source, HList& destination) {
  // Clearing the destination would otherwise empty the source before it is copied.
  if (&source == &destination) return;
  HListClear(destination);
  CopyItems(source.items.first, destination.items);
}

bool HListContains(const HList& list, const HList& other) {
  if (&list == &other) return true;
  // Follows sublists at all depths, so a list inside a sublist counts as contained.
  return FindItem(list.items.first, [&](const HListItem& item) { return item.sublist == &other; });
}

Counted<HListItem> HListNewItem(HList& list, const HListItemInfo& info) {
  Counted<HListItem> item(new HListItem(info));
  item->text = Cut(list, info.text);
  return item;
}

HListItem* HListAppendNewItem(HList& list, const HListItemInfo& info, HListItem* parent) {
  Counted<HListItem> item = HListNewItem(list, info);
  HListItem* added = item.get();
  const bool hasSublist = parent && HListIsValid(parent->sublist);
  // A live sublist gets the item even when the parent has a chain of its own, as HListGetChildren
  // would not show that chain.
  Append(!parent      ? list.items
         : hasSublist ? parent->sublist->items
                      : parent->items,
         std::move(item));
  MarkChanged(list);
  if (hasSublist) MarkChanged(*parent->sublist);
  return added;
}

void HListInsertItemBefore(HList& list, HListItem& existing, Counted<HListItem> item) {
  const Place place = HListFindItemLinks(list, list.items, nullptr, existing);
  if (!place.chain || !item) return;
  // `last` needs no change, because the new item always has `existing` behind it.
  item->Retain();
  item->next = &existing;
  (place.previous ? place.previous->next : place.chain->first) = item.get();
  MarkChanged(*place.list);
  MarkChanged(list);
}

void HListAppendItem(HList& list, Counted<HListItem> item) {
  if (!item) return;
  Append(list.items, std::move(item));
  MarkChanged(list);
}

Counted<HListItem> HListTakeItem(HList& list, HListItem& item) {
  HListEndEditing(list);
  const Place place = HListFindItemLinks(list, list.items, nullptr, item);
  if (!place.chain) return {};
  MarkChanged(list);
  return Take(place, item);
}

// Marks nothing as dirty: the rows refer to the item itself, so they need no rebuilding.
void HListSetItemText(HList& list, HListItem& item, std::string_view text) {
  item.text = Cut(list, text);
}

bool HListSetSublist(HList& list, HListItem& item, HList* sublist) {
  const auto isItem = [&](const HListItem& other) { return &other == &item; };
  // The item is looked for as well, since it may stand in a list nested in `list`. If it is in B,
  // which is inside A, B does not contain A, yet B below that item would be a loop.
  if (sublist && (HListContains(*sublist, list) || FindItem(sublist->items.first, isItem)))
    return false;
  item.sublist = sublist;
  MarkChanged(list);
  return true;
}

void HListDeleteItem(HList& list, HListItem& item) { RemoveFrom(list, item, FateOfSublists(list)); }

void HListRemoveItem(HList& list, HListItem& item) {
  RemoveFrom(list, item, Sublists::kStay);
  HListRebuildRows(list);
  // The number stays and the item that moved up is selected. With row 5 of 5 removed it becomes 4,
  // and with the only row removed 0.
  list.selectedRow = std::min(list.selectedRow, HListGetRowCount(list));
}

void HListRemoveSelectedItem(HList& list) {
  if (HListItem* item = HListGetSelectedItem(list)) HListRemoveItem(list, *item);
}

HListItem* HListGetChildren(const HListItem& item) {
  return HListIsValid(item.sublist) ? item.sublist->items.first : item.items.first;
}

HListItem* HListGetParent(const HList& list, const HListItem& item) {
  HList& searched = const_cast<HList&>(list);
  return HListFindItemLinks(searched, searched.items, nullptr, item).parent;
}

int32_t HListCountItems(const HList& list) { return CountItems(list.items.first); }

HListItem* HListFindItemByID(const HList& list, int32_t id, bool searchesZero) {
  // The last item of the top level, not of the deepest branch; null in an empty list.
  if (id == 0 && !searchesZero) return list.items.last;
  return FindItem(list.items.first, [&](const HListItem& item) { return item.id == id; });
}

HListItem* HListFindItemByRef(const HList& list, intptr_t reference, int16_t kind) {
  return FindItem(list.items.first, [&](const HListItem& item) {
    return item.reference == reference && (kind == kAnyItemKind || item.kind == kind);
  });
}

HListItem* HListFindItemByKind(const HList& list, int16_t kind) {
  return FindItem(list.items.first, [&](const HListItem& item) { return item.kind == kind; });
}

// A display has one item, which never shows itself: the source's items stand in its place.
void HListLinkDisplay(HList& source, HList& display) {
  // Refuses a display that is the source itself or stands inside it, as the tree would have no
  // end.
  if (HListContains(source, display)) return;
  if (display.isDisplay) HListUnlinkDisplay(display);
  HListClear(display);
  HListItem* root = HListAppendNewItem(display, {});
  root->isTransparent = root->isExpanded = true;
  root->sublist = &source;
  display.isDisplay = true;
  source.displays.push_back(&display);
}

void HListUnlinkDisplay(HList& display) {
  HListItem* root = display.items.first;
  if (!display.isDisplay || !root) return;
  // The source may have been destroyed before its display, so it is touched only if still alive.
  if (HListIsValid(root->sublist)) std::erase(root->sublist->displays, &display);
  root->sublist = nullptr;
  display.isDisplay = false;
  display.states.clear();
  display.isDirty = true;
}

void HListMarkDisplaysDirty(HList& list) {
  for (HList* display : list.displays) display->isDirty = true;
}

bool HListAttachOwner(HList& list, ListOwner* owner) {
  // Attaching the same owner again succeeds.
  if (list.owner && list.owner != owner) return false;
  list.owner = owner;
  return true;
}

void HListDetachOwner(HList& list, const ListOwner* owner) {
  if (list.owner != owner) return;
  // Must come before `owner` is cleared, because CloseEditor tells the owner that its active
  // editor is gone.
  HListCancelEditing(list);
  list.owner = nullptr;
  list.view.window = nullptr;
  list.view.scrollBar = nullptr;
}

}  // namespace zv
