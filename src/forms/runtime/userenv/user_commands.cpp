/*
 * Decides which commands of the user environment are possible and carries them out. gUserCommands
 * gives for a command its condition, what must happen to the open record first, and its routine;
 * menus are enabled from the same table that Run works from. Menu choices enter at
 * UserEnvironmentMenuCommand, and messages reach it through UserEnvironmentMessage. Routines that
 * live elsewhere are filled in by RegisterUserCommand, and until then their commands are not
 * available. Quitting and changing to the custom menus are only noted in gRequests, which
 * PendingUserRequests hands out.
 */
#include "forms/runtime/userenv/user_commands.h"

#include <algorithm>
#include <cassert>
#include <map>
#include <tuple>
#include <vector>

#include "data/records/client_sort.h"
#include "data/records/form_settings.h"
#include "data/records/named_sets.h"
#include "data/records/record_errors.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/records/user_set.h"
#include "data/structure/method_list.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/userenv/character_map.h"
#include "forms/runtime/userenv/execute_process.h"
#include "forms/runtime/userenv/formula_scan.h"
#include "forms/runtime/userenv/open_records.h"
#include "forms/runtime/userenv/query_by_form.h"
#include "forms/runtime/userenv/query_editor.h"
#include "forms/runtime/userenv/table_list.h"
#include "forms/runtime/userenv/user_list.h"
#include "forms/runtime/userenv/user_window.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/connect_flow.h"
#include "net/link/request_link.h"
#include "platform/base/unmet_needs.h"
#include "platform/ui/ui_windows.h"
#include "plugins/external_windows.h"
#include "shell/application_menus.h"
#include "shell/clipboard_window.h"
#include "shell/common_commands.h"
#include "shell/menu_bar.h"
#include "shell/menus/database_menus.h"
#include "shell/preferences/preferences_dialog.h"
#include "shell/session.h"
#include "shell/windows_menu.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/screen/window_help.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr int16_t kEditMenu = 1701, kRecordsMenu = 1800;
constexpr int16_t kToolsMenu = 1801, kOwnTools = 3;
constexpr int32_t kFirstPage = 1;

PerProcess<UserRequests> gRequests;
PerProcess<std::map<int16_t, std::vector<QueryCriterion>>> gLastQueries;  // by table
PerProcess<std::map<int16_t, TypedCriteria>> gGivenUpExamples;            // by table

// --- When commands are possible ---

bool Always() { return true; }
// True while the list is there and no record is open over it. The tests that build on it, and the
// routines behind them, may therefore use GetUserList without testing it.
bool ShowsList() { return GetUserList() && !GetUserEntry(); }
bool ShowsRecords() { return ShowsList() && GetUserList()->CountRecords() > 0; }
bool ShowsHighlight() { return ShowsList() && !GetUserList()->IsHighlightEmpty(); }
bool HasTable() { return StateOfTable(GetUserTable()) != nullptr; }
bool HasInputForm() {
  return GetUserList() && FormReferenceIndex(StateOfTable(GetUserTable())->forms->inputForm) != 0;
}
// The same two cases that ModifyRecord chooses from: a row being entered, or else the first
// highlighted one. Without this test it might find neither.
bool CanOpenRow() {
  return HasInputForm() &&
         (ShowsHighlight() || (ShowsList() && GetUserList()->GetEnteredRow() != kNoRow));
}
// The subform list in the focus of the open record, if rows can be added there. Null without an
// open record, when the record may not be modified, or when the list is only shown. Run asks
// HasSubformToExtend shortly before the command's routine, which therefore uses the answer
// untested.
EntryList* SubformToExtend() {
  saisierec* shown = GetUserEntry() ? GetShownUserForm() : nullptr;
  EntryList* list = shown && shown->MayModify() ? shown->focus.GetListToExtend() : nullptr;
  return list && !list->IsOnlyShown() ? list : nullptr;
}
bool HasSubformToExtend() { return SubformToExtend() != nullptr; }
bool MayDesign() { return HasDesignAccess() && !gCompiledVariables.AreUsed(); }
bool HasMethods() { return !ProjectMethods().empty(); }
bool HasCustomMenus() { return HasUsableMenuBar(); }

// --- Records ---

