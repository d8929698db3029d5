/*
 * Edits choice lists, whose items may have sublists, either on a page of the toolkit or in a
 * window of its own. The rows in fItems are what the user changes; TypedList reads them back, and
 * StoreItems compares them with fStored, the state last read or stored, and merges them under a
 * lock with what is stored by then. News from others comes in through ShowDetails, which merges
 * the same way. A new item stays in fBegun and out of the stored list until it has a text. Leaving
 * a list goes through LeaveItems, so that changes are stored or given up knowingly.
 */
#include <algorithm>
#include <string>
#include <utility>

#include "data/assets/picture_library.h"
#include "data/lists/choice_lists.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/chooser_names.h"
#include "design/common/design_commands.h"
#include "design/common/stored_layouts.h"
#include "design/toolkit/named_objects_page.h"
#include "design/toolkit/toolkit_changes.h"
#include "design/toolkit/toolkit_pages.h"
#include "forms/model/runtime/form_events.h"
#include "net/link/request_link.h"
#include "net/protocol/resource_types.h"
#include "platform/base/numbers.h"
#include "platform/base/text_memory.h"
#include "platform/draw/fonts.h"
#include "platform/ui/ui_events.h"
#include "resources/design/toolkit.h"
#include "resources/design/toolkit/menus.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/number_format.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kItems[] = "bat_lh_enum", kNewItem[] = "bat_enum_bnew",
               kItemBelow[] = "bat_enum_bson", kDeleteItem[] = "bat_enum_bDel",
               kSort[] = "bat_enum_bsort", kModifiable[] = "bat_enum_editable",
               kReference[] = "bat_RefID", kIcon[] = "_bat_enum_pict",
               kEnterable[] = "bat_bc_Enterable";
constexpr char kHeightOfList[] = "bat_enum_height", kHeightOfWindow[] = "minheight";
constexpr int32_t kHighestRow = 200;
constexpr struct {
  const char* box;
  uint8_t style;
} kStyles[] = {{"bat_bc_Bold", kFaceBold},
               {"bat_bc_Italic", kFaceItalic},
               {"bat_bc_Underline", kFaceUnderline}};
constexpr uint8_t kEnterableState = 1;

// Here each text can be changed. Whether users may do so in their forms is the item's kind.
void ShowItems(HList& shown, const std::vector<ChoiceItem>& items, HListItem* parent) {
  for (const ChoiceItem& item : items) {
    HListItem* added = HListAppendNewItem(
        shown, {.text = item.text.View(), .kind = item.state, .style = item.style}, parent);
    if (!added) return;
    added->id = item.reference;
    added->icon = item.icon;
    added->isEditable = added->isExpanded = true;
    ShowItems(shown, item.sublist, added);
  }
}

// `begun` is still to be written.
std::vector<ChoiceItem> ReadItems(const HListItem* first, const HListItem* begun) {
  // Only the begun item is left out, and only while its text is empty; other empty items are kept.
  // The rows "A", an empty begun one and "B" are read as "A" and "B".
  std::vector<ChoiceItem> items;
  for (const HListItem* item = first; item; item = item->next)
    if (item != begun || !item->text.empty())
      items.push_back({item->text, item->icon, item->id, item->style,
                       static_cast<uint8_t>(item->kind),
                       ReadItems(HListGetChildren(*item), begun)});
  return items;
}

std::string BytesOfList(const ChoiceList& list) {
  ByteWriter out(ServerByteOrder());
  WriteStoredList(out, list);
  return std::string(out.View());
}

// Compares what would be written, so a difference that isn't stored doesn't count as a change.
bool AreListsSame(const ChoiceList& one, const ChoiceList& other) {
  return BytesOfList(one) == BytesOfList(other);
}

