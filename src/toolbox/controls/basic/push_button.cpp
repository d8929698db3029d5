#include "toolbox/controls/basic/push_button.h"

#include <algorithm>

#include "platform/base/clock.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/system/host/input_state.h"
#include "toolbox/views/frames/held_mouse.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kTitleMargins = 16, kIconMargins = 4;

VPoint SizeOf(const VIcon* icon) {
  return icon ? VPoint(icon->GetWidth(), icon->GetHeight()) : VPoint(0, 0);
}

}  // namespace

VPushButton::VPushButton(VView* parent, int32_t command, const VString& title, ButtonIcons icons,
                         const VRect* bounds)
    : VControl(parent, command, bounds), fIcons(std::move(icons)) {
  if (!title.IsEmpty()) VFrame::SetName(title);
  if (bounds) return;
  const VPoint size = VPushButton::Measure();
  VView::SetSize(size.GetX(), size.GetY(), Redraw::kLater);
}

VPushButton::~VPushButton() {
  if (fGroup.command) fGroup.command->DetachControl(&fGroup);
}

VPoint VPushButton::Measure() const {
  constexpr int32_t kLeast = 16;
  const VPoint icon = SizeOf(fIcons.normal.get());
  int32_t width = icon.GetX() ? icon.GetX() + kIconMargins : 0;
  int32_t height = icon.GetY() ? icon.GetY() + kIconMargins : 0;
  const VString* title = const_cast<VPushButton*>(this)->GetName();
  if (title && !title->IsEmpty()) {
    VComputingPainter painter;
    painter.SetFontByIndex(fHasSmallTitle ? kSmallButtonFont : kButtonFont);
    width += kTitleMargins + static_cast<int32_t>(painter.GetStringWidth(*title));
    height = std::max(height, painter.GetLineHeight() + kIconMargins);
  }
  return {std::max(width, kLeast), std::max(height, kLeast)};
}

void VPushButton::SetRollover(bool on) {
  fIsRollover = on;
  ValueChanged(Redraw::kLater);
}

void VPushButton::SetSmallTitle(bool on) {
  if (std::exchange(fHasSmallTitle, on) != on) ValueChanged(Redraw::kLater);
}

void VPushButton::SetIconOnly(bool on) {
  fIsIconOnly = on;
  ValueChanged(Redraw::kLater);
}

// --- Groups ---

void VPushButton::SetGroupCommand(int32_t number) {
  if (fGroup.command) fGroup.command->DetachControl(&fGroup);
  fGroup.command = number == 0 ? nullptr : VView::GetCommand(number);
  if (!fGroup.command) return;
  fGroup.command->AttachControl(&fGroup);
  if (fGroup.command->GetLong() == 0)
    fGroup.command->SetLong(nullptr, GetCommandID(), Redraw::kLater);
  ValueChanged(Redraw::kLater);
}

std::vector<VPushButton*> VPushButton::GroupMembers() const {
  std::vector<VPushButton*> members;
  if (!GetParent()) return members;
  for (VFrame* frame : GetParent()->GetChildren()) {
    auto* button = dynamic_cast<VPushButton*>(frame);
    if (button && button->fGroup.command == fGroup.command) members.push_back(button);
  }
  return members;
}

void VPushButton::TrackGroup() {
  const auto buttonOf = [](const FrameRef& frame) {
    return static_cast<VPushButton*>(frame.get());
  };
  FrameRef pressed(this);
  SetPressed(true);
  HeldMouse mouse(*this);
  while (mouse.Next()) {
    const VPoint place(mouse.Place().GetX() + fPositionH, mouse.Place().GetY() + fPositionV);
    const std::vector<VPushButton*> members = GroupMembers();
    const auto under = std::ranges::find_if(members, [&](const VPushButton* button) {
      return button->IsVisible() && button->IsUsable() && button->ContainsPoint(place);
    });
    VPushButton* const next = under == members.end() ? nullptr : *under;
    if (pressed == next) continue;
    if (pressed) buttonOf(pressed)->SetPressed(false);
    pressed = next ? FrameRef(next) : FrameRef();
    if (next) next->SetPressed(true);
  }
  if (!pressed) return;
  buttonOf(pressed)->SetPressed(false);
  if (!mouse.IsGivenUp() && !gProcesses.MustStop()) buttonOf(pressed)->ChooseInGroup();
}

