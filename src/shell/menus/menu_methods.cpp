/*
 * Decides whether the user may choose an item of a database menu, and starts its method in a new
 * process. Each function builds on the one before it, so a refusal ends the matter before any
 * process is made.
 */
#include "shell/menus/menu_methods.h"

#include "lang/interp/process/process_start.h"
#include "net/link/user_host.h"
#include "shell/handler_processes.h"
#include "shell/menu_commands.h"
#include "users/access/access_tests.h"

namespace zv {

bool MayChooseMenuItem(const MenuItemRecord& item) {
  // An item that runs a method is not free here, not even for an administrator: the group decides.
  const bool isFree =
      item.method.IsEmpty() && (item.action == kQuitSlot || gUserHost.IsAdministrator());
  if (isFree || gUserHost.BelongsToGroup(item.accessGroup)) return true;
  ShowNoMenuAccessAlert();
  return false;
}

int16_t FindMethodOfMenuItem(const MenuItemRecord& item) {
  if (!MayChooseMenuItem(item)) return 0;
  const int16_t method = FindChosenMethod(item.method);
  return method != 0 && MayUserRunMethod(method) ? method : int16_t{0};
}

void StartMethodOfMenuItem(const MenuItemRecord& item) {
  constexpr int16_t kMenuProcessStack = 4;
  if (const int16_t method = FindMethodOfMenuItem(item)) {
    StartMethodProcess({.method = method,
                        .name = NextProcessName("ML_"),
                        .kind = kUserProcess,
                        .stackBytes = GetProcessStackSize(kMenuProcessStack)});
  }
}

}  // namespace zv
