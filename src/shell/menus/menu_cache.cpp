/*
 * Loads the database's menus and bars and shares each one among all who show it. UserMenuBar::Load
 * looks for a bar in memory, then reads it and has UserMenu::Load do the same for each of its
 * menus. A UserMenu keeps the stored records next to a real menu made from them, and each item in
 * that menu carries the index of its record. Hidden records aren't in the menu, so much of the
 * code translates between index, position and the number that counts hidden items too. Objects
 * enter the lists when they are made and leave them when destroyed.
 */
#include "shell/menus/menu_cache.h"

#include <algorithm>
#include <bitset>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_error.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "net/link/keep_alive.h"
#include "net/link/menu_bar_load.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/fonts.h"
#include "shell/menu_commands.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

// Ids run from 2500 to 6595, which is 2500 + 4096 - 1. They must stay clear of the numbers that
// GetUserMenuIndexFromID takes as positions.
constexpr int16_t kFirstMenuId = 2500;
constexpr size_t kMostMenus = 4096;

// Those that somebody shows. They take themselves out.
std::vector<UserMenu*> gMenus;
// Neither list owns what it points to: the last counted reference destroys the object, and its
// destructor removes the pointer.
std::vector<UserMenuBar*> gBars;
std::bitset<kMostMenus> gMenuIdsInUse;
// Reading may yield. Without this lock two processes could both miss the same bar in memory and
// each make one.
ProcessLock gLoading;

int16_t TakeMenuId() {  // 0: none is left
  for (size_t i = 0; i < kMostMenus; ++i) {
    if (gMenuIdsInUse[i]) continue;
    gMenuIdsInUse.set(i);
    return static_cast<int16_t>(kFirstMenuId + i);
  }
  return 0;
}

constexpr uint8_t kEmptyText[] = {1, 0xCA};  // an unbreakable space

// As the user reads it.
PStr<255> ResolvedText(PView text) {
  const PStr<255> resolved =
      text.starts_with(':') ? gStructure.ResolveStringListReference(text) : PStr<255>(text);
  return resolved.IsEmpty() ? PStr<255>(PView(kEmptyText)) : resolved;
}

bool IsLine(const MenuItemRecord& item) {
  const PView text = item.text;
  return item.IsSeparator() || text == "-" || text.starts_with("(-");
}

bool StandsInApplicationMenu(const MenuItemRecord& item) {
  return item.action == kQuitSlot || item.action == kPreferencesSlot;
}

// `index`: by which it is found again, wherever methods move it.
void AppendMenuItemFromRecord(MenuRef menu, const MenuItemRecord& item, int16_t index) {
  constexpr uint8_t kSeparator[] = {1, '-'};
  constexpr uint8_t kShift = 1;
  // Nothing is appended for a hidden record, so from here on positions fall behind indexes.
  if (item.hidden) return;
  const bool isLine = IsLine(item);
  if (isLine)
    AppendMenu(menu, kSeparator);
  else
    AppendMenuItemText(menu, ResolvedText(item.text));  // its signs are those of the author
  const auto position = static_cast<int16_t>(CountMenuItems(menu));
  // Done before lines return, so they can be found by index as well.
  SetMenuItemRefCon(menu, position, index);
  if (isLine) return;
  if (item.HasKey()) {
    // Keys are stored in either case but set as capitals: 'a', 0x61, becomes 0x41, 'A'. Shift is
    // therefore asked of the record and not read from the letter.
    const bool isSmall = item.key >= 'a' && item.key <= 'z';
    SetItemCmd(menu, position, isSmall ? item.key - 0x20 : item.key);
    if (item.KeyNeedsShift()) SetMenuItemModifiers(menu, position, kShift);
  }
  const int style = (item.IsBold() ? kFaceBold : 0) | (item.IsItalic() ? kFaceItalic : 0) |
                    (item.IsUnderlined() ? kFaceUnderline : 0);
  SetItemStyle(menu, position, static_cast<int16_t>(style));
  if (item.mark && item.mark != kUsualMark) SetItemMark(menu, position, item.mark);
  if (item.IsChecked()) CheckMenuItem(menu, position, true);
  if (!item.IsEnabled()) DisableMenuItem(menu, position);
  if (item.icon > 0) SetItemIcon(menu, position, item.icon);
}

// Whoever edits the menus holds this, so that nobody loads half of them.
bool WaitForMenuEditors() {
  constexpr int16_t kEditorsLock = 1;
  if (!GetPseudoResource(kMenuBarsType, kEditorsLock)) return true;  // nobody has edited them yet
  EditLock lock(kMenuBarsType, kEditorsLock);
  return !lock.IsHeldByOther() || lock.Wait();
}

