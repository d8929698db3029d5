// Dialogs for what is selected on a page, and for the page itself. Each change shows at once, and
// Cancel takes it back.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

class ChartArea;
struct DocRect;

// What the user sees of a part of the page. Empty: nothing.
Rect PlaceOnScreen(const ChartArea& area, const DocRect& onPage);

// Of the selection; without one, of what is drawn next. The area may be gone afterwards.
void RunRoundCornersDialog(ChartArea& area);
void RunAlignDialog(ChartArea& area);
void RunPageSettingsDialog(ChartArea& area);

// False: cancelled, and the number is as it was.
bool RunFontSizeDialog(int64_t& points);
bool RunLineWidthDialog(int64_t& units);
void RunAboutChartsDialog();

}  // namespace zv
