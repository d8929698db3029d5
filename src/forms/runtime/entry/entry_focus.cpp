/*
 * Moves the focus of an entry from object to object, for clicks, for the tab key and for methods.
 * ActivateObject is the centre: the old object has to give up its value first, and a refusal
 * leaves the focus where it was. Leaving may run methods, so guards tell whether an object still
 * exists, and fMoves marks the moves under way, during which GoToTargetObject does nothing.
 * SetTarget and RequestSelection just note a wish, which the deferred work after an event grants,
 * the target before the selection. In lists, the tab key also leads from row to row, and a row has
 * to end its entry before the focus goes elsewhere.
 */
#include "forms/runtime/entry/entry_focus.h"

#include <tuple>

#include "data/records/lost_locks.h"
#include "data/records/table_state.h"
#include "data/records/tables_aside.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/control.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/record_locks.h"
#include "platform/base/clock.h"
#include "platform/ui/sound.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

constexpr int16_t kRefusalBeep = 8;

// The object itself, or the one around it. Null: it has to do with none.
VFormObject* SubformOf(VFormObject* object) {
  if (!object) return nullptr;
  return object->GetKind() == kSubformObject ? object : object->GetContext().GetSubformObject();
}

void ClaimKeyboard(saisierec& entry, FocusReason reason) {
  const WindowRef window = entry.GetEntryWindow();
  FindWindowEntryAndSetState(window, true);
  if (reason == FocusReason::kClick) SelectProcessWindow(window);
}

VFormObject* Neighbour(VFormContext& form, const VFormObject* object, bool forward, bool wrap) {
  return forward ? form.NextEnterableObject(object, wrap)
                 : form.PreviousEnterableObject(object, wrap);
}

// Who has filled a field doesn't mean to press a button. Null: only those follow.
VFormObject* NextToFillIn(VFormContext& form, const VFormObject& left) {
  // Without wrapping, the search stops at the last object, which also ends the loop in a form that
  // has nothing but buttons left.
  VFormObject* next = form.NextEnterableObject(&left, false);
  while (next && IsMomentaryControl(*next)) next = form.NextEnterableObject(next, false);
  return next;
}

// Null: nobody else has the related record whose field it shows.
const TableState* FindHeldRecordOf(VFormObject& object) {
  const TableDefinition table = object.GetFieldInfo().definition;
  // A field of the form's own table doesn't count, nor one that couldn't be entered anyway: a lock
  // isn't what keeps the user out of those.
  if (!table || table == object.GetContext().GetTable() || !object.IsEnterable()) return nullptr;
  const TableState* state = StateOfTable(table->number);
  return state && state->lockedByOther ? state : nullptr;
}

// False: there is no such row.
bool TabToOtherRow(EntryList& list, bool forward) {
  const int32_t row = list.FindRowBesideEntered(forward);
  // Rows count from 0: with 5 records, row 5 behind the last one is refused, as is a negative row
  // before the first. The caller then looks for an object outside the rows.
  if (row < 0 || row >= list.Context().GetTableContext()->GetRecordsInSelection()) return false;
  list.EnterRowWithFocus(row);
  return true;
}

}  // namespace

// --- Who has it ---

VFrameTextEdit* EntryFocus::GetTextEditor() const {
  return fObject ? fObject->GetEditFrame() : nullptr;
}

bool EntryFocus::HasTypedText() const {
  const VFrameTextEdit* editor = GetTextEditor();
  return editor && editor->IsModified();
}

EntryList* EntryFocus::GetFocusedSubform() const { return ListOfSubform(SubformOf(GetObject())); }

EntryList* EntryFocus::GetHighlightList() const {
  // An open child comes before the focus, since RecordEntryHandleEvent uses this list to forward
  // events to it.
  if (VFormObject* subform = fEntry.child.GetSubform()) return ListOfSubform(subform);
  EntryList* subform = GetFocusedSubform();
  return subform ? subform : ListOfForm(fEntry);
}

