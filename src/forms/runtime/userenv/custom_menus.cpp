#include "forms/runtime/userenv/custom_menus.h"

#include <optional>

#include "forms/model/records/standard_action.h"
#include "forms/runtime/userenv/execute_process.h"
#include "forms/runtime/userenv/open_records.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "net/link/keep_alive.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"
#include "shell/application_menus.h"
#include "shell/clipboard_window.h"
#include "shell/common_commands.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/handler_processes.h"
#include "shell/menu_bar.h"
#include "shell/menu_commands.h"
#include "shell/menus/database_menus.h"
#include "shell/menus/menu_methods.h"
#include "shell/preferences/preferences_dialog.h"
#include "shell/session.h"
#include "shell/tool_bar.h"
#include "shell/windows_menu.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr uint32_t kUserEnvironmentMessage = "USMD"_4;

struct ApplicationMode {
  bool leaves = false, quits = false;
  bool runsMethod = false;  // here: the user environment has to wait
};
PerProcess<ApplicationMode> gMode;

bool IsOver() {
  return gMode->leaves || gMode->quits || gSession.quitRequested || gProcesses.MustStop();
}

// Who may not work there quits.
void LeaveApplicationMode() { (HasUserModeAccess() ? gMode->leaves : gMode->quits) = true; }

void DoAction(int16_t action) {
  switch (action) {
    case kShowClipboardAction: return OpenClipboardWindow();
    case kQuitAction: gMode->quits = LeaveDatabase(); return;
    case kPreferencesAction: RunPreferencesDialog(); return;
    case kDesignEnvironmentAction: return gDesignHost.OpenDesign();
    case kApplicationModeAction: return;  // this is it
    default: return LeaveApplicationMode();
  }
}

void RunMethodOfItem(const MenuItemRecord& item, int32_t command) {
  if (item.RunsInNewProcess()) return StartMethodOfMenuItem(item);
  const int16_t method = FindMethodOfMenuItem(item);
  if (method == 0) return;
  const StMenuChoice choice(command);
  gMode->runsMethod = true;
  RunMethodHere(method);
  gMode->runsMethod = false;
}

// The main window may cover those of processes, and nothing else would lead there.
void OfferWindowsOfMethods() {
  const bool areThere = UpdateWindowsMenu(), areOffered = ProcGetMenuHandle(kWindowsMenuId);
  if (areThere && !areOffered) {
    ProcInsertMenu(GetApplicationMenu(kWindowsMenuId), 0);
  } else if (!areThere && areOffered) {
    ProcDeleteMenu(kWindowsMenuId);
  }
}

void UpdateApplicationMenus() {
  if (GetFrontWindowOfProcess() != gMainWindow) return;
  OfferWindowsOfMethods();
  SlotMap slots;
  slots.fill(kSlotUnchanged);
  const auto set = [&](int first, int last, bool isEnabled) {
    for (int slot = first; slot <= last; ++slot)
      slots[static_cast<size_t>(slot)] = isEnabled ? kSlotEnabled : kSlotDisabled;
  };
  const bool isMainInFront = GetFrontDocumentWindow() == gMainWindow;
  set(kCancelAction, kSplitterAction, !isMainInFront);
  set(kCutSlot, kClearSlot, !isMainInFront);
  for (const int slot : {kUndoSlot, kSelectAllSlot, kRedoSlot}) set(slot, slot, false);
  set(kShowClipboardSlot, kShowClipboardSlot, true);
  set(kDesignEnvironmentAction, kDesignEnvironmentAction, HasDesignAccess());
  set(kUserEnvironmentAction, kUserEnvironmentAction, HasUserModeAccess() && !gMode->runsMethod);
  EnableMenuItemsFromMap(slots);
}

void ApplicationMenuCommand(int32_t command) {
  ProcHiliteMenu(0);
  if (command == 0 || HandleStandardMenuCommand(command)) return;
  if (command == GetCommandOfSlot(kShowClipboardSlot)) return OpenClipboardWindow();
  RunUserMenuItem(command);
  InvalWindowBounds(gMainWindow);
}

