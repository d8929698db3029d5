#include "app/application_process.h"

#include <tuple>

#include "app/splash_window.h"
#include "forms/runtime/userenv/user_environment.h"
#include "forms/runtime/userenv/user_list.h"
#include "forms/runtime/userenv/user_window.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/connect_flow.h"
#include "net/link/request_link.h"
#include "shell/guest_windows.h"
#include "shell/handler_processes.h"
#include "shell/menu_bar.h"
#include "shell/printing/print_job.h"
#include "shell/session.h"

namespace zv {
namespace {

// What the methods of the start show has a window behind it, if the settings want that.
void PrepareMainWindow() {
  ShowMainWindowBackground();
  IsMainWindowKeptInView() ? ZoomUserWindowToScreen() : FitUserWindowToScreen();
}

// The server then expects the client to go.
void SayGoodbye() {
  ByteWriter body;
  body.U16(1);
  std::ignore = sendxrequest(req_hello, body.View());  // it goes in any case
}

}  // namespace

void ApplicationProcess() {
  CurrentTaskUser()->currentWindow = gMainWindow;
  SetWindowEntryValue(gMainWindow, gProcesses.Current());
  gProcesses.Yield();
  CloseSplashWindow();
  if (OpenDatabaseInteractive()) {
    PrepareMainWindow();
    ResetTablesForUserMode();
    SetCurrentProcessMenuBar({});
    OfferEditMenu();
    {
      const PrintingOfMethod printing;
      RunStartupMethods();
      FinishPrintJob();  // which a method need not do
    }
    UserEnvironmentRun();
    SayGoodbye();
  }
  SetCurrentProcessMenuBar({});
  QuitSession();
  // Others use its connection until they have ended, and plug-ins close their windows in here.
  constexpr int32_t kPause = 2;
  while (!gSession.mayProcessEnd) {
    gGuestWindows.Idle();
    gProcesses.Delay(gProcesses.Current(), kPause);
    gProcesses.Yield();
  }
}

}  // namespace zv
