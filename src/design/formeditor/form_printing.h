// The drawing of a designed form on paper, with a head on each sheet.
#pragma once

#include "design/formeditor/editor_options.h"
#include "design/formeditor/layout_editor.h"
#include "platform/ui/ui_types.h"

namespace zv {

// The page that shows, as it does. The document is named after the window.
void PrintDesign(const LayoutEditor& editor, const EditorDisplay& display, WindowRef window);

}  // namespace zv
