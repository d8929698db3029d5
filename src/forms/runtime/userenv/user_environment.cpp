/*
 * Runs the event loop of the main window for the application's process, from opening its windows
 * to closing them. UserEnvironmentRun decides between custom menus, the list and a refusal;
 * LetUserWork then waits for events, HandleEvent sorts them by kind and window, and what concerns
 * a form reaches the list through PassToList. When no event comes, Idle does the periodic work.
 * Commands don't end the loop themselves but set PendingUserRequests, which the loop and Idle look
 * at. OpenWindows and CloseWindows belong in pairs, also around a stay in the custom menus.
 */
#include "forms/runtime/userenv/user_environment.h"

#include "data/records/query_run.h"
#include "data/records/record_host.h"
#include "data/records/transaction.h"
#include "data/structure/structure_prefs.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/help_hook.h"
#include "forms/runtime/entry/idle_pause.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/entry_resolver.h"
#include "forms/runtime/userenv/application_mode.h"
#include "forms/runtime/userenv/open_records.h"
#include "forms/runtime/userenv/table_list.h"
#include "forms/runtime/userenv/user_commands.h"
#include "forms/runtime/userenv/user_list.h"
#include "forms/runtime/userenv/user_window.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/keep_alive.h"
#include "net/link/link_host.h"
#include "net/link/unsaved_work.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"
#include "shell/application_menus.h"
#include "shell/clipboard_window.h"
#include "shell/common_commands.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/guest_windows.h"
#include "shell/handler_processes.h"
#include "shell/help/help_menu.h"
#include "shell/menu_bar.h"
#include "shell/menu_commands.h"
#include "shell/progress.h"
#include "shell/session.h"
#include "shell/tool_bar.h"
#include "shell/windows_menu.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/screen/window_help.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

bool IsStopped() { return gSession.quitRequested || gProcesses.MustStop(); }

// --- Events ---

// Null for keys, which are for no window in particular.
WindowRef WindowOf(const EventRecord& event) {
  WindowRef window = nullptr;
  switch (event.what) {
    case kMouseDown:
    case kMouseWheel: FindWindow(event.where, &window); return window;
    case kUpdateEvent:
    case kActivateEvent:
    case kWindowActivation: return reinterpret_cast<WindowRef>(event.message);
    default: return nullptr;
  }
}

// Menu choices that its forms leave to the user environment run afterwards.
void PassToList(const EventRecord& event) {
  saisierec* list = GetUserList();
  if (!list) return;
  RecordEntryHandleEvent(*list, event);
  // Looked up only after the event, which may have opened or closed a form in the window. The
  // exchange clears the choice before the command runs, so that events handled during the command
  // can't run it again.
  saisierec* chooser = EntryOfWindow(gMainWindow);
  if (const int32_t command = chooser ? std::exchange(chooser->lastMenuResult, 0) : 0)
    UserEnvironmentMenuCommand(command);
}

void Zoom(const EventRecord& event, int16_t part) {
  if (!TrackBox(gMainWindow, event.where, part)) return;
  ResizeAppWindow(gMainWindow, part, 0, 0);
  UserWindowResize(nullptr);
}

void HandleMouseDown(const EventRecord& event) {
  WindowRef window = nullptr;
  const int16_t part = FindWindow(event.where, &window);
  if (part == kInMenuBar) return UserEnvironmentMenuCommand(DoMenuSelect(event));
  if (!window) return;
  if (part == kInDrag) return DragWindow(window, event.where, nullptr);
  // The main window has a design kind, too, since OpenWindows registers it; without the second
  // test its clicks would go to SendWindowEvent instead of being sorted by part below.
  if (GetWindowDesignKind(window) && window != gMainWindow) return SendWindowEvent(window, event);
  if (window != gMainWindow) return SelectWindowEntry(window);
  switch (part) {
    case kInContent: PassToList(event); break;
    case kInGrow: UserWindowResize(&event); break;
    case kInZoomIn:
    case kInZoomOut: Zoom(event, part); break;
  }
}

// The list never ends, so that the keys that accept and cancel an entry are nothing special.
void TypeIntoList(VUserModeFormContext& list, const EventRecord& event) {
  if (list.focus.IsTypedOn(event)) return;
  const WholePortClip clip(list);
  const auto key = static_cast<uint8_t>(event.message);
  const bool isReturn = key == kReturnCharacter || key == kEnterCharacter;
  VFormObject* focus = list.GetCurrentObject();
  if (event.what == kAutoKey && isReturn && !focus) return;  // held, it has just closed a record
  if (key == kEscapeCharacter && list.GetEnteredRow() != kNoRow) {
    list.GiveUpRow();
  } else if (!focus && (isReturn || key == kTabCharacter)) {
    // With nothing in focus, Return tries the highlighted row first and moves the focus only when
    // no row was opened; Tab skips the attempt and moves it at once.
    if (!isReturn || !list.OpenHighlightedRow()) list.focus.MoveFocus(true);
  } else if (!focus) {
    list.HandleKey(event);
  } else if (focus->GetKeySet().test(key)) {
    list.focus.MoveFocus(!(event.modifiers & kShiftModifier));
  } else {
    focus->HandleKeyDown(event);
  }
  list.FocusChanged();
  HelpKeyFilter(list, event);
}

