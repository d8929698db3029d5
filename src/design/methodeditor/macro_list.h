// The macros of the user, from "Macros.txt" and from the folder "Macros" in his preferences.
#pragma once

#include "design/methodeditor/macro_files.h"
#include "platform/ui/ui_menus.h"

namespace zv {

// Good until the files are read again. The first call makes a file with examples, when there is
// none.
const ME_MacroArray& Macros();
// Looks whether any of the files is new. Answers whether there are other macros now.
bool ReloadMacrosIfChanged();

void FillMacroMenu(MenuRef menu);  // with those that are for menus
// By its place in such a menu. -1: there is none.
int32_t MacroOfMenuItem(int16_t item);

}  // namespace zv
