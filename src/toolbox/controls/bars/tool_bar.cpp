/*
 * Arranges the children of a tool bar for the side it is at, and turns its grip, menu and commands
 * into requests to the dock. Arrange collects the shown items, has their places computed from
 * their sizes, applies these and finally sizes the bar itself. A drag or a command ends in
 * HandleMessage, which works out the wanted place and leaves the move to the dock.
 */
#include "toolbox/controls/bars/tool_bar.h"

#include <algorithm>
#include <utility>

#include "toolbox/controls/bars/bar_window.h"
#include "toolbox/controls/bridge/cursor.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/command.h"

namespace zv {
namespace {

// Of the window of one that floats: its name, and the close box.
int32_t WidthForTitle(const VString* name) {
  constexpr int32_t kBoxAndMargins = 36;
  VComputingPainter painter;
  painter.SetFontByIndex(kSmallFont);
  return name ? kBoxAndMargins + static_cast<int32_t>(painter.GetStringWidth(*name)) : 0;
}

}  // namespace

// --- What stands in a bar ---

void VSpace::Draw(VPainter& painter) {
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
  constexpr int32_t kThickness = 4;
  // Arrange gives a space its shape: narrow and high in a row, flat and wide in a column. The line
  // follows the longer side, so a space of 8 by 24 has it from 2 to 6 over the full height.
  const bool isUpright = fHeight > fWidth;
  if (fHasLine)
    painter.DrawLabelBox(
        kSeparatorElement, kElementNormal, isUpright ? (fWidth - kThickness) / 2 : 0,
        isUpright ? 0 : (fHeight - kThickness) / 2, isUpright ? kThickness : fWidth,
        isUpright ? fHeight : kThickness, nullptr, nullptr);
}

void VDragArea::Draw(VPainter& painter) {
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
  painter.DrawLabelBox(kGripElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
}

bool VDragArea::HandleClick(VClic& click) {
  // The message carries the address of the click, which is good only during this call.
  return HandleMessage(this, kStartBarDrag, reinterpret_cast<intptr_t>(&click)) != 0;
}

int32_t VDragArea::GetCursorID(const VPoint&) const { return kGripCursor; }

// --- The bar ---

VToolBar::VToolBar(VBarDock& dock, int32_t id, const VString& name, BarSide side)
    : VView(&dock),
      fDock(&dock),
      fGrip(new VDragArea(this)),
      fPlace{side},
      fDocked{side == BarSide::kFloating ? BarSide::kTop : side} {
  SetID(id);
  VFrame::SetName(name);
  VFrame::SetVisible(false);  // until it is inserted
}

VToolBar::~VToolBar() {
  VView::MarkDestroying();
  // The dock lists its bars by plain pointer, so this one has to leave the list; the dock itself
  // may be gone first.
  if (VBarDock* dock = GetDock()) std::erase(dock->fBars, this);
}

std::vector<VFrame*> VToolBar::GetItems() const {
  std::vector<VFrame*> items(GetChildren().begin(), GetChildren().end());
  // Hidden items take no room in any layout, and the grip is placed apart from the items.
  std::erase_if(items, [this](VFrame* item) { return item == fGrip || !item->IsShown(); });
  return items;
}

void VToolBar::Arrange(BarSide side) {
  const std::vector<VFrame*> frames = GetItems();
  std::vector<BarItem> items;
  for (const VFrame* frame : frames)
    items.push_back(
        {frame->GetWidth(), frame->GetHeight(), frame->GetKindCode() == int32_t{"XSPC"_4}});
  const BarItemPlaces places = IsUpright(side) ? LayOutColumn(items)
                               : side == BarSide::kFloating
                                   ? LayOutLines(items, 0, ChooseFloatingWidth(items))
                                   : LayOutRow(items);
  for (size_t i = 0; i < frames.size(); ++i) {
    constexpr int32_t kOutOfSight = 1000;
    const VRect& place = places.items[i];
    if (place.IsEmpty()) {
      // Moved away instead of hidden: GetItems skips hidden frames, so a gap once hidden would be
      // missing from later layouts in which it has a place.
      frames[i]->SetPosition(kOutOfSight, kOutOfSight, Redraw::kLater);
      continue;
    }
    frames[i]->SetPosition(place.GetX(), place.GetY(), Redraw::kLater);
    if (items[i].isGap) frames[i]->SetSize(place.GetWidth(), place.GetHeight(), Redraw::kLater);
  }
  constexpr int32_t kMargin = 3, kThickness = 6;
  fGrip->SetVisible(side != BarSide::kFloating && fIsMovable);
  fGrip->SetPosition(kMargin, kMargin, Redraw::kLater);
  // The grip lies across the start of the bar. With its margin it ends at 9, before the first item
  // at 12.
  fGrip->SetSize(IsUpright(side) ? places.width - 2 * kMargin : kThickness,
                 IsUpright(side) ? kThickness : places.height - 2 * kMargin, Redraw::kLater);
  // A floating bar is at least as wide as its title needs, even if its items take less.
  const int32_t least = side == BarSide::kFloating ? WidthForTitle(GetName()) : 0;
  SetSize(std::max(places.width, least), places.height, Redraw::kLater);
}

void VToolBar::Draw(VPainter& painter) {
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
}

// --- Its menu ---

// The names stand in the menus.
VCommand* VToolBar::GetCommand(int32_t number) {
  // Indexed by the distance from kHideBarCommand, so the order here has to be that of the command
  // numbers. All bars share these.
  static VCommand commands[] = {VCommand(kHideBarCommand), VCommand(kDockBarCommand),
                                VCommand(kToolBarsCommand)};
  return number < kHideBarCommand || number > kToolBarsCommand
             ? VView::GetCommand(number)
             : &commands[number - kHideBarCommand];
}

bool VToolBar::HandleContextClick(VClic& click) {
  constexpr int16_t kFloatingMenu = 9000, kDockedMenu = 9001;
  VMacResFile* file = VEngine::GetHostResFile();
  if (fIsMovable && file)
    PopUpContextMenu(*file, IsFloating() ? kFloatingMenu : kDockedMenu, click.GetX(), click.GetY());
  // The click counts as handled even if no menu opens, as for a bar that can't be moved.
  return true;
}

intptr_t VToolBar::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  VBarDock* const dock = GetDock();
  const bool isOwn =
      message == kStartBarDrag || (message >= kHideBarCommand && message <= kToolBarsCommand);
  if (!isOwn || !dock) return VView::HandleMessage(sender, message, parameter);
  BarPlace place = fPlace;
  if (message == kStartBarDrag) {
    // A copy, because the point is converted from the grip's coordinates to the bar's and the
    // sender's click must stay as it is.
    VClic click = *reinterpret_cast<const VClic*>(parameter);
    ConvertPoint(static_cast<const VFrame&>(*fGrip), this, click);
    if (fIsMovable) dock->DragToolBar(*this, click);
  } else if (message == kToolBarsCommand) {
    dock->ChooseToolBars();
  } else {
    // A floating bar goes back to its last docked place with either command; only docking shows it
    // there. One that is docked already keeps its place, and hiding just clears isShown.
    if (IsFloating()) place = fDocked;
    place.isShown = message == kDockBarCommand;
    dock->MoveToolBar(*this, place);
  }
  return 1;
}

}  // namespace zv
