// Fonts and sizes to choose from, and the entries with a menu that offer them.
#pragma once

#include <string>
#include <vector>

#include "shell/dialogs.h"

namespace zv {

std::vector<std::string> InstalledFontNames();  // in their order
const std::vector<std::string>& FontSizeNames();

// The text stands in front of the choices.
void ShowCombo(DialogContext& dialog, PView variable, PView text,
               const std::vector<std::string>& choices);
std::string TextOfCombo(DialogContext& dialog, PView variable);

}  // namespace zv
