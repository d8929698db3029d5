/*
 * Shows a scrolling grid of equal cells from which one item is chosen. Items count from 1, row by
 * row, and 0 means none; the number of columns follows from the width, so places are computed
 * afresh and not stored. The inner view Cells draws and takes clicks and keys, but leaves the
 * selection to its VChooser. Choose is the way for the user's choices and sends a message;
 * SelectItem changes the selection silently.
 */
#include "toolbox/controls/menus/chooser.h"

#include <algorithm>

#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {

class VChooser::Cells final : public VScrolledView {
 public:
  explicit Cells(VChooser& owner) : VScrolledView(&owner), fOwner(owner) {
    VFrame::SetActive(true);
  }

  int32_t GetLineStepV() const override { return fOwner.fCellHeight; }

  void Draw(VPainter& painter) override {
    painter.SetFillPattern(kPatternSolid);
    painter.SetFillColorIndex(kLookWhiteRole);
    painter.PaintRectCoords(0, 0, fWidth, fHeight);
    const int32_t columns = fOwner.GetColumnCount();
    const auto firstRow = static_cast<int32_t>(GetScrollV() / fOwner.fCellHeight);
    // Starts at the first row in sight. Scrolled by 130 with cells 40 high and 4 columns, that is
    // row 3 and item 13, whose top lies at -10.
    for (int32_t item = firstRow * columns + 1; item <= fOwner.fCount; ++item) {
      const VRect cell = fOwner.CellRect(item);
      if (cell.GetY() >= fHeight) break;
      painter.SaveClip();
      painter.ClipToRect(cell, true);
      // DrawCell can thus draw from (0, 0), whichever cell it is.
      painter.PushOrigin(cell.GetX(), cell.GetY());
      fOwner.DrawCell(painter, item, item == fOwner.fSelected);
      painter.PopOrigin();
      painter.RestoreClip();
    }
  }

  bool HandleClick(VClic& click) override {
    const FrameRef self(this);
    if (!HasFocus()) RequestFocus();
    // Taking the focus or handling a message may delete this view, so `self` is asked before
    // members are used again.
    if (!self) return true;
    const int32_t item = fOwner.ItemAt(click);
    const bool isDouble = click.IsDoubleClick() && !click.IsSecondary();
    // The first click of the two has selected the item, so only a double click on the selected one
    // opens it. On any other it just selects.
    if (isDouble && item != 0 && item == fOwner.fSelected && fOwner.fOpenMessage)
      HandleMessage(this, fOwner.fOpenMessage, item);
    else if (item != 0 || fOwner.fMayBeEmpty)
      fOwner.Choose(item);
    if (!self || isDouble) return true;
    if (click.IsSecondary())
      fOwner.ShowContextMenu(click);
    else if (item != 0)
      fOwner.PressItem(click);
    return true;
  }
  bool HandleContextClick(VClic& click) override { return HandleClick(click); }

  KeyResult HandleKey(VKeySwitch& key) override { return fOwner.TakeKey(key); }

 private:
  VChooser& fOwner;
};

// Cell sizes are at least 1, as places are divided by them.
VChooser::VChooser(VView* parent, int32_t cellWidth, int32_t cellHeight, int32_t selectMessage,
                   int32_t openMessage)
    : VViewScroller(parent),
      fCells(new Cells(*this)),
      fCellWidth(std::max(cellWidth, 1)),
      fCellHeight(std::max(cellHeight, 1)),
      fSelectMessage(selectMessage),
      fOpenMessage(openMessage) {
  SetScrolledView(fCells);
  ShowScrollBars(true, false);
  VChooser::Layout(Redraw::kLater);
}

// --- Places ---

int32_t VChooser::GetColumnCount() const { return std::max(fCells->GetWidth() / fCellWidth, 1); }

VRect VChooser::CellRect(int32_t item) const {
  const int32_t columns = GetColumnCount();
  // Relative to the visible part, so negative for rows scrolled off the top. It is computed in 64
  // bits because long lists can exceed 32.
  const int64_t top = int64_t{(item - 1) / columns} * fCellHeight - fCells->GetScrollV();
  return {(item - 1) % columns * fCellWidth, static_cast<int32_t>(top), fCellWidth, fCellHeight};
}