// One list exists here in three states: fStored as the base for merging, fList with the attributes
// as they show, and fItems with the rows. The items in fList are only as fresh as the last
// ShowList or StoreItems, so whoever needs the current ones calls TypedList.
class ListsPage final : public NamedObjectsPage {
 public:
  explicit ListsPage(bool isAlone)
      : NamedObjectsPage({.page = isAlone ? kListEditor : kListsPage,
                          .form = isAlone ? "List Editor" : "BAT_Dialog_6",
                          .list = "bat_lh_enums",
                          .name = "bat_enum_name",
                          .longestName = 31,
                          .nameOfNew = kNewListNameText,
                          .kind = DesignKind::kChoiceList}),
        fIsAlone(isAlone) {
    fItems.options.isEditable = fItems.options.doubleClickEdits = true;
    fItems.options.usesStructurePictures = true;
  }

  bool FinishTyping() override {
    // The open text has to reach its item first; only then is it known whether the begun item is
    // still empty and goes. The base page has its turn only if the items were stored or given up.
    if (HListIsEditing(fItems)) EndDialogListEditing(Context(), fItems);
    DropBegunItem();
    return LeaveItems() && NamedObjectsPage::FinishTyping();
  }
  void Follow() override {
    // Removes the empty item that ItemTyped left standing. While its text is still open, it has to
    // stay.
    if (fBegun && !HListIsEditing(fItems)) {
      BeginDialogUpdate(Context());
      DropBegunItem();
      EndDialogUpdate(Context());
    }
    StoreWhenFree();
    NamedObjectsPage::Follow();
  }

  ShowAgain TakeUnsaved() override {
    HListCommitEditing(fItems);
    ChoiceList list = TypedList();
    if (fShown == 0 || AreListsSame(list, fStored)) return NamedObjectsPage::TakeUnsaved();
    // Everything is captured by value, since the change is made again on another page object
    // later. That page has to be a ListsPage too, as the cast doesn't check it.
    return [id = fShown, before = fStored, list = std::move(list)](ToolKitWindow& page) {
      static_cast<ListsPage&>(page).ChangeAgain(id, before, list);
    };
  }

 private:
  std::vector<PageObject> ListObjects() override { return ListTableObjects(kChoiceListTable); }

  static ChoiceList LoadList(int32_t id) {
    ChoiceList list;
    std::ignore = LoadChoiceList(static_cast<int16_t>(id), list);  // a damaged one is empty
    return list;
  }

  bool MakeObject(PView name, const PageObject* like, int32_t& id) override {
    const ChoiceList list = like ? LoadList(like->id) : ChoiceList();
    return MakeTableObject(kChoiceListTable, kNewListStepText, name, kChoiceListType,
                           BytesOfList(list), id);
  }
  bool RenameObject(const PageObject& object, PView name, int32_t&) override {
    return RenameTableObject(kChoiceListTable, kRenameListStepText, object, name);
  }
  bool DeleteObject(const PageObject& object) override {
    const auto id = static_cast<int16_t>(object.id);
    if (!MayDelete(object, CountFormsWith(kChoiceListType, id), CountFieldsWithList(id)))
      return false;
    fShown = 0;  // nothing of it is stored any more
    const bool isDeleted =
        DeleteTableObject(kChoiceListTable, kDeleteListStepText, object, kChoiceListType);
    // Since fShown is 0 by now, this reads the list anew as if it had just been selected.
    if (!isDeleted) ShowDetails(GetSelected());
    return isDeleted;
  }

  // --- The items ---

  void ShowDetails(const PageObject* object) override {
    // Runs for a newly selected list as well as for news about the one that shows. Another list
    // appears only once the old one could be left. For the same one, rows are rebuilt only if the
    // stored list differs from fStored and no text is open; otherwise typing would be lost.
    const int32_t id = object ? object->id : 0;
    if (id != fShown && !LeaveItems()) return ReturnTo(fShown);
    const ChoiceList list = LoadList(id);
    // Asked a second time because LeaveItems, when changes are given up, calls ShowDetails itself
    // and may already have brought this list up.
    if (id != fShown) {
      fShown = id;
      HListSelectNothing(fItems);
      ShowList(list, list);
    } else if (!AreListsSame(list, fStored) && !HListIsEditing(fItems)) {
      // What couldn't be stored stays beside the news.
      ShowList(list, MergeChoiceLists(fStored, TypedList(), list));
    }
    SetDialogNumVariable(Context(), kModifiable, fList.mayBeModified);
    ShowRowHeight();
    for (const char* part : {kItems, kNewItem, kSort, kModifiable}) EnableObject(part, id != 0);
    ShowItem();
  }

