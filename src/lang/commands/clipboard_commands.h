// Commands that move data to the clipboard and back.
#pragma once

namespace zv {

void InstallClipboardCommands();

}  // namespace zv