void HandleMessage(const EventRecord& event) {
  const auto message = static_cast<uint32_t>(event.message);
  if (message == kQuitMessage) {
    gMode->quits = LeaveDatabase();
  } else if (message == kUserEnvironmentMessage) {
    LeaveApplicationMode();
  } else if (message == kPreferencesMessage) {
    RunPreferencesDialog();
  } else if (IsExecuteMessage(event)) {
    HandleExecuteMessage(event);
  } else {
    HandleCommonHICommand(event);
  }
}

void HandleMouseDown(const EventRecord& event) {
  WindowRef window = nullptr;
  const int16_t part = FindWindow(event.where, &window);
  if (part == kInMenuBar) return ApplicationMenuCommand(DoMenuSelect(event));
  if (!window) return;
  if (part == kInDrag) return DragWindow(window, event.where, nullptr);
  if (window == gMainWindow && (part == kInZoomIn || part == kInZoomOut)) {
    if (TrackBox(window, event.where, part)) ResizeAppWindow(window, part, 0, 0);
    return InvalWindowBounds(window);
  }
  if (window == gMainWindow && part == kInGrow) {
    constexpr Rect kLimits{70, 100, 32000, 32000};
    if (ResizeWindow(window, event.where, &kLimits, nullptr)) InvalWindowBounds(window);
    return;
  }
  if (window != gMainWindow) SendWindowEvent(window, event);
}

void HandleKey(const EventRecord& event) {
  constexpr uint8_t kLeavingKey = 0xC4;
  if (event.modifiers & kCommandModifier)
    DoMenuKey(event, ApplicationMenuCommand);
  else if (static_cast<uint8_t>(event.message) == kLeavingKey)
    LeaveApplicationMode();
}

void HandleEvent(const EventRecord& event) {
  if (event.what == kProcessMessage) return HandleMessage(event);
  if (DispatchEventToDialogs(event)) return;
  switch (event.what) {
    case kMouseDown: return HandleMouseDown(event);
    case kKeyDown:
    case kAutoKey: return HandleKey(event);
    case kUpdateEvent:
    case kActivateEvent:
    case kWindowActivation: {
      const auto window = reinterpret_cast<WindowRef>(event.message);
      if (window != gMainWindow) SendWindowEvent(window, event);
      break;
    }
    default: break;
  }
}

void Idle() {
  UpdateClipboardWindow();
  UpdateApplicationMenus();
  DispatchEventToVisibleDialogs();
  PollServer();
}

}  // namespace

bool RunUserMenuItem(int32_t command) {
  const std::optional<MenuItemRecord> item = FindUserMenuItem(command);
  if (!item) return false;
  if (!item->method.IsEmpty())
    RunMethodOfItem(*item, command);
  else if (MayChooseMenuItem(*item))
    DoAction(item->action);
  return true;
}

bool RunApplicationMode() {
  constexpr int32_t kSleepTicks = 10;
  constexpr int16_t kFirstBar = 1, kMenusNotLoaded = 5;
  *gMode = {};
  const OSErr error = GetMenuBarNumber() == 0 ? ChangeMenuBar(kFirstBar, true) : OSErr{0};
  if (error != 0) ReportError(kMenusNotLoaded, error);
  SelectWindowEntry(gMainWindow);
  UpdateApplicationMenus();
  UpdateToolBar();
  while (!IsOver()) {
    SetPortWindowPort(gMainWindow);
    EventRecord event;
    const bool came = ProcGetNextEvent(kEveryEvent, event, kSleepTicks);
    if (IsOver()) break;
    came ? HandleEvent(event) : Idle();
  }
  CloseToolBar();
  RemoveProcessMenuBars();
  SwitchMenuBar(kStandardBar);
  if (VZvMenuBar* bar = GetCurrentMenuBar()) {
    bar->EnableQuit(true);
    bar->EnablePreferences(true);
  }
  return !gMode->quits;
}

}  // namespace zv
