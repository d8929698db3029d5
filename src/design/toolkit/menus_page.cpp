/*
 * Runs the page on which menu bars are listed and the menus of the selected one are edited in a
 * tree. ShowDetails reads the bar into fBar and fMenus and lays unsaved menus over what it has
 * read; ShowTree and ShowItem draw from there. Most changes are made in these copies first, with
 * fPlace set to the row to select; then StoreMenus or StoreMenusOfBar writes them and ShowDetails
 * reads all again. Pointers into fMenus don't outlive that. Buttons call FinishTyping before they
 * act, so that an open text is taken first.
 */
#include <algorithm>
#include <string>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/method_list.h"
#include "data/structure/structure_prefs.h"
#include "design/common/design_commands.h"
#include "design/common/object_uses.h"
#include "design/toolkit/menu_choice.h"
#include "design/toolkit/menu_edits.h"
#include "design/toolkit/menu_item_details.h"
#include "design/toolkit/menu_trial.h"
#include "design/toolkit/named_objects_page.h"
#include "design/toolkit/toolkit_pages.h"
#include "forms/model/runtime/form_events.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "resources/design/toolkit.h"
#include "toolbox/containers/row_merge.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/processes.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kTree[] = "lCurMBar4", kAddMenu[] = "bAddMenu", kAddItem[] = "bAddItem",
               kDeleteRow[] = "bDelItem", kConnect[] = "bConnect", kTry[] = "bat_bTest",
               kPrint[] = "bat_bPrintMenu", kEditMenu[] = "vEditFromRes23",
               kImage[] = "bat_me_image", kPaste[] = "bat_me_paste", kClear[] = "bat_me_clear",
               kSharedBy[] = "bat_me_shared";

constexpr size_t kLongestTitle = 15;

class MenusPage final : public NamedObjectsPage {
 public:
  MenusPage()
      : NamedObjectsPage({.page = kMenusPage,
                          .form = "BAT_Dialog_3",
                          .list = "vList1",
                          .name = "bat_menubar_name",
                          .longestName = 31,
                          .nameOfNew = kNewMenuBarNameText}) {
    fTree.options.isEditable = fTree.options.doubleClickEdits = true;
  }

  // Ends what is open in order: the text in the tree, then the item begun by Return, then menus
  // that couldn't be stored. False if the user wants to keep these, and then the caller must not
  // go on.
  bool FinishTyping() override {
    if (HListIsEditing(fTree)) {
      EndDialogListEditing(Context(), fTree);
      TakeText();
    }
    DropBegunItem();
    const bool wasStored = fUnsaved.empty();
    if (!LeaveMenus()) return false;
    // LeaveMenus has stored or given up the unsaved menus, so the page has to read again what is
    // really stored.
    if (!wasStored) ShowDetails(GetSelected());
    return NamedObjectsPage::FinishTyping();
  }
  // Unsaved menus are dropped first, so that reading again shows the stored ones. True if there
  // was anything to give up, here or in the base class.
  bool GiveUpTyping() override {
    const bool wasStored = std::exchange(fUnsaved, {}).empty();
    if (NamedObjectsPage::GiveUpTyping()) return true;
    if (!wasStored) ShowDetails(GetSelected());
    return !wasStored;
  }
  // Drops the item begun by Return once its row is no longer being edited. SelectNamed relies on
  // this, as it leaves the item in the tree.
  void Follow() override {
    if (fBegun && !HListIsEditing(fTree)) DropBegunItem();
    NamedObjectsPage::Follow();
  }

  std::optional<CommandState> GetCommandState(int32_t command) override {
    if (command != kPrintDesignCommand) return NamedObjectsPage::GetCommandState(command);
    return CommandState{fNumber != 0};
  }
  bool DoPageCommand(int32_t command) override {
    if (command != kPrintDesignCommand) return NamedObjectsPage::DoPageCommand(command);
    // Printing reads the stored menus, so what is being typed has to be stored first. If that is
    // refused nothing is printed, but the command still counts as handled.
    if (FinishTyping()) Print();
    return true;
  }

  // Menus that couldn't be stored come before a text that is still open. The function that is
  // returned holds copies of all it needs, since it runs on another page object, which has to be a
  // MenusPage.
  ShowAgain TakeUnsaved() override {
    if (fUnsaved.empty()) TakeOpenText();
    if (fUnsaved.empty()) return NamedObjectsPage::TakeUnsaved();
    return [number = fNumber, menus = fUnsaved, place = fPlace](ToolKitWindow& page) {
      static_cast<MenusPage&>(page).ChangeAgain(number, menus, place);
    };
  }

