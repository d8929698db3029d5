#include "forms/runtime/userenv/application_mode.h"

#include <utility>

#include "forms/runtime/userenv/custom_menus.h"
#include "forms/runtime/userenv/user_window.h"
#include "lang/interp/scheduler/window_table.h"
#include "resources/forms/user/user_environment.h"
#include "shell/app_window.h"
#include "shell/environment.h"
#include "shell/handler_processes.h"
#include "shell/session.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {

bool EnterApplicationMode() {
  SetWindowTitleText(gMainWindow, GetIndexedString(kCustomMenusText));
  const WindowUpdateCallback drawing = GetOrRegisterWindow(gMainWindow)->update;
  const bool isParked = !IsMainWindowKeptInView();
  if (isParked) ParkUserWindow();
  ShowMainWindowBackground();

  const bool wasOn = std::exchange(gUserEnvironmentIsOn, false);
  BeginUserRun();  // what methods set there holds until he leaves the menus
  const bool quits = !RunApplicationMode();
  const bool staysOpen = !quits && !gSession.quitRequested;
  if (staysOpen) EndUserRun();  // else it ends with the process, whose server may be lost
  gUserEnvironmentIsOn = wasOn;

  GetWindowEntryCallbacks(gMainWindow, drawing);
  if (isParked && staysOpen) UnparkUserWindow();
  return !quits;
}

}  // namespace zv
