#include "forms/runtime/entry/entry_focus.h"

#include "forms/model/runtime/control.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

// The object itself, or the one around it. Null: it has to do with none.
VFormObject* SubformOf(VFormObject* object) {
  if (!object) return nullptr;
  return object->GetKind() == kSubformObject ? object : object->GetContext().GetSubformObject();
}

// Objects that don't take the focus still want the typed value to be stored.
bool LeaveFocusFor(saisierec& entry, VFormObject& object, bool isEnterable) {
  VFormObject* focus = entry.GetCurrentObject();
  const VFormContext& form = object.GetContext();
  if (!focus || form.GetSubformObject() == focus) return true;
  if (!isEnterable) return focus->HandleValidate(false);

  const bool leavesSubform =
      focus->GetContext().GetSubformObject() && &focus->GetContext() != &form;
  if (!focus->LeaveFocus(true, false)) return false;
  VFormObject* around = leavesSubform ? entry.GetCurrentObject() : nullptr;
  return !around || around == &object || around->LeaveFocus(true, false);
}

void ClaimKeyboard(saisierec& entry, FocusReason reason) {
  const WindowRef window = entry.GetEntryWindow();
  FindWindowEntryAndSetState(window, true);
  if (reason == FocusReason::kClick) SelectProcessWindow(window);
}

void GiveFocusTo(saisierec& entry, const ObjectGuard& object, FocusReason reason) {
  VFormObject* subform = object->GetContext().GetSubformObject();
  if (subform && subform != SubformOf(entry.GetCurrentObject()))
    subform->GiveFocus(FocusReason::kPassedOn);
  if (object) object->GiveFocus(reason);
}

VFormObject* FindTarget(saisierec& entry, const VFormObjectRef& target) {
  for (FormObjectRecord& record : entry.CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    if (object && object->MatchesReference(&target) && object->CanTakeFocus(FocusReason::kPassedOn))
      return object;
  }
  return nullptr;
}

// No row is entered yet.
VFormObject* FirstObjectBesideRows(saisierec& entry) {
  VFormObject* object = entry.NextEnterableObject(nullptr, false);
  const auto isPassedOver = [](VFormObject& one) {
    return one.IsInRowBand(false) || !one.CanTakeFocus(FocusReason::kProgram);
  };
  while (object && isPassedOver(*object)) object = entry.NextEnterableObject(object, false);
  return object;
}

// --- The tab key ---

VFormObject* Neighbour(VFormContext& form, const VFormObject* object, bool forward, bool wrap) {
  return forward ? form.NextEnterableObject(object, wrap)
                 : form.PreviousEnterableObject(object, wrap);
}

void TabTo(saisierec& entry, VFormObject* object) {
  if (object) RecordEntryActivateObject(entry, object, FocusReason::kKeyboard);
}

void TabOutOfList(saisierec& entry, EntryList& list, bool forward) {
  VSystem::SetCurrentScript(0);
  TabTo(entry, Neighbour(entry, list.Context().GetSubformObject(), forward, true));
}

// False: there is no such row.
bool TabToOtherRow(EntryList& list, bool forward) {
  VDBTableContext& records = *list.Context().GetTableContext();
  if (!(forward ? records.HasNext() : records.HasPrevious())) return false;
  list.EnterRowWithFocus(list.GetEnteredRow() + (forward ? 1 : -1));
  return true;
}

void TabInList(saisierec& entry, EntryList& list, VFormObject& left, bool forward) {
  VFormObject* next = Neighbour(list.Context(), &left, forward, false);
  const bool wasInRow = left.IsInRowBand(false), isInRow = next && next->IsInRowBand(false);
  if (wasInRow && !isInRow && (TabToOtherRow(list, forward) || !list.EndRowEntry(true))) return;
  if (!next) {
    TabOutOfList(entry, list, forward);
  } else if (wasInRow || !isInRow) {
    TabTo(entry, next);
  } else if (list.enterRowsInPlace) {
    list.EnterRowWithFocus(0);
  }
}

// A method has hidden or closed what has the focus.
void LeaveLostObject(saisierec& entry) {
  VFormObject* focus = entry.GetCurrentObject();
  if (!focus || focus->CanTakeFocus(FocusReason::kPassedOn)) return;
  if (VFormObject* next = focus->GetContext().NextEnterableObject(focus, true)) {
    RecordEntryActivateObject(entry, next, FocusReason::kPassedOn);
  } else {
    RecordEntryValidateFocus(entry, true);
  }
}

}  // namespace

VFormObject* WindowGetFocusedObject(saisierec& entry) {
  VFormObject* focus = entry.GetCurrentObject();
  return focus && focus->GetKind() != kSubformObject ? focus : nullptr;
}

VFrameTextEdit* RecordEntryGetFormView(saisierec& entry) {
  return entry.currentObject ? entry.currentObject->GetEditFrame() : nullptr;
}

EntryList* RecordEntryGetFocusedSubform(saisierec& entry) {
  return ListOfSubform(SubformOf(entry.GetCurrentObject()));
}