 private:
  // A row of the tree: a menu, or one of its items.
  struct Place {
    size_t menu = 0;  // from 0
    int item = -1;    // -1: the menu itself
    bool operator==(const Place&) const = default;
  };
  static constexpr int32_t kRowsOfMenu = 0x8000;  // more than any has
  // Makes one number of a place, and SelectedPlace takes it apart again. Item 2 of menu 1 is 2 *
  // 32768 + 3 = 65539; back, 65539 / 32768 - 1 = 1 and 65539 % 32768 - 1 = 2. A menu itself has
  // the remainder 0, as its item is -1.
  static int32_t RowOf(Place place) {
    return static_cast<int32_t>(place.menu + 1) * kRowsOfMenu + place.item + 1;
  }

  // --- Bars ---

  std::vector<PageObject> ListObjects() override {
    std::vector<PageObject> objects;
    for (const DesignedBar& bar : ListDesignedBars()) objects.push_back({bar.number, bar.name});
    return objects;
  }
  bool MakeObject(PView name, const PageObject* like, int32_t& id) override {
    int16_t number = 0;
    const bool isMade = CreateMenuBar(name, static_cast<int16_t>(like ? like->id : 0), number);
    id = number;
    return isMade;
  }
  bool RenameObject(const PageObject& object, PView name, int32_t&) override {
    return RenameMenuBar(static_cast<int16_t>(object.id), name);
  }
  // The bar with number 1 can't go while the database starts with custom menus. For the others the
  // question names the number of forms that use the bar, if there are any.
  bool DeleteObject(const PageObject& object) override {
    constexpr int16_t kStartBar = 1;
    const auto bar = static_cast<int16_t>(object.id);
    const StructurePrefs* settings = GetStructurePrefs();
    // Who is to see menus alone would get the whole user environment.
    if (bar == kStartBar && settings && settings->GetStartMode() == StartMode::kCustomMenus) {
      Alert(kMenuBarIsFirstText);
      return false;
    }
    const int32_t forms = CountFormsWithMenuBar(bar);
    const bool mayGo =
        forms == 0
            ? AlertDelete(GetWindow(), kAskDeleteMenuBarText, {PView(object.name)})
            : AlertDelete(GetWindow(), kAskDeleteUsedMenuBarText, {PView(object.name), forms});
    return mayGo && DeleteMenuBar(bar);
  }

  // Reads the bar anew even if it is the one that shows, since others may have changed it. Another
  // bar is shown only after LeaveMenus has agreed; otherwise the list goes back to the old one.
  // For the same bar the selection follows its row, for another it starts at the first menu.
  void ShowDetails(const PageObject* object) override {
    const int32_t number = object ? object->id : 0;
    if (HListIsEditing(fTree)) return;  // with the next change
    if (number != fNumber && !LeaveMenus()) return ReturnTo(fNumber);
    const bool isSame = std::exchange(fNumber, number) == number;
    const StoredMenuBar shownBar = std::exchange(fBar, {});
    const std::vector<EditedMenu> shown = std::exchange(fMenus, {});
    for (const DesignedBar& bar : ListDesignedBars()) {
      if (bar.number != number) continue;
      const StPseudoResFile structure(StructurePseudoResFile());
      fBar = ReadMenuBar(bar.id).value_or(StoredMenuBar());
      for (const int16_t id : fBar.menus) {
        // A menu that couldn't be stored shows as the user left it, not as it was read. Its own
        // state from before the edit comes along with it.
        const auto unsaved = std::ranges::find(fUnsaved, id, &EditedMenu::id);
        const StoredMenu menu = ReadMenu(id).value_or(StoredMenu());
        fMenus.push_back(unsaved == fUnsaved.end() ? EditedMenu{id, menu, menu} : *unsaved);
      }
    }
    // What was read is kept beside fBar: StoreMenusOfBar gets both, the bar before the change and
    // after it.
    fStoredBar = fBar;
    // Asked before fPlace moves. If the begun item is the selected one, fBegun has to move along,
    // or DropBegunItem would look at a different row.
    const bool isBegun = fBegun == fPlace;
    if (isSame)
      FollowPlace(shownBar, shown);
    else
      fPlace = {};
    if (isBegun) fBegun = fPlace;
    if (!isSame || !IsLine(fLine.place)) fLine = {};
    ShowTree();
    ShowImage();
    // The variable says the opposite of the field: 1 stands for a bar without the Edit menu.
    // SwitchEditMenu turns it round in the same way.
    SetDialogNumVariable(Context(), kEditMenu, number != 0 && !fBar.hasEditMenu);
    for (const char* part : {kTree, kAddMenu, kConnect, kTry, kPrint, kPaste, kClear, kEditMenu})
      EnableObject(part, number != 0);
  }

