/*
 * Gives the entry form its behaviour towards the objects it shows: it answers their questions,
 * runs their events and decides whether an event may end the entry. An ending is just noted in the
 * outcome fields, which CommitObject may take back after the methods have run; whoever opened the
 * entry reads them afterwards. Work that may show dialogs or run other events is wrapped in an
 * EntryNesting, whose counter IsDrawingDeferred reads, so that drawing waits. The parts, such as
 * focus, record and undo, do the detailed work and share this state through the entry.
 */
#include "forms/runtime/entry/saisierec.h"

#include <tuple>

#include "data/lists/choice_list_dialogs.h"
#include "data/records/table_state.h"
#include "forms/look/look_drawing.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/control.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_validation.h"
#include "forms/runtime/entry/linked_record.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/object_drag.h"
#include "forms/runtime/entry/standard_actions.h"
#include "lang/values/value_kinds.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialogs.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

bool HoldsNumber(VFormObject& object) {
  TypedValue value;
  object.GetValue(value);
  return IsPureNumber(value.type);
}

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

// The form is drawn before the nesting begins, since IsDrawingDeferred answers true as long as
// that lasts.
bool PickChoice(saisierec& entry, int16_t list, PStr<255>& text) {
  DrawFormFrameNow(entry);
  const EntryNesting dialogIsUp(entry);
  return PickChoiceListValueDialog(list, text);
}

// The first entry gets 1, so 0 can stand for no entry.
uint32_t NextSerial() {
  static uint32_t last = 0;
  return ++last;
}

// Only who leaves a row is asked for what it lacks.
bool LeavesRow(const saisierec& entry, VFormObject& object) {
  // An entry that is over leaves its row if it was accepted; what is cancelled needn't be
  // complete.
  if (entry.entryDone) return !entry.entryCancelled;
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  const bool deletes = active && active->standardAction == kDeleteHighlightedAction;
  // A button that deletes the highlighted rows doesn't count as leaving, or a row would have to be
  // filled in before it could be deleted.
  return !deletes && !object.IsInRowBand(false);
}

// The last window of the task's stack is the topmost. Without a task user or with an empty stack
// nothing lies above the form.
bool IsBelowStackedWindow(WindowRef window) {
  const TaskUser* user = CurrentTaskUser();
  return user && !user->windows.empty() && user->windows.back().window != window;
}

// Behind a dialog of the method that opens it, the form hasn't got the size of its window yet.
void DrawAroundForm(saisierec& entry) {
  ClipSaver clip;
  // With the form's own area excluded, only the margin around it is painted; the saver puts the
  // clip back at the end of the scope.
  clip.Exclude(entry.GetVisibleRect(false));
  Rect window;
  GetWindowPortBounds(entry.GetEntryWindow(), &window);
  DrawLookObject(window, entry.GetForm() ? entry.GetForm()->look : nullptr);
}

}  // namespace

EntryNesting::EntryNesting(saisierec& entry) : EntryNesting(entry.fEventNesting) {}

// Deleting counts as cancelling, too, as the changes needn't be stored then. kNextRecordAction,
// for example, gives done without cancelled, and endReason tells where to go.
void EntryOutcome::EndEntryBy(StandardAction reason) {
  entryDone = true;
  entryCancelled = reason == kCancelAction || reason == kDeleteRecordAction;
  endReason = reason;
}

void EntryOutcome::LeaveEntry() {
  CancelEntry();
  hasUserLeft = true;
}

// What methods have refused, entryRejected and methodsFailed, stays as it is; who starts a new try
// resets that.
void EntryOutcome::GoOnWithEntry() {
  entryDone = entryCancelled = hasUserLeft = false;
  endReason = kNoAction;
}

saisierec::saisierec(TableDefinition table)
    : VFormContext(table, false), serial(NextSerial()), keepOpenOnQuit(MustEntriesEnd()) {
  if (IsListForm()) purpose = EntryPurpose::kList;
  if (const VDBTableContext* records = GetTableContext()) tableNumber = records->OwnerTable();
}

