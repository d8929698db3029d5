/*
 * Copies a stored choice list into an HList that a dialog shows, and reads the items back when the
 * user is done. Picking answers the selected row, or goes on to the modifying dialog if the user
 * asks for it and the list permits it. Modifying holds an EditLock from before the loading until
 * after the saving, finds the function for each button in a table, and merges its result with what
 * is stored by then.
 */
#include "data/lists/choice_list_dialogs.h"

#include <utility>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "resources/users/access.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kListObject[] = "MyEnumList";
constexpr uint8_t kEditableState = 1;

// A null parent means the top level. An item is appended before its sublist, because the recursive
// call needs it as the parent.
void AppendItems(HList& shown, const std::vector<ChoiceItem>& items, HListItem* parent) {
  for (const ChoiceItem& item : items) {
    HListItem* added = HListAppendNewItem(shown,
                                          {.text = item.text.View(),
                                           .kind = item.state,  // all of it, to be saved again
                                           .style = item.style},
                                          parent);
    if (!added) return;
    added->id = item.reference;
    added->icon = item.icon;
    added->isEditable = item.state & kEditableState;
    AppendItems(shown, item.sublist, added);
  }
}

std::vector<ChoiceItem> ReadItems(const HListItem* first) {
  std::vector<ChoiceItem> items;
  for (const HListItem* item = first; item; item = item->next) {
    // Bit 0 of the state comes from `isEditable`, the other bits from `kind`, where AppendItems
    // put them: a kind of 5 gives state 4 if the item is no longer editable, and 5 if it still is.
    const auto further = static_cast<uint8_t>(item->kind & ~kEditableState);
    const auto state = static_cast<uint8_t>(further | (item->isEditable ? kEditableState : 0));
    items.push_back(
        {item->text, item->icon, item->id, item->style, state, ReadItems(HListGetChildren(*item))});
  }
  return items;
}

// In a dialog the list is the value of a variable; setting it shows the list anew.
void Refresh(Dialog& dialog, HList& list) {
  // The dialog gets a reference to the list itself, so the list must outlive it; both callers
  // declare the list first, and it is destroyed last.
  HListRebuildRows(list);
  dialog.SetLong(kListObject, AddrToRef(&list));
}

PStr<255> SelectedText(const HList& list) {
  const HListItem* item = HListGetSelectedItem(list);
  return item ? PStr<255>(item->text) : PStr<255>();
}

Counted<HListItem> NewChoice(HList& list) {
  Counted<HListItem> item = HListNewItem(list, {});
  if (item) item->isEditable = true;
  return item;
}

// The user can write at once.
void EditItem(Dialog& dialog, HList& list, HListItem& item) {
  HListSelectItem(list, item);
  Refresh(dialog, list);
  dialog.Focus(kListObject);
  HListEditSelectedItem(list);
}

// The new item goes before the selected one, or before the first when nothing is selected. An
// empty list has neither, so it is appended there.
void InsertChoice(Dialog& dialog, HList& list) {
  HListItem* existing = HListGetSelectedItem(list);
  if (!existing) existing = list.items.first;
  const Counted<HListItem> item = NewChoice(list);
  if (!item) return;
  if (existing)
    HListInsertItemBefore(list, *existing, item);
  else
    HListAppendItem(list, item);
  EditItem(dialog, list, *item);
}

void AppendChoice(Dialog& dialog, HList& list) {
  const Counted<HListItem> item = NewChoice(list);
  if (!item) return;
  HListAppendItem(list, item);
  EditItem(dialog, list, *item);
}

void DeleteChoice(Dialog& dialog, HList& list) {
  HListItem* item = HListGetSelectedItem(list);
  if (!item) return;
  // Must be asked before the deletion, while there is still a selection to start from.
  HListItem* neighbour = HListGetSelectionNeighbour(list);
  HListDeleteItem(list, *item);
  if (neighbour) HListSelectItem(list, *neighbour);
  Refresh(dialog, list);
}

void SortChoices(Dialog& dialog, HList& list) {
  HListSort(list);
  Refresh(dialog, list);
}

// Connects a dialog object with the function that a hit on it runs. Hits on objects that are not
// in the table do nothing in RunActions.
struct Action {
  const char* object;
  void (*run)(Dialog&, HList&);
};
constexpr Action kActions[] = {{"bInsert", InsertChoice},
                               {"bAppend", AppendChoice},
                               {"bSort", SortChoices},
                               {"bDelete", DeleteChoice}};

