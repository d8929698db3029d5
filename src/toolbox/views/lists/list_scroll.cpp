/*
 * Moves a list through its rows and keeps the scroll bar in step. view.top is the number of rows
 * above the view, so the first row in view is top + 1. Moves by the bar, the keys of the selection
 * or a count end in HListScrollTo, which holds the range and takes an open editor along. After the
 * rows change, HListUpdateScrollBar must correct the range. The bar finds its list by an address
 * stored in it as a property.
 */
#include <algorithm>

#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/views/lists/list_parts.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr uint32_t kOwnerOfBar = "ZvHL"_4, kListOfBar = "list"_4;

// With 20 rows and room for 6 the last top is 14; with 4 rows it is 0, and the list can't scroll.
int32_t LastTop(const HList& list) {
  return std::max(HListGetRowCount(list) - HListCountWholeRows(list), 0);
}

HList* ListOf(ControlRef scrollBar) {
  HList* list = nullptr;
  GetControlProperty(scrollBar, kOwnerOfBar, kListOfBar, sizeof list, nullptr, &list);
  return HListIsValid(list) ? list : nullptr;
}

void HListScrollAction(ControlRef scrollBar, int16_t part) {
  HList* list = ListOf(scrollBar);
  if (!list) return;
  // One row stays in view across a page: 8 visible rows move by 7. It is at least 1, so that a
  // tiny list still moves.
  const int32_t page = std::max(list->view.visibleRows - 1, 1);
  switch (part) {
    case kUpButtonPart: HListScrollTo(*list, list->view.top - 1, true); break;
    case kDownButtonPart: HListScrollTo(*list, list->view.top + 1, true); break;
    case kPageUpPart: HListScrollTo(*list, list->view.top - page, true); break;
    case kPageDownPart: HListScrollTo(*list, list->view.top + page, true); break;
    // The thumb has already changed the control's value, and the rows follow it.
    default: HListScrollTo(*list, GetControl32BitValue(scrollBar), true); break;
  }
}

}  // namespace

int32_t HListCountWholeRows(const HList& list) {
  const int32_t height = list.view.rowArea.bottom - list.view.rowArea.top;
  // A row cut off at the bottom doesn't count: a height of 100 with rows of 16 gives 6.
  return list.view.rowHeight ? height / list.view.rowHeight : 0;
}

void HListScrollTo(HList& list, int32_t top, bool redraws) {
  top = std::clamp(top, 0, LastTop(list));
  if (top == list.view.top) return;
  if (VFilteredTextEdit* editor = list.editing.editor) {
    int32_t h, v;
    editor->GetPosition(h, v);
    // The editor moves with its row: from top 3 to 5, with rows of 16, it goes up by 32.
    editor->SetPosition(h, v + list.view.rowHeight * (list.view.top - top), Redraw::kNone);
  }
  list.view.top = top;
  if (list.view.scrollBar) SetControl32BitValue(list.view.scrollBar, top);
  if (redraws) HListDraw(list);
}

// At the right edge of the frame; the rows end where it begins.
void HListPlaceScrollBar(HList& list, const HListDisplay& display) {
  HList::View& view = list.view;
  const int16_t width = GetScrollBarWidth();
  Rect place = view.clickArea;
  place.left = static_cast<int16_t>(place.right - width);
  view.scrollBar = display.scrollBar;
  if (!view.scrollBar) {
    view.scrollBar = NewControl(view.window, &place, nullptr, true, 0, 0, 0,
                                kThemeLiveScrollBarProc, display.scrollBarReference);
  }
  if (!view.scrollBar) return;
  HList* address = &list;
  // The bar keeps the list's address, so the list must not move while the bar can still call back.
  SetControlProperty(view.scrollBar, kOwnerOfBar, kListOfBar, sizeof address, &address);
  SetControlAction(view.scrollBar, HListScrollAction);
  SetControlBounds(view.scrollBar, &place);
  HListUpdateScrollBar(list);
  HiliteControl(view.scrollBar, list.options.isEnabled ? 0 : kInactivePart);
  // The areas shrink only after the bar is placed at the old edge. With a right edge of 200 and a
  // width of 15 the bar starts at 185 and the click area ends at 186.
  view.rowArea.right = static_cast<int16_t>(view.rowArea.right - width + 1);
  view.clickArea.right = static_cast<int16_t>(view.clickArea.right - width + 1);
}

void HListUpdateScrollBar(HList& list) {
  HList::View& view = list.view;
  if (view.isPopUp || !view.rowHeight) return;
  // Done before the bar is looked at, so that a list without one is also held within its rows.
  view.top = std::min(view.top, LastTop(list));
  if (!view.scrollBar || !IsValidWindowPtr(view.window)) return;
  SetControlViewSize(view.scrollBar, HListCountWholeRows(list));
  // The maximum goes before the value, which the control would otherwise hold to the old range.
  SetControl32BitMaximum(view.scrollBar, LastTop(list));
  SetControl32BitValue(view.scrollBar, view.top);
}

int16_t HListTrackScrollBar(HList& list, Point local) {
  list.editing.isPending = false;
  return TrackControl(list.view.scrollBar, local, kOwnControlAction);
}

bool HListScrollToSelection(HList& list, bool redraws) {
  const int32_t whole = HListCountWholeRows(list), row = list.selectedRow;
  if (list.view.isPopUp || row < 1 || whole < 1) return false;
  if (row > list.view.top && row <= list.view.top + whole) return false;
  // Scrolls no further than needed. With 6 whole rows and top 4, rows 5 to 10 are in view; row 3
  // gives top 2, and row 12 gives top 6.
  HListScrollTo(list, row <= list.view.top ? row - 1 : row - whole, redraws);
  return true;
}

void HListScrollRows(HList& list, int32_t count) {
  list.editing.isPending = false;
  HListScrollTo(list, list.view.top - count, true);
}

void HListFillBottomGap(HList& list) {
  // visibleRows can exceed the whole rows: with 20 rows, top 14 and 7 visible, only 6 are left, so
  // top becomes 13. Each call moves by at most one row unless the range demands more.
  if (list.view.top > 0 && HListGetRowCount(list) - list.view.top < list.view.visibleRows) {
    HListScrollTo(list, list.view.top - 1, true);
  }
}

}  // namespace zv
