// The strip of buttons below the menu bar of the user environment. Each stands for a menu command,
// and shows only if that does. Windows stand lower while the strip is there.
//
// All of it belongs to the application's process.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

// Opens it in front of the user environment, if the settings of the database want it, and closes it
// when another process comes to the front.
void UpdateToolBar();
void CloseToolBar();
void RefreshToolBar();  // its buttons follow the menus

// For scripts that play the user, see UiResolver. False: no button has this name.
bool FindToolBarButton(std::string_view name, Rect* global);

void InstallToolBar();

}  // namespace zv