  void ShowList(const ChoiceList& stored, ChoiceList shown) {
    // Clearing the rows would take the selected item with it; the share keeps its text readable.
    // It is then looked for by its path, next by its text alone. If both fail while a reference
    // number is being typed, that typing is dropped, lest it go to another item.
    const auto selected = Counted<HListItem>::Share(HListGetSelectedItem(fItems));
    const std::vector<std::string> path = PathOf(selected.get());
    fStored = stored;
    fList = std::move(shown);
    fBegun = {};
    HListClear(fItems);
    ShowItems(fItems, fList.items, nullptr);
    ShowRows();
    // Others may have changed the list around the selected item, or deleted it.
    if (selected && !SelectByPath(path) && !HListSelectItemByText(fItems, selected->text) &&
        DialogNameEquals(Context().form->GetEditedVariable(), kReference))
      DropTypingFor(selected->text);
  }

  // The texts that lead to it, since each branch may have an item "Other".
  std::vector<std::string> PathOf(const HListItem* item) const {
    std::vector<std::string> path;
    // It climbs from the item to the top, so each text goes in front: "Other" below "Fruit" gives
    // "Fruit", "Other".
    for (; item; item = HListGetParent(fItems, *item)) path.insert(path.begin(), item->text);
    return path;
  }
  bool SelectByPath(const std::vector<std::string>& path) {
    // Looks for each text among the children of the item found before. Of siblings with the same
    // text the first is taken; an empty path finds nothing.
    HListItem *found = nullptr, *first = fItems.items.first;
    for (const std::string& text : path) {
      for (found = first; found && found->text != text;) found = found->next;
      if (!found) return false;
      first = HListGetChildren(*found);
    }
    return found && HListSelectItem(fItems, *found);
  }

  ChoiceList TypedList() const {
    ChoiceList list = fList;
    list.items = ReadItems(fItems.items.first, fBegun.get());
    return list;
  }

  // What fails for another reason isn't tried again by itself: the user hears of it each time.
  void StoreWhenFree() {
    constexpr uint32_t kInterval = 2 * kTicksPerSecond;
    // The difference of unsigned ticks stays right when the counter starts over at 0.
    if (!fWaits || HListIsEditing(fItems) || TickCount() - fTried < kInterval) return;
    fTried = TickCount();
    if (IsEditedByOther()) return;
    // Cleared before the attempt, because StoreItems sets it again if somebody has the list once
    // more.
    fWaits = false;
    std::ignore = StoreItems();
  }

  bool IsEditedByOther() const {
    return !GetNameOfEditor(kChoiceListType, static_cast<int16_t>(fShown)).IsEmpty();
  }

  void ShowRows() {
    HListRebuildRows(fItems);
    SetDialogNumVariable(Context(), kItems, AddrToRef(&fItems));
  }

  // A list has a height of its own, which methods get with it. The window that stands alone has one
  // for all that it shows, which is stored nowhere.
  void ShowRowHeight() {
    const int16_t height = fIsAlone ? gRowHeight : fList.shortAttribute;
    if (fIsAlone) {
      ShowText(kHeightOfWindow, std::to_string(height));
    } else {
      ShowText(kHeightOfList, std::to_string(height));
      EnableObject(kHeightOfList, fShown != 0);
    }
    // The rows are rebuilt only when the height has really changed.
    if (std::exchange(fItems.options.minimumRowHeight, height) != height) ShowRows();
  }
  void TakeRowHeight() {
    const char* const variable = fIsAlone ? kHeightOfWindow : kHeightOfList;
    // A typed 500 becomes 200, and ShowRowHeight writes that back into the entry. In the window
    // that stands alone the height goes to a static member, so it holds for the next such window
    // as well.
    const auto height =
        static_cast<int16_t>(std::clamp(TypedNumber(variable), int32_t{0}, kHighestRow));
    (fIsAlone ? gRowHeight : fList.shortAttribute) = height;
    ShowRowHeight();
  }

