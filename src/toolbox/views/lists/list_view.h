// Hierarchical lists in a window: drawing, scrolling, mouse, keys and editing in place. All work in
// the current port and in its coordinates.
#pragma once

#include "toolbox/core/string.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {

struct CGImage;

// --- Showing. Call again when the frame, the font or the window has changed. ---

struct HListDisplay {
  Rect frame;
  WindowRef window = nullptr;      // null: that of the current port
  ControlRef scrollBar = nullptr;  // null: the list makes one
  intptr_t scrollBarReference = 0;
  bool selectsFirst = false;  // when nothing is selected
};
void HListSetupDisplay(HList& list, const HListDisplay& display);
void HListMakePopUp(HList& list, const Rect& frame);

void HListDraw(HList& list);
void HListDrawPopUp(HList& list);
void HListDrawRow(HList& list, int32_t row, bool isSelected);
void HListRedrawRow(HList& list, int32_t row, bool isSelected);  // its text alone
void HListInvertSelection(const HList& list);
// Of the selected rows that show, as large as the area of all rows; the caller's. `offset`: from
// its top to the given row. Null when memory is short.
CGImage* HListMakeDragImage(HList& list, int32_t row, int32_t& offset);
void HListDrawRowText(const VString& text, const Rect& area, const HList& list, bool atRight);
struct HListRowText {
  Rect area{};  // that the selection covers; empty: no such row
  Point pen{};
};
HListRowText HListGetRowTextRect(const HList& list, int32_t row);
Rect HListGetRowRect(const HList& list, int32_t row);
int32_t HListGetIndentStep(const HList& list);
bool HListIsRightToLeft(const HList& list);

bool HListScrollToSelection(HList& list, bool redraws);  // false: it is in view
void HListScrollRows(HList& list, int32_t count);        // above 0: towards the first row
void HListFillBottomGap(HList& list);
void HListUpdateScrollBar(HList& list);
int16_t HListTrackScrollBar(HList& list, Point local);

// --- What the user does. See HList::changes for what came of it. ---

// A press. True: a double click that the list had no use for itself, or that expanded an item.
bool HListClick(HList& list, const EventRecord& event, bool* wasInScrollBar = nullptr);
// False: the key is not for lists. `textChanged`: it went into the editor.
bool HListKey(HList& list, const EventRecord& event, bool* textChanged = nullptr);
bool HListIdle(HList& list);                         // true: editing has begun
void HListToggleRow(HList& list, int32_t row = -1);  // -1: the selected one
void HListPopUpMenu(HList& list);

bool HListEditSelectedItem(HList& list);
bool HListIsEditing(const HList& list);
void HListEndEditing(HList& list);     // takes what was typed
void HListCommitEditing(HList& list);  // the same, and leaves the editor open
void HListCancelEditing(HList& list);
// Asked with the events of a form that may not be for the list. True: it ended the editing.
bool HListEditorFilter(HList& list, const EventRecord& event);

}  // namespace zv
