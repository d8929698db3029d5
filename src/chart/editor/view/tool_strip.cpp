/*
 * Draws the strip above a page and turns clicks on it into a tool, a zoom or another window.
 * Buttons are plain numbers in one run: the chart button, then the tools, last the window button.
 * RectOf places them, while IsShown and IsEnabled ask the area and its document afresh, so a
 * change there needs no update here beyond a redraw. A click tries the zoom first, then ButtonAt,
 * then IsEnabled, and follows the mouse before it acts.
 */
#include "chart/editor/view/tool_strip.h"

#include <cmath>
#include <string>

#include "chart/editor/chart_area.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/view/button_tracking.h"
#include "platform/ui/ui_menus.h"
#include "resources/charts/pages.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

constexpr int32_t kButtonSize = 24, kTop = 3, kLeft = 4, kGap = 10, kIconSize = 18;

// Rounded, as a double times 100 may fall just short of a whole number: 1.5 gives "150 %".
PStr<15> PercentOf(double zoom) { return std::to_string(std::lround(zoom * 100)) + " %"; }

}  // namespace

ToolStrip::ToolStrip(ChartArea& area) : VView(&area), fArea(area) {}

// Hidden buttons get a place as well, so callers ask IsShown first. With the chart button the
// first tool begins at 4 + 24 + 10 = 38 and the next at 62; without it they begin at 4 and 28.
VRect ToolStrip::RectOf(int32_t button) const {
  const bool hasChart = fArea.GetDocument().settings.showsChartButton;
  int32_t left = kLeft;
  if (button == kWindowButton) {
    // Counted from the right: the zoom begins at fWidth - 68, this button at fWidth - 96.
    left = ZoomRect().GetX() - kButtonSize - kLeft;
  } else if (button >= kFirstTool) {
    if (hasChart) left += kButtonSize + kGap;
    left += (button - kFirstTool) * kButtonSize;
  }
  return VRect(left, kTop, kButtonSize, kButtonSize);
}

VRect ToolStrip::ZoomRect() const {
  constexpr int32_t kWidth = 64;
  return VRect(fWidth - kWidth - kLeft, kTop + 2, kWidth, kButtonSize - 4);
}

bool ToolStrip::IsShown(int32_t button) const {
  if (button == kWindowButton) return !fArea.IsOwnWindow();
  if (fArea.GetLargeWindow()) return false;
  const PageSettings& settings = fArea.GetDocument().settings;
  return button == kChartButton ? settings.showsChartButton : settings.showsTools;
}

// What draws needs a page that may be changed; texts are written at their own size.
bool ToolStrip::IsEnabled(int32_t button) const {
  if (button == kFirstTool + kArrowTool || button == kWindowButton) return true;
  if (!fArea.GetDocument().IsEditable() || fArea.IsToolForbidden(button - kFirstTool)) return false;
  // HandleClick calls this pointer without a test of its own; it relies on the button being
  // disabled while the pointer is null.
  if (button == kChartButton) return gChartMenus.pressChartButton != nullptr;
  return button != kFirstTool + kTextTool || fArea.GetCanvas().GetZoom() == 1;
}

int32_t ToolStrip::ButtonAt(const VPoint& point) const {
  // Disabled buttons are found too: their tips need them, and HandleClick sorts them out itself.
  for (int32_t button = kChartButton; button <= kWindowButton; ++button)
    if (IsShown(button) && RectOf(button).Contains(point)) return button;
  return kNone;
}

void ToolStrip::Draw(VPainter& painter) {
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
  painter.DrawLabelBox(kEtchedLineElement, kElementNormal, 0, fHeight - 2, fWidth, 2, nullptr,
                       nullptr);
  for (int32_t button = kChartButton; button <= kWindowButton; ++button)
    if (IsShown(button)) DrawButton(painter, button);
  // The note stands where the tools would be, since IsShown hides them now, and ends where the
  // window button begins.
  if (fArea.GetLargeWindow()) {
    VStr<255> text;
    text.FromPString(GetIndexedString(kPageIsOpenElsewhereText));
    painter.SetFontByIndex(kSmallMenuFont);
    const VRect place(2 * kLeft, kTop, RectOf(kWindowButton).GetX() - 2 * kLeft, kButtonSize);
    DrawTextInRect(painter, text, kAlignStart, kAlignCenter, &place);
  }
  DrawZoom(painter);
}

void ToolStrip::DrawButton(VPainter& painter, int32_t button) {
  constexpr int16_t kFirstIcon = 14500, kChartIcon = 14510, kWindowIcon = 9054;
  const VRect place = RectOf(button);
  const bool isEnabled = IsEnabled(button);
  // The first that fits wins: a chosen text tool at another zoom is drawn disabled, not checked.
  const int32_t state = !isEnabled                               ? kElementDisabled
                        : button == fPushed                      ? kElementPushed
                        : button == kFirstTool + fArea.GetTool() ? kElementChecked
                                                                 : kElementNormal;
  painter.DrawLabelBox(kFlatButtonElement, state, place.GetX(), place.GetY(), place.GetWidth(),
                       place.GetHeight(), nullptr, nullptr);
  const int32_t number = button == kChartButton    ? kChartIcon
                         : button == kWindowButton ? kWindowIcon
                                                   : kFirstIcon + button - kFirstTool;
  VIcon icon(nullptr, static_cast<int16_t>(number));
  icon.SetPosition(place.GetX() + (kButtonSize - kIconSize) / 2,
                   place.GetY() + (kButtonSize - kIconSize) / 2);
  icon.SetSize(kIconSize, kIconSize);
  painter.DrawPixels(icon, isEnabled ? IconLook::kNormal : IconLook::kDisabled);
}

