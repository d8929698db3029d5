#include "forms/runtime/userenv/application_mode.h"

#include <utility>

#include "forms/runtime/userenv/custom_menus.h"
#include "forms/runtime/userenv/user_window.h"
#include "lang/interp/scheduler/window_table.h"
#include "shell/app_window.h"
#include "shell/environment.h"
#include "shell/handler_processes.h"
#include "shell/session.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {

bool EnterApplicationMode() {
  constexpr int16_t kWindowTitles = 33, kCustomMenusTitle = 8;
  SetWindowTitleText(gMainWindow, GetIndexedString(kWindowTitles, kCustomMenusTitle));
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