  // Such entries show texts, and get them.
  int32_t TypedNumber(PView variable) {
    return TruncToLong(ParseReal(GetDialogTextVariable(Context(), variable)));
  }

  // Without a selected item the entries are emptied and disabled, so nothing can be typed that
  // would belong to no item.
  void ShowItem() {
    const HListItem* item = HListGetSelectedItem(fItems);
    ShowText(kReference, item ? std::to_string(item->id) : std::string());
    ShowPictures(item ? item->icon : 0);
    SetDialogNumVariable(Context(), kEnterable, item && item->kind & kEnterableState);
    for (const auto& [box, style] : kStyles)
      SetDialogNumVariable(Context(), box, item && item->style & style);
    for (const char* part : {kReference, kIcon, kEnterable, kStyles[0].box, kStyles[1].box,
                             kStyles[2].box, kItemBelow, kDeleteItem})
      EnableObject(part, item != nullptr);
  }

  void ShowPictures(IconRef chosen) {
    // The names and their numbers are filled side by side, with 0 for "nothing" in front, so that
    // TakeDetail can turn the chosen place back into a picture.
    fIcons = {};
    fIcons.Add(GetIndexedString(kNothingChosenText), 0);
    for (const LibraryPicture& picture : ListLibraryPictures())
      fIcons.Add(picture.name, picture.id);
    // The upper half of an icon tells its kind and the lower half the picture's number. An icon of
    // another kind shows as nothing chosen.
    const bool isPicture = (chosen & ~0xFFFF) == kStructurePictureIcon;
    fIcons.SelectNumber(isPicture ? static_cast<int16_t>(chosen & 0xFFFF) : int16_t{0});
    // The variable takes over the value that it gets, and fIcons has to keep its own.
    OwnedValue names;
    DuplicateValue(fIcons.names, names);
    DefineDialogVariable(Context(), kIcon, std::move(names), true);
  }

  // A picture of the library becomes the item's.
  bool TakeItem(const HList& list, HListItem& row, const DesignItem& item,
                bool isDropped) override {
    if (&list != &fItems || item.kind != DesignKind::kPicture) return false;
    // While the picture is only dragged over the row, this just answers that it would be taken.
    if (!isDropped) return true;
    row.icon = kStructurePictureIcon + item.id;
    HListSelectItem(fItems, row, true);
    ShowRows();
    std::ignore = StoreItems();
    ShowItem();
    return true;
  }

  // Whoever can't store what he has changed may leave without it.
  bool LeaveItems() {
    if (StoreItems()) return true;
    if (!AlertDanger(GetWindow(), kAskLeaveListText)) return false;
    // With 0 here, ShowDetails doesn't try to store the abandoned changes again but reads the
    // selected list afresh.
    fShown = 0;
    ShowDetails(GetSelected());
    return true;
  }

  bool StoreItems() {
    if (fShown == 0) return true;
    fList = TypedList();
    if (AreListsSame(fList, fStored)) return true;
    if (!HasRight()) return false;
    const auto id = static_cast<int16_t>(fShown);
    // Noted before the lock is tried: if that fails because somebody else has the list,
    // StoreWhenFree tries again later. After other failures it doesn't.
    fWaits = IsEditedByOther();
    DesignChange change(kChangeListStepText);
    if (!change.Lock(kChoiceListType, id)) return false;
    // What others have changed since stays, and shows with the next news.
    const ChoiceList merged = MergeChoiceLists(fStored, fList, LoadList(id));
    if (!change.Finish(change.Write(kChoiceListType, id, BytesOfList(merged)))) return false;
    // Not the merged list, since the rows don't show what others have added. If "A" was stored,
    // the user added "B" and somebody else "C", fStored becomes "A", "B"; the stored list then
    // differs from it, which makes ShowDetails bring in "C".
    fStored = fList;
    return true;
  }

  // What others have stored meanwhile stays, as with every change.
  void ChangeAgain(int32_t id, const ChoiceList& before, const ChoiceList& now) {
    SelectObject(id);
    if (fShown != id || AreListsSame(now, fStored)) return;  // it is gone, or was stored
    // The state from which the user had started becomes fStored, so the merge in StoreItems sees
    // just his changes as changes.
    ShowList(before, now);
    std::ignore = StoreItems();
  }

