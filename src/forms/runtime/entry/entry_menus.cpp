#include "forms/runtime/entry/entry_menus.h"

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/standard_actions.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "platform/base/clock.h"
#include "shell/common_commands.h"
#include "shell/menu_bar.h"
#include "shell/menus/database_menus.h"
#include "shell/menus/menu_cache.h"
#include "shell/menus/menu_methods.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// --- The enable map ---

void Enable(SlotMap& map, std::initializer_list<StandardAction> actions, bool isPossible) {
  for (const StandardAction action : actions)
    map[action] = isPossible ? kSlotEnabled : kSlotDisabled;
}

void EnablePages(saisierec& entry, SlotMap& map) {
  const bool hasPages = entry.GetForm() && !entry.IsListForm();
  const int32_t page = entry.GetCurrentPage();
  Enable(map, {kNextPageAction, kLastPageAction}, hasPages && page < entry.GetForm()->PageCount());
  Enable(map, {kPreviousPageAction, kFirstPageAction}, hasPages && page > 1);
}

void EnableRecords(saisierec& entry, SlotMap& map) {
  VDBTableContext* records = entry.GetTableContext();
  const bool isStored =
      records && entry.purpose == EntryPurpose::kRecord && entry.recordNumber != kNewRecord;
  Enable(map, {kNextRecordAction, kLastRecordAction}, isStored && records->HasNext());
  Enable(map, {kPreviousRecordAction, kFirstRecordAction}, isStored && records->HasPrevious());
  Enable(map, {kDeleteRecordAction}, isStored && entry.MayModify());

  EntryList* list = entry.MayModify() ? entry.focus.GetHighlightList() : nullptr;
  Enable(map, {kOpenNewRecordAction, kOpenNewRecordAction2, kAddRowAction},
         entry.MayModify() && entry.focus.GetListToExtend());
  Enable(map, {kOpenRecordAction, kDeleteHighlightedAction, kEnterRowAction, kShowRecordAction},
         list && !list->IsHighlightEmpty());
}

EditStatus EditStatusOf(saisierec& entry) {
  if (VFormObject* focus = entry.GetCurrentObject()) return focus->GetEditStatus();
  EntryList* list = entry.focus.GetHighlightList();
  return {.clear = list && !list->IsHighlightEmpty(), .selectAll = list != nullptr};
}

void EnableEditing(saisierec& entry, SlotMap& map) {
  NameUndoItems();  // areas have names of their own
  const EditStatus status = EditStatusOf(entry);
  Enable(map, {kUndoAction}, status.undo || entry.undo.CanUndo());
  Enable(map, {kRedoAction}, status.redo || entry.undo.CanRedo());
  Enable(map, {kCutAction}, status.cut);
  Enable(map, {kCopyAction}, status.copy);
  Enable(map, {kPasteAction}, status.paste);
  Enable(map, {kClearAction}, status.clear);
  Enable(map, {kSelectAllAction}, status.selectAll);
}

// --- Menus ---

// The same in all Edit menus.
struct EditItem {
  int16_t item;
  StandardAction action;
  char key;  // with the command key; 0: none
};
constexpr EditItem kEditItems[] = {
    {1, kUndoAction, 'z'},  {2, kRedoAction, 0},  {4, kCutAction, 'x'},       {5, kCopyAction, 'c'},
    {6, kPasteAction, 'v'}, {7, kClearAction, 0}, {8, kSelectAllAction, 'a'},
};

// The menus may be this process's while the user types into a palette of another one.
bool PassToFrontProcess(const EditItem& item) {
  const ProcessNumber owner = GetProcessOfWindow(GetFrontProcessWindow());
  if (owner == 0 || owner == gProcesses.Current()) return false;
  if (item.key != 0) {
    PostProcessEvent(
        {.what = kKeyDown, .message = item.key, .when = TickCount(), .modifiers = kCommandModifier},
        owner);
  }
  return true;
}

// Whatever the menu, these are done here.
bool IsDoneByEntry(int16_t action) {
  return (action >= kUndoAction && action <= kShowClipboardAction) || action == kQuitAction ||
         action == kRedoAction || action == kPreferencesAction;
}

// A record that the action opens from a list takes the events that come behind it.
void RunActionAndTell(saisierec& entry, StandardAction action) {
  const bool worksOnList = (action >= kOpenRecordAction && action <= kOpenNewRecordAction) ||
                           (action >= kOpenNewRecordAction2 && action <= kShowRecordAction) ||
                           action == kAddRowAction;
  if (worksOnList) RecordEntryExecuteEvent(entry, kEventMenu);
  RecordEntryPerformStandardAction(entry, action);
  if (!worksOnList) RecordEntryExecuteEvent(entry, kEventMenu);
}

int16_t MenuBarOfForm(saisierec& entry) {
  FormRecord form;
  return entry.GetFormProperties(form) ? int16_t{form.menuBar} : int16_t{0};
}

// Answers whether a button has changed.
bool RecordEntryApplyEnableMap(saisierec& entry, const SlotMap& map) {
  bool hasChanged = false;
  for (FormObjectRecord& record : entry.CurrentChain()) {
    auto* control = dynamic_cast<VFormObject_Control*>(ObjectOf(&record));
    const size_t action = control ? control->GetStandardAction() : 0;
    if (action == kNoAction || action >= map.size() || map[action] == kSlotUnchanged) continue;
    const bool isDisabled = map[action] == kSlotDisabled;
    if (control->IsDisabled() == isDisabled) continue;
    control->SetDisabled(isDisabled);
    hasChanged = true;
  }
  return hasChanged;
}

}  // namespace