// Of what may be read later. A damaged menu is left out for good.
OSErr ReadingError() {
  // A damaged menu gives no error, so the rest of its bar still loads; any other error makes
  // UserMenuBar::Load give up the bar.
  const OSErr error = gStructure.ReadingError();
  return error == kDamagedPseudoRes ? OSErr{0} : error;
}

}  // namespace

// --- A menu ---

Counted<UserMenu> UserMenu::Load(int16_t resource) {
  // Found by resource, so two bars with the same menu share one object, and what a method changes
  // in it shows in both. UserMenuBar::Has depends on this when it compares addresses.
  const auto isIt = [resource](const UserMenu* menu) { return menu->fResource == resource; };
  if (const auto known = std::ranges::find_if(gMenus, isIt); known != gMenus.end())
    return Counted<UserMenu>::Share(*known);
  std::optional<StoredMenu> stored = ReadMenu(resource);
  // An id is taken only once the menu has been read, because only the destructor of a UserMenu
  // gives it back. With no id left there is no menu.
  const int16_t menuId = stored ? TakeMenuId() : int16_t{0};
  return menuId ? Counted<UserMenu>(new UserMenu(resource, menuId, std::move(*stored)))
                : Counted<UserMenu>();
}

const UserMenu* UserMenu::Find(int16_t menuId) {
  const auto found = std::ranges::find(gMenus, menuId, &UserMenu::MenuId);
  return found == gMenus.end() ? nullptr : *found;
}

UserMenu::UserMenu(int16_t resource, int16_t menuId, StoredMenu stored)
    : fResource(resource),
      fItems(std::move(stored.items)),
      fMenu(NewMenu(menuId, ResolvedText(stored.title))) {
  // Hiding has to come first, since rebuilding leaves out what is marked as hidden.
  HideApplicationMenuItems();
  RebuildMenuItems();
  gMenus.push_back(this);
}

UserMenu::~UserMenu() {
  std::erase(gMenus, this);
  // The bit is the id less 2500; once cleared, the next menu may get the same id.
  gMenuIdsInUse.reset(static_cast<size_t>(MenuId() - kFirstMenuId));
  DisposeMenu(fMenu);
}

// With them goes a separator that would divide nothing any more.
void UserMenu::HideApplicationMenuItems() {
  const auto count = std::ssize(fItems);
  // Takes neighbours beyond either end, such as -1, and answers false for them. Lines already
  // hidden don't count.
  const auto isSeparator = [&](ptrdiff_t i) {
    return i >= 0 && i < count && fItems[i].IsSeparator() && !fItems[i].hidden;
  };
  for (ptrdiff_t i = 0; i < count; ++i) {
    if (!StandsInApplicationMenu(fItems[i])) continue;
    fItems[i].hidden = 1;
    // Open, line, Quit: Quit is last, so the line before it goes. Open, line, Preferences, line,
    // Close: the line after goes and one stays. If Preferences comes first, the line after it goes
    // too.
    if (i + 1 == count && isSeparator(i - 1)) {
      fItems[i - 1].hidden = 1;
    } else if (isSeparator(i + 1) && (i == 0 || isSeparator(i - 1))) {
      fItems[i + 1].hidden = 1;
    }
  }
}

void UserMenu::RebuildMenuItems() {
  // Item 0 is the menu as a whole, which a method may have disabled. The items are then made anew
  // from the records, so changes by methods are lost.
  EnableMenuItem(fMenu, 0);
  DeleteMenuItems(fMenu, 1, CountMenuItems(fMenu));
  for (int16_t index = 1; const MenuItemRecord& item : fItems)
    AppendMenuItemFromRecord(fMenu, item, index++);
}

int16_t UserMenu::GetMenuItemPositionFromIndex(int16_t index) const {
  if (index < 1 || index > std::ssize(fItems)) return 0;
  // These two stand in no menu of the database, so fixed positions name them.
  if (fItems[index - 1].action == kQuitSlot) return kQuitPosition;
  if (fItems[index - 1].action == kPreferencesSlot) return kPreferencesPosition;
  // Methods may insert and delete items, so the index each item carries is compared and not its
  // place. 0: the record is hidden or its item was deleted.
  for (auto position = static_cast<int16_t>(CountMenuItems(fMenu)); position > 0; --position)
    if (GetMenuItemIndexFromPosition(position) == index) return position;
  return 0;
}

