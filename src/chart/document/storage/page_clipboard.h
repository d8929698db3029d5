// Objects on the clipboard: as a picture for other programs, with the objects behind it for pages.
#pragma once

#include <string>

#include "chart/document/chart_document.h"

namespace zv {

// False: memory is short, and nothing has changed.
bool CopySelection(const ChartDocument& document);
bool CutSelection(ChartDocument& document);

bool CanPasteOnPage();
std::string TextOnClipboard();  // empty: there is none
// Objects, pictures, a table as a chart, or a text. A picture goes into the selected series of a
// chart of pictures.
bool PasteOnPage(ChartDocument& document);

}  // namespace zv
