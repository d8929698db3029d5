// Which form a table is printed with.
#pragma once

#include <cstdint>

namespace zv {

// The user chooses one of the table's forms, which is its output form from then on. False:
// cancelled.
bool RunPrintFormatDialog(int16_t table);

// The commands of the user environment's menu.
void InstallFormPrinting();

}  // namespace zv