EntryList* EntryFocus::GetListToExtend() const {
  if (EntryList* list = GetHighlightList()) return list;
  EntryList* only = nullptr;
  for (FormObjectRecord& record : fEntry.CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    EntryList* list = ListOfSubform(object);
    if (!list || !object->IsShownForEntry()) continue;
    // A second list that shows makes the choice ambiguous, so the answer is none rather than the
    // first one.
    if (only) return nullptr;
    only = list;
  }
  return only;
}

// --- Leaving ---

bool EntryFocus::CanLeaveFocus() { return !fObject || fObject->HandleValidate(false); }

bool EntryFocus::ValidateFocus(bool validate) {
  const EntryNesting nesting(fMoves);
  // An object in a subform passes the focus to the subform, which has to leave it too.
  for (int step = 0; step < 2; ++step) {
    // `fObject` is read afresh in each turn: a field in a subform goes first, then the subform
    // that got the focus from it. If nothing has the focus any more, the turn does nothing. A
    // refusal returns before the row is touched, so the row stays entered.
    if (fObject && !fObject->LeaveFocus(validate, true)) return false;
  }
  EntryList* list = ListOfForm(fEntry);
  // Has to come before EndRowEntry, which would otherwise find a row whose changes are still
  // there.
  if (list && !validate) list->GiveUpRow();
  return !list || list->EndRowEntry(validate);
}

bool EntryFocus::LeaveToEnd() {
  // Just the change from not done to done counts as the word of a method. An entry that was done
  // before may still be left.
  const bool wasDone = fEntry.entryDone;
  return ValidateFocus(true) && (wasDone || !fEntry.entryDone);
}

bool EntryFocus::SaveEnteredRow() {
  EntryList* list = GetHighlightList();
  return !list || list->GetEnteredRow() == kNoRow || list->SaveCurrentRecord();
}

bool EntryFocus::IsEnteredRowChanged() const {
  EntryList* subform = GetFocusedSubform();
  if (!subform || subform->GetEnteredRow() == kNoRow) return false;
  VDBTableContext& records = *subform->Context().GetTableContext();
  const bool hasFormsOwnAside = !records.AreSubrecords();  // subrecords have no related ones
  if (hasFormsOwnAside && AreRecordsAsideModified()) return true;
  const TableState& state = *StateOfTable(records.OwnerTable());
  // A new record counts as changed even if nothing was typed into it. The buffer is looked at
  // last, and a missing one counts as unchanged.
  return state.record == kNewRecord || state.isModified ||
         (state.buffer && IsRecordBufferModified(*state.buffer));
}

void EntryFocus::GiveUpRow() {
  if (EntryList* subform = GetFocusedSubform()) subform->GiveUpRow();
}

// --- Moving ---

bool LeadsOut(VFormObject& object) {
  const auto* control = dynamic_cast<const VFormObject_Control*>(&object);
  // What isn't a control has no action and so leads nowhere. Deleting counts like cancelling, as
  // the typed value would go with the record.
  const uint8_t action = control ? control->GetStandardAction() : uint8_t{kNoAction};
  return action == kCancelAction || action == kDeleteRecordAction;
}

// What the user was about to press does nothing once a method has ended the entry.
bool EntryFocus::LeaveFocusFor(VFormObject& object, bool isEnterable) {
  const bool wasDone = fEntry.entryDone;
  return LeaveObjectFor(object, isEnterable) && (wasDone || !fEntry.entryDone);
}

// Objects that don't take the focus still want the typed value to be stored.
bool EntryFocus::LeaveObjectFor(VFormObject& object, bool isEnterable) {
  const VFormContext& form = object.GetContext();
  // Nothing is to be left, or the move goes from a subform to an object inside it, which the
  // subform has to stay around.
  if (!fObject || form.GetSubformObject() == GetObject()) return true;
  if (!isEnterable) return fObject->HandleValidate(false);

  const VFormContext& left = fObject->GetContext();
  // Worked out before LeaveFocus, after which the old object may be gone. From one field to
  // another in the same subform this is false, and the subform isn't left.
  const bool leavesSubform = left.GetSubformObject() && &left != &form;
  if (!fObject->LeaveFocus(true, false)) return false;
  // The subform may have got the focus back from its object, so it is asked for anew. It is left
  // as well, unless it is itself the object to go to.
  VFormObject* around = leavesSubform ? GetObject() : nullptr;
  return !around || around == &object || around->LeaveFocus(true, false);
}

