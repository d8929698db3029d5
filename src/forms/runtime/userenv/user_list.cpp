/*
 * Keeps the list of the user environment: the table and form it shows, the record opened from it,
 * and the selections of tables that were left. The state is held per process. UserListSwitchTable
 * and UserListCheckChanges settle on a form and hand it to UserListOpen, which replaces the list
 * only when no record is open and the typed value is accepted. An entry ends through
 * UserEntryFinish, whose refusal stops the caller. Calls of UserCommandBegin and UserCommandEnd
 * must balance, as only the outermost pair prepares and tidies up.
 */
#include "forms/runtime/userenv/user_list.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <tuple>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/form_settings.h"
#include "data/records/named_selections.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/record_leaving.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/userenv/table_list.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/keep_alive.h"
#include "net/protocol/resource_types.h"
#include "shell/app_window.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/save_question.h"
#include "shell/session.h"

namespace zv {
namespace {

// Another one: the resource has been written.
struct ResourceStamp {
  uint32_t date = 0;
  int16_t writes = 0;
  bool operator==(const ResourceStamp&) const = default;
};

ResourceStamp StampOf(ResType type, int16_t id) {
  const Handle resource = GetPseudoResource(type, id);
  if (!resource) return {};
  return {GetPseudoResourceHandleDate(resource), GetResourceWriteCount(type, id)};
}

// What a list is made from.
struct FormVersion {
  int16_t id = 0;  // 0: no form
  ResourceStamp formStamp, formMethodStamp;
  bool operator==(const FormVersion&) const = default;
};

FormVersion VersionOf(const FormReference& form) {
  const int16_t position = FormReferenceIndex(form);
  if (position == 0) return {};
  const int16_t id = form.table.Form(position).id, method = form.table.Form(position).methodId;
  // Writing either the form or its method makes the version differ, and the list is then loaded
  // anew. A form without a method has an empty stamp in that place.
  return {id, StampOf(kFormType, id), method ? StampOf(kCodeType, method) : ResourceStamp()};
}

// By which the user's choice is told from that of the designer.
struct UsualForms {
  int16_t input = 0, output = 0;  // ids; 0: none
};

// Anything outside 1 to FormCount() gives 0, so a position past the last form reads as none.
int16_t IdOfForm(TableDefinition table, int16_t position) {
  const bool isThere = position > 0 && position <= table.FormCount();
  return isThere ? int16_t{table.Form(position).id} : int16_t{0};
}

struct UserListState {
  int16_t table = 1;
  // Set when a switch is asked for while the list is busy; UserListCheckChanges takes it up later.
  int16_t pendingTable = 0;  // 0: none
  std::unique_ptr<VUserModeFormContext> currentUserList;
  FormVersion shownForm;                     // also one that gave no list
  std::map<int16_t, UsualForms> usualForms;  // by table, as the designer had them last
  TableSet followedForms;                    // of tables that take over the next ones
  ResourceStamp structureStamp;
  TableSet keptSelections;  // on the server, of tables that the user has left
  int32_t userCommandDepth = 0;
  std::optional<EntryNesting> commandTaker;  // while a command is under way
};
PerProcess<UserListState> gState;

TableFormSettings& FormsOfUserTable() { return *StateOfTable(GetUserTable())->forms; }

bool IsListBusy() {
  const saisierec *list = GetUserList(), *child = GetUserEntry();
  return (list && list->IsBusy()) || (child && child->IsBusy());
}

std::unique_ptr<VUserModeFormContext> LoadList(const FormReference& form) {
  auto list = std::make_unique<VUserModeFormContext>(GetTable(GetUserTable()));
  // A form that can't be loaded, or whose rows have no height, gives no list, and the callers then
  // go on without one.
  if (!list->LoadForm(form, true) || list->GetRowHeight() == 0) return nullptr;
  list->SetWindow(std::make_unique<VFormWindow>(gMainWindow));
  return list;
}

// Where the process has chosen none, where the chosen one is gone, and in place of one that was the
// usual one until the designer at this screen has put another into use.
void ChooseUsualForms() {
  TableFormSettings& forms = FormsOfUserTable();
  const TableDefinition table = forms.definition;
  const FormListRecord* usual = table.Forms();
  if (!usual) return;
  const bool isFollowed = gState->followedForms.Has(GetUserTable());
  const auto choose = [&](FormReference& form, int16_t position, int16_t& known) {
    const int16_t now = IdOfForm(table, position),
                  shown = IdOfForm(table, FormReferenceIndex(form));
    // With 12 known as the usual form and shown, and 15 the usual one now, a followed table
    // changes to 15; had the process chosen 20, it would keep 20. Where no valid form is shown,
    // the usual one is taken whether the table is followed or not.
    const bool isReplaced = isFollowed && shown == known && now != known;
    if (now != 0 && (shown == 0 || isReplaced)) SetFormReferenceFromList(form, position);
    // isFollowed was read before, so a new input form doesn't keep a new output form from being
    // taken in the same call.
    if (now != known) gState->followedForms.Remove(GetUserTable());
    known = now;
  };
  UsualForms& known = gState->usualForms[GetUserTable()];
  choose(forms.inputForm, usual->inputForm, known.input);
  choose(forms.outputForm, usual->outputForm, known.output);
}

std::string NameOfKeptSelection(int16_t table) { return std::to_string(table) + "zzlist"; }

void KeepSelection(int16_t table) {
  const TableState* state = StateOfTable(table);
  if (!state || SelectedForRecords().Has(table)) return;
  // An empty selection isn't copied, and an older copy no longer counts.
  const bool isKept =
      state->selectionCount > 0 && CopyNamedSelection(NameOfKeptSelection(table), table) == 0;
  isKept ? gState->keptSelections.Add(table) : gState->keptSelections.Remove(table);
}

void BringBackSelection(int16_t table) {
  // The copy serves only if it proves to be of this table; otherwise the selection is emptied, and
  // UserListPrepareTable goes on to select all records.
  const bool isBack =
      gState->keptSelections.Has(table) && UseNamedSelection(NameOfKeptSelection(table)) == table;
  isBack ? UnloadCurrentRecord(table) : SetSelectionSize(table, 0);
}

void FollowStructure() {
  const ResourceStamp stamp = StampOf("XCXC"_4, 0);
  if (std::exchange(gState->structureStamp, stamp) == stamp) return;
  PollServer();
  InvalidateTableList();
}

// What was typed is looked at only when it is to be saved.
SaveAnswer DecideAboutSaving(saisierec& child, bool saveWithoutAsking) {
  LetPluginAreaStore(child.focus.GetObject());
  if (!child.focus.HasTypedText()) RecordEntrySendMessage(child, kFormEntryEnds);
  if (!child.record.HasUserChanged()) return AnswerForUnchanged(child);
  // A cancelled entry isn't saved even then; UserCommandEnd relies on this when it closes a record
  // without a question.
  if (saveWithoutAsking) return child.entryCancelled ? SaveAnswer::kDontSave : SaveAnswer::kSave;
  return child.record.AskWhetherToSave();
}

bool CloseChild(VUserModeFormContext& list) {
  if (!RecordEntryCloseChildEntry(list)) return false;
  for (int16_t table = 1; table <= CountTables(); ++table) UnloadCurrentRecord(table);
  return true;
}

// A new record that was dropped leaves none to show.
bool ShowRecordAgain(VUserModeFormContext& list, int32_t page) {
  if (!RecordEntryFinishChildRecord(list)) return false;
  // The position is looked up from the record's number once the entry is finished. When the record
  // can't be opened there, the child is closed instead, and that counts as success, too.
  const RecordIdentity record{.record = list.child->recordNumber};
  return list.OpenRecord(list.GetTableContext()->FindPosition(record), true, page) ||
         CloseChild(list);
}

}  // namespace

VUserModeFormContext::VUserModeFormContext(TableDefinition table)
    : VFormContext(table, true), saisierec_list(table) {
  showScrollBars = userModeFlag = true;
  highlightMode = HighlightMode::kSeveral;
  doubleClickAction = kOpenRecordAction;
  doubleClickBelowAction = kOpenNewRecordAction2;
  enterRowsInPlace = true;
  deleteKeyAllowed = true;
}

// The main window can be resized, whatever the form says.
void VUserModeFormContext::NormaliseMarkers(ListMarkers& markers) const {
  constexpr int16_t kSmallest = 70, kLargest = 32000;
  saisierec_list::NormaliseMarkers(markers);
  if (!GetForm()) return;
  FormSizeRule& size = GetForm()->size;
  size.isResizable = true;
  size.hasFixedWidth = size.hasFixedHeight = false;
  size.minimumWidth = size.minimumHeight = kSmallest;
  size.maximumWidth = size.maximumHeight = kLargest;
}

// --- What is shown ---

int16_t GetUserTable() { return gState->table; }
VUserModeFormContext* GetUserList() { return gState->currentUserList.get(); }
saisierec* GetUserEntry() { return GetUserList() ? GetUserList()->child.Get() : nullptr; }
saisierec* GetShownUserForm() {
  saisierec* shown = GetUserList();
  while (shown && shown->child) shown = shown->child.Get();
  return shown;
}

void ResetTablesForUserMode() {
  gState->table = 1;
  gState->keptSelections = {};
  UserWindowSetTitle(false);
  for (int16_t table = 1; table <= CountTables(); ++table) {
    StateOfTable(table)->position = 0;
    const TableDefinition definition = GetTable(table);
    if (const FormListRecord* usual = definition.Forms())
      gState->usualForms[table] = {IdOfForm(definition, usual->inputForm),
                                   IdOfForm(definition, usual->outputForm)};
  }
  SetSelectionSize(0, 0);
}

void SelectAllIfEmpty(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state || state->selectionCount > 0) return;
  UnloadCurrentRecord(table);
  std::ignore = SelectWholeTable(*state);  // the list shows it
}