void AddRecordInList(int16_t) { GetUserList()->AddRowInPlace(); }

void OpenNewRecord(int16_t) {
  if (GetUserEntry()) {
    std::ignore = UserEntryFinish(AfterEntry::kNewRecord);  // else the record stays open
  } else {
    GetUserList()->OpenNewRecord(kFirstPage);
  }
}

void ModifyRecord(int16_t) {
  VUserModeFormContext& list = *GetUserList();
  // The row being entered wins over the highlight, which may be on other rows.
  const int32_t entered = PlaceOfEnteredRow(list);
  list.OpenRecord(entered != kNoRow ? entered : list.FirstHighlightedRow(), true, kFirstPage);
}

void ShowAll(int16_t table) {
  // The current record is let go before the selection that it belongs to is replaced.
  UnloadCurrentRecord(table);
  TableState* state = StateOfTable(table);
  if (state) std::ignore = SelectWholeTable(*state);  // the list shows it
}

void ShowSubset(int16_t) {
  VUserSet& highlighted = *GetUserList()->GetHighlightSet();
  // The highlight is cleared only when its records have become the selection; otherwise the user
  // keeps what he had marked.
  if (SendUserSetAsSelection(highlighted)) highlighted.Clear();
}

// A record that is open has no place in the new selection: the list shows instead.
void Query(int16_t table) {
  if (RunQueryEditor(table, (*gLastQueries)[table])) UnloadCurrentRecord(table);
}

// The criteria of the last sort show again.
void OrderBy(int16_t table) {
  StateOfTable(table)->sortCriteriaUsed = false;
  std::ignore = SortSelection(table, SortEditor::kAlways);  // the list shows it
}

void SearchByFormula(int16_t table) {
  if (QueryByFormulaEditor(table)) UnloadCurrentRecord(table);
}

// False: cancelled, or nothing was found.
bool SearchByExample(int16_t table) {
  std::vector<QueryCriterion> lines;
  // The table's entry in gGivenUpExamples goes in by pointer and outlasts this call, so criteria
  // can be there again next time. An empty list of lines counts as cancelled, and the selection
  // and the open record stay as they are.
  if (!RunQueryByForm(table, lines, {}, &(*gGivenUpExamples)[table]) || lines.empty()) return false;
  const std::optional<int32_t> found = RunQueryLines(table, lines, QueryRange::kWholeTable);
  // From here on the old record is let go even when nothing was found.
  UnloadCurrentRecord(table);
  return found.value_or(0) > 0;
}

void FlushServer(int16_t) {
  if (const int16_t error = sendxrequest(req_flushcache).Error())
    FailRecord(kRecordNotSaved, error, 0);
}

// Only leaves a request. Run opens the first record after UserCommandEnd, when the new list shows.
void QueryAndModify(int16_t table) { gRequests->opensFirstRecord = SearchByExample(table); }

// --- Windows ---

// Large enough to work in, and with its title bar in reach.
void BringBackMainWindow(int16_t) {
  constexpr int16_t kLeastWidth = 110, kLeastHeight = 70, kLeastLeft = 6, kLeft = 10, kTop = 80;
  // Shown and expanded before it is measured, so that the tests below see the real window.
  ShowProcessWindow(gMainWindow);
  CollapseWindow(gMainWindow, false);
  const Rect place = GetWindowGlobalBounds(gMainWindow);
  // If either side is too small, both are set: a window of 400 by 50 becomes 110 by 70.
  if (place.right - place.left < kLeastWidth || place.bottom - place.top < kLeastHeight) {
    SizeWindow(gMainWindow, kLeastWidth, kLeastHeight, true);
    UserWindowResize(nullptr);
  }
  const Rect usual = DefaultUserWindowRect();
  // A window at its usual place is left there, even if that is close to an edge. Elsewhere, one
  // with its left at 4 moves to 10, 80. The place measured before the resizing still serves, as
  // only its top and left are used.
  const bool isAtUsualPlace = place.left == usual.left && place.top == usual.top;
  if (!isAtUsualPlace && (place.left < kLeastLeft || place.top <= kTop))
    MoveWindow(gMainWindow, kLeft, kTop, false);
  SelectWindowEntry(gMainWindow);
}