void EntryFocus::GiveFocusTo(const ObjectGuard& object, FocusReason reason) {
  VFormObject* subform = object->GetContext().GetSubformObject();
  // The subform goes first, and what runs then may remove the object, hence the test of the guard
  // in the next line. If the focus is already in this subform, the step is left out.
  if (subform && subform != SubformOf(GetObject())) subform->GiveFocus(FocusReason::kPassedOn);
  if (object) object->GiveFocus(reason);
}

// A form tells of its own record when it opens, and a row when it is entered. Without a word about
// a related one the user would type on in the field that keeps the focus.
void EntryFocus::TellWhyNothingIsEntered(VFormObject& object) {
  if (!fEntry.MayModify()) {
    if (object.GetFieldInfo() && object.IsEnterable()) fEntry.record.TellThatItIsGone();
  } else if (const TableState* held = FindHeldRecordOf(object)) {
    ShowRecordLockedAlert(held->table);
  }
}

bool EntryFocus::ActivateObject(VFormObject* object, FocusReason reason) {
  const EntryNesting nesting(fMoves);
  fTypesSince.reset();
  fEntry.FocusChanged();
  if (!object) return fObject && fObject->LeaveFocus(true, true);
  // This holds for a click alone: with the tab key, such a button is reached like other objects,
  // and the typed value is checked first.
  if (reason == FocusReason::kClick && LeadsOut(*object)) return true;

  const ObjectGuard guard(object);
  // A clicked plug-in area stays in place, because scrolling would move it away from under the
  // press.
  const bool scrolls = !object->IsPluginArea() || reason != FocusReason::kClick;
  if (!object->IsFocused()) {
    // The guard and the window are looked at after the leaving, which may run a method that
    // removes the object or closes the entry.
    const auto leave = [&](bool isEnterable) {
      return LeaveFocusFor(*object, isEnterable) && guard && fEntry.window.IsOpen();
    };
    // Asked before the leaving, because it decides how that is done: an object that takes the
    // focus makes the old one give it up, another one just has its value stored.
    bool isEnterable = object->CanTakeFocus(reason);
    if (!leave(isEnterable)) return false;
    // Who had the record of the object may be done with it, or what was typed may have brought it.
    if (!isEnterable && reason == FocusReason::kClick && fEntry.MayModify() &&
        FindHeldRecordOf(*object)) {
      LookAgainAtHeldRecords(object->GetContext().GetTableNumber());
      fEntry.window.DrawNow();
      // Looking again and drawing may have changed the objects of the form, so the guard is asked
      // once more before the object is used.
      if (!guard) return false;
    }
    // Until now the old value was just stored. Take a click into a field of a related record that
    // another user has just released: the first `leave` runs with false, the second look finds the
    // record free, and now the old object has to be left in earnest with true.
    if (!isEnterable && object->CanTakeFocus(reason)) {
      isEnterable = true;
      if (!leave(isEnterable)) return false;
    }
    // The answer is true all the same: the value has been accepted, and an object without focus,
    // such as a button, may go on with its press.
    if (!isEnterable) {
      if (reason == FocusReason::kClick) TellWhyNothingIsEntered(*object);
      return true;
    }
  }
  ClaimKeyboard(fEntry, reason);
  if (!object->IsFocused()) GiveFocusTo(guard, reason);
  if (scrolls && fObject) fObject->ScrollIntoView();
  return true;
}

