/*
 * Keeps one value, name and state for a command and tells whoever shows it. A change of value is
 * stored first, then NotifyValueChanged goes to the controls, except the one passed to it, and
 * after them to the observers. In a group SetValue works both ways: the leader's number marks the
 * members, and a member that is set clears the others and puts its number into the leader.
 */
#include "toolbox/views/frames/command.h"

#include <algorithm>
#include <utility>

#include "toolbox/core/scalars.h"
#include "toolbox/core/value_array.h"

namespace zv {
namespace {

template <class T>
void AddOnce(std::vector<T*>& list, T* element) {
  if (std::find(list.begin(), list.end(), element) == list.end()) list.push_back(element);
}

// For each that is still there, whatever the calls add and remove.
template <class T, class Tell>
void TellAll(const std::vector<T*>& list, Tell tell) {
  // The loop runs over a copy, since a call may alter the list. An element that has left the list
  // may be destroyed, so it is compared by address before anything touches it.
  for (T* element : std::vector(list)) {
    if (std::find(list.begin(), list.end(), element) != list.end()) tell(*element);
  }
}

bool IsSameText(const VString& a, const VString& b) { return a.CompareNoWildcard(b, true) == 0; }

int32_t KindOfElements(const VValueMultiple& choices) {
  return choices.IsArray() ? static_cast<const VArrayValue&>(choices).GetElementKind()
                           : static_cast<int32_t>(kEmptyValue);
}

}  // namespace

VCommand::VCommand(int32_t number, const VString& name, bool isGroupLeader)
    : fNumber(number), fIsGroupLeader(isGroupLeader) {
  fName = name;
}

VCommand::~VCommand() {
  // The lists are emptied before anyone is told, so a DetachControl or RemoveObserver from within
  // ForgetCommand does not disturb the loop.
  for (CommandControl* control : std::exchange(fControls, {})) control->ForgetCommand();
  for (CommandObserver* observer : std::exchange(fObservers, {})) observer->ForgetCommand(*this);
  // Untied in both directions, so that neither leader nor members keep a pointer to this command.
  if (fLeader) std::erase(fLeader->fMembers, this);
  for (VCommand* member : fMembers) member->fLeader = nullptr;
}

bool VCommand::SetName(const VString& name) {
  if (IsSameText(name, fName)) return false;
  fName = name;
  NotifyObservers();
  return true;
}

void VCommand::SetEnabled(bool enabled, Redraw redraw) {
  if (enabled == fEnabled) return;
  fEnabled = enabled;
  // The controls take the state without drawing; the ValueChanged that follows brings them the
  // caller's redraw.
  TellAll(fControls, [&](CommandControl& control) { control.SetEnabled(enabled, Redraw::kNone); });
  NotifyValueChanged(nullptr, redraw);
}

void VCommand::GetValueInto(VValue& value) const {
  if (fValue) {
    value.FromValue(*fValue);
  } else {
    value.Clear();
  }
}

int32_t VCommand::GetLong() const { return fValue ? fValue->GetLong() : 0; }

void VCommand::SetValue(std::unique_ptr<VValue> value, Redraw redraw) {
  const int32_t selected = value ? value->GetLong() : 0;
  if (fIsGroupLeader) SetMembers(selected);
  // A number other than 0 selects the member and is stored as 1, so 2 becomes 1 as well. Setting 0
  // leaves the leader and the other members as they are.
  if (fLeader && selected != 0) {
    value = std::make_unique<VLong>(kSelected);
    SelectInGroup();
  }
  fValue = std::move(value);
  NotifyValueChanged(nullptr, redraw);
}

void VCommand::SetMembers(int32_t selected) {
  for (VCommand* member : fMembers) {
    const bool isSelected = member->fNumber == selected;
    member->SetOwnLong(selected == kMixedGroup ? kMixed : isSelected ? kSelected : kNotSelected);
  }
}

// With 11 and 12 in the group and 11 selected, setting 12 stores 0 in 11 and tells it, then stores
// 12 in the leader. The new value of 12 itself is left to SetValue.
void VCommand::SelectInGroup() {
  TellAll(fLeader->fMembers, [&](VCommand& member) {
    if (&member != this && member.SetOwnLong(kNotSelected)) {
      member.NotifyValueChanged(nullptr, Redraw::kLater);
    }
  });
  fLeader->SetOwnLong(fNumber);
}

bool VCommand::SetOwnLong(int32_t value) {
  if (!fValue || fValue->GetKind() != kLongValue) {
    fValue = std::make_unique<VLong>(value);
    return true;
  }
  // A null value counts as a change even if the number beneath is the same.
  if (!fValue->IsNull() && fValue->GetLong() == value) return false;
  fValue->FromLong(value);
  return true;
}

void VCommand::SetLong(const CommandControl* source, int32_t value, Redraw redraw) {
  if (fIsGroupLeader || fLeader) {
    // GetLong gives 0 for a missing value, so setting 0 then does nothing here; outside a group it
    // creates the 0 and tells the others.
    if (GetLong() != value) SetValue(std::make_unique<VLong>(value), redraw);
  } else if (SetOwnLong(value)) {
    NotifyValueChanged(source, redraw);
  }
}

void VCommand::CopyValueFrom(const CommandControl* source, const VValue& text, Redraw redraw) {
  VText now;
  text.GetString(now);
  auto* own =
      fValue && fValue->GetKind() == kStringValue ? static_cast<VString*>(fValue.get()) : nullptr;
  // The string is reused if the text fits: with room for 31 characters, 20 are copied in, while 40
  // bring a clone of the new text.
  if (own && own->GetMaxLength() >= now.GetLength()) {
    if (!own->IsNull() && IsSameText(now, *own)) return;
    *own = now;
  } else {
    fValue = text.Clone();
  }
  NotifyValueChanged(source, redraw);
}

void VCommand::SetNull(const CommandControl* source, Redraw redraw) {
  if (!fValue || fValue->IsNull()) return;
  fValue->SetNull(true);
  NotifyValueChanged(source, redraw);
}

void VCommand::SetValueFromChoice(const CommandControl* source, int32_t index, Redraw redraw) {
  if (!fChoices) return;
  const int32_t kind = KindOfElements(*fChoices);
  if (!fValue || fValue->GetKind() != kind) fValue = VValue::NewValueOfKind(kind);
  fChoices->CopyTo(*fValue, index);
  NotifyValueChanged(source, redraw);
}

int32_t VCommand::FindValueInChoices(const VValue* value) const {
  if (!value) value = fValue.get();
  if (!value || !fChoices || !fChoices->IsArray()) return 0;
  return std::max(static_cast<const VArrayValue&>(*fChoices).FindValue(*value), 0);
}

void VCommand::AddMember(VCommand& member) {
  member.fLeader = this;
  AddOnce(fMembers, &member);
}

void VCommand::AttachControl(CommandControl* control) { AddOnce(fControls, control); }
void VCommand::AddObserver(CommandObserver* observer) { AddOnce(fObservers, observer); }

void VCommand::NotifyValueChanged(const CommandControl* except, Redraw redraw) {
  TellAll(fControls, [&](CommandControl& control) {
    if (&control != except) control.ValueChanged(redraw);
  });
  NotifyObservers();
}

void VCommand::NotifyObservers() {
  TellAll(fObservers, [&](CommandObserver& observer) { observer.CommandChanged(*this); });
}

}  // namespace zv
