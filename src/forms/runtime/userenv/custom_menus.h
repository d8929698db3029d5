// The user works under the menus that the database brings along.
#pragma once

#include <cstdint>

namespace zv {

// In the application's process, which has the main window. False: the user quits; otherwise he goes
// back to the user environment.
bool RunApplicationMode();

// Runs the method behind an item, or does its action. False: it is no item of the database.
bool RunUserMenuItem(int32_t command);

}  // namespace zv
