// Lists: one or more columns of cells that the user selects, with scroll bars; alone in a window,
// or as a list box control.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

struct ListObject;
using ListRef = ListObject*;
struct ListCell {
  int16_t v, h;  // from 0
  bool operator==(const ListCell&) const = default;
};

// Draws a cell, with its selection, in the current port. Highlighting may come alone when only the
// selection changed; a drawer that doesn't tell the two apart draws the cell anew.
enum ListMessage : int16_t { kListDraw = 1, kListHighlight = 2 };
using ListDrawerUPP = void (*)(int16_t message, Boolean selected, const Rect* cell, ListCell at,
                               const void* data, int16_t size, ListRef list);

// `view` is local and leaves the bars out, which lie right of it and below. `cells`: the first row
// and column, and those after the last. A cell size of 0 is chosen by the view and the port's font.
// `drawer` null: texts.
ListRef LNew(const Rect* view, const Rect* cells, Point cellSize, ListDrawerUPP drawer,
             WindowRef window, Boolean draw, Boolean grow, Boolean horizontalBar,
             Boolean verticalBar);
void LDispose(ListRef list);

int16_t LAddRow(int16_t count, int16_t before, ListRef list);  // answers the first new row
void LDelRow(int16_t count, int16_t first, ListRef list);      // count 0: all
void LSetCell(const void* data, int16_t size, ListCell cell, ListRef list);
void LGetCell(void* data, int16_t* size, ListCell cell, ListRef list);  // size: room, then bytes

// The selected cell; with `next`, the first one from `cell` on.
Boolean LGetSelect(Boolean next, ListCell* cell, ListRef list);
void LSetSelect(Boolean select, ListCell cell, ListRef list);
enum ListSelection : uint8_t { kListOnlyOne = 0x80 };
void LSetSelectionFlags(uint8_t flags, ListRef list);

// Follows the mouse, also in the scroll bars. True: a double click.
Boolean LClick(Point local, int16_t modifiers, ListRef list);
ListCell LLastClick(ListRef list);              // -1, -1: none
Boolean LWasDoubleClick(ListRef list);          // the latest click
Boolean LKey(uint8_t character, ListRef list);  // arrows, home, end, pages; true: it was one

void LAutoScroll(ListRef list);               // shows the selection
void LUpdate(RgnHandle local, ListRef list);  // null: all
void LActivate(Boolean active, ListRef list);
void LSetDrawingMode(Boolean draw, ListRef list);  // changes are shown at once, or by LUpdate
void LCellSize(Point size, ListRef list);
void LRect(Rect* bounds, ListCell cell, ListRef list);  // empty when the cell isn't shown

}  // namespace zv
