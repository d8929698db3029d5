/*
 * Tells whether an entry holds changes, and carries out what follows when the user works on one of
 * its objects. Changes are looked for in the editor of the form, in the record buffer and in the
 * related records. A commit saves the row of a focused subform, clears the change bits, runs the
 * event and checks mandatory fields last. The flags entryDone, entryCancelled and entryRejected
 * carry an accept or a refusal from one step to the next.
 */
#include "forms/runtime/entry/entry_values.h"

#include "data/lists/choice_list_dialogs.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/control.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "toolbox/controls/text/frame_text_edit.h"

namespace zv {
namespace {

bool PickChoice(saisierec& entry, int16_t list, PStr<80>& text) {
  // Drawn first, as the dialog then runs its own loop on top of the form.
  DrawFormFrameNow(entry);
  const EntryNesting dialogIsUp(entry.eventNesting);
  return PickChoiceListValueDialog(list, text);
}

}  // namespace

void RecordEntryResetModifiedFlags(saisierec& entry, RecordBuffer* other) {
  // In a dialog context nothing is reset, not even `other`.
  if (entry.GetDialogContext()) return;
  const auto reset = [](RecordBuffer* buffer) {
    if (buffer) ClearFormChangeBits(*buffer);
  };
  reset(other);
  reset(entry.GetRecordBuffer());
  // Tables count from 1. One that the entry shows may still have no state or no buffer.
  for (int16_t table = 1; table <= CountTables(); ++table) {
    const TableState* state = entry.tableMask.Has(table) ? StateOfTable(table) : nullptr;
    if (state) reset(state->buffer.get());
  }
}

bool RecordEntryIsRecordModified(saisierec& entry) {
  const TableState* state = StateOfTable(entry.tableNumber);
  if (!state) return false;
  const RecordBuffer* buffer = entry.GetRecordBuffer();
  // A focused subform is enough for true, as is an open transaction under the automatic setting,
  // even if no value differs.
  return state->isModified || (buffer && IsRecordBufferModified(*buffer)) ||
         AreRelatedRecordsModified(entry.tableNumber) || HasTypedText(entry) ||
         RecordEntryGetFocusedSubform(entry) ||
         (AutoTransactionSetting() && gRecordHost.Current().inTransaction);
}

bool HasTypedText(saisierec& entry) {
  const VFrameTextEdit* editor = RecordEntryGetFormView(entry);
  return editor && editor->IsModified();
}

bool HasUserChanged(saisierec& entry) {
  const RecordBuffer* buffer = entry.GetRecordBuffer();
  // Only changes since changesBefore was noted count: with 2 noted, a count of 2 says nothing and
  // 3 says true.
  return HasTypedText(entry) || (buffer && CountFieldChanges(*buffer) != entry.changesBefore) ||
         (!entry.isSubrecordEntry && AreRelatedRecordsModified(entry.tableNumber));
}

bool SaveEnteredRow(saisierec& entry) {
  EntryList* subform = RecordEntryGetFocusedSubform(entry);
  return !subform || subform->GetEnteredRow() == kNoRow || subform->SaveCurrentRecord();
}

void RecordEntryCommitObject(saisierec& entry, VFormObject& object, int32_t event) {
  if (entry.eventsSuppressed) return;
  const ObjectGuard guard(&object);
  // Only a cancel, with both flags set, skips the save of the row.
  if (!(entry.entryDone && entry.entryCancelled) && !SaveEnteredRow(entry)) {
    entry.entryDone = false;  // an accept waits until the row can be saved
    return;
  }
  // Saving the row may have removed the object.
  if (!guard) return;
  RecordEntryResetModifiedFlags(entry);
  // Cleared before the event, so that only a refusal made during it stops the accept.
  entry.entryRejected = false;
  RecordEntryExecuteEvent(entry, event, {.object = &object, .subContext = &object.GetContext()});
  // A refused accept skips the check of mandatory fields, and so its message. A cancel keeps
  // entryDone as it is.
  if (entry.entryDone && !entry.entryCancelled)
    entry.entryDone = !entry.entryRejected && !RecordEntryCheckMandatory(entry);
  // The variable of a button tells which one ended the entry, else only whose event runs.
  if (guard && !entry.entryDone && IsMomentaryControl(object)) object.SetLongValue(0);
}

bool RecordEntryInsertChoice(saisierec& entry, int16_t list) {
  PStr<80> choice;
  if (list == DisplayAttributes::kNoList || !PickChoice(entry, list, choice)) return false;
  auto* control = dynamic_cast<VFormObject_Control*>(entry.GetCurrentObject());
  if (VFrameTextEdit* editor = control ? control->GetEditFrame() : nullptr) {
    VText text;
    text.FromPString(choice);
    int32_t start = 0, end = 0;
    editor->GetSelection(start, end);
    // With a bare caret the choice replaces the whole text; with characters 2 to 5 selected, only
    // those.
    if (start == end) editor->SelectAll();  // a choice is a whole value
    editor->SetText(text, TextPart::kSelection);
    control->SetModified(true);
  }
  RecordEntryCanLeaveFocus(entry);  // what it refuses stays modified
  // True says that a choice was picked, even if the object had no editor or refused the text.
  return true;
}

}  // namespace zv