// No row is entered yet.
VFormObject* EntryFocus::FirstObjectBesideRows() const {
  VFormObject* object = fEntry.NextEnterableObject(nullptr, false);
  const auto isPassedOver = [](VFormObject& one) {
    return one.IsInRowBand(false) || !one.CanTakeFocus(FocusReason::kProgram);
  };
  while (object && isPassedOver(*object)) object = fEntry.NextEnterableObject(object, false);
  return object;
}

void EntryFocus::ActivateFirstObject() {
  // The target is taken out before the focus moves, so that a new one which a method sets on the
  // way isn't mistaken for it.
  const Target target = std::exchange(fTarget, {});
  VFormObject* wanted = target.object ? FindTarget(*target.object) : nullptr;
  VFormObject* object = wanted ? wanted : FirstObjectBesideRows();
  const FocusReason reason = wanted ? FocusReason::kPassedOn : FocusReason::kProgram;
  // Here the object just gets the focus. A target with an element is put back, so that
  // GoToTargetObject finds the element when the event is over.
  if (object && ActivateObject(object, reason) && wanted && target.element) fTarget = target;
}

void EntryFocus::TabTo(VFormObject* object) {
  if (object) ActivateObject(object, FocusReason::kKeyboard);
}

void EntryFocus::TabInList(EntryList& list, VFormObject& left, bool forward) {
  VFormObject* next = Neighbour(list.Context(), &left, forward, false);
  const bool wasInRow = left.IsInRowBand(false), isInRow = next && next->IsInRowBand(false);
  // Behind the last field of row 2 comes row 3, and there the move ends. Behind the last row there
  // is none, so the entry of the row is ended, and if that is refused the focus goes no further.
  if (wasInRow && !isInRow && (TabToOtherRow(list, forward) || !list.EndRowEntry(true))) return;
  // The list has no more objects in this direction, so the search goes on in the entry, from the
  // subform that holds the list.
  if (!next) {
    VSystem::SetCurrentScript(0);
    TabTo(Neighbour(fEntry, list.Context().GetSubformObject(), forward, true));
  } else if (wasInRow || !isInRow) {
    TabTo(next);
  } else if (list.enterRowsInPlace) {
    // Coming from outside the rows, a field in them can't be given the focus directly, as no row
    // is entered yet. The move goes to the first row, in either direction, or nowhere if rows
    // aren't entered in place.
    list.EnterRowWithFocus(0);
  }
}

void EntryFocus::MoveFocus(bool forward) {
  const ObjectGuard left = fObject;
  if (!left) {
    const bool isList = fEntry.IsListForm();
    // A list form without a focus is searched forward whatever the direction, and without
    // wrapping.
    return TabTo(Neighbour(fEntry, nullptr, forward || isList, !isList));
  }
  {
    const EntryNesting nesting(fMoves);
    // The object is left before its neighbour is sought, because its methods may show or hide
    // others. A target that they have set goes first and is reached after the event, and an object
    // that is gone has no neighbours.
    if (!left->LeaveFocus(true, false) || fTarget.object || !left) return;
  }
  if (EntryList* list = ListOfForm(left->GetContext()))
    return TabInList(*list, *left.get(), forward);
  VFormObject* next = Neighbour(fEntry, left.get(), forward, true);
  TabTo(next ? next : left.get());  // the only object of a form keeps the focus
}

void EntryFocus::LeaveFullMask() {
  const VFormObject* left = GetObject();
  const bool isInList = left && ListOfForm(left->GetContext());
  VFormObject* next = left && !isInList ? NextToFillIn(fEntry, *left) : nullptr;
  next ? TabTo(next) : MoveFocus(true);
  // Set after the move, as ActivateObject clears it. If the value was refused, `left` still has
  // the focus, and further keys are meant for it.
  if (GetObject() != left) fTypesSince = TickCount();
}

