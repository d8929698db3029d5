/*
 * Keeps for each process the database menus it shows: those of its main bar and, behind them,
 * those a form has added. Bars are loaded through UserMenuBar and held by counted references,
 * while a VZvMenuBar shows their menus together with the program's own. ChangeMenuBar builds a
 * whole new bar, whereas InstallUserMenuBar only adds to the one that is shown or takes away from
 * it. The lookups then number main and added menus as one row. Loading may yield, so what belongs
 * to the process is fetched after it.
 */
#include "shell/menus/database_menus.h"

#include <algorithm>
#include <map>

#include "lang/interp/scheduler/process_table.h"
#include "net/link/menu_bar_load.h"
#include "resources/shell/menus.h"
#include "shell/application_menus.h"
#include "shell/environment.h"
#include "shell/menu_bar.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// The references keep the menus alive while they are shown, so a menu must leave the shown bar
// before the last one goes.
struct ProcessMenus {
  Counted<UserMenuBar> main, added;
  int32_t choice = 0;
};
std::map<ProcessNumber, ProcessMenus> gProcessMenus;

const ProcessMenus& MenusOf(ProcessNumber process) {
  // Reading makes no entry in the map: an unknown process gets this shared empty record.
  static const ProcessMenus none;
  const auto found = gProcessMenus.find(process);
  return found == gProcessMenus.end() ? none : found->second;
}

VZvMenuBar* BarOf(ProcessNumber process) {
  return static_cast<VZvMenuBar*>(GetProcessMenuBar(process));
}

// A database brings its own File menu along, and the program's Edit menu comes behind it.
bool IsFileMenu(const UserMenu& menu) {
  Str255 title;
  return AreTextsEqual(PView(GetMenuTitle(menu.Menu(), title)),
                       GetIndexedString(kFileMenuText).View());
}

void InsertProgramMenu(VZvMenuBar& bar, int16_t id) {
  if (const MenuRef menu = GetApplicationMenu(id)) bar.InsertMenu(menu, 0);
}

void InsertMainMenus(VZvMenuBar& bar, const UserMenuBar& own) {
  const auto& menus = own.Menus();
  const bool wantsEdit = !own.HasEditMenu();
  // With File, Special the bar becomes File, Edit, Special; with Special alone it becomes Edit,
  // Special. If the bar has no menus, Edit is still added.
  const bool editIsSecond = !menus.empty() && IsFileMenu(*menus.front());
  if (wantsEdit && !editIsSecond) InsertProgramMenu(bar, kPlainEditMenuId);
  for (size_t i = 0; i < menus.size() && i < kMostProcessMenus; ++i) {
    bar.InsertMenu(menus[i]->Menu(), 0);
    if (i == 0 && wantsEdit && editIsSecond) InsertProgramMenu(bar, kPlainEditMenuId);
  }
}

bool HasItemFor(const UserMenuBar& bar, CommandSlot slot) {
  // Hidden items count too. They must, since UserMenu hides Quit and Preferences in the menu they
  // were stored in.
  for (const auto& menu : bar.Menus())
    for (const MenuItemRecord& item : menu->Items())
      if (item.action == slot) return true;
  return false;
}

void RemoveAddedMenus(ProcessMenus& own, VZvMenuBar* bar) {
  // Taken out of the record first, but held here so that the menus outlive their removal from the
  // bar. A menu that also belongs to the main bar stays, as both share the same one.
  const Counted<UserMenuBar> added = std::exchange(own.added, {});
  if (!added || !bar) return;
  for (const auto& menu : added->Menus())
    if (!own.main || !own.main->Has(*menu)) bar->DeleteMenu(menu->MenuId());
}

size_t CountMenus(const Counted<UserMenuBar>& bar) { return bar ? bar->Menus().size() : 0; }

}  // namespace

OSErr ChangeMenuBar(int16_t bar, bool resetsItems, ProcessNumber process) {
  LoadMenuBars();  // others may have changed them
  OSErr error;
  const Counted<UserMenuBar> loaded = UserMenuBar::Load(bar, error);  // may yield
  // The process may have ended during the load, and an entry made for it now would stay behind. On
  // an error nothing has been changed yet.
  if (error != 0 || !IsProcessInUse(process)) return error;
  ProcessMenus& own = gProcessMenus[process];
  RemoveAddedMenus(own, BarOf(process));
  const Counted<UserMenuBar> before = std::exchange(own.main, loaded);  // goes when it is hidden

  const auto shown = MakeCounted<VZvMenuBar>();
  InsertProgramMenu(*shown, kAppleMenuId);
  if (loaded) {
    // Menus already in memory are shared and may carry changes made by methods; rebuilding them
    // brings back the stored items.
    if (resetsItems)
      for (const auto& menu : loaded->Menus()) menu->RebuildMenuItems();
    InsertMainMenus(*shown, *loaded);
  }
  // Quit and Preferences can be chosen only if the database's bar has an item for them.
  shown->EnableQuit(loaded && HasItemFor(*loaded, kQuitSlot));
  shown->EnablePreferences(loaded && HasItemFor(*loaded, kPreferencesSlot));
  SetProcessMenuBar(process, Counted<ProcessMenuBar>::Share(shown.get()));
  InvalMenuBar();
  return 0;
}

int16_t GetMenuBarNumber(ProcessNumber process) {
  const ProcessMenus& own = MenusOf(process);
  return own.main ? own.main->Number() : int16_t{0};
}

