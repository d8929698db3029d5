#include "forms/runtime/entry/record_leaving.h"

#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/standard_actions.h"

namespace zv {

bool EndEntryAsAnswered(saisierec& entry, SaveAnswer answer) {
  if (answer == SaveAnswer::kCancel) return false;
  const bool saves = answer == SaveAnswer::kSave;
  const ObjectGuard focused(entry.GetCurrentObject());
  if (saves && !entry.focus.LeaveToEnd()) return entry.entryDone;
  if (!saves && !entry.focus.ValidateFocus(false)) return false;
  if (RecordEntryPerformStandardAction(entry, saves ? kAcceptAction : kCancelAction)) return true;
  entry.focus.GoBackTo(focused);
  return false;
}

bool LeaveRecord(saisierec& entry) {
  if (entry.IsBusy()) return false;
  LetPluginAreaStore(entry.focus.GetObject());
  SaveAnswer answer = SaveAnswer::kDontSave;
  if (entry.MayModify() && entry.record.HasUserChanged()) {
    const EntryNesting dialogIsUp(entry);
    answer = AskSaveRecord(entry.GetEntryWindow());
  }
  return EndEntryAsAnswered(entry, answer);
}

bool LeaveRecordsBelow(saisierec& entry) {
  if (!entry.child) return true;
  saisierec& child = *entry.child;
  if (!LeaveRecordsBelow(child) || !LeaveRecord(child)) return false;
  child.isNewRecordEntry = false;  // no further one is offered
  entry.focus.GetHighlightList()->FollowEndedRecord(entry);
  if (entry.child) return false;
  DrawFormFrameNow(entry);  // the rows keep these values behind the next question
  return true;
}

}  // namespace zv
