// What the form editor asks before it does something with the selected objects or the form.
#pragma once

#include "design/formeditor/layout_editor.h"
#include "toolbox/views/canvas/canvas_ruler.h"

namespace zv {

// Each asks and does it; nothing happens when the user cancels.
void AskAndScaleForm(LayoutEditor& editor);
void AskAndDuplicateMany(LayoutEditor& editor);
void AskAndNumberVariables(LayoutEditor& editor);

bool AskUnit(CanvasUnit& unit);  // of the rulers; false: cancelled

// The texts that a list or menu begins with.
bool HasDefaultValues(const LayoutEditor& editor);
void AskDefaultValues(LayoutEditor& editor);

}  // namespace zv