void RunActions(Dialog& dialog, HList& list) {
  PStr<31> hit;
  const StPort before;
  if (list.view.window) SetPortWindowPort(list.view.window);  // the list draws as it changes
  while (dialog.Step(hit)) {
    for (const Action& action : kActions)
      if (hit == action.object) action.run(dialog, list);
  }
  HListEndEditing(list);
}

std::unique_ptr<Dialog> OpenWith(const char* form, int16_t id, HList& list) {
  std::unique_ptr<Dialog> dialog = gDialogHost.Open(form, nullptr);
  if (!dialog) return nullptr;
  dialog->SetText("mess0", GetChoiceListName(FindChoiceListById(id)));
  Refresh(*dialog, list);
  dialog->Focus(kListObject);  // it takes the arrow keys
  return dialog;
}

// A value that is none of the choices stays, unless the user selects one.
void SelectValue(HList& list, PView value) {
  if (!value.empty() && !HListSelectItemByText(list, value, true)) HListSelectNothing(list);
}

}  // namespace

// Selects the first row to begin with. SelectValue, called afterwards, leaves that for an empty
// value and otherwise moves or clears the selection.
void ShowChoiceList(const ChoiceList& list, HList& shown) {
  HListClear(shown);
  shown.options.minimumRowHeight = list.shortAttribute;
  AppendItems(shown, list.items, nullptr);
  HListRebuildRows(shown);
  if (HListItem* first = HListGetRowItem(&shown, 1)) HListSelectItem(shown, *first);
}

// Fills in the items alone; the other fields have their defaults. ModifyChoiceListDialog therefore
// takes only the items and keeps the rest from its own copy.
ChoiceList ReadChoiceList(HList& shown) {
  ChoiceList list;
  list.items = ReadItems(shown.items.first);
  return list;
}

bool PickChoiceListValueDialog(int16_t id, PStr<255>& text) {
  // Emptied at once, so a cancelled dialog leaves the text empty and not at the value so far.
  const PStr<255> before = std::exchange(text, {});
  ChoiceList choices;
  if (LoadChoiceList(id, choices) != 0) return false;
  bool modifies = false;
  {
    HList list;
    ShowChoiceList(choices, list);
    SelectValue(list, before);
    const std::unique_ptr<Dialog> dialog = OpenWith("GetEnumList", id, list);
    if (!dialog) return false;
    dialog->Enable("bModify", choices.mayBeModified);
    PStr<31> hit;
    while (!modifies && dialog->Step(hit)) modifies = choices.mayBeModified && hit == "bModify";
    if (!modifies && (dialog->WasCancelled() || !HListGetSelectedItem(list))) return false;
    // Nothing need be selected on the way to the modifying dialog; the value so far is then passed
    // on, to be looked up there again.
    text = HListGetSelectedItem(list) ? SelectedText(list) : before;
  }
  return modifies ? ModifyChoiceListDialog(id, text) : true;
}

bool ModifyChoiceListDialog(int16_t id, PStr<255>& text) {
  const PStr<255> before = std::exchange(text, {});
  // Must come before the lock, which looks for the resource from the current file on.
  const StPseudoResFile structure(StructurePseudoResFile());
  const EditLock lock(kChoiceListType, id);
  if (lock.IsHeldByOther()) Alert(kListIsEditedText);
  ChoiceList choices;
  if (!lock.IsHeld() || LoadChoiceList(id, choices) != 0) return false;

  HList list;
  list.options.isEditable = true;
  // `choices` stays as it was loaded, for the merge to compare with. An empty list gets one
  // editable item in `changed` alone, so that there is a row to write in.
  ChoiceList changed = choices;
  if (changed.items.empty()) changed.items.push_back({.state = 1});
  ShowChoiceList(changed, list);
  SelectValue(list, before);  // it stays, unless the user selects another one
  const std::unique_ptr<Dialog> dialog = OpenWith("ModifyEnumList", id, list);
  if (!dialog) return false;
  RunActions(*dialog, list);
  if (dialog->WasCancelled()) return false;
  text = SelectedText(list);
  changed.items = ReadChoiceList(list).items;
  ChoiceList stored;  // perhaps by another process of this program
  if (LoadChoiceList(id, stored) != 0 ||
      SaveChoiceList(id, MergeChoiceLists(choices, changed, stored)) != 0) {
    Alert(kListNotSavedText);
    return false;
  }
  // The changes are saved even when nothing is selected; the answer is then false, as there is no
  // value to give.
  return HListGetSelectedItem(list) != nullptr;
}

}  // namespace zv
