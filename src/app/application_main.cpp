#include "app/application_main.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "app/apple_events.h"
#include "app/application_init.h"
#include "app/application_process.h"
#include "app/command_line.h"
#include "app/install.h"
#include "app/silent_server.h"
#include "app/splash_window.h"
#include "data/assets/icon_cache.h"
#include "design/intl/keyboard_mapping_file.h"
#include "forms/look/look_manager.h"
#include "forms/runtime/entry/open_entries.h"
#include "lang/interp/process/process_list.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_entry.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/tokens/command_syntax.h"
#include "net/components/component_table.h"
#include "net/crypto/crypto_bundle.h"
#include "net/link/connect_flow.h"
#include "net/link/database_steps.h"
#include "net/link/link_host.h"
#include "net/link/network_alert.h"
#include "net/link/server_session.h"
#include "platform/files/catalog.h"
#include "platform/files/process.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_modal.h"
#include "plugins/host_entry.h"
#include "resources/app/main_window.h"
#include "shell/app_window.h"
#include "shell/event_handlers.h"
#include "shell/session.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/startup.h"
#include "toolbox/core/string.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/core/window_host.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {
namespace {

CommandLineArgs gArguments;

// For the form that the user sees. Methods that show none look at no messages.
void RequestQuit() {
  if (!IsProcessInUse(kApplicationProcessNumber)) return QuitSession();
  const ProcessNumber front = GetFrontProcessNumber();
  ProcessNumber asked = ShowsForm(front) ? front : kApplicationProcessNumber;
  // Whoever asks what to do without the server holds up all others.
  if (!MayRun(asked)) asked = GetProcessOfWindow(GetFrontVisibleWindow());
  if (!GiveUpSilentServer(asked)) PostProcessMessage(asked, kQuitMessage);
}

// The process that noticed it ends at once; the main loop takes down the rest.
void QuitWithoutServer() {
  gSession.serverIsLost = true;
  QuitSession();
  const ProcessNumber process = GetCurrentProcessNumber();
  if (process == 0) return;
  CloseProcessContext(process);
  AbortCurrentProcess();
}

// Nobody is there to answer questions: the session ends in order, and what is being entered is
// lost.
void QuitOnInterrupt(int) {
  gIsUserGone = true;
  StopWaitingForServer();
  QuitSession();
}

void TakeSignals() {
  OnSignal(SIGPIPE, nullptr);
  for (const int signal : {SIGINT, SIGTERM}) OnSignal(signal, QuitOnInterrupt);
  // Desktops send it right behind SIGTERM, and terminals that close. "nohup" wants it ignored.
  struct sigaction hangUp = {};
  sigaction(SIGHUP, nullptr, &hangUp);
  if (hangUp.sa_handler != SIG_IGN) OnSignal(SIGHUP, QuitOnInterrupt);
}

// The window of the host tells which database it shows.
void ShowDatabaseName() {
  const VText name(gCurrentServer.name);
  HostSetTitle(std::string(std::string_view(ByteView(name, kUtf8CharSet))) + " - ZvClient");
}

// What only the program itself can do for its rooms.
void InstallApplication() {
  gSettings.applicationVersion = kVersion;
  gProcessHost.Quit = RequestQuit;
  gProcessHost.SplashWindow = GetSplashWindow;
  gWindowHost.CloseSplash = CloseSplashWindow;
  gLinkHost.QuitWithoutServer = QuitWithoutServer;
  AtDatabaseOpen(kReadDatabaseSettings, [] {
    SetSSLFilePaths();
    ShowDatabaseName();
    ApplyDatabaseLook();
    return true;
  });
  AtDatabaseClose(kCloseStructureFiles, [](bool) {
    UiHideLeftDialogs();
    HostSetTitle("ZvClient");
  });
  AtDatabaseOpen(kDropPrivileges, [] {
    SwitchUserAndGroup(gArguments);
    return true;
  });
}

void NoteStartupDocument() {
  FSRef document;
  if (gArguments.structurePath.empty()) return;
  // One that is missing keeps its path, for whoever tells of it.
  gStartupConnectionFile = VText(gArguments.structurePath);
  if (FSPathMakeRef(gArguments.structurePath, &document) == 0)
    FSRefToHFSPath(document, gStartupConnectionFile);
}

// It stays off the screen until the user environment brings it there.
void MakeMainWindow() {
  constexpr int16_t kZoomableDocument = 8, kOffScreen = -10000;
  constexpr int16_t kDatabaseIcon = 205;
  SetNextWindowProxyIcon(kDatabaseIcon);
  gMainWindow = CreateAppWindow({
      .content = {kOffScreen - 2, kOffScreen - 2, kOffScreen, kOffScreen},
      .title = GetIndexedString(kProgramNameText),
      .type = kZoomableDocument,
      .keepOnScreen = false,
      .show = true,
  });
  SetPortWindowPort(gMainWindow);
}

void StartApplicationProcess() {
  StartProcess({.main = ApplicationProcess,
                .name = GetIndexedString(kApplicationProcessText),
                .kind = kApplicationProcess});
}

// The next database starts without the ended processes of this one.
void DisposeGlobalObjectList() {
  DisposeProcessTables();
  ProcessUserList().clear();
}

// Answers whether another one follows.
bool RunSession() {
  gSession = {};
  InitScheduler();
  StartApplicationProcess();
  while (!gSession.quitRequested && LiveProcessCount() > 0) MainLoop();
  if (!gSession.isShuttingDown) ShutDownSession(!gSession.serverIsLost);
  while (gSession.isShuttingDown && LiveProcessCount() > 0) MainLoop();  // a process is at it
  DisposeGlobalObjectList();
  return gSession.reopenRequested;
}

void RunSessions() {
  if (gSession.quitRequested) return;  // while the program was starting
  while (RunSession()) {
    CloseProcessWindow(gMainWindow);
    MakeMainWindow();
  }
}

}  // namespace

int ApplicationMain(int count, const char* const* arguments) {
  gArguments = LookUpUserAndGroup({arguments, static_cast<size_t>(count)});
  int status;
  if (ParseCommandLine(gArguments, status)) return status;
  if (!HostStart()) return EXIT_FAILURE;
  TakeSignals();  // from the host, which would only ask the user to quit

  InstallProgram();
  InstallApplication();
  ToolboxInit(PluginCallback, LoadMappingFile());
  if (LoadByteSwapTemplates() != 0) {
    std::fputs("ByteSwap.txt is missing from the program's extensions.\n", stderr);
    return EXIT_FAILURE;
  }
  OpenSplashWindow();
  InitStartupDefaults();
  gCommandTips = OpenApplicationResourceFile();
  InstallApplicationEventHandlers();
  InstallAppleEventHandlers();
  NoteStartupDocument();
  HandleWaitingAppleEvents();
  InitApplication();
  MakeMainWindow();
  StartNetwork();
  WatchForSilentServer();
  if (CountNetworkComponents() > 0) RunSessions();

  CloseSplashWindow();
  CloseProcessWindow(gMainWindow);
  PurgeIcons();
  UnloadNetworkComponents();
  UnloadCryptoBundle();
  DeleteLookManager();
  ToolboxShutdown();
  return EXIT_SUCCESS;
}

}  // namespace zv
