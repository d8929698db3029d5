/*
 * Handles the mouse in a list. HListClick sorts a click by place: scroll bar, open editor, empty
 * space, expander or item. On a row it selects first and then edits, toggles, or remembers the
 * time for a double click. Its result is true only when the owner should handle a double click. A
 * single click on the text of the row already selected merely sets `isPending`, and HListIdle
 * opens the editor later. HListMoveSelection and HListToggleRow also serve the keys, and
 * HListEditorFilter ends editing on clicks and keys before they are handled normally.
 */
#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_events.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/core/keys.h"
#include "toolbox/views/frames/window.h"
#include "toolbox/views/lists/list_parts.h"

namespace zv {
namespace {

constexpr uint16_t kAnyModifier =
    kCommandModifier | kShiftModifier | kOptionModifier | kControlModifier;

bool MayEdit(const HList& list, const HListItem& item) {
  return item.isEditable && list.options.isEditable;
}

bool IsInEditor(const HList& list, Point local) {
  // A negative inset enlarges the area, so clicks up to 2 pixels beside the editor still count as
  // inside.
  constexpr int16_t kMargin = -2;
  const FramePlace place = list.editing.editor->GetPlace();
  Rect area;
  VRect(place.x, place.y, place.width, place.height).ToQDRect(area);
  InsetRect(&area, kMargin, kMargin);
  return PtInRect(local, &area);
}

void ClickInEditor(HList& list, const EventRecord& event) {
  list.editing.editor->Click(VClic(event, list.view.window));
}

void Redraw(HList& list, int32_t row) {
  if (const HListItem* item = HListGetRowItem(&list, row)) {
    HListRedrawRow(list, row, HListIsItemSelected(*item, list));
  }
}

// Command: one more row, or one less.
void ToggleMark(HList& list, int32_t row) {
  HListDeselectOthers(list, true);
  HListItem& item = *HListGetRowItem(&list, row);
  item.isSelected = !item.isSelected;
  const int32_t old = list.selectedRow;
  // A newly marked row becomes the selected one. If rows 2 and 5 are marked and a click unmarks 5,
  // the first marked row, 2, takes over.
  list.selectedRow = item.isSelected && row != old ? row : HListGetFirstMarkedRow(list);
  Redraw(list, row);
}

// Shift: all rows from the selected one on.
void ExtendSelection(HList& list, int32_t row) {
  HListDeselectOthers(list, true);
  if (list.selectedRow < 1) return;
  // Works in both directions: from row 6, a click on 3 marks 3 to 6. Row 3 is then the selected
  // one, from which the next extension starts.
  const int32_t first = std::min(list.selectedRow, row), last = std::max(list.selectedRow, row);
  list.selectedRow = row;
  for (int32_t marked = first; marked <= last; ++marked) {
    HListGetRowItem(&list, marked)->isSelected = true;
    Redraw(list, marked);
  }
}

void SelectNothing(HList& list) {
  HListDeselectOthers(list, false);
  const int32_t old = std::exchange(list.selectedRow, 0);
  HListMoveMark(list, old, 0);
  HListRedrawRow(list, old, false);
}

// In the lines style the expander has a column of its own at each level.
bool IsInExpanderColumn(const HList& list, int32_t row, Point local) {
  const Rect& area = list.view.rowArea;
  // Measured from the edge where the levels begin, which is the right one for right-to-left lists.
  // With a step of 16, distances 32 to 47 belong to level 2.
  const int32_t way = HListIsRightToLeft(list) ? area.right - local.h : local.h - area.left;
  return way / HListGetIndentStep(list) == list.rows[row - 1].level;
}

// Answers whether the list leaves the double click to its owner.
bool DoubleClick(HList& list, HListItem& item, const EventRecord& event) {
  if (HListGetChildren(item) && list.options.doubleClickExpands) {
    // The owner still hears of the double click after the branch has opened or closed.
    HListToggleRow(list);
    return true;
  }
  if (!MayEdit(list, item) || !list.options.doubleClickEdits) return true;
  // The new editor gets the same click, so it can act on the place that was pressed.
  if (HListEditSelectedItem(list)) ClickInEditor(list, event);
  return false;
}

void Select(HList& list, int32_t row, const EventRecord& event, Point local) {
  const HListItem& item = *HListGetRowItem(&list, row);
  const bool allowsSeveral = list.options.allowsSeveral;
  if (allowsSeveral && event.modifiers & kCommandModifier) {
    ToggleMark(list, row);
  } else if (allowsSeveral && event.modifiers & kShiftModifier) {
    ExtendSelection(list, row);
  } else if (row == list.selectedRow && !list.isExtending) {
    const Rect text = HListGetRowTextRect(list, row).area;
    // Editing waits for a plain click on the text. If a double click edits instead, or a modifier
    // is held, nothing is left pending.
    const bool waits = !(event.modifiers & kAnyModifier) && PtInRect(local, &text) &&
                       MayEdit(list, item) && !list.options.doubleClickEdits;
    list.editing.isPending = waits;
    list.editing.pendingSince = TickCount();
    // Returns before `changes.selection` is set, as the selection is the same as before.
    return;
  } else if (list.isExtending && item.isSelected) {
    // A click on one of several selected rows keeps them all.
    return;
  } else {
    // A contextual click leaves the marks of other rows alone.
    if (!IsContextualClick(event)) HListDeselectOthers(list, false);
    HListMoveSelection(list, row);
  }
  list.changes.selection = true;
}

}  // namespace

void HListMoveSelection(HList& list, int32_t row) {
  const int32_t old = std::exchange(list.selectedRow, row);
  HListMoveMark(list, old, row);
  // The old row is skipped when it is the new one, which is drawn as selected just below.
  if (old != row) HListRedrawRow(list, old, false);
  HListRedrawRow(list, row, true);
  list.changes.selection = true;
}

bool HListClick(HList& list, const EventRecord& event, bool* wasInScrollBar) {
  if (wasInScrollBar) *wasInScrollBar = false;
  list.changes.collapsed = list.changes.expanded = list.changes.selection = false;
  if (!list.options.isEnabled) return false;
  // Must come before the click is turned into a row, or the numbers could belong to old rows.
  HListRebuildIfNeeded(list);
  list.editing.isPending = false;
  Point local = event.where;
  GlobalToLocal(&local);
  if (list.view.scrollBar && TestControl(list.view.scrollBar, local)) {
    if (wasInScrollBar) *wasInScrollBar = true;
    HListTrackScrollBar(list, local);
    return false;
  }
  if (!PtInRect(local, &list.view.clickArea)) return false;
  if (list.editing.editor) {
    if (IsInEditor(list, local)) {
      ClickInEditor(list, event);
      return false;
    }
    // Only ends the editing; the click then goes on to select or toggle as usual.
    HListEndEditing(list);
  }

  list.changes.byUser = true;
  // Rows count from 1: with 10 rows scrolled away and a height of 16, a click 35 below the top
  // gives 10 + 2 + 1 = 13. The lower bound of 1 avoids dividing by zero before a height is known.
  const int32_t row =
      list.view.top + (local.v - list.view.rowArea.top) / std::max<int>(list.view.rowHeight, 1) + 1;
  // Held by reference, because selecting and editing below may lead to new rows.
  const Counted<HListItem> item = Counted<HListItem>::Share(HListGetRowItem(&list, row));
  if (!item) {
    SelectNothing(list);
    list.changes.selection = true;
    return false;
  }
  const std::optional<uint32_t> lastClick = list.editing.lastClick;
  const bool isDouble = lastClick && event.when - *lastClick < GetDblTime();
  // Two quick clicks on different rows are not a double click, since the row must already be
  // selected. With a double-click time of 30, a gap of 29 counts and one of 30 does not.
  if (isDouble && row == list.selectedRow) return DoubleClick(list, *item, event);

  const bool hasChildren = HListGetChildren(*item);
  const auto press = hasChildren && list.options.isMacStyle ? HListTrackExpander(list, row, local)
                                                            : ExpanderPress::kBeside;
  // The press began on the triangle but was let go elsewhere, so neither selection nor branch
  // changes.
  if (press == ExpanderPress::kReleasedOff) return false;
  // Must come before editing, which works on the selected item.
  Select(list, row, event, local);
  if (event.modifiers & kOptionModifier && MayEdit(list, *item)) {
    if (HListEditSelectedItem(list)) ClickInEditor(list, event);
    return false;
  }
  const bool onExpander =
      press == ExpanderPress::kReleasedOn ||
      (hasChildren && !list.options.isMacStyle && IsInExpanderColumn(list, row, local));
  if (onExpander) {
    HListToggleRow(list, row);
  } else {
    // Clicks on an expander are not recorded, so a quick second one toggles again rather than
    // pairing with the first.
    list.editing.lastClick = event.when;
  }
  return false;
}

void HListToggleRow(HList& list, int32_t row) {
  HListItem* item = HListGetRowItem(&list, row == -1 ? list.selectedRow : row);
  if (!item) return;
  if (HListGetChildren(*item)) {
    if (HListGetItemExpanded(item, list)) {
      HListCollapseAll(*item, list);
      list.changes.collapsed = true;
    } else {
      HListSetItemExpanded(*item, list, true);
      list.changes.expanded = true;
    }
    // Row numbers change with the rebuild, so the selection is followed by item. If row 9 is
    // selected and 4 rows above it vanish, it becomes 5. If the selected item itself vanishes in
    // the closed branch, the toggled item is selected.
    const Counted<HListItem> selected = Counted<HListItem>::Share(HListGetSelectedItem(list));
    HListRebuildRows(list);
    const int32_t selectedNow = HListGetItemRow(selected.get(), &list);
    list.selectedRow = selectedNow ? selectedNow : HListGetItemRow(item, &list);
    HListMoveMark(list, 0, list.selectedRow);
  }
  HListScrollToSelection(list, false);
  HListDraw(list);
}

// True means that the event ended the editing and is used up. Clicks in the scroll bar, in the
// editor or outside the list's frame pass through, as do keys other than Return and Enter. An
// event that is not a mouse-down is read as a key.
bool HListEditorFilter(HList& list, const EventRecord& event) {
  if (!list.editing.editor) return false;
  if (event.what == kMouseDown) {
    Point local = event.where;
    GlobalToLocal(&local);
    const bool inBar = list.view.scrollBar && TestControl(list.view.scrollBar, local);
    if (inBar || !PtInRect(local, &list.view.frame) || IsInEditor(list, local)) return false;
  } else {
    const auto character = static_cast<uint8_t>(HListPlainKey(event).message);
    if (character != kReturnCharacter && character != kEnterCharacter) return false;
  }
  HListEndEditing(list);
  return true;
}

}  // namespace zv
