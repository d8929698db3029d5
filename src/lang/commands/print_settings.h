// Commands that choose paper, printer and what is printed.
#pragma once

namespace zv {

void InstallPrintSettings();

}  // namespace zv