// There is no table here, and tableNumber keeps its default of 1. Whatever looks up records by it
// must test fDialog first, as GetRecordBuffer and IsLocked do.
saisierec::saisierec(DialogContext& dialog)
    : VFormContext(TableDefinition(), false),
      serial(NextSerial()),
      keepOpenOnQuit(MustEntriesEnd()),
      fDialog(&dialog) {
  purpose = EntryPurpose::kDialog;
}

// One whose process has ended was never closed.
saisierec::~saisierec() {
  // The child goes first, while the window and the other parts of this entry still exist.
  child.Delete();
  if (window.IsOpen()) window.Release();
}

RecordBuffer* saisierec::GetRecordBuffer() const {
  VDBTableContext* records = fDialog ? nullptr : GetTableContext();
  return records ? records->GetRecordBuffer() : nullptr;
}

void saisierec::DrawInRect(const Rect* area) {
  if (window.IsDetached()) return;
  const FormDrawingScope drawing(*this);
  // Without an area the whole form is drawn. If an event is running then, the space around the
  // form is painted as well.
  if (!area && CountRunningEvents() > 0) DrawAroundForm(*this);
  VFormContext::DrawInRect(area);
  if (navigator) navigator->DrawNavigator();
}

// Any running event defers drawing, and so does a window that is detached. Beyond that a dialog
// waits for its own update nesting, and a record for the windows stacked above it.
bool saisierec::IsDrawingDeferred(bool otherwise) {
  if (fEventNesting > 0 || window.IsDetached() || VFormContext::IsDrawingDeferred(otherwise))
    return true;
  return fDialog ? fDialog->updateNesting > 0 : IsBelowStackedWindow(GetEntryWindow());
}

void saisierec::ForgetObjects() {
  focus.SetObject(nullptr);
  idle.ForgetMouse();
  window.ForgetSplitterMoves();
}

int32_t saisierec::ExecuteEvent(int32_t event, VFormObject* object, VFormContext* form) {
  if (object) undo.HasEvent(*object, event);
  return RecordEntryExecuteEvent(*this, event, {.object = object, .subContext = form});
}

// Answers true on every path; whether the entry ends is read from entryDone. The row is saved
// first, then the event runs, and an accept is tested last, because the methods may refuse it or
// fill in a mandatory field.
bool saisierec::CommitObject(VFormObject& object, int32_t event) {
  if (IsQueryByForm()) return true;
  // The event may delete the object, so the guard is asked again before each later use.
  const ObjectGuard guard(&object);
  const bool leavesRow = LeavesRow(*this, object);
  if (leavesRow && !focus.SaveEnteredRow()) {
    entryDone = false;  // an accept waits until the row can be saved
    return true;
  }
  if (!guard) return true;
  record.ResetModifiedFlags();
  // A refusal from an earlier event mustn't count for this one. methodsFailed isn't reset here and
  // still blocks an accept.
  entryRejected = false;
  ExecuteEvent(event, &object, &object.GetContext());
  // A cancelled entry skips this test. If a method has rejected the accept, the mandatory fields
  // aren't looked at any more.
  if (entryDone && !entryCancelled) entryDone = MayBeAccepted() && !record.CheckMandatory();
  // The variable of a button tells which one ended the entry, else only whose event runs.
  if (!guard || entryDone || !IsMomentaryControl(object)) return true;
  object.SetLongValue(0);
  // What a list's button has found is to be seen, and its row is stored.
  if (EntryList* list = leavesRow ? ListOfForm(*this) : nullptr) list->LeaveOldRows();
  return true;
}

void saisierec::ResetModifiedFlags(TableDefinition, RecordBuffer* buffer) {
  record.ResetModifiedFlags(buffer);
}

bool saisierec::PerformStandardAction(VFormObject& object, int32_t) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  if (!active) return true;
  const auto action = static_cast<StandardAction>(active->standardAction);
  // False means that the action was refused or needs nothing further; the buttons go back to 0, so
  // that none seems to have been pressed.
  if (RecordEntryPerformStandardAction(*this, action, &object)) return true;
  ReleaseButtons(*this);
  return false;
}

