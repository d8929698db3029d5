// Forms whose windows had to go before they could be stored, as when the server was lost. They are
// there again as soon as somebody designs the same database; until then quitting asks about them.
// One that somebody else has changed or deleted since becomes a new form.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

void KeepUnsavedForm(const LayoutEditor& editor);
void ShowUnsavedForms();
void InstallUnsavedForms();

}  // namespace zv
