/*
 * Adapts a tool bar to hold menus: it fills its side, opens menus beside itself when upright or
 * floating, and can carry a close button at its right end. The base class lays the items out and
 * then calls SetSize, which moves the button from its place in the row to the edge.
 */
#include "toolbox/controls/bars/menu_tool_bar.h"

#include "toolbox/controls/bars/bar_items.h"
#include "toolbox/controls/basic/menu_button.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

VMenuToolBar::VMenuToolBar(VBarDock& dock, int32_t id, const VString& name, BarSide side)
    : VToolBar(dock, id, name, side) {
  SetFillsSide(true);
}

void VMenuToolBar::AddCloseButton(VResourceFile& file) {
  constexpr int16_t kCloseButton = 9054;
  // A list with a single entry, written as resources store it: the count, then kind and number. So
  // the button is made in the same way as the others, and is the last child right afterwards.
  ByteWriter items;
  items.U16(1);
  items.U32("XBUT"_4);
  items.U16(kCloseButton);
  ByteReader reader(items.View());
  AddBarItems(*this, file, reader, [](ResType, int16_t) { return false; });
  fClose = GetChildren().back();
}

// Menus open beside a bar that stands upright, as one that floats does.
void VMenuToolBar::Arrange(BarSide side) {
  const bool isUpright = side != BarSide::kTop && side != BarSide::kBottom;
  // Has to come before the base class arranges, which leaves hidden items out and so keeps no room
  // for the button.
  if (fClose) fClose->SetVisible(!isUpright);
  for (VFrame* item : GetChildren())
    if (auto* menu = dynamic_cast<VMenuButton*>(item)) menu->SetOpensBeside(isUpright);
  VToolBar::Arrange(side);
}

void VMenuToolBar::SetSize(int32_t width, int32_t height, Redraw redraw) {
  constexpr int32_t kMargin = 4;
  VToolBar::SetSize(width, height, redraw);
  if (fClose && fClose->IsShown())
    fClose->SetPosition(width - fClose->GetWidth() - kMargin, (height - fClose->GetHeight()) / 2,
                        Redraw::kLater);
}

void VMenuToolBar::Draw(VPainter& painter) {
  painter.DrawLabelBox(IsFloating() ? kPanelElement : kMenuBarElement, kElementNormal, 0, 0, fWidth,
                       fHeight, nullptr, nullptr);
}

}  // namespace zv
