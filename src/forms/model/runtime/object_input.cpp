/*
 * Takes mouse, key, focus and activation events for a form object and decides whether the object
 * takes part in them. The Handle methods set the object's clip and then call the plain method that
 * a kind may replace; for keys, the wheel and performed clicks they first tell an entry observer.
 * A mouse press activates the object through its entry host before the click is acted on. Calls
 * that may run methods of the form can do away with the object, so an ObjectGuard is asked before
 * its members are used again. The tests at the end settle visibility and entry by page, row and
 * row condition.
 */
#include "data/records/record_buffer.h"
#include "data/structure/tables.h"
#include "forms/look/look_context.h"
#include "forms/model/runtime/entry_observer.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_object.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

void TellOfPress(VFormObject& object) {
  // A null host or one that doesn't observe gives a null pointer here, and nobody is told.
  if (auto* observer = dynamic_cast<EntryObserver*>(object.GetEntryHost()))
    observer->WillBePressed(object);
}

// Of a field's check box: what it shows, and what its record came with.
struct Tick {
  bool isShown = false, isStored = false;
};

Tick TickOf(VFormObject& object) {
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  const TableDefinition& table = info.definition;
  // The empty answer is the same before and after activation, so other objects never have their
  // click dropped by the comparison in MouseDown.
  if (!table.HasField(info.field) || table.Field(info.field).type != kBooleanField) return {};
  PStr<63> first, second;
  if (VIObj(object).GetBooleanLabels(first, second)) return {};  // radio buttons turn nothing over
  TypedValue stored{};
  GetOldFieldValue(table, info.buffer, info.field, stored);
  return {object.GetBoolValue(), stored.boolean != 0};
}

}  // namespace

// --- What the methods of the kinds begin with ---

void VFormObject::MouseDown(VClic& click) {
  EntryHost* host = GetEntryHost();
  const ObjectGuard guard(this);
  // The host must be tested first, because StartDrag uses it unchecked.
  if (!host || StartDrag(click) || !guard) return;
  // This has to be read before ActivateObject, which may bring in the record anew.
  const Tick before = TickOf(*this);
  if (!host->ActivateObject(this, FocusReason::kClick) || !guard) return;
  // The record may have come anew: the click would turn over what somebody else has just chosen.
  const Tick now = TickOf(*this);
  // Say the box was off and stored as off, and after activation is on and stored as on. The click
  // would then turn it off again, so it is dropped. If only one of the two has changed, the click
  // goes on.
  if (now.isShown != before.isShown && now.isStored != before.isStored) return;
  const ObjectClip clip(*this);
  TellOfPress(*this);
  Click(click);
}

// With the option key, before the object gets the focus.
bool VFormObject::StartDrag(const VClic& click) {
  return click.HasOptionKey() && !IsPluginArea() && GetEntryHost()->DragObject(*this, click);
}

// Unlike StartDrag it asks for no option key, and it doesn't report whether a drag took place.
void VFormObject::DragIfAllowed(const VClic& click) {
  EntryHost* host = GetEntryHost();
  if (host && !click.IsSecondary()) host->DragObject(*this, click);
}

void VFormObject::MouseEnter(Point) { CallObjectMethod(kEventMouseEnter); }

void VFormObject::MouseLeave(Point) { CallObjectMethod(kEventMouseLeave); }

void VFormObject::MouseMove(Point) { CallObjectMethod(kEventMouseMove); }

void VFormObject::AdjustCursor(Point) { UpdateCursor(nullptr, FindFormWindowRef(fContext)); }

void VFormObject::GainFocus(FocusReason) { CallObjectMethod(kEventGainFocus); }

bool VFormObject::LoseFocus(bool validated) {
  // Focus taken away without validation runs no object method. This version never refuses to let
  // the focus go.
  if (validated) CallObjectMethod(kEventLoseFocus, Preparation::kResetModifiedFlags);
  return true;
}

// --- Wrappers ---

void VFormObject::HandleKeyDown(const EventRecord& event) {
  const ObjectClip clip(*this);
  TellOfPress(*this);
  KeyDown(event);
}

void VFormObject::HandleMouseWheel(const EventRecord& event) {
  const ObjectClip clip(*this);
  TellOfPress(*this);
  MouseWheel(event);
}

void VFormObject::HandlePerformClick(const EventRecord& event) {
  const ObjectClip clip(*this);
  TellOfPress(*this);
  PerformClick(event);
}

void VFormObject::HandleActivate(bool active, bool takeFocus) {
  const ObjectClip clip(*this);
  const ObjectGuard guard(this);
  Activate(active, takeFocus);
  // The script is switched only if the object is still there and really got the focus. Only
  // control and list box records bring their own.
  if (!guard || !active || !takeFocus || !IsFocused()) return;
  if (AsControlRecord(&fRecord) || AsListBoxRecord(&fRecord))
    VSystem::SetCurrentScript(fConverter->GetDialect());
}

void VFormObject::HandleMouseEnter(Point point) {
  const ObjectClip clip(*this);
  const ObjectGuard guard(this);
  MouseEnter(point);
  // The method run by MouseEnter may have removed the object, so the cursor is set only after
  // asking the guard.
  if (guard) AdjustCursor(point);
}