  // Others may have changed the selected row and what lies above it. The neighbour of one that is
  // gone is selected, and gets nothing of what is being typed.
  void FollowPlace(const StoredMenuBar& bar, const std::vector<EditedMenu>& shown) {
    // The callers have already changed fBar and fPlace, so the place is looked up in that bar. The
    // menus in shown may still have the old order and are therefore found by id.
    if (fPlace.menu >= bar.menus.size()) return;
    const int16_t id = bar.menus[fPlace.menu];
    const auto menu = std::ranges::find(fMenus, id, &EditedMenu::id);
    const auto before = std::ranges::find(shown, id, &EditedMenu::id);
    const bool isItem =
        before != shown.end() && fPlace.item >= 0 && fPlace.item < std::ssize(before->now.items);
    if (menu != fMenus.end()) fPlace.menu = static_cast<size_t>(menu - fMenus.begin());
    if (!isItem) return;
    const std::vector<MenuItemRecord> none, &items = menu == fMenus.end() ? none : menu->now.items;
    if (const int item = FindItem(before->now.items, fPlace.item, items); item >= 0) {
      fPlace.item = item;
      return;
    }
    const PStr<31> edited = Context().form->GetEditedVariable();
    if (DialogNameEquals(edited, kMenuItemMethod) || DialogNameEquals(edited, kMenuItemKey))
      DropTypingFor(before->now.items[size_t(fPlace.item)].text);
    // Without the item, the one now at its place is selected, or the last. From a menu without
    // items, or one that is gone, this gives -1, the menu itself.
    fPlace.item = std::min(fPlace.item, static_cast<int>(items.size()) - 1);
  }

  // One that has changed has its text or its method still. -1: it is gone.
  static int FindItem(const std::vector<MenuItemRecord>& before, int item,
                      const std::vector<MenuItemRecord>& now) {
    const MenuItemRecord& wanted = before[size_t(item)];
    // For each row of now this gives its old index, or kNewRow. With Open and Close before, and
    // New, Open and Close now, Close has the old index 1 and is found at 2. Had it been renamed as
    // well, its row would count as new, and its method would still find it.
    const std::vector<size_t> places = FindOldRows(before, now, AreItemsSame);
    const auto find = [&](const auto& isIt) {
      for (size_t at = 0; at < now.size(); ++at)
        if (isIt(places[at], now[at])) return static_cast<int>(at);
      return -1;
    };
    const int same = find([&](size_t old, auto&) { return old == size_t(item); });
    return same >= 0 ? same : find([&](size_t old, const MenuItemRecord& other) {
      return old == kNewRow &&
             (other.text.View() == wanted.text.View() ||
              (!wanted.method.IsEmpty() && other.method.View() == wanted.method.View()));
    });
  }

  // --- The tree ---

  void ShowTree() {
    static const char kStay = 0;
    std::vector<int32_t> closed;
    for (const HListItem* row = fTree.items.first; row; row = row->next)
      if (!HListGetItemExpanded(row, fTree)) closed.push_back(row->id);
    const int32_t top = fTree.view.top;
    HListClear(fTree);
    for (size_t menu = 0; menu < fMenus.size(); ++menu) {
      const StoredMenu& stored = fMenus[menu].now;
      HListItem* row = Append({menu}, stored.title.View(), kFaceBold, nullptr);
      for (int item = 0; row && item < std::ssize(stored.items); ++item) {
        const MenuItemRecord& record = stored.items[size_t(item)];
        const int face = (record.IsBold() ? kFaceBold : 0) | (record.IsItalic() ? kFaceItalic : 0) |
                         (record.IsUnderlined() ? kFaceUnderline : 0);
        Append({menu, item}, record.IsSeparator() ? "-" : record.text.View(),
               static_cast<uint8_t>(face), row);
      }
      if (row && std::ranges::find(closed, row->id) == closed.end())
        HListSetItemExpanded(*row, fTree, true);
    }
    HListRebuildRows(fTree);
    // The tree may have become shorter, so the old position is limited to the last row, or to 0 if
    // there is none. This needs the rows that were just rebuilt.
    fTree.view.top = std::min(top, std::max(HListGetRowCount(fTree) - 1, 0));
    if (HListItem* row = HListFindItemByID(fTree, RowOf(fPlace)))
      HListSelectItem(fTree, *row, true, &kStay);
    // The variable only refers to the list; the list itself belongs to the page.
    SetDialogNumVariable(Context(), kTree, AddrToRef(&fTree));
    ShowItem();
  }

