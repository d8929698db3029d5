/*
 * Gives each process a menu tree of its own and puts one of them on the screen with Install. Bars
 * can share menus, so what a dialog disables is noted in the bar's fDimmed and applied to the
 * menus while that bar is shown; gShownBar tells whose notes are in force. The Proc functions at
 * the end choose between the screen and the process's own tree by OwnsScreenMenuBar.
 */
#include "shell/menu_bar.h"

#include <algorithm>

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {
namespace {

// Whatever the kind, the caller gets a reference that it must release, as the destructor of the
// bar does. For a copy, the one to the current root is given back here.
MenuRef NewRoot(VZvMenuBar::Kind kind) {
  if (kind == VZvMenuBar::kEmpty) return NewMenu(0, PStr<1>());
  const MenuRef current = AcquireRootMenu();
  if (kind == VZvMenuBar::kCurrent) return current;
  MenuRef copy = nullptr;
  DuplicateMenu(current, &copy);
  ReleaseMenu(current);
  return copy;
}

// The bar is that of the screen while this lives.
class StRootMenu {
 public:
  explicit StRootMenu(MenuRef root) : fBefore(AcquireRootMenu()) { SetRootMenu(root); }
  ~StRootMenu() {
    // The old root goes back first and is released afterwards: until then our reference keeps it
    // alive.
    SetRootMenu(fBefore);
    ReleaseMenu(fBefore);
  }
  StRootMenu(const StRootMenu&) = delete;
  StRootMenu& operator=(const StRootMenu&) = delete;

 private:
  MenuRef fBefore;
};

MenuRef SubmenuOf(MenuRef menu, int16_t item) {
  MenuRef submenu = nullptr;
  GetMenuItemHierarchicalMenu(menu, item, &submenu);
  return submenu;
}

struct MenuPlace {
  MenuRef parent = nullptr;
  int16_t item = 0;
};

// Where the menu hangs below this one; no parent: nowhere.
MenuPlace FindBelow(MenuRef menu, int16_t id) {
  // Goes from the last item to the first and into each submenu before the next item. It answers
  // the parent and not the menu found, because DeleteMenu has to detach it there.
  for (auto item = static_cast<int16_t>(CountMenuItems(menu)); item > 0; --item) {
    const MenuRef submenu = SubmenuOf(menu, item);
    if (!submenu) continue;
    if (GetMenuID(submenu) == id) return {menu, item};
    if (const MenuPlace place = FindBelow(submenu, id); place.parent) return place;
  }
  return {};
}

// Whose dimming the menus show; null: none's.
VZvMenuBar* gShownBar = nullptr;

ProcessNumber gHidingProcess = 0;  // whoever has hidden the bar. 0: nobody

// The tool bar keeps its place below the menu bar.
void MoveToolBar() { PostProcessMessage(kApplicationProcessNumber, kFrontProcessChangedMessage); }

// The main program has no bar of its own and always works on the screen. So wherever this is
// false, GetCurrentMenuBar() is not null, which the Proc functions rely on.
bool OwnsScreenMenuBar() { return IsCurrentProcessFront() || !GetCurrentMenuBar(); }

}  // namespace

VZvMenuBar::VZvMenuBar(Kind kind) : fRoot(NewRoot(kind)) {}

// The dimming is lifted while the menus still exist: other bars may share them and would find them
// disabled for good.
VZvMenuBar::~VZvMenuBar() {
  if (gShownBar == this) {
    ShowDimming(false);
    gShownBar = nullptr;
  }
  if (fRoot) ReleaseMenu(fRoot);
}

// The old dimming must go before the new one comes. The other way round, a shared menu that both
// bars dim would end up enabled.
void VZvMenuBar::Install() {
  if (gShownBar) gShownBar->ShowDimming(false);
  gShownBar = this;
  ShowDimming(true);
  SetRootMenu(fRoot);
  for (const StandardCommand* command : {&fPreferences, &fQuit})
    (command->isEnabled ? EnableMenuCommand : DisableMenuCommand)(nullptr, command->id);
}

// Compares the roots, not gShownBar: a bar of the kind kCurrent shares its root with the screen
// and counts as installed without a call of Install.
bool VZvMenuBar::IsInstalled() const {
  const MenuRef current = AcquireRootMenu();
  if (current) ReleaseMenu(current);
  return current == fRoot;
}

bool VZvMenuBar::Enable(StandardCommand& command, bool enable) {
  const bool before = std::exchange(command.isEnabled, enable);
  // Off the screen the wish is just remembered; Install applies it later.
  if (!IsInstalled()) return before;

  const bool wasShown = IsMenuCommandEnabled(nullptr, command.id);
  MenuRef menu;
  uint16_t item;
  if (enable && GetIndMenuItemWithCommandID(nullptr, command.id, 1, &menu, &item) == 0)
    SetItemCmd(menu, static_cast<int16_t>(item), command.key);
  if (enable != wasShown) (enable ? EnableMenuCommand : DisableMenuCommand)(nullptr, command.id);
  return wasShown;
}

bool VZvMenuBar::IsEnabled(const StandardCommand& command) const {
  return IsInstalled() ? IsMenuCommandEnabled(nullptr, command.id) : command.isEnabled;
}

void VZvMenuBar::InsertMenu(MenuRef menu, int16_t beforeId) {
  if (beforeId > 0 && FindBelow(fRoot, beforeId).parent != fRoot) return;
  // The platform's function inserts into the root that is current, so ours takes its place for the
  // moment.
  const StRootMenu bar(fRoot);
  // Without the "zv::" the method would call itself without end.
  zv::InsertMenu(menu, beforeId);
}

MenuRef VZvMenuBar::GetMenuHandle(int16_t id) const {
  const MenuPlace place = FindBelow(fRoot, id);
  return place.parent ? SubmenuOf(place.parent, place.item) : nullptr;
}

// A menu of the bar goes with its title. Further down, the item stays and loses its submenu.
void VZvMenuBar::DeleteMenu(int16_t id) {
  const MenuPlace place = FindBelow(fRoot, id);
  if (!place.parent) return;
  if (place.parent == fRoot) {
    DeleteMenuItem(fRoot, place.item);
  } else {
    SetMenuItemHierarchicalMenu(place.parent, place.item, nullptr);
  }
}

MenuRef VZvMenuBar::GetSubmenu(int16_t position) const {
  return position > 0 && position <= CountMenuItems(fRoot) ? SubmenuOf(fRoot, position) : nullptr;
}

void VZvMenuBar::ShowMenu(int16_t position, bool shows) { ShowMenuItem(fRoot, position, shows); }

VZvMenuBar::DimmedItems VZvMenuBar::DisableForDialog(int16_t keptMenu) {
  return DisableAllMenusExcept({keptMenu});
}

VZvMenuBar::DimmedItems VZvMenuBar::DisableWhileFormIsOpen() {
  return DisableAllMenusExcept({kUserEditMenuId, kPlainEditMenuId, kWindowsMenuId});
}

VZvMenuBar::DimmedItems VZvMenuBar::DisableDesignMenusForDialog() {
  constexpr int16_t kFindMenuId = 151;
  return DisableAllMenusExcept({kDesignEditMenuId, kFindMenuId});
}

VZvMenuBar::DimmedItems VZvMenuBar::DisableAllMenusExcept(std::initializer_list<int16_t> ids) {
  // Holds a share in the bar, so that it still exists when the dialog gives this back.
  DimmedItems dimmed{.bar = Counted<VZvMenuBar>::Share(this)};
  for (int16_t position = 1; const MenuRef menu = GetSubmenu(position); ++position) {
    const int16_t id = GetMenuID(menu);
    if (std::ranges::find(ids, id) != ids.end()) continue;
    const int16_t item = id == kAppleMenuId ? 1 : 0;  // the others of that menu are the system's
    const DimmedItem place{menu, item};
    // A shared menu may look disabled merely because the bar on the screen dims it. For this bar
    // it counts as enabled.
    const bool isEnabled =
        IsMenuItemEnabled(menu, item) || (gShownBar && gShownBar->IsDimmed(place));
    // What an outer dialog has dimmed is left out. If it dimmed File and Edit, an inner one gets
    // neither, and both stay dimmed when the inner one closes.
    if (!isEnabled || IsDimmed(place)) continue;
    if (IsInstalled()) DisableMenuItem(menu, item);
    fDimmed.push_back(place);
    dimmed.items.push_back(place);
  }
  ProcInvalMenuBar();
  return dimmed;
}

void VZvMenuBar::RestoreAfterDialog(const DimmedItems& dimmed) {
  if (!dimmed.bar) return;
  for (const DimmedItem& place : dimmed.items) {
    // Also for a bar that is off the screen, or its next Install would dim the menu again.
    std::erase(dimmed.bar->fDimmed, place);
    if (dimmed.bar->IsInstalled() && IsValidMenu(place.menu))
      EnableMenuItem(place.menu, place.item);
  }
  ProcInvalMenuBar();
}

void VZvMenuBar::RestoreAll() {
  // Needs the list that the next line clears.
  if (gShownBar == this) ShowDimming(false);
  fDimmed.clear();
  EnablePreferences(true);
}

bool VZvMenuBar::IsDimmed(const DimmedItem& item) const {
  return std::ranges::count(fDimmed, item) > 0;
}

void VZvMenuBar::ShowDimming(bool show) const {
  for (const DimmedItem& place : fDimmed)
    if (IsValidMenu(place.menu)) (show ? DisableMenuItem : EnableMenuItem)(place.menu, place.item);
}

VZvMenuBar* GetCurrentMenuBar() {
  return static_cast<VZvMenuBar*>(GetProcessMenuBar(GetCurrentProcessNumber()));
}

void SetCurrentProcessMenuBar(Counted<VZvMenuBar> bar) {
  SetProcessMenuBar(GetCurrentProcessNumber(), Counted<ProcessMenuBar>::Share(bar.get()));
  // Read back instead of using the argument, since passing none gives the process an empty bar. A
  // process behind others waits for Install until it comes to the front.
  if (VZvMenuBar* own = GetCurrentMenuBar(); own && OwnsScreenMenuBar()) own->Install();
}

void ProcInsertMenu(MenuRef menu, int16_t beforeId) {
  OwnsScreenMenuBar() ? InsertMenu(menu, beforeId)
                      : GetCurrentMenuBar()->InsertMenu(menu, beforeId);
}

void ProcDeleteMenu(int16_t id) {
  OwnsScreenMenuBar() ? DeleteMenu(id) : GetCurrentMenuBar()->DeleteMenu(id);
}

MenuRef ProcGetMenuHandle(int16_t id) {
  return OwnsScreenMenuBar() ? GetMenuHandle(id) : GetCurrentMenuBar()->GetMenuHandle(id);
}

void ProcInvalMenuBar() {
  if (OwnsScreenMenuBar()) InvalMenuBar();
}

void ProcDrawMenuBar() {
  if (OwnsScreenMenuBar()) DrawMenuBar();
}

void ProcHiliteMenu(int16_t id) {
  if (OwnsScreenMenuBar()) HiliteMenu(id);
}

void ProcHideMenuBar() {
  // The last process to hide the bar is the one remembered. If process 3 hides it after process 5,
  // the end of 5 leaves it hidden.
  gHidingProcess = gProcesses.Current();
  HideMenuBar();
  MoveToolBar();
}

void ProcShowMenuBar() {
  gHidingProcess = 0;
  ShowMenuBar();
  MoveToolBar();
}

void ShowMenuBarHiddenBy(ProcessNumber process) {
  if (gHidingProcess == process) ProcShowMenuBar();
}

}  // namespace zv