  // Nothing was typed into it, or the user has given it up.
  void DropBegunItem() {
    // Emptied first, so that the calls below find no begun item. One that has a text merely stops
    // being the begun one and stays in the list.
    const Counted<HListItem> begun = std::exchange(fBegun, {});
    if (!begun || !begun->text.empty()) return;
    HListItem* const selected = HListGetSelectedItem(fItems);
    // DeleteItem also chooses what is selected next. If another item is selected, it stays so.
    if (selected == begun.get()) return DeleteItem();
    HListDeleteItem(fItems, *begun);
    if (selected) HListSelectItem(fItems, *selected);
    ShowRows();
  }

  // Behind the selected one or, `isBelow`, as the first one below it. Its text opens.
  void AddItem(bool isBelow) {
    // At most one item is begun at a time; an empty one from before goes first, which may also
    // change the selection read below.
    DropBegunItem();
    constexpr HListItemInfo kEmpty{.kind = kEnterableState};
    HListItem* const selected = HListGetSelectedItem(fItems);
    // With "A" selected and "B" behind it, the new item goes before "B", or before the first child
    // of "A" if `isBelow`. Where there is nothing to go before, it is appended to the same level
    // or sublist, and without a selection at the end of the top level.
    HListItem* const next = !selected ? nullptr
                            : isBelow ? HListGetChildren(*selected)
                                      : selected->next;
    Counted<HListItem> item;
    if (next) {
      item = HListNewItem(fItems, kEmpty);
      if (item) HListInsertItemBefore(fItems, *next, item);
    } else {
      HListItem* const parent = !selected || isBelow ? selected : HListGetParent(fItems, *selected);
      item = Counted<HListItem>::Share(HListAppendNewItem(fItems, kEmpty, parent));
    }
    if (!item) return;
    item->isEditable = item->isExpanded = true;
    EditItem(item.get());
    // Set only once its text is open, because Follow drops a begun item when no text is being
    // edited.
    fBegun = item;
  }

  void EditItem(HListItem* item) {
    if (!item) return;
    // A new item has no row until the rows are rebuilt, and its text can open only in a row.
    HListSelectItem(fItems, *item, true);
    ShowRows();
    GotoDialogObject(Context(), kItems);
    EditDialogListItem(Context(), kItems);
  }

  // On the same level, or else the one that it stands below.
  HListItem* ItemBefore(const HListItem& item) {
    const int32_t level = HListGetItemLevel(&item, fItems);
    // Starts in the row above and climbs while that one lies deeper. With rows "A", its child "A1"
    // and then "B", the row above "B" is "A1", which leads up to "A".
    HListItem* before = HListGetRowItem(&fItems, HListGetItemRow(&item, &fItems) - 1);
    while (before && HListGetItemLevel(before, fItems) > level)
      before = HListGetParent(fItems, *before);
    return before;
  }

  void DeleteItem() {
    HListItem* item = HListGetSelectedItem(fItems);
    if (!item) return;
    // Whoever has begun one too many goes on with the last one that he has typed.
    HListItem* neighbour = item->text.empty() ? ItemBefore(*item) : nullptr;
    // Found before the item is deleted, since its place is what tells the neighbour.
    if (!neighbour) neighbour = HListGetSelectionNeighbour(fItems);
    HListDeleteItem(fItems, *item);
    if (neighbour) HListSelectItem(fItems, *neighbour);
    ShowRows();
    // If this fails, the rows still differ from fStored, and the next StoreItems tries again, at
    // the latest when the list is left.
    std::ignore = StoreItems();
    ShowItem();
  }

  // Return leads to the next item; one that stays empty goes.
  void ItemTyped() {
    const EventRecord* event = Context().event;
    const bool isReturn = event && event->what == kKeyDown &&
                          static_cast<uint8_t>(event->message) == kReturnCharacter;
    const HListItem* item = HListGetSelectedItem(fItems);
    if (item && item == fBegun.get() && item->text.empty()) {
      if (isReturn) return DropBegunItem();
      // It goes a moment later, since no row may move under a click.
      if (HListItem* before = ItemBefore(*item)) HListSelectItem(fItems, *before);
      return ShowItem();
    }
    // The next item begins only if this one could be stored. So Return after each text adds one
    // item after another, and Return in an empty one ends the series.
    if (StoreItems() && isReturn) AddItem(false);
  }