void ToolStrip::DrawZoom(VPainter& painter) {
  const VRect place = ZoomRect();
  painter.DrawLabelBox(kPopUpElement, kElementNormal, place.GetX(), place.GetY(), place.GetWidth(),
                       place.GetHeight(), nullptr, nullptr);
  constexpr int32_t kArrows = 16;
  VStr<15> text;
  text.FromPString(PercentOf(fArea.GetCanvas().GetZoom()));
  painter.SetFontByIndex(kSmallMenuFont);
  const VRect inside(place.GetX(), place.GetY(), place.GetWidth() - kArrows, place.GetHeight());
  DrawTextInRect(painter, text, kAlignCenter, kAlignCenter, &inside);
}

// Item n stands for kZooms[n - 1], and the item after the zooms for the whole page. The choice is
// read back by that order, so a new item must not come between them.
void ToolStrip::ChooseZoom() {
  constexpr int16_t kMenu = 14598;
  const OwnedMenu menu(NewMenu(kMenu, PStr<15>()));
  if (!menu) return;
  int16_t current = 1;
  for (const double zoom : VCanvas::kZooms) {
    AppendMenuItemText(menu.get(), PercentOf(zoom));
    const int16_t item = CountMenuItems(menu.get());
    // Compared exactly: a zoom that isn't in the list gets no check, and the menu opens at item 1.
    if (zoom != fArea.GetCanvas().GetZoom()) continue;
    CheckMenuItem(menu.get(), item, true);
    current = item;
  }
  int32_t h, v;
  GetScreenOrigin(h, v);
  const VRect place = ZoomRect();
  // The view may be gone when the menu closes, so this is asked before fArea is touched again.
  const FrameRef self(this);
  AppendMenuItemText(menu.get(), GetIndexedString(kWholePageText));
  const int16_t wholePage = CountMenuItems(menu.get());
  // Comes after the loop to win: if the fitting zoom is also in the list, both are checked but the
  // menu opens at the whole page.
  if (fArea.GetDocument().settings.fitsZoom) {
    CheckMenuItem(menu.get(), wholePage, true);
    current = wholePage;
  }
  // PopUpMenuSelect needs the menu in the menu list; it is taken out again before OwnedMenu lets
  // go of it.
  InsertMenu(menu.get(), kHierarchicalMenu);
  const int32_t choice = PopUpMenuSelect(menu.get(), ClampToPort(v + place.GetY()),
                                         ClampToPort(h + place.GetX()), current);
  DeleteMenu(kMenu);
  const int16_t item = ItemOfCommand(choice);
  if (!self || item <= 0) return;
  item == wholePage ? fArea.ShowWholePage() : fArea.SetZoom(VCanvas::kZooms[item - 1]);
}

bool ToolStrip::HandleClick(VClic& click) {
  if (ZoomRect().Contains(click)) return ChooseZoom(), true;
  const int32_t button = ButtonAt(click);
  // True without an action: the click was on the strip and is used up.
  if (button == kNone || !IsEnabled(button)) return true;
  // The order of the tools counts here: from kLineTool on, a double click passes stays to SetTool;
  // on the arrow it empties the selection instead.
  const bool stays = click.IsDoubleClick() && button >= kFirstTool + kLineTool;
  const bool deselects = click.IsDoubleClick() && button == kFirstTool + kArrowTool;
  // Set before the tracking, as DrawButton picks the pushed look by it, and cleared whatever the
  // outcome.
  fPushed = button;
  bool isPushed = false;
  const bool chooses = ButtonTracking(*this, click, RectOf(button), isPushed).Run() && isPushed;
  fPushed = kNone;
  Refresh(Redraw::kLater);
  if (!chooses) return true;
  if (button == kWindowButton)
    OpenLargeWindow(fArea);
  else if (button == kChartButton)
    gChartMenus.pressChartButton(fArea);
  else if (deselects)
    fArea.GetDocument().Select({});
  else
    fArea.SetTool(static_cast<ChartTool>(button - kFirstTool), stays);
  return true;
}

bool ToolStrip::ChooseTool(int32_t tool) {
  const int32_t button = kFirstTool + tool;
  // The bounds come first: tool -1 would be the chart button and kChartTools the window button,
  // and neither is a tool.
  if (button < kFirstTool || button >= kWindowButton || !IsShown(button) || !IsEnabled(button))
    return false;
  fArea.SetTool(static_cast<ChartTool>(tool));
  return true;
}

void ToolStrip::MouseMoved(VClic& click, bool entered) {
  fHover = ButtonAt(click);
  VView::MouseMoved(click, entered);
}

void ToolStrip::MouseLeave() { fHover = kNone; }

bool ToolStrip::GetTip(VString& text) {
  if (fHover == kNone) return false;
  const bool isAtOtherZoom = fHover == kFirstTool + kTextTool && fArea.GetCanvas().GetZoom() != 1;
  const ChartObjectRef selected = fArea.GetDocument().GetSingleSelection();
  const bool changesKind = selected && selected->GetChart();
  // The tips of the tools are two numbers apart: tool 3 takes kFirstToolTipText + 6.
  const TextId tip = isAtOtherZoom            ? kTextToolTipText
                     : fHover == kChartButton ? (changesKind ? kChartKindTipText : kNewChartTipText)
                     : fHover == kWindowButton ? kLargeWindowTipText
                                               : kFirstToolTipText + 2 * (fHover - kFirstTool);
  text.FromPString(GetIndexedString(tip));
  return true;
}

}  // namespace zv