SlotMap EntryMenus::BuildEnableMap() {
  SlotMap map;
  map.fill(kSlotUnchanged);
  EnablePages(fEntry, map);
  if (fEntry.userModeFlag) Enable(map, {kCancelAction, kAcceptAction}, false);
  if (!fEntry.GetDialogContext()) EnableRecords(fEntry, map);
  Enable(map, {kDesignEnvironmentAction}, HasDesignAccess());
  Enable(map, {kShowClipboardAction}, true);
  Enable(map, {kUserEnvironmentAction}, HasUserModeAccess());
  Enable(map, {kApplicationModeAction}, true);
  if (IsWindowActiveForProcess(fEntry.GetEntryWindow())) EnableEditing(fEntry, map);
  return map;
}

bool EntryMenus::UpdateButtons() {
  if (fEntry.navigator) fEntry.navigator->UpdateNavigator();
  return RecordEntryApplyEnableMap(fEntry, BuildEnableMap());
}

void EntryMenus::UpdateOldButtons() {
  if (!fButtonsAreOld) return;
  if (UpdateButtons()) fEntry.window.DrawNow();
  fButtonsAreOld = false;
}

void EntryMenus::UpdateOldMenus() {
  if (fMenusAreOld) UpdateMenus();
}

void EntryMenus::UpdateMenus() {
  fMenusAreOld = false;
  SlotMap map = BuildEnableMap();
  // Of buttons methods decide. The menus may come from where there was nothing to accept.
  for (const StandardAction action : {kCancelAction, kAcceptAction})
    if (map[action] == kSlotUnchanged) map[action] = kSlotEnabled;
  EnableMenuItemsFromMap(map);
}

// False: what is being entered can't be stored.
bool EntryMenus::StoreTyped() {
  return fEntry.focus.CanLeaveFocus() && fEntry.focus.SaveEnteredRow();
}

// The methods hear of the command before the opener gets it, and find what was typed stored.
void EntryMenus::LeaveToOpener(int32_t command) {
  // Who quits is asked first whether any of it is to be saved.
  const bool quits = command == GetCommandOfSlot(kQuitSlot);
  if (fEntry.IsQueryByForm() || (!quits && !StoreTyped())) return;
  fEntry.record.ResetModifiedFlags();
  const StMenuChoice choice(0);
  RecordEntryExecuteEvent(fEntry, kEventMenu);
  fEntry.lastMenuResult = command;
}

// An item of the database's menus: of those that the form brings along, or of its process.
void EntryMenus::RunMenuItem(int32_t command, const MenuItemRecord& item) {
  const StMenuChoice choice(command);
  if (fEntry.IsQueryByForm() || (!item.LeavesEntryUnchecked() && !StoreTyped())) return;
  fEntry.record.ResetModifiedFlags();
  const int16_t action = item.action > 0 && item.action <= kAddRowAction ? item.action : 0;
  // A negative number makes all menus those of the form.
  const int16_t bar = MenuBarOfForm(fEntry);
  const bool isOfForm =
      IsMenuOfForm(MenuOfCommand(command)) || bar < 0 || (bar > 0 && bar == GetMenuBarNumber());
  if (!isOfForm && !IsDoneByEntry(action)) {
    RecordEntryExecuteEvent(fEntry, kEventMenu);
    fEntry.lastMenuResult = command;
  } else if (item.method.IsEmpty()) {
    if (MayChooseMenuItem(item)) RunActionAndTell(fEntry, static_cast<StandardAction>(action));
  } else if (fEntry.GetDialogContext()) {
    return;
  } else if (item.RunsInNewProcess()) {
    StartMethodOfMenuItem(item);
  } else if (const int16_t method = FindMethodOfMenuItem(item)) {
    RecordEntryExecuteEvent(fEntry, kEventMenu, {.method = method});
  }
}

void EntryMenus::MenuCommand(int32_t command) {
  if (MenuOfCommand(command) == 0) return;
  // The database may have a method for that.
  if (MenuOfCommand(command) == kAppleMenuId) {
    const EntryNesting nesting(fEntry);
    if (StoreTyped()) HandleStandardMenuCommand(command);
    return ProcHiliteMenu(0);
  }
  if (!IsEditMenu(MenuOfCommand(command))) fEntry.window.ComeForward();
  if (!HandleStandardMenuCommand(command) && !EditMenuCommand(command) &&
      !SendMenuToPluginArea(fEntry.GetCurrentObject(), command)) {
    // Of an item that a method has inserted the form's method hears.
    UserMenu::Find(MenuOfCommand(command))
        ? RunMenuItem(command, FindUserMenuItem(command).value_or(MenuItemRecord()))
        : LeaveToOpener(command);
  }
  ProcHiliteMenu(0);
  fEntry.FocusChanged();
}

void EntryMenus::ShowMenus() {
  if (!fEntry.GetDialogContext())
    InstallUserMenuBar(static_cast<int16_t>(std::abs(MenuBarOfForm(fEntry))));
}

bool EntryMenus::EditMenuCommand(int32_t command) {
  const auto* item = std::ranges::find(kEditItems, ItemOfCommand(command), &EditItem::item);
  if (!IsEditMenu(MenuOfCommand(command)) || item == std::end(kEditItems)) return false;
  if (PassToFrontProcess(*item)) return true;
  // Behind another window, say, the clipboard, nobody would see what happens here.
  const WindowRef front = GetFrontProcessWindow();
  if (front && front != fEntry.GetEntryWindow()) return true;
  RecordEntryPerformStandardAction(fEntry, item->action);
  if (fEntry.dialogCallback) fEntry.dialogCallback({}, kEventMenu, false);
  fEntry.FocusChanged();
  return true;
}

}  // namespace zv