  HListItem* Append(Place place, std::string_view text, uint8_t style, HListItem* parent) {
    HListItem* row = HListAppendNewItem(fTree, {.text = text, .style = style}, parent);
    if (!row) return nullptr;
    row->id = RowOf(place);
    row->isEditable = true;
    return row;
  }

  // Takes the place from the row's id and checks it against fMenus, since the tree may be older
  // than the menus. A menu's own row passes with its item of -1.
  std::optional<Place> SelectedPlace() {
    const HListItem* row = HListGetSelectedItem(fTree);
    if (!row) return {};
    const Place place{static_cast<size_t>(row->id / kRowsOfMenu) - 1, row->id % kRowsOfMenu - 1};
    const bool isThere =
        place.menu < fMenus.size() && place.item < std::ssize(fMenus[place.menu].now.items);
    return isThere ? std::optional(place) : std::nullopt;
  }
  bool IsLine(Place place) const {
    if (place.item < 0 || place.menu >= fMenus.size()) return false;
    const std::vector<MenuItemRecord>& items = fMenus[place.menu].now.items;
    return place.item < std::ssize(items) && items[size_t(place.item)].IsSeparator();
  }
  // Points into fMenus, so it must not be used after StoreMenus or ShowDetails, which replace that
  // vector.
  MenuItemRecord* SelectedItem() {  // null: a menu, or nothing
    const std::optional<Place> place = SelectedPlace();
    return place && place->item >= 0 ? &fMenus[place->menu].now.items[size_t(place->item)]
                                     : nullptr;
  }

  // What can't be stored stays on the page until the user goes on with something else, or the page
  // has to go.
  bool StoreMenus(const std::vector<EditedMenu>& menus) {
    std::vector<EditedMenu> others = std::move(fUnsaved);
    std::erase_if(others, [&](const EditedMenu& other) {
      return std::ranges::find(menus, other.id, &EditedMenu::id) != menus.end();
    });
    fUnsaved = menus;
    fUnsaved.insert(fUnsaved.end(), others.begin(), others.end());
    const bool isStored = StoreDesignedMenus(menus);
    // The page has to go: fUnsaved is left as it is for TakeUnsaved, and nothing is drawn any
    // more.
    if (gProcesses.MustStop()) return false;
    if (isStored) fUnsaved = std::move(others);
    ShowDetails(GetSelected());
    return isStored;
  }
  // Tries once more to store, and asks the user only if that fails too. If the process must stop,
  // the menus are kept in spite of a yes, for TakeUnsaved.
  bool LeaveMenus() {
    const bool mayLeave = fUnsaved.empty() || StoreDesignedMenus(fUnsaved) ||
                          AlertDanger(GetWindow(), kAskLeaveMenuBarText);
    if (mayLeave && !gProcesses.MustStop()) fUnsaved.clear();
    return mayLeave;
  }
  bool StoreMenu(size_t menu) { return StoreMenus({fMenus[menu]}); }

  // What is typed while the page has to go.
  void TakeOpenText() {
    const std::optional<Place> place = SelectedPlace();
    if (!place || !Context().form) return;
    // A copy, so that the page's own menus stay as they are. TakeUnsaved calls this only with
    // fUnsaved empty, so the assignment at the end overwrites nothing.
    EditedMenu menu = fMenus[place->menu];
    if (HListIsEditing(fTree)) {
      HListCommitEditing(fTree);
      SetTextOfRow(menu.now, *place, HListGetSelectedItem(fTree)->text);
    } else if (place->item >= 0) {
      MenuItemDetails::TakeTyped(menu.now.items[size_t(place->item)],
                                 Context().form->GetEditedVariable(),
                                 Context().form->GetEditedText());
    }
    if (PackMenu(menu.now) != PackMenu(menu.before)) fUnsaved = {std::move(menu)};
  }