// Nobody works in a window that he can't see.
void ShowMainWindow() {
  if (IsWindowCollapsed(gMainWindow)) return BringBackMainWindow(0);
  SelectWindowEntry(gMainWindow);
}

// --- The table of commands ---

// What becomes of the row or the record that is being entered.
enum Finish : uint8_t { kLeaveIt, kKeepOpen, kClose, kReopen };  // the last one: afterwards
enum Bracket : bool { kBare, kBracketed };                       // see UserCommandBegin

struct UserCommand {
  int32_t command;
  // Asked when the menus are updated and again by Run, so it must be quick and change nothing.
  bool (*isPossible)();
  // kLeaveIt does nothing, kKeepOpen calls UserListFinish with false and kClose with true. kReopen
  // closes the record through CloseUntilLater, and Run opens it again at the end.
  Finish finish;
  Bracket bracket;
  // Null until RegisterUserCommand sets it; the command can't be chosen before that.
  UserCommandRoutine routine = nullptr;
};

// Not constant, because RegisterUserCommand writes routines into it. A command may stand here once
// only, as FindUserCommand stops at the first match.
UserCommand gUserCommands[] = {
    {kNewDatabaseCommand, Always, kClose, kBare, [](int16_t) { ChooseOtherServer(false); }},
    {kOpenDatabaseCommand, Always, kClose, kBare, [](int16_t) { ChooseOtherServer(true); }},
    {kImportCommand, HasTable, kClose, kBracketed},
    {kImportODBCCommand, HasTable, kLeaveIt, kBare},
    {kExportCommand, HasTable, kClose, kBracketed},
    {kExportODBCCommand, HasTable, kLeaveIt, kBare},
    {kQueryCommand, HasTable, kKeepOpen, kBracketed, Query},
    {kQueryByExampleCommand, HasInputForm, kKeepOpen, kBracketed,
     [](int16_t table) { SearchByExample(table); }},
    {kQueryAndModifyCommand, HasInputForm, kKeepOpen, kBracketed, QueryAndModify},
    {kQueryByFormulaCommand, HasTable, kKeepOpen, kBracketed, SearchByFormula},
    {kExportMapCommand, Always, kLeaveIt, kBare,
     [](int16_t) { RunAsciiMapDialog(MapUse::kExport, GetCharacterMaps().output); }},
    {kImportMapCommand, Always, kLeaveIt, kBare,
     [](int16_t) { RunAsciiMapDialog(MapUse::kImport, GetCharacterMaps().input); }},

    {kFlushCommand, Always, kLeaveIt, kBare, FlushServer},
    {kPageSetupCommand, Always, kLeaveIt, kBare},
    {kPrintCommand, HasTable, kReopen, kBracketed},
    {kQuitUserCommand, Always, kClose, kBare, [](int16_t) { gRequests->quit = LeaveDatabase(); }},

    {kShowClipboardCommand, Always, kLeaveIt, kBare, [](int16_t) { OpenClipboardWindow(); }},
    {kPreferencesUserCommand, Always, kKeepOpen, kBracketed,
     [](int16_t) { RunPreferencesDialog(); }},

    {kDesignModeCommand, MayDesign, kLeaveIt, kBare},
    {kUserModeCommand, Always, kLeaveIt, kBare, BringBackMainWindow},
    {kCustomMenusCommand, HasCustomMenus, kClose, kBare,
     [](int16_t) { gRequests->applicationMode = true; }},

    {kRunMethodCommand, HasMethods, kKeepOpen, kBracketed,
     [](int16_t) { RunExecuteProcessDialog(); }},
    {kDebuggerCommand, Always, kLeaveIt, kBare},
    {kRuntimeExplorerCommand, IsCurrentUserDesignerOrAdmin, kLeaveIt, kBare},
    {kWebServerCommand, Always, kLeaveIt, kBare},
    {kTestWebServerCommand, Always, kLeaveIt, kBare},

    {kNewRecordInListCommand, ShowsList, kLeaveIt, kBare, AddRecordInList},
    {kNewRecordCommand, HasInputForm, kLeaveIt, kBare, OpenNewRecord},
    {kModifyRecordCommand, CanOpenRow, kLeaveIt, kBare, ModifyRecord},
    {kShowAllCommand, ShowsList, kKeepOpen, kBracketed, ShowAll},
    {kShowSubsetCommand, ShowsHighlight, kKeepOpen, kBracketed, ShowSubset},
    {kOrderByCommand, ShowsRecords, kKeepOpen, kBracketed, OrderBy},
    {kTableListCommand, Always, kLeaveIt, kBare, [](int16_t) { ToggleTableListWindow(); }},
    {kApplyFormulaCommand, ShowsRecords, kKeepOpen, kBracketed,
     [](int16_t table) { ApplyFormulaEditor(table); }},
    {kAddRowCommand, HasSubformToExtend, kLeaveIt, kBare,
     [](int16_t) { SubformToExtend()->AddRowInPlace(); }},

    {kQuickReportCommand, HasTable, kReopen, kBracketed},
    {kLabelsCommand, ShowsRecords, kClose, kBracketed},
    {kChartsCommand, ShowsRecords, kClose, kBracketed},
};

