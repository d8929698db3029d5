// What opens under the mouse in the designer, and the formats that values can have.
#pragma once

#include <string>
#include <vector>

#include "platform/draw/draw_types.h"
#include "report/report_area.h"

namespace zv {

class VFrame;

struct QRFormatChoice {
  std::string title, format;
};
// Of the selected column. Those that the database keeps come first. None: such values have no
// format.
std::vector<QRFormatChoice> FormatsOfSelection(const QRArea& area);

// At a place on the screen, with what suits the selection. The commands go to the frame's area.
void PopUpReportMenu(VFrame& frame, const QRArea& area, Point place);

}  // namespace zv