  // --- The menus of the window that stands alone ---

  std::optional<CommandState> GetCommandState(int32_t command) override {
    if (!fIsAlone) return NamedObjectsPage::GetCommandState(command);
    const bool hasItem = HListGetSelectedItem(fItems) != nullptr;
    switch (command) {
      case kNewChoiceListCommand: return CommandState{};
      case kDeleteChoiceListCommand:
      case kNewChoiceItemCommand:
      case kSortChoiceItemsCommand: return CommandState{fShown != 0};
      case kModifiableChoiceListCommand:
        return CommandState{fShown != 0,
                            fList.mayBeModified ? CommandState::kMarked : CommandState::kUnmarked};
      case kNewChoiceItemBelowCommand:
      case kDeleteChoiceItemCommand: return CommandState{hasItem};
      case kSearchEverywhereCommand: return CommandState{false};  // it knows no lists
      default: return NamedObjectsPage::GetCommandState(command);
    }
  }
  bool DoPageCommand(int32_t command) override {
    if (command == kUndoDesignCommand) return NamedObjectsPage::DoPageCommand(command);
    const auto state = GetCommandState(command);
    if (!state) return false;
    // Deleting gives up what is being typed; all else stores it first.
    const bool deletes = command == kDeleteChoiceListCommand || command == kDeleteChoiceItemCommand;
    // A command that isn't possible now counts as handled, as does one for which the user decided
    // to go on typing.
    if (!state->isPossible || (!deletes && !FinishTyping())) return true;
    BeginDialogUpdate(Context());
    switch (command) {
      case kNewChoiceListCommand: Make(nullptr); break;
      case kDeleteChoiceListCommand: Delete(); break;
      case kNewChoiceItemCommand: AddItem(false); break;
      case kNewChoiceItemBelowCommand: AddItem(true); break;
      case kDeleteChoiceItemCommand: DeleteItem(); break;
      case kSortChoiceItemsCommand: SortItems(); break;
      default:
        fList.mayBeModified = !fList.mayBeModified;
        SetDialogNumVariable(Context(), kModifiable, fList.mayBeModified);
        std::ignore = StoreItems();
    }
    EndDialogUpdate(Context());
    return true;
  }

  void SortItems() {
    HListSort(fItems, (GetCurrentKeyModifiers() & kShiftModifier) == 0);
    ShowRows();
    std::ignore = StoreItems();
  }