EntryList* RecordEntryGetHighlightList(saisierec& entry) {
  if (entry.parentSubformObject) return ListOfSubform(entry.parentSubformObject);
  EntryList* subform = RecordEntryGetFocusedSubform(entry);
  return subform ? subform : ListOfForm(entry);
}

EntryList* ListOfForm(VFormContext& form) {
  return dynamic_cast<EntryList*>(form.AsFormListContext());
}

EntryList* ListOfSubform(VFormObject* object) {
  auto* subform = dynamic_cast<SubformHost*>(object);
  return subform ? subform->GetEntryList() : nullptr;
}

bool RecordEntryIsCurrentFieldObject(saisierec& entry, VFormObject& object) {
  const FieldObjectRecord* field = AsFieldRecord(&object.GetRecord());
  if (!field || entry.gotoField == 0 || field->field != entry.gotoField) return false;
  const auto numberOf = [&](int16_t table) { return table ? table : entry.tableNumber; };
  return numberOf(field->table) == numberOf(entry.gotoFieldTable);
}

bool RecordEntryCanLeaveFocus(saisierec& entry) {
  return !entry.currentObject || entry.currentObject->HandleValidate(false);
}

bool RecordEntryValidateFocus(saisierec& entry, bool validate) {
  const EntryNesting nesting(entry.activationNesting);
  // An object in a subform passes the focus to the subform, which has to leave it too.
  for (int step = 0; step < 2; ++step) {
    if (entry.currentObject && !entry.currentObject->LeaveFocus(validate, true)) return false;
  }
  ListHost* list = entry.AsFormListContext();
  return !list || list->EndRowEntry(validate);
}

bool LeadsOut(VFormObject& object) {
  const auto* control = dynamic_cast<const VFormObject_Control*>(&object);
  const uint8_t action = control ? control->GetStandardAction() : uint8_t{kNoAction};
  return action == kCancelAction || action == kDeleteRecordAction;
}

bool RecordEntryActivateObject(saisierec& entry, VFormObject* object, FocusReason reason) {
  const EntryNesting nesting(entry.activationNesting);
  entry.FocusChanged();
  if (!object) return entry.currentObject && entry.currentObject->LeaveFocus(true, true);
  if (reason == FocusReason::kClick && LeadsOut(*object)) return true;

  const ObjectGuard guard(object);
  const bool scrolls = !object->IsPluginArea() || reason != FocusReason::kClick;
  if (!object->IsFocused()) {
    const bool isEnterable = object->CanTakeFocus(reason);
    if (!LeaveFocusFor(entry, *object, isEnterable) || !guard || !entry.isOpen) return false;
    if (!isEnterable) return true;
  }
  ClaimKeyboard(entry, reason);
  if (!object->IsFocused()) GiveFocusTo(entry, guard, reason);
  if (scrolls && entry.currentObject) entry.currentObject->ScrollIntoView();
  return true;
}

void RecordEntryActivateFirstObject(saisierec& entry) {
  const Counted<VFormObjectRef> target = std::exchange(entry.targetObjectRef, {});
  const std::optional<int32_t> element = std::exchange(entry.targetIndex, std::nullopt);
  VFormObject* wanted = target ? FindTarget(entry, *target) : nullptr;
  VFormObject* object = wanted ? wanted : FirstObjectBesideRows(entry);
  if (object && RecordEntryActivateObject(entry, object, FocusReason::kProgram) && wanted &&
      element)
    entry.SetTargetObjectRefAt(target, *element);
}

void RecordEntryMoveFocus(saisierec& entry, bool forward) {
  const ObjectGuard left = entry.currentObject;
  if (!left) {
    if (entry.IsListForm()) TabTo(entry, entry.NextEnterableObject(nullptr, false));
    return;
  }
  {
    const EntryNesting nesting(entry.activationNesting);
    if (!left->LeaveFocus(true, false) || entry.targetObjectRef || !left) return;
  }
  if (EntryList* list = ListOfForm(left->GetContext()))
    return TabInList(entry, *list, *left.get(), forward);
  VFormObject* next = Neighbour(entry, left.get(), forward, true);
  TabTo(entry, next ? next : left.get());  // the only object of a form keeps the focus
}

void RecordEntryGoToTargetObject(saisierec& entry) {
  if (entry.activationNesting > 0) return;
  const Counted<VFormObjectRef> target = std::exchange(entry.targetObjectRef, {});
  const std::optional<int32_t> element = std::exchange(entry.targetIndex, std::nullopt);
  VFormObject* focus = entry.GetCurrentObject();
  if (focus && RecordEntryIsCurrentFieldObject(entry, *focus)) return;
  if (!target) return LeaveLostObject(entry);

  if (const ObjectGuard object{FindTarget(entry, *target)}) {
    if (RecordEntryActivateObject(entry, object.get(), FocusReason::kPassedOn) && element &&
        object && object->IsFocused())
      object->GoToElement(*element, target.get());
  } else if (EntryList* list = ListOfForm(entry); list && list->RefDesignatesTable(*target)) {
    list->EnterRowOrFirstHighlighted(element.value_or(0));
  }
}

}  // namespace zv
