#include "shell/install_shell.h"

#include "lang/interp/scheduler/hooks.h"
#include "net/link/hooks.h"
#include "shell/app_window.h"
#include "shell/application_menus.h"
#include "shell/connect_dialog.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/event_handlers.h"
#include "shell/menu_bar.h"
#include "shell/session.h"
#include "shell/system_alerts.h"
#include "toolbox/core/hooks.h"

namespace zv {

void InstallShell() {
  gProcessHost.NewMenuBar = [] { return Counted<ProcessMenuBar>(new VZvMenuBar); };
  gProcessHost.CloseContext = CloseProcessContext;
  gProcessHost.PrepareWindow = InstallWindowEventHandlers;
  gProcessHost.SendWindowEvent = SendWindowEvent;
  gProcessHost.MainWindow = [] { return gMainWindow; };

  gWindowHost.SetTitle = SetWindowTitleText;
  gWindowHost.SetMenuBar = SwitchMenuBar;

  InstallSession();
  InstallDialogs();
  InstallSystemAlerts();
  InstallConnectDialog();

  gLinkHost.IsShuttingDown = [] { return gSession.isShuttingDown; };
  gLinkHost.ReopenDatabase = ReopenSession;
}

}  // namespace zv
