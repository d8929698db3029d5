// The menu under the mouse: looks and order of the selected objects, looks of the text that is
// written, or what can be done with the page.
#pragma once

namespace zv {

class ChartArea;

void PopUpPageMenu(ChartArea& area);  // it may be gone afterwards

}  // namespace zv