void UserListPrepareTable(int16_t table) {
  // Needs the table that is being left, so this has to run before UserListSwitchTable changes the
  // state. The test for an empty selection comes last, after a kept one had its chance to return.
  KeepSelection(GetUserTable());
  if (SelectedForRecords().Has(table)) BringBackSelection(table);
  SelectAllIfEmpty(table);
}

// --- Opening and closing ---

void UserListOpen(const FormReference& form) {
  // An open record isn't closed here; UserListSwitchTable does that beforehand.
  if (GetUserEntry() || IsListBusy() || !UserListFinish(true)) return;
  const StSuspendUpdates suspended;
  UserListClose();
  // Noted before the load, and so even if that fails. Otherwise UserListCheckChanges would find a
  // difference and try the same form again at each idle.
  gState->shownForm = VersionOf(form);
  gState->currentUserList = LoadList(form);
  if (saisierec* list = GetUserList()) RecordEntrySendMessage(*list, kFormOpened);
  InvalWindowBounds(gMainWindow);
  UserWindowSetTitle(true);
}

void UserListClose() {
  if (saisierec* list = GetUserList()) RecordEntrySendMessage(*list, kFormClosed);
  gState->currentUserList.reset();
}

void UserListSwitchTable(int16_t table) {
  if (!StateOfTable(table)) return;
  if (IsListBusy()) {
    gState->pendingTable = table;
    return;
  }
  if (!UserListFinish(true)) return;
  // From here on FormsOfUserTable() means the new table, so the old entry has to be finished
  // before.
  gState->table = table;
  gDesignHost.EnsureDefaultForms(GetTable(table), nullptr, {});
  ChooseUsualForms();
  InvalidateTableList();
  if (IsApplicationProcess()) UserListOpen(FormsOfUserTable().outputForm);
}

