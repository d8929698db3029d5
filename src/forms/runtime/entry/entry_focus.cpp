#include "forms/runtime/entry/entry_nesting.h"
#include "forms/runtime/entry/saisierec.h"
#include "toolbox/controls/text/frame_text_edit.h"

namespace zv {
namespace {

// Of the object itself, or around it. Null: it is in none.
VFormObject* SubformOf(VFormObject* object) {
  if (!object) return nullptr;
  return object->GetKind() == kSubformObject ? object : object->GetContext().GetSubformObject();
}

bool TypesReturn(VFormObject& object) {
  const VFrameTextEdit* editor = object.GetEditFrame();
  return editor && editor->GetOption(kTextMultiLine);
}

}  // namespace

bool saisierec::ActivateObject(VFormObject* object, FocusReason reason) {
  const EntryNesting nesting(fFocusNesting);
  fFocusChanged = true;
  VFormObject* focus = GetCurrentObject();
  if (!object) return focus && focus->LeaveFocus(true, true);

  const bool scrolls = !object->IsPluginArea() || reason != FocusReason::kClick;
  if (object != focus) {
    const ObjectGuard guard(object);
    const bool isEnterable = object->CanTakeFocus(reason);
    if (!LeaveFocusFor(*object, isEnterable) || !guard) return false;
    if (!isEnterable) return true;
    VFormObject* subform = object->GetContext().GetSubformObject();
    if (subform && subform != SubformOf(GetCurrentObject()))
      subform->GiveFocus(FocusReason::kPassedOn);
    if (!guard) return false;
    object->GiveFocus(reason);
  }
  if (VFormObject* now = GetCurrentObject(); now && scrolls) now->ScrollIntoView();
  return true;
}

// Objects that don't take the focus still want the typed value to be stored.
bool saisierec::LeaveFocusFor(VFormObject& object, bool isEnterable) {
  VFormObject* focus = GetCurrentObject();
  VFormContext& form = object.GetContext();
  if (!focus || (focus->GetKind() == kSubformObject && form.GetSubformObject() == focus))
    return true;
  if (!isEnterable) return focus->HandleValidate(false);

  const VFormContext* left = &focus->GetContext();
  const bool leavesSubform = focus->GetContext().GetSubformObject() && left != &form;
  if (!focus->LeaveFocus(true, false)) return false;
  VFormObject* around = leavesSubform ? GetCurrentObject() : nullptr;
  return !around || around->LeaveFocus(true, false);
}

bool saisierec::CanLeaveFocus() {
  VFormObject* focus = GetCurrentObject();
  return !focus || focus->HandleValidate(false);
}

bool saisierec::ValidateFocus(bool validate) {
  const EntryNesting nesting(fFocusNesting);
  // An object in a subform passes the focus to the subform, which has to leave it too.
  for (int step = 0; step < 2; ++step) {
    VFormObject* focus = GetCurrentObject();
    if (focus && !focus->LeaveFocus(validate, true)) return false;
  }
  ListHost* list = AsFormListContext();
  return !list || list->EndRowEntry(validate);
}

bool saisierec::ActivateFirstObject() {
  VFormObject* first = NextEnterableObject(nullptr, false);
  return first && ActivateObject(first, FocusReason::kKeyboard);
}

void saisierec::MoveFocus(bool backwards) {
  const auto next = [backwards](VFormContext& form, VFormObject* object, bool wrap) {
    return backwards ? form.PreviousEnterableObject(object, wrap)
                     : form.NextEnterableObject(object, wrap);
  };
  const ObjectGuard focus(GetCurrentObject());
  if (!focus) return;
  if (!focus->LeaveFocus(true, false) || fTarget || !focus) return;

  VFormContext& form = focus->GetContext();
  VFormObject* found = next(form, focus.get(), !form.IsListForm());
  if (!found && form.IsListForm()) {
    VFormObject* subform = form.GetSubformObject();
    found = subform ? next(*this, subform, true) : nullptr;
  }
  // The only object of a form keeps the focus.
  ActivateObject(found ? found : focus.get(), FocusReason::kKeyboard);
}

void saisierec::SetTargetObjectRef(Counted<VFormObjectRef> target, int32_t element) {
  fTarget = std::move(target);
  fTargetElement = element;
}

void saisierec::GoToTargetObject() {
  if (fFocusNesting > 0) return;
  const Counted<VFormObjectRef> target = std::exchange(fTarget, {});
  const int32_t element = std::exchange(fTargetElement, kNoElement);
  VFormObject* focus = GetCurrentObject();
  if (focus && IsRejectedObject(*focus)) return;

  if (!target) {
    // A method may have hidden or closed what has the focus.
    if (!focus || focus->CanTakeFocus(FocusReason::kPassedOn)) return;
    if (VFormObject* next = focus->GetContext().NextEnterableObject(focus, true)) {
      ActivateObject(next, FocusReason::kPassedOn);
    } else {
      ValidateFocus(true);
    }
    return;
  }
  for (FormObjectRecord& record : CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    if (!object || !object->MatchesReference(target.get()) ||
        !object->CanTakeFocus(FocusReason::kPassedOn))
      continue;
    const ObjectGuard guard(object);
    if (ActivateObject(object, FocusReason::kPassedOn) && guard && guard->IsFocused() &&
        element != kNoElement)
      guard->GoToElement(element, target.get());
    return;
  }
}

bool saisierec::HandleShortcutKey(const EventRecord& event) {
  if (event.what != kKeyDown && event.what != kAutoKey) return false;
  const ObjectGuard target(FindShortcutTarget(event));
  if (!target) return false;
  if (ActivateObject(target.get(), FocusReason::kClick) && target)
    target->HandlePerformClick(event);
  return true;
}

VFormObject* saisierec::FindShortcutTarget(const EventRecord& event) {
  constexpr uint16_t kModifiers =
      kCommandModifier | kShiftModifier | kOptionModifier | kControlModifier;
  const char key = static_cast<char>(event.message & 0xFF);
  bool pressesDefault =
      (key == kReturnCharacter || key == kEnterCharacter) && (event.modifiers & kModifiers) == 0;
  VFormObject* focus = GetCurrentObject();
  if (pressesDefault && focus) {
    const ActiveObjectRecord* active = AsActiveRecord(&focus->GetRecord());
    if (active && active->displayType == kDefaultButtonDisplay) return focus;
    if ((active && active->displayType == kAreaDisplay) ||
        (key == kReturnCharacter && TypesReturn(*focus)))
      pressesDefault = false;
  }
  if (focus && &focus->GetContext() != this)
    if (VFormObject* found = focus->GetContext().FindObjectForKey(event, pressesDefault))
      return found;
  return FindObjectForKey(event, pressesDefault);
}

}  // namespace zv