void VFormObject::HandleMouseLeave(Point point) {
  const ObjectClip clip(*this);
  MouseLeave(point);
}

void VFormObject::HandleMouseMove(Point point) {
  const ObjectClip clip(*this);
  MouseMove(point);
}

bool VFormObject::HandleValidate(bool commit) {
  const ObjectClip clip(*this);
  return Validate(commit);
}

void VFormObject::GiveFocus(FocusReason reason) {
  EntryHost* host = GetEntryHost();
  ListHost* list = fContext.AsFormListContext();
  // In the rows of a list there must be an entered row, or the focus isn't given.
  if (!host || (list && IsInRowBand(false) && list->GetEnteredRow() == kNoRow)) return;
  const ObjectClip clip(*this);
  // The object is made current before GainFocus, so that IsFocused already holds while its method
  // runs.
  host->SetCurrentObject(this);
  GainFocus(reason);
  host->FocusChanged();
}

bool VFormObject::LeaveFocus(bool validate, bool resetScript) {
  EntryHost* host = GetEntryHost();
  if (!host) return true;
  const ObjectClip clip(*this);
  const ObjectGuard guard(this);
  // This is fetched early because the context can't be reached through the object once validation
  // has removed it.
  VFormObject* around = fContext.GetSubformObject();
  bool leaves = !validate || Validate(true);
  // Validation may itself have moved the focus, and then LoseFocus isn't called.
  if (leaves && guard && IsFocused()) leaves = LoseFocus(validate);
  if (leaves) host->SetCurrentObject(guard ? around : nullptr);
  // The host is told, and the script reset if wanted, even when the object has refused to leave.
  host->FocusChanged();
  if (resetScript) ResetKeyboardScript();
  return leaves;
}

void ResetKeyboardScript() { VSystem::SetCurrentScript(0); }

void VFormObject::IdleIfShown() {
  if (wantsIdle && IsShownForEntry()) Idle();
}

void VFormObject::Attach(int32_t reason) {
  const WholePortClip clip(fContext);
  // Later moves are measured against this rectangle, so it is set before the object attaches.
  fWindowRect = GetWindowRect();
  AttachToWindow(reason);
}

void VFormObject::Detach(int32_t reason) {
  const WholePortClip clip(fContext);
  DetachFromWindow(reason);
}

// --- Whether it takes part ---

bool VFormObject::IsOnCurrentPage() const {
  // Objects of page 0 show on whatever page is current.
  return fPart == 0 || fPart == fContext.GetCurrentPage();
}

// In a row of a list; kNoRow counts as highlighted.
bool VFormObject::ShowsInRow(int32_t row) const {
  if (fRecord.rowCondition == RowCondition::kAlways) return true;
  ListHost* list = fContext.AsFormListContext();
  const bool isHighlighted = row == kNoRow || (list && list->IsRowHighlighted(row));
  // A condition other than the two named ones here picks the rows that aren't highlighted. For a
  // highlighted row both sides are true only under kHighlightedRows.
  return isHighlighted == (fRecord.rowCondition == RowCondition::kHighlightedRows);
}

bool VFormObject::IsShownForEntry() const {
  if (IsHidden() || !IsOnCurrentPage()) return false;
  if (!IsInRowBand(false)) return true;
  ListHost* list = fContext.AsFormListContext();
  // The list can't be null here, since IsInRowBand is false without one.
  return list->GetEnteredRow() != kNoRow && ShowsInRow(list->GetDrawingRow());
}

bool VFormObject::IsEnterableAt(int32_t row) {
  if (IsHidden() || !IsOnCurrentPage()) return false;
  if (!IsInRowBand(false)) return IsEnterableKind();
  ListHost* list = fContext.AsFormListContext();
  if (row == kNoRow) row = list->GetDrawingRow();
  if (!ShowsInRow(row)) return false;
  // Without the test for kNoRow, a list with no entered row would make "no row" count as the
  // entered one.
  const bool isEntered = row != kNoRow && row == list->GetEnteredRow();
  return isEntered ? IsEnterableKind() : IsEnterableInOtherRow(row);
}

bool VFormObject::CanTakeFocus(FocusReason reason, int32_t row) {
  if (!IsEnterableAt(row)) return false;
  if (!IsInRowBand(false)) return AcceptsFocus(reason);
  ListHost* list = fContext.AsFormListContext();
  if (row == kNoRow) row = list->GetDrawingRow();
  const bool isEntered = row != kNoRow && row == list->GetEnteredRow();
  // The entered row and the other rows are asked through different methods, just as in
  // IsEnterableAt.
  return isEntered ? AcceptsFocus(reason) : AcceptsFocusInOtherRow(reason, row);
}

bool VFormObject::IsFocused() const {
  EntryHost* host = GetEntryHost();
  return host && host->GetCurrentObject() == this;
}

bool VFormObject::IsCurrentEntryObject() const {
  if (!IsFocused()) return false;
  ListHost* list = fContext.AsFormListContext();
  // Here an overlap with the rows is enough to require an entered row, while the other entry tests
  // ask for objects wholly inside.
  return !IsInRowBand(true) || list->GetEnteredRow() != kNoRow;
}

}  // namespace zv
