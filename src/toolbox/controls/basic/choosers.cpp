/*
 * Shows a command's value as a colour, a pattern or a line inside a button, and opens a menu below
 * it to choose another. VMenuChooser holds the common path: a click or key leads to OpenMenu,
 * which gets a value from the derived class's ChooseFromMenu, hands it to ChooseValue and then
 * sends. Draw paints the button and the icon, and leaves the remaining area to DrawValue. The
 * menus answer 0 when nothing was chosen, and each derived class maps the other items to its own
 * values.
 */
#include "toolbox/controls/basic/choosers.h"

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "resources/toolbox/menus.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/frame_places.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

VText NoneText() { return VText(PView(GetIndexedString(kNoColourText))); }

void DrawEmpty(VPainter& painter, const VRect& place) {
  painter.SetFillColorIndex(kLookWhiteRole);
  painter.FillRect(place);
}

// The widths that the menu offers.
class LineMenu final : public VCustomMenu {
 public:
  // Cell 1 is "none" and cell n + 1 is the width n, so a current width of 3 marks cell 4. A width
  // above 8 has no cell, and current is 0 then.
  explicit LineMenu(int32_t current)
      : VCustomMenu(0, {{.columns = 1,
                         .rows = kWidths + 1,
                         .cellWidth = 96,
                         .cellHeight = 16,
                         .gap = 4,
                         .current = current <= kWidths ? current + 1 : 0}}) {}

 private:
  static constexpr int16_t kWidths = 8;

  void DrawCell(size_t, int32_t cell, const Rect& place) override {
    CGrafPtr port;
    GetPort(&port);
    VPainter painter(port);
    const VRect area(place.left, place.top, place.right - place.left, place.bottom - place.top);
    if (cell == 1) {
      painter.SetFontByIndex(kSmallMenuFont);
      painter.DrawTextInRect(NoneText(), kAlignCenter, kAlignCenter, area, true);
      return;
    }
    painter.SetFillColorIndex(kLookBlackRole);
    painter.SetFillPattern(kPatternSolid);
    // The bar is cell - 1 pixels high and centred: in an area 16 high, cell 4 gives a bar of 3
    // that starts 6 below the top.
    painter.PaintRectCoords(area.GetX(), area.GetY() + (area.GetHeight() - cell + 1) / 2,
                            area.GetWidth(), cell - 1);
  }
};

}  // namespace

// --- What all share ---

void VMenuChooser::OpenMenu() {
  // The callers test IsUsable first, and they must: ChooseFromMenu uses the command without a
  // check. While the menu is open the control or its command may go away, so self is asked before
  // GetCommand reads a member, and the command is fetched anew. Nothing is sent unless ChooseValue
  // answers true.
  const FrameRef self(this);
  int32_t value = 0;
  const bool isChosen = ChooseFromMenu(RectOnScreen(*this), value) && self && GetCommand();
  if (isChosen && ChooseValue(*GetCommand(), value)) Send();
}

void VMenuChooser::SetIcon(std::shared_ptr<const VIcon> icon) {
  fIcon = std::move(icon);
  ValueChanged(Redraw::kLater);
}

bool VMenuChooser::HandleClick(VClic&) {
  // A click on a disabled control is taken as well, whereas HandleKey leaves the key to others.
  if (IsUsable()) OpenMenu();
  return true;
}

KeyResult VMenuChooser::HandleKey(VKeySwitch& key) {
  const bool opens = key.GetKey() == kDownKey || key.GetKey() == kSpaceKey;
  if (!opens || key.HasCommandKey() || !IsUsable()) return kKeyNotUsed;
  OpenMenu();
  return kKeyUsed;
}

void VMenuChooser::Draw(VPainter& painter) {
  constexpr int32_t kMargin = 4;
  painter.DrawLabelBox(kButtonElement, IsUsable() ? kElementNormal : kElementDisabled, 0, 0, fWidth,
                       fHeight, nullptr, nullptr);
  int32_t left = kMargin;
  if (fIcon) {
    painter.PushOrigin(kMargin, (fHeight - fIcon->GetHeight()) / 2);
    painter.DrawPixels(*fIcon, IsUsable() ? IconLook::kNormal : IconLook::kDisabled);
    painter.PopOrigin();
    left += fIcon->GetWidth() + kMargin;
  }
  // What the icon and the margins leave. With a width of 60 and an icon of 16, left is 24 and the
  // place is 32 wide; without an icon it is 52. A control too small for its margins gets an empty
  // place, never a negative size.
  const VRect place(left, kMargin, std::max(fWidth - left - kMargin, 0),
                    std::max(fHeight - 2 * kMargin, 0));
  const VValue* value = GetCommand() ? GetCommand()->GetValue() : nullptr;
  if (value && !value->IsNull()) {
    DrawValue(painter, place, value->GetLong());
  } else {
    DrawEmpty(painter, place);
  }
  DrawFocus(painter);
}

