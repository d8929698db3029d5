#include "forms/runtime/userenv/application_mode.h"

#include <utility>

#include "forms/runtime/userenv/custom_menus.h"
#include "forms/runtime/userenv/user_window.h"
#include "lang/interp/scheduler/window_table.h"
#include "shell/app_window.h"
#include "shell/environment.h"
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
  const bool quits = !RunApplicationMode();
  gUserEnvironmentIsOn = wasOn;

  GetWindowEntryCallbacks(gMainWindow, drawing);
  if (isParked && !quits && !gSession.quitRequested) UnparkUserWindow();
  return !quits;
}

}  // namespace zv
