/*
 * Ties a view to a command and turns mouse and keys into presses. The control registers with its
 * command through AttachControl, and ValueChanged, SetEnabled and ForgetCommand keep it in step
 * from then on. A click runs TrackPress and, if released inside, Perform; the space bar goes
 * straight to Perform, which by default sends the command's number. Derived classes draw with
 * GetLookState, which joins the value with the pressed and disabled states.
 */
#include "toolbox/controls/basic/control.h"

#include "platform/ui/ui_appearance.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/processes.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/held_mouse.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {

VControl::VControl(VView* parent, int32_t command, const VRect* bounds) : VView(parent, bounds) {
  VControl::SetCommand(command);
}

VControl::~VControl() {
  if (fCommand) fCommand->DetachControl(this);
}

// --- The command ---

void VControl::SetCommand(int32_t number) {
  VCommand* command = number == 0 ? nullptr : VView::GetCommand(number);
  // Without this return, setting the same command again would detach and attach the control for
  // nothing.
  if (command == fCommand) return;
  if (fCommand) fCommand->DetachControl(this);
  fCommand = command;
  if (!command) return Refresh(Redraw::kLater);
  command->AttachControl(this);
  fIsEnabled = command->IsEnabled();
  Refresh(Redraw::kLater);
}

void VControl::ForgetCommand() {
  // No DetachControl here, as the command itself lets go. With the pointer null, the destructor
  // doesn't reach for the command either.
  fCommand = nullptr;
  Refresh(Redraw::kLater);
}

VValue* VControl::GetValue() {
  // A command without a value gets a 0 first, so the answer is null only without a command.
  if (fCommand && !fCommand->GetValue()) fCommand->SetLong(nullptr, 0, Redraw::kLater);
  return fCommand ? fCommand->GetValue() : nullptr;
}

VValue* VControl::GetValueOfKind(int32_t kind) {
  if (!fCommand) return nullptr;
  VValue* now = fCommand->GetValue();
  if (now && now->GetKind() == kind) return now;
  std::unique_ptr<VValue> value = VValue::NewValueOfKind(kind);
  // The old value is read before SetValue replaces it. After the move the local pointer is empty,
  // so the answer comes from the command.
  if (now) value->FromValue(*now);
  fCommand->SetValue(std::move(value), Redraw::kLater);
  return fCommand->GetValue();
}

void VControl::ValueChanged(Redraw redraw) {
  if (IsVisible()) Refresh(redraw);
}

void VControl::SetEnabled(bool enabled, Redraw redraw) {
  if (enabled == fIsEnabled) return;
  fIsEnabled = enabled;
  if (IsVisible()) Refresh(redraw);
}

void VControl::SetVisible(bool visible) {
  if (visible == IsShown()) return;
  VView::SetVisible(visible);
  ValueChanged(Redraw::kLater);
}

intptr_t VControl::Send(intptr_t parameter) {
  return fCommand ? HandleMessage(this, fCommand->GetID(), parameter) : 0;
}

bool VControl::GetTip(VString& text) {
  if (!fHasTip || !fCommand) return false;
  text = fCommand->GetNameString();
  const VShortcut* shortcut = GetShortcut(fCommand->GetID());
  // Without a shortcut the name alone is the tip, and without a name there is none. Otherwise the
  // key follows in brackets after the name.
  if (!shortcut || text.IsEmpty()) return !text.IsEmpty();
  VStr<63> key;
  shortcut->GetText(key);
  text.AppendCString(" (");
  text.AppendString(key);
  text.AppendCString(")");
  return true;
}

// --- Presses ---

void VControl::DrawNow() {
  if (IsVisible()) Refresh(Redraw::kNow);
}

void VControl::SetPressed(bool pressed) {
  // Draws only on a change, so TrackPress can call it at each step of the mouse.
  if (std::exchange(fIsPressed, pressed) != pressed) DrawNow();
}

bool VControl::TrackPress() {
  const FrameRef self(this);
  SetPressed(true);
  HeldMouse mouse(*this);
  while (mouse.Next()) {
    const bool isInside = ContainsLocalPoint(mouse.Place());
    SetPressed(isInside);
    if (isInside) Hold();
    // Hold may run code that deletes the control, so no member may be touched before this test.
    if (!self) return false;
  }
  if (!self) return false;
  const bool isGivenUp = mouse.IsGivenUp() || gProcesses.MustStop();
  // If the mouse was last seen outside, fIsPressed is already false and the press doesn't count.
  // The exchange stands first so that the pressed look is cleared even when the press is given up.
  const bool isReleasedInside = std::exchange(fIsPressed, false) && !isGivenUp;
  DrawNow();
  return isReleasedInside;
}

bool VControl::HandleClick(VClic&) {
  // Perform comes last, since the control may be gone after it.
  if (IsUsable() && TrackPress()) Perform();
  return true;
}

KeyResult VControl::HandleKey(VKeySwitch& key) {
  if (key.GetKey() != kSpaceKey || key.HasCommandKey() || !IsUsable()) return kKeyNotUsed;
  Perform();
  return kKeyUsed;
}

void VControl::MouseMoved(VClic& click, bool entered) {
  VView::MouseMoved(click, entered);
  if (!entered) return;
  fIsMouseOver = true;
  Refresh(Redraw::kLater);
}

void VControl::MouseLeave() {
  fIsMouseOver = false;
  Refresh(Redraw::kLater);
}

void VControl::TakeFocus() {
  VView::TakeFocus();
  Refresh(Redraw::kLater);
}

void VControl::LoseFocus(VFrame* next) {
  VView::LoseFocus(next);
  Refresh(Redraw::kLater);
}

// --- Drawing ---

int32_t VControl::GetLookState() const {
  const int32_t value = GetShownValue();
  // Any value other than checked or mixed looks unchecked. The state serves as index into both
  // tables and, for the plain look, as the answer itself, so the order normal, checked, mixed must
  // stay 0, 1, 2.
  const int32_t state = value == kElementMixed ? 2 : value == kElementChecked ? 1 : 0;
  constexpr int32_t kDisabled[] = {kElementDisabled, kElementDisabledChecked,
                                   kElementDisabledMixed};
  constexpr int32_t kPushed[] = {kElementPushed, kElementPushedChecked, kElementPushedMixed};
  if (!IsUsable()) return kDisabled[state];
  return fIsPressed ? kPushed[state] : state;
}

void VControl::DrawFocus(VPainter& painter) {
  if (!HasFocus() || !IsWindowHilited()) return;
  constexpr int32_t kRing = 2;
  painter.PrepareText();
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  Rect inside;
  // The theme draws the ring around the outside of the rectangle, so it is inset by 2 on each side
  // to keep the ring within the control: a width of 80 leaves 76. The port's origin is added
  // because the call knows nothing of the painter's own coordinates.
  VRect(h + kRing, v + kRing, fWidth - 2 * kRing, fHeight - 2 * kRing).ToQDRect(inside);
  DrawThemeFocusRect(&inside, true);
}

}  // namespace zv