int32_t VChooser::ItemAt(const VPoint& place) const {
  const int32_t columns = GetColumnCount(), column = place.GetX() / fCellWidth;
  const int64_t row = (place.GetY() + fCells->GetScrollV()) / fCellHeight;
  const int64_t item = row * columns + column + 1;
  // With 4 columns of 50 in a width of 210, the strip from 200 on is column 4 and holds no item.
  // Negative x is tested by itself, since -10 / 50 is 0.
  return place.GetX() >= 0 && column < columns && item >= 1 && item <= fCount
             ? static_cast<int32_t>(item)
             : 0;
}

void VChooser::UpdateScrollRange() {
  const int32_t columns = GetColumnCount();
  // Rounds up to whole rows: 10 items in 4 columns need (10 + 3) / 4 = 3.
  fCells->SetContentSize(0, int64_t{(fCount + columns - 1) / columns} * fCellHeight);
}

void VChooser::Layout(Redraw redraw) {
  // The first pass settles the width of the cells, on which columns and rows depend; the second
  // arranges the view with the new content height.
  VViewScroller::Layout(redraw);
  UpdateScrollRange();
  VViewScroller::Layout(redraw);
}

void VChooser::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VViewScroller::SetSize(width, height, redraw);
  Layout(redraw);
}

void VChooser::SetCellSize(int32_t width, int32_t height) {
  fCellWidth = std::max(width, 1);
  fCellHeight = std::max(height, 1);
  Layout(Redraw::kLater);
}

void VChooser::SetItemCount(int32_t count) {
  fCount = std::max(count, 0);
  // The old selection is dropped without a message.
  fSelected = 0;
  fCells->ScrollBy(0, -fCells->GetScrollV(), Redraw::kLater);
  Layout(Redraw::kLater);
  fCells->Refresh(Redraw::kLater);
}

// --- The choice ---

void VChooser::SelectItem(int32_t item, bool scrollIntoView) {
  item = std::clamp(item, 0, fCount);
  if (item == fSelected) return;
  fSelected = item;
  if (item != 0 && scrollIntoView) {
    const VRect cell = CellRect(item);
    const int32_t below = cell.GetBottom() - fCells->GetHeight();
    // Scrolls no further than needed: a cell from 180 to 220 in a view 200 high moves by 20. A
    // cell fully in sight stays.
    ScrollBy(0, cell.GetY() < 0 ? cell.GetY() : std::max(below, 0), Redraw::kLater);
  }
  fCells->Refresh(Redraw::kNow);
}

void VChooser::Choose(int32_t item) {
  const int32_t before = fSelected;
  SelectItem(item, true);
  // No message if the item was already selected.
  if (fSelected != before && fSelectMessage) HandleMessage(this, fSelectMessage, fSelected);
}

KeyResult VChooser::TakeKey(const VKeySwitch& key) {
  const int32_t columns = GetColumnCount(), now = fSelected;
  // A key that leads past either end is still used up, so it changes nothing and goes nowhere
  // else.
  const auto goTo = [&](int32_t item) {
    if (item >= 1 && item <= fCount) Choose(item);
    return kKeyUsed;
  };
  switch (key.GetKey()) {
    case kReturnKey:
    case kEnterKey:
      if (!fOpenMessage || now == 0) return kKeyNotUsed;
      HandleMessage(this, fOpenMessage, now);
      return kKeyUsed;
    case kHomeKey:
    case kPageUpKey: return goTo(1);
    case kEndKey:
    case kPageDownKey: return goTo(fCount);
    case kTabKey: {  // through the items, and on
      // Unlike the arrows, Tab is passed on at the ends, so that the focus can leave the grid.
      const int32_t next = key.HasShiftKey() ? now - 1 : now + 1;
      return next >= 1 && next <= fCount ? goTo(next) : kKeyNotUsed;
    }
    case kLeftKey: return goTo(now - 1);
    case kRightKey: return goTo(now + 1);
    case kUpKey: return goTo(now - columns);
    // Without a selection, down begins at item 1. From 7 of 10 items in 4 columns, 11 does not
    // exist and 7 stays.
    case kDownKey: return goTo(now == 0 ? 1 : now + columns);
    default: return kKeyNotUsed;
  }
}

}  // namespace zv