void UserListTakeUsualForms(int16_t table) {
  if (UserListState* state = gState.Of(kApplicationProcessNumber)) state->followedForms.Add(table);
}

// The list waits for a record that is open, or a row that is being typed.
void UserListCheckChanges() {
  if (IsListBusy() || !StateOfTable(GetUserTable())) return;
  FollowStructure();
  if (const int16_t table = std::exchange(gState->pendingTable, int16_t{0});
      table != GetUserTable())
    UserListSwitchTable(table);
  ChooseUsualForms();
  const bool isEntering =
      GetUserEntry() || (GetUserList() && GetUserList()->GetEnteredRow() != kNoRow);
  if (!isEntering && VersionOf(FormsOfUserTable().outputForm) != gState->shownForm)
    UserListOpen(FormsOfUserTable().outputForm);
}

// --- Finishing ---

bool UserListFinish(bool closeChild) {
  // False means that the entry stays and the caller must give up its own step. With no list there
  // is nothing to finish.
  if (GetUserEntry())
    return UserEntryFinish(closeChild ? AfterEntry::kClose : AfterEntry::kSameRecord);
  return !GetUserList() || GetUserList()->focus.ValidateFocus(true);
}

bool UserEntryFinish(AfterEntry after, bool saveWithoutAsking) {
  saisierec* child = GetUserEntry();
  if (!child) return true;
  VUserModeFormContext& list = *GetUserList();
  // A child that isn't of the list is left together with what is below it, and `after` isn't
  // looked at.
  if (!list.child.IsOfList()) return LeaveRecordsBelow(list);
  // Records are finished from the inside out, since a refusal further in must leave this one open.
  if (child->child) {
    if (!LeaveRecordsBelow(*child)) return false;
    UserWindowSetTitle(false);  // the next question is about this one
    child->window.DrawNow();
  }
  // IsBusy() is tested first, so that no question is asked about a child that can't be finished
  // now.
  if (child->IsBusy() || !EndEntryAsAnswered(*child, DecideAboutSaving(*child, saveWithoutAsking)))
    return false;
  child->isNewRecordEntry = after == AfterEntry::kNewRecord;
  switch (after) {
    case AfterEntry::kClose: return CloseChild(list);
    case AfterEntry::kSameRecord: return ShowRecordAgain(list, child->GetCurrentPage());
    case AfterEntry::kNewRecord: return list.OpenNewRecord(child->GetCurrentPage());
  }
  return false;
}

