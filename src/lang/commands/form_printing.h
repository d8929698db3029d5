// Commands that choose the forms of a table and print one of them piece by piece.
#pragma once

namespace zv {

void InstallFormPrintingCommands();

}  // namespace zv
