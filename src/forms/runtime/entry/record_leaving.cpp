#include "forms/runtime/entry/record_leaving.h"

#include "data/structure/tables.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/standard_actions.h"
#include "net/protocol/record_format.h"

namespace zv {

bool EndEntryAsAnswered(saisierec& entry, SaveAnswer answer) {
  if (answer == SaveAnswer::kCancel) return false;
  const bool saves = answer == SaveAnswer::kSave;
  const ObjectGuard focused(entry.GetCurrentObject());
  if (saves && !entry.focus.LeaveToEnd()) return entry.entryDone;
  if (!saves && !entry.focus.ValidateFocus(false)) return false;
  if (!saves) entry.CancelEntry();
  if (!saves || RecordEntryPerformStandardAction(entry, kAcceptAction)) return true;
  entry.focus.GoBackTo(focused);
  return false;
}

SaveAnswer AnswerForUnchanged(saisierec& entry) {
  const bool isStored = entry.purpose == EntryPurpose::kRecord && !entry.isSubrecordEntry &&
                        entry.recordNumber != kNewRecord && entry.GetRecordBuffer();
  const bool follows = isStored && !entry.entryCancelled && entry.MayModify() &&
                       MayAccessRecords(entry.tableNumber, RecordAccess::kModify);
  return follows && entry.record.HasStoredRows() ? SaveAnswer::kSave : SaveAnswer::kDontSave;
}

bool LeaveRecord(saisierec& entry) {
  if (entry.IsBusy()) return false;
  LetPluginAreaStore(entry.focus.GetObject());
  const bool isChanged =
      (entry.MayModify() && entry.record.HasUserChanged()) || entry.record.HoldsEarlierRecords();
  return EndEntryAsAnswered(
      entry, isChanged ? entry.record.AskWhetherToSave() : AnswerForUnchanged(entry));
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