  // What others have stored meanwhile stays, as with every change.
  void ChangeAgain(int32_t number, const std::vector<EditedMenu>& menus, Place place) {
    SelectObject(number);
    if (fNumber != number) return;  // it is gone
    fPlace = place;
    StoreMenus(menus);
  }

  // An item without text becomes a dividing line, but a menu keeps its title if nothing was typed.
  // A longer title is cut: "Quarterly reports" becomes "Quarterly repor", 15 characters.
  static void SetTextOfRow(StoredMenu& menu, Place place, std::string_view text) {
    if (place.item >= 0)
      SetTextOfItem(menu.items[size_t(place.item)], text);
    else if (!text.empty())
      menu.title = text.substr(0, kLongestTitle);
  }

  // ShowTree selects the row at the place, and it must come first, because the editing starts in
  // the selected row.
  void EditRow(Place place) {
    fPlace = place;
    ShowTree();
    GotoDialogObject(Context(), kTree);
    EditDialogListItem(Context(), kTree);
  }

  // The new menu goes behind the selected one, or to the end. ShowDetails has to read it into
  // fMenus before EditRow can find its row.
  void AddMenu() {
    const std::optional<Place> selected = SelectedPlace();
    const size_t place = selected ? selected->menu + 1 : fMenus.size();
    const StoredMenu menu{.title = PStr<15>(TextOf(kNewMenuText)), .items = {}};
    if (!AddMenuToBar(static_cast<int16_t>(fNumber), place, menu)) return;
    fLine = {};
    ShowDetails(GetSelected());
    EditRow({place});
  }

  // Behind the selected item, or at the end if a menu is selected. After storing, fPlace is used
  // and not the local place, since others may have moved the row; items no longer refers to
  // anything then.
  void AddItem() {
    const std::optional<Place> selected = SelectedPlace();
    if (!selected) return;
    std::vector<MenuItemRecord>& items = fMenus[selected->menu].now.items;
    const int place = selected->item < 0 ? static_cast<int>(items.size()) : selected->item + 1;
    items.insert(items.begin() + place, NewMenuItem(PStr<31>(TextOf(kNewMenuItemText))));
    fPlace = {selected->menu, place};
    fLine = {};
    if (StoreMenu(selected->menu)) EditRow(fPlace);
  }

  void DeleteRow() {
    const std::optional<Place> selected = SelectedPlace();
    if (!selected) return;
    fLine = {};
    if (selected->item >= 0) {
      std::vector<MenuItemRecord>& items = fMenus[selected->menu].now.items;
      items.erase(items.begin() + selected->item);
      // After the last of three items has gone, two are left and item 1 is selected; after the
      // only one, -1 selects the menu.
      fPlace = {selected->menu, std::min(selected->item, static_cast<int>(items.size()) - 1)};
      StoreMenu(selected->menu);
      return;
    }
    const EditedMenu& menu = fMenus[selected->menu];
    // One that couldn't be read shows without its title and items.
    const bool isEmpty = menu.now.items.empty() && !menu.now.title.IsEmpty();
    // The question comes only if no other bar has the menu and there is something to lose. A menu
    // that is shared leaves this bar without one.
    if (OtherBarsOf(menu).empty() && !isEmpty &&
        !AlertDelete(GetWindow(), kAskDeleteMenuText, {PView(menu.now.title)}))
      return;
    fBar.menus.erase(fBar.menus.begin() + static_cast<ptrdiff_t>(selected->menu));
    fPlace = {selected->menu == 0 ? 0 : selected->menu - 1};
    // Whether it was stored needs no check here: ShowDetails reads the bar again and shows what is
    // there.
    std::ignore = StoreMenusOfBar(static_cast<int16_t>(fNumber), fStoredBar, fBar);
    ShowDetails(GetSelected());
  }

