// The Window menu lists the program's open windows behind its own items.
#pragma once

#include <cstdint>

namespace zv {

void RebuildWindowsMenu();       // when one has opened or closed
void UpdateWindowsMenuTitles();  // when titles have changed
// Brings the window of the item to the front. The menu's own items do nothing here.
void SelectWindowsMenuItem(int16_t item);

}  // namespace zv
