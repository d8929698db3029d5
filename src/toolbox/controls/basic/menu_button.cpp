#include "toolbox/controls/basic/menu_button.h"

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/views/frames/frame_places.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {

VMenuButton::VMenuButton(VView* parent, int32_t command, const VString& title, Fill fill,
                         const VRect* bounds)
    : VControl(parent, command, bounds), fFill(std::move(fill)) {
  constexpr int32_t kMargins = 16, kHeight = 22;
  if (!title.IsEmpty()) VFrame::SetName(title);
  if (bounds) return;
  VComputingPainter painter;
  painter.SetFontByIndex(kButtonFont);
  VView::SetSize(kMargins + static_cast<int32_t>(painter.GetStringWidth(title)), kHeight,
                 Redraw::kLater);
}

void VMenuButton::OpenMenu() {
  const FrameRef self(this);
  fIsOpen = true;
  DrawNow();
  VTextMenu menu(*this);
  fFill(menu);
  menu.PopUpAt(RectOnScreen(*this), fOpensBeside ? MenuSide::kBeside : MenuSide::kBelow);
  if (!self) return;
  fIsOpen = false;
  DrawNow();
}

bool VMenuButton::HandleClick(VClic&) {
  if (IsUsable()) OpenMenu();
  return true;
}

KeyResult VMenuButton::HandleKey(VKeySwitch& key) {
  const bool opens = key.GetKey() == kDownKey || key.GetKey() == kSpaceKey;
  if (!opens || key.HasCommandKey() || !IsUsable()) return kKeyNotUsed;
  OpenMenu();
  return kKeyUsed;
}

void VMenuButton::Draw(VPainter& painter) {
  const int32_t state = !IsUsable() ? kElementDisabled : fIsOpen ? kElementPushed : kElementNormal;
  const bool isFlat = fIsRollover && !fIsOpen && !(IsMouseOver() && IsUsable());
  painter.DrawLabelBox(isFlat ? kCaptionElement : kButtonElement, state, 0, 0, fWidth, fHeight,
                       GetName(), nullptr);
  DrawFocus(painter);
}

}  // namespace zv
