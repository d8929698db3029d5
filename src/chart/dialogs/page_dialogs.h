// Dialogs for what is selected on a page, and for the page itself. Each change shows at once, and
// Cancel takes it back.
#pragma once

#include <cstdint>

namespace zv {

class ChartArea;

// Of the selection; without one, of what is drawn next. The area may be gone afterwards.
void RunRoundCornersDialog(ChartArea& area);
void RunAlignDialog(ChartArea& area);
void RunPageSettingsDialog(ChartArea& area);

// False: cancelled, and the number is as it was.
bool RunFontSizeDialog(int64_t& points);
bool RunLineWidthDialog(int64_t& units);
void RunAboutChartsDialog();

}  // namespace zv
