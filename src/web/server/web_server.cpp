/*
 * Starts and stops the server and ties both to menu commands, plug-in calls, the opening and
 * closing of a database, and memory pressure. InstallWebServer registers these ties; the work then
 * goes through StartWebServer and StopWebServer. They share gWebServer, whose listener number is
 * also the sign that the server runs. A start waits for the listener's report in gWebListenResult,
 * and a stop waits until the listener number is 0 again, so both let other processes run in the
 * meantime.
 */
#include "web/server/web_server.h"

#include "forms/runtime/userenv/user_commands.h"
#include "lang/interp/process/notifications.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/web_listener.h"
#include "net/components/component_table.h"
#include "net/link/database_steps.h"
#include "platform/base/clock.h"
#include "platform/ui/outer.h"
#include "plugins/host_entry.h"
#include "resources/design/menus.h"
#include "resources/shell/unread_preferences.h"
#include "resources/web/server.h"
#include "shell/menu_commands.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/memory_pressure.h"
#include "toolbox/core/preferences.h"
#include "toolbox/screen/alerts.h"
#include "web/handlers/entry_loop.h"
#include "web/handlers/method_urls.h"
#include "web/pages/page_cache.h"
#include "web/pages/tag_values.h"
#include "web/pages/web_folder.h"
#include "web/pages/web_login.h"
#include "web/pages/web_session.h"
#include "web/server/preference_page.h"
#include "web/server/process_pool.h"
#include "web/server/web_hooks.h"
#include "web/server/web_listener.h"
#include "web/server/web_parameters.h"
#include "web/server/web_settings.h"
#include "zvservices.h"
#include "zvweb.h"

namespace zv {
namespace {

// Both commands get the same text, chosen by the listener number alone, so this has to run after
// that number has changed.
void ShowInMenu() {
  for (const int32_t command : {kWebServerCommand, kWebServerDesignCommand})
    SetMenuItemTextByCommand(
        command, GetIndexedString(gWebServer.listener ? kStopWebServerText : kStartWebServerText));
}

void ClearStatistics() {
  gWebServer.requests = gWebServer.mostProcesses = 0;
  gWebServer.sessions = gWebServer.timedOutSessions = 0;
  gWebServer.started = TickCount();
  ResetRefusedLogins();
}

bool StartListener() {
  // A result left from an earlier start would end the wait below at once, so it is cleared before
  // the new process can report.
  gWebListenResult = {};
  const ProcessNumber listener = StartProcess({.main = WebListenerProcess,
                                               .name = GetIndexedString(kWebServerText),
                                               .kind = kWebServerProcess,
                                               .inProcessMenu = false});
  return listener != 0 && WaitYielding([] { return gWebListenResult.isKnown; });
}

// For plug-ins.
constexpr HostService kWebServices[] = {
    {kZvStartWeb, [](HostCallBlock&, int16_t) { StartWebServer(WebStart::kAsked); }},
    {kZvStopWeb, [](HostCallBlock&, int16_t) { StopWebServer(); }},
    {kZvWebPort,
     [](HostCallBlock& call, int16_t) {
       call.long1 = gWebSettings.port;
       call.long2 = gWebServer.listener;
     }},
    {kZvSetWebPort,
     [](HostCallBlock& call, int16_t) { gWebSettings.port = static_cast<uint16_t>(call.long1); }},
    {kZvWebSessionTimeout,
     [](HostCallBlock& call, int16_t) {
       constexpr int32_t kTicks = 60, kNeverEnds = WebSettings::kNever - 1;
       const int32_t before = gWebSettings.sessionTimeout;
       // Answers the time as it was before this call, in seconds: 18000 ticks give 300, and
       // sessions that don't end give 0. With -1 in long1 the caller asks without changing
       // anything.
       call.long2 = before >= kNeverEnds ? 0 : before / kTicks;
       if (call.long1 != -1) SetWebSessionTimeout(call.long1);
     }},
};

}  // namespace

bool StartWebServer(WebStart start) {
  if (gWebServer.listener != 0) return true;
  ClearStatistics();
  // LoadWebSettings answers whether encryption is wanted, not whether it could read. A failure
  // shows as a change in this count.
  const int32_t unread = CountUnreadPreferences();
  LoadWebSettings();
  // Without them visitors might need no password.
  if (CountUnreadPreferences() != unread) {
    PostNotification(GetIndexedString(kWebSettingsNotReadText), false);
    return false;
  }
  // Has to follow the load, which brings the switch of the database that is being opened.
  if (start == WebStart::kWithDatabase && !gWebSettings.startsWithDatabase) return true;
  const int16_t guest = GuestWebComponent();
  gWebServer.component = guest != 0 ? guest : FindNetworkComponent(kZvNetTcpKind);
  if (gWebServer.component == 0) {
    if (start == WebStart::kAsked) Alert(kNoWebNetworkText);
    return false;
  }
  WebResolveRootFolder(true);
  const bool hasStarted = StartListener();
  PostListenerErrorNotification(gWebListenResult.error, false);
  // The secure port is reported on when the plain one has no error, so one failed start doesn't
  // bring two messages. An error of the secure port alone still counts as a start.
  if (gWebListenResult.error == 0)
    PostListenerErrorNotification(gWebListenResult.secureError, true);
  ShowInMenu();
  return hasStarted && gWebListenResult.error == 0;
}

void StopWebServer() {
  // The wait below lets other processes run, and one of them may ask for a stop too. It returns
  // here at once, without waiting.
  if (gWebServer.listener == 0 || gWebServer.isStopping) return;
  gWebServer.isStopping = true;
  EndWebSessions();
  EndWebProcesses();
  gWebListener.isWoken = true;
  // The number isn't cleared here: it has to become 0 as the listener ends. Until then isStopping
  // stays set.
  WaitYielding([] { return gWebServer.listener == 0; });
  gWebServer.isStopping = false;
  ShowInMenu();
}

void TestWebServer() {
  const uint16_t port = gWebSettings.port;
  OpenURLOutside("http://localhost" + (port == 80 ? std::string() : ":" + std::to_string(port)) +
                 "/");
}

void InstallWebServer() {
  RegisterHostServices(kWebServices);
  InstallWebHooks();
  InstallPageTags();
  InstallMethodErrors();
  InstallWebPreferences();
  InstallWebEntry();
  RegisterUserCommand(kWebServerCommand, [](int16_t) {
    if (gWebServer.listener != 0)
      StopWebServer();
    else
      StartWebServer(WebStart::kAsked);
  });
  RegisterUserCommand(kTestWebServerCommand, [](int16_t) { TestWebServer(); });
  AtDatabaseOpen(kReadDatabaseSettings, [] {
    LoadWebSettings();
    return true;
  });
  AtDatabaseOpen(kStartWebServer, [] {
    StartWebServer(WebStart::kWithDatabase);
    return true;
  });
  InstallWebParameters();
  AtProcessEnd(kReleaseWebStep, [](ProcessNumber process) {
    // This is called for other processes as well, and just the end of the listener matters.
    if (process != gWebServer.listener) return;
    EndWebListener();  // a lost server has cut it off
    ShowInMenu();
  });
  AtDatabaseClose(kStopRegisteredClientStep, [](bool) { StopWebServer(); });
  AtMemoryPressure(kFreeWebPages, [](int32_t) {
    // The amount asked for is ignored: idle processes end and the whole page cache goes. The
    // answer counts the cache alone.
    EndIdleWebProcesses();
    return gWebPageCache.FreeAll();
  });
}

}  // namespace zv
