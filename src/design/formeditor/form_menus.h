// The menus under the mouse of the form editor.
#pragma once

#include "design/formeditor/layout_editor.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {

// Those of the form, or of the selected objects with the values that they can have. What is chosen
// is done.
void PopUpFormMenu(CommandTarget& target, LayoutEditor& editor, Point place);

}  // namespace zv