void VMenuChooser::DrawTextOf(VPainter& painter, const VRect& place, const VString& text) {
  // The font and text colour set here must not stay in the painter for what is drawn after it.
  painter.PushTextState();
  painter.SetFontByIndex(kSmallMenuFont);
  painter.SetTextColorIndex(IsUsable() ? kTextRole : kDisabledTextRole);
  painter.DrawTextInRect(text, kAlignCenter, kAlignCenter, place, true);
  painter.PopTextState();
}

// --- Colours ---

bool VColorChooser::ChooseFromMenu(const Rect& control, int32_t& value) {
  VColorMenu menu(*GetCommand());
  const int32_t item = menu.PopUpBelow(control);
  // On 0 the value means nothing; OpenMenu doesn't look at it when the answer is false.
  value = static_cast<int32_t>(menu.ValueOf(item));
  return item != 0;
}

void VColorChooser::DrawValue(VPainter& painter, const VRect& place, int32_t value) {
  constexpr uint32_t kColour = 0xFFFFFF;
  const uint32_t number = static_cast<uint32_t>(value) & kColour;
  const std::vector<std::string> names = NamesOfChoices(*GetCommand());
  // A value above the low 24 bits stands for a named choice, and its low part counts the names
  // from 1: 0x01000002 shows the second name. The unsigned comparison takes negative values for
  // named ones, too. When the number fits no name, the low 24 bits are drawn as a colour.
  if (static_cast<uint32_t>(value) > kColour && number >= 1 && number <= names.size())
    return DrawTextOf(painter, place, VText(PView(names[number - 1])));
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(static_cast<int32_t>(number));
  painter.SetLineColorIndex(kShadowEdgeRole);
  painter.SetLineWidth(1);
  painter.DrawRectShape(place);
}

// --- Patterns ---

bool VPatternChooser::ChooseFromMenu(const Rect& control, int32_t& value) {
  VPatternMenu menu(GetCommand()->GetLong());
  value = menu.PopUpBelow(control);
  return value != 0;
}

void VPatternChooser::DrawValue(VPainter& painter, const VRect& place, int32_t value) {
  Pattern pattern;
  // Pattern 1 is "none" and shows as text; a number without a pattern leaves the field white.
  if (value == 1) return DrawTextOf(painter, place, NoneText());
  if (!GetMenuPattern(value, pattern)) return DrawEmpty(painter, place);
  painter.SetBackColorIndex(kLookWhiteRole);
  painter.SetFillColorIndex(kLookBlackRole);
  painter.SetFillPatternBytes(pattern);
  painter.SetLineColorIndex(kLookBlackRole);
  painter.SetLineWidth(1);
  painter.DrawRectShape(place);
  // The solid pattern is put back, or later fills with this painter would come out patterned.
  painter.SetFillPattern(kPatternSolid);
}

// --- Lines ---

bool VLineWidthChooser::ChooseFromMenu(const Rect& control, int32_t& value) {
  const int32_t item = LineMenu(GetCommand()->GetLong()).PopUpBelow(control);
  // The reverse of the menu's numbering: item 1 gives width 0, item 4 gives 3.
  value = item - 1;
  return item != 0;
}

void VLineWidthChooser::DrawValue(VPainter& painter, const VRect& place, int32_t value) {
  if (value < 1) return DrawTextOf(painter, place, NoneText());
  // A wide line is cut so that a pixel stays free above and below: in a place 12 high, a value of
  // 20 is drawn as 10. At least one pixel is drawn.
  const int32_t width = std::min(value, std::max(place.GetHeight() - 2, 1));
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kLookBlackRole);
  painter.PaintRectCoords(place.GetX(), place.GetY() + (place.GetHeight() - width) / 2,
                          place.GetWidth(), width);
}

}  // namespace zv
