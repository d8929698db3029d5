// The strip of buttons below the menu bar. In the user environment each stands for a menu command,
// and shows only if that does; elsewhere the menus that have pictures bring them. Windows stand
// lower while the strip is there.
//
// All of it belongs to the application's process.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

// Opens, exchanges or closes it, as the settings of the database want it for the window in front.
void UpdateToolBar();
void CloseToolBar();
// Until the program ends, whatever the settings say: the pictures of the menus outside the user
// environment.
void ShowMenuPictures(bool show);
void ShowToolBar(bool show);  // the same, whichever of the two it is
void RefreshToolBar();        // its buttons follow the menus; also outside of processes

// For scripts that play the user, see UiResolver. False: no button has this name.
bool FindToolBarButton(std::string_view name, Rect* global);

void InstallToolBar();

}  // namespace zv