bool EntryFocus::IsTypedOn(const EventRecord& event) {
  if (!fTypesSince || (event.what != kKeyDown && event.what != kAutoKey)) return false;
  constexpr int32_t kPauseTicks = kTicksPerSecond;
  constexpr uint16_t kModifiers = kCommandModifier | kControlModifier;
  const auto key = static_cast<uint8_t>(event.message);
  // The difference stays right when the tick count starts over: from 0xFFFFFFFB to 5 it gives 10.
  // A key that was typed before the move but handled after it gives a negative pause and still
  // counts as typed on.
  const auto pause = static_cast<int32_t>(event.when - *fTypesSince);
  // Cleared at once, so that each way out below ends the series, save the one that sets it again.
  fTypesSince.reset();
  if (pause > kPauseTicks || event.modifiers & kModifiers) return false;
  // One tab is swallowed, without a beep, and ends the series, so a second one moves on. With the
  // shift key the user wants to go back, and that is let through.
  if (key == kTabCharacter) return !(event.modifiers & kShiftModifier);
  // Backspace was to correct the last place of the mask.
  const bool types = key >= ' ' && key != kForwardDeleteCharacter;
  if (!types && key != kBackspaceCharacter) return false;
  // The pause runs from key to key and not from the move, so steady typing is refused for as long
  // as it lasts.
  fTypesSince = event.when;
  SysBeep(kRefusalBeep);
  return true;
}

void EntryFocus::GoBackTo(const ObjectGuard& left) {
  // Any context but the entry's own counts as a row here. If something else has got the focus
  // meanwhile, it keeps it.
  const bool isInRow = left && &left->GetContext() != &fEntry;
  if (left && !isInRow && !fObject) ActivateObject(left.get(), FocusReason::kPassedOn);
}

// --- What methods ask for ---

void EntryFocus::SetTarget(Counted<VFormObjectRef> target, std::optional<int32_t> element) {
  fTarget = {std::move(target), element};
}

VFormObject* EntryFocus::FindTarget(const VFormObjectRef& target) const {
  for (FormObjectRecord& record : fEntry.CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    // Several objects may match the reference, and one that is hidden or closed is passed over for
    // the next in the chain.
    if (object && object->MatchesReference(&target) && object->CanTakeFocus(FocusReason::kPassedOn))
      return object;
  }
  return nullptr;
}

// A method has hidden or closed what has the focus.
void EntryFocus::LeaveLostObject() {
  if (!fObject || fObject->CanTakeFocus(FocusReason::kPassedOn)) return;
  // The search stays in the form or subform of the lost object and wraps around its end. If it
  // finds nobody, the focus is given up altogether.
  if (VFormObject* next = fObject->GetContext().NextEnterableObject(GetObject(), true)) {
    ActivateObject(next, FocusReason::kPassedOn);
  } else {
    std::ignore = ValidateFocus(true);
  }
}

void EntryFocus::GoToTargetObject() {
  // The target stays noted during a move and gets its turn after a later event.
  if (IsMoving()) return;
  // Emptied before the focus moves: methods that run on the way may set a new target, which then
  // isn't lost.
  const auto [target, element] = std::exchange(fTarget, {});
  // A rejected object keeps the focus, and the target is dropped.
  if (fObject && fEntry.IsRejectedObject(*fObject.get())) return;
  if (!target) return LeaveLostObject();

  if (const ObjectGuard object{FindTarget(*target)}) {
    if (ActivateObject(object.get(), FocusReason::kPassedOn) && element && object &&
        object->IsFocused())
      object->GoToElement(*element, target.get());
  } else if (EntryList* list = ListOfForm(fEntry); list && list->RefDesignatesTable(*target)) {
    // The reference can also mean the table of the entry's own list, and the element is then a
    // row. Without one, 0 is passed.
    list->EnterRowOrFirstHighlighted(element.value_or(0));
  }
}

void EntryFocus::SelectRequestedText() {
  // Taken out even if it can't be used, so that an old range doesn't turn up later in another
  // text. Equal ends pass, but a range from 3 to 2 does nothing.
  const auto range = std::exchange(fSelection, std::nullopt);
  if (range && range->end >= range->start && GetTextEditor())
    fObject->SetSelection(range->start, range->end);
}

}  // namespace zv
