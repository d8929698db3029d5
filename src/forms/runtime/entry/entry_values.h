// The record of an entry: whether it has changed, and whether it is complete.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

// Methods see no field as just modified any more: of its record, of the related ones that it shows,
// and of `other`.
void RecordEntryResetModifiedFlags(saisierec& entry, RecordBuffer* other = nullptr);
// Whether there may be something to save.
bool RecordEntryIsRecordModified(saisierec& entry);
bool HasTypedText(saisierec& entry);  // that no field has taken yet
// Whether any of it, or of the values, came after the form had prepared the record.
bool HasUserChanged(saisierec& entry);
// The row of a subform in which the focus is. False: it can't be saved, and the user knows why.
[[nodiscard]] bool SaveEnteredRow(saisierec& entry);

// The user has pressed or changed the object: its event runs, whose methods may refuse an accept.
void RecordEntryCommitObject(saisierec& entry, VFormObject& object, int32_t event);

// Lets the user pick a text of the list for the object with the focus. False: none was picked.
bool RecordEntryInsertChoice(saisierec& entry, int16_t list);

// Tells the user about the first field that must not be empty, but is. False: there is none.
bool RecordEntryCheckMandatory(saisierec& entry);

}  // namespace zv
