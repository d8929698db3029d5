#include "toolbox/controls/basic/small_controls.h"

#include <algorithm>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/system/host/input_state.h"

namespace zv {
namespace {

constexpr int32_t kIconMargins = 4, kTitleMargins = 16;

VPoint SizeOfTitle(const VString& title) {
  if (title.IsEmpty()) return {0, 0};
  VComputingPainter painter;
  painter.SetFontByIndex(kButtonFont);
  return {static_cast<int32_t>(painter.GetStringWidth(title)) + kTitleMargins,
          painter.GetLineHeight() + kIconMargins};
}

}  // namespace

// --- Icons ---

VIconControl::VIconControl(VView* parent, int32_t command, std::vector<ValueIcon> icons,
                           const VString& title, const VRect* bounds)
    : VControl(parent, command, bounds), fIcons(std::move(icons)) {
  if (!title.IsEmpty()) VFrame::SetName(title);
  if (bounds) return;
  const VPoint text = SizeOfTitle(title);
  int32_t width = 0, height = text.GetY();
  for (const ValueIcon& each : fIcons) {
    width = std::max(width, each.icon->GetWidth() + kIconMargins);
    height = std::max(height, each.icon->GetHeight() + kIconMargins);
  }
  VView::SetSize(width + text.GetX(), height, Redraw::kLater);
}

const VIcon* VIconControl::GetIcon() {
  const VValue* value = GetCommand() ? GetCommand()->GetValue() : nullptr;
  const auto found = std::ranges::find(fIcons, value ? value->GetLong() : 0, &ValueIcon::value);
  if (value && found != fIcons.end()) fShown = found->icon.get();
  return fShown;
}

void VIconControl::Draw(VPainter& painter) {
  const int32_t state = IsUsable() ? kElementNormal : kElementDisabled;
  const VString* title = GetName();
  for (const int32_t element : {kPanelElement, kSunkenFrameElement})
    painter.DrawLabelBox(element, state, 0, 0, fWidth, fHeight, nullptr, nullptr);
  const VIcon* icon = GetIcon();
  const int32_t room = icon ? icon->GetWidth() + kIconMargins : 0;
  if (icon) {
    painter.PushOrigin(title ? kIconMargins / 2 : (fWidth - icon->GetWidth()) / 2,
                       (fHeight - icon->GetHeight()) / 2);
    painter.DrawPixels(*icon, IsUsable() ? IconLook::kNormal : IconLook::kDisabled);
    painter.PopOrigin();
  }
  if (title)
    painter.DrawLabelBox(kCaptionElement, state, room, 0, fWidth - room, fHeight, title, nullptr);
  DrawFocus(painter);
}

// --- Keys ---

VKeyListener::VKeyListener(VView* parent, Key key, const VString& title, const VRect* bounds)
    : VControl(parent, 0, bounds), fKey(key) {
  VFrame::SetName(title);
  if (bounds) return;
  const VPoint size = SizeOfTitle(title);
  VView::SetSize(size.GetX(), size.GetY(), Redraw::kLater);
}

bool VKeyListener::IsOn() const {
  return (fKey == Key::kCapsLock && VSystem::IsCapsLockDown()) ||
         (fKey == Key::kClear && VSystem::IsNumLockDown());
}

void VKeyListener::PropagateState(bool) {
  if (IsVisible() && IsOn() != fShown) Refresh(Redraw::kLater);
}

void VKeyListener::Draw(VPainter& painter) {
  if (fKey == Key::kNone) return;
  fShown = IsOn();
  const int32_t state = fShown ? kElementNormal : kElementDisabled;
  for (const int32_t element : {kPanelElement, kSunkenFrameElement, kCaptionElement})
    painter.DrawLabelBox(element, state, 0, 0, fWidth, fHeight,
                         element == kCaptionElement ? GetName() : nullptr, nullptr);
}

}  // namespace zv
