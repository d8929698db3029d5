// Objects on the clipboard: with their methods, and with the names of their fields, so that they
// can go to other forms and databases.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

void CopySelection(const LayoutEditor& editor);
bool CanPaste();
// In front of all others, and selected. A field that this database doesn't have shows nothing; code
// that can't run here is left out, and the user is told whose it was.
void PasteObjects(LayoutEditor& editor);
// The selected objects again, a little lower and to the right, with methods of their own.
void DuplicateSelection(LayoutEditor& editor);

}  // namespace zv