// Undo and Redo have no entry in gUserCommands, so FindUserCommand gives null for them and they
// take another branch of UserEnvironmentMenuCommand.
constexpr struct {
  OSType message;
  int32_t command;
} kCommandOfMessage[] = {
    {"AFOR"_4, kApplyFormulaCommand},   {"CHRT"_4, kChartsCommand},
    {"DSMD"_4, kDesignModeCommand},     {"LBLS"_4, kLabelsCommand},
    {"MCMD"_4, kCustomMenusCommand},    {"NREC"_4, kNewRecordInListCommand},
    {"NWDB"_4, kNewDatabaseCommand},    {"OPEN"_4, kOpenDatabaseCommand},
    {"ORDR"_4, kOrderByCommand},        {"PREF"_4, kPreferencesUserCommand},
    {"PRNT"_4, kPrintCommand},          {"QUIT"_4, kQuitUserCommand},
    {"QURY"_4, kQueryCommand},          {"QYBE"_4, kQueryByExampleCommand},
    {"QYBF"_4, kQueryByFormulaCommand}, {"QYMD"_4, kQueryAndModifyCommand},
    {"REDO"_4, kRedoUserCommand},       {"RPRT"_4, kQuickReportCommand},
    {"SALL"_4, kShowAllCommand},        {"SUBT"_4, kShowSubsetCommand},
    {"UNDO"_4, kUndoUserCommand},       {"USMD"_4, kUserModeCommand},
    {"WEBS"_4, kWebServerCommand},      {"WEBT"_4, kTestWebServerCommand},
};

// Null for a command that isn't in the table, such as those of plug-ins and of the Edit menu.
UserCommand* FindUserCommand(int32_t command) {
  const auto found = std::ranges::find(gUserCommands, command, &UserCommand::command);
  return found == std::end(gUserCommands) ? nullptr : found;
}

bool IsAvailable(const UserCommand& entry) { return entry.routine && entry.isPossible(); }

// False: the entry can't be finished, and the command must not go on. kReopen doesn't come here,
// since Run sends it to CloseUntilLater.
bool UserEnvironmentFinishAll(Finish finish) {
  return finish == kLeaveIt || UserListFinish(finish == kClose);
}

// The record that was open over the list, as it was saved.
struct OpenRecordPlace {
  // While this is kNoRecord, OpenAgain does nothing, which is the case for all commands but those
  // with kReopen.
  int32_t record = kNoRecord;
  int32_t page = kFirstPage;

  void OpenAgain() const {
    if (record == kNoRecord || !ShowsList()) return;
    // Looked up by record number and not by position, because the command may have sorted or
    // replaced the selection. If the record is no longer in it, the list stays in front.
    const int32_t position = FindSelectedRecord(record, GetUserTable());
    if (position >= 0) GetUserList()->OpenRecord(position, true, page);
  }
};

// False: it can't be left.
bool CloseUntilLater(OpenRecordPlace& place) {
  // Two steps: the record is finished while it stays open, so that its number and page can be read
  // as saved, and only then closed. After closing, GetUserEntry would have nothing to read them
  // from.
  if (!UserListFinish(false)) return false;
  // A record that wasn't opened from the list isn't remembered, as OpenAgain could only open it
  // from there.
  if (const saisierec* entry = GetUserEntry(); entry && GetUserList()->child.IsOfList())
    place = {entry->recordNumber, entry->GetCurrentPage()};
  return UserListFinish(true);
}