  // Puts a menu that already exists into this bar as well, behind the selected one or at the end.
  // 0 means that none was chosen.
  void Connect() {
    const int16_t menu = ChooseOtherMenu(fBar.menus);
    if (menu == 0) return;
    fLine = {};
    const std::optional<Place> selected = SelectedPlace();
    const size_t place = selected ? selected->menu + 1 : fBar.menus.size();
    fBar.menus.insert(fBar.menus.begin() + static_cast<ptrdiff_t>(place), menu);
    fPlace = {place};
    std::ignore = StoreMenusOfBar(static_cast<int16_t>(fNumber), fStoredBar, fBar);
    ShowDetails(GetSelected());
  }

  // The row's text has been typed. Return goes on with the next item, until nothing is typed there.
  void TakeText() {
    const std::optional<Place> place = SelectedPlace();
    const HListItem* row = HListGetSelectedItem(fTree);
    if (!place || !row) return;
    const EventRecord* event = Context().event;
    const bool isReturn = event && event->what == kKeyDown &&
                          static_cast<uint8_t>(event->message) == kReturnCharacter;
    // A copy, since storing builds the tree anew and the row goes with the old one.
    const std::string text = row->text;
    if (IsBegunEmpty() && fBegun == place && text == TextOf(kNewMenuItemText))
      return isReturn ? DropBegunItem() : SelectNamed();
    StoredMenu& menu = fMenus[place->menu].now;
    fPlace = *place;
    const PView before =
        place->item < 0 ? menu.title.View() : menu.items[size_t(place->item)].text.View();
    if (text == before && !isReturn) return;
    if (place->item < 0 && text.empty()) return ShowTree();
    SetTextOfRow(menu, *place, text);
    if (!StoreMenu(place->menu) || !isReturn) return;
    AddItem();
    fBegun = fPlace;
    fNamed = *place;
  }

  // What is chosen next is for the row that has just got its name. The begun one goes a moment
  // later, since no row may move under a click.
  void SelectNamed() {
    fPlace = fNamed;
    if (HListItem* row = HListFindItemByID(fTree, RowOf(fPlace))) HListSelectItem(fTree, *row);
    ShowItem();
  }

  // Nothing was typed into it.
  bool IsBegunEmpty() const {
    if (!fBegun || fBegun->menu >= fMenus.size()) return false;
    const std::vector<MenuItemRecord>& items = fMenus[fBegun->menu].now.items;
    return fBegun->item < std::ssize(items) &&
           items[size_t(fBegun->item)].text.View() == TextOf(kNewMenuItemText);
  }
  void DropBegunItem() {
    // Has to be asked before fBegun is cleared. Clearing it before StoreMenu keeps the page from
    // following an item that has just been removed.
    const bool isEmpty = IsBegunEmpty();
    const std::optional<Place> begun = std::exchange(fBegun, {});
    if (!isEmpty) return;
    std::vector<MenuItemRecord>& items = fMenus[begun->menu].now.items;
    items.erase(items.begin() + begun->item);
    fLine = {};
    // With the begun item at 3, a selected 3 becomes 2, the row before it, and a selected 5
    // becomes 4. A selection above it stays.
    if (fPlace.menu == begun->menu && fPlace.item >= begun->item) --fPlace.item;
    StoreMenu(begun->menu);
  }

  // Takes only rows dragged within the tree itself. Below the last row there is no target: a menu
  // then goes to the end of the bar, an item to the end of the last menu.
  void MoveRow() {
    const std::optional<Place> from = SelectedPlace();
    const DialogDrop drop = Context().form->GetDrop();
    const HListItem* target = drop.row > 0 ? HListGetRowItem(&fTree, drop.row) : nullptr;
    if (!from || !DialogNameEquals(drop.source, kTree)) return;
    const Place to = target ? Place{static_cast<size_t>(target->id / kRowsOfMenu) - 1,
                                    target->id % kRowsOfMenu - 1}
                            : Place{fMenus.size() - 1, INT16_MAX};
    if (to == *from || to.menu >= fMenus.size()) return;
    fLine = {};
    from->item < 0 ? MoveMenu(from->menu, target ? to.menu : fMenus.size()) : MoveItem(*from, to);
  }

