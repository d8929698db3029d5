// The menus that the database gives to a process: those of its menu bar, and behind them those of
// the bar that a form adds while it is shown. What a process has goes with it.
//
// A process that has none, or has ended, reads as one without menus.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "shell/menu_commands.h"
#include "shell/menus/menu_cache.h"
#include "toolbox/core/processes.h"

namespace zv {

// The process gets this bar in place of its menus; 0, or one that doesn't exist: none.
// `resetsItems`: also those of menus that are in memory already are as they are stored. Answers 0,
// or why the bar can't be read: then the process keeps what it has.
[[nodiscard]] OSErr ChangeMenuBar(int16_t bar, bool resetsItems,
                                  ProcessNumber process = gProcesses.Current());
int16_t GetMenuBarNumber(ProcessNumber process = gProcesses.Current());  // 0: none of the database
// Adds the menus of a form's bar; 0: only takes away those that were added before.
void InstallUserMenuBar(int16_t bar);
void RemoveProcessMenuBars();

// One of the process's menus, in the order in which they stand. Null: there is none.
constexpr int16_t kMostProcessMenus = 128;
UserMenu* GetProcessMenu(int16_t position, ProcessNumber process = gProcesses.Current());
// Before those that a form has added.
int16_t CountMainMenus(ProcessNumber process = gProcesses.Current());
bool IsMenuOfForm(int16_t menuId);  // which has added it, or would have if it weren't there already
// As methods name menus: by position, from 2049 on by position in the bar that a form added, or by
// id. 0: there is none.
constexpr int16_t kFirstAddedMenu = 2049;
int16_t GetUserMenuIndexFromID(int32_t menu, ProcessNumber process = gProcesses.Current());

// What stands behind the user's choice, see menu_commands.h. Nothing: no item of the database. May
// yield.
std::optional<MenuItemRecord> FindUserMenuItem(int32_t command);

// The command whose methods the running process runs. 0: none, or no item of the database.
int32_t GetProcessMenuChoice();
class StMenuChoice {  // while they run
 public:
  explicit StMenuChoice(int32_t command);
  ~StMenuChoice();
  StMenuChoice(const StMenuChoice&) = delete;
  StMenuChoice& operator=(const StMenuChoice&) = delete;

 private:
  const int32_t fBefore;
};

// All items of the running process's menus, hidden ones too. The index counts from 1. True ends the
// walk. In the user environment there are none.
void ForEachUserMenuItem(const std::function<bool(UserMenu& menu, int16_t index)>& visit);

void InstallDatabaseMenus();

}  // namespace zv
