/*
 * Connects the shell to the rooms below it, which call up through the function members of host
 * objects such as gProcessHost and gWindowHost. InstallShell fills these members and calls the
 * installers of the shell's other parts; the functions it stores run later, when somebody calls
 * the hooks. The window of a process takes two of them: OpenProcessWindow creates it far from the
 * screen and keeps it in the TaskUser, and ShowOwnWindow finds it there and brings it into view.
 */
#include "shell/install_shell.h"

#include "data/structure/design_process.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_painter.h"
#include "lang/interp/process/resource_files.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/database_steps.h"
#include "net/link/link_host.h"
#include "net/link/registered_client.h"
#include "platform/draw/draw_types.h"
#include "shell/app_window.h"
#include "shell/application_menus.h"
#include "shell/base/locations.h"
#include "shell/connect_dialog.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/event_handlers.h"
#include "shell/handler_processes.h"
#include "shell/menu_bar.h"
#include "shell/menus/database_menus.h"
#include "shell/preferences/program_pages.h"
#include "shell/progress.h"
#include "shell/session.h"
#include "shell/system_alerts.h"
#include "shell/tip_window.h"
#include "shell/tool_bar.h"
#include "shell/windows_menu.h"
#include "toolbox/controls/spelling/speller.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {

namespace {

void SetListColors(int32_t text, int32_t background) {
  SetObjectColoursForKind(text, background, kKindScrollArea, 0, false);
}

// The cast checks nothing: it rests on having asked for the type "PICT".
PicHandle GetStructurePicture(int16_t number) {
  return reinterpret_cast<PicHandle>(gStructure.GetResource("PICT"_4, number));
}

// For what methods of the running process show. It lies far from the screen until then.
constexpr int16_t kOutOfSight = -10000;

// Leaves the new window in the user's currentWindow, where ShowOwnWindow looks for it. A process
// without a TaskUser gets none.
void OpenProcessWindow() {
  constexpr int16_t kZoomableDocument = 8;
  constexpr int kStepRight = 10, kStepDown = 20;  // so that each process has a place of its own
  TaskUser* user = CurrentTaskUser();
  if (!user) return;
  Rect content{50, 50, 250, 400};
  // Process 2 stands at the base place and the later ones step away from it. For process 5 the
  // left edge is 50 + 3 * 10 - 10000 = -9920.
  OffsetRect(&content, (user->number - 2) * kStepRight + kOutOfSight,
             (user->number - 2) * kStepDown + gWindowHost.ToolBarHeight() + kOutOfSight);
  user->currentWindow = CreateAppWindow(
      {.content = content, .title = user->name, .type = kZoomableDocument, .keepOnScreen = false});
  // The flag is set while the window is not shown; ShowOwnWindow sets it to the opposite of its
  // argument.
  SetWindowEntryFlag(user->currentWindow, true);
}

void ShowOwnWindow(bool show) {
  const TaskUser* user = CurrentTaskUser();
  const WindowRef window = user ? user->currentWindow : nullptr;
  if (!window) return;
  const Rect content = GetWindowGlobalBounds(window);
  // Half the distance tells a window that still lies out of sight from one that has been moved in.
  // A left edge of -9920 becomes 80, which fails this test next time, so the window is brought in
  // once and then stays where the user puts it.
  if (content.left < kOutOfSight / 2)
    MoveWindow(window, static_cast<int16_t>(content.left - kOutOfSight),
               static_cast<int16_t>(content.top - kOutOfSight), false);
  show ? ShowProcessWindow(window) : HideProcessWindow(window);
  SetWindowEntryFlag(window, !show);
}

// Answers an empty text when the folder or its path can't be had.
std::string GetPersonalDictionaryFolder() {
  VText path;
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kPreferencesFolder, true);
  if (!folder || !folder->GetItem().GetPosixPath(path)) return {};
  return std::string(ByteView(path, kUtf8CharSet));
}

void SetWindowColours() { SetPortColors({InterfaceColors().face, InterfaceColors().text}); }

}  // namespace

void InstallShell() {
  // A bar of the kind kEmpty: a new process has no menus until some are inserted or it gets
  // another bar.
  gProcessHost.NewMenuBar = [] { return Counted<ProcessMenuBar>(new VZvMenuBar); };
  gProcessHost.CloseContext = CloseProcessContext;
  gProcessHost.PrepareWindow = InstallWindowEventHandlers;
  gProcessHost.SendWindowEvent = SendWindowEvent;
  // The tool bar is refreshed after each event, the Windows menu just after an activation, when
  // another window may have come to the front.
  gProcessHost.AfterEventWait = [](const EventRecord& event) {
    const bool isOtherInFront = event.what == kActivateEvent;
    UpdateDesignWindowVisibility(isOtherInFront);
    if (isOtherInFront) UpdateWindowsMenu();
    RefreshToolBar();
  };
  // Read at each call and not once here, so that a main window created or replaced later counts.
  gProcessHost.MainWindow = [] { return gMainWindow; };
  gProcessHost.CloseHelpTip = CloseTip;
  gSpellerHost.GetPersonalFolder = GetPersonalDictionaryFolder;
  AtDatabaseClose(kCloseSpelling, [](bool) { CloseSpeller(); });
  gDesignHost.ShowTipWindow = [](PView text, const Rect& local) { ShowTipBeside(text, local); };

  gWindowHost.SetTitle = SetWindowTitleText;
  gWindowHost.SetMenuBar = SwitchMenuBar;
  gWindowHost.FrontWindow = GetFrontUserWindow;
  gWindowHost.ShowsTableTitles = [] { return gUserEnvironmentIsOn && !InProgramDialog(); };
  gWindowHost.SetLookColours = SetWindowColours;

  gListServices.SetColors = SetListColors;
  gListServices.DrawDisabled = EraseWithFormBackground;
  gListServices.StructurePicture = GetStructurePicture;
  gListServices.UseStructureResources = UseStructureResFile;
  gListServices.Invalidate = InvalProcessWindowRect;
  gStructureHost.IsDesignProcess = IsDesignProcess;

  InstallSession();
  InstallDialogs();
  InstallProgress();
  InstallToolBar();
  InstallDatabaseMenus();
  InstallPreferencePages();
  InstallSystemAlerts();
  InstallConnectDialog();

  gLinkHost.IsShuttingDown = [] { return gSession.isShuttingDown; };
  gLinkHost.ReopenDatabase = ReopenSession;
  gLinkHost.OpenProcessWindow = OpenProcessWindow;
  // Has the name of the function that ShowOwnWindow calls, but takes a flag instead of a window:
  // the window is that of the running process.
  gLinkHost.ShowProcessWindow = ShowOwnWindow;
  gRegisteredClientHost.CloseWhatIsLeft = CloseWhatOthersLeft;
}

}  // namespace zv