  void MoveMenu(size_t from, size_t before) {
    const int16_t menu = fBar.menus[from];
    fBar.menus.erase(fBar.menus.begin() + static_cast<ptrdiff_t>(from));
    // Taking out the menu moves those behind it up. To put A before C in A, B, C, from is 0 and
    // before is 2; once A is out, C is at 1, and so A goes to 1.
    if (before > from) --before;
    fBar.menus.insert(fBar.menus.begin() + static_cast<ptrdiff_t>(before), menu);
    fPlace = {before};
    std::ignore = StoreMenusOfBar(static_cast<int16_t>(fNumber), fStoredBar, fBar);
    ShowDetails(GetSelected());
  }

  // Before the item, or to the beginning of a menu.
  void MoveItem(Place from, Place to) {
    std::vector<MenuItemRecord>& source = fMenus[from.menu].now.items;
    const MenuItemRecord item = source[size_t(from.item)];
    source.erase(source.begin() + from.item);
    std::vector<MenuItemRecord>& target = fMenus[to.menu].now.items;
    // A drop on a menu's title has item -1 and becomes 0. Within one menu, moving item 1 before
    // item 4 gives 3, as those behind it have moved up. INT16_MAX, from a drop below all rows, is
    // cut to the end.
    int place = std::max(to.item, 0);
    if (from.menu == to.menu && place > from.item) --place;
    place = std::min(place, static_cast<int>(target.size()));
    target.insert(target.begin() + place, item);
    fPlace = {to.menu, place};
    // Two menus go in one call. With one call for each, the first would read all menus again and
    // lose the change to the second.
    from.menu == to.menu ? StoreMenu(to.menu) : StoreMenus({fMenus[from.menu], fMenus[to.menu]});
  }

  // --- The selected item ---

  void ShowItem() {
    const MenuItemRecord* item = SelectedItem();
    fDetails.Show(item);
    std::vector<std::string> methods;
    for (const MethodRecord& each : ProjectMethods()) methods.emplace_back(each.name.View());
    ShowChoice(kMenuItemMethod, item ? item->method.View() : PView(), methods);
    ShowText(kMenuItemKey,
             item && item->HasKey() ? std::string(1, static_cast<char>(item->key)) : std::string());
    const std::optional<Place> place = SelectedPlace();
    for (const char* button : {kAddItem, kDeleteRow}) EnableObject(button, place.has_value());
    const std::string others = place ? OtherBarsOf(fMenus[place->menu]) : std::string();
    SetDialogTextVariable(
        Context(), kSharedBy,
        others.empty() ? PStr<255>() : FormatIndexedString(kMenuIsSharedText, {PView(others)}));
  }
  std::string OtherBarsOf(const EditedMenu& menu) const {
    return OtherBarsWithMenu(static_cast<int16_t>(fNumber), menu.id);
  }

  // A method is dropped on the field of the selected item's.
  bool TakeItemAt(const DialogContext& dialog, PView object, const DesignItem& item,
                  bool isDropped) override {
    const std::optional<Place> place = SelectedPlace();
    MenuItemRecord* selected = SelectedItem();
    if (&dialog != &Context() || !DialogNameEquals(object, kMenuItemMethod) || !selected)
      return false;
    if (item.kind != DesignKind::kMethod || selected->IsSeparator()) return false;
    // So far it was only asked whether the method may be dropped here; nothing must change yet.
    if (!isDropped) return true;
    selected->method = item.name.View();
    fPlace = *place;
    StoreMenu(place->menu);
    return true;
  }

  // Compares the packed menu before and after, so that a field that was left without a change
  // stores nothing. Without a selected item there is nothing to take, which counts as success.
  bool TakeDetail(const PageObject&, PView) override {
    const std::optional<Place> place = SelectedPlace();
    MenuItemRecord* item = SelectedItem();
    if (!place || !item) return true;
    const std::string before = PackMenu(fMenus[place->menu].now);
    const PStr<31> text = item->text.View();
    const bool wasLine = item->IsSeparator();
    fDetails.Take(*item);
    // A method that is still being typed goes over what Take has read.
    if (IsTyped(kMenuItemMethod))
      MenuItemDetails::TakeTyped(*item, kMenuItemMethod,
                                 GetDialogTextVariable(Context(), kMenuItemMethod));
    // Keeps the text of an item that becomes a line. If "Save" is made a line and then an item
    // again at the same place, it gets "Save" back. Both tests need the state from before Take.
    if (!wasLine && item->IsSeparator()) fLine = {*place, text};
    if (wasLine && !item->IsSeparator() && fLine.place == *place) SetTextOfItem(*item, fLine.text);
    fPlace = *place;
    return PackMenu(fMenus[place->menu].now) == before || StoreMenu(place->menu);
  }