void InstallUserMenuBar(int16_t bar) {
  const ProcessNumber process = gProcesses.Current();
  // The form's bar is there already; this also covers 0 when nothing was added.
  if ((MenusOf(process).added ? MenusOf(process).added->Number() : 0) == bar) return;
  OSErr error;  // the form shows without them
  const Counted<UserMenuBar> loaded = UserMenuBar::Load(bar, error);
  VZvMenuBar* shown = BarOf(process);
  ProcessMenus& own = gProcessMenus[process];
  RemoveAddedMenus(own, shown);
  // The whole bar is kept, also menus that the main bar shows already and that aren't inserted
  // again. That is why IsMenuOfForm knows them.
  own.added = loaded;
  if (loaded && shown) {
    for (const auto& menu : loaded->Menus())
      if (!own.main || !own.main->Has(*menu)) shown->InsertMenu(menu->Menu(), 0);
  }
  ProcInvalMenuBar();
}

void RemoveProcessMenuBars() {
  const auto found = gProcessMenus.find(gProcesses.Current());
  if (found == gProcessMenus.end()) return;
  ProcessMenus& own = found->second;
  VZvMenuBar* shown = BarOf(gProcesses.Current());
  RemoveAddedMenus(own, shown);
  // Holds the menus until they are deleted from the shown bar. The entry itself stays, and with it
  // the choice.
  const Counted<UserMenuBar> main = std::exchange(own.main, {});
  if (!main || !shown) return;
  for (const auto& menu : main->Menus()) shown->DeleteMenu(menu->MenuId());
  ProcInvalMenuBar();
}

UserMenu* GetProcessMenu(int16_t position, ProcessNumber process) {
  const ProcessMenus& own = MenusOf(process);
  const auto index = static_cast<size_t>(position - 1);
  const size_t inMain = CountMenus(own.main);
  // For position 0 the index above has wrapped round, so this test must come before its use. With
  // 3 main and 2 added menus, position 4 is the first added one, 5 the second, and 6 gives null.
  if (position < 1 || position > kMostProcessMenus) return nullptr;
  if (index < inMain) return own.main->Menus()[index].get();
  return index - inMain < CountMenus(own.added) ? own.added->Menus()[index - inMain].get()
                                                : nullptr;
}

int16_t CountMainMenus(ProcessNumber process) {
  return static_cast<int16_t>(CountMenus(MenusOf(process).main));
}

bool IsMenuOfForm(int16_t menuId) {
  const Counted<UserMenuBar>& added = MenusOf(gProcesses.Current()).added;
  return added && std::ranges::any_of(added->Menus(), [menuId](const auto& menu) {
           return menu->MenuId() == menuId;
         });
}

int16_t GetUserMenuIndexFromID(int32_t menu, ProcessNumber process) {
  constexpr int32_t kLastPosition = 100, kLastAddedMenu = 2147;
  // With 3 main menus, 2050 becomes 2050 - 2049 + 1 + 3 = 5, the second added menu. Numbers from 0
  // to 100 are positions and all others are ids; those given out by the menu cache start at 2500
  // and so don't collide.
  if (menu >= kFirstAddedMenu && menu <= kLastAddedMenu) {
    menu = menu - kFirstAddedMenu + 1 + CountMainMenus(process);
  } else if (menu < 0 || menu > kLastPosition) {
    for (int16_t position = 1; const UserMenu* own = GetProcessMenu(position, process); ++position)
      if (own->MenuId() == menu) return position;
    return 0;
  }
  const auto position = static_cast<int16_t>(menu);
  return GetProcessMenu(position, process) ? position : int16_t{0};
}

std::optional<MenuItemRecord> FindUserMenuItem(int32_t command) {
  const UserMenu* menu = nullptr;
  for (int16_t position = 1; const UserMenu* own = GetProcessMenu(position); ++position)
    if (own->MenuId() == MenuOfCommand(command)) menu = own;
  // Takes both kinds of item number, a position in the menu or kIndexBase + index. ReadItem then
  // asks for the record as it is stored now.
  const int16_t index =
      menu ? menu->GetMenuItemIndexFromPosition(ItemOfCommand(command)) : int16_t{0};
  return index > 0 ? std::optional(menu->ReadItem(index)) : std::nullopt;
}

int32_t GetProcessMenuChoice() { return gProcessMenus[gProcesses.Current()].choice; }

// Choices may nest: each puts back the one before it. Both ends go by the running process, so the
// object has to end in the process that made it.
StMenuChoice::StMenuChoice(int32_t command)
    : fBefore(std::exchange(gProcessMenus[gProcesses.Current()].choice, command)) {}

StMenuChoice::~StMenuChoice() { gProcessMenus[gProcesses.Current()].choice = fBefore; }

void ForEachUserMenuItem(const std::function<bool(UserMenu& menu, int16_t index)>& visit) {
  // In these cases the program's own commands serve, and the database's menus are left out.
  if (IsDesignProcess() || (IsApplicationProcess() && gUserEnvironmentIsOn)) return;
  for (int16_t position = 1; UserMenu* menu = GetProcessMenu(position); ++position)
    for (int16_t index = 1; index <= std::ssize(menu->Items()); ++index)
      if (visit(*menu, index)) return;
}

void InstallDatabaseMenus() {
  // Erasing the entry lets go of the menus, and a later process with the same number starts with
  // none.
  AtProcessEnd(kReleaseListsStep, [](ProcessNumber process) { gProcessMenus.erase(process); });
}

}  // namespace zv
