// Which object of an entry has the focus, and how it moves. An object keeps it as long as what was
// typed there is refused.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

class EntryList;

// --- Who has it. Null: none. ---

VFormObject* WindowGetFocusedObject(saisierec& entry);     // but a subform itself
VFrameTextEdit* RecordEntryGetFormView(saisierec& entry);  // the text that is being edited
// The list of the subform that has the focus, or one of whose objects has it.
EntryList* RecordEntryGetFocusedSubform(saisierec& entry);
// Whose highlighted rows commands work on: of such a subform, or the entry itself.
EntryList* RecordEntryGetHighlightList(saisierec& entry);
EntryList* ListOfForm(VFormContext& form);      // the form itself, when it is a list
EntryList* ListOfSubform(VFormObject* object);  // null for every other object

// A method of the running event has gone back to the object's field.
bool RecordEntryIsCurrentFieldObject(saisierec& entry, VFormObject& object);
inline void RecordEntryMarkFocusAtEventStart(saisierec& entry) {
  entry.focusAtEventStart = entry.currentObject;
}

// --- Leaving. False: the value is refused, and the focus stays. ---

bool RecordEntryCanLeaveFocus(saisierec& entry);  // stores what was typed; the focus stays too
// Nothing has the focus afterwards, and no row is entered. Without `validate` what was typed is
// dropped.
bool RecordEntryValidateFocus(saisierec& entry, bool validate);

// --- Moving ---

// A press of a button that cancels: nothing of what was typed is looked at any more.
bool LeadsOut(VFormObject& object);
// An object that takes no focus leaves it where it is, with the value stored. Null: nobody gets it.
bool RecordEntryActivateObject(saisierec& entry, VFormObject* object, FocusReason reason);
// The target, if there is one, else the first object in the order of entry.
void RecordEntryActivateFirstObject(saisierec& entry);
// As the tab key does, also from row to row of a list.
void RecordEntryMoveFocus(saisierec& entry, bool forward);
// Without a target, it only leaves an object that can no longer have the focus.
void RecordEntryGoToTargetObject(saisierec& entry);

}  // namespace zv