// Menus show the commands of the buttons, too.
void VPushButton::ChooseInGroup() {
  VCommand& group = *fGroup.command;
  const int32_t chosen = GetCommandID();
  if (group.GetLong() == chosen) return;
  for (const VPushButton* button : GroupMembers())
    if (VCommand* command = button->GetCommand())
      command->SetLong(nullptr, command->GetID() == chosen, Redraw::kLater);
  group.SetLong(nullptr, chosen, Redraw::kNow);
  HandleMessage(this, group.GetID(), chosen);
}

KeyResult VPushButton::HandleKey(VKeySwitch& key) {
  const int16_t code = key.GetKey();
  const bool isBack = code == kLeftKey || code == kUpKey;
  const bool isArrow = isBack || code == kRightKey || code == kDownKey;
  if (!isArrow || !IsGrouped()) return VControl::HandleKey(key);
  const std::vector<VPushButton*> members = GroupMembers();
  const auto own = std::ranges::find(members, this) - members.begin();
  const auto count = std::ssize(members);
  for (auto step = 1; step < count; ++step) {
    VPushButton* next = members[size_t((own + (isBack ? count - step : step)) % count)];
    if (!next->IsUsable()) continue;
    const FrameRef chosen(next);
    next->ChooseInGroup();
    if (chosen) chosen->RequestFocus();
    break;
  }
  return kKeyUsed;
}

// --- Presses ---

// A press may end beside the button.
bool VPushButton::HandleClick(VClic& click) {
  const FrameRef self(this);
  if (IsGrouped() && IsUsable())
    TrackGroup();
  else
    VControl::HandleClick(click);
  if (self) fRepeatsFrom = 0;
  return true;
}

void VPushButton::Perform() {
  if (IsGrouped()) return ChooseInGroup();
  if (fKind == Kind::kRepeats && std::exchange(fRepeatsFrom, 0) != 0) return;  // sent meanwhile
  if (fKind == Kind::kToggles) GetCommand()->SetLong(nullptr, GetShownValue() != 1, Redraw::kNow);
  Send();
}

// Once at the press, and again and again after the time of a double click.
void VPushButton::Hold() {
  if (fKind != Kind::kRepeats) return;
  const uint32_t now = TickCount();
  if (fRepeatsFrom != 0 && now < fRepeatsFrom) return;
  if (fRepeatsFrom == 0) fRepeatsFrom = now + VSystem::GetDoubleClickTime();
  Send();
}

// --- Drawing ---

int32_t VPushButton::GetShownValue() const {
  return fGroup.command ? fGroup.command->GetLong() == GetCommandID() : VControl::GetShownValue();
}

const VIcon* VPushButton::IconFor(int32_t state, int32_t& look) const {
  const auto choose = [&](const std::shared_ptr<const VIcon>& own, IconLook otherwise) {
    look = static_cast<int32_t>(own ? IconLook::kNormal : otherwise);
    return own ? own.get() : fIcons.normal.get();
  };
  if (IsDisabled(state)) return choose(fIcons.disabled, IconLook::kDisabled);
  if (state == kElementMixed || state == kElementPushedMixed)
    return choose(fIcons.mixed, IconLook::kNormal);
  if (state == kElementChecked || IsPushed(state)) return choose(fIcons.on, IconLook::kNormal);
  return choose(nullptr, IconLook::kNormal);
}

void VPushButton::Draw(VPainter& painter) {
  const int32_t state = GetLookState();
  const VString* title = GetName();
  const bool hasTitle = title && !title->IsEmpty();
  int32_t look = 0;
  const VIcon* icon = IconFor(state, look);
  if (!fIsIconOnly) {
    const bool isFlat = fIsRollover && !(IsMouseOver() && IsUsable());
    painter.DrawLabelBox(isFlat ? kFlatButtonElement : kButtonElement, state, 0, 0, fWidth, fHeight,
                         icon ? nullptr : title, nullptr);
  }
  if (icon) {
    const VPoint size = SizeOf(icon);
    const int32_t free = fWidth - size.GetX();
    const int32_t h = hasTitle ? kIconMargins / 2 : free / 2;
    const int32_t down = IsPushed(state) ? 1 : 0;
    painter.PushOrigin(h + down, (fHeight - size.GetY()) / 2 + down);
    painter.DrawPixels(*icon, static_cast<IconLook>(look));
    painter.PopOrigin();
    const int32_t behind = size.GetX() + kIconMargins;
    if (hasTitle)
      painter.DrawLabelBox(kCaptionElement, state, behind, 0, fWidth - behind, fHeight, title,
                           nullptr);
  }
  DrawFocus(painter);
}

}  // namespace zv