void Run(const UserCommand& entry) {
  if (!entry.routine)
    NoteUnmetNeed("menu " + std::to_string(MenuOfCommand(entry.command)),
                  ItemOfCommand(entry.command));
  OpenRecordPlace place;
  // Tested before anything is finished, so that a command that isn't possible doesn't close the
  // user's record.
  if (!IsAvailable(entry)) return;
  if (!(entry.finish == kReopen ? CloseUntilLater(place) : UserEnvironmentFinishAll(entry.finish)))
    return;
  // Commands of this menu work on the list or the record, so the user has to see the main window.
  if (MenuOfCommand(entry.command) == kRecordsMenu) ShowMainWindow();
  if (entry.bracket) UserCommandBegin();
  // The table is asked for after the finishing and not before it.
  entry.routine(GetUserTable());
  if (entry.bracket) UserCommandEnd();
  // Outside the brackets, so the record opens only when the command is over.
  place.OpenAgain();
  // The request is cleared even if the list doesn't show, so that a later command doesn't inherit
  // it.
  if (std::exchange(gRequests->opensFirstRecord, false) && ShowsList())
    GetUserList()->OpenRecord(0, true, kFirstPage);
}

// Goes to the form in front and finishes nothing, since editing acts on the very text that is
// being entered. Without a form it does nothing.
void RunEditCommand(int32_t command) {
  saisierec* shown = GetShownUserForm();
  if (!shown) return;
  UserCommandBegin();
  shown->menus.EditMenuCommand(command);
  UserCommandEnd();
}

void RunExecuteMessage(const EventRecord& message) {
  if (!UserEnvironmentFinishAll(kKeepOpen)) return;
  UserCommandBegin();
  HandleExecuteMessage(message);
  UserCommandEnd();
}

// That a designer wants to try; the user keeps it until he chooses another one.
struct FormToTry {
  int16_t table = 0, form = 0;  // 0: none
  bool isForEntry = false;
};
// Shared by all processes, unlike gRequests: the designer's process sets it in TryUserForm, and
// the user's own process reads it when the message arrives.
FormToTry gFormToTry;

void UseFormToTry() {
  // Taken out at once, so a later message without a new form changes nothing. The table may have
  // gone since then, and the form is then dropped.
  const FormToTry wanted = std::exchange(gFormToTry, {});
  const TableState* state = wanted.form ? StateOfTable(wanted.table) : nullptr;
  if (!state) return;
  TableFormSettings& forms = *state->forms;
  SetFormReferenceFromList(wanted.isForEntry ? forms.inputForm : forms.outputForm, wanted.form);
  // A list without records would show nothing of the form.
  if (!wanted.isForEntry && state->selectionCount == 0) ShowAll(wanted.table);
  UserListSwitchTable(wanted.table);
}

void ShowChangedForm(bool withNewRecord) {
  UserListCheckChanges();
  // If the record can't be left, gFormToTry stays set, and the form is used at the next such
  // message.
  if (!UserListFinish(true)) return;
  ShowMainWindow();
  UseFormToTry();
  if (withNewRecord && ShowsList()) GetUserList()->OpenNewRecord(kFirstPage);
}

// Answers the shared menu code from gUserCommands. A command that nobody here serves gets no state
// at all, while one that others look after is reported as theirs, so that its state isn't
// overwritten.
class UserCommands final : public CommandTarget {
 public:
  std::optional<CommandState> GetCommandState(int32_t command) override {
    if (!FindUserCommand(command) && IsSetElsewhere(command)) return CommandState{.isOthers = true};
    if (!IsUserCommandServed(command)) return {};
    return CommandState{
        .isPossible = FindUserCommand(command)->isPossible(),
        .mark = command == kUserModeCommand ? CommandState::kMarked : CommandState::kUnmarked};
  }
  bool DoCommand(int32_t command) override {
    UserEnvironmentMenuCommand(command);
    return true;
  }