// One that was changed before others had it may be free again when it is saved.
bool saisierec::IsLocked() {
  const TableState* state = fDialog ? nullptr : StateOfTable(tableNumber);
  return state && state->lockedByOther && state->withoutLock;
}

bool saisierec::IsRejectedObject(VFormObject& object) {
  const FieldObjectRecord* field = AsFieldRecord(&object.GetRecord());
  if (!field || gotoField == 0 || field->field != gotoField) return false;
  // Table 0 means the form's own table on both sides, so both are made explicit before they are
  // compared. With tableNumber 3, a field object with table 0 matches a gotoFieldTable of 3 if the
  // field numbers agree, too.
  const auto numberOf = [&](int16_t table) { return table ? table : tableNumber; };
  return numberOf(field->table) == numberOf(gotoFieldTable);
}

// These two may show dialogs, whose events come here too.
bool saisierec::StoreTypedText(VFormObject& object) {
  const EntryNesting nesting(*this);
  return CommitEntryText(object, EntryMessages::kShown);
}

bool saisierec::LookUpRelatedRecord(VFormObject& object) {
  const EntryNesting nesting(*this);
  if (&object.GetContext() == this) record.LetAddedFollow();  // before its lists do
  // A linked record is created only after the relation was followed with success; a failure there
  // ends the lookup.
  return FollowRelationAfterEntry(object) && CreateLinkedRecord(object);
}

// Lists may write numbers otherwise than the user. Pages show none, and visitors don't change them.
bool saisierec::ChooseFromList(VFormObject& object) {
  if (gBrowserHost.ShowsForms()) return false;
  VText shown;
  object.GetEditText(shown);
  PStr<255> choice;
  shown.ToPString(choice);
  const PStr<255> before = choice;
  if (const int16_t list = ChoiceListOf(object);
      list == DisplayAttributes::kNoList || !PickChoice(*this, list, choice))
    return false;
  // Picking the value that is there already leaves the object unmodified.
  if (PView(choice) == PView(before)) return true;
  auto* control = dynamic_cast<VFormObject_Control*>(GetCurrentObject());
  if (VFrameTextEdit* editor = control ? control->GetEditFrame() : nullptr) {
    if (HoldsNumber(object)) choice = ChoiceAsTypedNumber(choice);
    VText text;
    text.FromPString(choice);
    int32_t start = 0, end = 0;
    editor->GetSelection(start, end);
    // With the caret in the middle of a text, start and end both 4, say, the whole text is
    // replaced. With 0 to 2 selected, just these two characters are.
    if (start == end) editor->SelectAll();  // a choice is a whole value
    editor->SetText(text, TextPart::kSelection);
    control->SetModified(true);
  }
  std::ignore = focus.CanLeaveFocus();  // what it refuses stays modified
  return true;
}

bool saisierec::DragObject(VFormObject& object, const VClic& click) {
  const EntryNesting nesting(*this);
  return DragFormObject(object, click);
}

DropTarget* saisierec::FindDropTarget(const DataDrag& drag, Point local) {
  // The target for objects is made when something is first dragged over the form, and is asked
  // first. Objects of a dialog come after it; a detached window offers none.
  if (!objectDrops) objectDrops = std::make_unique<ObjectDropTarget>(*this);
  if (objectDrops->Takes(drag, local)) return objectDrops.get();
  VFormObject* object = window.IsDetached() ? nullptr : FindObjectAt(local, false);
  const bool isOfDialog = object && object->GetContext().GetDialogContext();
  return isOfDialog ? gDialogDrags.FindTarget(*object, drag, local) : nullptr;
}

ListHost* saisierec::GetHighlightList() { return focus.GetHighlightList(); }

saisierec* EntryOfForm(VFormContext& form) {
  // The topmost context is asked, so an object in a subform finds the entry around it.
  return dynamic_cast<saisierec*>(&form.GetTopContext());
}

std::optional<EntryNesting> MessagesMayCome(VFormContext& form) {
  saisierec* entry = EntryOfForm(form);
  // The nesting is built inside the optional and lasts as long as the caller keeps the result.
  return entry ? std::optional<EntryNesting>(std::in_place, *entry) : std::nullopt;
}

}  // namespace zv