int16_t UserMenu::GetMenuItemIndexFromPosition(int16_t position) const {
  // Above kIndexBase the number holds the index itself. Otherwise this start value is 0 or less,
  // which reads as none if the call below writes nothing.
  intptr_t index = position - kIndexBase;
  if (position <= kIndexBase) GetMenuItemRefCon(fMenu, position, &index);
  return index >= 1 && index <= std::ssize(fItems) ? static_cast<int16_t>(index) : int16_t{0};
}

int16_t UserMenu::GetPositionOfNumber(int32_t number) const {
  const auto stored = static_cast<int32_t>(fItems.size());
  if (number < 1) return 0;
  if (number <= stored && fItems[number - 1].hidden)
    return GetMenuItemPositionFromIndex(static_cast<int16_t>(number));
  // Hidden records up to the number are taken off. If record 2 of 5 is hidden, number 4 is
  // position 3. Number 6, an item appended by a method, is position 5.
  const auto hidden = std::count_if(fItems.begin(), fItems.begin() + std::min(number, stored),
                                    [](const MenuItemRecord& item) { return item.hidden != 0; });
  const auto position = number - hidden;
  return position <= CountMenuItems(fMenu) ? static_cast<int16_t>(position) : int16_t{0};
}

int16_t UserMenu::GetNumberOfPosition(int16_t position) const {
  if (position > kIndexBase) return position - kIndexBase;
  // Searches upwards, since a number is at least as large as its position. With record 2 hidden,
  // position 3 tries 3, which gives 2, then 4, which gives 3. The limit ends the search for a
  // position the menu doesn't have.
  auto number = position;
  while (GetPositionOfNumber(number) < position && number < kIndexBase) ++number;
  return number;
}

MenuItemRecord UserMenu::ReadItem(int16_t index) const {
  const auto place = static_cast<size_t>(index - 1);
  // Copied, as is the resource, because the menu may be gone after PollServer; from there on no
  // member may be used.
  const MenuItemRecord known = fItems[place];
  const int16_t resource = fResource;  // the menu may go meanwhile
  PollServer();
  const std::optional<StoredMenu> stored = ReadMenu(resource);
  if (!stored) return known;
  const auto isIt = [&](const MenuItemRecord& item) { return PView(item.text) == known.text; };
  const std::vector<MenuItemRecord>& items = stored->items;
  // The same text at the same place is taken for the same item. If it has moved, the first with
  // that text counts, and without one the record known before is the answer.
  if (place < items.size() && isIt(items[place])) return items[place];
  const auto moved = std::ranges::find_if(items, isIt);
  return moved == items.end() ? known : *moved;
}

// --- A bar ---

Counted<UserMenuBar> UserMenuBar::Load(int16_t number, OSErr& error) {
  error = 0;
  if (number < 1 || number > std::ssize(gMenuBars)) return {};
  const int16_t resource = gMenuBars[number - 1];  // before it waits
  // From here on each path must reach Give below, so there is no return in between.
  if (resource == kDeletedMenuBar || !gLoading.Take()) return {};
  const auto isIt = [number](const UserMenuBar* bar) { return bar->fNumber == number; };
  Counted<UserMenuBar> bar;
  if (const auto known = std::ranges::find_if(gBars, isIt); known != gBars.end()) {
    bar = Counted<UserMenuBar>::Share(*known);
  } else if (WaitForMenuEditors()) {
    const std::optional<StoredMenuBar> stored = ReadMenuBar(resource);
    if (!stored) error = ReadingError();
    std::vector<Counted<UserMenu>> menus;
    for (const int16_t id : stored ? stored->menus : std::vector<int16_t>()) {
      Counted<UserMenu> menu = UserMenu::Load(id);
      // The first error is kept. A menu left out without an error, such as a damaged one, doesn't
      // stop the bar.
      if (!menu && error == 0) error = ReadingError();
      if (menu) menus.push_back(std::move(menu));
    }
    // Without one of them, methods would change the items of another one.
    if (stored && error == 0)
      bar = Counted<UserMenuBar>(new UserMenuBar(number, stored->hasEditMenu, std::move(menus)));
  }
  gLoading.Give();
  return bar;
}

UserMenuBar::UserMenuBar(int16_t number, bool hasEditMenu, std::vector<Counted<UserMenu>> menus)
    : fNumber(number), fHasEditMenu(hasEditMenu), fMenus(std::move(menus)) {
  gBars.push_back(this);
}

UserMenuBar::~UserMenuBar() { std::erase(gBars, this); }

bool UserMenuBar::Has(const UserMenu& menu) const {
  return std::ranges::any_of(fMenus, [&](const auto& own) { return own.get() == &menu; });
}

}  // namespace zv
