// The drawing of a designed form on paper, with a head on each sheet.
#pragma once

#include "design/formeditor/layout_editor.h"
#include "forms/model/layout/layout_drawing.h"
#include "platform/ui/ui_types.h"

namespace zv {

// The page that shows. The document is named after the window.
void PrintDesign(const LayoutEditor& editor, FormEditorViewMode texts, WindowRef window);

}  // namespace zv
