#include "forms/runtime/entry/saisierec.h"

#include "data/records/table_state.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "forms/runtime/entry/entry_validation.h"
#include "forms/runtime/entry/entry_values.h"
#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/entry/linked_record.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/object_drag.h"
#include "forms/runtime/entry/standard_actions.h"
#include "shell/dialogs.h"
#include "shell/printing/print_job.h"

namespace zv {
namespace {

// The object's own list goes before that of its field.
int16_t ChoiceListOf(VFormObject& object) {
  const DisplayAttributes* attributes = object.GetOrCreateEditHandle(false);
  if (attributes && attributes->choiceList != DisplayAttributes::kNoList)
    return attributes->choiceList;
  const auto [definition, buffer, field] = object.GetFieldInfo();
  if (definition.HasField(field) && definition.Field(field).attributes & kFieldHasChoiceList)
    return definition.Field(field).choiceList;
  return DisplayAttributes::kNoList;
}

uint32_t NextSerial() {
  static uint32_t last = 0;
  return ++last;
}

bool IsBelowStackedWindow(WindowRef window) {
  const TaskUser* user = CurrentTaskUser();
  return user && !user->windows.empty() && user->windows.back().window != window;
}

}  // namespace

saisierec::saisierec(TableDefinition table)
    : VFormContext(table, false),
      serial(NextSerial()),
      keepOpenOnQuit(MustEntriesEnd()),
      keepPrintJob(HoldsPrintJob()) {
  if (const VDBTableContext* records = GetTableContext()) tableNumber = records->OwnerTable();
}

saisierec::saisierec(DialogContext& dialog)
    : VFormContext(TableDefinition(), false),
      serial(NextSerial()),
      keepOpenOnQuit(MustEntriesEnd()),
      keepPrintJob(HoldsPrintJob()),
      fDialog(&dialog) {}

// One whose process has ended was never closed.
saisierec::~saisierec() {
  childEntry.reset();
  if (isOpen) RecordEntryReleaseWindow(*this);
}

RecordBuffer* saisierec::GetRecordBuffer() {
  VDBTableContext* records = fDialog ? nullptr : GetTableContext();
  return records ? records->GetRecordBuffer() : nullptr;
}

void saisierec::SetTargetObjectRef(Counted<VFormObjectRef> target) {
  targetObjectRef = std::move(target);
  targetIndex.reset();
}

void saisierec::SetTargetObjectRefAt(Counted<VFormObjectRef> target, int32_t element) {
  targetObjectRef = std::move(target);
  targetIndex = element;
}

void saisierec::DrawInRect(const Rect* area) {
  if (detached) return;
  const FormDrawingScope drawing(*this);
  VFormContext::DrawInRect(area);
  if (navigator) navigator->DrawNavigator();
}

bool saisierec::IsDrawingDeferred(bool otherwise) {
  if (eventNesting > 0 || detached || VFormContext::IsDrawingDeferred(otherwise)) return true;
  return fDialog ? fDialog->updateNesting > 0 : IsBelowStackedWindow(GetEntryWindow());
}

bool saisierec::ActivateObject(VFormObject* object, FocusReason reason) {
  return RecordEntryActivateObject(*this, object, reason);
}

void saisierec::MoveFocus(bool backwards) { RecordEntryMoveFocus(*this, !backwards); }

void saisierec::ForgetObjects() {
  currentObject = focusAtEventStart = hoverObject = {};
  splitterMoves.clear();
}

int32_t saisierec::ExecuteEvent(int32_t event, VFormObject* object, VFormContext* form) {
  return RecordEntryExecuteEvent(*this, event, {.object = object, .subContext = form});
}

bool saisierec::CommitObject(VFormObject& object, int32_t event) {
  RecordEntryCommitObject(*this, object, event);
  return true;
}

void saisierec::ResetModifiedFlags(TableDefinition, RecordBuffer* buffer) {
  RecordEntryResetModifiedFlags(*this, buffer);
}

bool saisierec::PerformStandardAction(VFormObject& object, int32_t) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  return !active || RecordEntryPerformStandardAction(
                        *this, static_cast<StandardAction>(active->standardAction), &object);
}

bool saisierec::IsLocked() {
  const TableState* state = fDialog ? nullptr : StateOfTable(tableNumber);
  return state && state->lockedByOther;
}

bool saisierec::IsRejectedObject(VFormObject& object) {
  return RecordEntryIsCurrentFieldObject(*this, object);
}

// These two may show dialogs, whose events come here too.
bool saisierec::StoreTypedText(VFormObject& object) {
  const EntryNesting nesting(eventNesting);
  return CommitEntryText(object, EntryMessages::kShown);
}

bool saisierec::LookUpRelatedRecord(VFormObject& object) {
  const EntryNesting nesting(eventNesting);
  FollowRelationAfterEntry(object);
  return CreateLinkedRecord(object);
}

bool saisierec::ChooseFromList(VFormObject& object) {
  return RecordEntryInsertChoice(*this, ChoiceListOf(object));
}

bool saisierec::DragObject(VFormObject& object, const VClic& click) {
  const EntryNesting nesting(eventNesting);
  return DragFormObject(object, click);
}

DropTarget* saisierec::FindDropTarget(const DataDrag& drag, Point local) {
  if (!objectDrops) objectDrops = std::make_unique<ObjectDropTarget>(*this);
  return objectDrops->Takes(drag, local) ? objectDrops.get() : nullptr;
}

void saisierec::EndEntry(bool accept) { EndEntryBy(*this, accept ? kAcceptAction : kCancelAction); }

void saisierec::Redraw() { RecordEntryDrawNow(*this); }

void saisierec::DrawControls() { externalControls.Draw(GetCurrentPage()); }

ListHost* saisierec::GetHighlightList() { return RecordEntryGetHighlightList(*this); }

void saisierec::RegisterSplitterMove(VFormObject& splitter, int16_t distance) {
  RecordEntryRegisterSplitterMove(*this, splitter, distance);
}

saisierec* EntryOfForm(VFormContext& form) {
  return dynamic_cast<saisierec*>(&form.GetTopContext());
}

}  // namespace zv
