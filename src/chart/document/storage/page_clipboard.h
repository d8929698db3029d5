// Objects on the clipboard: as a picture for other programs, with the objects behind it for pages.
#pragma once

#include "chart/document/chart_document.h"

namespace zv {

// False: memory is short, and nothing has changed.
bool CopySelection(const ChartDocument& document);
bool CutSelection(ChartDocument& document);

bool CanPasteOnPage();
// Objects, pictures, a table as a chart, or a text.
bool PasteOnPage(ChartDocument& document);

}  // namespace zv