 private:
  // By the form in front, and by plug-ins.
  static bool IsSetElsewhere(int32_t command) {
    // The first 3 items of the Tools menu are the environment's own; item 4 and those after it
    // come from plug-ins.
    return MenuOfCommand(command) == kEditMenu ||
           (MenuOfCommand(command) == kToolsMenu && ItemOfCommand(command) > kOwnTools);
  }
};

}  // namespace

void ShowAvailableCommands() {
  UserCommands commands;
  // The plug-ins' items go in first, so that the pass over the menus meets the menu as it will be.
  UpdatePluginMenu(GetApplicationMenu(kToolsMenu), kOwnTools);
  UpdateApplicationMenus(commands);
}

// The command must already have an entry in gUserCommands. A routine that is there is replaced.
void RegisterUserCommand(int32_t command, UserCommandRoutine routine) {
  UserCommand* entry = FindUserCommand(command);
  assert(entry);
  entry->routine = routine;
}

// Tells whether there is a routine, not whether the command is possible at this moment;
// IsAvailable tests both.
bool IsUserCommandServed(int32_t command) {
  const UserCommand* entry = FindUserCommand(command);
  return entry && entry->routine;
}

void TryUserForm(int16_t table, int16_t form, bool isForEntry) {
  // Set before the message is posted, because the receiving process reads it from there. For an
  // input form, the message also asks for a new record to try it with.
  gFormToTry = {table, form, isForEntry};
  PostProcessMessage(kApplicationProcessNumber, "RUNF"_4, isForEntry);
  BringProcessToFront(kApplicationProcessNumber);
}

void UserEnvironmentMenuCommand(int32_t command) {
  // Any command withdraws an earlier wish for the custom menus; kCustomMenusCommand sets it again
  // in its routine.
  gRequests->applicationMode = false;
  ProcHiliteMenu(0);
  if (HandleStandardMenuCommand(command)) return;
  // An error left by earlier work must not be taken for one of this command.
  PendingRuntimeError() = 0;
  // The table comes before the tests by menu, so a command with an entry of its own is never
  // passed on as an Edit or plug-in item. Menus of the form are served last, and only while the
  // list is in front.
  if (const UserCommand* entry = FindUserCommand(command)) {
    Run(*entry);
  } else if (MenuOfCommand(command) == kEditMenu) {
    RunEditCommand(command);
  } else if (MenuOfCommand(command) == kToolsMenu) {
    ChoosePluginMenuItem(ItemOfCommand(command), kOwnTools);
  } else if (ShowsList() && IsMenuOfForm(MenuOfCommand(command))) {
    RecordEntryHandleEvent(*GetUserList(), {.what = kFormMenu, .message = command});
  }
}

void UserEnvironmentMessage(const EventRecord& message) {
  const auto code = static_cast<OSType>(message.message);
  for (const auto& entry : kCommandOfMessage) {
    if (entry.message != code) continue;
    UserEnvironmentMenuCommand(entry.command);
    // The proposal was for this command alone. It is withdrawn afterwards, whether or not the user
    // has taken it.
    if (entry.command == kOpenDatabaseCommand) WithdrawProposedServer();
    return;
  }
  // The low byte says whether a new record should open with the form.
  if (code == "RUNF"_4) return ShowChangedForm(message.modifiers & 0xFF);
  if (IsExecuteMessage(message)) return RunExecuteMessage(message);
  HandleCommonHICommand(message);
}

void UpdateToolsMenu() {
  const MenuRef tools = GetApplicationMenu(kToolsMenu);
  // The lines of the menu are tidied only when the plug-ins' items have changed.
  if (UpdatePluginMenu(tools, kOwnTools)) TidyMenuLines(tools);
}

void UserEnvironmentUpdateMenus() {
  UserWindowSetTitle(false);
  // The form sets its own items, such as those of the Edit menu, which UserCommands then reports
  // as set elsewhere.
  if (saisierec* shown = GetShownUserForm()) shown->menus.UpdateMenus();
  for (const int32_t command : {kQuitUserCommand, kPreferencesUserCommand})
    EnableMenuItemByCommand(command, true);
  ShowAvailableCommands();
  UpdateWindowsMenu();
}

// By reference, so that the caller can also clear a request that it has carried out.
UserRequests& PendingUserRequests() { return *gRequests; }

}  // namespace zv
