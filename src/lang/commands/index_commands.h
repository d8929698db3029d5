// Commands that use indexes, make and drop them, and choose the server's log file.
#pragma once

namespace zv {

void InstallIndexCommands();

}  // namespace zv
