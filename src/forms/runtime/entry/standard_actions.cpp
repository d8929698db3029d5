// What buttons do to an entry without a method, and which of them can be pressed now.
#include <optional>

#include "forms/model/runtime/control.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/alerts.h"

namespace zv {

bool saisierec::PerformStandardAction(VFormObject& object, int32_t) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  return !active ||
         PerformStandardAction(static_cast<StandardAction>(active->standardAction), &object);
}

bool saisierec::PerformStandardAction(StandardAction action, VFormObject* object) {
  switch (action) {
    case kCancelAction: EndEntry(false); return true;
    case kAcceptAction:
    case kNextRecordAction:
    case kPreviousRecordAction:
    case kFirstRecordAction:
    case kLastRecordAction: return Accept(action);
    case kDeleteRecordAction: return DeleteRecord();
    case kNextPageAction: TurnPage(GetCurrentPage() + 1); return true;
    case kPreviousPageAction: TurnPage(GetCurrentPage() - 1); return true;
    case kFirstPageAction: TurnPage(1); return true;
    case kLastPageAction: TurnPage(GetForm()->PageCount()); return true;
    case kTabPageAction:
      if (object) RequestPage(object->GetLongValue());
      return true;
    case kUndoAction:
    case kCutAction:
    case kCopyAction:
    case kPasteAction:
    case kClearAction:
    case kSelectAllAction:
    case kRedoAction: Edit(action); return true;
    default: return true;
  }
}

bool saisierec::Accept(StandardAction reason) {
  if (IsMandatoryValueMissing()) return false;
  outcome.isDone = true;
  outcome.isCancelled = false;
  outcome.reason = reason;
  return true;
}

bool saisierec::AcceptStands() { return !outcome.isRejected && !IsMandatoryValueMissing(); }

bool saisierec::DeleteRecord() {
  constexpr int16_t kQuestions = 27, kDeleteThisRecord = 11;
  if (!AlertFormat(GetEntryWindow(), kQuestions, kDeleteThisRecord, {})) return false;
  outcome.isDone = outcome.isCancelled = true;
  outcome.reason = kDeleteRecordAction;
  return true;
}

void saisierec::TurnPage(int32_t page) {
  if (page < 1 || page > GetForm()->PageCount() || page == GetCurrentPage()) return;
  if (ValidateFocus(true)) GoToPage(page);
}

void saisierec::Edit(StandardAction action) {
  const ObjectGuard focus(GetCurrentObject());
  if (!focus) return;
  switch (action) {
    case kUndoAction: focus->Undo(); return;
    case kRedoAction: focus->Redo(); return;
    case kCopyAction: focus->Copy(); return;
    case kSelectAllAction: focus->SelectAll(); return;
    case kCutAction: focus->Cut(); break;
    case kPasteAction: focus->Paste(); break;
    case kClearAction: focus->Clear(); break;
    default: return;
  }
  if (fDialog && focus) ExecuteEvent(kEventAfterKey, focus.get(), &focus->GetContext());
}

// None: as the form and its methods have left it.
std::optional<bool> saisierec::IsActionPossible(uint8_t action) {
  const int32_t page = GetCurrentPage();
  VDBTableContext* records = fDialog ? nullptr : GetTableContext();
  const RecordBuffer* buffer = records ? records->GetRecordBuffer() : nullptr;
  const bool isStored = buffer && !buffer->isNew && !IsListForm() && options.runsEvents;
  switch (action) {
    case kNextPageAction:
    case kLastPageAction: return !IsListForm() && page < GetForm()->PageCount();
    case kPreviousPageAction:
    case kFirstPageAction: return !IsListForm() && page > 1;
    case kNextRecordAction:
    case kLastRecordAction:
      if (fDialog) return std::nullopt;
      return isStored && records->HasNext();
    case kPreviousRecordAction:
    case kFirstRecordAction:
      if (fDialog) return std::nullopt;
      return isStored && records->HasPrevious();
    case kDeleteRecordAction:
      if (fDialog) return std::nullopt;
      return isStored && options.mayModify;
    default: return std::nullopt;
  }
}

bool saisierec::UpdateButtons() {
  bool hasChanged = false;
  for (FormObjectRecord& record : CurrentChain()) {
    auto* control = dynamic_cast<VFormObject_Control*>(ObjectOf(&record));
    if (!control) continue;
    const std::optional<bool> isPossible = IsActionPossible(control->GetStandardAction());
    if (!isPossible || control->IsDisabled() != *isPossible) continue;
    control->SetDisabled(!*isPossible);
    hasChanged = true;
  }
  return hasChanged;
}

}  // namespace zv
