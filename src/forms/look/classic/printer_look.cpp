/*
 * Draws group boxes, panes and tabs as single black lines by overriding the virtual steps of
 * VI_Handler_MacOS, whose DrawTabControl calls those for panes and tabs.
 */
#include "forms/look/classic/printer_look.h"

#include "platform/draw/draw_shapes.h"

namespace zv {

void VI_Handler_Printer::DrawGroupFrame(const Rect& box, const GroupTitle& title) const {
  const int left = box.left, right = box.right - 2, bottom = box.bottom - 2, line = title.line;
  // Starts and ends at the gap, so no line crosses the title; with equal gap ends the top edge
  // closes. A box.right of 100 puts the right side at 98.
  StrokeLines(kLookInk, {{title.gapStart, line},
                         {left, line},
                         {left, bottom},
                         {right, bottom},
                         {right, line},
                         {title.gapEnd, line}});
}

void VI_Handler_Printer::DrawPaneEdges(const Rect& pane) const {
  RGBForeColor(&kLookInk);
  FrameRect(&pane);
}

void VI_Handler_Printer::DrawTabEdges(const Rect& tab) const {
  const int left = tab.left, top = tab.top, right = tab.right - 1, bottom = tab.bottom;
  StrokeLines(kLookInk, {{left, bottom},
                         {left, top + 2},
                         {left + 2, top},
                         {right - 2, top},
                         {right, top + 2},
                         {right, bottom}});
}

}  // namespace zv
