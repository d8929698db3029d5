// Objects on the clipboard: as a picture for other programs, with the objects behind it for pages.
#pragma once

#include <optional>
#include <string>

#include "chart/document/chart_document.h"

namespace zv {

// False: memory is short, and nothing has changed.
bool CopySelection(const ChartDocument& document);
bool CutSelection(ChartDocument& document);

bool CanPasteOnPage();
std::string TextOnClipboard();  // empty: there is none

// A text with the values that it shows, for other texts of pages. The plain text is there already.
void AddValuesToClipboard(const ChartObject::Text& text);
// With the values as they are now. Nothing: there is no such text.
std::optional<ChartObject::Text> TextWithValuesOnClipboard(bool showsValues);

// Objects, pictures, a table as a chart, or a text. A picture goes into the selected series of a
// chart of pictures.
bool PasteOnPage(ChartDocument& document);

}  // namespace zv
