// The Window menu lists the program's open windows behind its own items.
#pragma once

#include <cstdint>

namespace zv {

void RebuildWindowsMenu();       // when one has opened or closed
void UpdateWindowsMenuTitles();  // when titles have changed
// Both, for who isn't told. Answers whether methods show any windows.
bool UpdateWindowsMenu();
void SelectWindowsMenuItem(int16_t item);

}  // namespace zv