void HandleKey(const EventRecord& event) {
  // The palette is told of Command keys but doesn't use them up: the menus still get the same key.
  if (event.modifiers & kCommandModifier) TableListEvent(event);
  if (DoMenuKey(event, UserEnvironmentMenuCommand)) return;
  if (VUserModeFormContext* list = GetUserList()) TypeIntoList(*list, event);
}

void HandleUpdate(WindowRef window) {
  if (window == gMainWindow) return UserWindowDraw();
  if (GetWindowDesignKind(window)) return SendWindowEvent(window, {.what = kUpdateEvent});
  // Nothing is drawn, but the pair marks the area as up to date; otherwise the same update event
  // would keep coming back.
  BeginWindowUpdate(window);
  EndWindowUpdate(window);
}

void HandleEvent(const EventRecord& event) {
  // Comes first because a process message belongs to no window, and so it is served even while a
  // record is open.
  if (event.what == kProcessMessage) return UserEnvironmentMessage(event);
  if (TakeTableListKey(event) || DispatchEventToDialogs(event)) return;
  const WindowRef window = WindowOf(event);
  if (window && window == GetTableListWindow()) return TableListEvent(event);
  // While a record is open, all that is left goes to the forms, including menu clicks and keys,
  // whose commands come back through lastMenuResult.
  if (GetUserEntry()) return PassToList(event);
  switch (event.what) {
    case kMouseDown: HandleMouseDown(event); break;
    case kKeyDown:
    case kAutoKey: HandleKey(event); break;
    case kUpdateEvent: HandleUpdate(window); break;
    default:
      if (window == gMainWindow) PassToList(event);
      break;
  }
}

// What reaches the main window while the process waits somewhere else, as in a dialog. It doesn't
// go through the list, which may be in the middle of saving its child and would begin again.
void ServeMainWindow(WindowRef window, intptr_t, int16_t message, int32_t,
                     const EventRecord* event) {
  // Drawing and idling need no event; any other message is of use only with one, and goes straight
  // to the form shown in the window.
  if (message == kWindowDraws) {
    UserWindowDraw();
  } else if (message == kWindowIdles) {
    UserWindowResize(nullptr);
  } else if (saisierec* shown = event ? EntryOfWindow(window) : nullptr) {
    RecordEntryHandleEvent(*shown, *event);
  }
}

// Without a list, as under the menus of the database.
void ServeEmptyMainWindow(WindowRef window, intptr_t, int16_t message, int32_t,
                          const EventRecord*) {
  if (message == kWindowIdles) InvalWindowBounds(window);
}

// --- Its windows ---

void OpenWindows() {
  CancelTransaction();  // a method has forgotten it, and what the user enters would go with it
  ResetQueryDestination();
  SetWindowKindHandler(kUserWindowKind, ServeMainWindow);
  RegisterDesignWindow(gMainWindow, kUserWindowKind, 0);
  if (!IsWindowTopOnScreen(GetWindowGlobalBounds(gMainWindow))) ZoomUserWindowToScreen();
  SwitchMenuBar(kStandardBar);
  ShowAvailableCommands();
  RebuildHelpMenu();
  SelectWindowEntry(gMainWindow);
  UserListSwitchTable(GetUserTable());
  CreateTableListWindow();
  RebuildWindowsMenu();
  InvalWindowBounds(gMainWindow);
  UserEnvironmentUpdateMenus();  // which the buttons of the tool bar follow
  UpdateToolBar();
  BeginUserRun();
}

// The list goes first: closing the tool bar moves the window, and would draw all rows again.
void CloseWindows() {
  EndUserRun();
  UserListClose();
  SetWindowKindHandler(kUserWindowKind, ServeEmptyMainWindow);
  ShowMainWindowBackground();
  CloseToolBar();
  CloseTableListWindow();
  SaveUserWindowRect();
}

void Idle() {
  gDebugger.CloseTraceWindow();
  // Cleared as it is read, so that one request leads to one stay.
  if (std::exchange(PendingUserRequests().applicationMode, false)) {
    CloseWindows();
    if (!EnterApplicationMode()) PendingUserRequests().quit = true;
    // Opened again even when the user quits from there, because UserEnvironmentRun closes the
    // windows once more after the loop.
    OpenWindows();
    if (PendingUserRequests().quit) return;
  }
  UpdateClipboardWindow();
  PassToList({.what = kFormIdle});
  if (const WindowRef palette = GetTableListWindow(); palette && !GetUserList())
    UpdateCursor(nullptr, palette);
  DispatchEventToVisibleDialogs();
  PollServer();
  UserListCheckChanges();
  ShowUnsavedWork(WorkOf::kUser);
}