  // --- The picture behind the bar ---

  void ShowImage() {
    const StPseudoResFile structure(StructurePseudoResFile());
    const Handle stored =
        fNumber == 0 ? nullptr
                     : GetPseudoResource(kMenuBarPictureType, static_cast<int16_t>(500 + fNumber));
    SetDialogPictureVariable(Context(), kImage, stored ? CopyHandleErr(stored) : OwnedHandle());
  }

  // ShowImage reads the picture back, so after a failure the page shows the one that is still
  // stored.
  void SetImage(std::string_view picture) {
    std::ignore = StorePictureOfBar(static_cast<int16_t>(fNumber), picture);
    ShowImage();
  }

  // --- Events ---

  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended) {
      // The begun one goes alone.
      const bool deletesBegun = IsHitObject(kDeleteRow) && IsBegunEmpty();
      const struct {
        const char* button;
        void (MenusPage::*run)();
      } buttons[] = {{kAddMenu, &MenusPage::AddMenu},
                     {kAddItem, &MenusPage::AddItem},
                     {kDeleteRow, &MenusPage::DeleteRow},
                     {kConnect, &MenusPage::Connect},
                     {kEditMenu, &MenusPage::SwitchEditMenu},
                     {kTry, &MenusPage::Try},
                     {kPrint, &MenusPage::Print},
                     {kPaste, &MenusPage::PasteImage},
                     {kClear, &MenusPage::ClearImage}};
      for (const auto& [button, run] : buttons)
        if (IsHitObject(button) && FinishTyping() && !deletesBegun) (this->*run)();
    }
    return NamedObjectsPage::HandleHit(hit);
  }

  void SwitchEditMenu() {
    fBar.hasEditMenu = GetDialogNumVariable(Context(), kEditMenu) == 0;
    std::ignore = StoreMenusOfBar(static_cast<int16_t>(fNumber), fStoredBar, fBar);
    ShowDetails(GetSelected());
  }
  void Try() { TryMenuBar(static_cast<int16_t>(fNumber)); }
  void Print() {
    if (const PageObject* bar = GetSelected())
      PrintMenuBar(static_cast<int16_t>(bar->id), bar->name);
  }
  void PasteImage() {
    const OwnedHandle picture(NewHandle(0));
    // A clipboard without a picture changes nothing.
    if (picture && GetClipboardData(picture.get(), "PICT"_4) > 0)
      SetImage(BytesOfHandle(picture.get()));
  }
  void ClearImage() { SetImage({}); }

  void HandleDialogEvent(PView object, int32_t event) override {
    if (!DialogNameEquals(object, kTree)) return NamedObjectsPage::HandleDialogEvent(object, event);
    if (event == kEventSelectionChange) {
      fPlace = SelectedPlace().value_or(Place());
      ShowItem();
    }
    if (event == kEventDataChange) TakeText();
    if (event == kEventDrop) MoveRow();
    // While a text is being edited these keys belong to it. Otherwise Backspace and Delete remove
    // the selected row, and Return starts to edit it.
    if (event == kEventBeforeKey && Context().event && !HListIsEditing(fTree)) {
      const auto key = static_cast<uint8_t>(Context().event->message);
      if (key == kBackspaceCharacter || key == kForwardDeleteCharacter) DeleteRow();
      if (key == kReturnCharacter && SelectedPlace()) EditRow(*SelectedPlace());
    }
  }

  HList fTree;
  int32_t fNumber = 0;  // of the bar that shows; 0: none
  StoredMenuBar fStoredBar, fBar;
  // In the order of fBar.menus, one for each as they are read, so a place in the tree serves as an
  // index into both.
  std::vector<EditedMenu> fMenus;
  std::vector<EditedMenu> fUnsaved;  // that are being stored, or couldn't be
  Place fPlace;                      // that is selected
  std::optional<Place> fBegun;       // by Return, behind the row that it has ended
  Place fNamed;                      // that row
  struct {
    Place place;
    PStr<31> text;
  } fLine;  // what was made a dividing line last, and its text before, until places change
  MenuItemDetails fDetails{Context()};
};

}  // namespace

std::unique_ptr<ToolKitWindow> MakeMenusPage() { return std::make_unique<MenusPage>(); }

}  // namespace zv
