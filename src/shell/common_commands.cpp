#include "shell/common_commands.h"

#include <string>
#include <tuple>

#include "data/records/lists_behind.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/components/component_table.h"
#include "net/link/connection_file.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/keep_alive.h"
#include "net/link/language_host.h"
#include "net/link/server_session.h"
#include "net/link/user_host.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_menus.h"
#include "shell/app_window.h"
#include "shell/base/locations.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/guest_windows.h"
#include "shell/handler_processes.h"
#include "shell/menu_bar.h"
#include "shell/tool_bar.h"
#include "shell/windows_menu.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/settings.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int32_t kAboutCommand = MenuCommand(1, 1);
constexpr int16_t kAboutPicture = 4423;

PStr<31> gAboutMethod;
ProcessLock gAboutIsShown;

void LeaveConnectionFile() {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kApplicationFolder, false);
  const NetworkComponentRecord* component = GetNetworkComponent(DefaultNetworkComponent());
  if (!folder || !component) return;
  VFile file(*folder, VText(PView(NameOfConnectionFile(gCurrentServer.name.View()))),
             kConnectionFileType, gSettings.applicationCreator);
  if (file.Exists()) return;
  ConnectionFile contents;
  contents.server = {gCurrentServer.name, gCurrentServer.addressText.View(), component->kind};
  contents.login.name = gUserHost.Identity(gProcesses.Current()).name;
  std::ignore = WriteConnectionFile(file, contents);  // a convenience
}

// False: the database has none.
bool RunAboutMethod() {
  if (gAboutMethod.IsEmpty()) return false;
  PollServer();
  const int16_t method = gLanguageHost.FindProjectMethod(gAboutMethod);
  if (method == 0) return false;
  const RecordsInHand inHand;
  RunMethodHere(method);
  return true;
}

void DrawAboutPicture(WindowRef window, void*) {
  const StPort port(GetWindowPort(window));
  Rect bounds;
  BeginWindowUpdate(window);
  DrawPictureCentred(kAboutPicture, *GetWindowPortBounds(window, &bounds));
  EndWindowUpdate(window);
}

void WaitUntilDismissed() {
  constexpr int32_t kSleepTicks = 30;
  while (!gProcesses.MustStop()) {
    EventRecord event;
    ProcGetNextEvent(kEveryEvent, event, kSleepTicks);
    const auto key = static_cast<uint8_t>(event.message);
    if (event.what == kMouseDown) return;
    if (event.what == kKeyDown && (key == kReturnCharacter || key == kEnterCharacter)) return;
    if (event.what == kActivateEvent)
      SendWindowEvent(reinterpret_cast<WindowRef>(event.message), event);
    if (IsProcessMessage(event, kQuitMessage))
      return PostProcessEvent(event, gProcesses.Current());  // for the window behind
  }
}

Rect PlaceOfAboutWindow(PicHandle picture) {
  constexpr int kTop = 25;
  Rect place;
  QDGetPictureBounds(picture, &place);
  const Rect screen = GetMainScreenBounds();
  const int spareWidth = screen.right - screen.left - (place.right - place.left);
  const int spareHeight = screen.bottom - screen.top - (place.bottom - place.top);
  OffsetRect(&place, screen.left + spareWidth / 2 - place.left,
             (spareHeight - kTop) / 3 + kTop - place.top);
  return place;
}

void ShowAboutPicture() {
  constexpr int16_t kPlainDialog = 1;
  const PicHandle picture = GetPicture(kAboutPicture);
  if (!picture) return;
  const StPort port;
  const WindowRef window = CreateAppWindow({.content = PlaceOfAboutWindow(picture),
                                            .type = kPlainDialog,
                                            .kind = kModalKind,
                                            .show = true});
  if (!window) return;
  GetWindowEntryCallbacks(window, {DrawAboutPicture});
  const WindowRef modalBefore = GetModalWindow();
  SetModalWindow(window);  // a click anywhere is for it
  WaitUntilDismissed();
  SetModalWindow(modalBefore);
  CloseProcessWindow(window);
}

}  // namespace

bool HandleStandardMenuCommand(int32_t command) {
  if (command == kAboutCommand) {
    AboutCommand();
  } else if (MenuOfCommand(command) == kHelpMenuID) {
    gHelpCommand(command);
  } else if (MenuOfCommand(command) == kWindowsMenuId) {
    SelectWindowsMenuItem(ItemOfCommand(command));
  } else {
    return gGuestWindows.TakeMenuCommand(command);
  }
  return true;
}

bool HandleCommonHICommand(const EventRecord& event) {
  if (event.what != kProcessMessage) return false;
  const auto message = static_cast<uint32_t>(event.message);
  if (message == "HELP"_4)
    return HandleStandardMenuCommand(
        MenuCommand(kHelpMenuID, static_cast<int16_t>(event.modifiers)));
  if (message != kFrontProcessChangedMessage) return false;
  UpdateToolBar();
  return true;
}

bool AboutCommand() {
  gDebugger.CloseTraceWindow();
  if (IsOptionKeyDown() && gDatabaseIsOpen) LeaveConnectionFile();
  if (gAboutIsShown.Owner() != ProcessLock::kFree || InProgramDialog() || !gDatabaseIsOpen)
    return false;
  gAboutIsShown.Take();
  if (!RunAboutMethod()) ShowAboutPicture();
  gAboutIsShown.Give();
  return true;
}

// The name comes from the server: it must not lead to another folder.
std::string NameOfConnectionFile(std::string_view database) {
  if (database.ends_with(".ZvB") || database.ends_with(".ZvC")) database.remove_suffix(4);
  std::string name(database);
  for (char& c : name)
    if (c == ':' || c == '/' || static_cast<uint8_t>(c) < ' ') c = '_';
  return name;
}

void SetAboutMethod(PView name) { gAboutMethod = name; }

void InstallAbout() {
  AtDatabaseClose(kRestoreMenuBar, [](bool) { SetAboutMethod({}); });
}

}  // namespace zv