// What the methods of a form have set goes with it; what those of the list set, at once.
void EndRunOfForm() {
  VUserModeFormContext* list = GetUserList();
  // All events that go into one open record or one row being typed share a run. Back in the plain
  // list, each event is followed by a fresh one.
  if (GetUserEntry() || (list && list->GetEnteredRow() != kNoRow)) return;
  EndUserRun();
  BeginUserRun();
}

void LetUserWork() {
  PendingUserRequests() = {};
  while (!PendingUserRequests().quit && !IsStopped()) {
    // Not only when idle: the next event may be a key for the menus.
    if (gGuestWindows.UpdateEditMenu())
      UpdateToolsMenu();
    else if (IsFrontProcessWindow(gMainWindow))
      UserEnvironmentUpdateMenus();
    RefreshToolBar();
    SetPortWindowPort(gMainWindow);
    const saisierec* child = GetUserEntry();
    if (!child) ShowMenuBarHiddenBy(kApplicationProcessNumber);  // a list offers nothing else
    const saisierec* shown = child ? child : GetUserList();
    // The form that is shown decides how long the wait may last, the open record before the list.
    // Idle runs when the wait ends without an event.
    const int32_t pause = shown ? shown->idle.SleepTicks() : SleepTicksWithoutForm();
    EventRecord event;
    const bool came = ProcGetNextEvent(kEveryEvent, event, pause);
    // The order to stop may have come during the wait; an event that arrives with it is dropped.
    if (IsStopped()) break;
    if (!came) {
      Idle();
      continue;
    }
    HandleEvent(event);
    EndRunOfForm();
  }
}

// What is left to tell the server isn't worth a long wait when that doesn't answer.
void BecomeImpatient() {
  constexpr int32_t kSeconds = 5;
  gLinkHost.Current().receiveTimeout = kSeconds;
}

bool StartsWithDesign() {
  return GetStructurePrefs()->GetStartMode() == StartMode::kDesign && HasDesignAccess() &&
         !gCompiledVariables.AreUsed();
}

bool StartsWithCustomMenus() {
  // Without a usable bar there are no custom menus, even when the structure asks for them. With
  // one, they also serve users who have no access to this environment.
  if (!HasUsableMenuBar()) return false;
  return GetStructurePrefs()->GetStartMode() == StartMode::kCustomMenus || !HasUserModeAccess();
}

}  // namespace

void UserEnvironmentRun() {
  // Someone without access gets the custom menus if there is a bar and the alert if not, and the
  // test below ends the call in both cases. Someone with access goes on to the list after the
  // custom menus, unless EnterApplicationMode returns false.
  if (StartsWithCustomMenus()) {
    if (!EnterApplicationMode()) return;
  } else if (HasUserModeAccess()) {
    SelectAllIfEmpty(GetUserTable());
  } else {
    ShowNoUserModeAccessAlert();
  }
  if (!HasUserModeAccess() || IsStopped()) return;

  gUserEnvironmentIsOn = true;
  OpenWindows();
  if (StartsWithDesign()) gDesignHost.OpenDesign();
  LetUserWork();
  // Only now, so that the short timeout holds for the closing but not for the user's work.
  BecomeImpatient();
  CloseWindows();
  gUserEnvironmentIsOn = false;
}

void InstallUserEnvironment() {
  InstallAbout();
  gHelpCommand = HelpMenuCommand;
  // Only a message is posted: the application's process acts on it when its own loop takes the
  // event, whichever process called this.
  gProcessHost.ShowUserEnvironment = [] {
    PostProcessMessage(kApplicationProcessNumber, "USMD"_4);
  };
  gShowHelp = ContextHelp;
  gLinkHost.LeaveDatabase = LeaveDatabase;
  RegisterUnsavedWork({.text = TextOfOpenRecords, .mayLeave = LeaveRecordsOfOthers});
  gRecordHost.ShowsRecordOfOther = [](int16_t table) {
    return GetUserEntry() && table != GetUserTable();
  };
  // The first finder that knows the name wins, so a progress button hides an object of the same
  // name in the front form.
  UiSetResolver([](std::string_view name, std::string_view row, Rect* global) {
    return FindProgressButton(name, global) || FindToolBarButton(name, global) ||
           FindObjectOfFrontDialog(name, row, global) || FindObjectOfFrontEntry(name, row, global);
  });
  UiSetObjectNames(NamesInFrontEntry);
}

}  // namespace zv
