// Commands that tell the user something, or ask.
#pragma once

namespace zv {

void InstallAlertCommands();

}  // namespace zv
