#include "shell/install_shell.h"

#include "data/structure/hooks.h"
#include "lang/interp/scheduler/hooks.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/hooks.h"
#include "shell/app_window.h"
#include "shell/application_menus.h"
#include "shell/connect_dialog.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/event_handlers.h"
#include "shell/menu_bar.h"
#include "shell/session.h"
#include "shell/system_alerts.h"
#include "toolbox/core/colours.h"
#include "toolbox/core/hooks.h"
#include "toolbox/views/lists/hooks.h"

namespace zv {

namespace {

// Colours that are left to the look: black on white, as lists have everywhere.
void SetListColors(int32_t text, int32_t background) {
  const bool areOwn = text >= 0 && background >= 0;
  SetPortColors(areOwn ? PortColors{LongToRGB(background), LongToRGB(text)}
                       : PortColors{kWhiteRGB, kBlackRGB});
}

}  // namespace

void InstallShell() {
  gProcessHost.NewMenuBar = [] { return Counted<ProcessMenuBar>(new VZvMenuBar); };
  gProcessHost.CloseContext = CloseProcessContext;
  gProcessHost.PrepareWindow = InstallWindowEventHandlers;
  gProcessHost.SendWindowEvent = SendWindowEvent;
  gProcessHost.MainWindow = [] { return gMainWindow; };

  gWindowHost.SetTitle = SetWindowTitleText;
  gWindowHost.SetMenuBar = SwitchMenuBar;

  gListServices.SetColors = SetListColors;
  gListServices.Invalidate = InvalProcessWindowRect;
  gStructureHost.IsDesignProcess = IsDesignProcess;

  InstallSession();
  InstallDialogs();
  InstallSystemAlerts();
  InstallConnectDialog();

  gLinkHost.IsShuttingDown = [] { return gSession.isShuttingDown; };
  gLinkHost.ReopenDatabase = ReopenSession;
}

}  // namespace zv