  void MoveItem() {
    HListItem* item = HListGetSelectedItem(fItems);
    const DialogDrop drop = Context().form->GetDrop();
    // A drop on no row puts the item at the end of the top level.
    HListItem* place = drop.row > 0 ? HListGetRowItem(&fItems, drop.row) : nullptr;
    // Climbs from the drop place to the top. If it meets the moved item, the place lies in its own
    // sublist, which would be cut off from the list together with it.
    for (const HListItem* above = place; above; above = HListGetParent(fItems, *above))
      if (above == item) return;  // below itself
    if (!item || !DialogNameEquals(drop.source, kItems)) return;
    // Once taken out, the item belongs to no list; the counted reference keeps it alive until it
    // is inserted again.
    const Counted<HListItem> moved = HListTakeItem(fItems, *item);
    place ? HListInsertItemBefore(fItems, *place, moved) : HListAppendItem(fItems, moved);
    HListSelectItem(fItems, *moved, true);
    ShowRows();
    std::ignore = StoreItems();
  }

  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended) {
      if (IsHitObject(kNewItem)) AddItem(false);
      if (IsHitObject(kItemBelow) && HListGetSelectedItem(fItems)) AddItem(true);
      // One that was begun and is empty goes with the click itself, and none in its place.
      const bool isEmpty = fBegun && fBegun->text.empty();
      // The selection may already have moved from the empty item to the one before it, as
      // ItemTyped does after a click. DeleteItem would then delete that one.
      if (IsHitObject(kDeleteItem)) isEmpty ? DropBegunItem() : DeleteItem();
      if (IsHitObject(kSort)) SortItems();
    }
    return NamedObjectsPage::HandleHit(hit);
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    if (DialogNameEquals(object, kHeightOfWindow) && event == kEventDataChange)
      return TakeRowHeight();
    if (!DialogNameEquals(object, kItems))
      return NamedObjectsPage::HandleDialogEvent(object, event);
    if (event == kEventSelectionChange) ShowItem();
    if (event == kEventDataChange) ItemTyped();
    if (event == kEventDrop) MoveItem();
    // While a text is open these keys belong to it; Backspace would otherwise delete the item
    // instead of a character.
    if (event == kEventBeforeKey && Context().event && !HListIsEditing(fItems)) {
      const auto key = static_cast<uint8_t>(Context().event->message);
      if (key == kBackspaceCharacter || key == kForwardDeleteCharacter) DeleteItem();
      if (key == kReturnCharacter) EditItem(HListGetSelectedItem(fItems));
    }
  }

  static bool IsDetail(PView variable) {
    const auto isIt = [&](const char* name) { return DialogNameEquals(variable, name); };
    return isIt(kModifiable) || isIt(kHeightOfList) || isIt(kReference) || isIt(kIcon) ||
           isIt(kEnterable) ||
           std::ranges::any_of(kStyles, [&](const auto& style) { return isIt(style.box); });
  }

  bool TakeDetail(const PageObject&, PView variable) override {
    if (!IsDetail(variable)) return true;  // a button
    if (DialogNameEquals(variable, kHeightOfList)) TakeRowHeight();
    // The switches are read whichever of them was changed, as they show the item's state anyway.
    fList.mayBeModified = GetDialogNumVariable(Context(), kModifiable) != 0;
    HListItem* item = HListGetSelectedItem(fItems);
    if (item) {
      if (DialogNameEquals(variable, kReference)) item->id = TypedNumber(kReference);
      // Read only when the picture itself was chosen: an icon of another kind shows as nothing
      // chosen, and any other change would erase it.
      if (DialogNameEquals(variable, kIcon)) {
        // Places count from 1, so the third is numbers[2]. Without a choice, 0 - 1 wraps around to
        // a huge number, which the comparison below turns into no picture.
        const auto place = static_cast<size_t>(GetDialogNumVariable(Context(), kIcon)) - 1;
        const int16_t picture = place < fIcons.numbers.size() ? fIcons.numbers[place] : int16_t{0};
        item->icon = picture == 0 ? 0 : kStructurePictureIcon + picture;
      }
      const bool isEnterable = GetDialogNumVariable(Context(), kEnterable) != 0;
      // Only this one bit changes; the others in the kind are kept: 5 becomes 4 when it is
      // switched off.
      item->kind = static_cast<int16_t>((item->kind & ~kEnterableState) |
                                        (isEnterable ? kEnterableState : 0));
      for (const auto& [box, style] : kStyles) {
        const bool isOn = GetDialogNumVariable(Context(), box) != 0;
        item->style = static_cast<uint8_t>(isOn ? item->style | style : item->style & ~style);
      }
      ShowRows();
    }
    return StoreItems();
  }

  static inline int16_t gRowHeight = 0;  // of the window that stands alone

  const bool fIsAlone;
  HList fItems;
  Counted<HListItem> fBegun;  // whose text is typed for the first time
  int32_t fShown = 0;         // the list whose items these are; 0: none
  ChoiceList fStored;         // as it was read, or stored last
  ChoiceList fList;           // as it shows
  bool fWaits = false;        // to store it: somebody else has it, as a user who adds an entry
  uint32_t fTried = 0;
  NameChoice fIcons;
};

}  // namespace

std::unique_ptr<ToolKitWindow> MakeListsPage() { return std::make_unique<ListsPage>(false); }
std::unique_ptr<ToolKitWindow> MakeListEditor() { return std::make_unique<ListsPage>(true); }

}  // namespace zv
