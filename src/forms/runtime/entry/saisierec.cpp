#include "forms/runtime/entry/saisierec.h"

#include "data/records/record_buffer.h"
#include "data/records/table_state.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "forms/runtime/entry/entry_validation.h"
#include "lang/interp/process/hooks.h"
#include "shell/dialogs.h"

namespace zv {
namespace {

// Entries as long as their text differs; what can be pressed has been, when it has an event.
bool HasBeenChanged(VFormObject& object) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  return active && (active->displayType != kEntryDisplay || active->isModified);
}

}  // namespace

saisierec::saisierec(TableDefinition table) : VFormContext(table, false) {}

saisierec::saisierec(DialogContext& dialog)
    : VFormContext(TableDefinition(), false), fDialog(&dialog) {}

bool saisierec::IsDrawingDeferred(bool otherwise) {
  return fEventNesting > 0 || (fDialog && fDialog->updateNesting > 0) ||
         VFormContext::IsDrawingDeferred(otherwise);
}

void saisierec::ForgetObjects() {
  fFocus = fHover = {};
  fPendingValue.reset();
}

// --- Events ---

int32_t saisierec::ExecuteEvent(int32_t event, VFormObject* object, VFormContext* form) {
  VFormContext* inner = form == this ? nullptr : form;
  const bool isWanted = FormHasEventEnabled(GetForm(), event) ||
                        (inner && FormHasEventEnabled(inner->GetForm(), event)) ||
                        (object && object->IsEventEnabled(event));
  const ObjectGuard guard(object);
  const PStr<31> name = object ? object->GetRecord().name : PStr<31>();
  const int32_t answer = isWanted ? RunEvent(event, object, inner) : 0;
  if (eventListener) eventListener(name, event, guard && HasBeenChanged(*guard.get()));
  return answer;
}

int32_t saisierec::RunEvent(int32_t event, VFormObject* object, VFormContext* inner) {
  int32_t answer = 0;
  {
    const WholePortClip clip(*this);
    const EntryNesting nesting(fEventNesting);
    const FormEventScope scope(*this);
    outcome.isRejected = false;
    fRejectedTable = fRejectedField = 0;
    RunMethods(event, object, inner, answer);
    gDebugger.CloseTraceWindow();
  }
  Redraw();
  return answer;
}

// Of the object first, then of the forms from the inside out.
void saisierec::RunMethods(int32_t event, VFormObject* object, VFormContext* inner,
                           int32_t& answer) {
  // The object's method may end the subform.
  const ObjectGuard guard(object);
  if (object) answer = object->RunObjectMethod(event);
  for (VFormContext* form : {inner, static_cast<VFormContext*>(this)}) {
    const bool isGone = form == inner && object && !guard;
    if (!form || isGone || !FormHasEventEnabled(form->GetForm(), event)) continue;
    const int32_t effective = FormEventEnabled(*form->GetForm(), event).effective;
    if (!IsListForm()) form->ExecuteTableMethod(effective);
    form->ExecuteFormMethod(effective);
  }
}

bool saisierec::CommitObject(VFormObject& object, int32_t event) {
  if (!options.runsEvents) return true;
  const ObjectGuard guard(&object);
  if (VDBTableContext* records = fDialog ? nullptr : GetTableContext())
    ResetModifiedFlags(GetTable(), records->GetRecordBuffer());
  outcome.isRejected = false;
  ExecuteEvent(event, &object, &object.GetContext());
  if (outcome.isDone && !outcome.isCancelled) outcome.isDone = AcceptStands();
  // The variable of a button tells which one was pressed, as long as its event runs.
  if (guard && !outcome.isDone && IsMomentaryControl(object)) object.SetLongValue(0);
  return true;
}

void saisierec::ResetModifiedFlags(TableDefinition, RecordBuffer* buffer) {
  if (fDialog) return;
  if (buffer) ClearFormChangeBits(*buffer);
  VDBTableContext* records = GetTableContext();
  RecordBuffer* own = records ? records->GetRecordBuffer() : nullptr;
  if (own && own != buffer) ClearFormChangeBits(*own);
}

void saisierec::EndEntry(bool accept) {
  outcome.isDone = true;
  outcome.isCancelled = !accept;
  outcome.reason = accept ? kAcceptAction : kCancelAction;
}

void saisierec::FinishEvent() {
  if (fEventNesting > 0) return;
  if (fRequestedPage > 0 && fFocusNesting == 0) {
    const int32_t page = std::exchange(fRequestedPage, 0);
    const bool isOther = page <= GetForm()->PageCount() && page != GetCurrentPage();
    if (isOther && ValidateFocus(true)) GoToPage(page);
  }
  GoToTargetObject();
  if (std::exchange(fFocusChanged, false) && UpdateButtons()) Redraw();
}

void saisierec::GoToPage(int32_t page) {
  if (!GetForm() || page < 1 || page > GetForm()->PageCount() || page == GetCurrentPage()) return;
  ClearPendingValue();
  DetachObjects();
  SetCurrentPage(page);
  AttachObjects();
  fFocusChanged = true;
  BeginEntry();
}

void saisierec::Redraw() {
  if (IsDrawingDeferred() || !GetWindow()) return;
  const WholePortClip clip(*this);
  RefreshObjects();
}

// --- Values ---

bool saisierec::IsLocked() {
  const TableState* state = fDialog ? nullptr : StateOfTable(GetTableNumber());
  return state && state->lockedByOther;
}

bool saisierec::IsRejectedObject(VFormObject& object) {
  const FieldObjectRecord* field = AsFieldRecord(&object.GetRecord());
  if (!field || fRejectedField == 0 || field->field != fRejectedField) return false;
  const auto numberOf = [this](int16_t table) { return table ? table : GetTableNumber(); };
  return numberOf(field->table) == numberOf(fRejectedTable);
}

bool saisierec::StoreTypedText(VFormObject& object) {
  return CommitEntryText(object, EntryMessages::kShown);
}

void saisierec::LookUpRelatedRecord(VFormObject& object) { FollowRelationAfterEntry(object); }

}  // namespace zv
