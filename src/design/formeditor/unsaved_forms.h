// Forms whose windows had to go before they could be stored, as when the server was lost. They are
// there again when the same form is opened next.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

void KeepUnsavedForm(const LayoutEditor& editor);
// As a step. Nothing happens when the form has been stored by somebody else since.
void ShowUnsavedForm(LayoutEditor& editor);

}  // namespace zv
