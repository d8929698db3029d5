#include "app/application_process.h"

#include "app/splash_window.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_events.h"
#include "net/link/connect_flow.h"
#include "net/link/database_open.h"
#include "net/link/request_link.h"
#include "platform/ui_events.h"
#include "platform/ui_windows.h"
#include "shell/application_menus.h"
#include "shell/environment.h"
#include "shell/menu_commands.h"
#include "shell/session.h"
#include "toolbox/core/window_help.h"

namespace zv {
namespace {

int32_t ChosenCommand(const EventRecord& event) {
  int32_t choice = 0;
  if (event.what == kMouseDown) {
    WindowRef window;
    return FindWindow(event.where, &window) == kInMenuBar ? DoMenuSelect(event) : 0;
  }
  if (event.what == kKeyDown && (event.modifiers & kCommandModifier)) choice = MenuEvent(&event);
  return choice;
}

bool IsQuit(const EventRecord& event) {
  return event.what == kProcessMessage && event.message == kQuitMessage;
}

// Until the user quits.
void LetUserWork() {
  constexpr int32_t kIdleTicks = 10;
  gUserEnvironmentIsOn = true;
  SwitchMenuBar(kStandardBar);
  while (!gSession.quitRequested && !gProcesses.MustStop()) {
    EventRecord event;
    if (!ProcGetNextEvent(kEveryEvent, event, kIdleTicks)) continue;
    if (IsQuit(event)) break;
    if (ChosenCommand(event) != 0) ProcHiliteMenu(0);
  }
  gUserEnvironmentIsOn = false;
}

// The server then expects the client to go.
void SayGoodbye() {
  ByteWriter body;
  body.U16(1);
  sendxrequest(req_hello, body.View());
}

}  // namespace

void ApplicationProcess() {
  CurrentTaskUser()->currentWindow = gMainWindow;
  gProcesses.Yield();
  CloseSplashWindow();
  if (OpenDatabaseInteractive()) {
    RunStartupMethods();
    LetUserWork();
    SayGoodbye();
  }
  SetCurrentProcessMenuBar({});
  QuitSession();
  // Others use its connection until they have ended.
  while (!gSession.mayProcessEnd) gProcesses.Yield();
}

}  // namespace zv
