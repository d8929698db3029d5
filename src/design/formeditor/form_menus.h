// The menu under the mouse in a form that is designed.
#pragma once

#include "toolbox/controls/menus/command_menu.h"

namespace zv {

// `hasObjects`: for those that are selected, else for the form.
void PopUpFormMenu(CommandTarget& target, bool hasObjects, Point place);

}  // namespace zv
