/*
 * Draws a titled check box, sizes it to its title when it gets no bounds, and steps the command's
 * value on when pressed. The base class handles mouse and space bar and calls Perform, which
 * stores the new value before it sends, so that the receiver finds it in the command.
 */
#include "toolbox/controls/basic/check_box.h"

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter_kinds.h"

namespace zv {

VCheckBox::VCheckBox(VView* parent, int32_t command, const VString& title, const VRect* bounds)
    : VControl(parent, command, bounds) {
  SetTransparent(true);
  if (!title.IsEmpty()) VFrame::SetName(title);
  if (bounds) return;
  const VPoint size = VCheckBox::Measure();
  VView::SetSize(size.GetX(), size.GetY(), Redraw::kLater);
}

VPoint VCheckBox::Measure() const {
  constexpr int32_t kMark = 24, kHeight = 20;
  const VString* title = const_cast<VCheckBox*>(this)->GetName();
  if (!title) return {kMark, kHeight};
  VComputingPainter painter;
  painter.SetFontByIndex(kButtonFont);
  // A title 50 pixels wide gives 74 by 20; the mark's 24 pixels are there without a title, too.
  return {kMark + static_cast<int32_t>(painter.GetStringWidth(*title)), kHeight};
}

void VCheckBox::Perform() {
  const int32_t value = GetShownValue();
  // With two states the round is 0, 1, 0; with three it is 0, 1, 2, 0. A mixed value goes to 0 in
  // both cases.
  const int32_t next = value == kElementMixed     ? kElementNormal
                       : value != kElementChecked ? kElementChecked
                       : fHasThreeStates          ? kElementMixed
                                                  : kElementNormal;
  GetCommand()->SetLong(nullptr, next, Redraw::kNow);
  Send();
}

void VCheckBox::Draw(VPainter& painter) {
  painter.DrawLabelBox(kCheckBoxElement, GetLookState(), 0, 0, fWidth, fHeight, GetName(), nullptr);
  DrawFocus(painter);
}

}  // namespace zv
