/*
 * Lets the user pick the form in which a table's records are entered or listed, and brings table
 * and form on screen. AskForForm only asks, by a pop-up menu, and returns the form's id.
 * ShowChosenTable applies it through UseForm, which changes the settings in use and the stored
 * form list, and then switches the list or reopens the entry as needed. UserListFinish comes
 * before each of these, and if it returns false the screen is left as it is.
 */
#include "forms/runtime/userenv/table_choice.h"

#include <algorithm>
#include <span>
#include <tuple>
#include <vector>

#include "data/pseudores/pseudo_res_error.h"
#include "data/pseudores/stored_table.h"
#include "data/records/form_settings.h"
#include "data/records/table_state.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "forms/runtime/userenv/user_list.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/ui_menus.h"

namespace zv {
namespace {

// Returns the live setting, so writing to the result changes the form in use. The table must have
// a state.
FormReference& FormInUse(int16_t table, FormUse use) {
  TableFormSettings& settings = *StateOfTable(table)->forms;
  return use == FormUse::kInput ? settings.inputForm : settings.outputForm;
}

// Older forms don't say what they are made for. Those for paper are chosen when something is
// printed.
bool IsMadeFor(const FormRecord& form, FormUse use) {
  const bool tellsUsage = form.version == 2004 || form.version == 13877;
  // A usage of 0 fits both uses, 1 only input and 2 only output.
  return !tellsUsage || form.usage == 0 || form.usage == (use == FormUse::kInput ? 1 : 2);
}

std::vector<int16_t> OfferedForms(TableDefinition table, FormUse use, int16_t current) {
  std::vector<int16_t> positions;
  for (int16_t position = 1; position <= table.FormCount(); ++position) {
    const FormRecord& form = table.Form(position);
    if (form.IsHidden() || !IsModuleObjectVisible(kFormType, form.id)) continue;
    // The form in use is offered even if it is made for the other purpose, but not if it is
    // hidden.
    if (position == current || IsMadeFor(form, use)) positions.push_back(position);
  }
  return positions;
}

// The structure remembers it, unless a designer is at work on the table's forms. False: this one
// has been in use already, as when it is being tested, or is gone.
bool UseForm(int16_t table, const FormChoice& choice) {
  FormReference& inUse = FormInUse(table, choice.use);
  // The position is looked up with a copy, so a form that is gone leaves the setting as it was.
  FormReference chosen = inUse;
  chosen.form = choice.form;
  const int16_t position = FormReferenceIndex(chosen);
  if (position == 0) return false;
  // Has to be compared before the next line, which overwrites inUse.
  const bool isOther = inUse.form != choice.form;
  SetFormReferenceFromList(inUse, position);
  const auto note = [&](std::string& forms) -> OSErr {
    if (forms.size() < sizeof(FormListRecord)) return kPseudoResNotFound;
    auto& list = *reinterpret_cast<FormListRecord*>(forms.data());
    // The stored data is one FormListRecord with the FormRecords right behind it; their number
    // follows from the size that remains.
    const std::span entries(reinterpret_cast<const FormRecord*>(&list + 1),
                            (forms.size() - sizeof list) / sizeof(FormRecord));
    const auto found = std::ranges::find(entries, choice.form,
                                         [](const FormRecord& entry) { return int16_t{entry.id}; });
    if (found == entries.end()) return kPseudoResNotFound;
    (choice.use == FormUse::kInput ? list.inputForm : list.outputForm) =
        static_cast<int16_t>(found - entries.begin() + 1);
    return 0;
  };
  std::ignore =  // the choice holds until the end
      ChangeStoredTable(kTableFormsType, GetTable(table)->formList, note, IfHeld::kGiveUp);
  return isOther;
}

// The record that is open shows in the input form that is in use now.
void ReopenEntry() {
  // Noted before UserListFinish closes the entry, since the record to reopen is read from the
  // table's state.
  const RecordIdentity record{.record = StateOfTable(GetUserTable())->record};
  if (!UserListFinish(true)) return;
  VUserModeFormContext& list = *GetUserList();
  // A new record has no position in the list yet, so it can't be looked up there.
  if (record.record == kNewRecord) {
    list.OpenNewRecord(1);
  } else {
    list.OpenRecord(list.GetTableContext()->FindPosition(record), true, 1);
  }
}

}  // namespace

std::optional<FormChoice> AskForForm(int16_t table, FormUse use, Point place) {
  constexpr int16_t kFormsMenu = 991;
  const TableDefinition definition = GetTable(table);
  const int16_t current = FormReferenceIndex(FormInUse(table, use));
  const std::vector<int16_t> positions = OfferedForms(definition, use, current);
  if (positions.empty()) return std::nullopt;

  const MenuRef menu = NewMenu(kFormsMenu, PStr<255>());
  int16_t currentItem = 0;
  // Runs parallel to the menu: item n is forms[n - 1]. Hidden forms are left out, so an item's
  // number isn't the form's position in the table.
  std::vector<int16_t> forms;
  for (const int16_t position : positions) {
    forms.push_back(definition.Form(position).id);
    AppendMenuItemText(menu, definition.Form(position).name);
    if (position == current) currentItem = static_cast<int16_t>(CountMenuItems(menu));
  }
  // Stays 0 if the form in use isn't offered; then no item is underlined.
  if (currentItem != 0) SetItemStyle(menu, currentItem, kFaceUnderline);
  InsertMenu(menu, kHierarchicalMenu);
  const int16_t item = ItemOfCommand(PopUpMenuSelect(menu, place.v, place.h, currentItem));
  // The menu must leave the menu list before it is disposed of, or the list would keep a dead
  // handle.
  DeleteMenu(kFormsMenu);
  DisposeMenu(menu);
  if (item == 0) return std::nullopt;
  return FormChoice{use, forms[item - 1]};
}

void ShowChosenTable(int16_t table, const std::optional<FormChoice>& form) {
  // Runs before any switching, so that the list opens with the new form. The choice therefore
  // holds even if UserListFinish then refuses.
  const bool hasOther = form && UseForm(table, *form);
  if (table != GetUserTable()) {
    if (!UserListFinish(true)) return;
    UserListPrepareTable(table);
    UserListSwitchTable(table);
  } else if (hasOther && form->use == FormUse::kOutput) {
    // Switching to the same table builds the list anew in its other form. A new input form matters
    // at once only if an entry is open.
    if (UserListFinish(true)) UserListSwitchTable(table);
  } else if (hasOther && GetUserEntry()) {
    ReopenEntry();
  }
}

}  // namespace zv
