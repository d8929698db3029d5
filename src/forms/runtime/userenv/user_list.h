// The list in the main window of the user environment: the records of its current table in their
// output form. Records open in the same window, as the list's child.
//
// All of it belongs to the running process; only the application's has a list.
#pragma once

#include <cstdint>

#include "data/structure/form_reference.h"
#include "forms/runtime/list/list_records.h"

namespace zv {

constexpr OSType kUserWindowKind = "USER"_4;  // see design_windows.h

class VUserModeFormContext final : public saisierec_list {
 public:
  explicit VUserModeFormContext(TableDefinition table);

  void DrawInRect(const Rect* area) override;  // without records it says so

 protected:
  void NormaliseMarkers(ListMarkers& markers) const override;
};

// --- What is shown. Null: nothing of the kind. ---

int16_t GetUserTable();
VUserModeFormContext* GetUserList();
saisierec* GetUserEntry();      // the record that is open over the list
saisierec* GetShownUserForm();  // the innermost one: a record may open another from its subforms

// When a database has opened: the first table is current, and no table has a selection.
void ResetTablesForUserMode();
void SelectAllIfEmpty(int16_t table);  // without a current record
// Before another table shows: it gets the selection again that the user had there, where the
// relations of records that he opened have put others in its place. All records when he had none.
void UserListPrepareTable(int16_t table);

// --- Opening and closing ---

// In place of the list before, unless a record is open or a row can't be left. A form that has no
// row leaves the window without a list.
void UserListOpen(const FormReference& form);
void UserListClose();  // what is being entered is dropped
// Shows the table in its output form. While the list runs an event, that waits for the next
// UserListCheckChanges.
void UserListSwitchTable(int16_t table);
// When idle: follows what designers have done to the structure and to the form that shows.
void UserListCheckChanges();
// The designer at this screen puts another form of the table into use, and wants to see it. What
// others put into use is for those who open the database from then on.
void UserListTakeUsualForms(int16_t table);

// --- Finishing what is being entered. False: it is refused or can't be saved, and goes on. ---

// An open record that has changed is saved if the user wants that. It stays open unless closed.
[[nodiscard]] bool UserListFinish(bool closeChild);
enum class AfterEntry { kClose, kSameRecord, kNewRecord };
[[nodiscard]] bool UserEntryFinish(AfterEntry after, bool saveWithoutAsking = false);

// Around commands that change records or open dialogs: the list and its child stay as they are
// meanwhile, and follow at the end of the outermost one.
void UserCommandBegin();
void UserCommandEnd();

// --- The window (user_list_window.cpp) ---

// `refreshCount`: the server is asked how many records the table has.
void UserWindowSetTitle(bool refreshCount);
void UserWindowDraw();  // what is invalid
// Follows its grow box; without an event it has another size already.
void UserWindowResize(const EventRecord* event);

}  // namespace zv
