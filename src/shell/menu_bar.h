// Each process has a menu bar of its own. The screen shows that of the process in front; what
// another process changes in its menus shows once it comes there.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "lang/interp/scheduler/process_host.h"
#include "platform/ui/ui_menus.h"

namespace zv {

// Menus that the shell itself works with.
constexpr int16_t kAppleMenuId = 1, kWindowsMenuId = 1601;
constexpr int16_t kDesignEditMenuId = 1500, kUserEditMenuId = 1701, kPlainEditMenuId = 1704;
constexpr bool IsEditMenu(int16_t id) {
  return id == kDesignEditMenuId || id == kUserEditMenuId || id == kPlainEditMenuId;
}

class VZvMenuBar final : public ProcessMenuBar {
 public:
  enum Kind {
    kEmpty,
    kCopy,     // of the bar on the screen, with the same menus
    kCurrent,  // that bar itself
  };
  explicit VZvMenuBar(Kind kind = kEmpty);
  ~VZvMenuBar() override;

  void Install() override;

  // Both stand in the application's menu and follow the bar on the screen. The functions that
  // change them answer how it was before.
  bool EnableQuit(bool enable) { return Enable(fQuit, enable); }
  bool EnablePreferences(bool enable) { return Enable(fPreferences, enable); }
  bool IsQuitEnabled() const { return IsEnabled(fQuit); }
  bool IsPreferencesEnabled() const { return IsEnabled(fPreferences); }

  // As the functions of the platform do with the bar on the screen. In front of a menu that isn't
  // in the bar nothing is inserted.
  void InsertMenu(MenuRef menu, int16_t beforeId);
  MenuRef GetMenuHandle(int16_t id) const;
  void DeleteMenu(int16_t id);
  MenuRef GetSubmenu(int16_t position) const;  // of the bar, from 1; null: there is none
  void ShowMenu(int16_t position, bool shows);

  // For the time of a modal dialog. Both answer what they disabled; what was disabled before is not
  // among it, so that a dialog in front of another one leaves the menus as it found them. Processes
  // share menus: they are disabled while this bar is on the screen.
  struct DimmedItem {
    MenuRef menu;
    int16_t item;  // 0: the menu itself
    bool operator==(const DimmedItem&) const = default;
  };
  struct DimmedItems {
    Counted<VZvMenuBar> bar;
    std::vector<DimmedItem> items;
  };
  DimmedItems DisableForDialog(int16_t keptMenu);
  DimmedItems DisableWhileFormIsOpen();       // keeps the menus Edit and Window
  DimmedItems DisableDesignMenusForDialog();  // keeps the Edit menu of the design environment
  static void RestoreAfterDialog(const DimmedItems& dimmed);
  void RestoreAll();  // behind a process whose dialogs were never left

 private:
  DimmedItems DisableAllMenusExcept(std::initializer_list<int16_t> ids);
  bool IsDimmed(const DimmedItem& item) const;
  void ShowDimming(bool show) const;

  struct StandardCommand {
    uint32_t id;
    char key;
    bool isEnabled = true;
  };
  bool IsInstalled() const;
  bool Enable(StandardCommand& command, bool enable);
  bool IsEnabled(const StandardCommand& command) const;

  std::vector<DimmedItem> fDimmed;
  MenuRef fRoot = nullptr;  // whose submenus are the menus of the bar; a reference of ours
  StandardCommand fQuit{kQuitCommand, 'Q'}, fPreferences{kPreferencesCommand, ','};
};

VZvMenuBar* GetCurrentMenuBar();  // of the running process; null in the main program
void SetCurrentProcessMenuBar(Counted<VZvMenuBar> bar);  // none: an empty one

// The platform's functions for whoever runs: on the screen when its process is in front, else on
// its own bar.
void ProcInsertMenu(MenuRef menu, int16_t beforeId);
void ProcDeleteMenu(int16_t id);
MenuRef ProcGetMenuHandle(int16_t id);
void ProcInvalMenuBar();
void ProcDrawMenuBar();
void ProcHiliteMenu(int16_t id);

// For the whole screen. The user gets the bar back at the latest when the process ends.
void ProcHideMenuBar();
void ProcShowMenuBar();
void ShowMenuBarHiddenBy(ProcessNumber process);

}  // namespace zv