// --- Commands ---

void UserCommandBegin() {
  constexpr int32_t kKeyOfNoWindow = "user"_4;
  // Only the outermost call goes on: with two nested commands the depth runs 1, 2, 1, 0, and the
  // tidying waits for the 0.
  if (gState->userCommandDepth++ > 0) return;
  SetWindowEntryKey(kUserWindowKind, kKeyOfNoWindow);  // palettes hide
  if (saisierec* taker = GetShownUserForm()) gState->commandTaker.emplace(*taker);
  // Searches and "Show Subset" change what is highlighted without an event of the list.
  if (saisierec* list = GetUserList()) PublishUserSet(*list);
}

void UserCommandEnd() {
  if (--gState->userCommandDepth > 0) return;
  RestoreWindowEntryKey(kUserWindowKind);
  // Given back before the step below, which may close the form it was made from.
  gState->commandTaker.reset();
  // The command has left the entry without its record, so there is nothing to save. Marking it as
  // cancelled makes DecideAboutSaving answer without a question.
  if (saisierec* child = GetUserEntry(); child && !child->GetRecordBuffer()) {
    child->entryCancelled = true;
    std::ignore = UserEntryFinish(AfterEntry::kClose, true);
  }
  if (saisierec* shown = GetShownUserForm()) {
    RecordEntryAfterExecute(*shown);
    shown->window.DrawNow();
  }
  UserWindowSetTitle(true);
}

}  // namespace zv
