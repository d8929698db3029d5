#include "shell/menus/menu_methods.h"

#include "lang/interp/process/process_start.h"
#include "net/link/user_host.h"
#include "shell/handler_processes.h"
#include "users/access/access_tests.h"

namespace zv {

int16_t FindMethodOfMenuItem(const MenuItemRecord& item) {
  if (!gUserHost.BelongsToGroup(item.accessGroup)) {
    ShowNoMenuAccessAlert();
    return 0;
  }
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
